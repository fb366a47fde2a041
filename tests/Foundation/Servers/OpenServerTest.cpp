#include <Foundation/Servers/OpenServer.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/TavuException.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>
#include <Support/OtherHost.h>

#include <QSslConfiguration>

using namespace Tavu;
using namespace TavuNet;

struct AddServerAddress : testing::Test {
    AddServerAddress() { allowInsecureConnections = AutoDowngradeToInsecureConnection::Never; }

    auto Add(const QString& host, const QString& port, const QString& serverId = {}) {
        return Await(AddServerAddressAsync(host, port, serverId, {}));
    }
    std::string Failure(const QString& host, const QString& port, const QString& serverId = {}) {
        try {
            Add(host, port, serverId);
            return {};
        } catch (const TavuException& failure) {
            return failure.what();
        }
    }

    TavuServerManager manager;
};

TEST_F(AddServerAddress, SaysWhyNothingIsAdded) {
    const StandIn::MediaServer attic;
    const QString port = QString::number(attic.Url().port());
    EXPECT_TRUE(Add(" 127.0.0.2 ", port)->isOnOurNetwork);

    HttpServer other({.address = "127.0.0.4"});
    const QString otherPort = QString::number(other.Url().port());
    other.On("/", HttpAnswer::Html("<html>It works!</html>"));
    EXPECT_EQ(Failure("127.0.0.4", otherPort), "No media server found at 127.0.0.4");
    other.On("/", HttpAnswer::Xml("<MediaContainer version='3.2.0.14'/>"));
    EXPECT_EQ(Failure("127.0.0.4", otherPort), "No media server found at 127.0.0.4");
    other.On("/", HttpAnswer::Xml("<MediaContainer machineIdentifier='b'/>"));
    EXPECT_EQ(Failure("127.0.0.4", otherPort), "Unable to read version information from server.");
    other.On("/", {.status = 401});
    EXPECT_EQ(Failure("127.0.0.4", otherPort), "127.0.0.4 refused access.");
    other.On("/", {.status = 500});
    EXPECT_EQ(Failure("127.0.0.4", otherPort), "127.0.0.4 has a problem. Try again later.");
    const QString closedPort = [] { return QString::number(HttpServer().Url().port()); }();
    EXPECT_EQ(Failure("127.0.0.2", closedPort),
              "Found 127.0.0.2, but nothing responds on port " + closedPort.toStdString());

    EXPECT_EQ(Failure("127.0.0.2", "70000"), "Please enter a valid port");
    EXPECT_EQ(Failure("127.0.0.2", "abc"), "Please enter a valid port");
    EXPECT_EQ(Failure("the attic", port), "Please provide a valid hostname");
    const auto known = manager.AllServers().front();
    EXPECT_EQ(Failure("127.0.0.2", port, known->id), "That connection is already known");
    EXPECT_EQ(Add("127.0.0.2", port), known);
    EXPECT_EQ(Add("http://127.0.0.2:" + port + "/web/index.html", "1"), known);
    EXPECT_EQ(Add("127.0.0.2:" + port, "1"), known);
    EXPECT_EQ(Failure("::1", closedPort), "Found ::1, but nothing responds on port " + closedPort.toStdString());
    EXPECT_EQ(Failure("127.0.0.2", port, "another"), "The connection does not resolve to the same server");
    EXPECT_EQ(manager.AllServers().size(), 1);
    EXPECT_EQ(manager.AllServers().front()->Connections().size(), 1);
}

/// A server without an owner may show everything to anybody.
TEST_F(AddServerAddress, AddsForARestrictedUserOnlyWhatTheAccountLists) {
    const StandIn::MediaServer attic;
    const QString port = QString::number(attic.Url().port());
    manager.SetMyTavuAccount({.accessToken = "mia-1", .id = 1003, .isRestricted = true}, AccountChange::SignedIn);
    EXPECT_EQ(Failure("127.0.0.2", port),
              "127.0.0.2 isn’t shared with you. Ask the administrator of your home to share it.");
    EXPECT_TRUE(manager.AllServers().empty());

    const auto listed = std::make_shared<TavuConnection>(QUrl("https://attic.example:32400"));
    listed->origin = ConnectionOrigin::MyTavu;
    listed->accessToken = "mia-1@attic";
    manager.MergeConnection(std::make_shared<TavuServer>(attic.Identifier()), listed);
    EXPECT_EQ(Add("127.0.0.2", port, attic.Identifier())->Connections().size(), 2);
}

TEST_F(AddServerAddress, FindsAServerThatSpeaksOnlyHttps) {
    QSslConfiguration trust = QSslConfiguration::defaultConfiguration();
    trust.addCaCertificates(HttpServer::Authority());
    QSslConfiguration::setDefaultConfiguration(trust);
    const StandIn::MediaServer attic({.isSecure = true});
    EXPECT_EQ(Add("127.0.0.2", QString::number(attic.Url().port()))->ActiveConnection()->address, attic.Url());
}

TEST_F(AddServerAddress, SaysThatACertificateIsNotValid) {
    const StandIn::MediaServer attic({.isSecure = true});
    for (const char* host : {"127.0.0.2", "https://127.0.0.2"})
        EXPECT_EQ(Failure(host, QString::number(attic.Url().port())),
                  "Can’t use 127.0.0.2. Its certificate isn’t valid.")
            << host;
}

/// Most servers have no certificate. When the user types in an address, it is used without encryption, whatever the
/// setting says.
TEST_F(AddServerAddress, KeepsThePlainAddressThatWasTypedIn) {
    const StandIn::MediaServer server;
    const OtherHost host("10.0.0.5", server);
    const auto attic = Add("10.0.0.5", "32400");
    EXPECT_EQ(attic->name, "Attic");
    EXPECT_EQ(manager.PrimaryServer(), attic) << "there was none";
    const auto typed = attic->ActiveConnection();

    // Any device can announce an address in the name of a server. So an announced one changes nothing, and gets no
    // requests.
    const auto announced = std::make_shared<TavuConnection>(QUrl("http://10.0.0.66:32400"));
    announced->origin = ConnectionOrigin::Discovered;
    const auto device = std::make_shared<TavuServer>(attic->id);
    device->name = attic->name;
    manager.MergeConnection(device, announced);
    using enum AutoDowngradeToInsecureConnection;
    for (const auto setting : {Never, OnSameNetwork}) {
        allowInsecureConnections = setting;
        typed->ForgetLastSuccessfulCommunication();
        EXPECT_TRUE(Await(attic->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::AllAreDone, {})));
        EXPECT_EQ(attic->ActiveConnection(), typed);
        EXPECT_EQ(typed->State(), ConnectionState::Available);
        EXPECT_NE(announced->State(), ConnectionState::Available);
    }
}

/// A server that belongs to an account needs a token, which nobody else may read.
TEST_F(AddServerAddress, TakesTheSecureWayOnceTheAccountListsTheServer) {
    const StandIn::MediaServer server;
    const OtherHost host("10.0.0.5", server);
    const auto attic = Add("10.0.0.5", "32400");
    const auto listed = std::make_shared<TavuConnection>(server.Url());
    listed->origin = ConnectionOrigin::MyTavu;
    Await(manager.MergeConnection(attic, listed)->TryTestConnectionAsync(TestForce::WhenWorthwhile, {}));
    EXPECT_EQ(attic->ActiveConnection(), listed);
}

/// As with a server in a container: the account service lists only an address that leads nowhere from here.
struct AddAddressOfListedServer : AddServerAddress {
    AddAddressOfListedServer() {
        listed->origin = ConnectionOrigin::MyTavu;
        listed->accessToken = "jane-1@attic";
        manager.MergeConnection(std::make_shared<TavuServer>("attic"), listed);
        known = manager.FindServer("attic");
    }

    /// Only requests with a token get more than the identifier.
    static void Serve(HttpServer& server) {
        const QByteArray root = "<MediaContainer machineIdentifier='attic' version='3.2.0.14'/>";
        server.On("/identity", HttpAnswer::Xml(root));
        server.On("/", [root](const HttpRequest& request) {
            return HttpAnswer::Xml(root, request.target.contains("Token=") ? 200 : 401);
        });
    }

    const std::shared_ptr<TavuConnection> listed = std::make_shared<TavuConnection>(QUrl("http://127.0.0.2:9"));
    std::shared_ptr<TavuServer> known;
};

TEST_F(AddAddressOfListedServer, OpensTheServerThatProvesItselfByItsCertificate) {
    QSslConfiguration trust = QSslConfiguration::defaultConfiguration();
    trust.addCaCertificates(HttpServer::Authority());
    QSslConfiguration::setDefaultConfiguration(trust);
    SetSecureDirectHostSuffix(".direct.example");
    known->secureDomains = {"bad.direct.example"};
    HttpServer attic({.address = "127.0.0.1", .isSecure = true});
    Serve(attic);
    for (const char* host : {"localhost", "127.0.0.1"}) {
        EXPECT_EQ(Add(host, QString::number(attic.Url().port())), known) << host;
        EXPECT_TRUE(known->IsAvailable());
        EXPECT_EQ(known->ActiveConnection()->address.host(), "127-0-0-1.bad.direct.example");
    }
}

TEST_F(AddAddressOfListedServer, GivesTheTokenOnlyToWhomTheUserKnows) {
    HttpServer server;
    Serve(server);
    const QString port = QString::number(server.Url().port());
    EXPECT_THROW(Add("127.0.0.2", port), UnprovedServerException) << "anybody could say that";
    server.On("/", HttpAnswer::Xml("<MediaContainer machineIdentifier='attic' version='3.2.0.14'/>"));
    EXPECT_THROW(Add("127.0.0.2", port), UnprovedServerException) << "also who lets everybody in";
    EXPECT_EQ(known->Connections().size(), 1);
    EXPECT_EQ(server.Tokens(), std::set<QByteArray>());

    Serve(server);
    EXPECT_EQ(Add("127.0.0.2", port, "attic"), known);
    EXPECT_TRUE(known->IsAvailable());
    EXPECT_EQ(Add("127.0.0.2", port), known) << "it is known now";
}
