#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/UserToken.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Tools/Cancellation.h>

#include <Support/Await.h>
#include <Support/FakeNetwork.h>
#include <Support/HttpServer.h>

#include <QSslConfiguration>
#include <QTcpServer>
#include <QTcpSocket>

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// The body of the answer, or the failure as "status: message" or just its message.
QByteArray Outcome(const TavuHttpClient& client, const TavuHttpRequest& request, std::stop_token token = {}) {
    try {
        const auto response = Await(client.SendAsync(request, token));
        Await(response->ThrowIfUnsuccessfulAsync(token));
        return Await(response->ReadContentAsync(1 << 20, token));
    } catch (const TavuHttpException& failure) {
        return QByteArray::number(failure.statusCode) + ": " + failure.what();
    } catch (const TavuException& failure) {
        return failure.what();
    }
}

/// What Qt makes of a connection that ends at the wrong moment: half a body, and no error.
class CutReply : public QNetworkReply {
public:
    CutReply() {
        setAttribute(QNetworkRequest::HttpStatusCodeAttribute, 200);
        setRawHeader("Content-Length", "10");
        open(ReadOnly | Unbuffered);
        setFinished(true);
    }
    void abort() override {}
    qint64 bytesAvailable() const override { return left_; }

protected:
    qint64 readData(char* data, qint64 limit) override {
        const qint64 size = std::min(limit, left_);
        std::fill_n(data, size, 'x');
        left_ -= size;
        return size;
    }

private:
    qint64 left_ = 4;
};

}  // namespace

struct TavuHttpClientTest : testing::Test {
    TavuHttpClientTest() {
        TavuDefaultHttpHeaders::SetCurrent({.clientIdentifier = "a1b2",
                                            .clientCapabilities = "protocols=http",
                                            .deviceName = "Anna's\r\nX-Evil: 1",
                                            .acceptLanguage = "de",
                                            .device = "PC",
                                            .vendor = "Maker",
                                            .model = "Tower",
                                            .platform = "Linux",
                                            .platformVersion = "6.1",
                                            .product = "Tavu",
                                            .version = "1.0",
                                            .deviceScreenDensity = "96",
                                            .provides = "player",
                                            .clientPlatform = "Linux"});
    }

    TavuHttpRequest To(const QByteArray& target) const { return {.url = server.Url(target)}; }

    HttpServer server;
    TavuHttpClient client;
};

TEST_F(TavuHttpClientTest, SendsWhatWasAskedByteForByte) {
    const QByteArray target = "/library/a%252Fb/[1]?url=%2Fx%253F&filter[]=1&sort=a:b,c&e='();!*+@$/?";
    TavuHttpRequest request{.url = ParseAddress(server.Url().toString() + target), .rangeBegin = 500, .rangeEnd = 999};
    request.headers.Add("X-Tavu-Container-Start", "50");
    EXPECT_EQ(Outcome(client, request), "404: HTTP error code 404");
    EXPECT_EQ(server.Log().back().head, "GET " + target +
                                            " HTTP/1.1\r\n"
                                            "Host: " +
                                            server.Url().authority().toUtf8() +
                                            "\r\n"
                                            "X-Tavu-Client-Identifier: a1b2\r\n"
                                            "X-Tavu-Client-Capabilities: protocols=http\r\n"
                                            "X-Tavu-Device-Name: Anna's  X-Evil: 1\r\n"
                                            "Accept-Language: de\r\n"
                                            "X-Tavu-Device: PC\r\n"
                                            "X-Tavu-Vendor: Maker\r\n"
                                            "X-Tavu-Model: Tower\r\n"
                                            "X-Tavu-Platform: Linux\r\n"
                                            "X-Tavu-Platform-Version: 6.1\r\n"
                                            "X-Tavu-Product: Tavu\r\n"
                                            "X-Tavu-Version: 1.0\r\n"
                                            "X-Tavu-Container-Start: 50\r\n"
                                            "Range: bytes=500-999\r\n"
                                            "Accept-Encoding: gzip, deflate\r\n"
                                            "Connection: Keep-Alive\r\n"
                                            "User-Agent: Mozilla/5.0\r\n\r\n");
}

TEST_F(TavuHttpClientTest, TellsEachHostWhatItMayKnow) {
    MyTavuHosts::Initialize({.accountServices = {"https://account.example"}, .metricsServices = {"https://m.example"}});
    const auto names = [](const QString& host) {
        QByteArrayList names;
        for (const auto& [name, value] : TavuDefaultHttpHeaders::Current().GetHeaders(host))
            names += QByteArray(name).replace("X-Tavu-", "");
        return names.join(' ');
    };
    const QByteArray everyone = "Device Vendor Model Platform Platform-Version Product Version";
    const QByteArray servers = "Client-Identifier Client-Capabilities Device-Name Accept-Language " + everyone;
    EXPECT_EQ(names("attic.example"), servers);
    EXPECT_EQ(names("account.example"), servers + " Provides");
    EXPECT_EQ(names("m.example"), everyone + " Device-Screen-Density");
}

TEST_F(TavuHttpClientTest, SaysWhyNoAnswerCame) {
    server.On("/hangs-up", {.hangsUp = true});
    server.On("/late", {.late = HttpAnswer::untilReleased});
    EXPECT_EQ(Outcome(client, To("/hangs-up")), "Connection closed");
    EXPECT_EQ(Outcome(client, {.url = QUrl("http://127.0.0.2:1/")}), "Connection refused");
    EXPECT_EQ(Outcome({.timeout = 50ms}, To("/late")), "Timeout connecting to server 127.0.0.2");
    const HttpServer unproven({.address = "127.0.0.3", .isSecure = true});
    EXPECT_TRUE(Outcome(client, {.url = unproven.Url()}).startsWith("SSL handshake failed: "))
        << "nobody vouches for it";

    std::stop_source user;
    const auto request = client.SendAsync(To("/late"), user.get_token());
    EXPECT_TRUE(Eventually([&] { return server.Log("/late").size() == 2; }));
    user.request_stop();
    try {
        Await(request);
        ADD_FAILURE() << "nobody wants the answer";
    } catch (const TavuException& failure) {
        EXPECT_STREQ(failure.what(), "Operation canceled");
        EXPECT_TRUE(IsOperationCanceledException(std::current_exception()));
    }
    server.ClearLog();
    EXPECT_EQ(Outcome(client, To("/late"), user.get_token()), "Operation canceled");
    EXPECT_TRUE(server.Log().empty());
}

/// The page where guests of a hotel sign in to its network must not look like the server's "yes", nor that of a proxy
/// which asks over https who somebody is.
TEST_F(TavuHttpClientTest, TakesNoWebPageForAnAnswer) {
    const HttpAnswer page = HttpAnswer::Html("<html>Welcome to our hotel</html>");
    HttpAnswer gzip = page, endless = page;
    gzip.encoding = HttpAnswer::Gzip;
    endless.isEndless = true;
    server.On("/login", page);
    for (const auto& answer : {page, gzip, endless, HttpAnswer::Redirect("/login")}) {
        server.On("/x", answer);
        for (const HttpVerb verb : {HttpVerb::Get, HttpVerb::Post, HttpVerb::Delete})
            EXPECT_EQ(Outcome({}, {.method = verb, .url = server.Url("/x")}), "Invalid response (text/html)");
    }
    server.On("/x", page);
    EXPECT_EQ(Outcome({.acceptsWebPages = true}, {.url = server.Url("/x")}), page.body);
    for (const QByteArray& body : {QByteArray(), QByteArray("<h1>200 OK</h1>"), QByteArray("\xFF\xD8\0\x10", 4)}) {
        server.On("/x", HttpAnswer::Html(body));
        EXPECT_EQ(Outcome({}, {.url = server.Url("/x")}), body);
    }
    QSslConfiguration trust = QSslConfiguration::defaultConfiguration();
    trust.addCaCertificates(HttpServer::Authority());
    QSslConfiguration::setDefaultConfiguration(trust);
    HttpServer proxy({.address = "127.0.0.3", .isSecure = true});
    proxy.On("/x", page);
    EXPECT_EQ(Outcome({}, {.url = proxy.Url("/x")}), "Invalid response (text/html)");
}

TEST_F(TavuHttpClientTest, WaitsForNoBodyThatWasGivenUpBefore) {
    server.On("/halts", {.body = "Night Train", .haltAfter = 5});
    const auto response = Await(client.SendAsync(To("/halts"), {}));
    std::stop_source user;
    user.request_stop();
    EXPECT_THROW(Await(response->ReadContentAsync(1 << 20, user.get_token())), Async::OperationCanceled);
}

TEST_F(TavuHttpClientTest, ReadsTheExplanationOfAnError) {
    const HttpAnswer explained = HttpAnswer::Xml(R"(<Response code="1001" status="Not &amp; now"/>)", 403);
    HttpAnswer gzip = explained, deflate = explained, cut = explained, slow = explained, html = explained;
    gzip.encoding = HttpAnswer::Gzip;
    deflate.encoding = HttpAnswer::Deflate;
    cut.cutAfter = 20;
    slow.haltAfter = 20;
    html.headers = {{"Content-Type", "text/html"}};
    const struct {
        HttpAnswer answer;
        const char* outcome;
    } cases[] = {
        {explained, "403: Not & now"},
        {gzip, "403: Not & now"},
        {deflate, "403: Not & now"},
        {HttpAnswer::Xml("<errors><error>Gone</error></errors>", 410), "410: Gone"},
        {HttpAnswer::Xml(R"(<Response status="no code"/>)", 404), "404: HTTP error code 404"},
        {HttpAnswer::Xml("<Response code=", 404), "404: HTTP error code 404"},
        {cut, "403: HTTP error code 403"},
        {slow, "403: HTTP error code 403"},
        {html, "403: HTTP error code 403"},
        {{.status = 300}, "300: HTTP error code 300"},
        {{.status = 299}, ""},
    };
    for (const auto& [answer, outcome] : cases) {
        server.On("/", answer);
        EXPECT_EQ(Outcome({.timeout = answer.haltAfter ? 1s : 20s}, To("/")), outcome) << answer.body.data();
    }
    server.On("/", gzip);
    const auto asItComes = Await(TavuHttpClient{.automaticDecompression = false}.SendAsync(To("/")));
    EXPECT_THROW(Await(asItComes->ThrowIfUnsuccessfulAsync()), TavuErrorException);
}

TEST_F(TavuHttpClientTest, HandsOutBodiesPieceByPiece) {
    const QByteArray text = QByteArray("0123456789").repeated(100'000);
    for (const auto encoding : {HttpAnswer::Plain, HttpAnswer::Gzip, HttpAnswer::Deflate}) {
        server.On("/",
                  {.headers = {{"X-Tavu-Content-Original-Length", "1000000"}}, .body = text, .encoding = encoding});
        const auto response = Await(client.SendAsync(To("/")));
        EXPECT_EQ(response->ContentLength(), text.size());
        QByteArray read;
        for (QByteArray piece; !(piece = Await(response->ReadAsync(1000))).isEmpty(); read += piece)
            EXPECT_LE(piece.size(), 1000);
        EXPECT_EQ(read, text);
    }

    const auto packed = Await(TavuHttpClient{.automaticDecompression = false}.SendAsync(To("/")));
    EXPECT_EQ(packed->ContentEncoding(), "deflate");
    EXPECT_LT(Await(packed->ReadContentAsync(1 << 20)).size(), 10'000);
    EXPECT_EQ(server.Log().back().Header("Accept-Encoding"), "identity");
}

TEST_F(TavuHttpClientTest, TakesNoMoreThanItCanHold) {
    server.On("/endless", {.body = "again ", .isEndless = true});
    server.On("/bomb", {.body = QByteArray(50 << 20, ' '), .encoding = HttpAnswer::Gzip});
    server.On("/cut", {.body = QByteArray(1000, 'x'), .cutAfter = 100});
    server.On("/cut-gzip", {.body = QByteArray(1000, 'x'), .cutAfter = 10, .encoding = HttpAnswer::Gzip});
    EXPECT_EQ(Outcome(client, To("/endless")), "The answer is too long");
    EXPECT_EQ(Outcome(client, To("/bomb")), "The answer is too long");
    EXPECT_EQ(Outcome(client, To("/cut")), "Connection closed");
    EXPECT_EQ(Outcome(client, To("/cut-gzip")), "Connection closed");
}

TEST_F(TavuHttpClientTest, LetsGoOfWhatNobodyReads) {
    server.On("/endless", {.body = QByteArray(1 << 20, 'x'), .isEndless = true});
    server.On("/", {.body = "ok"});
    for (int i = 0; i < 5; ++i) {
        auto response = Await(client.SendAsync(
            {.method = HttpVerb::Post, .url = server.Url("/endless"), .postData = ToDevice("events")}));
        Async::Home::Settle();
        response.reset();
        ASSERT_EQ(Outcome({.timeout = 5s}, To("/")), "ok");
    }
}

TEST_F(TavuHttpClientTest, TakesNoHalfBodyForAWholeOne) {
    const auto response =
        Async::Make<TavuHttpResponse>(std::make_shared<CutReply>(), TavuHttpResponse::Body::AsItComes, 1s);
    EXPECT_EQ(Await(response->ReadAsync(100)), "xxxx");
    EXPECT_THROW(Await(response->ReadAsync(100)), TavuException);
}

TEST_F(TavuHttpClientTest, FollowsRedirectsWithoutTellingStrangers) {
    HttpServer stranger({.address = "127.0.0.3"});
    stranger.On("/**", {.body = "there"});
    server.On("/here", {.body = "here"});
    server.On("/near", HttpAnswer::Redirect("here?a=%2F"));
    server.On("/far", HttpAnswer::Redirect(stranger.Url("/x").toEncoded(), 307));
    server.On("/round", HttpAnswer::Redirect("/round"));
    server.On("/nowhere", {.status = 302});

    TavuHttpRequest request = To("/near");
    request.headers.Add("Authorization", "Basic secret");
    request.headers.Add("Accept", "text/xml");
    request.cookies = {QNetworkCookie("session", "secret")};
    EXPECT_EQ(Outcome(client, request), "here");
    EXPECT_EQ(server.Log().back().target, "/here?a=%2F");
    EXPECT_EQ(server.Log().back().Header("Authorization"), "Basic secret");
    EXPECT_EQ(server.Log().back().Header("Cookie"), "session=secret");

    request.url = server.Url("/far");
    EXPECT_EQ(Outcome(client, request), "there");
    EXPECT_EQ(stranger.Log().back().Header("Accept"), "text/xml");
    EXPECT_FALSE(stranger.Log().back().head.contains("secret"));
    EXPECT_FALSE(stranger.Log().back().head.contains("X-Tavu-"));

    HttpServer nearby({.address = "127.0.0.1"});
    nearby.On("/", HttpAnswer::Redirect(stranger.Url("/x").toEncoded()));
    request.url = nearby.Url("/");
    request.url.setHost("0.0.0.0");
    EXPECT_EQ(Outcome(client, request), "there") << "a server on this machine may name another address of it";

    // A host that answers "200 OK" to everything has not done what the server was asked to do.
    stranger.ClearLog();
    for (const int status : {302, 307}) {
        server.On("/far", HttpAnswer::Redirect(stranger.Url("/x").toEncoded(), status));
        const QByteArray refusal = QByteArray::number(status) + ": HTTP error code " + QByteArray::number(status);
        const TavuHttpRequest signIn{
            .method = HttpVerb::Post, .url = server.Url("/far"), .postData = ToDevice("password=secret")};
        EXPECT_EQ(Outcome(client, signIn), refusal);
        EXPECT_EQ(Outcome(client, {.method = HttpVerb::Delete, .url = server.Url("/far")}), refusal);
    }
    server.On("/far", HttpAnswer::Redirect(stranger.Url("/:/unscrobble?key=7").toEncoded()));
    EXPECT_EQ(Outcome(client, To("/far")), "302: HTTP error code 302") << "nobody gives orders to another";
    EXPECT_TRUE(stranger.Log().empty());

    EXPECT_EQ(Outcome(client, To("/round")), "302: HTTP error code 302");
    EXPECT_EQ(Outcome(client, To("/nowhere")), "302: HTTP error code 302");
}

TEST_F(TavuHttpClientTest, TellsServersNothingOfTheUserBefore) {
    server.On("/in", {.headers = {{"Set-Cookie", "session=jane; path=/"}}});
    server.On("/late", {.headers = {{"Set-Cookie", "session=late; path=/"}}, .late = HttpAnswer::untilReleased});
    const auto cookies = [&] {
        Outcome(client, To("/who"));
        return server.Log("/who").back().Header("Cookie");
    };
    Outcome(client, To("/in"));
    EXPECT_EQ(cookies(), "session=jane");

    const auto late = client.SendAsync(To("/late"));
    UserSession::End();
    EXPECT_EQ(cookies(), "");
    server.Release();
    Await(late);
    EXPECT_EQ(cookies(), "") << "an answer that was for her";
}

/// A laptop that changes from cable to Wi-Fi: whatever is sent over the old connections gets no answer.
TEST_F(TavuHttpClientTest, LeavesTheConnectionsOfAnAddressThatWasLost) {
    FakeNetwork network;
    QTcpServer host;
    ASSERT_TRUE(host.listen(QHostAddress("127.0.0.1")));
    const QUrl address(QStringLiteral("http://127.0.0.1:%1/").arg(host.serverPort()));
    QByteArray asked;
    QObject::connect(&host, &QTcpServer::newConnection, [&] {
        QTcpSocket* socket = host.nextPendingConnection();
        const auto answer = [&asked, socket] {
            asked = socket->readAll();
            socket->write("HTTP/1.1 200 OK\r\nSet-Cookie: a=1\r\nContent-Length: 2\r\n\r\nok");
        };
        // What follows on the same connection is lost.
        QObject::connect(socket, &QTcpSocket::readyRead, socket, answer, Qt::SingleShotConnection);
    });
    server.On("/long", {.body = "all of it", .haltAfter = 3});
    const auto transfer = Await(client.SendAsync(To("/long")));

    EXPECT_EQ(Outcome(client, {.url = address}), "ok");
    ++network.lostAddresses;
    EXPECT_EQ(Outcome({.timeout = 5s}, {.url = address}), "ok");
    EXPECT_TRUE(asked.contains("Cookie: a=1")) << "the user is still the same";
    server.Release();
    EXPECT_EQ(Await(transfer->ReadContentAsync(100, {})), "all of it") << "it went over another address";
}

TEST_F(TavuHttpClientTest, SendsBodiesOnce) {
    server.On("/", {.body = "ok"});
    server.On("/hangs-up", {.hangsUp = true});
    server.On("/moved", HttpAnswer::Redirect("/", 308));
    const auto post = [&](const QByteArray& target) {
        TavuHttpRequest request{.method = HttpVerb::Post, .url = server.Url(target), .postData = ToDevice("skip this")};
        request.postData->seek(5);
        return request;
    };
    EXPECT_EQ(Outcome(client, post("/moved")), "ok");
    EXPECT_EQ(server.Log().back().body, "this");
    EXPECT_TRUE(Outcome({.followRedirects = false}, post("/moved")).startsWith("308"));
    EXPECT_EQ(Outcome(client, post("/moved")), "ok");
    EXPECT_FALSE(server.Log().back().HasHeader("Content-Type"));

    EXPECT_EQ(Outcome({.compressionEncoding = ContentCoding::GZip}, post("/")), "ok");
    EXPECT_EQ(server.Log().back().Header("Content-Encoding"), "gzip");
    EXPECT_EQ(Inflate(server.Log().back().body, ContentCoding::GZip, 100), "this");

    for (const auto verb : {HttpVerb::Post, HttpVerb::Put, HttpVerb::Delete}) {
        server.ClearLog();
        EXPECT_EQ(Outcome(client, {.method = verb, .url = server.Url("/")}), "ok");  // leaves an open connection behind
        EXPECT_EQ(Outcome(client, {.method = verb, .url = server.Url("/hangs-up")}), "Connection closed");
        EXPECT_EQ(Outcome(client, To("/")), "ok");  // all earlier requests have arrived by then
        EXPECT_EQ(server.Log("/hangs-up").size(), 1) << ToText(verb);
        EXPECT_EQ(server.Log("/hangs-up").front().Header("Content-Length"), "0");
    }
    server.ClearLog();
    EXPECT_EQ(Outcome(client, post("/hangs-up")), "Connection closed");
    EXPECT_EQ(Outcome(client, To("/")), "ok");
    EXPECT_EQ(server.Log("/hangs-up").size(), 1);
}

TEST_F(TavuHttpClientTest, WaitsAsLongAsALargeBodyMoves) {
    Async::ManualClock clock;
    QTcpServer slow;
    ASSERT_TRUE(slow.listen(QHostAddress("127.0.0.1")));
    QUrl address("http://127.0.0.1");
    address.setPort(slow.serverPort());
    constexpr qint64 size = 64 << 20;  // more than the socket buffers hold
    qint64 gone = 0;
    const TavuHttpClient patient{.timeout = 10s, .bodySent = [&](qint64 sent, qint64 whole) {
                                     EXPECT_EQ(whole, size);
                                     gone = sent;
                                 }};
    const auto response =
        patient.SendAsync({.method = HttpVerb::Post, .url = address, .postData = ToDevice(QByteArray(size, 'x'))});
    ASSERT_TRUE(Eventually([&] { return slow.hasPendingConnections(); }));
    QTcpSocket* socket = slow.nextPendingConnection();
    socket->setReadBufferSize(64 << 10);
    for (int i = 0; i < 3; ++i) {
        clock.Advance(8s);
        const qint64 before = gone;
        ASSERT_TRUE(Eventually([&] {
            socket->readAll();
            return gone > before;
        }));
        ASSERT_FALSE(response.IsDone());
    }
    // The socket buffers may still accept a little, which restarts the time limit each time.
    EXPECT_TRUE(Eventually([&] {
        clock.Advance(11s);
        return response.IsDone();
    }));
    EXPECT_THROW(Await(response), TavuException);
}

TEST_F(TavuHttpClientTest, SendsALargeBodyLikeASmallOne) {
    HttpServer secure({.address = "127.0.0.4", .isSecure = true});
    secure.On("/", {.body = "ok"});
    QSslConfiguration trust = QSslConfiguration::defaultConfiguration();
    trust.addCaCertificates(HttpServer::Authority());
    QSslConfiguration::setDefaultConfiguration(trust);
    server.On("/", {.body = "ok"});
    server.On("/open-end", {.body = "ok", .hasLength = false});
    server.On("/pieces", {.headers = {{"Transfer-Encoding", "chunked"}},
                          .body = "5\r\nNight\r\n6;x=y\r\n Train\r\n0\r\n\r\n",
                          .hasLength = false});
    server.On("/cut", {.body = "Night Train", .cutAfter = 5});
    server.On("/hangs-up", {.hangsUp = true});
    server.On("/full", {.status = 507});
    server.On("/moved", HttpAnswer::Redirect("/", 307));
    const std::pair<QUrl, QByteArray> cases[] = {{server.Url("/"), "ok"},
                                                 {secure.Url("/"), "ok"},
                                                 {server.Url("/open-end"), "ok"},
                                                 {server.Url("/pieces"), "Night Train"},
                                                 {server.Url("/cut"), "Connection closed"},
                                                 {server.Url("/hangs-up"), "Connection closed"},
                                                 {server.Url("/full"), "507: HTTP error code 507"},
                                                 {server.Url("/moved"), "ok"},
                                                 {QUrl("http://127.0.0.2:1/"), "Connection refused"}};
    const QByteArray video = QByteArray(3 << 20, 'v') + "end";
    for (const auto& [address, outcome] : cases) {
        server.ClearLog();
        EXPECT_EQ(Outcome(client, {.method = HttpVerb::Post, .url = address, .postData = ToDevice(video)}), outcome)
            << address.path().toStdString();
        for (const auto& request : server.Log()) EXPECT_EQ(request.body, video);
    }
    ASSERT_EQ(secure.Log().size(), 1);
    EXPECT_EQ(secure.Log().back().body, video);

    // After an error status the rest of the body is not sent.
    QTcpServer strict;
    ASSERT_TRUE(strict.listen(QHostAddress("127.0.0.1")));
    const QUrl address("http://127.0.0.1:" + QString::number(strict.serverPort()));
    QObject::connect(&strict, &QTcpServer::newConnection,
                     [&] { strict.nextPendingConnection()->write("HTTP/1.1 403 Forbidden\r\n\r\n"); });
    const auto refused =
        client.SendAsync({.method = HttpVerb::Post, .url = address, .postData = ToDevice(QByteArray(64 << 20, 'v'))});
    EXPECT_EQ(Await(refused)->StatusReason(), "Forbidden");
}

/// DNS does not know these names.
TEST_F(TavuHttpClientTest, GoesToTheAddressInASecureNameWhenTheCertificateIsForIt) {
    SetSecureDirectHostSuffix(".direct.example");
    HttpServer secure({.address = "127.0.0.4", .isSecure = true});
    QSslConfiguration trust = QSslConfiguration::defaultConfiguration();
    trust.addCaCertificates(HttpServer::Authority());
    QSslConfiguration::setDefaultConfiguration(trust);
    secure.On("/**", {.headers = {{"Set-Cookie", "session=7"}}, .body = "ok"});
    const auto named = [&](const char* host, const char* target) {
        QUrl url = secure.Url(target);
        url.setHost(host);
        return url;
    };
    const QByteArray large(3 << 20, 'v');
    for (const bool isLarge : {false, true}) {
        const auto outcome = [&](const char* host) {
            TavuHttpRequest request{.url = named(host, "/a%252F?b=%20c")};
            if (isLarge) request.method = HttpVerb::Post, request.postData = ToDevice(large);
            return Outcome(client, request);
        };
        EXPECT_EQ(outcome("127-0-0-4.attic.direct.example"), "ok");
        ASSERT_EQ(secure.Log().size(), 1);
        const HttpRequest request = secure.Log().back();
        EXPECT_EQ(request.target, "/a%252F?b=%20c");
        EXPECT_EQ(std::ranges::count(request.headers, "Host", [](const auto& header) { return header.first; }), 1);
        EXPECT_EQ(request.Header("Host"), "127-0-0-4.attic.direct.example:" + QByteArray::number(secure.Url().port()));
        EXPECT_EQ(request.Header("Cookie"), isLarge ? "session=7" : "") << "from the same name";

        secure.ClearLog();
        EXPECT_TRUE(outcome("127-0-0-4.cabin.direct.example").startsWith("SSL handshake failed"))
            << "another server is there";
        EXPECT_TRUE(secure.Log().empty());
    }
    EXPECT_EQ(Outcome(client, {.url = secure.Url("/")}), "ok");
    EXPECT_FALSE(secure.Log().back().HasHeader("Cookie")) << "that of another name";
}

TEST_F(TavuHttpClientTest, SendsAllOfALargeBodyToAServerThatSaysYesAtOnce) {
    constexpr qint64 size = 24 << 20;  // more than the socket buffers hold
    QTcpServer hasty;
    ASSERT_TRUE(hasty.listen(QHostAddress("127.0.0.1")));
    qint64 received = 0, patience = 2 * size;
    QObject::connect(&hasty, &QTcpServer::newConnection, [&] {
        QTcpSocket* socket = hasty.nextPendingConnection();
        socket->write("HTTP/1.1 201 Created\r\nContent-Length: 0\r\n\r\n");
        QObject::connect(socket, &QTcpSocket::readyRead, [&, socket] {
            received += socket->readAll().size();
            if (received > patience) socket->abort();
        });
    });
    const auto send = [&] {
        const QUrl address("http://127.0.0.1:" + QString::number(hasty.serverPort()));
        return client.SendAsync(
            {.method = HttpVerb::Post, .url = address, .postData = ToDevice(QByteArray(size, 'v'))});
    };
    EXPECT_EQ(Await(send())->StatusCode(), 201);
    EXPECT_TRUE(Eventually([&] { return received > size; }));
    received = 0;
    patience = size / 4;
    EXPECT_THROW(Await(send()), TavuException);
}

TEST_F(TavuHttpClientTest, SendsLargeBodiesThroughAProxyLikeOthers) {
    QTcpServer proxy;
    ASSERT_TRUE(proxy.listen(QHostAddress("127.0.0.1")));
    qputenv("http_proxy", "http://127.0.0.1:" + QByteArray::number(proxy.serverPort()));
    std::stop_source user;
    const TavuHttpRequest request{.method = HttpVerb::Post,
                                  .url = QUrl("http://203.0.113.5:32400/"),
                                  .postData = ToDevice(QByteArray(3 << 20, 'v'))};
    const auto upload = client.SendAsync(request, user.get_token());
    ASSERT_TRUE(Eventually([&] { return proxy.hasPendingConnections(); }));
    QTcpSocket* socket = proxy.nextPendingConnection();
    ASSERT_TRUE(Eventually([&] { return socket->canReadLine(); }));
    // Many proxies open a tunnel, which "CONNECT" asks for, to port 443 only.
    EXPECT_EQ(socket->readLine(), "POST http://203.0.113.5:32400/ HTTP/1.1\r\n");
    user.request_stop();
    EXPECT_THROW(Await(upload), TavuException);
}

TEST_F(TavuHttpClientTest, SendsWhatFollowsARequestThatWasGivenUp) {
    server.On("/", {.body = "ok"});
    int lost = 0;
    for (int i = 0; i < 200; ++i) {
        std::stop_source user;
        const auto request = client.SendAsync(To("/"), user.get_token());
        for (int events = i % 20; events > 0; --events)
            QCoreApplication::processEvents();  // at another moment each time
        user.request_stop();
        EXPECT_TRUE(Eventually([&] { return request.IsDone(); }));
        const TavuHttpRequest next{.method = HttpVerb::Post, .url = server.Url("/"), .postData = ToDevice("next")};
        lost += Outcome(client, next) != "ok";
    }
    EXPECT_EQ(lost, 0);
}

TEST_F(TavuHttpClientTest, NeverSendsHalfABody) {
    struct BrokenDisk : QIODevice {
        BrokenDisk() { open(ReadOnly); }
        qint64 size() const override { return 10; }
        qint64 readData(char* data, qint64) override {
            if (pos() == 5) return -1;
            std::fill_n(data, 5, 'x');
            return 5;
        }
        qint64 writeData(const char*, qint64) override { return -1; }
    };
    server.On("/", {.body = "ok"});
    for (const auto& coding : {std::optional<ContentCoding>(), std::optional(ContentCoding::GZip)}) {
        const TavuHttpRequest request{
            .method = HttpVerb::Post, .url = server.Url("/"), .postData = std::make_shared<BrokenDisk>()};
        EXPECT_NE(Outcome({.timeout = 1s, .compressionEncoding = coding}, request), "ok");
    }
    EXPECT_TRUE(server.Log().empty());
}
