#include <Net/Account/MyTavuHosts.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Discovery/DeviceDiscovery.h>
#include <Net/Services/Timeouts.h>

#include <StandIn/AccountService.h>
#include <Support/Await.h>
#include <Support/FakeNetwork.h>
#include <Support/HttpServer.h>

using namespace TavuNet;
using namespace std::chrono_literals;
using Platform::ConnectivityLevel;

namespace {

/// A network in which the test decides who is there.
struct FakeLan : LanDiscovery {
    Async::Task<> DiscoverAsync(std::stop_token token) override {
        ++searches;
        return Async::Stopped(std::move(token));
    }

    template <class Device>
    static ObservedDevice Seen(const QString& id, const QUrl& address) {
        const auto connection = std::make_shared<TavuConnection>(address);
        connection->origin = ConnectionOrigin::Discovered;
        connection->ownership = ConnectionOwnership::Owned;
        const auto device = std::make_shared<Device>(id);
        device->isPresent = true;
        device->isOnOurNetwork = true;
        return {device, connection};
    }

    int searches = 0;
};

struct DeviceDiscoveryTest : testing::Test {
    using enum RefreshDeviceInfoFlag;

    DeviceDiscoveryTest() {
        allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
        attic.On("/", RootOf("attic"));
    }

    static HttpAnswer RootOf(const QByteArray& id) {
        return HttpAnswer::Xml("<MediaContainer machineIdentifier=\"" + id +
                               "\" friendlyName=\"Server\" version=\"1.2.3.4\" multiuser=\"1\"/>");
    }

    void Start() { discovery->SetAppLifetimeCancellationToken(lifetime.get_token()); }
    void See(const QString& id, const QUrl& address) {
        emit servers.deviceAppeared(FakeLan::Seen<TavuServer>(id, address));
    }
    bool IsAvailable(const char* id) {
        const auto server = manager.FindServer(id);
        return server && server->IsAvailable();
    }
    /// Ends the search in the network. What follows waits for servers, so the clock goes by itself.
    void Finish(const Async::Task<>& task) {
        clock.Advance(Timeouts::DeviceDiscovery);
        clock.Run();
        EXPECT_TRUE(Eventually([&] { return task.IsDone(); }));
    }

    Async::ManualClock clock;
    FakeNetwork network{
        {.internetConnection = Platform::ConnectionProfile{.interfaceType = Platform::InterfaceType::Ethernet,
                                                           .connectivity = ConnectivityLevel::InternetAccess}}};
    HttpServer attic;
    TavuServerManager manager;
    FakeLan servers, players;
    std::stop_source lifetime;
    std::shared_ptr<DeviceDiscovery> discovery =
        Async::Make<DeviceDiscovery>(manager, DeviceDiscovery::Places{servers, players, QUrl("http://127.0.0.99:9")});
};

}  // namespace

TEST_F(DeviceDiscoveryTest, ListsAServerAtOnceAndMakesItPrimaryAfterTheSearch) {
    Start();
    QStringList heard;
    QObject::connect(&manager, &TavuServerManager::serverDiscoveryStarted, [&] { heard << "started"; });
    QObject::connect(&manager, &TavuServerManager::serverDiscoveryStopped, [&] { heard << "stopped"; });
    QObject::connect(&manager, &TavuServerManager::connectionDiscovered, [&] { heard << "discovered"; });
    const auto refresh = discovery->RefreshDeviceInfoAsync(DiscoverServers);
    See("attic", attic.Url());
    See("attic", attic.Url());
    EXPECT_TRUE(Eventually([&] { return IsAvailable("attic"); }));
    EXPECT_EQ(manager.PrimaryServer(), nullptr);
    EXPECT_TRUE(manager.IsDiscoveringServers());

    Finish(refresh);
    EXPECT_EQ(manager.PrimaryServerId(), "attic");
    EXPECT_FALSE(manager.IsDiscoveringServers());
    EXPECT_EQ(heard.first(3), QStringList({"started", "discovered", "stopped"}));
    EXPECT_EQ(heard.last(), "stopped");

    emit servers.deviceDeparted(FakeLan::Seen<TavuServer>("attic", attic.Url()));
    EXPECT_TRUE(manager.PrimaryServer()->IsUnavailable());
}

TEST_F(DeviceDiscoveryTest, SearchesOnceForAllWhoAsk) {
    Start();
    const auto first = discovery->RefreshDeviceInfoAsync(DiscoverServers);
    const auto same = discovery->RefreshDeviceInfoAsync(DiscoverServers);
    const auto more = discovery->RefreshDeviceInfoAsync(DiscoverServers | DiscoverPlayers);
    EXPECT_EQ(players.searches, 0);
    Finish(first);
    Finish(same);
    Finish(more);
    EXPECT_EQ(servers.searches, 1);
    EXPECT_EQ(players.searches, 1);
}

TEST_F(DeviceDiscoveryTest, SearchesAgainForTheNextUser) {
    Start();
    const auto first = discovery->RefreshDeviceInfoAsync(DiscoverServers);
    manager.SetMyTavuAccount({.accessToken = "token", .id = 7}, AccountChange::Switched);
    const auto second = discovery->RefreshDeviceInfoAsync(DiscoverServers);
    Finish(first);
    Finish(second);
    EXPECT_EQ(servers.searches, 2);
}

TEST_F(DeviceDiscoveryTest, ForgetsWhatThreeSearchesDidNotFind) {
    Start();
    See("attic", attic.Url());
    for (int search = 1; search <= 4; ++search) {
        EXPECT_TRUE(manager.FindServer("attic")) << search;
        Finish(discovery->RefreshDeviceInfoAsync(DiscoverServers));
    }
    EXPECT_FALSE(manager.FindServer("attic"));
}

TEST_F(DeviceDiscoveryTest, IsNotFloodedByWhoAnnouncesThousandsOfDevices) {
    Start();
    See("attic", attic.Url());
    EXPECT_TRUE(Eventually([&] { return IsAvailable("attic"); }));
    for (int i = 0; i < 1000; ++i) {
        See(QString("server %1").arg(i), QUrl("http://127.0.0.99:9"));
        emit players.deviceAppeared(
            FakeLan::Seen<TavuPlayer>(QString("player %1").arg(i), QUrl(QString("http://127.0.0.99:%1").arg(i + 9))));
    }
    EXPECT_LE(manager.AllServers().size(), 200);
    EXPECT_LE(manager.Players().size(), 200);
    EXPECT_TRUE(IsAvailable("attic"));
    for (int search = 1; search <= 4; ++search) {
        See("attic", attic.Url());
        Finish(discovery->RefreshDeviceInfoAsync(DiscoverServers));
    }
    EXPECT_EQ(manager.AllServers().size(), 1) << "there is room again";
}

TEST_F(DeviceDiscoveryTest, TestsTheMostImportantServersFirst) {
    HttpServer others[] = {HttpServer({"127.0.0.3"}), HttpServer({"127.0.0.4"}), HttpServer({"127.0.0.5"})};
    std::mutex mutex;
    QStringList asked;
    const auto add = [&](const char* id, HttpServer& server, bool isPresent, bool isNear) {
        server.On("/", [&, id](const HttpRequest&) {
            std::scoped_lock lock(mutex);
            asked << id;
            return RootOf(id);
        });
        const auto known = std::make_shared<TavuServer>(id);
        known->isPresent = isPresent;
        known->isOnOurNetwork = isNear;
        manager.MergeConnection(known, std::make_shared<TavuConnection>(server.Url()));
        return known;
    };
    add("gone", others[0], false, true);
    add("far", others[1], true, false);
    add("near", others[2], true, true);
    const auto primary = add("primary", attic, true, false);
    primary->ActiveConnection()->SetConnectionState(ConnectionState::Available);
    manager.SetPrimaryServer(primary);
    Await(discovery->TryTestServerConnectionsAsync(TestForce::Always, {}));
    EXPECT_EQ(asked, QStringList({"primary", "near", "far", "gone"}));
}

TEST_F(DeviceDiscoveryTest, TestsThePrimaryServerNowAndThen) {
    Start();
    const auto server = std::make_shared<TavuServer>("attic");
    manager.MergeConnection(server, std::make_shared<TavuConnection>(attic.Url()));
    server->ActiveConnection()->SetConnectionState(ConnectionState::Available);
    manager.SetPrimaryServer(server);
    clock.Advance(59s);
    EXPECT_TRUE(attic.Log().empty());
    clock.Advance(1s);
    EXPECT_TRUE(Eventually([&] { return attic.Log().size() == 1; }));
    EXPECT_TRUE(Eventually([&] { return !server->ActiveConnection()->IsTesting(); }));
    clock.Advance(30s);
    EXPECT_TRUE(Eventually([&] { return attic.Log().size() == 2; }));
    EXPECT_TRUE(Eventually([&] { return !server->ActiveConnection()->IsTesting(); }));

    server->ActiveConnection()->SetConnectionState(ConnectionState::Unavailable);
    const auto cabin = std::make_shared<TavuServer>("cabin");
    manager.MergeConnection(cabin, std::make_shared<TavuConnection>(QUrl("http://127.0.0.99:9")));
    cabin->ActiveConnection()->SetConnectionState(ConnectionState::Available);
    manager.SelectBestPrimaryServer();
    EXPECT_EQ(manager.PrimaryServer(), cabin);
    clock.Advance(30s);
    EXPECT_TRUE(Eventually([&] { return attic.Log().size() == 3; })) << "the user wants it back";

    lifetime.request_stop();
    See("cellar", QUrl("http://10.0.0.5:32400"));
    Async::Home::Settle();
    clock.Advance(10min);
    EXPECT_EQ(servers.searches, 0) << "nothing happens while the application is suspended";
}

TEST_F(DeviceDiscoveryTest, FindsThePrimaryServerWhereItHasMoved) {
    StandIn::AccountService account;
    MyTavuHosts::Initialize({.accountServices = {account.Url().toString()}});
    StandIn::MediaServer places[3];
    manager.SetMyTavuAccount({.accessToken = "jane-1"});
    account.List(places[0]);
    Start();
    Await(discovery->RefreshDeviceInfoAsync(DiscoverMyTavuDevices));
    const auto server = manager.PrimaryServer();
    ASSERT_TRUE(server && server->IsAvailable());
    const auto cabin = std::make_shared<TavuServer>("cabin");
    manager.MergeConnection(cabin, std::make_shared<TavuConnection>(attic.Url()));
    cabin->ActiveConnection()->SetConnectionState(ConnectionState::Available);
    QObject::connect(&manager, &TavuServerManager::primaryServerChanged,
                     [] { ADD_FAILURE() << "a film that waits for its server would be closed"; });

    const auto lose = [&](auto& place) {
        place.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
        server->ActiveConnection()->SetConnectionState(ConnectionState::Unavailable);
    };
    const auto isAt = [&](const auto& place) {
        return Eventually([&] { return server->IsAvailable() && server->ActiveConnection()->address == place.Url(); });
    };
    account.List(places[1]);
    lose(places[0]);
    EXPECT_TRUE(isAt(places[1]));

    account.ClearLog();
    lose(places[1]);
    EXPECT_TRUE(Eventually([&] { return !account.Log().empty() && !manager.IsDiscoveringServers(); }));
    account.List(places[2]);
    clock.Advance(30s);
    EXPECT_TRUE(isAt(places[2])) << "the service heard of it later";
    EXPECT_EQ(account.Log("/tms/resources.xml").size(), 2u);
    lifetime.request_stop();
    Async::Home::Settle();
}

TEST_F(DeviceDiscoveryTest, AsksTheAccountServiceAgainWhenItsListIsOutOfDate) {
    StandIn::AccountService account;
    MyTavuHosts::Initialize({.accountServices = {account.Url().toString()}});
    StandIn::MediaServer far;
    account.List(far);
    const auto requests = [&] { return account.Log("/tms/resources.xml").size(); };
    manager.SetMyTavuAccount({.accessToken = "jane-1"}, AccountChange::Restored);
    Start();
    See("attic", attic.Url());
    ASSERT_TRUE(Eventually([&] { return IsAvailable("attic"); }));
    manager.SetPrimaryServer(manager.FindServer("attic"));

    account.Disturb("/**", [](HttpAnswer& answer) { answer.status = 503; });
    Await(discovery->RefreshDeviceInfoAsync(DiscoverMyTavuDevices));
    account.EndDisturbances();
    emit network.networkStatusChanged();
    EXPECT_TRUE(Eventually([&] { return IsAvailable(far.Identifier()); })) << "the internet is back";

    const auto before = requests();
    emit network.networkStatusChanged();
    Await(discovery->TryTestServerConnectionsAsync(TestForce::Always, {}));
    EXPECT_EQ(requests(), before) << "nothing has changed";
    network.state.subnets = {QHostAddress::parseSubnet("172.20.5.7/16")};
    emit network.networkStatusChanged();
    EXPECT_TRUE(Eventually([&] { return requests() == before + 1; })) << "another network has other neighbours";
    Async::Home::Settle();
}

TEST_F(DeviceDiscoveryTest, AsksTheAccountServiceAgainSoonAfterAFailureButDoesNotHammerIt) {
    StandIn::AccountService account;
    MyTavuHosts::Initialize({.accountServices = {account.Url().toString()}});
    StandIn::MediaServer far;
    account.List(far);
    manager.SetMyTavuAccount({.accessToken = "jane-1"}, AccountChange::Restored);
    const auto hasEnded = [&] { return Eventually([&] { return !manager.IsDiscoveringServers(); }); };
    Start();

    account.Disturb("/**", [](HttpAnswer& answer) { answer.status = 500; });
    Await(discovery->RefreshDeviceInfoAsync(DiscoverMyTavuDevices));
    EXPECT_EQ(discovery->AccountList(), AccountListState::Missing);
    for (int seconds = 0; seconds < 60; ++seconds) {
        clock.Advance(1s);
        ASSERT_TRUE(hasEnded());
    }
    EXPECT_EQ(account.Log("/tms/resources.xml").size(), 5u) << "after 5, 10, 20 and 40 seconds";

    account.EndDisturbances();
    clock.Advance(20s);
    EXPECT_TRUE(Eventually([&] { return IsAvailable(far.Identifier()); }));
    EXPECT_EQ(manager.PrimaryServerId(), far.Identifier());
    EXPECT_EQ(discovery->AccountList(), AccountListState::Loaded);
    Async::Home::Settle();
}

TEST_F(DeviceDiscoveryTest, AsksAgainWhenOnlyTheListIsRefused) {
    StandIn::AccountService account;
    MyTavuHosts::Initialize({.accountServices = {account.Url().toString()}});
    StandIn::MediaServer far;
    account.List(far);
    Await(manager.Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, 5s));
    Start();
    account.Disturb("/tms/resources.xml", [](HttpAnswer& answer) { answer.status = 401; });
    Await(discovery->RefreshDeviceInfoAsync(DiscoverMyTavuDevices));
    EXPECT_EQ(discovery->AccountList(), AccountListState::Missing);
    account.EndDisturbances();
    clock.Advance(5s);
    EXPECT_TRUE(Eventually([&] { return IsAvailable(far.Identifier()); }));
    EXPECT_TRUE(manager.MyTavuAccount().IsSignedIn());
    Async::Home::Settle();
}

TEST_F(DeviceDiscoveryTest, LeavesThePrimaryServerToWhoeverIsOnAPageOfIt) {
    Start();
    const auto find = [&] { Finish(discovery->RefreshDeviceInfoAsync(DiscoverServers | AllowChangePrimaryServer)); };
    See("attic", attic.Url());
    find();
    ASSERT_EQ(manager.PrimaryServerId(), "attic");
    HttpServer cabin({.address = "127.0.0.4"});
    cabin.On("/", RootOf("cabin"));
    See("cabin", cabin.Url());
    ASSERT_TRUE(Eventually([&] { return IsAvailable("cabin"); }));

    manager.SetPageOpen(true);
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    manager.PrimaryServer()->ActiveConnection()->SetConnectionState(ConnectionState::Unavailable);
    find();
    EXPECT_EQ(manager.PrimaryServerId(), "attic") << "it may be back soon";
    manager.SetPageOpen(false);
    find();
    EXPECT_EQ(manager.PrimaryServerId(), "cabin");
}

TEST_F(DeviceDiscoveryTest, StaysWithWhatIsNearbyWhenTheInternetGoes) {
    Start();
    const auto far = std::make_shared<TavuConnection>(QUrl("https://attic.example"));
    far->type = TavuConnectionType::Remote;
    manager.MergeConnection(std::make_shared<TavuServer>("far"), far);
    const auto near = std::make_shared<TavuConnection>(attic.Url());
    manager.MergeConnection(std::make_shared<TavuServer>("attic"), near);

    network.state.internetConnection->connectivity = ConnectivityLevel::LocalAccess;
    emit network.networkStatusChanged();
    EXPECT_TRUE(Eventually([&] { return far->State() == ConnectionState::Unavailable; }));
    EXPECT_TRUE(Eventually([&] { return near->State() == ConnectionState::Available; }));
}

TEST_F(DeviceDiscoveryTest, AsksServersForTheirPlayers) {
    Start();
    HttpServer den({"127.0.0.3"});
    const QByteArray player = "<Server name=\"Den\" machineIdentifier=\"den\" address=\"127.0.0.3\" port=\"" +
                              QByteArray::number(den.Url().port()) + "\" protocolVersion=\"1\"/>";
    attic.On("/clients", HttpAnswer::Xml("<MediaContainer>" + player + "</MediaContainer>"));
    See("attic", attic.Url());
    EXPECT_TRUE(Eventually([&] { return IsAvailable("attic"); }));

    auto refresh = discovery->RefreshDeviceInfoAsync(DiscoverPlayers);
    EXPECT_TRUE(Eventually([&] { return manager.FindPlayer("den") != nullptr; }));
    Finish(refresh);

    const auto known = manager.FindPlayer("den");
    for (std::size_t times = 2; times < 8; ++times) {
        refresh = discovery->RefreshDeviceInfoAsync(DiscoverPlayers);
        const auto isHeard = [&] {
            const auto connection = known->Connections().front();
            return connection->discoverySequenceNumber == manager.PlayerDiscoverySequenceNumber();
        };
        EXPECT_TRUE(Eventually([&] { return attic.Log("/clients").size() == times && isHeard(); }));
        Finish(refresh);
    }
    EXPECT_EQ(manager.FindPlayer("den"), known) << "somebody may watch a film there";

    attic.On("/clients", HttpAnswer::Xml("<MediaContainer/>"));
    refresh = discovery->RefreshDeviceInfoAsync(DiscoverPlayers);
    EXPECT_TRUE(Eventually([&] { return manager.FindPlayer("den") == nullptr; }));
    Finish(refresh);
}

TEST_F(DeviceDiscoveryTest, IsNotFloodedByAServerThatListsThousandsOfPlayers) {
    Start();
    QByteArray players;
    for (int i = 0; i < 3000; ++i)
        players += "<Server machineIdentifier='" + QByteArray::number(i) + "' address='127.0.0.99' port='" +
                   QByteArray::number(i + 9) + "'/>";
    attic.On("/clients", HttpAnswer::Xml("<MediaContainer>" + players + "</MediaContainer>"));
    See("attic", attic.Url());
    EXPECT_TRUE(Eventually([&] { return IsAvailable("attic"); }));
    const auto refresh = discovery->RefreshDeviceInfoAsync(DiscoverPlayers);
    EXPECT_TRUE(Eventually([&] { return !manager.Players().isEmpty(); }));
    Finish(refresh);
    EXPECT_LE(manager.Players().size(), 200);
}

TEST_F(DeviceDiscoveryTest, FindsAServerOnThisMachineThatKeepsToItself) {
    attic.On("/identity", RootOf("attic"));
    discovery = Async::Make<DeviceDiscovery>(manager, DeviceDiscovery::Places{servers, players, attic.Url()});
    Start();
    const auto refresh = discovery->RefreshDeviceInfoAsync(DiscoverServers);
    EXPECT_TRUE(Eventually([&] { return IsAvailable("attic"); }));
    EXPECT_EQ(manager.FindServer("attic")->product, "Tavu Media Server");
    Finish(refresh);
}

TEST_F(DeviceDiscoveryTest, LeavesServersToTheParentsOfARestrictedUser) {
    manager.SetMyTavuAccount({.accessToken = "token", .isRestricted = true});
    Start();
    const auto refresh = discovery->RefreshDeviceInfoAsync(DiscoverServers | DiscoverPlayers);
    See("attic", attic.Url());
    emit players.deviceAppeared(FakeLan::Seen<TavuPlayer>("den", QUrl("http://127.0.0.99:9")));
    EXPECT_FALSE(manager.FindServer("attic"));
    EXPECT_TRUE(manager.FindPlayer("den"));
    Finish(refresh);
    EXPECT_EQ(servers.searches, 0);
}
