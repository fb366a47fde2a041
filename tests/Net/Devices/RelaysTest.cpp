#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/Relays.h>
#include <Net/Devices/TavuServerManager.h>

#include <Support/Await.h>
#include <Support/FakeNetwork.h>
#include <Support/HttpServer.h>

using namespace TavuNet;
using enum ConnectionState;

namespace {

struct RelaysTest : testing::Test {
    using Type = TavuConnectionType;

    RelaysTest() {
        allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
        manager.SetMyTavuAccount({.accessToken = "jane-1", .id = 1001});
    }

    static std::shared_ptr<TavuConnection> Add(TavuServer& server, const QUrl& address, Type type,
                                               ConnectionState state) {
        const auto connection = std::make_shared<TavuConnection>(address);
        connection->origin = ConnectionOrigin::MyTavu;
        connection->type = type;
        connection->SetConnectionState(state);
        server.AddOrReplaceConnection(connection);
        return connection;
    }

    /// One with a relay, and a direct way in this state.
    std::shared_ptr<TavuServer> Server(ConnectionState direct, const QUrl& relay = QUrl("https://relay.example"),
                                       const QString& address = "https://attic.example") {
        const auto server = std::make_shared<TavuServer>("attic");
        server->isPresent = server->hasRelay = true;
        Add(*server, QUrl(address), Type::Remote, direct);
        Add(*server, relay, Type::Relay, Untested);
        return server;
    }

    FakeNetwork network{{.internetConnection =
                             Platform::ConnectionProfile{.connectivity = Platform::ConnectivityLevel::InternetAccess}}};
    TavuServerManager manager;
};

}  // namespace

TEST_F(RelaysTest, AreForServersThatCannotBeReachedOtherwise) {
    const auto server = Server(Unavailable);
    server->TrySetActiveConnection(server->Connections()[0]);
    EXPECT_TRUE(IsRelayRequiredFor(*server) && IsNewRelayConnectionRequiredFor(*server));

    const auto expectNone = [](const TavuServer& server, const char* why) {
        EXPECT_FALSE(IsRelayRequiredFor(server) || IsNewRelayConnectionRequiredFor(server)) << why;
    };
    for (const auto state : {Available, Untested}) expectNone(*Server(state), "there is, or may be, a direct way");
    expectNone(*Server(Unavailable, QUrl("https://relay.example"), "http://attic.example"),
               "plain http is not allowed");
    const auto absent = Server(Unavailable);
    absent->isPresent = false;
    expectNone(*absent, "the service does not see it");
    const auto found = Server(Unavailable);
    for (const auto& connection : found->Connections()) connection->origin = ConnectionOrigin::Discovered;
    expectNone(*found, "the account does not know it");

    network.state.internetConnection->connectivity = Platform::ConnectivityLevel::LocalAccess;
    EXPECT_FALSE(IsNewRelayConnectionRequiredFor(*server));
    manager.SetMyTavuAccount({}, AccountChange::SignedOut);
    expectNone(*server, "nobody is signed in");
}

TEST_F(RelaysTest, StartOnlyWhenTheyWork) {
    HttpServer relay;
    const auto server = Server(Unavailable, relay.Url());
    manager.AddServer(server);
    EXPECT_FALSE(Await(StartRelayForServerAsync(server, {}))) << "nobody answers there";
    relay.On("/", HttpAnswer::Xml("<MediaContainer machineIdentifier=\"attic\" version=\"3.2.0.14\"/>"));
    EXPECT_TRUE(Await(StartRelayForServerAsync(server, {})));
    EXPECT_EQ(server->ActiveConnection()->type, Type::Relay);
    EXPECT_TRUE(manager.SetPrimaryServer(server));
}
