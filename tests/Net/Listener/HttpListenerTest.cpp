#include <Net/Listener/HttpListener.h>
#include <Net/Listener/RangedAnswer.h>

#include <Async/Clock.h>
#include <Net/Account/MyTavuHosts.h>
#include <Support/Await.h>

#include <QRegularExpression>
#include <QScopeGuard>
#include <QTcpServer>
#include <QTemporaryDir>

#include <algorithm>
#include <list>

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// Answers paths that begin with `segment` by calling `answer`.
struct TestHandler : IHttpRequestHandler {
    using Answer = std::function<Async::Task<TavuHttpAnswer>(TavuHttpRequest, std::stop_token)>;

    TestHandler(const char* segment, bool hasCors, Answer answer)
        : segment(segment), hasCors(hasCors), answer(std::move(answer)) {}

    const char* Name() const override { return "TestHandler"; }
    bool SupportsCorsRequests() const override { return hasCors; }
    bool CanHandleRequest(const PathParser& path) const override { return path.Segments().value(0) == segment; }
    Async::Task<TavuHttpAnswer> HandleRequestAsync(TavuHttpRequest request, std::stop_token token) override {
        return answer(std::move(request), std::move(token));
    }

    QString segment;
    bool hasCors;
    Answer answer;
};

/// A client that sends raw text, so that tests can send invalid requests, too.
struct Client {
    explicit Client(const HttpListener& listener, const char* address = "127.0.0.1") {
        socket.bind(QHostAddress(address));
        socket.connectToHost("127.0.0.1", listener.Port());
    }

    Client& Send(const QByteArray& text) {
        socket.write(text);
        return *this;
    }

    /// The next answer with its body, whose length is taken from the head.
    QByteArray Receive() {
        qsizetype size = -1;
        const auto isThere = [&] {
            received += socket.readAll();
            const qsizetype body = received.indexOf("\r\n\r\n") + 4;
            if (body < 4) return IsClosed();
            static const QRegularExpression length("Content-Length: (\\d+)");
            const auto match = length.match(QString::fromLatin1(received.left(body)));
            size = body + (match.hasMatch() && !isHead ? match.captured(1).toLongLong() : 0);
            return received.size() >= size || IsClosed();
        };
        EXPECT_TRUE(Eventually(isThere));
        if (size == -1) size = received.size();
        const QByteArray answer = received.left(size);
        received.remove(0, size);
        return answer;
    }
    QByteArray Ask(const QByteArray& text) { return Send(text).Receive(); }

    bool IsClosed() const { return socket.state() == QTcpSocket::UnconnectedState; }

    QTcpSocket socket;
    QByteArray received;
    bool isHead = false;  ///< expects answers without bodies, as for HEAD requests
};

QByteArray StatusLine(const QByteArray& answer) { return answer.left(answer.indexOf('\r')); }

Async::Task<TavuHttpAnswer> Text(QByteArray text) {
    co_return TavuHttpAnswer(200, ToDevice(text), text.size(), "text/plain");
}

class HttpListenerTest : public testing::Test {
protected:
    static HttpRequestHandlers Handlers() {
        const auto echo = [](TavuHttpRequest request, std::stop_token) -> Async::Task<TavuHttpAnswer> {
            const QByteArray body = request.postData ? request.postData->readAll() : QByteArray();
            co_return co_await Text(ToText(request.method) + (' ' + request.url.toEncoded()) + ' ' + body);
        };
        const auto fail = [](TavuHttpRequest request, std::stop_token) -> Async::Task<TavuHttpAnswer> {
            if (request.url.path() == "/fail/known") throw TavuException("No film");
            if (request.url.path() == "/fail/canceled") throw Async::OperationCanceled();
            throw std::invalid_argument("offset");
        };
        return {std::make_shared<TestHandler>("echo", true, echo), std::make_shared<TestHandler>("fail", false, fail)};
    }

    HttpListener listener{Handlers(), 0};
};

}  // namespace

TEST_F(HttpListenerTest, AnswersOneRequestAfterTheOther) {
    Client client(listener);
    client.Send("GET /echo/1 HTTP/1.1\r\n\r\nPOST /echo/2 HTTP/1.1\r\nContent-Length: 5\r\n\r\nhel");
    const QByteArray first = client.Receive();
    EXPECT_EQ(StatusLine(first), "HTTP/1.1 200 OK");
    EXPECT_TRUE(first.contains("\r\nServer: ") && first.contains("\r\nDate: ") && first.contains(" GMT\r\n"));
    EXPECT_FALSE(first.contains("Connection:"));
    EXPECT_TRUE(first.endsWith("\r\n\r\nGET /echo/1 "));
    EXPECT_TRUE(client.Ask("lo").endsWith("POST /echo/2 hello"));
    EXPECT_TRUE(client.Ask("PUT /echo/3 HTTP/1.1\r\nContent-Length: 5\r\n\r\nhello").endsWith("PUT /echo/3 "));
    client.isHead = true;
    EXPECT_TRUE(client.Ask("HEAD /echo/4 HTTP/1.1\r\n\r\n").endsWith("\r\n\r\n"));
    client.isHead = false;
    EXPECT_EQ(StatusLine(client.Ask("GET /other HTTP/1.1\r\n\r\n")), "HTTP/1.1 404 Not Found");
    EXPECT_FALSE(client.IsClosed());
}

TEST_F(HttpListenerTest, KeepsTheConnectionAsItsClientAsks) {
    const struct {
        const char *version, *connection, *answer;
        bool staysOpen;
    } cases[] = {
        {"1.1", "", "", true},
        {"1.1", "Connection: close\r\n", "Connection: Close", false},
        {"1.0", "", "Connection: Close", false},
        {"1.0", "Connection: keep-alive\r\n", "Connection: Keep-Alive", true},
    };
    for (const auto& [version, connection, answer, staysOpen] : cases) {
        Client client(listener);
        const QByteArray head = client.Ask(QByteArray("GET /echo HTTP/") + version + "\r\n" + connection + "\r\n");
        EXPECT_EQ(head.contains("Connection: "), *answer != 0) << version << connection;
        EXPECT_TRUE(head.contains(answer)) << version << connection;
        if (staysOpen) EXPECT_EQ(StatusLine(client.Ask("GET /echo HTTP/1.1\r\n\r\n")), "HTTP/1.1 200 OK");
        else EXPECT_TRUE(Eventually([&] { return client.IsClosed(); })) << version << connection;
    }
}

TEST_F(HttpListenerTest, SharesOnlyWithPagesOfTheAccountService) {
    MyTavuHosts::Initialize(
        {.accountServices = {"https://account.example"}, .accountWebSite = "https://www.account.example"});
    const auto end = qScopeGuard([] { MyTavuHosts::Initialize({}); });
    Client client(listener);
    const auto ask = [&](const QByteArray& request, const QByteArray& headers) {
        return client.Ask(request + " HTTP/1.1\r\n" + headers + "\r\n");
    };
    for (const std::string site : {"https://account.example", "https://www.account.example"}) {
        const QByteArray line = QByteArray::fromStdString(site + "\r\n");
        const QByteArray origin = "Origin: " + line, allowed = "Access-Control-Allow-Origin: " + line;
        EXPECT_TRUE(ask("GET /echo", origin).contains(allowed)) << site;
        const QByteArray grant = ask("OPTIONS /echo", origin + "Access-Control-Request-Headers: x%0D%0AEvil: 1\r\n");
        EXPECT_TRUE(grant.contains(allowed) && grant.contains("Access-Control-Allow-Methods: GET, POST")) << site;
        EXPECT_FALSE(grant.contains("\r\nEvil"));
        EXPECT_FALSE(ask("GET /fail/known", origin).contains("Access-Control")) << "this handler shares nothing";
    }
    for (const char* origin :
         {"", "Origin: http://page.example\r\n", "Origin: null\r\n", "Origin: http://account.example\r\n",
          "Origin: https://account.example.page.example\r\n"})
        for (const char* request : {"GET /echo", "OPTIONS /echo"}) {
            const QByteArray answer = ask(request, origin);
            EXPECT_EQ(StatusLine(answer), "HTTP/1.1 200 OK") << request << origin;
            EXPECT_FALSE(answer.contains("Access-Control")) << request << origin;
        }
    EXPECT_EQ(StatusLine(ask("GET /echo", "Host: page.example:32468\r\n")), "HTTP/1.1 403 Forbidden")
        << "a page whose name leads here";
}

TEST_F(HttpListenerTest, SurvivesWhatGoesWrong) {
    Client client(listener);
    EXPECT_EQ(StatusLine(client.Ask("GET /fail/known HTTP/1.1\r\n\r\n")), "HTTP/1.1 500 Internal Server Error");
    EXPECT_EQ(client.Ask("GET /fail/unknown HTTP/1.1\r\n\r\n"), "") << "hangs up";
    EXPECT_EQ(Client(listener).Ask("GET /fail/canceled HTTP/1.1\r\n\r\n"), "");

    const struct {
        const char* name;
        QByteArray request;
        const char* status;
    } refused[] = {
        {"no method", "patch / HTTP/1.1\r\n\r\n", "400 Bad Request"},
        {"a line without end", "GET / HTTP/1.1\r\nA: " + QByteArray(200'000, 'a'), "400 Bad Request"},
        {"lines without end", "GET / HTTP/1.1\r\n" + QByteArray("A: 1\r\n").repeated(1'000), "400 Bad Request"},
        {"chunks", "POST /echo HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n5\r\nhello", "411 Length Required"},
        {"a long body", "POST /echo HTTP/1.1\r\nContent-Length: 99999999\r\n\r\n" + QByteArray(500'000, 'a'),
         "413 Request Entity Too Large"},
    };
    for (const auto& [name, request, status] : refused) {
        Client stranger(listener);
        const QByteArray answer = stranger.Ask(request);
        EXPECT_EQ(StatusLine(answer), QByteArray("HTTP/1.1 ") + status) << name;
        EXPECT_TRUE(answer.contains("Connection: Close")) << name;
        EXPECT_TRUE(Eventually([&] { return stranger.IsClosed(); })) << name;
    }
    EXPECT_EQ(StatusLine(Client(listener).Ask("GET /echo HTTP/1.1\r\n\r\n")), "HTTP/1.1 200 OK");
}

TEST_F(HttpListenerTest, MakesRoomForTheNextClient) {
    Client neighbour(listener, "127.0.0.9");
    std::list<Client> idle;
    for (int i = 0; i < HttpListener::maximumConnections + 20; ++i) idle.emplace_back(listener);
    const auto countClosed = [&] { return std::ranges::count_if(idle, &Client::IsClosed); };
    EXPECT_TRUE(Eventually([&] { return countClosed() >= 20; })) << countClosed();
    Client next(listener);
    for (Client* client : {&next, &neighbour})
        EXPECT_EQ(StatusLine(client->Ask("GET /echo HTTP/1.1\r\n\r\n")), "HTTP/1.1 200 OK");
}

TEST(HttpListener, WaitsForNobodyForever) {
    Async::ManualClock clock;
    const HttpListener listener({}, 0);
    const struct {
        const char* sent;
        bool isWhole;
        std::chrono::milliseconds patience;
    } cases[] = {
        {"", false, 15s},
        {"GET / HT", false, 15s},
        {"POST / HTTP/1.1\r\nContent-Length: 5\r\n\r\nhel", false, 15s},
        {"GET / HTTP/1.1\r\n\r\n", true, 60s},
    };
    for (const auto& [sent, isWhole, patience] : cases) {
        const auto begin = clock.Uptime();
        Client client(listener);
        client.Send(sent);
        if (isWhole) client.Receive();
        EXPECT_TRUE(Eventually([&] {
            clock.Advance(1s);
            return client.IsClosed();
        })) << sent;
        EXPECT_GE(clock.Uptime() - begin, patience) << sent;
    }
}

TEST(HttpListener, TellsHandlersThatTheirClientHasGone) {
    std::atomic<bool> hasBegun = false, hasEnded = false;
    const auto wait = [&](TavuHttpRequest, std::stop_token token) {
        hasBegun = true;
        const auto waiting = [](std::atomic<bool>* ended, std::stop_token token) -> Async::Task<TavuHttpAnswer> {
            co_await Async::Delay(1h, token).Ended();
            *ended = true;
            co_return TavuHttpAnswer(200);
        };
        return waiting(&hasEnded, token);
    };
    const HttpListener listener({std::make_shared<TestHandler>("wait", true, wait)}, 0);
    {
        Client client(listener);
        client.Send("GET /wait HTTP/1.1\r\n\r\n");
        EXPECT_TRUE(Eventually([&] { return hasBegun.load(); }));
    }
    EXPECT_TRUE(Eventually([&] { return hasEnded.load(); }));
}

TEST(HttpListener, CutsTheConnectionWhenABodyEndsEarly) {
    const auto answer = [](TavuHttpRequest request, std::stop_token) -> Async::Task<TavuHttpAnswer> {
        const bool isShort = request.url.path().endsWith("short");
        co_return TavuHttpAnswer(200, ToDevice("hello"), isShort ? std::optional<qint64>(9) : std::nullopt,
                                 "text/plain");
    };
    const HttpListener listener({std::make_shared<TestHandler>("body", true, answer)}, 0);
    Client whole(listener), cutOff(listener);
    whole.Send("GET /body HTTP/1.1\r\n\r\n");
    cutOff.Send("GET /body/short HTTP/1.1\r\n\r\n");
    EXPECT_TRUE(Eventually([&] { return whole.IsClosed() && cutOff.IsClosed(); }));
    EXPECT_TRUE(whole.socket.readAll().endsWith("hello")) << "the end of the connection is the end of the body";
    EXPECT_EQ(whole.socket.error(), QTcpSocket::RemoteHostClosedError);
}

TEST(HttpListener, SendsFilesToWhoeverStays) {
    const QTemporaryDir folder;
    QFile file(folder.filePath("film"));
    const QByteArray film = QByteArray("0123456789").repeated(1'000'000);
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(film) == film.size() && file.flush());
    const auto answer = [path = file.fileName()](TavuHttpRequest request, std::stop_token) {
        const auto send = [](QString path, TavuHttpRequest request) -> Async::Task<TavuHttpAnswer> {
            co_return AnswerWithFile(request, path);
        };
        return send(path, std::move(request));
    };
    const HttpListener listener({std::make_shared<TestHandler>("film", true, answer)}, 0);
    {
        Client impatient(listener);
        impatient.Send("GET /film HTTP/1.1\r\n\r\n");
        EXPECT_TRUE(Eventually([&] { return impatient.socket.bytesAvailable() > 0; }));
        impatient.socket.abort();
    }
    Client patient(listener);
    patient.Send("GET /film HTTP/1.1\r\n\r\nGET /film HTTP/1.1\r\nRange: bytes=9999995-\r\n\r\n");
    const QByteArray whole = patient.Receive();
    EXPECT_TRUE(whole.endsWith(film)) << whole.size();
    EXPECT_TRUE(patient.Receive().endsWith("\r\n\r\n56789"));
}

TEST(HttpListener, TakesAnotherPortWhenItsOwnIsTaken) {
    QTcpServer other;
    ASSERT_TRUE(other.listen());
    const HttpListener listener({}, other.serverPort());
    EXPECT_NE(listener.Port(), other.serverPort());
    EXPECT_EQ(StatusLine(Client(listener).Ask("GET / HTTP/1.1\r\n\r\n")), "HTTP/1.1 404 Not Found");
}
