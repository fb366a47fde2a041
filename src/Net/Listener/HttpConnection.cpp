#include "HttpConnection.h"

#include "RequestHead.h"

#include <Async/Clock.h>
#include <Async/Together.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/HttpStatus.h>
#include <Net/Http/TavuHttpResponse.h>
#include <Net/Tracing/Log.h>

#include <QScopeGuard>
#include <QSocketNotifier>

#include <fmt/chrono.h>

#include <algorithm>
#include <array>
#include <system_error>

#include <sys/sendfile.h>
#include <sys/socket.h>
#include <unistd.h>

namespace TavuNet {

namespace {

using namespace std::chrono_literals;

constexpr Log listenerLog{"HttpListener"};

constexpr qsizetype maximumHead = 64 << 10;
constexpr int maximumHeadLines = 100;
constexpr qint64 maximumBody = 256 << 10;
constexpr qint64 pieceSize = 256 << 10;  // smaller ones cost speed, larger ones keep other clients waiting
constexpr qsizetype smallPieceSize = 4 << 10;
constexpr off_t filePieceSize = 1 << 20;

constexpr auto dataTime = 15s;       // for the head of a request, and for each further piece of its body
constexpr auto keepAliveTime = 60s;  // until the next request begins
constexpr auto farewellTime = 2s;    // until the client has read the last answer

/// Converts an IPv4-mapped IPv6 address, which a dual-stack socket reports, to IPv4.
QHostAddress Plain(const QHostAddress& address) {
    bool isIpv4 = false;
    const quint32 ipv4 = address.toIPv4Address(&isIpv4);
    return isIpv4 ? QHostAddress(ipv4) : address;
}

std::optional<qint64> BodyLength(const TavuHttpAnswer& answer) {
    bool isNumber = false;
    const qint64 length = answer.headers.Get("Content-Length").toLongLong(&isNumber);
    return isNumber ? std::optional(length) : std::nullopt;
}

/// Decides whether the connection stays open, and sets the "Connection" header of the answer accordingly.
bool DecideKeepAlive(const TavuHttpRequest* request, bool hasEnd, TavuHttpAnswer& answer) {
    const auto isConnection = [](const HeaderTable& headers, const char* value) {
        return headers.Get("Connection").compare(value, Qt::CaseInsensitive) == 0;
    };
    const bool isModern = request && IsHttp11OrGreater(request->version);
    const bool isRequested =
        request && (isModern ? !isConnection(request->headers, "close") : isConnection(request->headers, "keep-alive"));
    const bool keepAlive = isRequested && hasEnd && !isConnection(answer.headers, "close");
    answer.headers.Remove("Connection");
    if (!keepAlive) answer.headers.Add("Connection", "Close");
    else if (!isModern) answer.headers.Add("Connection", "Keep-Alive");
    return keepAlive;
}

/// Whether a web page sends the request that may use the handler: one of the account service. Any other page that is
/// open in a browser nearby belongs to a stranger.
bool IsFromSharedPage(const TavuHttpRequest& request, const IHttpRequestHandler& handler) {
    return handler.SupportsCorsRequests() &&
           MyTavuHosts::IsMyTavuWebSite(QUrl(QString::fromLatin1(request.headers.Get("Origin"))));
}

/// Adds CORS headers, which let the page that asks read the answer and its relevant headers.
void GrantOrigin(TavuHttpAnswer& answer, const TavuHttpRequest& request) {
    if (!answer.headers.Has("Access-Control-Expose-Headers")) {
        QByteArrayList names;
        for (const auto& [name, value] : answer.headers)
            if (name.startsWith("X-Tavu-") || name == "Location") names << name;
        if (!names.isEmpty()) answer.headers.Add("Access-Control-Expose-Headers", names.join(", "));
    }
    answer.headers.Set("Access-Control-Allow-Origin", request.headers.Get("Origin"));
}

/// Detects DNS rebinding: the owner of a domain can point it to this machine, and a browser then lets pages of that
/// domain read all answers. That is not possible with an IP address, this machine's own name or a name that only the
/// local network resolves.
bool IsDnsRebinding(const TavuHttpRequest& request) {
    const QString host = QUrl("http://" + QString::fromLatin1(request.headers.Get("Host"))).host();
    // Routers give these domains to a home network, and nobody can own one on the internet.
    const auto isLocal = [&](const char* domain) { return host.endsWith(QLatin1String(domain)); };
    return host.contains('.') && QHostAddress(host).isNull() && !IsLocalhost(host) &&
           std::ranges::none_of(std::array{".local", ".lan", ".home", ".home.arpa", ".internal"}, isLocal);
}

void AddServerAndDate(TavuHttpAnswer& answer) {
    if (!answer.headers.Has("Server")) answer.headers.Add("Server", "Tavu/Windows");  // the platform in our requests
    if (answer.headers.Has("Date")) return;
    const auto now = std::chrono::floor<std::chrono::seconds>(Async::Clock::Current().Now());
    answer.headers.Add("Date", QByteArray::fromStdString(fmt::format("{:%a, %d %b %Y %H:%M:%S} GMT", now)));
}

/// For log lines: " (500-)" when the client asks for a part of a file.
std::string RangeText(const TavuHttpRequest& request) {
    if (!request.rangeBegin && !request.rangeEnd) return {};
    const auto text = [](const std::optional<qint64>& place) { return place ? std::to_string(*place) : std::string(); };
    return " (" + text(request.rangeBegin) + '-' + text(request.rangeEnd) + ')';
}

QByteArray WriteHead(const TavuHttpAnswer& answer) {
    const QByteArray reason = answer.statusReason.isEmpty() ? StandardReason(answer.statusCode) : answer.statusReason;
    QByteArray head = "HTTP/1.1 " + QByteArray::number(answer.statusCode) + ' ' + reason + "\r\n";
    for (const auto& [name, value] : answer.headers) head += name + ": " + value + "\r\n";
    return head + "\r\n";
}

}  // namespace

HttpConnection::HttpConnection(qintptr descriptor, const HttpRequestHandlers& handlers) : handlers_(handlers) {
    socket_.setReadBufferSize(maximumHead);
    socket_.setSocketDescriptor(descriptor);
    socket_.setSocketOption(QAbstractSocket::LowDelayOption, 1);
    info_ = {Plain(socket_.peerAddress()), socket_.peerPort(), Plain(socket_.localAddress())};
    client_ = info_.remoteAddress.toString().toStdString() + ':' + std::to_string(info_.remotePort);
    Expect(dataTime);
    listenerLog.Debug("Connection received from {0}", client_);
}

Async::Task<> HttpConnection::ServeAsync(std::stop_token token) {
    try {
        for (int number = 0; co_await ExchangeAsync(number, token);) ++number;
        co_await CloseAsync(token);
    } catch (const Async::OperationCanceled&) {
    } catch (const std::exception&) {
        const auto failure = std::current_exception();
        listenerLog.Failed(failure, "while serving requests");
        // Close with a TCP reset, so that the client does not take half an answer for a complete one.
        const linger reset{1, 0};
        ::setsockopt(int(socket_.socketDescriptor()), SOL_SOCKET, SO_LINGER, &reset, sizeof reset);
    }
    listenerLog.Verbose("Disposed socket from {0}", client_);
    socket_.abort();
}

Async::Task<bool> HttpConnection::ExchangeAsync(int number, std::stop_token token) {
    std::optional<TavuHttpRequest> request;
    std::optional<TavuHttpAnswer> answer;
    std::shared_ptr<IHttpRequestHandler> handler;
    try {
        request = co_await ReadRequestAsync(number, token);
    } catch (const TavuHttpException& refusal) {
        listenerLog.Failed("parsing request");
        answer.emplace(refusal.statusCode);
    }
    Expect(std::nullopt);

    if (request) {
        const PathParser path(SafeToString(request->url));
        const auto claims = [&](const auto& other) { return other->CanHandleRequest(path); };
        const auto found = std::ranges::find_if(handlers_, claims);
        if (found != handlers_.end()) handler = *found;
        answer = co_await AnswerAsync(handler, *request, token);
        if (handler && request->method != HttpVerb::Options && IsFromSharedPage(*request, *handler))
            GrantOrigin(*answer, *request);
    }

    const bool hasBody =
        !(request && request->method == HttpVerb::Head) && answer->statusCode != 204 && answer->statusCode != 304;
    const auto length = BodyLength(*answer);
    const bool keepAlive = DecideKeepAlive(request ? &*request : nullptr, !hasBody || length, *answer);
    AddServerAndDate(*answer);
    listenerLog.Debug("Response {0} ({1}) from {2}{3} (keep-alive = {4}) to client at {5}", answer->statusCode,
                      StatusName(answer->statusCode), handler ? handler->Name() : "none",
                      length ? " with content-length " + std::to_string(*length) : std::string(), keepAlive, client_);
    Write(WriteHead(*answer));
    if (hasBody) co_await SendBodyAsync(std::move(*answer), token);
    socket_.flush();
    co_return keepAlive;
}

Async::Task<TavuHttpRequest> HttpConnection::ReadRequestAsync(int number, std::stop_token token) {
    TavuHttpRequest request = ParseRequestHead(co_await ReadHeadAsync(number, token));
    request.info = info_;
    if (request.headers.Has("Transfer-Encoding")) throw TavuHttpException(411, "The body has no length");
    const qint64 length = request.ContentLength().value_or(0);
    if (length < 0 || length > maximumBody) throw TavuHttpException(413, "The body is too long");
    if (length > 0) {
        const QByteArray body = co_await ReadBodyAsync(length, token);
        if (request.method == HttpVerb::Post) request.postData = ToDevice(body);  // ignored for other methods
    }
    listenerLog.Debug("{0} request from {1}{2} for {3}", ToText(request.method), client_, RangeText(request),
                      request.url);
    co_return request;
}

Async::Task<QByteArray> HttpConnection::ReadHeadAsync(int number, std::stop_token token) {
    if (number > 0 && !socket_.bytesAvailable()) {
        Expect(keepAliveTime);
        co_await ReceiveAsync(token);
    }
    Expect(dataTime);
    QByteArray head;
    for (int lines = 0; !head.endsWith("\r\n\r\n"); ++lines) {
        if (lines == maximumHeadLines) throw TavuHttpException(400, "Endless request");
        while (!socket_.canReadLine()) {
            if (head.size() + socket_.bytesAvailable() >= maximumHead) throw TavuHttpException(400, "Endless request");
            co_await ReceiveAsync(token);
        }
        head += socket_.readLine();
    }
    co_return head;
}

Async::Task<QByteArray> HttpConnection::ReadBodyAsync(qint64 length, std::stop_token token) {
    QByteArray body;
    while (true) {
        body += socket_.read(length - body.size());
        if (body.size() == length) co_return body;
        Expect(dataTime);
        co_await ReceiveAsync(token);
    }
}

Async::Task<TavuHttpAnswer> HttpConnection::AnswerAsync(std::shared_ptr<IHttpRequestHandler> handler,
                                                        TavuHttpRequest request, std::stop_token token) {
    if (!handler) {
        listenerLog.Warning("No handler for request {0}", request.url);
        co_return TavuHttpAnswer(404);
    }
    if (IsDnsRebinding(request)) co_return TavuHttpAnswer(403);
    if (request.method == HttpVerb::Options && handler->SupportsCorsRequests())
        co_return IsFromSharedPage(request, *handler) ? TavuHttpAnswer::AccessGranted(request) : TavuHttpAnswer(200);
    try {
        co_return co_await handler->HandleRequestAsync(request, token);
    } catch (const Async::OperationCanceled&) {
        throw;
    } catch (const std::exception& failure) {
        listenerLog.Failed("thrown by handler {0} for request {1} from client at {2}", handler->Name(), request.url,
                           client_);
        const bool isExplained =
            dynamic_cast<const TavuException*>(&failure) || dynamic_cast<const std::system_error*>(&failure);
        if (!isExplained) throw;
    }
    co_return TavuHttpAnswer(500);
}

Async::Task<> HttpConnection::SendBodyAsync(TavuHttpAnswer answer, std::stop_token token) {
    const std::optional<qint64> length = BodyLength(answer);
    if (const auto file = std::dynamic_pointer_cast<QFileDevice>(answer.body); file && length)
        co_return co_await SendFileAsync(file, *length, token);
    qint64 sent = 0;
    while (sent < length.value_or(std::numeric_limits<qint64>::max())) {
        const qint64 limit = length ? std::min(pieceSize, *length - sent) : pieceSize;
        QByteArray piece;
        if (answer.relayed) piece = co_await answer.relayed->ReadAsync(limit, token);
        else if (answer.body) piece = answer.body->read(limit);
        if (piece.isEmpty()) break;
        sent += piece.size();
        Async::ThrowIfCanceled(token);  // without a client, nothing below would wait
        Write(piece);
        co_await DrainAsync(pieceSize, token);
    }
    if (sent < length.value_or(0)) throw TavuException("The body ended early");
}

/// The kernel copies the file to the socket (`sendfile`), in calls on the thread pool, so that neither a slow disk nor
/// a fast client delays other clients.
Async::Task<> HttpConnection::SendFileAsync(std::shared_ptr<QFileDevice> file, qint64 length, std::stop_token token) {
    co_await DrainAsync(0, token);
    Async::ThrowIfCanceled(token);
    // The socket may be closed during a copy, and its descriptor could then belong to another client. A duplicate stays
    // valid.
    const int socket = ::dup(int(socket_.socketDescriptor()));
    if (socket < 0) throw std::system_error(errno, std::generic_category());
    const auto close = qScopeGuard([socket] { ::close(socket); });
    QSocketNotifier room(socket, QSocketNotifier::Write);
    off_t place = file->pos();
    for (const off_t end = place + length; place < end;) {
        co_await Async::Emitted(&room, &QSocketNotifier::activated, token);
        room.setEnabled(false);
        const auto copy = [socket, file = file->handle(), place, limit = std::min<off_t>(end - place, filePieceSize)] {
            off_t from = place;
            const ssize_t size = ::sendfile(socket, file, &from, std::size_t(limit));
            return size < 0 ? -errno : size;
        };
        const ssize_t size = co_await Async::RunInBackground(copy);
        if (size == 0) throw TavuException("The file ended early");
        if (size < 0 && size != -EAGAIN) throw std::system_error(int(-size), std::generic_category());
        place += std::max<off_t>(size, 0);
        lastProgress_ = Async::Clock::Current().Uptime();
        room.setEnabled(true);
    }
}

/// `QTcpSocket` sends each QByteArray separately. Written as plain bytes, a head and a small body go out together.
void HttpConnection::Write(const QByteArray& piece) {
    if (piece.size() < smallPieceSize) socket_.write(piece.constData(), piece.size());
    else socket_.write(piece);
}

Async::Task<> HttpConnection::DrainAsync(qint64 rest, std::stop_token token) {
    while (socket_.bytesToWrite() > rest) {
        co_await Async::Emitted(&socket_, &QTcpSocket::bytesWritten, token);
        lastProgress_ = Async::Clock::Current().Uptime();
    }
}

/// Closes our side first, and then reads what the client still sends. Closing both sides at once would reset the
/// connection while the client is sending, and the answer might be lost.
Async::Task<> HttpConnection::CloseAsync(std::stop_token token) {
    co_await DrainAsync(0, token);
    ::shutdown(int(socket_.socketDescriptor()), SHUT_WR);
    Expect(farewellTime);
    while (true) {
        socket_.readAll();
        co_await ReceiveAsync(token);
    }
}

Async::Task<> HttpConnection::ReceiveAsync(std::stop_token token) {
    co_await Async::Emitted(&socket_, &QTcpSocket::readyRead, token);
    lastProgress_ = Async::Clock::Current().Uptime();
}

void HttpConnection::Expect(std::optional<std::chrono::milliseconds> within) {
    lastProgress_ = Async::Clock::Current().Uptime();
    expected_ = within ? std::optional(lastProgress_ + *within) : std::nullopt;
}

}  // namespace TavuNet
