#include "CrashClient.h"

#include "CrashStorageClient.h"
#include "DesktopPlatformClient.h"

#include <Async/Scope.h>
#include <Async/Thread.h>
#include <Async/Together.h>
#include <Platform/Network/OpenSsl.h>
#include <Platform/Process/Format.h>

#include <QNetworkAccessManager>
#include <QNetworkReply>

#include <algorithm>
#include <random>

namespace CrashClient {

namespace {

constexpr std::size_t sendsAtATime = 4;
constexpr std::chrono::seconds sendLimit(5);

QByteArray Authentication(const Dsn& dsn, const Async::Clock& clock) {
    const auto now = std::chrono::duration_cast<std::chrono::seconds>(clock.Now().time_since_epoch());
    return QByteArray::fromStdString(fmt::format(
        "Sentry sentry_version={0}, sentry_client={1}, sentry_timestamp={2}, sentry_key={3}, sentry_secret={4}", 4,
        DesktopPlatformClient::platformUserAgent, now.count(), dsn.publicKey, dsn.privateKey));
}

void Set(CrashTexts& entries, const QString& key, const std::optional<QString>& value) {
    if (value) entries[key] = *value;
    else entries.remove(key);
}

}  // namespace

struct CrashClient::Flush {
    QNetworkAccessManager service;
    QStringList waiting;
};

CrashClient::CrashClient(Dsn dsn, Scrub scrub, Async::Clock& clock)
    : dsn_(std::move(dsn)), authentication_(Authentication(dsn_, clock)), scrub_(std::move(scrub)), clock_(clock) {
    context_.project = dsn_.projectID;
}

void CrashClient::SetRelease(const QString& release) {
    std::scoped_lock lock(mutex_);
    context_.release = release;
}

void CrashClient::SetEnvironment(const QString& environment) {
    std::scoped_lock lock(mutex_);
    context_.environment = environment;
}

void CrashClient::SetUser(const CrashUser& user) {
    std::scoped_lock lock(mutex_);
    context_.user = user;
}

void CrashClient::SetDefaultTag(const QString& key, const std::optional<QString>& value) {
    std::scoped_lock lock(mutex_);
    Set(context_.tags, key, value);
}

void CrashClient::SetDefaultExtra(const QString& key, const std::optional<QString>& value) {
    std::scoped_lock lock(mutex_);
    Set(context_.extra, key, value);
}

CrashContext CrashClient::Context(const CrashTexts& tags, const CrashTexts& extra) const {
    std::unique_lock lock(mutex_);
    CrashContext context = context_;
    lock.unlock();
    const CrashTexts defaultTags = std::exchange(context.tags, tags),
                     defaultExtra = std::exchange(context.extra, extra);
    context.tags.insert(defaultTags);
    context.extra.insert(defaultExtra);
    return context;
}

Async::Task<> CrashClient::CaptureExceptionAsync(std::exception_ptr exception, CrashTexts tags, CrashTexts extra) {
    return StoreAsync([&] { return GeneratePayload(exception, CrashLogLevel::Error, Context(tags, extra), scrub_); });
}

Async::Task<> CrashClient::CaptureMessageAsync(QString message, CrashLogLevel level, CrashTexts tags,
                                               CrashTexts extra) {
    return StoreAsync([&] { return GeneratePayload(message, level, Context(tags, extra), scrub_); });
}

/// Calls `make` before it returns, so that `make` may refer to the caller's variables.
template <class Make>
Async::Task<> CrashClient::StoreAsync(Make make) {
    try {
        const CrashPayload payload = make();
        {
            std::scoped_lock lock(mutex_);
            unstored_[payload.eventId] = payload.json;
        }
        const auto storing =
            Async::RunInBackground([payload] { CrashStorageClient::StoreException(payload.eventId, payload.json); });
        co_await storing.Ended();
        {
            std::scoped_lock lock(mutex_);
            unstored_.remove(payload.eventId);
        }
        co_await storing;
    } catch (...) {  // not reported, since that would fail again
    }
}

void CrashClient::CaptureLastException(const std::exception_ptr& exception, const CrashTexts& extra) {
    try {
        const auto last = GeneratePayload(exception, CrashLogLevel::Error, Context({}, extra), scrub_);
        CrashStorageClient::StoreException(last.eventId, last.json);
        std::unique_lock lock(mutex_);
        const auto unstored = unstored_;
        lock.unlock();
        for (const auto& [eventId, report] : unstored.asKeyValueRange())
            CrashStorageClient::StoreException(eventId, report);
    } catch (...) {  // the process ends, so nobody could handle this
    }
}

Async::Task<> CrashClient::FlushAsync() {
    try {
        co_await Async::RunAt(home_, [this] { return SendStoredAsync(Token()); });
    } catch (...) {  // what was not sent is still stored
    }
}

Async::Task<> CrashClient::SendStoredAsync(std::stop_token token) {
    const auto turn = co_await sending_.Obtain(token);  // or two flushes would send the same reports
    QStringList waiting = co_await Async::RunInBackground(&CrashStorageClient::ListStoredExceptions);
    if (waiting.isEmpty()) co_return;
    // In random order, so that reports which the service never accepts do not come before the others every time.
    std::ranges::shuffle(waiting, std::mt19937(std::random_device()()));
    Platform::KeepOpenSslToTheEnd();
    const auto flush = std::make_shared<Flush>();
    flush->waiting = waiting;
    std::vector<Async::Task<>> senders;
    while (senders.size() < sendsAtATime) senders.push_back(SendWaitingAsync(flush, token));
    co_await Async::All(std::move(senders));
}

/// Sends one report after the other until the service does not accept one. Once all senders have stopped, the service
/// gets no request before the next flush.
Async::Task<> CrashClient::SendWaitingAsync(std::shared_ptr<Flush> flush, std::stop_token token) {
    while (!flush->waiting.isEmpty()) {
        const QString eventId = flush->waiting.takeFirst();
        const auto report =
            co_await Async::RunInBackground([eventId] { return CrashStorageClient::GetPayloadById(eventId); });
        if (!report) continue;
        if (!co_await SendAsync(flush, *report, token)) break;
        co_await Async::RunInBackground([eventId] { CrashStorageClient::DeleteStoredException(eventId); });
    }
}

/// Whether the service has accepted the report. Only the status tells that; the body is of no use to us.
Async::Task<bool> CrashClient::SendAsync(std::shared_ptr<Flush> flush, QByteArray report, std::stop_token token) {
    QNetworkRequest request(dsn_.sentryUri);
    request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json; charset=utf-8");
    request.setRawHeader("X-Sentry-Auth", authentication_);
    // The secret must not go to the target of a redirect.
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    const std::unique_ptr<QNetworkReply> reply(flush->service.post(request, report));

    Async::Scope wait(token);
    wait.EndAfter(sendLimit, clock_);
    co_await Async::Emitted(reply.get(), &QNetworkReply::finished, wait.Token()).Ended();
    co_return reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() / 100 == 2;
}

}  // namespace CrashClient
