#include <Async/Together.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/AwaitedServer.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/RequestRules.h>
#include <Net/Http/TavuClient.h>

#include <Support/Await.h>
#include <Support/FakeNetwork.h>
#include <Support/HttpServer.h>

#include <QSslConfiguration>
#include <QTcpServer>
#include <QTcpSocket>

#include <sys/fsuid.h>
#include <unistd.h>

using namespace TavuNet;
using namespace std::chrono_literals;
using enum ConnectionState;

/// One server with several addresses, each of which a test can take away.
struct TavuConnectionTest : testing::Test {
    using Connection = std::shared_ptr<TavuConnection>;
    using Type = TavuConnectionType;
    using Until = TavuDevice::TestUntil;

    TavuConnectionTest() {
        QSslConfiguration trust = QSslConfiguration::defaultConfiguration();
        trust.addCaCertificates(HttpServer::Authority());
        QSslConfiguration::setDefaultConfiguration(trust);
        allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
        manager.AddServer(attic);
    }

    static std::unique_ptr<HttpServer> Serve(const char* address, bool isSecure, const QByteArray& id = "attic") {
        auto server = std::make_unique<HttpServer>(HttpServer::Place{.address = address, .isSecure = isSecure});
        for (const char* path : {"/", "/identity"})
            server->On(path, HttpAnswer::Xml("<MediaContainer friendlyName='Attic' machineIdentifier='" + id + "'/>"));
        return server;
    }

    Connection Add(const QUrl& address, Type type = Type::Local, const std::shared_ptr<TavuDevice>& device = {}) {
        auto connection = std::make_shared<TavuConnection>(address);
        connection->type = type;
        connection->origin = ConnectionOrigin::Discovered;
        (device ? device : attic)->AddOrReplaceConnection(connection);
        return connection;
    }

    /// A way to `server`, which listens on 127.0.0.1, that is none of the loopback addresses.
    static QUrl Outside(const HttpServer& server) {
        QUrl address = server.Url();
        address.setHost("0.0.0.0");
        return address;
    }

    bool TestAll(TestForce force = TestForce::Always) {
        return Await(attic->TryTestConnectionsAsync(force, Until::AllAreDone, {}));
    }

    FakeNetwork network;
    TavuServerManager manager;
    std::shared_ptr<TavuServer> attic = std::make_shared<TavuServer>("attic");
};

TEST_F(TavuConnectionTest, FindsTheBestWayThatIsLeft) {
    const auto search = manager.BeginServerDiscovery();  // until it is over, no server becomes primary unasked
    attic->isOnOurNetwork = true;
    auto secureServer = Serve("127.0.0.2", true), plainServer = Serve("127.0.0.1", false),
         remoteServer = Serve("127.0.0.3", true);
    const auto remote = Add(remoteServer->Url(), Type::Remote), plain = Add(Outside(*plainServer)),
               secure = Add(secureServer->Url());

    EXPECT_TRUE(TestAll());
    EXPECT_EQ(attic->ActiveConnection(), secure);
    EXPECT_EQ(remote->State(), Available);
    EXPECT_EQ(plain->State(), Untested) << "not needed, and anybody could listen";
    EXPECT_TRUE(plainServer->Log().empty());

    const auto stop = [](std::unique_ptr<HttpServer>& server, const Connection& connection) {
        server.reset();
        connection->ForgetLastSuccessfulCommunication();
    };
    stop(secureServer, secure);
    EXPECT_TRUE(TestAll());
    EXPECT_EQ(secure->State(), Unavailable);
    EXPECT_EQ(attic->ActiveConnection(), plain) << "it is near";

    plainServer->On("/", HttpAnswer::Xml("<MediaContainer machineIdentifier='stranger'/>"));
    plain->ForgetLastSuccessfulCommunication();
    EXPECT_TRUE(TestAll());
    EXPECT_EQ(plain->State(), Unavailable);
    EXPECT_EQ(attic->ActiveConnection(), remote);

    stop(remoteServer, remote);
    EXPECT_FALSE(TestAll());
    EXPECT_TRUE(attic->IsUnavailable());
}

TEST_F(TavuConnectionTest, StaysOnTheNearPlainWayWhileHttpsIsDown) {
    const auto far = Serve("127.0.0.1", false), near = Serve("127.0.0.1", false);
    Add(Outside(*far), Type::Remote)->SetConnectionState(Available);
    const auto plain = Add(Outside(*near));
    plain->SetConnectionState(Available);
    Add(QUrl("https://127.0.0.9:1"));
    attic->TrySetActiveConnection(plain);
    QStringList moves;
    QObject::connect(attic.get(), &TavuDevice::activeConnectionChanged,
                     [&](const Connection& activated) { moves << activated->ToString(); });
    EXPECT_TRUE(TestAll());
    EXPECT_EQ(moves, QStringList());
    EXPECT_EQ(attic->ActiveConnection(), plain);
}

TEST_F(TavuConnectionTest, BelievesNoOtherUserOfThisMachine) {
    const auto named = Add(QUrl("https://attic.example"));
    named->origin = ConnectionOrigin::MyTavu;
    named->accessToken = "secret";
    const auto test = [&](const HttpServer& server) {
        const auto found = Add(server.Url());
        Await(found->TestConnectionAsync(TestForce::Always, {}));
        return std::pair(found->State(), server.Tokens());
    };
    const auto own = Serve("127.0.0.1", false);
    EXPECT_EQ(test(*own), std::pair(Available, std::set<QByteArray>{"secret"}));

    constexpr uid_t somebody = 1234;
    ::setfsuid(somebody);  // decides whose a new socket is
    const auto others = Serve("127.0.0.1", false);
    const bool isSomebody = ::setfsuid(::geteuid()) == int(somebody);
    if (!isSomebody) GTEST_SKIP() << "only root can be another user";
    EXPECT_EQ(test(*others), std::pair(Unavailable, std::set<QByteArray>()));
}

TEST_F(TavuConnectionTest, SendsNothingToWhoAnnouncesAServerThatHasASecureWay) {
    const auto neighbour = Serve("127.0.0.1", false);
    const auto announced = Add(Outside(*neighbour)), secure = Add(QUrl("https://127.0.0.9:1"));
    secure->origin = ConnectionOrigin::MyTavu;
    EXPECT_FALSE(TestAll());
    EXPECT_TRUE(neighbour->Log().empty());

    const auto named = std::make_shared<TavuConnection>(announced->address);
    named->origin = ConnectionOrigin::MyTavu;
    named->ownership = ConnectionOwnership::Owned;
    manager.MergeConnection(std::make_shared<TavuServer>("attic"), named);
    EXPECT_TRUE(TestAll()) << "the account service knows this address, too";
}

TEST_F(TavuConnectionTest, KnowsWhereOthersReachAServerOnThisMachine) {
    const auto server = Serve("127.0.0.1", false);
    const auto inside = Add(server->Url()), outside = Add(Outside(*server));
    network.state.hostNames = {outside->address.host()};
    for (const Connection& way : {inside, outside}) {
        Await(way->TestConnectionAsync(TestForce::Always, {}));
        EXPECT_EQ(way->State(), Available) << way->address.host().toStdString();
    }
}

TEST_F(TavuConnectionTest, IsContentWithTheFirstThatWorks) {
    const auto fast = Serve("127.0.0.2", false), slow = Serve("127.0.0.3", false);
    slow->Disturb("/", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto hanging = Add(slow->Url()), working = Add(fast->Url());
    std::stop_source end;
    EXPECT_TRUE(Await(attic->TryTestConnectionsAsync(TestForce::Always, Until::OneIsActive, end.get_token())));
    EXPECT_EQ(attic->ActiveConnection(), working);
    EXPECT_TRUE(hanging->IsTesting());
    end.request_stop();
    EXPECT_TRUE(Eventually([&] { return !hanging->IsTesting(); }));
    EXPECT_EQ(hanging->State(), Untested) << "nobody waited for the answer";
}

TEST_F(TavuConnectionTest, SharesTheTestThatRuns) {
    const auto server = Serve("127.0.0.2", false);
    const auto connection = Add(server->Url());
    std::stop_source first;
    const auto asked = connection->TestConnectionAsync(TestForce::WhenWorthwhile, first.get_token());
    const auto joined = connection->TestConnectionAsync(TestForce::WhenWorthwhile, {});
    EXPECT_EQ(Await(asked), Await(joined));
    EXPECT_EQ(server->Log().size(), 1);
    EXPECT_FALSE(connection->IsTesting());

    const auto givenUp = connection->TestConnectionAsync(TestForce::WhenWorthwhile, first.get_token());
    const auto patient = connection->TestConnectionAsync(TestForce::WhenWorthwhile, {});
    first.request_stop();
    EXPECT_TRUE(Await(patient)) << "somebody else had enough";
    EXPECT_THROW(Await(givenUp), Async::OperationCanceled);

    server->ClearLog();
    connection->InformCommunicationSuccessful();
    Await(connection->TryTestConnectionAsync(TestForce::Always, {}));
    EXPECT_TRUE(server->Log().empty()) << "it has just worked";
}

/// When the user changes, a server is often heard in the network before the account service lists it.
TEST_F(TavuConnectionTest, LearnsTheRightsOfThePresentUserOnly) {
    enum Guests { MayDelete, AreRefused };
    const struct {
        const char *before, *now;
        Guests guests;
        bool mayDelete;
    } cases[] = {
        {"", "tom", MayDelete, false},
        {"", "jane", AreRefused, true},
        {"jane", "tom", AreRefused, false},
        {"tom", "", MayDelete, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "first '" << c.before << "', then '" << c.now << "'");
        const auto server = Serve("127.0.0.2", false);
        server->On("/", [guests = c.guests](const HttpRequest& request) {
            const bool isKnown = request.target.contains("Token=");
            const char* mayDelete = request.target.contains("tom") ? "0" : "1";
            return HttpAnswer::Xml(
                QByteArray("<MediaContainer machineIdentifier='attic' allowMediaDeletion='") + mayDelete + "'/>",
                isKnown || guests == MayDelete ? 200 : 401);
        });
        server->Disturb("/", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
        const auto connection = Add(server->Url());
        connection->accessToken = QString(c.before);
        const auto test = connection->TestConnectionAsync(TestForce::Always, {});
        ASSERT_TRUE(Eventually([&] { return !server->Log("/").empty(); }));
        connection->accessToken = QString(c.now);
        const auto joined = connection->TestConnectionAsync(TestForce::Always, {});
        server->Release();
        EXPECT_TRUE(Await(joined));
        EXPECT_EQ(connection->State(), Available);
        EXPECT_EQ(attic->capabilities.testFlag(ConnectionCapability::AllowMediaDeletion), c.mayDelete);
        attic->RemoveConnection(connection);
    }
}

TEST_F(TavuConnectionTest, TellsRefusalsFromSilence) {
    auto server = Serve("127.0.0.1", false);
    const auto connection = Add(Outside(*server));
    const auto state = [&] {
        Await(connection->TestConnectionAsync(TestForce::Always, {}));
        return connection->State();
    };
    server->On("/", HttpAnswer::Xml("<Response code='401' status='No'/>", 401));
    EXPECT_EQ(state(), Unauthorized);
    server->On("/", HttpAnswer::Xml("", 500));
    EXPECT_EQ(state(), Unavailable);

    server->ClearLog();
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    EXPECT_EQ(state(), Unauthorized) << "it is there, but not for plain http";
    EXPECT_FALSE(TestAll());
    EXPECT_TRUE(server->Log().empty());
    server.reset();
    attic->isPresent = true;  // as the account service says, which has not noticed yet
    EXPECT_EQ(state(), Unavailable);
}

TEST_F(TavuConnectionTest, DoesNotBlameTheCertificateOfAServerThatHangs) {
    Async::ManualClock clock;
    QTcpServer hanging;
    ASSERT_TRUE(hanging.listen(QHostAddress::LocalHost));
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    for (const auto& [scheme, type] :
         {std::pair("https", Type::Local), {"http", Type::Local}, {"https", Type::Relay}}) {
        const char* host = type == Type::Relay ? "127.0.0.1" : "0.0.0.0";
        const auto way = Add(QUrl(QStringLiteral("%1://%2:%3").arg(scheme, host).arg(hanging.serverPort())), type);
        way->origin = ConnectionOrigin::MyTavu;
        const auto test = attic->TryTestConnectionsAsync(TestForce::Always, Until::AllAreDone, {});
        EXPECT_TRUE(Eventually([&] {
            clock.Advance(100ms);
            return test.IsDone();
        }));
        EXPECT_FALSE(IsCertificateInvalid(*attic)) << "also with " << way->ToString().toStdString();
        EXPECT_EQ(JudgeAccess(*attic), ServerAccess::Unreachable);
    }
}

/// Such as a router that forwards a port to a server that is off.
TEST_F(TavuConnectionTest, TakesWhoHangsUpAtOnceForNobody) {
    QTcpServer router;
    ASSERT_TRUE(router.listen(QHostAddress::LocalHost));
    QObject::connect(&router, &QTcpServer::newConnection, [&] { delete router.nextPendingConnection(); });
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    for (const char* scheme : {"https", "http"}) {
        const auto way = Add(QUrl(QStringLiteral("%1://0.0.0.0:%2").arg(scheme).arg(router.serverPort())));
        way->origin = ConnectionOrigin::MyTavu;
        EXPECT_FALSE(TestAll());
        EXPECT_FALSE(IsCertificateInvalid(*attic)) << scheme;
        EXPECT_EQ(JudgeAccess(*attic), ServerAccess::Unreachable) << "there is nothing that the user could allow";
    }
}

TEST_F(TavuConnectionTest, TellsNoStrangerTheTokenOverPlainHttp) {
    const auto attic = HttpAnswer::Xml("<MediaContainer machineIdentifier='attic'/>");
    const auto stranger = HttpAnswer::Xml("<MediaContainer machineIdentifier='stranger'/>");
    const struct {
        const char* name;
        HttpAnswer identity, root;
        ConnectionState state;  ///< only a server that is available gets the token
    } cases[] = {
        {"the server itself", attic, attic, Available},
        {"a server that refuses the first question", HttpAnswer::Xml("", 401), attic, Available},
        {"a server that does not know the question", HttpAnswer::Html("", 404), attic, Available},
        {"another server", stranger, stranger, Unavailable},
        {"a printer", HttpAnswer::Html("", 404), HttpAnswer::Html("<html><body>Ready</body></html>"), Unavailable},
        {"a router that wants a password", HttpAnswer::Html("", 401), HttpAnswer::Html("", 401), Unauthorized},
    };
    const auto server = Serve("127.0.0.1", false);
    const auto connection = Add(Outside(*server));
    connection->accessToken = "secret";
    for (const auto& [name, identity, root, state] : cases) {
        const bool isTokenSent = state == Available;
        server->ClearLog();
        server->On("/identity", identity);
        server->On("/", root);
        Await(connection->TestConnectionAsync(TestForce::Always, {}));
        EXPECT_EQ(connection->State(), state) << name;
        EXPECT_EQ(server->Tokens().contains("secret"), isTokenSent) << name;
        EXPECT_EQ(AddAccessToken(*connection, connection->address.toString() + "/x").contains("secret"), isTokenSent)
            << "in later requests to " << name;
    }
}

TEST_F(TavuConnectionTest, TellsTheTokenOnlyWhoIsIdentifiedInThePresentNetwork) {
    const auto server = Serve("127.0.0.1", false);
    server->On("/x", HttpAnswer::Xml("<MediaContainer/>"));
    const auto connection = Add(Outside(*server));
    const auto ask = [&](const TavuClient& client) {
        server->ClearLog();
        Await(Async::All(client.GetContainerAsync("/x"), client.GetContainerAsync("/x")));
        return server->Log("/identity").size();
    };
    EXPECT_EQ(ask(TavuClient(connection)), 0) << "nothing is secret yet";

    connection->accessToken = "secret";
    const TavuClient client(connection);
    EXPECT_EQ(ask(client), 1) << "both requests wait for the same answer";
    EXPECT_EQ(server->Tokens(), std::set<QByteArray>{"secret"});
    EXPECT_EQ(ask(client), 0);
    ++network.lostAddresses;
    EXPECT_EQ(ask(client), 1);
    EXPECT_EQ(server->Tokens(), std::set<QByteArray>{"secret"});

    ++network.lostAddresses;
    server->On("/identity", HttpAnswer::Xml("<MediaContainer machineIdentifier='stranger'/>"));
    server->ClearLog();
    EXPECT_THROW(Await(client.GetContainerAsync("/x")), TavuException);
    EXPECT_EQ(server->Tokens(), std::set<QByteArray>());
    EXPECT_TRUE(server->Log("/x").empty()) << "its pages are not those of the server";
}

/// Such as when a router forwards the port to another machine now: the certificate may be valid for both.
TEST_F(TavuConnectionTest, AsksNothingOfAnotherDeviceThatAnswersSecurely) {
    const auto server = Serve("127.0.0.2", true);
    const auto connection = Add(server->Url());
    connection->origin = ConnectionOrigin::MyTavu;
    connection->accessToken = "secret";
    const TavuClient client(connection);
    server->On("/x", HttpAnswer::Xml("<MediaContainer/>"));
    Await(client.GetContainerAsync("/x"));
    EXPECT_EQ(server->Tokens(), std::set<QByteArray>{"secret"});
    EXPECT_TRUE(server->Log("/identity").empty()) << "a certificate proves enough";

    const HttpAnswer stranger = HttpAnswer::Xml("<MediaContainer machineIdentifier='stranger'/>");
    const HttpAnswer right = HttpAnswer::Xml("<MediaContainer machineIdentifier='attic'/>");
    for (const char* path : {"/", "/identity"}) server->On(path, stranger);
    Await(connection->TestConnectionAsync(TestForce::Always, {}));
    server->ClearLog();
    EXPECT_THROW(Await(client.GetContainerAsync("/x")), TavuException);
    EXPECT_TRUE(server->Log("/x").empty());
    EXPECT_EQ(server->Tokens(), std::set<QByteArray>());

    for (const char* path : {"/", "/identity"}) server->On(path, right);
    Await(client.GetContainerAsync("/x"));
    EXPECT_EQ(server->Tokens(), std::set<QByteArray>{"secret"}) << "the server is back";
}

/// A page that is left takes back its request, while others still wait for the same server.
TEST_F(TavuConnectionTest, IsIdentifiedForOthersWhenOneGivesUp) {
    const auto server = Serve("127.0.0.1", false);
    const auto connection = Add(Outside(*server));
    server->Disturb("/identity", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    std::stop_source first;
    const auto one = connection->IdentifyAsync(first.get_token()), other = connection->IdentifyAsync({});
    ASSERT_TRUE(Eventually([&] { return !server->Log("/identity").empty(); }));
    server->EndDisturbances();
    first.request_stop();
    EXPECT_THROW(Await(one), Async::OperationCanceled);
    EXPECT_TRUE(Await(other));
}

TEST_F(TavuConnectionTest, LeavesAloneWhatWaitsForTheUser) {
    const auto server = Serve("127.0.0.1", false);
    const auto secure = Add(QUrl("https://127.0.0.9:1")), plain = Add(Outside(*server));
    secure->SetConnectionState(Available);
    manager.SetPrimaryServer(attic);
    secure->SetConnectionState(Untested);
    EXPECT_TRUE(TestAll()) << "it can be had for the asking";
    EXPECT_EQ(attic->ConnectionQueuedForApproval(), plain);
    EXPECT_EQ(attic->ActiveConnection(), secure);
    manager.Publish();

    server->ClearLog();
    plain->ForgetLastSuccessfulCommunication();
    TestAll();
    EXPECT_TRUE(server->Log().empty());
    EXPECT_TRUE(attic->SetConnectionChangeApproved(plain, true));
    EXPECT_TRUE(attic->IsAvailable());
}

TEST_F(TavuConnectionTest, IsTestedBeforeTheFirstRequest) {
    const auto server = Serve("127.0.0.2", false);
    Add(QUrl("http://127.0.0.9:1"));
    const auto working = Add(server->Url());
    const auto client = Await(TavuClient::FromServerAsync("attic", 20s, {}));
    EXPECT_EQ(client->Address(), working->address);
    EXPECT_EQ(Await(TavuClient::FromServerAsync("cellar", 20s, {})), nullptr);

    const auto state = [&](const QString& id) {
        const auto connection = TavuConnection::FromDeviceId(server->Url("/"), id, "token");
        Await(connection->TryTestConnectionAsync(TestForce::WhenWorthwhile, {}));
        return connection->State();
    };
    EXPECT_EQ(state("attic"), Available);
    EXPECT_EQ(state("cellar"), Unavailable) << "another server is there";
    EXPECT_EQ(state(""), Available) << "whoever it is";
}

TEST_F(TavuConnectionTest, AsksPlayersWhoTheyAre) {
    const auto player = std::make_shared<TavuPlayer>("kitchen");
    const auto server = Serve("127.0.0.2", false);
    const auto connection = Add(server->Url(), Type::Local, player);
    const auto state = [&](const QByteArray& id) {
        server->On("/resources", HttpAnswer::Xml("<MediaContainer><Player title='Kitchen' machineIdentifier='" + id +
                                                 "'/></MediaContainer>"));
        Await(connection->TestConnectionAsync(TestForce::Always, {}));
        return connection->State();
    };
    EXPECT_EQ(state("cellar"), Unavailable);
    EXPECT_EQ(state("kitchen"), Available);
    EXPECT_EQ(player->name, "Kitchen");
}

TEST_F(TavuConnectionTest, AsksAPlayerWhoseMediaAreShared) {
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;  // for servers
    const auto player = std::make_shared<TavuPlayer>("attic");
    const auto server = Serve("127.0.0.1", false);
    server->On("/resources", HttpAnswer::Xml("<MediaContainer><Player machineIdentifier='attic'/></MediaContainer>"));
    const auto connection = Add(Outside(*server), Type::Local, player);
    Add(Outside(*server));
    manager.AddPlayer(player);
    Await(connection->TestConnectionAsync(TestForce::Always, {}));
    EXPECT_EQ(connection->State(), Available);
}

TEST_F(TavuConnectionTest, NoticesARouterThatKeepsNamesToItself) {
    SetSecureDirectHostSuffix(".direct.invalid");
    const auto connection = Add(QUrl("https://2001-db8--5.abc.direct.invalid:32400"));
    const auto isRefused = [&] { return Await(attic->IsDnsRebindingProtectionPreventingConnectionAsync()); };
    network.state.internetConnection =
        Platform::ConnectionProfile{.connectivity = Platform::ConnectivityLevel::InternetAccess};
    EXPECT_FALSE(isRefused()) << "it is not on our network";
    attic->isOnOurNetwork = true;
    EXPECT_TRUE(isRefused());
    network.state.internetConnection->connectivity = Platform::ConnectivityLevel::LocalAccess;
    EXPECT_FALSE(isRefused()) << "nobody knows any name now";

    network.state.internetConnection->connectivity = Platform::ConnectivityLevel::InternetAccess;
    connection->address = QUrl("https://10-0-0-5.abc.direct.invalid:32400");
    EXPECT_FALSE(isRefused()) << "the router is not asked where this leads";
    connection->address = QUrl("https://attic.invalid:32400");
    EXPECT_FALSE(isRefused()) << "it may just be switched off";
}
