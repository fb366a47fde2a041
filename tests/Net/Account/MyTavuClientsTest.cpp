#include <Net/Account/LitePublicationClient.h>
#include <Net/Account/MyTavuAccountClient.h>
#include <Net/Account/MyTavuFriendClient.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Account/MyTavuResourcesClient.h>
#include <Net/Account/MyTavuServerClaimingClient.h>
#include <Net/Account/MyTavuSocialNetworkClient.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Services/Resources.h>
#include <Net/Tools/Cancellation.h>

#include <StandIn/AccountService.h>
#include <Support/Await.h>
#include <Support/FakeNetwork.h>

using namespace TavuNet;
using namespace std::chrono_literals;
using StandIn::AccountService;

struct MyTavuClientsTest : testing::Test {
    MyTavuClientsTest() {
        TavuDefaultHttpHeaders::SetCurrent(
            {.clientIdentifier = "this/one", .deviceName = "Desk", .provides = "player", .clientPlatform = "Linux"});
        MyTavuHosts::Initialize({.accountServices = {service.Url().toString()}});
    }

    /// "422 Try again" or, without a status, only the message; empty for a success.
    template <class T>
    static QString Failure(Async::Task<T> request) {
        try {
            static_cast<void>(Await(request));
            return {};
        } catch (const TavuHttpException& failure) {
            return QStringLiteral("%1 %2").arg(failure.statusCode).arg(failure.what());
        } catch (const TavuException& failure) {
            return failure.what();
        }
    }

    static QStringList Ids(const std::vector<std::shared_ptr<TavuItem>>& devices) {
        QStringList ids;
        for (const auto& device : devices) ids += device->Get("clientIdentifier");
        return ids;
    }

    QByteArray LastLine() const { return service.Log().back().Line(); }

    AccountService service;
    MyTavuAccountClient client;
};

TEST_F(MyTavuClientsTest, SignInAndSwitchUsers) {
    MyTavuAccount jane = Await(client.LoginAsync("jane", "harbour"));
    EXPECT_EQ(LastLine(), "POST /users/sign_in.xml HTTP/1.1");
    EXPECT_EQ(service.Log().back().body, "user%5Blogin%5D=jane&user%5Bpassword%5D=harbour");
    EXPECT_EQ(service.Log().back().Header("X-Tavu-Client-Identifier"), "this/one");
    EXPECT_EQ(jane.id, 1001);
    EXPECT_EQ(jane.title, "Jane");
    EXPECT_EQ(jane.emailAddress, "jane@home.example");
    EXPECT_EQ(jane.joinedAt, QDateTime(QDate(2014, 5, 1), QTime(12, 30), Qt::UTC));
    EXPECT_TRUE(jane.IsSignedIn() && jane.isInHome && !jane.isRestricted && !jane.IsPinProtected());
    EXPECT_EQ(Await(client.GetAccountAsync(jane.accessToken)), jane);

    EXPECT_EQ(Failure(client.SwitchHomeUserAsync(1002, "0 00", jane.accessToken)), "401 That PIN is wrong");
    EXPECT_EQ(service.Log().back().body, "pin=0%2000");
    MyTavuAccount tom = Await(client.SwitchHomeUserAsync(1002, "4711", jane.accessToken));
    tom.Lock();
    EXPECT_TRUE(tom.TryUnlockMyTavuAccountWithPinHash(tom.HashPin("4711"))) << "the hash belongs to his own token";

    const MyTavuAccount mia = Await(client.SwitchHomeUserAsync(1003, {}, tom.accessToken));
    EXPECT_EQ(service.Log().back().body, "");
    EXPECT_TRUE(mia.isRestricted);
    EXPECT_EQ(service.Tokens(), std::set<QByteArray>({"jane-1", "tom-1"}));
}

TEST_F(MyTavuClientsTest, ReadTimesThatTheClocksHereSkip) {
    qputenv("TZ", "Europe/Berlin");
    service.On("GET /users/account.xml", HttpAnswer::Xml("<user><authentication-token>jane-1</authentication-token>"
                                                         "<joined-at>2014-03-30 02:30:00 UTC</joined-at></user>"));
    EXPECT_EQ(Await(client.GetAccountAsync("jane-1")).joinedAt, QDateTime(QDate(2014, 3, 30), QTime(2, 30), Qt::UTC));
}

TEST_F(MyTavuClientsTest, ClaimAServer) {
    const StandIn::MediaServer cellar({}, {.registration = [&](const auto& server, const QByteArray& token) {
                                          return service.Register(server, token);
                                      }});
    const MyTavuServerClaimingClient claiming;
    const auto server = std::make_shared<TavuServer>(cellar.Identifier());
    EXPECT_EQ(Failure(claiming.ClaimServerAsync(server, "x")), Resources::GetString("UserNotSignedIn"));
    server->AddOrReplaceConnection(std::make_shared<TavuConnection>(cellar.Url()));
    EXPECT_THROW(Await(claiming.ClaimServerAsync(server, "  ")), std::invalid_argument);
    EXPECT_TRUE(cellar.Log().empty());

    Await(claiming.ClaimServerAsync(server, Await(claiming.GetServerClaimTokenAsync("jane-1"))));
    EXPECT_EQ(cellar.Log().back().Line(), "POST /mytavu/claim?token=claim%2Bjane-1 HTTP/1.1");
    EXPECT_EQ(Failure(claiming.GetServerClaimTokenAsync("jane-0")), "401 Invalid token");
    EXPECT_EQ(Failure(claiming.ClaimServerAsync(server, "x")), "401 HTTP error code 401");
}

TEST_F(MyTavuClientsTest, CreateAnAccount) {
    EXPECT_EQ(Failure(client.CreateAccountAsync("", "", "")), Resources::GetString("UsernameRequired"));
    EXPECT_EQ(Failure(client.CreateAccountAsync("ann", "", "")), Resources::GetString("EmailRequired"));
    EXPECT_EQ(Failure(client.CreateAccountAsync("ann", "a@b.example", "")), Resources::GetString("PasswordRequired"));
    EXPECT_TRUE(service.Log().empty());

    const MyTavuAccount ann = Await(client.CreateAccountAsync("ann", "a+b@c.example", "a&b=c"));
    EXPECT_EQ(service.Log().back().body, "email=a%2Bb%40c.example&username=ann&password=a%26b%3Dc");
    EXPECT_EQ(Await(client.LoginAsync("ann", "a&b=c")), ann);
}

TEST_F(MyTavuClientsTest, TellWhatWentWrong) {
    const QString unreachable = Resources::GetString("CannotReachMyTavu_Exception_Message");
    const QString unreadable = Resources::GetString("UnreadableAnswer");
    const HttpAnswer page = HttpAnswer::Html("<html>Not here</html>");
    const auto user = [](const QByteArray& attributes, const QByteArray& token) {
        return HttpAnswer::Xml("<user " + attributes + "><authentication-token>" + token +
                               "</authentication-token></user>");
    };
    const struct {
        QString failure;
        HttpAnswer answer;
    } cases[] = {
        {"401 Invalid token", AccountService::Refusal(401, "Invalid token")},
        {"422 Try again", HttpAnswer::Xml("<errors><code/><error>Try again</error><error>B</error></errors>", 422)},
        {"404 HTTP error code 404", {.status = 404, .headers = page.headers, .body = page.body}},
        {"502 HTTP error code 502", {.status = 502}},
        {"503 The TavuPortal service is temporarily unavailable", AccountService::Refusal(503, "Out for lunch")},
        {"Timeout connecting to server 127.0.0.3", {.late = HttpAnswer::untilReleased}},
        {"Timeout connecting to server 127.0.0.3", {.body = "<user/>", .haltAfter = 2}},
        {unreachable, {.hangsUp = true}},
        {unreachable, {.body = "<user/>", .cutAfter = 2}},
        {unreachable, page},
        {unreadable, AccountService::Refusal(200, "Hm")},
        {unreadable, user("", "")},
        {unreadable, user("restricted='yes'", "a")},
        {"", user("id='?'", "a")},
    };
    for (const auto& [failure, answer] : cases) {
        service.On("GET /users/account.xml", answer);
        EXPECT_EQ(Failure(MyTavuAccountClient(300ms).GetAccountAsync("jane-1")), failure);
    }
}

TEST_F(MyTavuClientsTest, AskNobodyWithoutAnAccountService) {
    for (const QString& address : {QString(), QStringLiteral("http://account.example")}) {  // not for passwords
        MyTavuHosts::Initialize({.accountServices = {address}});
        EXPECT_EQ(Failure(client.LoginAsync("jane", "harbour")),
                  Resources::GetString("CannotReachMyTavu_Exception_Message"));
    }
    MyTavuHosts::Initialize({});
    EXPECT_EQ(Failure(MyTavuResourcesClient().GetServersAndPlayersAsync("jane-1")),
              Resources::GetString("CannotReachMyTavu_Exception_Message"));
}

TEST_F(MyTavuClientsTest, BelieveNobodyElse) {
    AccountService stranger({.address = "127.0.0.6"});
    stranger.List({.identifier = "attic"});
    service.Disturb("/**", [&](HttpAnswer& answer) {
        answer = HttpAnswer::Redirect(stranger.Url("/users/account.xml?X-Tavu-Token=tom-1").toEncoded(), 303);
    });
    const QString refusal = Resources::GetString("CannotReachMyTavu_Exception_Message");
    EXPECT_EQ(Failure(client.LoginAsync("jane", "harbour")), refusal) << "or the user would be Tom";
    EXPECT_EQ(Failure(client.GetAccountAsync("jane-1")), refusal);
    service.Disturb("/**", [&](HttpAnswer& answer) {
        answer = HttpAnswer::Redirect(stranger.Url("/tms/resources.xml?X-Tavu-Token=tom-1").toEncoded(), 302);
    });
    EXPECT_EQ(Failure(MyTavuResourcesClient().GetServersAndPlayersAsync("jane-1")), refusal);
    EXPECT_EQ(stranger.Log().size(), 3u);
    EXPECT_EQ(stranger.Tokens(), std::set<QByteArray>{"tom-1"});
}

TEST_F(MyTavuClientsTest, FindServersAndPlayers) {
    using Device = AccountService::Device;
    service.List({.identifier = "attic",
                  .name = "Attic",
                  .ways = {{QUrl("http://10.0.0.5:32400")},
                           {QUrl("https://attic.example:443"), Device::Way::Remote},
                           {QUrl("https://relay.example:8443"), Device::Way::Relay}}});
    service.List({.identifier = "remote", .provides = "controller,sync-target"});
    service.List({.identifier = "this/one", .provides = "player"});
    service.List({.identifier = "den", .provides = "client,player,server"});

    const auto devices = Await(MyTavuResourcesClient().GetServersAndPlayersAsync("mia-1"));
    EXPECT_EQ(LastLine(), "GET /tms/resources.xml?includeRelay=1&includeHttps=1&X-Tavu-Token=mia-1 HTTP/1.1");
    EXPECT_EQ(Ids(devices), QStringList({"attic", "den"}));
    ASSERT_EQ(devices[0]->NetworkConnections().size(), 3);
    EXPECT_TRUE(devices[0]->NetworkConnections()[2].IsRelay());
    EXPECT_EQ(devices[0]->Get("accessToken"), "mia-1@attic-1");

    service.EndSessions("mia");
    EXPECT_EQ(Failure(MyTavuResourcesClient().GetServersAndPlayersAsync("mia-1")), "401 Invalid token");
    EXPECT_EQ(Failure(MyTavuResourcesClient().GetServersAndPlayersAsync("")), "Not signed into a Tavu account");
}

TEST_F(MyTavuClientsTest, PublishWhereWeListen) {
    const LitePublicationClient publication;
    EXPECT_EQ(Failure(publication.PublishAsync("")), "Not signed into a Tavu account");
    EXPECT_EQ(Failure(publication.PublishAsync("jane-1")), "HTTP listener is not open");
    EXPECT_TRUE(service.Log().empty());

    SetSelfServerPort(32468);
    FakeNetwork network({.hostNames = {"desk.local", "192.168.1.20", "169.254.3.4", "10.0.0.5"}});
    Await(publication.PublishAsync("jane-1"));
    EXPECT_EQ(LastLine(),
              "PUT /devices/this%2Fone?Connection[][uri]=http%3A%2F%2F192.168.1.20%3A32468&"
              "Connection[][uri]=http%3A%2F%2F10.0.0.5%3A32468&X-Tavu-Token=jane-1 HTTP/1.1");
    TavuDefaultHttpHeaders::SetCurrent({.clientIdentifier = "phone", .clientPlatform = "Linux"});
    const auto devices = Await(MyTavuResourcesClient().GetServersAndPlayersAsync("jane-1"));
    ASSERT_EQ(Ids(devices), QStringList("this/one"));
    EXPECT_EQ(devices[0]->NetworkConnections().at(1).Uri(), QUrl("http://10.0.0.5:32468"));

    network.state.hostNames.clear();
    Await(publication.PublishAsync("jane-1"));
    EXPECT_EQ(LastLine(), "PUT /devices/phone?X-Tavu-Token=jane-1 HTTP/1.1");
    service.Disturb("/devices/*", [](HttpAnswer& answer) { answer = {.status = 500}; });
    EXPECT_EQ(Failure(publication.PublishAsync("jane-1")), "500 HTTP error code 500");
}

TEST_F(MyTavuClientsTest, InviteFriends) {
    TavuServerManager manager;
    const MyTavuFriendClient friends;
    EXPECT_EQ(Failure(friends.GetFriendsAsync()), Resources::GetString("UserNotSignedIn"));
    EXPECT_EQ(Failure(friends.DeleteFriendAsync("1")), Resources::GetString("UserNotSignedIn"));
    EXPECT_TRUE(service.Log().empty());
    manager.SetMyTavuAccount({.accessToken = "jane-1"});

    const auto names = [](const MyTavuFriendClient::People& people) {
        QStringList names;
        for (const auto& person : people) names << person->Get("title").section(' ', 0, 0);
        return names;
    };
    EXPECT_EQ(names(Await(friends.GetFriendsAsync())), QStringList({"Bram", "Liv", "Mateo", "Tobias"}))
        << "not Mia, a child of the home";
    const QString wren = Await(friends.GetFriendRequestsAsync()).at(0)->Get("id");
    Await(friends.AcceptFriendRequestAsync(wren));
    EXPECT_EQ(names(Await(friends.GetFriendsAsync())).first(), "Wren");
    Await(friends.DeleteFriendAsync(wren));
    EXPECT_EQ(Failure(friends.RejectFriendRequestAsync(wren)), "404 There is nobody like that");

    Await(friends.SendFriendRequestAsync("ines@halvorsen.example"));
    EXPECT_EQ(LastLine(), "POST /api/friends?user=ines%40halvorsen.example&X-Tavu-Token=jane-1 HTTP/1.1");
    const auto sent = Await(friends.GetSentFriendRequestsAsync());
    EXPECT_EQ(names(sent), QStringList({"Asha", "Ines"}));
    Await(friends.CancelSentFriendRequestAsync(sent[0]->Get("id")));
    EXPECT_EQ(names(Await(friends.GetSentFriendRequestsAsync())), QStringList("Ines"));
    EXPECT_EQ(Failure(friends.CancelSentFriendRequestAsync("1/../../2?x")), "404 There is nobody like that");
    EXPECT_EQ(LastLine(), "DELETE /api/friends/requested/1%2F..%2F..%2F2%3Fx?X-Tavu-Token=jane-1 HTTP/1.1");
}

TEST_F(MyTavuClientsTest, ShareOnSocialNetworks) {
    TavuServerManager manager;
    manager.SetMyTavuAccount({.accessToken = "jane-1"});
    const MyTavuSocialNetworkClient networks;
    EXPECT_EQ(Await(networks.GetSocialNetworksAsync())->Children().size(), 3u);
    Await(networks.ShareAsync("gazette", "https://films.example/1?a=b", "Law & Order"));
    EXPECT_EQ(LastLine(),
              "POST /tms/social/networks/gazette/share?url=https%3A%2F%2Ffilms.example%2F1%3Fa%3Db&"
              "message=Law%20%26%20Order&X-Tavu-Token=jane-1 HTTP/1.1");
    EXPECT_EQ(Failure(networks.ShareAsync("notice-board", "x", "")), "422 The link to Notice Board has expired");
    EXPECT_EQ(LastLine(), "POST /tms/social/networks/notice-board/share?url=x&X-Tavu-Token=jane-1 HTTP/1.1");
}
