#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Http/TransientToken.h>
#include <Net/Model/IndirectMedia.h>
#include <Net/Tools/Cancellation.h>

#include <Support/Await.h>
#include <Support/HttpServer.h>
#include <Support/OtherHost.h>

#include <QElapsedTimer>
#include <QHostInfo>

using namespace TavuNet;
using namespace std::chrono_literals;

struct TavuClientRequestsTest : testing::Test {
    TavuClientRequestsTest() {
        TavuDefaultHttpHeaders::SetCurrent({.clientPlatform = "Linux"});
        allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
        attic->capabilities = {};
        connection->accessToken = "token";
        attic->AddOrReplaceConnection(connection);
        manager.AddServer(attic);
        server.On("/**", HttpAnswer::Xml(R"(<MediaContainer size="1" machineIdentifier="attic">)"
                                         R"(<Video type="movie" title="Big"/></MediaContainer>)"));
    }

    /// The title of the first item, or the message of the failure.
    template <class Request>
    static QString Outcome(Request request) {
        try {
            return Await(request)->Children().at(0)->GetTitle();
        } catch (const std::exception& failure) {
            return failure.what();
        }
    }

    TavuClient Client(std::chrono::milliseconds timeout = 20s) const { return TavuClient(connection, timeout); }
    QByteArray LastLine() const { return server.Log().back().Line(); }

    HttpServer server;
    TavuServerManager manager;
    std::shared_ptr<TavuServer> attic = std::make_shared<TavuServer>("attic");
    std::shared_ptr<TavuConnection> connection = std::make_shared<TavuConnection>(server.Url());
};

TEST_F(TavuClientRequestsTest, FixTheWordsOnTheWire) {
    Await(Client().GetContainerAsync("/library/sections/1/all?type=1", 50, 25));
    EXPECT_EQ(LastLine(), "GET /library/sections/1/all?type=1&X-Tavu-Token=token HTTP/1.1");
    EXPECT_TRUE(server.Log().back().head.contains("\r\nX-Tavu-Container-Start: 50\r\nX-Tavu-Container-Size: 25\r\n"));
    EXPECT_FALSE(server.Log().back().HasHeader("Accept"));
    EXPECT_FALSE(server.Log().back().HasHeader("X-Tavu-Token"));

    Await(Client().PutAndGetContainerAsync(
        "/playlists/1/items?uri=library%3A%2F%2F1%2Fitem%2F%252Flibrary%252Fmetadata%252F2"));
    EXPECT_EQ(LastLine(),
              "PUT /playlists/1/items?uri=library%3A%2F%2F1%2Fitem%2F%252Flibrary%252Fmetadata%252F2&"
              "X-Tavu-Token=token HTTP/1.1");
    Await(Client().DeleteAsyncAndGetContainerAsync("/playQueues/1/items/2"));
    EXPECT_EQ(LastLine(), "DELETE /playQueues/1/items/2?X-Tavu-Token=token HTTP/1.1");

    Await(Client().SendAsync(HttpVerb::Get, "/f", {.range = {1000, 2000}, .rawEncoding = "gzip"}));
    EXPECT_EQ(server.Log().back().Header("Range"), "bytes=1000-1999");
    EXPECT_EQ(server.Log().back().Header("Accept-Encoding"), "gzip");
    Await(Client().SendAsync(HttpVerb::Get, "/f", {.range = {0, 2000}}));
    EXPECT_FALSE(server.Log().back().HasHeader("Range"));
    EXPECT_THROW(
        Await(Client().SendAsync(HttpVerb::Get, "/f", {.headers = {{"accept-encoding", "br"}}, .rawEncoding = "gzip"})),
        std::invalid_argument);

    server.On("/security/token", HttpAnswer::Xml(R"(<MediaContainer token="transient-1"/>)"));
    EXPECT_TRUE(IsTransientToken(Await(CreateTransientTokenAsync(Client()))));
    EXPECT_EQ(LastLine(), "GET /security/token?type=delegation&scope=all&duration=3600&X-Tavu-Token=token HTTP/1.1");
}

TEST_F(TavuClientRequestsTest, SayWhatIsWrongWithADocument) {
    HttpAnswer plain = HttpAnswer::Xml(R"(<MediaContainer><Video type="movie" title="Big"/></MediaContainer>)");
    HttpAnswer unnamed = plain, gzip = plain, cut = plain;
    unnamed.headers.clear();
    gzip.encoding = HttpAnswer::Gzip;
    cut.cutAfter = 30;
    const struct {
        HttpAnswer answer;
        QString outcome;
    } cases[] = {
        {plain, "Big"},
        {unnamed, "Big"},
        {gzip, "Big"},
        {cut, "Connection closed"},
        {HttpAnswer::Xml("<MediaContainer><Video"), "The server’s response couldn’t be read"},
        {HttpAnswer::Html("<html>Please sign in</html>"), "Invalid response (text/html)"},
        {HttpAnswer::Xml(R"(<Response code="7" status="No"/>)"), "Server error: 7, No"},
        {HttpAnswer::Xml("", 404), "HTTP error code 404"},
    };
    for (const auto& [answer, outcome] : cases) {
        server.On("/x", answer);
        EXPECT_EQ(Outcome(Client().GetContainerAsync("/x")), outcome);
    }
    EXPECT_EQ(Outcome(TavuClient(std::make_shared<TavuConnection>()).GetContainerAsync("/x")), "Invalid path: /x");
}

TEST_F(TavuClientRequestsTest, FailWhenTheyAreAwaitedAndNotBefore) {
    const auto nowhere = TavuClient(std::make_shared<TavuConnection>()).GetAsync("/x");
    EXPECT_THROW(Await(nowhere), TavuException);
    const auto endless = Client().SendAsync(HttpVerb::Get, "/f", {.range = {.begin = 1000}});
    EXPECT_THROW(Await(endless), std::logic_error);
    EXPECT_TRUE(server.Log("/f").empty());
}

TEST_F(TavuClientRequestsTest, EndWhenADocumentTakesTooLong) {
    server.Disturb("/halts", [](HttpAnswer& answer) { answer.haltAfter = 10; });
    QElapsedTimer timer;
    timer.start();
    try {
        Await(Client(1900ms).GetContainerAsync("/halts"));
        ADD_FAILURE();
    } catch (const TavuException&) {
        EXPECT_TRUE(IsTimeoutException(std::current_exception()));
        EXPECT_GE(timer.elapsed(), 1900) << "a document has at least two seconds";
    }

    std::stop_source user;
    const auto request = Client().GetContainerAsync("/halts", user.get_token());
    EXPECT_TRUE(Eventually([&] { return server.Log("/halts").size() == 2; }));
    user.request_stop();
    try {
        Await(request);
        ADD_FAILURE();
    } catch (...) {
        EXPECT_TRUE(IsOperationCanceledException(std::current_exception()));
    }
}

TEST_F(TavuClientRequestsTest, TellTheConnectionHowItWent) {
    Await(Client().GetAsync("/x"));
    EXPECT_TRUE(connection->LastSuccessfulCommunication());
    server.Disturb("/x", [](HttpAnswer& answer) { answer.hangsUp = true; });
    EXPECT_THROW(Await(Client().GetAsync("/x")), TavuException);
    EXPECT_FALSE(connection->LastSuccessfulCommunication());

    Await(Client().GetAsync("/y"));
    server.Disturb("/y", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    std::stop_source user;
    const auto request = Client().GetAsync("/y", user.get_token());
    EXPECT_TRUE(Eventually([&] { return server.Log("/y").size() == 2; }));
    user.request_stop();
    EXPECT_THROW(Await(request), Async::OperationCanceled);
    EXPECT_FALSE(connection->LastSuccessfulCommunication()) << "nobody knows why the user gave up";
}

TEST_F(TavuClientRequestsTest, WaitForTheUsersApproval) {
    const auto secure = std::make_shared<TavuConnection>(QUrl("https://10.0.0.5"));
    const auto plain = std::make_shared<TavuConnection>(QUrl("http://10.0.0.5"));
    attic->RemoveConnection(connection);
    attic->AddOrReplaceConnection(secure);
    attic->AddOrReplaceConnection(plain);
    secure->SetConnectionState(ConnectionState::Available);
    manager.SetPrimaryServer(attic);
    secure->SetConnectionState(ConnectionState::Unavailable);
    plain->SetConnectionState(ConnectionState::Available);
    EXPECT_EQ(attic->ActiveConnection(), secure);
    manager.Publish();
    try {
        Await(TavuClient(plain).GetContainerAsync("/x"));
        ADD_FAILURE();
    } catch (const TavuHttpException& failure) {
        EXPECT_EQ(failure.statusCode, 401);
        EXPECT_EQ(failure.connection->DeviceId(), "attic");
    }
    EXPECT_TRUE(server.Log().empty());
}

TEST_F(TavuClientRequestsTest, FetchForTheServerWhatItCannotFetch) {
    HttpServer outside({.address = "127.0.0.3"});
    OtherHost host("203.0.113.7", outside);
    outside.On("/page",
               {.headers = {{"Content-Type", "text/html; charset=iso-8859-1"}, {"X-Odd", "1"}}, .body = "B\xE4r"});
    const QString page = host.Url("/page?a=%2F");
    EXPECT_EQ(Outcome(Client().DownloadIndirectContainerAsync("/video/url?x=1", page)), "Big");
    EXPECT_FALSE(outside.Log().back().head.contains("X-Tavu-"));
    EXPECT_EQ(LastLine(),
              "POST /video/url?x=1&postURL=" + QUrl::toPercentEncoding(page) + "&X-Tavu-Token=token HTTP/1.1");
    EXPECT_EQ(server.Log().back().body,
              "Content-Type: text/html; charset=iso-8859-1\r\nX-Odd: 1\r\nContent-Length: 3\r\n\r\nB\xC3\xA4r");

    EXPECT_EQ(Outcome(Client().DownloadIndirectContainerAsync("/video/url", "")), "Big");
    EXPECT_EQ(LastLine(), "GET /video/url?X-Tavu-Token=token HTTP/1.1");

    outside.Disturb("/page", [](HttpAnswer& answer) { answer.haltAfter = 1; });
    EXPECT_EQ(Outcome(Client(100ms).DownloadIndirectContainerAsync("/video/url", page)),
              "Timeout connecting to server 203.0.113.7");
    outside.Release();

    outside.On("/log", {.body = "what only this user may read"});
    outside.On("/back", HttpAnswer::Redirect(outside.Url("/log").toEncoded()));
    server.ClearLog();
    for (const QString& ours :
         {outside.Url("/log").toString(), host.Url("/back"), QString("http://[::1]/"), QString("http://localhost/"),
          QString("http://0.0.0.0/"), QString("http://0x7f000001/")})
        EXPECT_EQ(Outcome(Client().DownloadIndirectContainerAsync("/video/url", ours)),
                  "The address leads to this machine")
            << ours.toStdString();
    for (const QString& name : {"127.0.0.3", "0.0.0.0", "localhost"}) {
        const QString ours = "http://" + name + ":" + QString::number(outside.Url("").port()) + "/log";
        outside.On("/back", HttpAnswer::Redirect(ours.toUtf8()));
        EXPECT_THROW(Await(TavuHttpClient{}.SendAsync({.url = QUrl(host.Url("/back"))})), TavuException)
            << ours.toStdString();
    }
    EXPECT_TRUE(outside.Log("/log").empty());
    EXPECT_TRUE(server.Log().empty());

    // The page is fetched without the user's cookies, and its own cookies are not passed on.
    outside.On("/page", {.headers = {{"Set-Cookie", "session=jane"}}, .body = "for Jane"});
    Await(TavuHttpClient{}.SendAsync({.url = QUrl(page)}));
    Await(Client().DownloadIndirectContainerAsync("/video/url", page));
    EXPECT_FALSE(outside.Log().back().HasHeader("Cookie"));
    EXPECT_FALSE(server.Log().back().body.contains("session"));
    outside.ClearLog();
    for (const QString& order : {host.Url("/apply.cgi"), outside.Url("/apply.cgi").toString()})
        EXPECT_EQ(Outcome(Client().DownloadIndirectContainerAsync(order, page)), "Invalid path: " + order);
    EXPECT_TRUE(outside.Log().empty());

    server.On("/channel",
              HttpAnswer::Xml("<MediaContainer><Video><Media indirect='1'><Part key='/video/url' postURL='" +
                              page.toUtf8() + "'/></Media></Video></MediaContainer>"));
    server.On("POST /video/url", HttpAnswer::Xml("<MediaContainer><Video><Media><Part key='/film.mp4'/></Media></Video>"
                                                 "</MediaContainer>"));
    const auto channel = Await(Client().GetContainerAsync("/channel"));
    const auto media = Await(ResolveIndirectAsync(channel->Children()[0]->Media()[0]));
    EXPECT_EQ(media->Parts()[0]->Get("key"), "/film.mp4");
}

TEST_F(TavuClientRequestsTest, ReadNothingAtHomeForServersElsewhere) {
    const OtherHost router("10.1.2.3", server);
    EXPECT_EQ(Outcome(Client().DownloadIndirectContainerAsync("/x", router.Url("/status"))), "Big")
        << "it is here, too";
    const TavuClient friendly(std::make_shared<TavuConnection>(QUrl("http://203.0.113.7")));
    for (const char* place : {"10.1.2.3", "192.168.1.1", "169.254.1.1", "[fd00::1]", "[::ffff:10.1.2.3]"})
        EXPECT_EQ(Outcome(friendly.DownloadIndirectContainerAsync("/x", QStringLiteral("http://%1/").arg(place))),
                  "The address leads to the home network")
            << place;
}

/// The owner of a domain can point its names to any address.
TEST_F(TavuClientRequestsTest, FollowNoUnknownNameToThisMachine) {
    const QString name = QHostInfo::localHostName();  // unknown without `NetworkInformation`
    if (QHostInfo::fromName(name).addresses().isEmpty()) GTEST_SKIP() << "This machine does not know its own name";
    QUrl here = server.Url("/x");
    here.setHost(name);
    const TavuClient neighbour(std::make_shared<TavuConnection>(QUrl("http://10.1.2.3")));
    EXPECT_EQ(Outcome(neighbour.GetContainerAsync(here.toString())), "The address leads to this machine");
    EXPECT_EQ(Outcome(TavuClient::FromAbsoluteUrl(here.toString())->GetContainerAsync("/x")),
              "The address leads to this machine");
    EXPECT_THROW(Await(TavuHttpClient{}.SendAsync({.url = here})), TavuException);
    EXPECT_TRUE(server.Log().empty());

    const auto typed = std::make_shared<TavuConnection>(here);
    EXPECT_NE(Outcome(TavuClient(typed).GetContainerAsync("/x")), "The address leads to this machine");
    attic->AddOrReplaceConnection(typed);
    manager.Publish();
    EXPECT_NO_THROW(Await(CheckNameAsync(ReferrerAt(here), here, {}))) << "the user's server has this name";
}

TEST_F(TavuClientRequestsTest, AskTheAccountServiceForXml) {
    MyTavuHosts::Initialize({.accountServices = {server.Url().toString()}});
    Await(TavuClient::FromMyTavuAccessToken("account")->GetContainerAsync("/users"));
    EXPECT_EQ(LastLine(), "GET /users?X-Tavu-Token=account HTTP/1.1");
    EXPECT_EQ(server.Log().back().Header("Accept"), "text/xml");
}

TEST_F(TavuClientRequestsTest, WorkOnEveryThreadWithAnEventLoop) {
    Async::ServiceThread thread("Requests");
    const auto title = Async::RunAt(thread.Place(), [] {
        return [](TavuClient::Pointer client) -> Async::Task<QString> {
            const auto container = co_await client->GetContainerAsync("/x");
            co_return container->Children().at(0)->GetTitle();
        }(TavuClient::FromServer("attic"));
    });
    EXPECT_EQ(Await(title), "Big");
    EXPECT_TRUE(connection->LastSuccessfulCommunication());
}
