#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/ServerManagerState.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>

#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/FakeNetwork.h>

#include <random>

using namespace TavuNet;

namespace {

struct TavuServerManagerTest : testing::Test {
    using Server = std::shared_ptr<TavuServer>;
    using Connection = std::shared_ptr<TavuConnection>;

    TavuServerManagerTest() {
        allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
        TavuDefaultHttpHeaders::SetCurrent({.clientIdentifier = "self"});
        using Manager = TavuServerManager;
        const auto name = [](const auto& device) { return device ? device->id : QString("none"); };
        QObject::connect(&manager, &Manager::deviceAdded, [=, this](const auto& d) { heard << "+" + name(d); });
        QObject::connect(&manager, &Manager::deviceRemoved, [=, this](const auto& d) { heard << "-" + name(d); });
        QObject::connect(&manager, &Manager::primaryServerChanged,
                         [=, this] { heard << "primary " + name(manager.PrimaryServer()); });
        QObject::connect(&manager, &Manager::stateChanged, [this] { ++stateChanges; });
    }

    static Connection Way(const QString& address, ConnectionOrigin origin = ConnectionOrigin::Discovered,
                          ConnectionState state = ConnectionState::Available) {
        auto connection = std::make_shared<TavuConnection>(QUrl(address));
        connection->origin = origin;
        connection->ownership = ConnectionOwnership::Owned;
        connection->SetConnectionState(state);
        return connection;
    }

    Server Merge(const QString& id, const Connection& connection) {
        manager.MergeConnection(std::make_shared<TavuServer>(id), connection);
        return manager.FindServer(id);
    }

    QStringList Heard() { return std::exchange(heard, {}); }
    /// Whoever shows or saves what is known has been told since the last question.
    bool HasStateChanged() { return std::exchange(stateChanges, 0) > 0; }

    QStringList heard;
    int stateChanges = 0;
    TavuServerManager manager;
};

QStringList HostsOf(const TavuDevice& device) {
    QStringList hosts;
    for (const auto& connection : device.Connections()) hosts << connection->address.host();
    return hosts;
}

}  // namespace

TEST_F(TavuServerManagerTest, KnowsOnlyTheLatestAddressInTheNetwork) {
    const auto attic = Merge("attic", Way("http://10.0.0.5:32400"));
    Merge("attic", Way("https://attic.example", ConnectionOrigin::MyTavu, ConnectionState::Untested));
    EXPECT_EQ(Heard(), QStringList({"+attic", "primary attic"}));
    EXPECT_TRUE(HasStateChanged());

    Merge("attic", Way("http://10.0.0.6:32400"));
    EXPECT_EQ(HostsOf(*attic), QStringList({"attic.example", "10.0.0.6"}));
    EXPECT_EQ(attic->ActiveConnection()->address.host(), "10.0.0.6") << "like the one before";
    EXPECT_TRUE(HasStateChanged());

    Merge("attic", Way("http://10.0.0.6:32400"));
    EXPECT_FALSE(HasStateChanged()) << "servers answer each search several times";
}

TEST_F(TavuServerManagerTest, StaysWithASecureAddressWhateverIsAnnounced) {
    using enum AutoDowngradeToInsecureConnection;
    for (const auto allowed : {Never, Always}) {
        allowInsecureConnections = allowed;
        const auto attic = Merge("attic", Way("https://attic.example"));
        manager.SetPrimaryServer(attic);
        Merge("attic", Way("http://10.0.0.66:32400", ConnectionOrigin::Discovered, ConnectionState::Untested));
        EXPECT_EQ(attic->ActiveConnection()->address.host(), "attic.example") << "nobody asked the user";
        Merge("attic", Way("https://moved.example"));
        EXPECT_EQ(HostsOf(*attic), QStringList("moved.example"));
        EXPECT_EQ(attic->ActiveConnection()->address.host(), "moved.example");
        manager.RemoveServer(attic);
    }
}

TEST_F(TavuServerManagerTest, LeavesOutWhatLeadsNowhere) {
    EXPECT_EQ(Merge("attic", Way("http://169.254.3.4:32400")), nullptr);
    EXPECT_EQ(Merge("self", Way("http://10.0.0.5:32400")), nullptr);
    EXPECT_EQ(Heard(), QStringList());
}

TEST_F(TavuServerManagerTest, GivesAnAddressToTheDeviceThatWasSeenThereLast) {
    const auto appear = [&](const QString& id, const QString& address) {
        manager.MergeConnection(std::make_shared<TavuPlayer>(id), Way(address));
    };
    appear("den", "http://10.0.0.7:32433");
    appear("hall", "http://10.0.0.8:32433");
    const auto hall = manager.FindPlayer("hall");
    appear("hall", "http://10.0.0.7:32433");
    EXPECT_EQ(manager.FindPlayer("den"), nullptr);
    EXPECT_EQ(manager.FindPlayer("hall"), hall) << "it has only moved";
    Merge("attic", Way("http://10.0.0.7:32433"));
    EXPECT_TRUE(manager.Players().isEmpty());
}

TEST_F(TavuServerManagerTest, TakesOverWhatTheAccountServiceRenews) {
    manager.SetAppLifetimeCancellationToken([] {
        std::stop_source over;
        over.request_stop();
        return over.get_token();
    }());  // nothing is sent
    const auto named = [](TavuConnectionType type, const QString& token) {
        const auto connection = Way("https://attic.example", ConnectionOrigin::MyTavu, ConnectionState::Untested);
        connection->type = type;
        connection->accessToken = token;
        return connection;
    };
    const auto attic = Merge("attic", named(TavuConnectionType::Local, "old"));
    HasStateChanged();
    Merge("attic", named(TavuConnectionType::Remote, "new"));
    ASSERT_EQ(attic->Connections().size(), 1);
    EXPECT_EQ(attic->ActiveConnection()->type, TavuConnectionType::Remote);
    EXPECT_EQ(attic->ActiveConnection()->accessToken, "new");
    EXPECT_TRUE(HasStateChanged());
}

TEST_F(TavuServerManagerTest, ForgetsTheServersOfTheAccountWhoeverFoundThemFirst) {
    using enum ConnectionOrigin;
    for (const auto& order : {std::pair(MyTavu, Discovered), {Discovered, MyTavu}}) {
        manager.SetMyTavuAccount({.accessToken = "jane-1", .id = 1001}, AccountChange::SignedIn);
        for (const auto origin : {order.first, order.second}) Merge("attic", Way("https://attic.example", origin));
        Merge("cellar", Way("http://10.0.0.6:32400"));
        manager.SetPrimaryServer(manager.FindServer("attic"));
        manager.SetMyTavuAccount({}, AccountChange::SignedOut);
        EXPECT_FALSE(manager.FindServer("attic")) << EnumName(order.first) << " came first";
        EXPECT_TRUE(manager.FindServer("cellar")) << "it is in the network, and not the account's";
    }
}

TEST_F(TavuServerManagerTest, RenewsTheRelayInUse) {
    std::stop_source over;
    over.request_stop();
    const auto relay = [](const char* address, const char* token) {
        const auto connection = Way(address, ConnectionOrigin::MyTavu, ConnectionState::Untested);
        connection->type = TavuConnectionType::Relay;
        connection->accessToken = token;
        return connection;
    };
    const auto inUse = relay("https://relay.example", "old");
    const auto attic = Merge("attic", inUse);
    inUse->SetConnectionState(ConnectionState::Available);
    manager.SetPrimaryServer(attic);
    manager.SetAppLifetimeCancellationToken(over.get_token());  // nothing is sent
    HasStateChanged();
    Merge("attic", relay("https://other.example", "new"));
    EXPECT_EQ(attic->Connections(), QList{inUse});
    EXPECT_EQ(inUse->accessToken, "new");
    EXPECT_EQ(inUse->address.host(), "relay.example") << "it works";
    EXPECT_TRUE(HasStateChanged());

    inUse->SetConnectionState(ConnectionState::Unavailable);
    HasStateChanged();
    Merge("attic", relay("https://other.example", "new"));
    EXPECT_EQ(attic->Connections(), QList{inUse});
    EXPECT_EQ(inUse->address.host(), "other.example");
    EXPECT_TRUE(HasStateChanged());
}

TEST_F(TavuServerManagerTest, LetsNobodyWorkForTheUserWhileItIsSuspended) {
    std::stop_source run;
    manager.SetAppLifetimeCancellationToken(run.get_token());
    const std::stop_token work = manager.AccountToken();
    EXPECT_FALSE(work.stop_requested());
    run.request_stop();
    EXPECT_TRUE(work.stop_requested());
    EXPECT_TRUE(manager.AccountToken().stop_requested()) << "a request that begins now would hold up the end";
    manager.SetAppLifetimeCancellationToken({});
    EXPECT_FALSE(manager.AccountToken().stop_requested());
}

TEST_F(TavuServerManagerTest, BelievesTheAccountServiceWhatOnlyItKnows) {
    const auto tell = [&](const Connection& connection, bool isPresent) {
        const auto server = std::make_shared<TavuServer>("attic");
        server->isPresent = server->hasRelay = isPresent;
        manager.MergeConnection(server, connection);
    };
    tell(Way("https://attic.example", ConnectionOrigin::MyTavu), true);
    tell(Way("http://10.0.0.5:32400"), false);
    const auto attic = manager.FindServer("attic");
    EXPECT_TRUE(attic->hasRelay) << "for when the user leaves the house";
    EXPECT_TRUE(attic->isPresent);
    tell(Way("https://attic.example", ConnectionOrigin::MyTavu), false);
    EXPECT_FALSE(attic->hasRelay);
}

/// Behind a VPN the account service sees another public address than that of the house.
TEST_F(TavuServerManagerTest, KnowsThatAServerIsNearbyWhenItWasHeard) {
    Async::ManualClock clock;
    const FakeNetwork network({.subnets = {QHostAddress::parseSubnet("10.0.0.0/24")}});
    allowInsecureConnections = AutoDowngradeToInsecureConnection::OnSameNetwork;
    const char* address = "https://10-0-0-5.attic.example";
    const auto list = [&] {
        const auto connection = Way(address, ConnectionOrigin::MyTavu, ConnectionState::Untested);
        connection->type = TavuConnectionType::Remote;
        return Merge("attic", connection);
    };
    const auto attic = list();
    EXPECT_FALSE(IsInLocalNetwork(*attic));

    const auto announced = std::make_shared<TavuServer>("attic");
    announced->isOnOurNetwork = true;
    announced->heardAt = clock.Uptime();
    const auto plain = Way("http://10.0.0.66:32400", ConnectionOrigin::MyTavu);
    attic->AddOrReplaceConnection(plain);
    manager.MergeConnection(announced, Way(address));
    EXPECT_EQ(attic->Connections().front()->type, TavuConnectionType::Local);
    list();
    EXPECT_TRUE(IsInLocalNetwork(*attic)) << "whatever the account service says";
    EXPECT_FALSE(MayBeAsked(*attic, *plain)) << "anybody can announce it, and read along then";

    clock.Advance(std::chrono::minutes(16));
    EXPECT_FALSE(IsInLocalNetwork(*attic));
}

TEST_F(TavuServerManagerTest, MergesThePlayersThatAServerLists) {
    static constexpr std::pair<const char*, bool> elements[] = {
        {R"(<Server name="Den" machineIdentifier="den" address="10.0.0.7" port="32433" protocolVersion="1"/>)", true},
        {R"(<Server machineIdentifier="a" address="10.0.0.7" port="70000"/>)", false},
        {R"(<Server machineIdentifier="a" address="" port="32433"/>)", false},
        {R"(<Server address="10.0.0.7" port="32433"/>)", false},
        {R"(<Server machineIdentifier="a" address="10.0.0.7" port="32433" protocolVersion="new"/>)", false},
        {R"(<Server machineIdentifier="self" address="10.0.0.7" port="32433"/>)", false},
        {R"(<Video machineIdentifier="a" address="10.0.0.7" port="32433"/>)", false},
    };
    std::stop_source over;
    over.request_stop();
    manager.SetAppLifetimeCancellationToken(over.get_token());
    for (const auto& [element, isPlayer] : elements) {
        const auto merged = manager.MergePlayer(*ReadItem(element), "attic");
        EXPECT_EQ(merged != nullptr, isPlayer) << element;
    }
    const auto den = manager.FindPlayer("den");
    ASSERT_TRUE(den);
    EXPECT_EQ(den->ActiveConnection()->originMediaServerId, "attic");
    EXPECT_FALSE(den->IsObsolete());
    EXPECT_EQ(manager.Players().size(), 1);
}

TEST_F(TavuServerManagerTest, ChoosesThePrimaryServer) {
    struct Candidate {
        const char* id;
        ConnectionOwnership ownership;
        ConnectionCapabilities capabilities;
        const char* address = "https://a.example";
        ConnectionState state = ConnectionState::Available;
    };
    using enum ConnectionOwnership;
    const ConnectionCapabilities full = ConnectionCapability::VideoTranscoder;
    const ConnectionCapabilities small = ConnectionCapability::Secondary;
    const auto add = [&](const Candidate& candidate) {
        const auto server = std::make_shared<TavuServer>(candidate.id);
        server->capabilities = candidate.capabilities;
        const auto connection = Way(candidate.address, ConnectionOrigin::MyTavu, candidate.state);
        connection->ownership = candidate.ownership;
        server->AddOrReplaceConnection(connection);
        manager.AddServer(server);
        return server;
    };
    const auto chosen = [&] {
        manager.SelectBestPrimaryServer();
        return manager.PrimaryServer() ? manager.PrimaryServer()->id : QString();
    };
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;

    add({"off", Owned, full, "https://a.example", ConnectionState::Unavailable});
    add({"plain", Owned, full, "http://10.0.0.5"});
    EXPECT_EQ(chosen(), "");
    const auto shared = add({"shared", Shared, full});
    EXPECT_EQ(chosen(), "") << "the user may allow his own";
    manager.DeclineInsecureServer("plain");
    EXPECT_EQ(chosen(), "shared");
    add({"small", Home, small});
    EXPECT_EQ(chosen(), "shared") << "it works";
    EXPECT_EQ(manager.GetPersistenceState().isPrimaryServerChosen, false);
    const auto owned = add({"owned", Owned, full});
    EXPECT_EQ(chosen(), "owned") << "the other was only the first to answer";
    EXPECT_FALSE(manager.GetPersistenceState().isPrimaryServerChosen) << "the user's own stays, like a choice";
    shared->ActiveConnection()->SetConnectionState(ConnectionState::Unavailable);
    owned->ActiveConnection()->SetConnectionState(ConnectionState::Unavailable);
    EXPECT_EQ(chosen(), "small");

    EXPECT_FALSE(manager.SetPrimaryServer(owned)) << "it is away";
    EXPECT_EQ(manager.PrimaryServerId(), "small");
    EXPECT_EQ(TavuServerManager::Published()->PrimaryServer()->id, "small");
}

TEST_F(TavuServerManagerTest, TakesThisDeviceUntilThereIsAServer) {
    SetSelfServerPort(32500);
    manager.UpdateSelfServer();
    const auto choose = [this] {
        manager.SelectBestPrimaryServer();
        return manager.PrimaryServerId();
    };
    EXPECT_EQ(choose(), "self");
    const auto neighbour = Way("http://10.0.0.5:32400");
    neighbour->ownership = ConnectionOwnership::Unknown;
    Merge("neighbour", neighbour);
    EXPECT_EQ(choose(), "neighbour");
    neighbour->SetConnectionState(ConnectionState::Unavailable);
    EXPECT_EQ(choose(), "neighbour") << "the user is asked first";

    manager.SetPrimaryServer(manager.FindServer("self"));
    neighbour->SetConnectionState(ConnectionState::Available);
    EXPECT_EQ(choose(), "self") << "his choice";
    SetSelfServerPort({});
}

TEST_F(TavuServerManagerTest, LeavesNobodyTheRightToDeleteOfTheUserBefore) {
    Merge("attic", Way("https://attic.example", ConnectionOrigin::Manual))->capabilities =
        ConnectionCapability::AllowMediaDeletion | ConnectionCapability::Hubs;
    const auto capabilities = [&](const TavuNet::MyTavuAccount& next, AccountChange change) {
        manager.SetMyTavuAccount(next, change);
        const auto attic = TavuServerManager::Published()->FindServer("attic");
        return attic ? attic->capabilities : ConnectionCapability::Unknown;
    };
    EXPECT_EQ(capabilities({.accessToken = "jane-1", .id = 1001}, AccountChange::SignedIn), ConnectionCapability::Hubs);
    manager.FindServer("attic")->capabilities.setFlag(ConnectionCapability::AllowMediaDeletion);
    EXPECT_EQ(capabilities({.accessToken = "mia-1", .id = 1003, .isRestricted = true}, AccountChange::Switched),
              ConnectionCapability::Unknown)
        << "she does not get this server";
    EXPECT_EQ(capabilities({.accessToken = "tom-1", .id = 1002}, AccountChange::Switched), ConnectionCapability::Hubs);
}

TEST_F(TavuServerManagerTest, StaysWithItsPrimaryServerWhenTheUserSignsIn) {
    Merge("cabin", Way("https://cabin.example"));
    const auto attic = Merge("attic", Way("https://attic.example"));
    manager.SetPrimaryServer(attic);
    manager.SetMyTavuAccount({.accessToken = "jane-1", .id = 1001}, AccountChange::SignedIn);
    EXPECT_EQ(manager.PrimaryServerId(), "");
    manager.SelectBestPrimaryServer();
    EXPECT_EQ(manager.PrimaryServer(), attic);
}

TEST_F(TavuServerManagerTest, StaysWithItsPrimaryServerWhenTheUserSignsOut) {
    const auto cellar = Merge("cellar", Way("https://cellar.example", ConnectionOrigin::Manual));
    const auto found = Way("https://attic.example");
    found->ownership = ConnectionOwnership::Unknown;
    const auto attic = Merge("attic", found);
    manager.SetPrimaryServer(attic);
    manager.SetMyTavuAccount({.accessToken = "jane-1", .id = 1001}, AccountChange::SignedIn);
    manager.SetPrimaryServer(attic);
    manager.SetMyTavuAccount({}, AccountChange::SignedOut);
    manager.SelectBestPrimaryServer();
    ASSERT_TRUE(manager.CanBePrimaryServer(*cellar));
    EXPECT_EQ(manager.PrimaryServer(), attic);
}

TEST_F(TavuServerManagerTest, ReturnsToTheServerThatTheUserChose) {
    const auto attic = Merge("attic", Way("https://attic.example"));
    const auto cabin = Merge("cabin", Way("https://cabin.example"));
    manager.SetPrimaryServer(attic);
    const auto chosen = [&](ConnectionState state) {
        attic->ActiveConnection()->SetConnectionState(state);
        manager.SelectBestPrimaryServer();
        return manager.PrimaryServer();
    };
    EXPECT_EQ(chosen(ConnectionState::Unavailable), cabin);
    EXPECT_EQ(manager.GetPersistenceState().storedPrimaryServerId, "attic") << "also after a start";
    EXPECT_EQ(chosen(ConnectionState::Available), attic);

    EXPECT_EQ(chosen(ConnectionState::Unavailable), cabin);
    manager.SetPrimaryServer(cabin);
    EXPECT_EQ(chosen(ConnectionState::Available), cabin) << "now that is his choice";

    manager.RemoveServer(cabin);
    EXPECT_EQ(manager.PrimaryServer(), attic);
    EXPECT_EQ(manager.GetPersistenceState().storedPrimaryServerId, "attic") << "nobody waits for one that has gone";
}

TEST_F(TavuServerManagerTest, HasAPrimaryServerAsLongAsOneWorks) {
    const auto attic = Merge("attic", Way("https://attic.example"));
    Merge("cellar", Way("https://cellar.example"));
    manager.SetPrimaryServer(attic);
    Heard();

    manager.CleanServerConnections(
        [](const auto& connection) { return connection.address.host() == "cellar.example"; });
    EXPECT_EQ(manager.PrimaryServer(), attic);
    EXPECT_EQ(Heard(), QStringList("-cellar"));

    const auto again = std::make_shared<TavuServer>("attic");
    again->AddOrReplaceConnection(Way("https://attic.example"));
    manager.AddServer(again);
    EXPECT_EQ(manager.PrimaryServer(), again);
    attic->TrySetActiveConnection(nullptr);
    EXPECT_EQ(Heard(), QStringList({"+attic", "primary attic"})) << "nobody listens to the old one";

    const auto barn = Merge("barn", Way("https://barn.example"));
    manager.SetPageOpen(true);
    manager.RemoveServer(again);
    EXPECT_EQ(manager.PrimaryServer(), barn);
    EXPECT_TRUE(again->IsUnavailable()) << "for those who still have it";
    manager.RemoveServer(barn);
    EXPECT_EQ(manager.PrimaryServer(), nullptr);
    EXPECT_EQ(manager.PrimaryServerId(), "attic") << "in case it comes back";
}

TEST_F(TavuServerManagerTest, AsksBeforePlainHttpServesThePrimaryServer) {
    const auto attic = Merge("attic", Way("https://attic.example", ConnectionOrigin::MyTavu));
    const auto plain = Way("http://10.0.0.5:32400");
    Merge("attic", plain);
    const auto cellar = Merge("cellar", Way("https://cellar.example"));
    manager.SetPrimaryServer(attic);
    Connection asked;
    QObject::connect(&manager, &TavuServerManager::connectionChangeApprovalRequested,
                     [&](const Connection& connection) { asked = connection; });

    const auto secure = attic->ActiveConnection();
    secure->SetConnectionState(ConnectionState::Unavailable);
    EXPECT_EQ(asked, plain);
    EXPECT_EQ(attic->ActiveConnection(), secure) << "until there is an answer";
    manager.SetConnectionChangeApproved(plain, false);
    EXPECT_EQ(attic->ActiveConnection(), secure);
    EXPECT_EQ(manager.PrimaryServer(), cellar);
}

TEST_F(TavuServerManagerTest, UsesPlainHttpForThePrimaryServerOnlyAsTheUserAllows) {
    using enum AutoDowngradeToInsecureConnection;
    QObject::connect(&manager, &TavuServerManager::connectionChangeApprovalRequested,
                     [&](const Connection& connection) { ApproveChangeRequest(manager, connection); });
    for (const auto& [setting, isUsed] : {std::pair{Always, true}, {OnSameNetwork, false}, {Never, false}}) {
        allowInsecureConnections = setting;
        const auto attic = Merge("attic", Way("https://attic.example", ConnectionOrigin::MyTavu));
        manager.SetPrimaryServer(attic);
        const auto secure = attic->ActiveConnection();
        const auto plain = Way("http://10.0.0.5:32400");
        Merge("attic", plain);
        secure->SetConnectionState(ConnectionState::Unavailable);
        EXPECT_EQ(attic->ActiveConnection() == plain, isUsed) << EnumName(setting);
        manager.RemoveServer(attic);
    }
}

TEST_F(TavuServerManagerTest, TellsOneThingAfterTheOther) {
    QObject::connect(&manager, &TavuServerManager::deviceAdded, [&](const auto& device) {
        if (device->id == "attic") Merge("cellar", Way("https://cellar.example"));
        heard << device->id + " is " + (TavuServerManager::Published()->FindServer("cellar") ? "known" : "not known");
    });
    Merge("attic", Way("https://attic.example"));
    EXPECT_EQ(Heard(), QStringList({"+attic", "attic is known", "primary attic", "+cellar", "cellar is known"}));
}

TEST_F(TavuServerManagerTest, StaysConsistentWhateverHappens) {
    std::mt19937 random(7);
    const auto pick = [&](int count) { return int(random() % unsigned(count)); };
    QSet<QString> told;
    QObject::connect(&manager, &TavuServerManager::deviceAdded, [&](const auto& device) { told << device->id; });
    QObject::connect(&manager, &TavuServerManager::deviceRemoved, [&](const auto& device) { told.remove(device->id); });

    const auto randomWay = [&] {
        const int host = pick(12);
        return Way(QString("%1://10.0.0.%2:32400").arg(host % 3 ? "https" : "http").arg(host),
                   ConnectionOrigin(pick(4)), ConnectionState(pick(4)));
    };
    const auto randomServer = [&] {
        const auto servers = manager.AllServers();
        return servers.isEmpty() ? nullptr : servers[pick(int(servers.size()))];
    };
    const auto oneOf = [&](const TavuDevice& device) {
        return device.Connections()[pick(int(device.Connections().size()))];
    };
    const std::function<void()> events[] = {
        [&] { Merge(QString("server %1").arg(pick(6)), randomWay()); },
        [&] { manager.MergeConnection(std::make_shared<TavuPlayer>(QString("player %1").arg(pick(4))), randomWay()); },
        [&] {
            if (const auto server = randomServer()) oneOf(*server)->SetConnectionState(ConnectionState(pick(4)));
        },
        [&] {
            if (const auto server = randomServer()) oneOf(*server)->SetConnectionState(ConnectionState::Available);
        },
        [&] {
            if (const auto server = randomServer(); server && pick(4) == 0) manager.RemoveServer(server);
        },
        [&] {
            const auto server = std::make_shared<TavuServer>(QString("server %1").arg(pick(6)));
            server->AddOrReplaceConnection(randomWay());
            manager.AddServer(server);
        },
        [&] {
            const QString host = QString("10.0.0.%1").arg(pick(12));
            manager.CleanServerConnections([&](const auto& connection) { return connection.address.host() == host; });
            manager.CleanPlayerConnections([&](const auto& connection) { return connection.address.host() == host; });
        },
        [&] { manager.SetPrimaryServer(randomServer()); },
        [&] { manager.SelectBestPrimaryServer(); },
        [&] {
            const auto primary = manager.PrimaryServer();
            if (const auto waiting = primary ? primary->ConnectionQueuedForApproval() : nullptr)
                manager.SetConnectionChangeApproved(waiting, pick(2));
        },
    };

    for (int step = 0; step < 10'000; ++step) {
        const int event = pick(std::size(events));
        events[event]();
        SCOPED_TRACE(testing::Message() << "step " << step << ", event " << event);

        QSet<QString> known, playerAddresses;
        const auto check = [&](const TavuDevice& device) {
            EXPECT_FALSE(known.contains(device.id));
            known << device.id;
            EXPECT_FALSE(device.Connections().isEmpty());
            EXPECT_TRUE(device.Connections().contains(device.ActiveConnection()) ||
                        device.ConnectionQueuedForApproval());
        };
        for (const auto& server : manager.AllServers()) check(*server);
        for (const auto& player : manager.Players()) {
            check(*player);
            for (const QString& host : HostsOf(*player)) {
                EXPECT_FALSE(playerAddresses.contains(host));
                playerAddresses << host;
            }
        }
        EXPECT_EQ(told, known);
        const auto primary = manager.PrimaryServer();
        EXPECT_TRUE(!primary || manager.AllServers().contains(primary));
        const auto published = TavuServerManager::Published();
        EXPECT_EQ(published->AllServers().size() + published->Players().size(), known.size());
        EXPECT_EQ(published->PrimaryServerId(), manager.PrimaryServerId());
        for (const auto& server : manager.AllServers())
            EXPECT_EQ(HostsOf(*published->FindServer(server->id)), HostsOf(*server));
        if (HasFailure()) break;
    }
}
