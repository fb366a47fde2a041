#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Views/Shell/TavuShell.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <StandIn/MediaServer.h>
#include <Support/FakeNetwork.h>
#include <Support/OtherHost.h>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

/// A first start in a network with a server that has no certificate, which is the usual case.
class BesidePlainServer : public WindowTest {
protected:
    void SetUp() override {
        Start();
        network.emplace(Platform::NetworkState{
            .internetConnection =
                Platform::ConnectionProfile{.connectivity = Platform::ConnectivityLevel::InternetAccess},
            .subnets = {QHostAddress::parseSubnet("10.0.0.0/24")}});
    }

    /// What the search in the local network makes of an announcement.
    void Announce(ConnectionOrigin origin = ConnectionOrigin::Discovered) {
        const auto device = std::make_shared<TavuServer>(server.Identifier());
        device->name = "Attic";
        device->isOnOurNetwork = true;
        device->heardAt = program->clock.Uptime();
        const auto connection = std::make_shared<TavuConnection>(QUrl(attic.Url()));
        connection->origin = origin;
        connection->discoverySequenceNumber = Manager().ServerDiscoverySequenceNumber();
        Manager().MergeConnection(device, connection);
    }

    StandIn::MediaServer server;
    const OtherHost attic{"10.0.0.5", server};
    std::optional<FakeNetwork> network;
};

TEST_F(BesidePlainServer, AsksBeforeOthersCanReadAlong) {
    LaunchShell();
    ASSERT_TRUE(Shows("No server found"));
    Announce();
    ASSERT_TRUE(Shows("Attic has no secure connection"));
    TakePicture(Window(), "home-plain-server");
    dynamic_cast<TavuShell&>(*Interface().RootFrame().CurrentPage()).ShowPrimaryServerList();
    EXPECT_TRUE(Shows("No secure connection")) << "the server can be chosen from the list, too";
    QTest::keyClick(&Window(), Qt::Key_Escape);
    ASSERT_TRUE(Eventually([&] { return !IsShown("No secure connection"); }));
    EXPECT_TRUE(server.Log().empty());

    const auto answer = [&](const QString& text) {
        Press("Connect");
        Press(text);
        EXPECT_TRUE(Eventually([&] { return !IsShown(text); }));
    };
    answer("Never");
    EXPECT_TRUE(IsShown("Attic has no secure connection"));
    EXPECT_TRUE(server.Log().empty());
    answer("On the same network as the server");
    EXPECT_TRUE(Shows("Continue watching"));
    EXPECT_TRUE(Shows("Movies"));
    EXPECT_TRUE(Shows("Attic"));

    const auto client = TavuClient::FromPrimaryServer();
    program->process.preferences->AllowInsecureConnections.Set(AutoDowngradeToInsecureConnection::Never);
    EXPECT_THROW(Await(client->GetContainerAsync("/playlists/mine")), TavuHttpException);
    EXPECT_TRUE(server.Log("/playlists/mine").empty()) << "clients made before send no requests either";
}

TEST_F(BesidePlainServer, TakesTheAnswerOfARestrictedUserForNobodyElse) {
    using enum AutoDowngradeToInsecureConnection;
    Manager().SetMyTavuAccount({.accessToken = "mia", .id = 3, .isRestricted = true}, AccountChange::SignedIn);
    LaunchShell();
    Announce();
    Press("Connect");
    Press("Always");
    EXPECT_TRUE(Shows("Continue watching"));
    EXPECT_EQ(program->process.preferences->AllowInsecureConnections(), Never);

    const auto client = TavuClient::FromPrimaryServer();
    Manager().SetMyTavuAccount({.accessToken = "jane", .id = 1}, AccountChange::Switched);
    EXPECT_EQ(allowInsecureConnections, Never);
    Announce();
    EXPECT_TRUE(Shows("Attic has no secure connection"));
    EXPECT_ANY_THROW(Await(client->GetContainerAsync("/playlists/mine")));
    EXPECT_TRUE(server.Log("/playlists/mine").empty());
}

TEST_F(BesidePlainServer, TakesTheAnswerForNothingElseWhenTheUserHasGoneOn) {
    using enum AutoDowngradeToInsecureConnection;
    server.Instruct("disturb?route=/**&late=60");
    LaunchShell();
    Announce();
    Press("Connect");
    Press("Always");
    ASSERT_TRUE(Eventually([] { return allowInsecureConnections == Always; }));
    auto& choice = *dynamic_cast<TavuShell&>(*Interface().RootFrame().CurrentPage()).DataSource().Servers();
    choice.SelectServer(Manager().SelfServer()->id);
    EXPECT_TRUE(Eventually([] { return allowInsecureConnections == Never; }));
}

TEST_F(BesidePlainServer, SaysWhyThisDeviceHasNothingToShow) {
    LaunchShell();
    program->process.preferences->ShowLocalMedia.Set(false);
    const auto self = Manager().SelfServer();
    // A test that is under way from the launch may still succeed.
    ASSERT_TRUE(
        Eventually([&] { return !Await(self->ActiveConnection()->TestConnectionAsync(TestForce::Always, {})); }));
    auto& choice = *dynamic_cast<TavuShell&>(*Interface().RootFrame().CurrentPage()).DataSource().Servers();
    choice.SelectServer(self->id);
    EXPECT_TRUE(Shows("Can’t use This device. “Show this device’s media” is off in the settings."));

    program->process.preferences->ShowLocalMedia.Set(true);
    choice.SelectServer(self->id);
    EXPECT_TRUE(Eventually([&] { return Manager().PrimaryServer() == self; })) << "it is asked again";
}

TEST_F(BesidePlainServer, SaysWhichAnswerLeadsToAnotherNetwork) {
    network->state.subnets = {QHostAddress::parseSubnet("10.0.7.0/24")};
    LaunchShell();
    Announce();
    const QString hint = "Attic isn’t on this network. To connect to it, choose “Always”.";
    Press("Connect");
    EXPECT_TRUE(Shows("Would you like to allow insecure connections? " + hint));
    Press("On the same network as the server");
    EXPECT_TRUE(Shows(hint)) << "in a toast, since the answer has changed nothing here";
    Press("Connect");
    Press("Always");
    EXPECT_TRUE(Shows("Continue watching"));
}

/// The first search has found nothing, so this device has taken the place of a server.
TEST_F(BesidePlainServer, OffersAServerThatIsSwitchedOnLater) {
    LaunchShell();
    Manager().SelectBestPrimaryServer();
    ASSERT_TRUE(Shows("No server found"));
    Announce();
    EXPECT_TRUE(Shows("Attic has no secure connection"));
    Press("Connect");
    Press("Always");
    EXPECT_TRUE(Shows("Continue watching"));
}

TEST_F(BesidePlainServer, AsksWhoChangedHisMindSinceTheLastRun) {
    using enum AutoDowngradeToInsecureConnection;
    auto& allowed = program->process.preferences->AllowInsecureConnections;
    allowed.Set(Always);
    Announce();
    Await(program->finder->RefreshAsync());
    const auto attic = Manager().FindServer(server.Identifier());
    ASSERT_TRUE(Manager().SetPrimaryServer(attic));
    allowed.Set(Never);
    attic->ActiveConnection()->SetConnectionState(ConnectionState::Untested);  // as everything is after a start

    LaunchShell();
    ASSERT_TRUE(Shows("Attic has no secure connection"));
    dynamic_cast<TavuShell&>(*Interface().RootFrame().CurrentPage()).ShowPrimaryServerList();
    ASSERT_TRUE(Shows("No secure connection"));
    Click(*Find("No secure connection"));
    Press("Always");
    EXPECT_TRUE(Shows("Continue watching"));
}

TEST_F(BesidePlainServer, ForgetsServersThatAreGone) {
    Announce();
    LaunchShell();
    ASSERT_TRUE(Shows("Attic has no secure connection"));
    const auto inReach = newAccessManager;
    const OtherHost gone("10.0.0.5", HttpServer());  // nobody listens there any more
    program->clock.Advance(15min);
    Manager().BeginServerDiscovery().reset();
    EXPECT_TRUE(Shows("No server found"));

    newAccessManager = inReach;
    Press("Add a server");
    ASSERT_TRUE(Shows("Add a new server"));
    Type("10.0.0.5");
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Shows("Continue watching"));
}

TEST_F(BesidePlainServer, LeadsToTheKnownOneWhoseAddressIsTypedIn) {
    const StandIn::MediaServer barn({.address = "127.0.0.4"}, {.name = "Barn"});
    const StandIn::MediaServer cellar({.address = "127.0.0.6"}, {.name = "Cellar"});
    Await(OpenServerAsync(barn.Url().toString(), {}));
    Await(OpenServerAsync(cellar.Url().toString(), {}));
    LaunchShell();
    const auto enter = [&](const QByteArray& address) {
        dynamic_cast<TavuShell&>(*Interface().RootFrame().CurrentPage()).ShowPrimaryServerList();
        Press("Add a server");
        ASSERT_TRUE(Shows("Add a new server"));
        ASSERT_TRUE(Eventually([] { return PopupHost::Current()->Popups()->Count() == 1; }));
        Type(address);
        for (int i = 0; i < 2; ++i) QTest::keyClick(&Window(), Qt::Key_Return);
    };
    enter("127.0.0.4:" + QByteArray::number(barn.Url().port()));
    EXPECT_TRUE(Eventually([&] { return Manager().PrimaryServer()->name == "Barn"; }));
    EXPECT_TRUE(Eventually([] { return !PopupHost::Current()->IsPopupOpen(); }));
    const StandIn::MediaServer old({.address = "127.0.0.7"}, {.name = "Shed", .version = "0.9.8.1"});
    enter("127.0.0.7:" + QByteArray::number(old.Url().port()));
    EXPECT_TRUE(Shows("Can’t use Shed. Version 0.9.8.14 is required."));
    EXPECT_TRUE(Eventually([] { return !PopupHost::Current()->IsPopupOpen(); }));
    enter("127.0.0.6:1");
    EXPECT_TRUE(Shows("Found 127.0.0.6, but nothing responds on port 1"));
    EXPECT_EQ(Manager().PrimaryServer()->name, "Barn");
}

/// The answer of a restricted user ends with Tavu, so the next start has to ask again, although it restores the pages.
TEST_F(BesidePlainServer, AsksTheRestrictedUserAgainAfterARestart) {
    const MyTavuAccount mia{.accessToken = "mia", .id = 3, .isRestricted = true};
    Manager().SetMyTavuAccount(mia, AccountChange::SignedIn);
    LaunchShell();
    Announce(ConnectionOrigin::MyTavu);
    Press("Connect");
    Press("Always");
    ASSERT_TRUE(Shows("Continue watching"));
    ASSERT_TRUE(Shows("Movies"));

    Start();
    Await(program->process.RestoreAsync());
    ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
    ASSERT_TRUE(Shows("Attic has no secure connection"));
    EXPECT_FALSE(IsShown("Continue watching"));
    Press("Connect");
    Press("Always");
    EXPECT_TRUE(Shows("Continue watching"));
}

/// The setting has changed while the user was on another page, where nothing asks for consent.
TEST_F(BesidePlainServer, SaysAtHomeWhatHasHappenedOnAnotherPage) {
    auto& allowed = program->process.preferences->AllowInsecureConnections;
    LaunchShell();
    Announce();
    Press("Connect");
    Press("Always");
    ASSERT_TRUE(Shows("Continue watching"));
    Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::PlaylistsPage, {}));
    ASSERT_TRUE(Eventually([] { return PageNavigation::Current()->Kind() == NavigationPage::PlaylistsPage; }));
    allowed.Set(AutoDowngradeToInsecureConnection::Never);
    const auto attic = Manager().FindServer(server.Identifier());
    attic->ActiveConnection()->SetConnectionState(ConnectionState::Unauthorized);  // as after a test
    program->clock.Advance(1s);                                                    // until the lists have heard of it
    dynamic_cast<PageBase&>(*PageNavigation::Current()).GoBack();
    EXPECT_TRUE(Shows("Attic has no secure connection"));
    EXPECT_FALSE(IsShown("Can’t reach Attic"));
}

/// The search goes on for ten seconds.
TEST_F(BesidePlainServer, ShowsTheOneThatIsFoundFirst) {
    program->process.preferences->AllowInsecureConnections.Set(AutoDowngradeToInsecureConnection::Always);
    const auto discovery = Manager().BeginServerDiscovery();
    LaunchShell();
    Announce();
    Await(Manager()
              .FindServer(server.Identifier())
              ->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, {}));
    EXPECT_TRUE(Eventually([&] {
        program->clock.Advance(1s);
        return IsShown("Continue watching");
    }));
    EXPECT_TRUE(Manager().IsDiscoveringServers());
}

/// Opening the list and pressing Enter keeps the present server.
TEST_F(BesidePlainServer, BeginsAtThePresentOne) {
    const StandIn::MediaServer barn({.address = "127.0.0.4"}, {.name = "Barn"});
    const StandIn::MediaServer cellar({.address = "127.0.0.6"}, {.name = "Cellar"});
    Await(OpenServerAsync(barn.Url().toString(), {}));
    Await(OpenServerAsync(cellar.Url().toString(), {}));
    LaunchShell();
    dynamic_cast<TavuShell&>(*Interface().RootFrame().CurrentPage()).ShowPrimaryServerList();
    EXPECT_TRUE(Eventually([&] {
        const auto* focused = Window().activeFocusItem();
        return focused && focused->property("title") == "Cellar";
    }));
}

TEST_F(BesidePlainServer, SaysThatTheChosenOneIsAway) {
    std::optional<StandIn::MediaServer> barn(std::in_place, HttpServer::Place{.address = "127.0.0.4"},
                                             StandIn::Traits{.name = "Barn"});
    const StandIn::MediaServer cellar({.address = "127.0.0.6"}, {.name = "Cellar"});
    Await(OpenServerAsync(barn->Url().toString(), {}));
    Await(OpenServerAsync(cellar.Url().toString(), {}));
    const auto away = Manager().FindServer(barn->Identifier());
    barn.reset();
    ASSERT_TRUE(Eventually([&] {      // the last answers may have yet to be read
        program->clock.Advance(10s);  // shorter failures do not count
        Await(away->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::AllAreDone, {}));
        return !away->IsAvailable();
    }));
    LaunchShell();
    ASSERT_TRUE(Shows("Continue watching"));
    dynamic_cast<TavuShell&>(*Interface().RootFrame().CurrentPage()).DataSource().Servers()->SelectServer(away->id);
    EXPECT_TRUE(Shows("Can’t reach Barn"));
    EXPECT_EQ(Manager().PrimaryServerId(), cellar.Identifier());
}

/// The server that answers late would end what the user does meanwhile.
TEST_F(BesidePlainServer, TakesALateOneOnlyForWhoeverHasWaited) {
    const StandIn::MediaServer cellar({.address = "127.0.0.6"}, {.name = "Cellar"});
    Await(OpenServerAsync(cellar.Url().toString(), {}));
    LaunchShell();
    ASSERT_TRUE(Shows("Continue watching"));
    auto& data = dynamic_cast<TavuShell&>(*Interface().RootFrame().CurrentPage()).DataSource();
    const auto open = [](NavigationPage page) {
        Await(PageNavigation::Current()->NavigateSafelyAsync(page, {}));
        ASSERT_EQ(PageNavigation::Current()->Kind(), page);
    };
    const auto press = [&](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(&Window(), key, modifiers);
    };
    using enum NavigationPage;
    const struct {
        const char* deed;
        NavigationPage from;
        std::function<void()> act;
        bool hasWaited;
    } cases[] = {
        {"waits at home", Home, [] {}, true},
        {"waits on another page", PlaylistsPage, [] {}, true},
        {"goes home", PlaylistsPage, [&] { press(Qt::Key_HomePage); }, true},
        {"opens a page", Home, [&] { open(PlaylistsPage); }, false},
        {"plays something on the same page", PlaylistsPage, [] { NotePlayRequest(); }, false},
        {"goes to the next server", Home, [&] { press(Qt::Key_S, Qt::ControlModifier | Qt::ShiftModifier); }, false},
    };
    for (const auto& [deed, from, act, hasWaited] : cases) {
        SCOPED_TRACE(deed);
        StandIn::MediaServer barn({.address = "127.0.0.4"}, {.name = deed});
        Await(OpenServerAsync(barn.Url().toString(), {}));
        const auto late = Manager().FindServer(barn.Identifier());
        ASSERT_TRUE(Manager().SetPrimaryServer(Manager().FindServer(cellar.Identifier())));
        Await(data.Refresh().EndOfRunsAsync({}));
        ASSERT_TRUE(Eventually([] { return PageNavigation::Current()->Kind() == Home; }));
        if (from != Home) open(from);
        barn.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
        late->ActiveConnection()->SetConnectionState(ConnectionState::Unavailable);
        barn.ClearLog();
        const auto choice = data.Servers()->AskToConnectAsync(late);
        ASSERT_TRUE(Eventually([&] { return !barn.Log().empty(); }));
        act();
        barn.EndDisturbances();
        barn.Release();
        Await(choice);
        EXPECT_EQ(Manager().PrimaryServer() == late, hasWaited);
    }
}

/// Entering an address allows plain HTTP there. A new address needs the user's consent, too.
TEST(ServerViewModel, IsClosedWhenTheServerHasMovedToAnotherPlainAddress) {
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    TavuServerManager manager;
    const auto server = std::make_shared<TavuServer>("attic");
    const auto add = [&](const char* address, ConnectionOrigin origin, ConnectionState state) {
        const auto connection = std::make_shared<TavuConnection>(QUrl(address));
        connection->origin = origin;
        connection->SetConnectionState(state);
        server->AddOrReplaceConnection(connection);
    };
    add("http://10.0.0.5:32400", ConnectionOrigin::Manual, ConnectionState::Unavailable);
    EXPECT_FALSE(IsClosedByUser(*server)) << "the server is merely away";
    add("http://10.0.0.6:32400", ConnectionOrigin::Discovered, ConnectionState::Unauthorized);
    server->heardAt = Async::Clock::Current().Uptime();
    EXPECT_TRUE(IsClosedByUser(*server));

    add("https://attic.example", ConnectionOrigin::MyTavu, ConnectionState::Unavailable);
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
    EXPECT_FALSE(IsClosedByUser(*server)) << "the new address is refused because anybody can announce it";
}

TEST(ServerViewModel, SaysHowAServerOfOnesOwnIsReached) {
    using enum ConnectionState;
    const FakeNetwork network{{.internetConnection = Platform::ConnectionProfile{
                                   .connectivity = Platform::ConnectivityLevel::InternetAccess}}};
    const struct {
        ConnectionState direct;
        std::optional<ConnectionState> relay;
        const char* text;
        const char* security;
        QVersionNumber version = TavuServerManager::MinimumServerVersion;
    } cases[] = {
        {Available, {}, "", "Secure connection"},
        {Available, {}, "Version 0.9.8.14 is required", "Version 0.9.8.14 is required", QVersionNumber(0, 9, 8)},
        {Available, Untested, "", "Secure connection"},
        {Unavailable, {}, "Offline", "Secure connection"},
        {Unauthorized, {}, "Unauthorized", "Unauthorized"},
        {Unavailable, Untested, "Direct connection unavailable", "Direct connection unavailable"},
        {Unavailable, Available, "Indirect connection", "Indirect connection"},
    };
    for (const auto& [direct, relay, text, security, version] : cases) {
        TavuServerManager manager;
        manager.SetMyTavuAccount({.accessToken = "jane", .id = 1}, AccountChange::SignedIn);
        const auto server = std::make_shared<TavuServer>("attic");
        server->version = version;
        const auto add = [&](const char* address, TavuConnectionType type, ConnectionState state) {
            const auto connection = std::make_shared<TavuConnection>(QUrl(address));
            connection->origin = ConnectionOrigin::MyTavu;
            connection->ownership = ConnectionOwnership::Owned;
            connection->type = type;
            connection->SetConnectionState(state);
            server->AddOrReplaceConnection(connection);
            return connection;
        };
        auto active = add("https://attic.example", TavuConnectionType::Remote, direct);
        if (relay) {
            server->isPresent = server->hasRelay = true;
            const auto way = add("https://relay.example", TavuConnectionType::Relay, *relay);
            if (*relay == Available) active = way;
        }
        server->TrySetActiveConnection(active);
        manager.AddServer(server);
        manager.SetPrimaryServer(server);
        const auto shown = Async::Make<TavuServerViewModel>(server);
        EXPECT_EQ(shown->Subtitle().toStdString(), text);
        EXPECT_EQ(shown->Security().toStdString(), security);
    }
}
