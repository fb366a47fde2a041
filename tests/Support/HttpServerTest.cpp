#include <Support/Await.h>
#include <Support/HttpServer.h>

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QSslConfiguration>
#include <QTcpSocket>

using namespace std::chrono_literals;

struct HttpServerTest : testing::Test {
    /// The whole answer to `request` over a plain socket, until the server ends the connection.
    static QByteArray Talk(const HttpServer& server, const QByteArray& request) {
        QTcpSocket socket;
        socket.connectToHost(server.Url().host(), quint16(server.Url().port()));
        socket.write(request);
        QByteArray answer;
        while (socket.waitForReadyRead(2000)) answer += socket.readAll();
        return answer;
    }

    std::unique_ptr<QNetworkReply> Get(const QUrl& url, const QByteArray& range = {}) {
        QNetworkRequest request(url);
        if (!range.isEmpty()) request.setRawHeader("Range", range);
        return std::unique_ptr<QNetworkReply>(client.get(request));
    }

    QNetworkAccessManager client;
};

TEST_F(HttpServerTest, KeepsWhatItWasAskedByteForByte) {
    HttpServer server;
    server.On("/library/sections/*/all", HttpAnswer::Xml("<MediaContainer/>"));
    const QByteArray first =
        "GET /library/sections/1/all?type=1&a%5B%5D=%252F HTTP/1.1\r\nhost: x\r\nX-Odd:  two \r\n\r\n";
    const QByteArray second = "POST /reports HTTP/1.1\r\nContent-Length: 4\r\nConnection: close\r\n\r\n";

    EXPECT_EQ(Talk(server, first + second + "a\r\nb"),
              "HTTP/1.1 200 \r\nContent-Type: text/xml;charset=utf-8\r\nContent-Length: 17\r\n\r\n<MediaContainer/>"
              "HTTP/1.1 404 \r\nContent-Length: 0\r\nConnection: close\r\n\r\n");

    const auto log = server.Log();
    ASSERT_EQ(log.size(), 2);
    EXPECT_EQ(log[0].head, first);
    EXPECT_EQ(log[0].Header("x-odd"), "two");
    EXPECT_EQ(log[1].head, second);
    EXPECT_EQ(log[1].body, "a\r\nb");
    EXPECT_EQ(server.Log("POST /*").size(), 1);
}

TEST_F(HttpServerTest, AnswersToRanges) {
    HttpServer server;
    server.On("/clip", {.body = "0123456789"});
    const auto get = [&](const QByteArray& range) {
        const auto reply = Get(server.Url("/clip"), range);
        EXPECT_TRUE(Eventually([&] { return reply->isFinished(); }));
        return reply->rawHeader("Content-Range") + " " + reply->readAll();
    };
    EXPECT_EQ(get("bytes=2-4"), "bytes 2-4/10 234");
    EXPECT_EQ(get("bytes=7-"), "bytes 7-9/10 789");
    EXPECT_EQ(get("bytes=-2"), "bytes 8-9/10 89");
    EXPECT_EQ(get("bytes=10-"), "bytes */10 ");
}

TEST_F(HttpServerTest, CausesTheTroubleItIsAskedFor) {
    HttpServer server;
    server.On("/**", {.headers = {{"X-Kind", "any"}}, .body = "0123456789"});
    const QByteArray request = "GET / HTTP/1.1\r\nConnection: close\r\n\r\n";

    const auto disturbed = [&](HttpAnswer trouble) {
        server.On("/", std::move(trouble));
        return Talk(server, request);
    };
    EXPECT_TRUE(disturbed({.body = "0123456789", .cutAfter = 4})
                    .endsWith("Content-Length: 10\r\nConnection: close\r\n\r\n0123"));
    EXPECT_EQ(disturbed({.hangsUp = true}), "");
    EXPECT_TRUE(disturbed({.headers = {{"X-Kind", "A"}}, .hasLowerCaseHeaders = true}).contains("x-kind: A"));

    server.Disturb("/late", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    server.Disturb("/halted", [](HttpAnswer& answer) { answer.haltAfter = 3; });
    const auto late = Get(server.Url("/late")), halted = Get(server.Url("/halted"));
    EXPECT_TRUE(Eventually([&] { return halted->bytesAvailable() == 3 && server.Log("/late").size() == 1; }));
    EXPECT_FALSE(late->hasRawHeader("X-Kind"));
    server.Release();
    EXPECT_TRUE(Eventually([&] { return late->isFinished() && halted->isFinished(); }));
    EXPECT_EQ(late->readAll() + halted->readAll(), "01234567890123456789");
}

TEST_F(HttpServerTest, CompressesAndNeverEnds) {
    HttpServer server;
    server.On("/gzip", {.body = "packed", .encoding = HttpAnswer::Gzip});
    const auto packed = Get(server.Url("/gzip"));
    EXPECT_TRUE(Eventually([&] { return packed->isFinished(); }));
    EXPECT_EQ(packed->readAll(), "packed");
    EXPECT_EQ(packed->rawHeader("Content-Encoding"), "gzip");

    server.On("/endless", {.body = "again ", .isEndless = true});
    const auto endless = Get(server.Url("/endless"));
    qint64 received = 0;
    EXPECT_TRUE(Eventually([&] { return (received += endless->readAll().size()) > 2'000'000; }));
}

TEST_F(HttpServerTest, IsTrustedThroughItsAuthority) {
    HttpServer server({.address = "127.0.0.3", .isSecure = true});
    server.On("/identity", {.body = QByteArray(1'000'000, 'x')});
    const auto stranger = Get(server.Url("/identity"));
    EXPECT_TRUE(Eventually([&] { return stranger->isFinished(); }));
    EXPECT_EQ(stranger->error(), QNetworkReply::SslHandshakeFailedError);

    auto trust = QSslConfiguration::defaultConfiguration();
    trust.addCaCertificates(HttpServer::Authority());
    QSslConfiguration::setDefaultConfiguration(trust);
    client.clearConnectionCache();
    const auto friendly = Get(server.Url("/identity"));
    EXPECT_TRUE(Eventually([&] { return friendly->isFinished(); }));
    EXPECT_EQ(friendly->readAll().size(), 1'000'000);
}

TEST_F(HttpServerTest, EndsInTheMiddleOfABody) {
    auto server = std::make_unique<HttpServer>();
    server->On("/", {.body = "0123456789", .haltAfter = 4});
    QTcpSocket socket;  // an access manager may take the end of the connection for the end of the body
    socket.connectToHost(server->Url().host(), quint16(server->Url().port()));
    socket.write("GET / HTTP/1.1\r\n\r\n");
    QByteArray answer;
    const auto hasCome = [&] { return (answer += socket.readAll()).endsWith("\r\n\r\n0123"); };
    EXPECT_TRUE(Eventually(hasCome));
    server.reset();
    EXPECT_TRUE(Eventually([&] { return socket.state() == QAbstractSocket::UnconnectedState; }));
    EXPECT_TRUE(hasCome()) << "nothing more";
}
