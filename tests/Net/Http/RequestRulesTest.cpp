#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/Paths.h>
#include <Net/Http/Proxies.h>
#include <Net/Http/RequestRules.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tracing/RecordingAdapter.h>

#include <Support/FakeNetwork.h>

#include <gtest/gtest.h>

using namespace TavuNet;

namespace {

enum class Device { None, Server, SmallServer, Player };

}  // namespace

TEST(RequestRules, SayWhoMayLeadWhere) {
    MyTavuHosts::Initialize(
        {.accountServices = {"https://account.example"}, .mediaNodes = {"https://node.example:32443"}});
    SetSecureDirectHostSuffix(".direct.example");
    TavuServerManager manager;
    manager.SetMyTavuAccount({.accessToken = "account"});
    const auto addServer = [&](const char* id, ConnectionOwnership ownership, std::initializer_list<const char*> ways) {
        const auto server = std::make_shared<TavuServer>(id);
        for (const char* way : ways) {
            const auto connection = std::make_shared<TavuConnection>(QUrl(way));
            connection->origin = ConnectionOrigin::MyTavu;
            connection->ownership = ownership;
            server->AddOrReplaceConnection(connection);
        }
        manager.AddServer(server);
        return ReferrerOf(*server->Connections().front());
    };
    using enum ConnectionOwnership;
    const Referrer referrers[] = {
        addServer("attic", Owned, {"http://10.0.0.5:32400", "https://attic.example"}),
        addServer("barn", Owned, {"https://barn.example"}),     // the user's, elsewhere
        addServer("cabin", Shared, {"https://cabin.example"}),  // a friend's
        addServer("den", Shared, {"http://10.0.0.9:32400"}),    // a friend's, in the home network
        ReferrerOf(TavuClient::FromMyTavuAccessToken()->Connection(), DocumentSender::AccountService),
        playerOrController,
    };
    const struct {
        const char* named;
        std::string_view permissions;  ///< for each referrer: "." refused, "-" without token, "+" with token
    } cases[] = {
        {"/library/metadata/1", "++++++"},
        {"/:/rate?key=1", "+++++."},
        // A server of the user, by whichever address.
        {"http://10.0.0.5:32400/x", "++.-+-"},
        {"https://attic.example/x", "++--+-"},
        {"http://10.0.0.5:32400/:/rate?key=1", "+....."},
        {"https://attic.example:443/:/rate?key=1", "+....."},
        {"https://10-0-0-5.f00.direct.example:32400/:/rate?key=1", "+....."},
        // Another device in the home network, or an unknown server there.
        {"http://10.0.0.1/reboot", "+..+.+"},
        {"http://router/reboot", "+..+.+"},
        {"http://10.0.0.1:32400/:/rate?key=1", "......"},
        // This machine.
        {"http://127.0.0.1:631/x", "......"},
        // Strangers.
        {"https://clips.example/x", "++++++"},
        {"https://clips.example/:/rate?key=1", "......"},
        {"https://node.example:32443/:/rate?key=1", "++++++"},
    };
    for (const auto& [named, permissions] : cases) {
        std::string actual;
        for (const Referrer& referrer : referrers)
            actual += ".-+"[int(Judge(referrer, {.address = ParseAddress(named), .isCommand = IsCommand(named)}))];
        EXPECT_EQ(actual, permissions) << named;
    }
}

TEST(RequestRules, BelieveNoNeighbourWhoSharesThePublicAddress) {
    TavuServerManager manager;
    const auto cabin = std::make_shared<TavuServer>("cabin");
    cabin->isOnOurNetwork = true;  // the account service concludes this from the public address
    const QList<QUrl> listed{QUrl("http://203.0.113.7:32400"), QUrl("http://10.0.0.5:32400")};
    for (const QUrl& address : listed) {
        const auto connection = std::make_shared<TavuConnection>(address);
        connection->origin = ConnectionOrigin::MyTavu;
        connection->ownership = ConnectionOwnership::Shared;
        cabin->AddOrReplaceConnection(connection);
    }
    manager.AddServer(cabin);
    const Referrer referrer = ReferrerOf(*cabin->GetConnectionForAddress(listed[0]));
    for (const char* named :
         {"http://10.0.0.5:32400/:/rate?key=1", "http://10.0.0.5:32400/x", "http://10.0.0.1/reboot"})
        EXPECT_FALSE(MayLeadTo(referrer, named)) << named;
    EXPECT_TRUE(MayLeadTo(referrer, "http://203.0.113.7:32400/:/rate?key=1"));
}

TEST(AccessToken, GoesOnlyWhereTheRulesAllowIt) {
    using enum AutoDowngradeToInsecureConnection;
    MyTavuHosts::Initialize({.accountServices = {"https://account.example"},
                             .formerAccountServices = {"https://old.example"},
                             .mediaNodes = {"https://node.example:32443"}});

    const struct {
        const char* asked;
        const char* connection;
        Device device;
        AutoDowngradeToInsecureConnection allowed;
        bool getsToken;
        const char* reason;
    } cases[] = {
        {"/library/sections", "https://attic.example:32400", Device::Server, Never, true, "nobody can listen in"},
        {"/library/sections", "http://127.0.0.7:32400", Device::Server, Never, true, "it does not leave this machine"},
        {"/identity", "https://attic.example:32400", Device::Server, Always, false, "it is open to everyone"},
        {"/identity/x", "https://attic.example:32400", Device::Server, Always, true, "that is another path"},
        {"/x?X-Tavu-Token=own", "https://attic.example:32400", Device::Server, Always, false, "it has one"},

        {"/library/sections", "http://10.0.0.5:32400", Device::Server, Never, false, "the user wants no plain http"},
        {"/library/sections", "http://10.0.0.5:32400", Device::Server, OnSameNetwork, false, "it is far away"},
        {"/library/sections", "http://10.0.0.5:32400", Device::Server, Always, true, "the user allows plain http"},
        {"/library/sections", "http://10.0.0.5:32400", Device::None, Never, true, "the token came with the address"},

        {"/player/playback", "https://10.0.0.6:32500", Device::Player, Always, false, "players never get one"},
        {"/library/sections", "https://10.0.0.7:32500", Device::SmallServer, Always, false,
         "secondary servers ask for none"},

        {"https://attic.example:8080/x", "https://attic.example", Device::Server, Never, true, "the same host"},
        {"https://stranger.example/x", "https://attic.example", Device::Server, Always, false, "another host"},
        {"https://account.example/x", "https://attic.example", Device::Server, Never, true, "the account service"},
        {"https://old.example/x", "https://attic.example", Device::Server, Always, false, "only by its present name"},
        {"https://node.example:32443/x", "https://attic.example", Device::Server, Always, false, "the node takes none"},

        // Addresses in a document may be less secure than the connection over which the document came.
        {"http://attic.example/x", "https://attic.example", Device::Server, Never, false, "plain http"},
        {"http://attic.example/x", "https://attic.example", Device::Server, Always, true, "allowed for this server"},
        {"http://attic.example/x", "https://attic.example", Device::None, Always, false, "nobody allowed it"},
        {"http://account.example/x", "https://account.example", Device::None, Always, false, "never for the account"},
        {"http://account.example/x", "http://10.0.0.5:32400", Device::Server, Always, false, "never for the account"},

        {"rtmp://attic.example/x", "https://attic.example", Device::Server, Never, false, "anyone can listen in"},
        {"//stranger.example/x", "https://attic.example", Device::Server, Never, true, "a path, however odd"},
        {"https://attic.example@stranger.example/", "https://attic.example", Device::Server, Always, false,
         "a stranger"},
    };
    for (const auto& [asked, address, kind, allowed, getsToken, reason] : cases) {
        allowInsecureConnections = allowed;
        std::shared_ptr<TavuDevice> device;
        if (kind == Device::Player) device = std::make_shared<TavuPlayer>("a1b2");
        else if (kind != Device::None) device = std::make_shared<TavuServer>("a1b2");
        if (kind == Device::SmallServer) device->capabilities = ConnectionCapability::Secondary;

        const auto connection = std::make_shared<TavuConnection>(QUrl(address));
        connection->accessToken = "secret";
        connection->origin = ConnectionOrigin::MyTavu;
        connection->SetIdentified(true);
        if (device) device->AddOrReplaceConnection(connection);

        const QString url = TavuClient(connection).MakeAbsoluteUrl(asked);
        EXPECT_EQ(url.contains("X-Tavu-Token=secret"), getsToken)
            << asked << " over " << address << ": " << reason << " (" << qPrintable(url) << ")";
    }
}

TEST(AccessToken, FollowsTheDeviceAndTheUser) {
    TavuServerManager manager;
    const FakeNetwork network({.subnets = {QHostAddress::parseSubnet("10.0.0.0/24")}});
    allowInsecureConnections = AutoDowngradeToInsecureConnection::OnSameNetwork;
    const auto server = std::make_shared<TavuServer>("a1b2");
    const auto plain = std::make_shared<TavuConnection>(QUrl("http://10.0.0.5:32400"));
    const auto other = std::make_shared<TavuConnection>(QUrl("https://attic.example"));
    other->origin = ConnectionOrigin::MyTavu;
    other->accessToken = "a&b";
    server->AddOrReplaceConnection(plain);
    server->AddOrReplaceConnection(other);
    server->isOnOurNetwork = true;
    manager.AddServer(server);

    const auto client = TavuClient::FromServer("a1b2");
    EXPECT_EQ(client->MakeAbsoluteUrl("/x"), "http://10.0.0.5:32400/x") << "somebody else may be there";
    plain->SetIdentified(true);
    EXPECT_EQ(client->MakeAbsoluteUrl("/x?a=1"), "http://10.0.0.5:32400/x?a=1&X-Tavu-Token=a%26b")
        << "the token of another way to the same server";
    server->isOnOurNetwork = false;
    manager.Publish();
    EXPECT_EQ(client->MakeAbsoluteUrl("/x"), "http://10.0.0.5:32400/x") << "we left the house";
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
    EXPECT_EQ(client->MakeAbsoluteUrl("/x"), "http://10.0.0.5:32400/x?X-Tavu-Token=a%26b");
}

TEST(AccessToken, IsNotForWhoeverAnnouncesAServer) {
    SetSecureDirectHostSuffix(".direct.example");
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    const auto server = std::make_shared<TavuServer>("a1b2");
    const auto named = std::make_shared<TavuConnection>(QUrl("https://attic.example"));
    named->accessToken = "secret";
    server->AddOrReplaceConnection(named);
    const auto addressOver = [&](const char* host) {
        const auto announced = std::make_shared<TavuConnection>(QUrl(QStringLiteral("https://") + host));
        announced->origin = ConnectionOrigin::Discovered;
        server->AddOrReplaceConnection(announced);
        return TavuClient(announced).MakeAbsoluteUrl("/x");
    };
    const char* own = "10-0-0-5.f00.direct.example";
    EXPECT_FALSE(addressOver(own).contains("secret")) << "nobody has said yet which domain is the server's";
    server->secureDomains = {"f00.direct.example"};
    EXPECT_TRUE(addressOver(own).contains("secret"));
    EXPECT_FALSE(addressOver("10-0-0-66.bad.direct.example").contains("secret"));
    EXPECT_FALSE(addressOver("bad.direct.example").contains("secret"));
}

TEST(AccessToken, IsNotForWhoeverAnnouncesAPlainAddressOfAListedServer) {
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
    const auto addressBeside = [](const char* named) {
        const auto server = std::make_shared<TavuServer>("a1b2");
        const auto listed = std::make_shared<TavuConnection>(QUrl(named));
        listed->origin = ConnectionOrigin::MyTavu;
        listed->accessToken = "secret";
        server->AddOrReplaceConnection(listed);
        const auto announced = std::make_shared<TavuConnection>(QUrl("http://10.0.0.66:32400"));
        announced->origin = ConnectionOrigin::Discovered;
        server->AddOrReplaceConnection(announced);
        return TavuClient(announced).MakeAbsoluteUrl("/x");
    };
    EXPECT_FALSE(addressBeside("https://attic.example").contains("secret"));
    EXPECT_FALSE(addressBeside("http://10.0.0.5:32400").contains("secret"))
        << "a server that has moved tells the account service";
}

TEST(AccessToken, IsNotForWhateverAddressSomebodyNamesForADevice) {
    TavuServerManager manager;
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    const auto server = std::make_shared<TavuServer>("a1b2");
    const auto listed = std::make_shared<TavuConnection>(QUrl("https://attic.example"));
    listed->accessToken = "secret";
    server->AddOrReplaceConnection(listed);
    manager.AddServer(server);
    const auto addressOver = [&](const char* address) {
        const auto connection = std::make_shared<TavuConnection>(QUrl(address));
        connection->SetDevice(server);
        return TavuClient(connection).MakeAbsoluteUrl("/x");
    };
    EXPECT_EQ(addressOver("https://attic.example"), "https://attic.example/x?X-Tavu-Token=secret");
    EXPECT_EQ(addressOver("https://stranger.example"), "https://stranger.example/x");
}

TEST(AccessToken, EndsWithItsUser) {
    TavuServerManager manager;
    MyTavuHosts::Initialize({.accountServices = {"https://account.example"}});
    const auto server = std::make_shared<TavuServer>("a1b2");
    const auto connection = std::make_shared<TavuConnection>(QUrl("https://attic.example"));
    server->AddOrReplaceConnection(connection);
    manager.AddServer(server);

    const MyTavuAccount jane{.accessToken = "jane", .id = 1}, mia{.accessToken = "mia", .id = 3, .isRestricted = true};
    const struct {
        MyTavuAccount next;
        AccountChange change;
    } ends[] = {{mia, AccountChange::Switched}, {{}, AccountChange::SignedOut}};
    for (const auto& [next, change] : ends) {
        manager.SetMyTavuAccount(jane, AccountChange::SignedIn);
        connection->accessToken = "secret";
        const TavuClient attic(connection);
        const auto account = TavuClient::FromMyTavuAccessToken();
        EXPECT_EQ(attic.MakeAbsoluteUrl("/x"), "https://attic.example/x?X-Tavu-Token=secret");
        EXPECT_EQ(account->MakeAbsoluteUrl("/x"), "https://account.example/x?X-Tavu-Token=jane");
        manager.SetMyTavuAccount(next, change);
        EXPECT_EQ(attic.MakeAbsoluteUrl("/x"), "https://attic.example/x");
        EXPECT_EQ(account->MakeAbsoluteUrl("/x"), "https://account.example/x");
    }
}

TEST(AccessToken, AsksForNoPermissionWithoutAToken) {
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Invalid;  // the user was not asked yet
    const auto reports = RecordingAdapter::Install();
    const auto server = std::make_shared<TavuServer>("a1b2");
    server->AddOrReplaceConnection(std::make_shared<TavuConnection>(QUrl("http://10.0.0.5:32400")));
    EXPECT_EQ(TavuClient::FromDevice(server)->MakeAbsoluteUrl("/x"), "http://10.0.0.5:32400/x");
    EXPECT_TRUE(reports->reports.empty());
}

/// It connects again by itself, with the user's token.
TEST(RouteTo, LeadsAPlayerToANeighbourOnlyInTheSameNetwork) {
    FakeNetwork network({.subnets = {QHostAddress::parseSubnet("10.0.0.0/24")}});
    const QHostAddress attic("10.0.0.5");
    const auto route = RouteTo(QUrl("http://10.0.0.5:32400/film.mkv"));
    ASSERT_TRUE(route.mayResolveTo);
    EXPECT_TRUE(route.mayResolveTo(attic));
    network.state.subnets = {QHostAddress::parseSubnet("172.20.0.0/16")};
    EXPECT_FALSE(route.mayResolveTo(attic)) << "somebody else has this address in the hotel";
}

/// The owner of the name decides where it leads, and can change that after the film has begun.
TEST(RouteTo, LeadsAPlayerNeverNearerThanAtFirst) {
    const FakeNetwork network({.subnets = {QHostAddress::parseSubnet("192.168.1.0/24")}});
    const QHostAddress here("127.0.0.1"), printer("192.168.1.7"), far("203.0.113.5"), other("2001:db8::5");
    TavuServerManager manager;
    const auto cabin = std::make_shared<TavuServer>("cabin");
    for (const char* address : {"http://cabin.example:32400", "https://cabin.example:32443"}) {
        const auto connection = std::make_shared<TavuConnection>(QUrl(address));
        connection->ownership = ConnectionOwnership::Shared;
        connection->origin = ConnectionOrigin::MyTavu;
        cabin->AddOrReplaceConnection(connection);
    }
    manager.AddServer(cabin);
    const auto way = [](const char* address) { return RouteTo(QUrl(address)).mayResolveTo; };

    const auto film = way("http://cabin.example:32400/film.mkv");
    EXPECT_FALSE(film(printer)) << "this server is known to be far away";
    EXPECT_TRUE(film(far) && film(other)) << "it may have several addresses";
    cabin->isOnOurNetwork = true;
    manager.Publish();
    EXPECT_TRUE(film(printer)) << "the friend has brought it along";
    EXPECT_FALSE(film(here));
    EXPECT_TRUE(way("https://cabin.example:32443/film.m3u8")(printer)) << "only its owner has the certificate";

    const auto distant = way("http://clips.invalid/film.mkv"), near = way("http://clips.invalid/film.mkv");
    EXPECT_TRUE(distant(far) && distant(other));
    EXPECT_FALSE(distant(printer));
    EXPECT_TRUE(near(printer) && near(far) && near(printer)) << "one of the user's servers has named it";
    EXPECT_FALSE(near(here));
}
