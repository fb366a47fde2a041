#include <Net/Account/MyTavuHosts.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/ServerManagerState.h>
#include <Net/Discovery/MyTavuDiscovery.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Model/TavuContainer.h>

#include <StandIn/AccountService.h>
#include <Support/Await.h>
#include <Support/FakeNetwork.h>

using namespace TavuNet;
using namespace std::chrono_literals;
using StandIn::AccountService;

namespace {

struct MyTavuSessionTest : testing::Test {
    using enum AccountChange;
    using PinLock = MyTavuSession::PinLock;
    using Tokens = std::set<QByteArray>;

    MyTavuSessionTest() {
        allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
        MyTavuHosts::Initialize({.accountServices = {service.Url().toString()}});
        QObject::connect(&manager, &TavuServerManager::myTavuAccountChanged,
                         [this](AccountChange change) { changes.push_back(change); });
        QObject::connect(&manager, &TavuServerManager::myTavuUnauthorizedError, [this] { ++refusals; });
        service.List(attic);
        service.List(cabin, AccountService::Device::Way::Remote);
    }

    void SignIn(const QString& name, const QString& password, PinLock lock = PinLock::Open) {
        Await(session.SignInMyTavuAsync(name, password, lock, 10s));
    }
    void SwitchTo(qint64 id, const QString& pin = {}) { Await(session.SwitchHomeUserAsync(id, pin, 10s)); }
    bool Discover() { return Await(discovery->DiscoverMyTavuDevicesAsync(10s)); }
    std::shared_ptr<TavuServer> Find(const StandIn::MediaServer& server) {
        return manager.FindServer(server.Identifier());
    }
    const MyTavuAccount& Account() const { return manager.MyTavuAccount(); }
    static QByteArray TokenOf(const QByteArray& user, const StandIn::MediaServer& server) {
        return user + '@' + server.Identifier() + "-1";
    }

    /// As in a local network, before anybody signs in.
    void See(const StandIn::MediaServer& server) {
        const auto connection = std::make_shared<TavuConnection>(QUrl("http://127.0.0.9:32400"));
        connection->origin = ConnectionOrigin::Discovered;
        connection->SetConnectionState(ConnectionState::Available);
        manager.MergeConnection(std::make_shared<TavuServer>(server.Identifier()), connection);
    }

    const FakeNetwork network{{.internetConnection = Platform::ConnectionProfile{
                                   .connectivity = Platform::ConnectivityLevel::InternetAccess}}};
    AccountService service;
    StandIn::MediaServer attic, cabin{{.address = "127.0.0.4"}, {.name = "Cabin"}};
    TavuServerManager manager;
    MyTavuSession& session = manager.Session();
    const std::shared_ptr<MyTavuDiscovery> discovery = Async::Make<MyTavuDiscovery>(manager);
    std::vector<AccountChange> changes;
    int refusals = 0;
};

}  // namespace

TEST_F(MyTavuSessionTest, BringsAllServersOfAHomeAndGivesEachItsOwnToken) {
    const HttpServer player({.address = "127.0.0.6"});
    service.List({.identifier = "den", .name = "Den", .ways = {{player.Url()}}, .provides = "player"});
    SignIn("jane", "harbour");
    EXPECT_TRUE(Account().isAdmin);
    ASSERT_TRUE(Discover());
    ASSERT_TRUE(Find(attic) && Find(cabin));
    EXPECT_TRUE(Find(attic)->IsAvailable() && Find(cabin)->IsAvailable());
    EXPECT_EQ(Find(cabin)->ActiveConnection()->type, TavuConnectionType::Remote);
    EXPECT_TRUE(manager.PrimaryServer());

    SwitchTo(1003);
    EXPECT_FALSE(Account().isAdmin);
    EXPECT_TRUE(manager.AllServers().isEmpty()) << "a child may not be allowed to see them";
    EXPECT_TRUE(manager.Players().isEmpty()) << "nor what else her mother has";
    ASSERT_TRUE(Discover());
    EXPECT_EQ(service.Tokens(), Tokens({"jane-1", "mia-1"}));
    for (const auto* server : {&attic, &cabin})
        EXPECT_EQ(server->Tokens(), Tokens({TokenOf("jane-1", *server), TokenOf("mia-1", *server)}));
    EXPECT_FALSE(player.Log().empty());
    EXPECT_EQ(player.Tokens(), Tokens());
    EXPECT_EQ(changes, std::vector({SignedIn, Switched}));
}

TEST_F(MyTavuSessionTest, FindsWhatAUserTypedInAsSoonAsHeIsBack) {
    const StandIn::MediaServer shed({.address = "127.0.0.5"}, {.name = "Shed"});
    SignIn("jane", "harbour");
    manager.MergeConnection(std::make_shared<TavuServer>(shed.Identifier()),
                            std::make_shared<TavuConnection>(shed.Url()));
    SwitchTo(1003);
    EXPECT_FALSE(Find(shed));
    SwitchTo(1001);
    ASSERT_TRUE(Discover());
    ASSERT_TRUE(Find(shed));
    EXPECT_TRUE(Find(shed)->IsAvailable());
}

TEST_F(MyTavuSessionTest, GivesTheUsersTokenToHisOwnServersOnly) {
    service.Disturb("/tms/resources.xml", [](HttpAnswer& answer) { answer.body.replace("accessToken=", "noToken="); });
    SignIn("jane", "harbour");
    Discover();
    EXPECT_EQ(attic.Tokens(), Tokens({"jane-1"}));
    attic.ClearLog();
    SwitchTo(1003);
    Discover();
    EXPECT_FALSE(attic.Log().empty());
    EXPECT_EQ(attic.Tokens(), Tokens()) << "the server is not the child's";
}

TEST_F(MyTavuSessionTest, TakesNoFriendsServerForTheUsersOwn) {
    const QByteArray address = cabin.Url().toEncoded();
    const QByteArray friends = "<Device name='Attic' clientIdentifier='" + attic.Identifier() +
                               "' provides='server' lastSeenAt='9999999999' owned='0' home='0' accessToken='x'>"
                               "<Connection protocol='http' address='127.0.0.4' port='1' uri='" +
                               address + "'/></Device>";
    service.Disturb("/tms/resources.xml", [&](HttpAnswer& answer) {
        answer.body.insert(answer.body.indexOf("<Device"), friends)
            .replace("</MediaContainer>", friends + "</MediaContainer>");
    });
    SignIn("jane", "harbour");
    ASSERT_TRUE(Discover());
    ASSERT_TRUE(Find(attic));
    EXPECT_EQ(Find(attic)->Ownership(), ConnectionOwnership::Owned);
    EXPECT_EQ(Find(attic)->Connections().size(), 1);
    EXPECT_EQ(Find(attic)->ActiveConnection()->address, attic.Url());
}

TEST_F(MyTavuSessionTest, IsNotFloodedByAServerWithThousandsOfAddresses) {
    QByteArray ways;
    for (int number = 1000; number < 6000; ++number) {
        const QByteArray port = QByteArray::number(number);
        ways += "<Connection protocol='http' address='127.0.0.99' port='" + port + "' uri='http://127.0.0.99:" + port +
                "' local='1'/>";
    }
    service.Disturb("/tms/resources.xml",
                    [&](HttpAnswer& answer) { answer.body.replace("</Device>", ways + "</Device>"); });
    SignIn("jane", "harbour");
    ASSERT_TRUE(Discover());
    ASSERT_TRUE(Find(attic) && Find(cabin));
    EXPECT_TRUE(Find(attic)->IsAvailable());
    EXPECT_GT(Find(attic)->Connections().size(), 1);
    EXPECT_LE(Find(attic)->Connections().size(), 100);
}

TEST_F(MyTavuSessionTest, FindsThePrimaryServerAgainForTheNextOfTheFamily) {
    SignIn("jane", "harbour");
    Discover();
    ASSERT_TRUE(manager.SetPrimaryServer(Find(cabin)));
    SwitchTo(1003);
    EXPECT_EQ(manager.PrimaryServer(), nullptr);
    Discover();
    EXPECT_EQ(manager.PrimaryServer(), Find(cabin));

    SignIn("tom", "lantern");
    EXPECT_EQ(manager.PrimaryServer(), nullptr);
    EXPECT_EQ(manager.PrimaryServerId(), "") << "who signs in chooses anew";
}

TEST_F(MyTavuSessionTest, LeavesEverythingAsItWasAfterAWrongPin) {
    SignIn("jane", "harbour");
    Discover();
    const auto servers = manager.AllServers();
    EXPECT_THROW(SwitchTo(1002, "0000"), TavuHttpException);
    EXPECT_EQ(Account().userName, "jane");
    EXPECT_EQ(manager.AllServers(), servers);
    EXPECT_TRUE(Find(attic)->IsAvailable());
    EXPECT_EQ(changes, std::vector({SignedIn}));
    EXPECT_FALSE(manager.IsDiscoveringServers());
}

TEST_F(MyTavuSessionTest, SignsNobodyInByHalves) {
    service.Disturb("/api/home/users", [](HttpAnswer& answer) { answer.status = 500; });
    EXPECT_THROW(SignIn("jane", "harbour"), TavuHttpException);
    EXPECT_FALSE(Account().IsSignedIn());
    EXPECT_TRUE(changes.empty());
}

TEST_F(MyTavuSessionTest, OpensALockedAccountWithoutANetwork) {
    SignIn("jane", "harbour");
    SwitchTo(1002, "4711");
    Discover();
    const auto saved = manager.GetPersistenceState();
    service.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });

    TavuServerManager next;
    next.Restore(saved);
    EXPECT_EQ(next.AllServers().size(), 2);
    EXPECT_EQ(next.PrimaryServerId(), manager.PrimaryServerId());
    EXPECT_TRUE(next.MyTavuAccount().isLocked);
    EXPECT_FALSE(next.TryUnlockMyTavuAccount("0000"));
    EXPECT_THROW(next.TryUnlockMyTavuAccount("1"), std::invalid_argument);
    EXPECT_TRUE(next.TryUnlockMyTavuAccount("4711"));
    EXPECT_FALSE(next.MyTavuAccount().isLocked);
    EXPECT_FALSE(Await(next.Session().TryRefreshMyTavuAccountAsync()));
    EXPECT_EQ(next.MyTavuAccount().userName, "tom");
}

TEST_F(MyTavuSessionTest, SignsOutOfTheAccountAndStaysInTheNetwork) {
    See(attic);
    SignIn("jane", "harbour");
    Discover();
    EXPECT_EQ(Find(attic)->Connections().size(), 2);
    Find(cabin)->version = {0, 9};  // too old to be used, and hers all the same
    session.SignOutMyTavu();
    EXPECT_FALSE(Account().IsSignedIn());
    EXPECT_EQ(Find(cabin), nullptr);
    ASSERT_EQ(Find(attic)->Connections().size(), 1);
    EXPECT_EQ(Find(attic)->GetAnyAccessToken(), "");
    EXPECT_EQ(changes, std::vector({SignedIn, SignedOut}));
    EXPECT_FALSE(Discover());
}

TEST_F(MyTavuSessionTest, ANewTitleOpensNoLock) {
    SignIn("tom", "lantern", PinLock::Closed);
    EXPECT_TRUE(Account().isLocked);
    EXPECT_FALSE(Await(session.TryRefreshMyTavuAccountAsync()));

    service.Disturb("/users/account.xml", [](HttpAnswer& answer) { answer.body.replace("\"Tom\"", "\"Thomas\""); });
    EXPECT_TRUE(Await(session.TryRefreshMyTavuAccountAsync()));
    EXPECT_EQ(Account().title, "Thomas");
    EXPECT_TRUE(Account().isLocked);
    EXPECT_EQ(changes, std::vector({SignedIn, Updated}));
}

TEST_F(MyTavuSessionTest, GoesOnWithANewAccessToken) {
    SignIn("jane", "harbour");
    service.EndSessions("jane");
    service.Disturb("/users/account.xml", [](HttpAnswer& answer) {
        answer = HttpAnswer::Xml("<user id='1001' home='1'><authentication-token>jane-2</authentication-token></user>");
    });
    EXPECT_TRUE(Await(session.TryRefreshMyTavuAccountAsync()));
    EXPECT_EQ(Account().accessToken, "jane-2");
    EXPECT_TRUE(Discover());
    EXPECT_EQ(refusals, 0);
}

TEST_F(MyTavuSessionTest, AsksTwiceBeforeItTellsThatTheTokenIsRefused) {
    SignIn("jane", "harbour");
    const std::pair<const char*, std::function<void()>> roads[] = {
        {"/users/account.xml", [&] { EXPECT_FALSE(Await(session.TryRefreshMyTavuAccountAsync())); }},
        {"/tms/resources.xml", [&] { EXPECT_FALSE(Discover()); }},
        {"/api/home/users",
         [&] {
             EXPECT_THROW(Await(session.GetHomeAccountsContainerAsync(MyTavuSession::Refresh::Always)),
                          TavuHttpException);
         }},
    };
    for (const auto& [address, ask] : roads) {
        std::atomic isFirst = true;
        service.Disturb(address, [&](HttpAnswer& answer) {
            if (isFirst.exchange(false)) answer = AccountService::Refusal(401, "Who?");
        });
        service.ClearLog();
        ask();
        EXPECT_TRUE(Eventually([&] { return !service.Log("/users/account.xml").empty(); }));
        service.EndDisturbances();
    }
    EXPECT_TRUE(Discover());
    EXPECT_EQ(refusals, 0) << "the service was mistaken for a moment";

    service.EndSessions("jane");
    for (int expected = 1; const auto& [address, ask] : roads) {
        ask();
        EXPECT_TRUE(Eventually([&] { return refusals == expected; }));
        ++expected;
    }
    EXPECT_THROW(SignIn("tom", "wrong"), TavuHttpException);
    EXPECT_EQ(refusals, 3) << "that was a wrong password";
    EXPECT_EQ(Account().userName, "jane");
}

TEST_F(MyTavuSessionTest, KeepsTheUsersOfTheHome) {
    SignIn("jane", "harbour");
    const auto ask = [&](MyTavuSession::Refresh refresh) {
        return Await(session.GetHomeAccountsContainerAsync(refresh));
    };
    using enum MyTavuSession::Refresh;
    const auto known = ask(IfNecessary);
    EXPECT_EQ(known->Children().size(), 3u);
    EXPECT_EQ(ask(IfNecessary), known);
    EXPECT_NE(ask(Always), known);
    EXPECT_EQ(service.Log("/api/home/users").size(), 2u);
}

TEST_F(MyTavuSessionTest, AsksAgainForTheUsersOfTheHomeWhenAnEarlierRequestFails) {
    SignIn("jane", "harbour");
    service.ClearLog();
    service.Disturb("/api/home/users", [](HttpAnswer& answer) {
        answer = AccountService::Refusal(503, "Not yet");
        answer.late = HttpAnswer::untilReleased;
    });
    using enum MyTavuSession::Refresh;
    const auto early = session.GetHomeAccountsContainerAsync(Always);
    ASSERT_TRUE(Eventually([&] { return service.Log("/api/home/users").size() == 1; }));
    service.EndDisturbances();
    const std::array later{session.GetHomeAccountsContainerAsync(IfNecessary),
                           session.GetHomeAccountsContainerAsync(IfNecessary)};
    service.Release();
    EXPECT_THROW(Await(early), TavuHttpException);
    for (const auto& users : later) EXPECT_EQ(Await(users)->Children().size(), 3u);
    EXPECT_EQ(service.Log("/api/home/users").size(), 2u) << "both share the new one";
}

TEST_F(MyTavuSessionTest, DoesNotWaitTwiceForTheUsersOfTheHome) {
    SignIn("jane", "harbour");
    service.ClearLog();
    service.Disturb("/api/home/users", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Async::ManualClock clock;
    using enum MyTavuSession::Refresh;
    const auto early = session.GetHomeAccountsContainerAsync(Always);
    const auto later = session.GetHomeAccountsContainerAsync(IfNecessary);
    ASSERT_TRUE(Eventually([&] { return service.Log("/api/home/users").size() == 1; }));
    clock.Advance(15s);
    EXPECT_THROW(Await(early), TavuException);
    EXPECT_THROW(Await(later), TavuException);
    EXPECT_EQ(service.Log("/api/home/users").size(), 1u);
}

TEST_F(MyTavuSessionTest, TakesOverWhatTheListOfTheAccountSaysNow) {
    using Way = AccountService::Device::Way;
    const QUrl second("http://127.0.0.5:32400");
    const auto list = [&](std::vector<Way> ways, int tokens, const QByteArray& name = "Attic") {
        service.List(AccountService::Device{
            .identifier = attic.Identifier(), .name = name, .ways = std::move(ways), .tokens = tokens});
        EXPECT_TRUE(Discover());
    };
    SignIn("jane", "harbour");
    list({{attic.Url(), Way::Local}, {second, Way::Remote}}, 1);
    const auto server = Find(attic);
    ASSERT_EQ(server->Connections().size(), 2);

    list({{attic.Url(), Way::Remote}}, 2, "Loft");
    EXPECT_EQ(Find(attic), server);
    EXPECT_EQ(server->name, "Attic") << "as the server itself says when it answers";
    ASSERT_EQ(server->Connections().size(), 1) << "the service does not name the second any more";
    EXPECT_TRUE(server->IsAvailable()) << "while the first is another kind of way now, with a new token";
    EXPECT_EQ(server->ActiveConnection()->type, TavuConnectionType::Remote);
    EXPECT_TRUE(server->ActiveConnection()->accessToken.Get().endsWith("-2"));

    service.Remove(cabin.Identifier());
    list({}, 2);
    EXPECT_EQ(server->Connections().size(), 1) << "a list without any way says nothing";
}
