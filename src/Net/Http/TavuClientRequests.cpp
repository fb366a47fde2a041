#include "NetworkReply.h"
#include "Paths.h"
#include "QueryString.h"
#include "TavuClient.h"
#include "TavuHeaders.h"
#include "UnreadableAnswer.h"

#include <Async/Thread.h>
#include <Async/Together.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>

#include <fmt/chrono.h>

namespace TavuNet {

namespace {

using namespace std::chrono_literals;

constexpr Log clientLog{"TavuClient"};

auto Seconds(std::chrono::milliseconds time) { return std::chrono::round<std::chrono::seconds>(time); }

TavuHttpRequest MakeRequest(const TavuClient& client, HttpVerb verb, const QString& path,
                            const RequestOptions& options) {
    Invariant::Assert(!path.isEmpty(), "a request has a path");
    TavuHttpRequest request{
        .method = verb, .url = ParseAddress(client.MakeAbsoluteUrl(path)), .postData = options.body};
    if (request.url.isEmpty()) throw TavuException("Invalid path: " + path);
    // Friends choose the names of their shared servers themselves, so these may resolve to any address.
    const auto& connection = client.Connection();
    request.isHostKnown = request.url.host() == connection.address.host() && !connection.isNamedByOthers &&
                          connection.ownership != ConnectionOwnership::Shared;
    if (!request.isHostKnown) request.referrer = ReferrerOf(connection);
    if (options.range.begin) {
        if (options.range.end <= options.range.begin) throw std::logic_error("The range has no end");
        request.rangeBegin = options.range.begin;
        request.rangeEnd = options.range.end - 1;
    }
    return request;
}

void EnsureHasAccess(const TavuClient& client) {
    const auto device = TavuServerManager::Published()->FindDevice(client.Connection());
    if (device && !MayBeAsked(*device, client.Connection()))
        throw TavuHttpException(401, QObject::tr("%1 has no secure connection").arg(device->name));
}

Async::Task<TavuClient::Response> Send(TavuClient client, TavuHttpClient http, TavuHttpRequest request,
                                       std::stop_token token, std::source_location caller) {
    EnsureHasAccess(client);
    try {
        const auto response = co_await http.SendAsync(request, token);
        client.Connection().InformCommunicationSuccessful();
        co_return response;
    } catch (const std::exception& failure) {  // also when canceled: maybe no answer came
        client.Connection().ForgetLastSuccessfulCommunication();
        const auto chain = GetInnerExceptionChainText(std::current_exception());
        if (IsTimeoutException(std::current_exception()))
            CrashReportHelper::LeaveBreadCrumb(
                "{0} after {1:%T} in TavuClient.SendAsync({2}) (caller line number {3}): {4}", chain,
                Seconds(http.timeout), request.url, caller.line(), failure.what());
        else if (!IsOperationCanceledException(std::current_exception()))
            CrashReportHelper::LeaveBreadCrumb("{0} in TavuClient.SendAsync({1}) (caller line number {2}): {3}", chain,
                                               request.url, caller.line(), failure.what());
        throw;
    }
}

Async::Task<TavuClient::Response> Send(TavuClient client, HttpVerb verb, QString path, RequestOptions options,
                                       std::stop_token token, std::source_location caller) {
    co_await client.IdentifyServerAsync(token);
    TavuHttpRequest request = MakeRequest(client, verb, path, options);
    request.headers = options.headers;
    if (!options.rawEncoding.isEmpty()) request.headers.Add("Accept-Encoding", options.rawEncoding);
    const TavuHttpClient http{.timeout = options.timeout.value_or(client.Timeout()),
                              .automaticDecompression = options.rawEncoding.isEmpty(),
                              .followRedirects = options.followRedirects,
                              .bodySent = options.bodySent};
    co_return co_await Send(client, http, std::move(request), token, caller);
}

Async::Task<> Identify(TavuClient client, std::stop_token token) {
    if (!MustBeIdentified(client.Connection())) co_return;
    const auto connection = std::make_shared<TavuConnection>(client.Connection());
    const bool isThere =
        co_await Async::RunAt(Async::Home::Main(), [connection, token] { return connection->IdentifyAsync(token); });
    if (isThere) co_return;
    const HttpRequestException failure(QNetworkReply::ConnectionRefusedError, "Another device has this address");
    throw TavuException(failure.what(), std::make_exception_ptr(failure));  // as if the server were off
}

DocumentSender SenderOf(const QUrl& url) {
    const bool isAccount = IsSecure(url) && MyTavuHosts::IsAuthenticatedMyTavuHost(url.host());
    return isAccount ? DocumentSender::AccountService : DocumentSender::Anybody;
}

/// Fails for an answer that is no XML document, and logs how it begins.
Async::Task<> RejectAsync(TavuClient::Response response, std::stop_token token) {
    QByteArray begin;
    try {
        begin = co_await response->ReadAsync(1024, token);
    } catch (const TavuException& failure) {
        begin = failure.what();
    }
    clientLog.Error("Invalid response: {0}", QString::fromUtf8(begin).left(256));
    throw TavuException("Invalid response (" + response->ContentType() + ')');
}

Async::Task<TavuClient::Container> Parse(TavuClient client, QString path, QUrl url, TavuClient::Response response,
                                         std::stop_token token) {
    co_await response->ThrowIfUnsuccessfulAsync(token);
    if (!response->ContentType().isEmpty() && !response->IsXml()) co_await RejectAsync(response, token);
    QByteArray text = co_await response->ReadContentAsync(Document::MaximumSize, token);
    try {
        const auto container =
            co_await Async::RunInBackground([client = std::make_shared<const TavuClient>(client), path,
                                             text = std::move(text), sender = SenderOf(response->Url())]() mutable {
                return TavuContainer::FromXml(std::move(client), path, std::move(text), sender);
            });
        clientLog.Verbose("Container from {0} has {1} child item(s)", url, container->Get("size"));
        co_return container;
    } catch (const std::exception& failure) {
        Async::ThrowIfCanceled(token);  // the caller no longer waits for the document
        if (dynamic_cast<const XmlException*>(&failure)) ThrowUnreadableAnswer(clientLog);
        throw;
    }
}

Async::Task<TavuClient::Container> Download(TavuClient client, HttpVerb verb, QString path, RequestOptions options,
                                            std::stop_token token, std::source_location caller) {
    co_await client.IdentifyServerAsync(token);
    TavuHttpRequest request = MakeRequest(client, verb, path, options);
    request.priority = QNetworkRequest::HighPriority;
    if (client.IsMyTavu()) request.headers.Add("Accept", "text/xml");
    for (const auto& [name, value] : options.headers) request.headers.Set(name, value);

    const TavuHttpClient http{.timeout = options.timeout.value_or(client.Timeout())};
    const auto timeout = std::max<std::chrono::milliseconds>(http.timeout, 2s);
    try {
        const auto response = co_await Send(client, http, request, token, caller);
        Async::Scope reading(token);
        const auto container = Parse(client, path, request.url, response, reading.Token());
        co_await Async::First(container, Async::Clock::Current().DelayAsync(timeout, reading.Token()));
        if (container.IsDone()) co_return co_await container;
    } catch (TavuHttpException& failure) {
        failure.connection = std::make_shared<TavuConnection>(client.Connection());
        throw;
    }

    clientLog.Warning("Timeout parsing container after {0:%T} from {1}", Seconds(timeout), request.url);
    const auto message = fmt::format("Timeout after {0:%T} in TavuClient.ParseContainerAsync (caller line number {1})",
                                     Seconds(timeout), caller.line());
    co_await CrashReportHelper::LogMessageAsync(QString::fromStdString(message), CrashReportLogLevel::Debug,
                                                {{"path", path}});
    throw TavuException(TimeoutException().what(), std::make_exception_ptr(TimeoutException()));
}

Async::Task<TavuClient::Container> DownloadIndirect(TavuClient client, QString path, QString postUrl,
                                                    std::stop_token token, std::source_location caller) {
    if (postUrl.isEmpty()) co_return co_await client.GetContainerAsync(path, token, caller);

    // The page may only be posted to the server that asked for it: the path might be a command to another device.
    const QUrl target = ParseAddress(path), outside = ParseAddress(postUrl);
    const bool isItsOwn = target.isEmpty() || target.host() == client.Address().host() ||
                          (client.IsMyTavu() && MyTavuHosts::IsTheNodeHost(target.host()));
    if (!isItsOwn) throw TavuException("Invalid path: " + path);
    if (outside.isEmpty()) throw TavuException("Invalid path: " + postUrl);
    const TavuHttpClient http{.timeout = client.Timeout(),
                              .sendTavuHeaders = MyTavuHosts::IsMyTavuHost(outside.host()),
                              .reader = TavuHttpClient::Reader::Server,
                              .acceptsWebPages = true};
    // Fetch nothing for the server that it could not reach itself, and nothing from this machine, which may be for the
    // user alone.
    const NetworkPlace place = (co_await FindPlacesAsync(client.Address(), token)).farthest;
    const Referrer server{.place = std::max(place, NetworkPlace::HomeNetwork)};
    const auto response = co_await http.SendAsync({.url = outside, .referrer = server}, token);
    co_await response->ThrowIfUnsuccessfulAsync(token);
    Async::Scope reading(token);
    const auto text = response->ReadContentAsStringAsync(Document::MaximumSize, reading.Token());
    co_await Async::First(text, Async::Clock::Current().DelayAsync(http.timeout, reading.Token()));
    if (!text.IsDone())
        throw TavuException("Timeout connecting to server " + outside.host(),
                            std::make_exception_ptr(TimeoutException()));

    QByteArray body;
    HeaderTable headers = response->Headers();
    headers.Remove("Set-Cookie");
    for (const auto& [name, value] : headers) body += name + ": " + value + "\r\n";
    body += "\r\n" + (co_await text).toUtf8();
    co_return co_await client.PostContainerAsync(ToFullUrl(path, {{"postURL", postUrl}}), ToDevice(body), token,
                                                 caller);
}

}  // namespace

Async::Task<> TavuClient::IdentifyServerAsync(std::stop_token token) const { return Identify(*this, token); }

Async::Task<TavuClient::Response> TavuClient::SendAsync(HttpVerb verb, QString path, RequestOptions options,
                                                        std::stop_token token, Caller caller) const {
    return Send(*this, verb, std::move(path), std::move(options), std::move(token), caller);
}

Async::Task<TavuClient::Container> TavuClient::DownloadContainerAsync(HttpVerb verb, QString path,
                                                                      RequestOptions options, std::stop_token token,
                                                                      Caller caller) const {
    return Download(*this, verb, std::move(path), std::move(options), std::move(token), caller);
}

Async::Task<TavuClient::Container> TavuClient::GetContainerAsync(QString path, int start, int size,
                                                                 std::stop_token token, Caller caller) const {
    const HeaderTable window{{TavuHeaders::XTavuContainerStart, QByteArray::number(start)},
                             {TavuHeaders::XTavuContainerSize, QByteArray::number(size)}};
    return DownloadContainerAsync(HttpVerb::Get, std::move(path), {.headers = window}, std::move(token), caller);
}

Async::Task<TavuClient::Container> TavuClient::DownloadIndirectContainerAsync(QString path, QString postUrl,
                                                                              std::stop_token token,
                                                                              Caller caller) const {
    return DownloadIndirect(*this, std::move(path), std::move(postUrl), std::move(token), caller);
}

}  // namespace TavuNet
