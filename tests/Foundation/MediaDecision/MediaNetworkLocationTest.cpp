#include <Foundation/MediaDecision/MediaNetworkLocation.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuServerManager.h>

#include <Support/Containers.h>
#include <Support/FakeNetwork.h>

#include <gtest/gtest.h>

using namespace Tavu;
using namespace TavuNet;

namespace {

constexpr auto library = "identifier='com.tavuapp.plugins.library'";

MediaNetworkLocation LocationOf(const Attic& server, const QByteArray& key, const QByteArray& container = library) {
    return GetMediaLocation(*ReadItem("<Video type='movie' key='" + key + "'/>", container, server.Client()));
}

}  // namespace

TEST(MediaNetworkLocation, IsWhereAnItemPlaysFrom) {
    const TavuServerManager manager;
    FakeNetwork network;
    SetSelfServerPort(32500);
    const Attic self{.address = "http://127.0.0.1:32500"}, far, near{.type = TavuConnectionType::Local};
    EXPECT_EQ(LocationOf(near, "/library/metadata/1"), MediaNetworkLocation::Local);
    EXPECT_EQ(LocationOf(far, "/library/metadata/1"), MediaNetworkLocation::Remote);
    EXPECT_EQ(LocationOf(near, "/films/1", "identifier='com.tavuapp.channels.films'"), MediaNetworkLocation::Online);

    network.state.internetConnection = {.interfaceType = Platform::InterfaceType::Cellular};
    EXPECT_EQ(LocationOf(near, "/library/metadata/1"), MediaNetworkLocation::Cellular);
    EXPECT_EQ(LocationOf(self, "/sync/7/1"), MediaNetworkLocation::Synced);
    EXPECT_EQ(LocationOf(self, "/library/metadata/1"), MediaNetworkLocation::Device);
}
