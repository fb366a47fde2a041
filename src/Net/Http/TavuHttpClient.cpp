#include "TavuHttpClient.h"

#include "LargeUpload.h"
#include "NetworkReply.h"
#include "Paths.h"
#include "Proxies.h"
#include "TavuDefaultHttpHeaders.h"
#include "TavuHttpException.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/UserToken.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>
#include <Platform/Network/NetworkInformation.h>
#include <Platform/Network/OpenSsl.h>

#include <QBuffer>
#include <QNetworkCookieJar>
#include <QPointer>
#include <QThreadStorage>

#include <fmt/chrono.h>

#include <algorithm>

namespace TavuNet {

namespace {

constexpr int maximumRedirects = 10;
constexpr qint64 readBufferSize = 1 << 20;  // limits how much the main thread reads at one go

/// The cookies of one user. The next user begins with an empty jar.
struct UserCookies : QNetworkCookieJar {
    const UserSession user;
};

/// What a thread keeps from request to request.
class Connections {
public:
    /// `home` is how the home network is reached, as in `ProxiesForOthers`.
    explicit Connections(QNetworkProxy::ProxyType home) : home_(home) {}

    QNetworkAccessManager& Manager();
    UserCookies& Cookies();

private:
    std::unique_ptr<QNetworkAccessManager> MakeManager() const;

    const QNetworkProxy::ProxyType home_;
    /// The last one is for new requests. The others are from before this machine lost an address, and end with their
    /// last request: that may still go on, over another address.
    std::vector<std::unique_ptr<QNetworkAccessManager>> managers_;
    int lostAddresses_ = 0;
    std::unique_ptr<UserCookies> cookies_;
};

QThreadStorage<Connections*> usualConnections, connectionsForLargeFiles;

Connections& ConnectionsFor(const TavuHttpClient& client) {
    Invariant::Assert(Async::Home::IsDeclared(), "a thread that makes requests has an event loop");
    auto& connections = client.expectsLargeFile ? connectionsForLargeFiles : usualConnections;
    if (!connections.hasLocalData()) {
        connections.setLocalData(
            new Connections(client.expectsLargeFile ? QNetworkProxy::NoProxy : QNetworkProxy::DefaultProxy));
        // Closing TLS connections needs the application object, so the main thread's managers must end before it.
        if (QThread::currentThread() == qApp->thread())
            qAddPostRoutine([] {
                usualConnections.setLocalData(nullptr);
                connectionsForLargeFiles.setLocalData(nullptr);
            });
    }
    return *connections.localData();
}

/// An access manager sends a request over a connection that it still has, where it waits in vain when the connection
/// began at an address that was lost. So there is a new manager after each loss.
QNetworkAccessManager& Connections::Manager() {
    const auto* network = Platform::NetworkInformation::Current();
    const int lostAddresses = network ? network->LostAddresses() : 0;
    const bool isNewNeeded = std::exchange(lostAddresses_, lostAddresses) != lostAddresses || managers_.empty();
    if (isNewNeeded) managers_.push_back(MakeManager());
    if (managers_.size() > 1)
        std::erase_if(managers_, [present = managers_.back().get()](const auto& manager) {
            return manager.get() != present && !manager->template findChild<QNetworkReply*>();
        });
    return *managers_.back();
}

std::unique_ptr<QNetworkAccessManager> Connections::MakeManager() const {
    std::unique_ptr<QNetworkAccessManager> manager(newAccessManager());
    QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy);  // what `DefaultProxy` then stands for
    manager->setProxyFactory(new ProxiesForOthers(home_));
    manager->setRedirectPolicy(QNetworkRequest::ManualRedirectPolicy);  // otherwise Qt would resend all headers
    return manager;
}

UserCookies& Connections::Cookies() {
    if (!cookies_ || cookies_->user.IsOver()) cookies_ = std::make_unique<UserCookies>();
    return *cookies_;
}

/// The number of bytes from the body's present position to its end.
qint64 SizeOf(const std::shared_ptr<QIODevice>& body) { return body ? body->size() - body->pos() : 0; }

/// The body of a request that must not arrive twice. When a server closes the connection without an answer, the access
/// manager sends the request again on a new one, unless its body cannot be rewound; therefore requests without content
/// get such a body, too. Sometimes the connection is lost before anything was sent, mostly right after a canceled
/// request. The headers are sent together with the first piece of the body, so rewinding is allowed until somebody
/// reads that piece.
class BodySentOnce : public QIODevice {
public:
    explicit BodySentOnce(std::shared_ptr<QIODevice> source) : source_(std::move(source)), size_(SizeOf(source_)) {
        open(ReadOnly | Unbuffered);
    }

    qint64 size() const override { return size_; }
    bool seek(qint64 position) override { return position == 0 && size_ > 0 && !wasRead_; }

protected:
    qint64 readData(char* data, qint64 limit) override {
        wasRead_ = true;
        const qint64 count = source_ ? source_->read(data, limit) : 0;
        return count == 0 && pos() < size_ ? -1 : count;  // a file that became shorter: Qt would wait for the rest
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    std::shared_ptr<QIODevice> source_;
    qint64 size_;
    bool wasRead_ = false;
};

/// Reads `body` from its present position to its end, and fails when that is not possible completely.
QByteArray ReadAll(QIODevice& body) {
    const qint64 size = body.size() - body.pos();
    const QByteArray data = body.readAll();
    if (data.size() != size) throw TavuException("Reading what is to be sent failed: " + body.errorString());
    return data;
}

QByteArray ToRange(std::optional<qint64> begin, std::optional<qint64> end) {
    const auto text = [](std::optional<qint64> place) { return place ? QByteArray::number(*place) : QByteArray(); };
    return "bytes=" + text(begin) + '-' + text(end);
}

HeaderTable MakeHeaders(const TavuHttpClient& client, const TavuHttpRequest& request) {
    HeaderTable headers;
    if (client.sendTavuHeaders) headers = TavuDefaultHttpHeaders::Current().GetHeaders(request.url.host());
    for (const auto& [name, value] : request.headers) headers.Set(name, value);
    if (request.rangeBegin || request.rangeEnd) headers.Set("Range", ToRange(request.rangeBegin, request.rangeEnd));
    if (!client.userAgent.isEmpty()) headers.Set("User-Agent", client.userAgent);
    if (client.automaticDecompression) headers.Set("Accept-Encoding", "gzip, deflate");
    else if (!headers.Has("Accept-Encoding"))
        headers.Set("Accept-Encoding", "identity");  // without this header Qt asks for gzip and decompresses by itself
    return headers;
}

/// Connects to the IP address within the name of a secure direct host, without a DNS look-up. The certificate is still
/// checked against the name.
QNetworkRequest MakeRequest(const QUrl& url) {
    const QHostAddress ip = AddressInHostName(url);
    if (ip.isNull() || !IsReachedDirectly(url)) return QNetworkRequest(url);
    QUrl place = url;
    place.setHost(ip.toString());
    QNetworkRequest request(place);
    request.setPeerVerifyName(url.host());
    request.setRawHeader("Host", url.authority(QUrl::FullyEncoded).section('@', -1).toLatin1());
    return request;
}

NetworkReply Start(const TavuHttpClient& client, const TavuHttpRequest& request, const HeaderTable& headers) {
    QNetworkRequest platform = MakeRequest(request.url);
    platform.setPriority(request.priority);
    platform.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);  // would not wait for slow readers
    // Cookies belong to the host name in `request.url`, while Qt may only know its IP address (`MakeRequest`). So we
    // attach them here and store them in `KeepCookies`.
    platform.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    platform.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    for (const auto& [name, value] : headers) platform.setRawHeader(name, value);

    // `LargeUpload` has a `QSslSocket` even for plain http.
    if (request.url.scheme() == "https" || SizeOf(request.postData) >= LargeUpload::SmallestBody)
        Platform::KeepOpenSslToTheEnd();
    Connections& connections = ConnectionsFor(client);
    QNetworkAccessManager& manager = connections.Manager();
    if (!request.cookies.isEmpty()) connections.Cookies().setCookiesFromUrl(request.cookies, request.url);
    if (const auto cookies = connections.Cookies().cookiesForUrl(request.url);
        client.reader == TavuHttpClient::Reader::User && !cookies.isEmpty())
        platform.setHeader(QNetworkRequest::CookieHeader, QVariant::fromValue(cookies));
    QPointer<QNetworkReply> reply;
    switch (request.method) {
        case HttpVerb::Get: reply = manager.get(platform); break;
        case HttpVerb::Head: reply = manager.head(platform); break;
        case HttpVerb::Options: reply = manager.sendCustomRequest(platform, ToText(request.method)); break;
        default: {
            if (request.method == HttpVerb::Post && SizeOf(request.postData) >= LargeUpload::SmallestBody &&
                IsReachedDirectly(request.url)) {
                reply = new LargeUpload(manager, platform, request.postData);
                break;
            }
            auto* body = new BodySentOnce(request.method == HttpVerb::Post ? request.postData : nullptr);
            reply = manager.sendCustomRequest(platform, ToText(request.method), body);
            body->setParent(reply);
            // Qt starts a request with a body in a later event, and ignores a buffer size that was set before. Without
            // that limit an endless answer would occupy the thread of all requests for ever.
            const auto limit = [reply] { reply->setReadBufferSize(readBufferSize); };
            QMetaObject::invokeMethod(reply, limit, Qt::QueuedConnection);
        }
    }
    reply->setReadBufferSize(readBufferSize);
    // The access manager deletes its replies when its thread ends, so `reply` may be null by then.
    return {reply.get(), [reply](QNetworkReply*) {
                if (reply) reply->deleteLater();
            }};
}

Async::Task<> HeadersAsync(NetworkReply reply, std::stop_token token) {
    while (!reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid()) {
        ThrowIfFailed(*reply);
        co_await Progress(reply, token);
    }
}

/// Stores the cookies of an answer, unless the user has changed since the request began.
void KeepCookies(const TavuHttpClient& client, const QUrl& url, const QNetworkReply& reply, const UserSession& user) {
    if (user.IsOver()) return;
    const auto cookies = reply.header(QNetworkRequest::SetCookieHeader).value<QList<QNetworkCookie>>();
    ConnectionsFor(client).Cookies().setCookiesFromUrl(cookies, url);
}

/// Whether `other` is a different server, for which the same request would mean something else. All hosts of the
/// account service count as one.
bool IsStrangerTo(const QUrl& asked, const QUrl& other) {
    return asked.host() != other.host() && !(MyTavuHosts::IsAuthenticatedMyTavuHost(asked.host()) &&
                                             MyTavuHosts::IsAuthenticatedMyTavuHost(other.host()));
}

/// Fails when the request must not go to its address (`RequestRules.h`). `redirector` is the address that redirected us
/// there; empty without a redirect.
Async::Task<> CheckAddressAsync(TavuHttpClient::Reader reader, TavuHttpRequest request, QUrl redirector,
                                std::stop_token token) {
    const QUrl& address = request.url;
    if (reader == TavuHttpClient::Reader::Server) {
        co_await CheckNotNearerAsync(request.referrer.value(), address, token);
    } else if (!redirector.isEmpty()) {
        if (redirector.host() != address.host())
            co_await CheckNotNearerAsync(co_await FindReferrerAsync(redirector, token), address, token);
    } else if (!request.isHostKnown && !IsWellKnown(address)) {
        co_await CheckNotNearerAsync(request.referrer ? *request.referrer : ReferrerAt(address), address, token);
    }
}

/// Turns `request` into the one that a redirect asks for. False when the answer is no redirect, or one that must not be
/// followed.
bool Follow(const QNetworkReply& reply, TavuHttpClient& client, TavuHttpRequest& request) {
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    const QUrl target = request.url.resolved(QUrl::fromEncoded(reply.rawHeader("Location")));
    const bool isRedirect = status == 301 || status == 302 || status == 303 || status == 307 || status == 308;
    if (!isRedirect || !reply.hasRawHeader("Location") || !UriSchemes::IsHttpOrHttps(target.scheme())) return false;
    if (IsHttpsScheme(request.url) && !IsHttpsScheme(target)) return false;

    // Only requests that read something may be redirected to another server. That server cannot do what this one was
    // asked to do, though the login page of a hotel's network answers "200 OK" to everything, and the body may hold a
    // password or other data for this server alone. Nor may a redirect make us send a command to another server.
    const bool isReading = request.method == HttpVerb::Get || request.method == HttpVerb::Head ||
                           request.method == HttpVerb::Options || status == 303;
    if ((!isReading || IsCommand(SafeToString(target))) && IsStrangerTo(request.url, target)) return false;

    if (status == 303 ? request.method != HttpVerb::Head : status < 303 && request.method == HttpVerb::Post) {
        request.method = HttpVerb::Get;
        request.postData.reset();
    }
    if (target.host() != request.url.host()) {
        HeaderTable harmless;
        for (const char* name : {"Accept", "Accept-Encoding", "Accept-Language", "Content-Type", "Content-Encoding"})
            if (request.headers.Has(name)) harmless.Append(name, request.headers.Get(name));
        request.headers = harmless;
        client.sendTavuHeaders = client.sendTavuHeaders && MyTavuHosts::IsMyTavuHost(target.host());
    }
    request.url = target;
    request.cookies.clear();  // the cookie jar has them by now and knows their host
    return true;
}

/// Logs why no answer came, and throws a `TavuException` that tells the caller. For `catch` blocks.
[[noreturn]] void Fail(const TavuHttpClient& client, const TavuHttpRequest& request, const HeaderTable& headers,
                       const std::stop_token& token) {
    constexpr auto tag = "TavuHttpClient";
    const auto chain = GetInnerExceptionChainText(std::current_exception());
    try {
        throw;
    } catch (const Async::OperationCanceled& failure) {
        if (token.stop_requested()) {
            Log(tag).Info("{0} (canceled) from {1}: {2}", chain, request.url, failure.what());
            throw TavuException("Operation canceled");
        }
        Log(tag).Warning("{0} (aka timeout after {3:%T}) from {1}: {2}", chain, request.url, failure.what(),
                         std::chrono::round<std::chrono::seconds>(client.timeout));
        throw TavuException("Timeout connecting to server " + request.url.host(),
                            std::make_exception_ptr(TimeoutException()));
    } catch (const WebPageException& failure) {
        throw TavuException(QString(failure.what()));
    } catch (const HttpRequestException& failure) {
        Log(tag).Warning("({0}) from {1}: {2}", chain, request.url, failure.what());
        if (failure.code != QNetworkReply::ProtocolFailure) throw TavuException(QString(failure.what()));
        Log(tag).Debug("Headers:\r\n{0}", headers.ToString());
        throw TavuException("Invalid response from the server");
    }
}

Async::Task<std::shared_ptr<TavuHttpResponse>> Send(TavuHttpClient client, TavuHttpRequest request,
                                                    std::stop_token token) {
    const UserSession user;
    Async::Scope exchange(token);
    exchange.EndAfter(client.timeout);

    if (client.compressionEncoding && request.postData) {
        const QByteArray body = ReadAll(*request.postData);
        request.postData = ToDevice(co_await Async::RunInBackground(
            [body, coding = *client.compressionEncoding] { return Compress(body, coding); }));
        request.headers.Set("Content-Encoding", ToText(*client.compressionEncoding));
    }

    const QUrl asked = request.url;
    QUrl redirector;
    const qint64 bodyBegin = request.postData ? request.postData->pos() : 0;
    for (int redirects = 0;; ++redirects) {
        const HeaderTable headers = MakeHeaders(client, request);
        NetworkReply reply;
        try {
            Async::ThrowIfCanceled(token);
            Log("TavuHttpClient").Debug("{0} {1}", ToText(request.method), request.url);
            co_await CheckAddressAsync(client.reader, request, redirector, exchange.Token());
            reply = Start(client, request, headers);
            if (request.postData)
                QObject::connect(reply.get(), &QNetworkReply::uploadProgress, exchange.Context(),
                                 [&](qint64 sent, qint64 size) {
                                     if (sent == 0) return;  // Qt signals this at the end, whatever was sent
                                     exchange.EndAfter(client.timeout);
                                     if (client.bodySent) client.bodySent(sent, size);
                                 });
            co_await HeadersAsync(reply, exchange.Token());
            if (client.reader == TavuHttpClient::Reader::User) KeepCookies(client, request.url, *reply, user);
        } catch (...) {
            Fail(client, request, headers, token);
        }
        redirector = request.url;
        if (client.followRedirects && redirects < maximumRedirects && Follow(*reply, client, request) &&
            (!request.postData || request.postData->seek(bodyBegin)))
            continue;

        auto response = Async::Make<TavuHttpResponse>(
            reply,
            client.automaticDecompression ? TavuHttpResponse::Body::Decompressed : TavuHttpResponse::Body::AsItComes,
            client.timeout,
            IsStrangerTo(asked, request.url) ? TavuHttpResponse::Origin::Stranger
                                             : TavuHttpResponse::Origin::AskedServer);
        Log("TavuHttpClient").Debug("Received {0} from {1}", response->StatusCode(), request.url);
        try {
            if (!client.acceptsWebPages && co_await response->IsWebPageAsync(exchange.Token()))
                throw WebPageException(asked);
        } catch (...) {
            Fail(client, request, {}, token);
        }
        co_return response;
    }
}

}  // namespace

std::shared_ptr<QIODevice> ToDevice(const QByteArray& data) {
    auto buffer = std::make_shared<QBuffer>();
    buffer->setData(data);
    buffer->open(QIODevice::ReadOnly);
    return buffer;
}

Async::Task<std::shared_ptr<TavuHttpResponse>> TavuHttpClient::SendAsync(TavuHttpRequest request,
                                                                         std::stop_token token) const {
    return Send(*this, std::move(request), std::move(token));
}

Async::Task<int> GetStatusOfFileAsync(QUrl address, std::stop_token token) {
    try {
        const TavuHttpClient client{.sendTavuHeaders = false, .followRedirects = false};
        co_return (co_await client.SendAsync({.url = address, .rangeBegin = 0, .rangeEnd = 0}, token))->StatusCode();
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(token);
    }
    co_return 0;
}

}  // namespace TavuNet
