#include "HttpServer.h"

#include "Places.h"

#include <Async/Scope.h>
#include <Async/Together.h>

#include <QBuffer>
#include <QFile>
#include <QRegularExpression>
#include <QSslConfiguration>
#include <QSslKey>
#include <QSslSocket>
#include <QTcpServer>

#include <zlib.h>

#include <deque>
#include <ranges>

namespace {

constexpr qint64 pieceSize = 256 * 1024;
constexpr qint64 unlimited = std::numeric_limits<qint64>::max();

/// A pattern that matches "METHOD /path" for this route.
QRegularExpression RoutePattern(QString route) {
    if (route.startsWith('/')) route.prepend("[A-Z]+ ");
    route.replace("**", "\n").replace("*", "([^/]+)").replace("\n", "(.*)");
    return QRegularExpression("^" + route + "$");
}

QByteArray Compressed(const QByteArray& body, int windowBits) {
    z_stream stream{};
    deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, windowBits, 8, Z_DEFAULT_STRATEGY);
    QByteArray result(qsizetype(deflateBound(&stream, body.size())), Qt::Uninitialized);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(body.data()));
    stream.avail_in = uInt(body.size());
    stream.next_out = reinterpret_cast<Bytef*>(result.data());
    stream.avail_out = uInt(result.size());
    deflate(&stream, Z_FINISH);
    result.truncate(qsizetype(stream.total_out));
    deflateEnd(&stream);
    return result;
}

const QByteArray* Find(const HttpHeaders& headers, QByteArrayView name) {
    const auto header = std::ranges::find_if(
        headers, [&](const auto& header) { return header.first.compare(name, Qt::CaseInsensitive) == 0; });
    return header == headers.end() ? nullptr : &header->second;
}

}  // namespace

bool HttpRequest::HasHeader(QByteArrayView name) const { return Find(headers, name); }

QByteArray HttpRequest::Header(QByteArrayView name) const {
    const auto value = Find(headers, name);
    return value ? *value : QByteArray();
}

HttpAnswer HttpAnswer::Xml(QByteArray body, int status) {
    return {.status = status, .headers = {{"Content-Type", "text/xml;charset=utf-8"}}, .body = std::move(body)};
}

HttpAnswer HttpAnswer::Html(QByteArray body, int status) {
    return {.status = status, .headers = {{"Content-Type", "text/html"}}, .body = std::move(body)};
}

HttpAnswer HttpAnswer::Redirect(const QByteArray& location, int status) {
    return {.status = status, .headers = {{"Location", location}}};
}

struct HttpServer::State {
    template <class Action>
    struct Route {
        QRegularExpression pattern;
        Action action;
    };

    static QString CallOf(const HttpRequest& request) {
        const QByteArray method = request.method == "HEAD" ? "GET" : request.method;
        return QString::fromLatin1(method + ' ' + request.Path());
    }

    /// The answer of the last matching route.
    HttpAnswer Ask(HttpRequest request) {
        const QString called = CallOf(request);
        Handler handler = [](const HttpRequest&) { return HttpAnswer{.status = 404}; };
        std::unique_lock lock(mutex);
        for (const auto& route : std::views::reverse(routes)) {
            const auto match = route.pattern.match(called);
            if (!match.hasMatch()) continue;
            request.wildcards.clear();
            for (const QString& part : match.capturedTexts().mid(1)) request.wildcards << part.toLatin1();
            handler = route.action;
            break;
        }
        lock.unlock();
        return handler(request);
    }

    HttpAnswer Answer(const HttpRequest& request) {
        std::unique_lock lock(mutex);
        log.push_back(request);
        if (log.size() > 50'000) log.pop_front();  // a stand-in may run for days
        const auto changes = disturbances;
        lock.unlock();

        HttpAnswer answer = Ask(request);
        for (const auto& change : changes)
            if (change.pattern.match(CallOf(request)).hasMatch()) change.action(answer);
        return answer;
    }

    /// How many bytes of the request's body to read before the connection is cut.
    qint64 BodyLimit(const HttpRequest& request) {
        const std::scoped_lock lock(mutex);
        qint64 limit = unlimited;
        for (const auto& cut : cuts)
            if (cut.pattern.match(CallOf(request)).hasMatch()) limit = std::min(limit, cut.action);
        return limit;
    }

    void TakeCutBody(const HttpRequest& request) {
        std::unique_lock lock(mutex);
        const auto receivers = cutBodies;
        lock.unlock();
        for (const auto& receiver : receivers)
            if (receiver.pattern.match(CallOf(request)).hasMatch()) receiver.action(request);
    }

    std::mutex mutex;
    std::vector<Route<Handler>> routes;
    std::vector<Route<qint64>> cuts;
    std::vector<Route<std::function<void(const HttpRequest&)>>> cutBodies;
    std::vector<Route<std::function<void(HttpAnswer&)>>> disturbances;
    std::deque<HttpRequest> log;
    Async::Completion<> released;
    std::stop_source end;
};

/// Lives on the server's thread, with its connections.
class HttpServer::Listener : public QTcpServer {
public:
    Listener(std::shared_ptr<State> state, const Place& place) : state_(std::move(state)) {
        if (place.isSecure) {
            QFile key(BuiltFile("tests/certificates/server.key"));
            if (!key.open(QIODevice::ReadOnly)) qFatal("No key for secure test servers");
            encryption_.emplace(QSslConfiguration::defaultConfiguration());
            encryption_->setPrivateKey(QSslKey(&key, QSsl::Ec));
            encryption_->setLocalCertificate(
                QSslCertificate::fromPath(BuiltFile("tests/certificates/server.pem")).value(0));
        }
        if (!listen(QHostAddress(place.address), place.port))
            qFatal("No server on %s: %s", qPrintable(place.address), qPrintable(errorString()));
    }

protected:
    void incomingConnection(qintptr descriptor) override {
        Socket socket(encryption_ ? new QSslSocket : new QTcpSocket, [](QObject* socket) { socket->deleteLater(); });
        socket->setSocketDescriptor(descriptor);
        socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        if (encryption_) {
            auto& secure = static_cast<QSslSocket&>(*socket);
            secure.setSslConfiguration(*encryption_);
            secure.startServerEncryption();
        }
        static_cast<void>(ServeAsync(state_, socket));
    }

private:
    using Socket = std::shared_ptr<QTcpSocket>;

    static Async::Task<> ServeAsync(std::shared_ptr<State> state, Socket socket) {
        Async::Scope connection(state->end.get_token());
        co_await Async::First(TalkAsync(state, socket, connection.Token()),
                              Async::Emitted(socket.get(), &QTcpSocket::disconnected, connection.Token()));
    }

    static Async::Task<> TalkAsync(std::shared_ptr<State> state, Socket socket, std::stop_token token) {
        for (bool isOpen = true; isOpen;) {
            const HttpRequest request = co_await ReadAsync(state, socket, token);
            HttpAnswer answer = state->Answer(request);
            if (answer.late == HttpAnswer::untilReleased) co_await state->released.Awaited();
            else if (answer.late.count()) co_await Async::Delay(answer.late, token);
            if (answer.hangsUp) co_return;
            isOpen = co_await SendAsync(state, socket, request, std::move(answer), token);
        }
        socket->disconnectFromHost();  // when all is sent
        if (socket->state() != QTcpSocket::UnconnectedState)
            co_await Async::Emitted(socket.get(), &QTcpSocket::disconnected, token);
    }

    static Async::Task<HttpRequest> ReadAsync(std::shared_ptr<State> state, Socket socket, std::stop_token token) {
        HttpRequest request;
        while (!request.head.endsWith("\r\n\r\n")) {
            while (!socket->canReadLine()) {
                co_await Async::Emitted(socket.get(), &QTcpSocket::readyRead, token);
                if (socket->peek(1) == "\x16") throw Async::OperationCanceled();  // encrypted, for a plain server
            }
            request.head += socket->readLine();
        }
        const auto words = request.Line().split(' ');
        request.method = words.value(0);
        request.target = words.value(1);
        for (const QByteArray& line : request.head.chopped(4).split('\n').mid(1)) {
            const qsizetype colon = line.indexOf(':');
            request.headers.emplace_back(line.left(colon), line.mid(colon + 1).trimmed());
        }
        const qint64 size = request.Header("Content-Length").toLongLong(), limit = state->BodyLimit(request);
        try {
            while (request.body.size() < size) {
                while (!socket->bytesAvailable()) co_await Async::Emitted(socket.get(), &QTcpSocket::readyRead, token);
                request.body += socket->read(std::min(size, limit) - request.body.size());
                if (request.body.size() == limit) throw Async::OperationCanceled();
            }
        } catch (const Async::OperationCanceled&) {
            if (request.body.size() < limit) request.body += socket->readAll();
            state->TakeCutBody(request);
            socket->abort();
            throw;
        }
        co_return request;
    }

    /// False when the connection has to end afterwards.
    static Async::Task<bool> SendAsync(std::shared_ptr<State> state, Socket socket, HttpRequest request,
                                       HttpAnswer answer, std::stop_token token) {
        if (!answer.file.isEmpty() && !QFile::exists(answer.file)) answer = {.status = 404};
        Encode(answer);
        if (answer.isEndless) answer.body = answer.body.repeated(1 + pieceSize / (1 + answer.body.size()));
        QFile file(answer.file);
        QBuffer buffer(&answer.body);
        QIODevice& body = answer.file.isEmpty() ? static_cast<QIODevice&>(buffer) : file;
        body.open(QIODevice::ReadOnly);

        std::optional<qint64> size = body.size();
        if (answer.content) size = co_await answer.content->SizeAsync(token);
        const bool hasLength = answer.hasLength && !answer.isEndless && size;
        const auto [begin, end] = hasLength ? Select(request, answer, *size) : std::pair(qint64(0), unlimited);
        const bool wantsEnd =
            request.Line().endsWith("1.0") || request.Header("Connection").compare("close", Qt::CaseInsensitive) == 0;
        const bool isLast = !hasLength || answer.cutAfter || (wantsEnd && !answer.staysConnected);
        if (isLast) answer.headers.emplace_back("Connection", "close");
        socket->write(Head(answer));
        if (request.method == "HEAD") co_return !isLast;

        const auto until = [](std::optional<qint64> place, qint64 sent) {
            return place > sent ? *place - sent : unlimited;
        };
        qint64 sent = 0;
        while (begin + sent < end) {
            if (sent == answer.haltAfter) co_await state->released.Awaited();
            if (sent == answer.cutAfter) break;
            const qint64 limit =
                std::min({pieceSize, end - begin - sent, until(answer.haltAfter, sent), until(answer.cutAfter, sent)});
            QByteArray piece;
            if (answer.content) {
                piece = co_await answer.content->ReadAsync(begin + sent, limit, token);
            } else {
                body.seek(answer.isEndless ? sent % std::max<qint64>(body.size(), 1) : begin + sent);
                piece = body.read(limit);
            }
            if (piece.isEmpty()) break;
            if (socket->state() != QTcpSocket::ConnectedState) co_return false;  // or it would be written for ever
            socket->write(piece);
            sent += piece.size();
            co_await HasRoomAsync(socket, token);
        }
        co_return !isLast && begin + sent == end;
    }

    static void Encode(HttpAnswer& answer) {
        if (answer.encoding == HttpAnswer::Plain) return;
        const bool isGzip = answer.encoding == HttpAnswer::Gzip;
        answer.body = Compressed(answer.body, isGzip ? 15 + 16 : -15);
        answer.headers.emplace_back("Content-Encoding", isGzip ? "gzip" : "deflate");
    }

    /// Returns begin and end of the requested range of the body, and adds the headers that describe it.
    static std::pair<qint64, qint64> Select(const HttpRequest& request, HttpAnswer& answer, qint64 size) {
        static const QRegularExpression form("^bytes=(\\d*)-(\\d*)$");
        const auto range = form.match(QString::fromLatin1(request.Header("Range")));
        const QString first = range.captured(1), last = range.captured(2);
        qint64 begin = 0, end = size;
        if (answer.status == 200 && !(first.isEmpty() && last.isEmpty())) {
            if (first.isEmpty()) begin = std::max<qint64>(size - last.toLongLong(), 0);
            else if (!last.isEmpty()) end = std::min(last.toLongLong() + 1, size);
            if (!first.isEmpty()) begin = std::min(first.toLongLong(), end);
            answer.status = begin < end ? 206 : 416;
            answer.headers.emplace_back("Content-Range",
                                        QStringLiteral("bytes %1/%2")
                                            .arg(begin < end ? QStringLiteral("%1-%2").arg(begin).arg(end - 1) : "*")
                                            .arg(size)
                                            .toLatin1());
        }
        answer.headers.emplace_back("Content-Length", QByteArray::number(end - begin));
        return {begin, end};
    }

    static QByteArray Head(const HttpAnswer& answer) {
        QByteArray head = "HTTP/1.1 " + QByteArray::number(answer.status) + " \r\n";
        for (const auto& [name, value] : answer.headers)
            head += (answer.hasLowerCaseHeaders ? name.toLower() : name) + ": " + value + "\r\n";
        return head + "\r\n";
    }

    static Async::Task<> HasRoomAsync(Socket socket, std::stop_token token) {
        if (const auto secure = qobject_cast<QSslSocket*>(socket.get()))
            while (secure->encryptedBytesToWrite() > pieceSize)
                co_await Async::Emitted(secure, &QSslSocket::encryptedBytesWritten, token);
        else
            while (socket->bytesToWrite() > pieceSize)
                co_await Async::Emitted(socket.get(), &QTcpSocket::bytesWritten, token);
    }

    std::shared_ptr<State> state_;
    std::optional<QSslConfiguration> encryption_;
};

HttpServer::HttpServer(const Place& place) : state_(std::make_shared<State>()) {
    std::promise<quint16> port;
    thread_.Place().Post([&] {
        listener_ = std::make_unique<Listener>(state_, place);
        port.set_value(listener_->serverPort());
    });
    url_.setScheme(place.isSecure ? "https" : "http");
    url_.setHost(place.address);
    url_.setPort(port.get_future().get());
}

HttpServer::~HttpServer() {
    state_->end.request_stop();
    Release();
    thread_.Place().Post([this] { listener_.reset(); });
}

QUrl HttpServer::Url(const QByteArray& target) const { return QUrl::fromEncoded(url_.toEncoded() + target); }

QString HttpServer::Authority() { return BuiltFile("tests/certificates/authority.pem"); }

void HttpServer::On(const QString& route, Handler handler) {
    std::scoped_lock lock(state_->mutex);
    state_->routes.push_back({RoutePattern(route), std::move(handler)});
}

void HttpServer::On(const QString& route, HttpAnswer answer) {
    On(route, [answer = std::move(answer)](const HttpRequest&) { return answer; });
}

HttpAnswer HttpServer::Ask(const HttpRequest& request) const { return state_->Ask(request); }

void HttpServer::Disturb(const QString& route, std::function<void(HttpAnswer&)> change) {
    std::scoped_lock lock(state_->mutex);
    state_->disturbances.push_back({RoutePattern(route), std::move(change)});
}

void HttpServer::EndDisturbances() {
    std::scoped_lock lock(state_->mutex);
    state_->disturbances.clear();
    state_->cuts.clear();
}

void HttpServer::CutBodies(const QString& route, qint64 after) {
    std::scoped_lock lock(state_->mutex);
    state_->cuts.push_back({RoutePattern(route), after});
}

void HttpServer::OnCutBody(const QString& route, std::function<void(const HttpRequest&)> receive) {
    std::scoped_lock lock(state_->mutex);
    state_->cutBodies.push_back({RoutePattern(route), std::move(receive)});
}

void HttpServer::Release() { state_->released.Set(); }

std::vector<HttpRequest> HttpServer::Log(const QString& route) const {
    const auto pattern = RoutePattern(route);
    std::vector<HttpRequest> requests;
    std::scoped_lock lock(state_->mutex);
    for (const auto& request : state_->log)
        if (pattern.match(QString::fromLatin1(request.method + ' ' + request.Path())).hasMatch())
            requests.push_back(request);
    return requests;
}

void HttpServer::ClearLog() {
    std::scoped_lock lock(state_->mutex);
    state_->log.clear();
}

std::set<QByteArray> HttpServer::Tokens() const {
    static const QRegularExpression form("X-Tavu-Token(?:=|%3D|: *)((?:[^&%\\s]|%40)+)",
                                         QRegularExpression::CaseInsensitiveOption);
    std::set<QByteArray> tokens;
    for (const auto& request : Log())
        for (auto found = form.globalMatch(QString::fromLatin1(request.head + request.body)); found.hasNext();)
            tokens.insert(QByteArray::fromPercentEncoding(found.next().captured(1).toLatin1()));
    return tokens;
}
