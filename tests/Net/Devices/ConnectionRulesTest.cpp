#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/FormerSecurity.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Http/RequestRules.h>

#include <Support/FakeNetwork.h>

#include <gtest/gtest.h>

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

std::shared_ptr<TavuConnection> Connect(const std::shared_ptr<TavuDevice>& device, const char* address,
                                        ConnectionOrigin origin = ConnectionOrigin::Manual) {
    auto connection = std::make_shared<TavuConnection>(QUrl(address));
    connection->origin = origin;
    device->AddOrReplaceConnection(connection);
    return connection;
}

}  // namespace

TEST(ConnectionRules, PlainHttpIsSecureOnlyOnThisMachine) {
    const auto isSecure = [](const char* address) { return IsSecure(TavuConnection(QUrl(address))); };
    EXPECT_TRUE(isSecure("https://media.example.org"));
    EXPECT_TRUE(isSecure("http://127.0.0.7:32400"));
    EXPECT_TRUE(isSecure("http://[::1]:32400"));
    EXPECT_FALSE(isSecure("http://192.168.1.20:32500"));

    const FakeNetwork network({.hostNames = {"192.168.1.20"}});
    SetSelfServerPort(32500);
    EXPECT_TRUE(isSecure("http://192.168.1.20:32500")) << "our own server";
    EXPECT_FALSE(isSecure("http://192.168.1.20:32400"));
}

TEST(ConnectionRules, NothingIsSupportedBeforeTheServerWasAsked) {
    const auto server = std::make_shared<TavuServer>("a1b2");
    const auto connection = Connect(server, "http://10.0.0.5");
    EXPECT_FALSE(IsSupported(*server, {}));
    EXPECT_FALSE(CanTranscode(*connection, MediaType::Music));
    connection->InformCommunicationSuccessful();
    EXPECT_FALSE(connection->LastSuccessfulCommunication()) << "it still has to be tested";

    server->capabilities = ConnectionCapability::AudioTranscoder | ConnectionCapability::PhotoTranscoder;
    EXPECT_TRUE(IsSupported(*server, {}));
    EXPECT_TRUE(CanTranscode(*connection, MediaType::Music));
    EXPECT_FALSE(CanTranscode(*connection, MediaType::Video));
    EXPECT_THROW(CanTranscode(*connection, MediaType::All), std::out_of_range);
    connection->InformCommunicationSuccessful();
    EXPECT_TRUE(connection->LastSuccessfulCommunication());
    EXPECT_FALSE(connection->Clone()->LastSuccessfulCommunication());
    EXPECT_EQ(connection->Clone()->DeviceId(), "a1b2");
}

TEST(ConnectionRules, PlainHttpTakesTheUsersChoice) {
    using enum AutoDowngradeToInsecureConnection;
    const auto server = std::make_shared<TavuServer>("a1b2");
    EXPECT_FALSE(AllowDowngradeToInsecureConnection(*server, Never)) << "no connection was typed in";
    EXPECT_TRUE(AllowDowngradeToInsecureConnection(*server, Always));
    EXPECT_FALSE(AllowDowngradeToInsecureConnection(*server, OnSameNetwork));
    server->isOnOurNetwork = true;
    EXPECT_TRUE(AllowDowngradeToInsecureConnection(*server, OnSameNetwork));

    server->isHttpsRequired = true;
    EXPECT_FALSE(AllowDowngradeToInsecureConnection(*server, OnSameNetwork));
    EXPECT_FALSE(AllowDowngradeToInsecureConnection(*server, Always));
    EXPECT_TRUE(AllowDowngradeToInsecureConnection(TavuPlayer("c3d4"), Never));
}

TEST(ConnectionRules, JudgeEveryConnectionAlone) {
    using enum AutoDowngradeToInsecureConnection;
    using enum ConnectionUse;
    const auto server = std::make_shared<TavuServer>("a1b2");
    const auto typed = Connect(server, "http://10.0.0.5");
    const auto announced = Connect(server, "http://10.0.0.6", ConnectionOrigin::Discovered);
    EXPECT_EQ(JudgeUse(*server, *typed, Never), Allowed) << "the user means it";
    typed->accessToken = "secret";
    EXPECT_EQ(JudgeUse(*server, *typed, Never), InsecureNotAllowed) << "the account service lists the same address";
    typed->accessToken = "";
    EXPECT_EQ(JudgeUse(*server, *announced, Never), InsecureNotAllowed) << "he did not mean this one";
    EXPECT_EQ(JudgeUse(*server, *announced, Always), Allowed) << "there is no other way, and no token";

    const FakeNetwork network({.subnets = {QHostAddress::parseSubnet("10.0.0.0/24")}});
    const auto secure = Connect(server, "https://attic.example", ConnectionOrigin::MyTavu);
    const auto plain = Connect(server, "http://10.0.0.7", ConnectionOrigin::MyTavu);
    const auto relay = Connect(server, "http://relay.example", ConnectionOrigin::MyTavu);
    relay->type = TavuConnectionType::Relay;
    const auto local = Connect(server, "http://127.0.0.1:32400", ConnectionOrigin::Discovered);
    const struct {
        const std::shared_ptr<TavuConnection>& connection;
        ConnectionUse never, onSameNetwork, always;
    } cases[] = {
        {secure, Allowed, Allowed, Allowed},
        {local, Allowed, Allowed, Allowed},
        {plain, InsecureNotAllowed, InsecureNotAllowed, Allowed},
        {typed, InsecureNotAllowed, InsecureNotAllowed, Allowed},  // there is a token now
        {announced, InsecureRefused, InsecureRefused, InsecureRefused},
        {relay, InsecureRefused, InsecureRefused, InsecureRefused},
    };
    for (const auto& [connection, never, onSameNetwork, always] : cases) {
        SCOPED_TRACE(connection->address.toString().toStdString());
        EXPECT_EQ(JudgeUse(*server, *connection, Never), never);
        EXPECT_EQ(JudgeUse(*server, *connection, OnSameNetwork), onSameNetwork);
        EXPECT_EQ(JudgeUse(*server, *connection, Always), always);
    }
    server->isOnOurNetwork = true;
    EXPECT_EQ(JudgeUse(*server, *plain, OnSameNetwork), Allowed);
    server->isHttpsRequired = true;
    EXPECT_EQ(JudgeUse(*server, *plain, OnSameNetwork), InsecureRefused);
}

/// A laptop that leaves the house still has the account service's word that the server is in its network.
TEST(ConnectionRules, TheSameNetworkHasToContainTheAddress) {
    constexpr auto setting = AutoDowngradeToInsecureConnection::OnSameNetwork;
    const struct {
        const char* network;
        const char* address;
        bool isAllowed;
    } cases[] = {
        {"192.168.1.7/24", "http://192.168.1.20:32400", true},
        {"172.20.5.7/16", "http://192.168.1.20:32400", false},  // a hotel
        {"192.168.2.7/24", "http://192.168.1.20:32400", false},
        {"0.0.0.0/32", "http://192.168.1.20:32400", false},  // offline
        {"fd00:1::7/64", "http://[fd00:1::20]:32400", true},
        {"fd00:2::7/64", "http://[fd00:1::20]:32400", false},
        {"192.168.1.7/24", "http://attic.local:32400", false},  // any device can answer to a name
        {"172.20.5.7/16", "https://192.168.1.20:32400", true},
    };
    for (const auto& [subnet, address, isAllowed] : cases) {
        const FakeNetwork network({.subnets = {QHostAddress::parseSubnet(subnet)}});
        const auto server = std::make_shared<TavuServer>("a1b2");
        server->isOnOurNetwork = true;
        const auto connection = Connect(server, address, ConnectionOrigin::MyTavu);
        connection->accessToken = "secret";
        connection->SetIdentified(true);
        EXPECT_EQ(JudgeUse(*server, *connection, setting) == ConnectionUse::Allowed, isAllowed)
            << address << " from " << subnet;
        allowInsecureConnections = setting;
        EXPECT_EQ(AddAccessToken(*connection, connection->address.toString() + "/x").contains("secret"), isAllowed);
    }
}

TEST(ConnectionRules, SayWhatKeepsTheUserFromAServer) {
    using enum ServerAccess;
    using Origin = ConnectionOrigin;
    using State = ConnectionState;
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    const FakeNetwork network{{.internetConnection = Platform::ConnectionProfile{
                                   .connectivity = Platform::ConnectivityLevel::InternetAccess}}};
    const TavuServerManager manager;
    enum Sign { None, Heard, Present };  // heard in the local network, or in contact with the account service
    struct Way {
        const char* address;
        Origin origin;
        State state;
        WrongAnswer wrongAnswer = {};
    };
    const struct {
        std::vector<Way> ways;
        ServerAccess access;
        Sign sign = None;
    } cases[] = {
        {{{"https://attic.example", Origin::MyTavu, State::Available}}, Open},
        {{{"https://attic.example", Origin::MyTavu, State::Untested}}, Untested},
        {{{"https://attic.example", Origin::MyTavu, State::Unauthorized}}, Unauthorized},
        {{{"https://attic.example", Origin::MyTavu, State::Unavailable}}, Unreachable},
        {{{"http://10.0.0.5:32400", Origin::Discovered, State::Unauthorized}}, InsecureNotAllowed, Heard},
        {{{"http://10.0.0.5:32400", Origin::Discovered, State::Unavailable}}, Unreachable, Heard},
        {{{"http://10.0.0.5:32400", Origin::Discovered, State::Unavailable}}, Unreachable},
        {{{"http://10.0.0.5:32400", Origin::MyTavu, State::Untested}}, InsecureNotAllowed, Heard},
        {{{"http://10.0.0.5:32400", Origin::MyTavu, State::Unauthorized}}, InsecureNotAllowed, Present},
        {{{"http://10.0.0.5:32400", Origin::MyTavu, State::Unavailable}}, Unreachable, Present},
        {{{"http://10.0.0.5:32400", Origin::MyTavu, State::Untested}}, Unreachable},
        {{{"https://attic.example", Origin::MyTavu, State::Untested},
          {"http://10.0.0.5:32400", Origin::Discovered, State::Unavailable}},
         Untested,
         Heard},
        {{{"https://attic.example", Origin::MyTavu, State::Unavailable},
          {"http://203.0.113.5:32400", Origin::MyTavu, State::Untested}},
         Unreachable,
         Present},
        {{{"https://attic.example", Origin::MyTavu, State::Unavailable, WrongAnswer::Insecure},
          {"http://203.0.113.5:32400", Origin::MyTavu, State::Untested}},
         InsecureNotAllowed,
         Present},
        {{{"https://attic.example", Origin::MyTavu, State::Unavailable, WrongAnswer::Insecure},
          {"https://10.0.0.5:32400", Origin::MyTavu, State::Untested},
          {"http://10.0.0.5:32400", Origin::MyTavu, State::Untested}},
         Untested,
         Present},
        {{{"https://10.0.0.5:32400", Origin::MyTavu, State::Unavailable},
          {"http://10.0.0.5:32400", Origin::MyTavu, State::Unavailable}},
         Unreachable,
         Heard},
        {{{"https://attic.example", Origin::MyTavu, State::Unavailable},
          {"http://10.0.0.5:32400", Origin::MyTavu, State::Unauthorized}},
         InsecureNotAllowed,
         Heard},
        {{{"https://10.0.0.5:32400", Origin::MyTavu, State::Unavailable},
          {"http://10.0.0.5:32400", Origin::Discovered, State::Unauthorized}},
         Unreachable,
         Heard},
        // The name may lead to the same machine, which is hanging.
        {{{"https://attic.example:32400", Origin::MyTavu, State::Unavailable},
          {"http://203.0.113.5:32400", Origin::MyTavu, State::Unauthorized}},
         Unreachable,
         Present},
        {{{"https://attic.example:32400", Origin::MyTavu, State::Unavailable, WrongAnswer::Insecure},
          {"http://203.0.113.5:32400", Origin::MyTavu, State::Unauthorized}},
         InsecureNotAllowed,
         Present},
        {{{"http://127.0.0.1:32400", Origin::Discovered, State::Unavailable}}, Unreachable, Heard},
        {{{"http://10.0.0.5:32400", Origin::Manual, State::Unavailable}}, Unreachable},
        {{}, Unreachable},
    };
    for (const auto& [ways, access, sign] : cases) {
        const auto server = std::make_shared<TavuServer>("a1b2");
        server->isPresent = sign == Present;
        if (sign == Heard) server->heardAt = Async::Clock::Current().Uptime();
        for (const auto& [address, origin, state, wrongAnswer] : ways)
            Connect(server, address, origin)->SetConnectionState(state, nullptr, wrongAnswer);
        EXPECT_EQ(JudgeAccess(*server), access) << (ways.empty() ? "none" : ways.back().address) << ", " << sign;
    }
}

/// Somebody else may have its address now. A server that never had a certificate is used as it is.
TEST(ConnectionRules, NobodyIsAskedToTrustWhoeverAnswersForAServerThatWasSecure) {
    const FakeNetwork network({.internetConnection = Platform::ConnectionProfile{
                                   .connectivity = Platform::ConnectivityLevel::InternetAccess}});
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    const TavuServerManager manager;
    const auto server = std::make_shared<TavuServer>("a1b2");
    server->isPresent = true;
    const auto secure = Connect(server, "https://10.0.0.5:32400", ConnectionOrigin::MyTavu);
    Connect(server, "http://10.0.0.5:32400", ConnectionOrigin::MyTavu)
        ->SetConnectionState(ConnectionState::Unauthorized);
    secure->SetConnectionState(ConnectionState::Unavailable, nullptr, WrongAnswer::Insecure);
    EXPECT_EQ(JudgeAccess(*server), ServerAccess::InsecureNotAllowed);
    RememberThatItIsSecure(*server);
    EXPECT_EQ(JudgeAccess(*server), ServerAccess::Unreachable);
}

TEST(ConnectionRules, CellularNetworksAreSlowAndNeverTheServers) {
    FakeNetwork network({.internetConnection = Platform::ConnectionProfile{.interfaceType = 71}});
    TavuServer server("a1b2");
    server.isOnOurNetwork = true;
    EXPECT_TRUE(PrefersLocalConnections(server));
    EXPECT_EQ(GetCompensatedTimeout(20s), 20s);

    network.state.internetConnection->interfaceType = 244;
    EXPECT_FALSE(PrefersLocalConnections(server));
    EXPECT_EQ(GetCompensatedTimeout(20s), 35s);
}

TEST(NetworkBehavior, SaysWhatTheNetworkAllows) {
    EXPECT_EQ(GetBehavior(), NetworkBehavior::Normal);
    FakeNetwork network({.hostNames = {"attic", "192.168.1.20", "169.254.3.4", "127.0.0.1", "fd00::2"}});
    EXPECT_FALSE(HasLocalConnectivity()) << "offline";
    EXPECT_EQ(GetPublicAddresses(), QStringList("192.168.1.20"));

    auto& profile = network.state.internetConnection.emplace();
    profile.connectivity = Platform::ConnectivityLevel::ConstrainedInternetAccess;
    EXPECT_TRUE(TavuConnection().HasConnectivity());
    TavuConnection remote;
    remote.type = TavuConnectionType::Remote;
    EXPECT_FALSE(remote.HasConnectivity());
    profile.isMetered = true;
    EXPECT_EQ(GetBehavior(), NetworkBehavior::Conservative);
    profile.isOverDataLimit = true;
    EXPECT_EQ(GetBehavior(), NetworkBehavior::OptInOverDataLimit);
    profile.isRoaming = true;
    EXPECT_EQ(GetBehavior(), NetworkBehavior::OptInRoaming);
}

TEST(ConnectionRules, AnOldServerSaysWhyItCannotBePrimary) {
    TavuServerManager manager;
    const auto server = std::make_shared<TavuServer>("a1b2");
    const auto connection = Connect(server, "http://10.0.0.5");
    QString reason;
    EXPECT_FALSE(CanBePrimaryServer(manager, *server, reason));
    EXPECT_EQ(reason, "");

    connection->SetConnectionState(ConnectionState::Available);
    server->version = QVersionNumber{0, 9, 8, 13};
    EXPECT_TRUE(CanBePrimaryServer(manager, *server, reason));
    EXPECT_EQ(reason, "Version 0.9.8.14 is required");
    connection->type = TavuConnectionType::MyTavu;
    EXPECT_TRUE(CanBePrimaryServer(manager, *server, reason));
    EXPECT_EQ(reason, "");
}

TEST(TavuServerManager, FindsServersByIdentifierAndHost) {
    TavuServerManager manager;
    const auto server = std::make_shared<TavuServer>("a1b2");
    const auto first = Connect(server, "http://10.0.0.5:32400", ConnectionOrigin::MyTavu);
    const auto second = Connect(server, "https://Attic.example.org", ConnectionOrigin::MyTavu);
    manager.AddServer(server);
    manager.AddPlayer(std::make_shared<TavuPlayer>("a1b2"));

    EXPECT_EQ(manager.FindDevice("a1b2"), server);
    EXPECT_EQ(manager.GetConnection(QUrl("http://attic.EXAMPLE.org:1")), second);
    EXPECT_EQ(manager.GetConnection(QUrl("http://cellar")), nullptr);
    EXPECT_EQ(server->ActiveConnection(), first);

    second->ownership = ConnectionOwnership::Shared;
    EXPECT_EQ(manager.FindServer("a1b2", SharedServers::LeftOut), nullptr);
    EXPECT_EQ(manager.FindServer("a1b2", SharedServers::Included), server);
    EXPECT_TRUE(manager.NonSharedServers().isEmpty());

    const auto replacement = Connect(server, "http://10.0.0.5:32400");
    EXPECT_EQ(server->Connections(), QList({replacement, second}));
    EXPECT_EQ(server->ActiveConnection(), replacement);
    EXPECT_FALSE(server->TrySetActiveConnection(first)) << "no longer listed";
}
