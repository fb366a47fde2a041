#include "SentryAdapter.h"

#include "AsyncSynchronizationContext.h"
#include "UnhandledErrors.h"

#include <Async/Thread.h>
#include <CrashClient/CrashStorageClient.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/SensitiveLogDataObfuscator.h>

#include <stdexcept>

namespace Tavu {

namespace {

constexpr std::size_t maximumBreadcrumbs = 20;
/// In characters. An error message can hold a whole stack trace, and a report must have room for all breadcrumbs.
constexpr int maximumCrumb = 1000;

CrashClient::CrashLogLevel GetCrashLogLevel(TavuNet::CrashReportLogLevel level) {
    using TavuNet::CrashReportLogLevel;
    switch (level) {
        case CrashReportLogLevel::Debug: return CrashClient::CrashLogLevel::Debug;
        case CrashReportLogLevel::Info: return CrashClient::CrashLogLevel::Info;
        case CrashReportLogLevel::Warning: return CrashClient::CrashLogLevel::Warning;
        case CrashReportLogLevel::Error: return CrashClient::CrashLogLevel::Error;
        case CrashReportLogLevel::Invalid: break;
    }
    throw std::out_of_range(fmt::format("level: {0}", static_cast<int>(level)));
}

}  // namespace

void SentryAdapter::Initialize(const QString& dsn) {
    const auto client = Async::Make<CrashClient::CrashClient>(
        CrashClient::Dsn(dsn), TavuNet::SensitiveLogDataObfuscator::Obscure, Async::Clock::Current());
    static_cast<void>(client->FlushAsync());
    TavuNet::CrashReportHelper::SetCrashReportAdapter(std::make_shared<SentryAdapter>(client));
}

void SentryAdapter::Forbid() {
    TavuNet::CrashReportHelper::SetCrashReportAdapter(nullptr);
    static_cast<void>(Async::RunInBackground(&CrashClient::CrashStorageClient::DeleteStoredExceptions));
}

void SentryAdapter::EnsureAsyncHandlerContextRegistered() {
    TavuNet::Invariant::Assert(Async::Home::IsDeclared(),
                               "The method has been called too early in the initialization sequence.");
    AsyncSynchronizationContext::Register();
    Async::unobservedFailure = &UnhandledErrors::LogUnobserved;
}

void SentryAdapter::SetUser(const QString& id, const QString& userName, const QString& eMail) {
    client_->SetUser({id, userName, eMail});
}

void SentryAdapter::SetDefaultExtraData(const QString& key, const std::optional<QString>& value) {
    client_->SetDefaultExtra(key, value);
}

void SentryAdapter::SetDefaultTagValue(const QString& key, const std::optional<QString>& value) {
    client_->SetDefaultTag(key, value);
}

void SentryAdapter::LeaveBreadCrumb(const QString& crumb) {
    const auto now = QDateTime::currentDateTimeUtc();
    std::scoped_lock lock(mutex_);
    breadcrumbs_.push_back({now, crumb.left(maximumCrumb)});
    if (breadcrumbs_.size() > maximumBreadcrumbs) breadcrumbs_.pop_front();
}

TavuNet::CrashReportExtra SentryAdapter::Breadcrumbs() const {
    QString trail;
    std::scoped_lock lock(mutex_);
    for (const auto& [timestamp, crumb] : breadcrumbs_)
        trail += timestamp.toString("yyyy-MM-dd HH:mm:ss") + ": " + crumb + "\r\n";
    return {{"Tavu Breadcrumbs", trail}};
}

Async::Task<> SentryAdapter::LogMessageAsync(QString message, TavuNet::CrashReportLogLevel level,
                                             TavuNet::CrashReportTags tags) {
    return client_->CaptureMessageAsync(message, GetCrashLogLevel(level), tags, Breadcrumbs());
}

Async::Task<> SentryAdapter::LogExceptionAsync(std::exception_ptr exception, TavuNet::CrashReportTags tags,
                                               TavuNet::CrashReportExtra extra) {
    auto all = Breadcrumbs();
    all.insert(extra);
    return client_->CaptureExceptionAsync(exception, tags, all);
}

void SentryAdapter::LogLastException(std::exception_ptr exception) {
    client_->CaptureLastException(exception, Breadcrumbs());
}

}  // namespace Tavu
