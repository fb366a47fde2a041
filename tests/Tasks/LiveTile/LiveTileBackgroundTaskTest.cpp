#include <Net/Devices/ConnectionRules.h>
#include <Platform/Desktop/Tile.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>
#include <Support/PrivateBus.h>
#include <Tasks/LiveTile/LiveTileBackgroundTask.h>

using namespace Tavu;
using namespace TavuNet;

TEST(LiveTileBackgroundTaskTest, FillsTheTileFromTheServersThatTheWindowKnew) {
    const PrivateBus bus;
    const StandIn::MediaServer attic;
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
    {
        Process window(ProcessRole::Window, LogIdentifier::Tavu);
        Await(window.RestoreAsync());
        const auto connection = std::make_shared<TavuConnection>(attic.Url());
        connection->SetConnectionState(ConnectionState::Available);
        connection->ownership = ConnectionOwnership::Owned;
        window.serverManager->MergeConnection(std::make_shared<TavuServer>(attic.Identifier()), connection);
        window.preferences->AllowInsecureConnections.Set(AutoDowngradeToInsecureConnection::Always);
        window.preferences->LiveTileEnabled.Set(false);
        EXPECT_TRUE(window.End().empty());
    }
    const auto countAfterRun = [](bool isWanted) {
        Process process(ProcessRole::Background, LogIdentifier::LiveTileBackgroundTask);
        if (isWanted) process.preferences->LiveTileEnabled.Set(true);
        Await(Async::Make<LiveTileBackgroundTask>()->RunAsync(&process, {}));
        EXPECT_TRUE(process.End().empty());
        return Platform::ReadTile().size();
    };
    EXPECT_EQ(countAfterRun(false), 0u);
    EXPECT_TRUE(attic.Log().empty());
    EXPECT_EQ(countAfterRun(true), 5u);
}
