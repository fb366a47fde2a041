#include <Core/Application/RemoteControlBehaviors.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/PubSub/MyTavuPubSubClient.h>
#include <StandIn/AccountService.h>
#include <Support/Await.h>

using namespace Tavu;
using namespace TavuNet;

namespace {

/// Records whether this device is announced as a player and as a server.
struct ShownDevice : IServerFinder, Async::Object {
    Async::Task<> StartAsync(std::stop_token) override { co_return; }
    Async::Task<> RefreshAsync() override { co_return; }
    Async::Task<> LookForServersAsync() override { co_return; }
    Async::Task<> TryTestServerConnectionsAsync(std::stop_token) override { co_return; }
    Async::Task<> LookForPlayersAsync(std::stop_token) override { co_return; }
    Async::Task<> AskAccountServiceAsync() override { co_return; }
    void Resume(std::stop_token) override {}
    void AdvertisePlayer(bool advertise) override { isPlayer = advertise; }
    void AdvertiseServer(bool advertise) override { isServer = advertise; }

    bool isPlayer = false, isServer = false;
};

}  // namespace

TEST(RemoteControlBehaviors, OthersReachTheDeviceWhileSomebodyUsesIt) {
    const EventManager events;
    const auto preferences = Async::Make<Preferences>(MediaResolution{1920, 1080});
    const StandIn::AccountService account;
    MyTavuHosts::Initialize({.pubSubService = account.Url().toString()});
    TavuServerManager manager;
    MyTavuPubSubClient client(Async::Clock::Current());
    QStringList heard;
    const QObject context;
    QObject::connect(&client, &MyTavuPubSubClient::isConnectedChanged, &context,
                     [&](bool isConnected) { heard << (isConnected ? "open" : "closed"); });
    ApplicationPubSubBehavior behavior(*preferences, manager, client);

    behavior.OnActivated(true);
    manager.SetMyTavuAccount({.accessToken = "jane-1", .id = 1001}, AccountChange::Restored);
    EXPECT_EQ(heard, QStringList()) << "the start is not over";
    behavior.OnInitializingProcess();
    EXPECT_EQ(std::exchange(heard, {}), QStringList("open"));

    behavior.OnActivated(false);  // the machine sleeps, and
    behavior.OnActivated(false);  // its window is not active, either
    behavior.OnActivated(true);
    EXPECT_EQ(std::exchange(heard, {}), QStringList({"closed", "open"}));

    const auto signIn = [&](const MyTavuAccount& account, AccountChange change) {
        manager.SetMyTavuAccount(account, change);
        EXPECT_TRUE(Eventually([&] { return !heard.isEmpty() && client.IsConnected() == account.IsSignedIn(); }));
        return std::exchange(heard, {});
    };
    EXPECT_EQ(signIn({.accessToken = "tom-1", .id = 1002}, AccountChange::Switched), QStringList({"closed", "open"}));
    EXPECT_TRUE(Eventually([&] { return !account.Log("/sub/eventsource/1002/*").empty(); }));
    EXPECT_EQ(signIn({.accessToken = "tom-2", .id = 1002}, AccountChange::Updated), QStringList({"closed", "open"}))
        << "the service knows the former token no more";
    EXPECT_EQ(signIn({}, AccountChange::SignedOut), QStringList("closed"));
    MyTavuHosts::Initialize({});
}

TEST(RemoteControlBehaviors, OthersFindTheDeviceIfTheUserWants) {
    const EventManager events;
    const auto preferences = Async::Make<Preferences>(MediaResolution{1920, 1080});
    const auto device = Async::Make<ShownDevice>();
    ManageBcnAnnouncementStatusApplicationBehavior behavior(*preferences, *device);
    preferences->ListenForRemoteControlCommands.Set(true);
    preferences->ActAsSecondaryServer.Set(false);
    behavior.OnInitializingProcess();
    EXPECT_TRUE(device->isPlayer);
    EXPECT_FALSE(device->isServer);
    behavior.OnSuspending();
    EXPECT_FALSE(device->isPlayer);
    behavior.OnResuming();
    EXPECT_TRUE(device->isPlayer);
    preferences->ListenForRemoteControlCommands.Set(false);
    preferences->ActAsSecondaryServer.Set(true);
    EXPECT_TRUE(Eventually([&] { return !device->isPlayer && device->isServer; }));
}
