#include "TavuHttpClient.h"

#include "LargeUpload.h"
#include "NetworkReply.h"
#include "Paths.h"
#include "Proxies.h"
#include "TavuDefaultHttpHeaders.h"
#include "TavuHttpException.h"

#include <Async/Sampling.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/UserToken.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>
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
constexpr qint64 readBufferSize = 1 << 20;  // what the window's thread takes in at one go

/// What servers recognise a user by. The next one begins without.
struct UserCookies : QNetworkCookieJar {
    const UserSession user;
};

QThreadStorage<QNetworkAccessManager*> usualManagers, managersOfLargeFiles;

/// That of this thread, with its connections and cookies.
QNetworkAccessManager& AccessManager(const TavuHttpClient& client) {
    Invariant::Assert(Async::Home::IsDeclared(), "a thread that makes requests has an event loop");
    auto& accessManagers = client.expectsLargeFile ? managersOfLargeFiles : usualManagers;
    if (!accessManagers.hasLocalData()) {
        auto* manager = newAccessManager();
        QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy);  // the default
        manager->setProxyFactory(
            new ProxiesForOthers(client.expectsLargeFile ? QNetworkProxy::NoProxy : QNetworkProxy::DefaultProxy));
        manager->setRedirectPolicy(QNetworkRequest::ManualRedirectPolicy);  // the automatic one takes all headers along
        accessManagers.setLocalData(manager);
        // Closing secure connections takes the application object.
        if (QThread::currentThread() == qApp->thread())
            qAddPostRoutine([] {
                usualManagers.setLocalData(nullptr);
                managersOfLargeFiles.setLocalData(nullptr);
            });
    }
    QNetworkAccessManager& manager = *accessManagers.localData();
    const auto* cookies = dynamic_cast<UserCookies*>(manager.cookieJar());
    if (!cookies || cookies->user.IsOver()) manager.setCookieJar(new UserCookies);
    return manager;
}

/// What is left of the body.
qint64 SizeOf(const std::shared_ptr<QIODevice>& body) { return body ? body->size() - body->pos() : 0; }

/// The body of a request that must not arrive twice. When a server hangs up without an answer, the access manager sends
/// the request again on a new connection, unless its body cannot be rewound; so an empty body is one, too. Sometimes it
/// loses a connection before it sends anything, mostly right behind a request that was given up: the headers go with
/// the first piece of the body, so it may begin again as long as nobody has read that.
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

/// What is left of `body`; a part of it is worse than nothing.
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
        headers.Set("Accept-Encoding", "identity");  // else it decompresses itself
    return headers;
}

/// Goes straight to the address that a secure direct name holds. The certificate has to be for the name all the same.
QNetworkRequest MakeRequest(const QUrl& url) {
    const QHostAddress number = NumberInName(url);
    if (number.isNull() || !IsReachedDirectly(url)) return QNetworkRequest(url);
    QUrl place = url;
    place.setHost(number.toString());
    QNetworkRequest request(place);
    request.setPeerVerifyName(url.host());
    request.setRawHeader("Host", url.authority(QUrl::FullyEncoded).section('@', -1).toLatin1());
    return request;
}

NetworkReply Start(const TavuHttpClient& client, const TavuHttpRequest& request, const HeaderTable& headers) {
    QNetworkRequest platform = MakeRequest(request.url);
    platform.setPriority(request.priority);
    platform.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);  // would not wait for slow readers
    // Cookies belong to the name that was asked, which need not be where the request goes. See `KeepCookies`, too.
    platform.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    platform.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    for (const auto& [name, value] : headers) platform.setRawHeader(name, value);

    // A large upload has a socket that could encrypt.
    if (request.url.scheme() == "https" || SizeOf(request.postData) >= LargeUpload::SmallestBody)
        Platform::KeepOpenSslToTheEnd();
    QNetworkAccessManager& manager = AccessManager(client);
    if (!request.cookies.isEmpty()) manager.cookieJar()->setCookiesFromUrl(request.cookies, request.url);
    if (const auto cookies = manager.cookieJar()->cookiesForUrl(request.url);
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
            // Qt begins a request with a body only in an event of its own, and takes no limit before. An answer without
            // an end, read without one, would keep the thread of all requests for ever.
            const auto limit = [reply] { reply->setReadBufferSize(readBufferSize); };
            QMetaObject::invokeMethod(reply, limit, Qt::QueuedConnection);
        }
    }
    reply->setReadBufferSize(readBufferSize);
    // The access manager takes its replies along when its thread ends.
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

/// Unless they are for a user who has gone meanwhile.
void KeepCookies(const TavuHttpClient& client, const QUrl& url, const QNetworkReply& reply, const UserSession& user) {
    if (user.IsOver()) return;
    const auto cookies = reply.header(QNetworkRequest::SetCookieHeader).value<QList<QNetworkCookie>>();
    AccessManager(client).cookieJar()->setCookiesFromUrl(cookies, url);
}

/// The account service has several hosts; to all others the same request means something else.
bool IsStrangerTo(const QUrl& asked, const QUrl& other) {
    return asked.host() != other.host() && !(MyTavuHosts::IsAuthenticatedMyTavuHost(asked.host()) &&
                                             MyTavuHosts::IsAuthenticatedMyTavuHost(other.host()));
}

/// Fails when the request must not go to its address (`RequestRules.h`), to which `redirector` has sent us.
Async::Task<> CheckAddressAsync(TavuHttpClient::Reader reader, TavuHttpRequest request, QUrl redirector,
                                std::stop_token token) {
    const QUrl& address = request.url;
    if (reader == TavuHttpClient::Reader::Server) {
        co_await CheckWayAsync(request.sender.value(), address, token);
    } else if (!redirector.isEmpty()) {
        if (redirector.host() != address.host())
            co_await CheckWayAsync(co_await FindSenderAsync(redirector, token), address, token);
    } else if (!request.isHostKnown && !IsWellKnown(address)) {
        co_await CheckWayAsync(request.sender ? *request.sender : SenderAt(address), address, token);
    }
}

/// Turns `request` into the one that a redirect asks for. False when the answer is none, or one not to be followed.
bool Follow(const QNetworkReply& reply, TavuHttpClient& client, TavuHttpRequest& request) {
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    const QUrl target = request.url.resolved(QUrl::fromEncoded(reply.rawHeader("Location")));
    const bool isRedirect = status == 301 || status == 302 || status == 303 || status == 307 || status == 308;
    if (!isRedirect || !reply.hasRawHeader("Location") || !UriSchemes::IsHttpOrHttps(target.scheme())) return false;
    if (IsHttpsScheme(request.url) && !IsHttpsScheme(target)) return false;

    // Another host cannot do what this one was to do, though the login page of a hotel's network says "200 OK" to
    // everything. And the body may hold a password, or what only this server may know.
    // Nor is a redirect a way to give orders to others.
    const bool isReading = request.method == HttpVerb::Get || request.method == HttpVerb::Head ||
                           request.method == HttpVerb::Options || status == 303;
    if ((!isReading || IsOrder(SafeToString(target))) && IsStrangerTo(request.url, target)) return false;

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
    request.cookies.clear();  // the access manager has them, and knows where they belong
    return true;
}

/// Says in the log and to the caller why no answer came. For `catch` blocks.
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
    std::stop_source timeout;
    const std::stop_callback end(exchange.Token(), [timeout]() mutable { timeout.request_stop(); });
    const std::function<void()> beginTimeoutAnew =
        Async::Throttled(client.timeout, Async::Clock::Current(), [timeout]() mutable { timeout.request_stop(); });
    beginTimeoutAnew();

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
            co_await CheckAddressAsync(client.reader, request, redirector, timeout.get_token());
            reply = Start(client, request, headers);
            if (request.postData)
                QObject::connect(reply.get(), &QNetworkReply::uploadProgress, exchange.Context(),
                                 [&](qint64 sent, qint64 size) {
                                     if (sent == 0) return;  // also at the end, whatever was sent
                                     beginTimeoutAnew();
                                     if (client.bodySent) client.bodySent(sent, size);
                                 });
            co_await HeadersAsync(reply, timeout.get_token());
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
            IsStrangerTo(asked, request.url) ? TavuHttpResponse::Sender::Stranger : TavuHttpResponse::Sender::Asked);
        Log("TavuHttpClient").Debug("Received {0} from {1}", response->StatusCode(), request.url);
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

}  // namespace TavuNet
