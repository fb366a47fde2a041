#include <Core/Application/LiveTileBehavior.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/ConnectionRules.h>
#include <Platform/Desktop/Tile.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>
#include <Support/PrivateBus.h>

#include <QTemporaryDir>

using namespace Tavu;
using namespace TavuNet;

TEST(LiveTileBehaviorTest, FillsTheTileForWhoWantsOne) {
    const PrivateBus bus;  // without a systemd
    const QTemporaryDir programs;
    ASSERT_TRUE(QFile::link("/bin/true", programs.filePath("tavu-live-tile")));
    qputenv("PATH", programs.path().toUtf8() + ':' + qgetenv("PATH"));
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
    const StandIn::MediaServer server;
    const EventManager events;
    TavuServerManager manager;
    const auto preferences = Async::Make<Preferences>(MediaResolution{1920, 1080});
    const auto addServer = [&] {
        const auto attic = std::make_shared<TavuServer>(server.Identifier());
        const auto connection = std::make_shared<TavuConnection>(server.Url());
        connection->ownership = ConnectionOwnership::Owned;
        attic->AddOrReplaceConnection(connection);
        manager.AddServer(attic);
    };
    const auto showsThings = [](std::size_t count) {
        return Eventually([count] { return Platform::ReadTile().size() == count; });
    };
    addServer();
    const auto behavior = Async::Make<LiveTileApplicationBehavior>(*preferences, manager);
    behavior->OnInitializingProcess();
    behavior->OnStarted();
    EXPECT_TRUE(showsThings(5));
    preferences->LiveTileEnabled.Set(false);
    EXPECT_TRUE(showsThings(0));
    preferences->LiveTileEnabled.Set(true);
    EXPECT_TRUE(showsThings(5));

    manager.RemoveServer(manager.FindServer(server.Identifier()));
    manager.SetMyTavuAccount({.id = 7}, AccountChange::Switched);
    auto search = manager.BeginServerDiscovery();
    behavior->OnCurrentUserChanged();
    EXPECT_TRUE(showsThings(0)) << "of the user before";
    addServer();
    search.reset();
    EXPECT_TRUE(showsThings(5));
}
