#include <Foundation/Servers/CameraUploadServers.h>

#include <gtest/gtest.h>

using namespace Tavu;
using namespace TavuNet;
using enum ConnectionCapability;

struct CameraUploadServers : testing::Test {
    struct Traits {
        QVersionNumber version{1, 0};
        ConnectionCapabilities capabilities = AllowCameraUpload;
        ConnectionOwnership ownership = ConnectionOwnership::Owned;
        TavuConnectionType type = TavuConnectionType::Local;
        ConnectionState state = ConnectionState::Available;
    };

    void Add(const QString& id, const Traits& traits) {
        const auto server = std::make_shared<TavuServer>(id);
        server->product = "Tavu Media Server";
        server->version = traits.version;
        server->capabilities = traits.capabilities;
        const auto connection = std::make_shared<TavuConnection>(QUrl("http://127.0.0.6:32400"));
        connection->type = traits.type;
        connection->ownership = traits.ownership;
        server->AddOrReplaceConnection(connection);
        connection->SetConnectionState(traits.state);
        manager.AddServer(server);
    }

    TavuServerManager manager;
};

TEST_F(CameraUploadServers, AreThoseThatTakePhotosTheNearestFirst) {
    using enum ConnectionOwnership;
    Add("relay", {.type = TavuConnectionType::Relay});
    Add("away", {.state = ConnectionState::Unavailable});
    Add("small", {.capabilities = AllowCameraUpload | Secondary});
    Add("not allowed", {.capabilities = PhotoTranscoder});
    Add("obsolete", {.version = {0, 9, 8, 12}, .capabilities = PhotoTranscoder, .ownership = Home});
    EXPECT_TRUE(HasObsoleteServersForCameraUpload());
    Add("old", {.version = {0, 9, 8, 13}, .capabilities = PhotoTranscoder, .ownership = Home});
    Add("near", {.ownership = Home});
    QStringList found;
    for (const auto& server : GetServersForCameraUpload()) found << server->id;
    EXPECT_EQ(found, QStringList({"old", "near", "relay"}));
    EXPECT_TRUE(HasOwnedServerForCameraUpload());
}
