#pragma once

#include <Async/Thread.h>

#include <QHostAddress>
#include <QUrl>

#include <chrono>
#include <set>

/// Headers in their order and letter case.
using HttpHeaders = std::vector<std::pair<QByteArray, QByteArray>>;

/// A request as it came over the wire.
struct HttpRequest {
    QByteArray head;  // from the request line to the empty line, byte for byte
    QByteArray body;

    QByteArray method, target;  // "GET", "/library/sections?sort=titleSort%3Aasc"
    HttpHeaders headers;
    QList<QByteArray> wildcards;  // what the stars of the route stood for

    QByteArray Line() const { return head.left(head.indexOf("\r\n")); }
    QByteArray Path() const { return target.split('?').first(); }
    bool HasHeader(QByteArrayView name) const;
    QByteArray Header(QByteArrayView name) const;  // in any letter case; empty when there is none
};

/// A body that is made while it is sent.
class HttpContent {
public:
    virtual ~HttpContent() = default;

    /// The size of the body, if it is known before the body is made.
    virtual Async::Task<std::optional<qint64>> SizeAsync(std::stop_token) = 0;
    /// Up to `limit` bytes from `position` on, as soon as there are any; none at the end.
    virtual Async::Task<QByteArray> ReadAsync(qint64 position, qint64 limit, std::stop_token token) = 0;
};

/// The answer to a request, and what goes wrong while it is sent. Range requests work for a body of known length.
struct HttpAnswer {
    int status = 200;
    HttpHeaders headers = {};  // Content-Length is added
    QByteArray body = {};
    QString file = {};                          // the body is the content of this file
    std::shared_ptr<HttpContent> content = {};  // or the body is made while it is sent

    static constexpr auto untilReleased = std::chrono::milliseconds::max();
    std::chrono::milliseconds late{};      // delay before the status line
    std::optional<qint64> haltAfter = {};  // pauses after so many bytes of the body, until `HttpServer::Release`
    std::optional<qint64> cutAfter = {};   // the connection ends after so many bytes, though more was announced
    bool hangsUp = false;                  // the connection ends without any answer
    bool isEndless = false;                // the body comes again and again
    bool hasLength = true;                 // else the end of the connection is the end of the body
    bool hasLowerCaseHeaders = false;      // as HTTP/2 and some servers have them
    bool staysConnected = false;           // also when the client asks to end the connection after the answer
    enum { Plain, Gzip, Deflate } encoding = Plain;

    static HttpAnswer Xml(QByteArray body, int status = 200);
    static HttpAnswer Html(QByteArray body, int status = 200);
    static HttpAnswer Redirect(const QByteArray& location, int status = 302);
};

/// A small HTTP/1.1 server for tests. It runs on a thread of its own, so that the test may wait for it, and each server
/// has a loopback address of its own, since rules about hosts do not look at ports:
///
///     HttpServer server;
///     server.On("/library/sections/*/all", HttpAnswer::Xml("<MediaContainer size=\"0\"/>"));
///     server.Disturb("/library/**", [](HttpAnswer& answer) { answer.late = 200ms; });
///     …
///     EXPECT_EQ(server.Log().back().Line(), "GET /library/sections/1/all?type=1 HTTP/1.1");
class HttpServer {
public:
    using Handler = std::function<HttpAnswer(const HttpRequest&)>;

    struct Place {
        QString address = "127.0.0.2";  // up to 127.0.0.9 when secure
        quint16 port = 0;               // 0: any free one
        bool isSecure = false;  // with a certificate from `Authority()`, also for *.attic and *.bad.direct.example
    };

    HttpServer() : HttpServer(Place()) {}
    explicit HttpServer(const Place& place);
    HttpServer(const HttpServer&) = delete;
    ~HttpServer();  // cuts off answers that are being sent

    QUrl Url(const QByteArray& target = {}) const;
    static QString Authority();  // the file with the certificate that a client of secure servers has to trust

    /// Routes name a path, after a method where it matters: "DELETE /playlists/*". A star stands for one name in the
    /// path, two for any rest. The route that was added last wins; what none of them knows gets a 404. Handlers run one
    /// after the other on the server's thread.
    void On(const QString& route, Handler handler);
    void On(const QString& route, HttpAnswer answer);
    /// The answer of the matching route, for handlers that serve the same content under another address.
    HttpAnswer Ask(const HttpRequest& request) const;
    /// Changes what the routes answer, from now on.
    void Disturb(const QString& route, std::function<void(HttpAnswer&)> change);
    void EndDisturbances();
    /// Ends the connection when so many bytes of a request's body have arrived, until `EndDisturbances`.
    void CutBodies(const QString& route, qint64 after);
    /// `receive` gets requests whose connection ended before the body was complete, with the part of the body that had
    /// arrived. Such requests reach neither a route nor the log.
    void OnCutBody(const QString& route, std::function<void(const HttpRequest&)> receive);
    /// Lets waiting answers continue. From now on none waits.
    void Release();

    /// Every request since the start or since `ClearLog`, in the order of their arrival.
    std::vector<HttpRequest> Log(const QString& route = "/**") const;
    void ClearLog();
    /// All access tokens in the logged requests, whether in headers, addresses or bodies.
    std::set<QByteArray> Tokens() const;

private:
    struct State;
    class Listener;

    std::shared_ptr<State> state_;
    std::unique_ptr<Listener> listener_;
    QUrl url_;
    Async::ServiceThread thread_{"HTTP server"};
};
