#include "HttpProxyRequestHandler.h"

#include "LocalProxyInfo.h"

#include <Net/Devices/Addresses.h>
#include <Net/Http/CookieParser.h>
#include <Net/Http/HttpStatus.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Tracing/Log.h>

#include <QUuid>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto userName = "local";

const QString& Password() {
    static const QString password = QUuid::createUuid().toString(QUuid::WithoutBraces);
    return password;
}

bool HasLineBreak(const QString& text) { return text.contains('\r') || text.contains('\n') || text.contains(QChar(0)); }

/// Turns a request of the player into one to the server that has the media.
TavuHttpRequest ToUpstream(TavuHttpRequest request, const QUrl& target, const QueryStringBuilder& options) {
    request.url = target;
    request.cookies = ParseCookies(options.Get("cookies"));
    // Placed last, since a later cookie replaces one of the same name.
    request.cookies += ParseCookies(QString::fromUtf8(request.headers.Get("Cookie")));
    if (options.Has("userAgent")) request.headers.Remove("User-Agent");
    // Hop-by-hop headers, and those that the client sets itself.
    for (const char* name : {"Host", "Connection", "Cookie", "Range", "Content-Length"}) request.headers.Remove(name);
    return request;
}

/// Passes the server's answer on while it arrives.
TavuHttpAnswer Relay(std::shared_ptr<TavuHttpResponse> response) {
    TavuHttpAnswer answer(response->StatusCode());
    answer.statusReason = response->StatusReason().toLatin1();
    answer.headers = response->Headers();
    for (const char* name : {"Connection", "Keep-Alive", "Transfer-Encoding"}) answer.headers.Remove(name);
    answer.relayed = std::move(response);
    return answer;
}

}  // namespace

QUrl LocalProxyInfo::ToUrl(const QUrl& url, bool sendTavuHeaders) const {
    const auto port = SelfServerPort();
    if (!port) return {};
    QueryStringBuilder options{{"url", SafeToString(url)}, {"username", userName}, {"password", Password()}};
    if (setUserAgent) options.Set("userAgent", *setUserAgent);
    if (!setCookies.isEmpty()) options.Set("cookies", setCookies);
    if (forceAcceptByteRanges) options.Set("forceAcceptByteRanges", "1");
    if (sendTavuHeaders) options.Set("sendTavuHeaders", "1");
    return ParseAddress(QStringLiteral("http://127.0.0.1:%1/proxy").arg(*port) + options.ToString());
}

bool HttpProxyRequestHandler::CanHandleRequest(const PathParser& path) const {
    return path.Segments().value(0) == "proxy";
}

Async::Task<TavuHttpAnswer> HttpProxyRequestHandler::HandleRequestAsync(TavuHttpRequest request,
                                                                        std::stop_token token) {
    const QueryStringBuilder options = request.Query();
    if (options.Get("username") != userName || options.Get("password") != Password()) {
        Log(Name()).Error("Invalid username or password parameter");
        co_return TavuHttpAnswer(403);
    }
    const QUrl target = ParseAddress(options.Get("url"));
    if (!UriSchemes::IsHttpOrHttps(target.scheme())) {
        Log(Name()).Error("Invalid url parameter");
        co_return TavuHttpAnswer(400);
    }
    if (HasLineBreak(options.Get("userAgent")) || HasLineBreak(options.Get("cookies"))) {
        Log(Name()).Error("Line breaks in the headers for {0}", target.host());
        co_return TavuHttpAnswer(400);
    }

    const TavuHttpClient client{.automaticDecompression = false,
                                .sendTavuHeaders = options.Get("sendTavuHeaders") == "1",
                                .userAgent = options.Get("userAgent").toUtf8(),
                                .acceptsWebPages = true};
    const auto response = co_await client.SendAsync(ToUpstream(std::move(request), target, options), token);
    Log(Name()).Debug("Server {0} returned {1}", target.host(), StatusName(response->StatusCode()));
    TavuHttpAnswer answer = Relay(response);
    if (options.Get("forceAcceptByteRanges") == "1") {
        answer.headers.Remove("Accept-Ranges");
        answer.headers.Add("Accept-Ranges", "bytes");
    }
    co_return answer;
}

}  // namespace Tavu
