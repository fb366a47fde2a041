#include "CrashReportHelper.h"

#include "ExceptionText.h"
#include "SensitiveLogDataObfuscator.h"

#include <Async/Changes.h>

namespace TavuNet {

namespace {

std::atomic<std::shared_ptr<ICrashReportAdapter>>& InstalledAdapter() {
    static auto* const adapter = new std::atomic<std::shared_ptr<ICrashReportAdapter>>;  // never deleted
    return *adapter;
}

/// Writes the present exception to the log only: a breadcrumb or report about it would fail as well, again and again.
void LogOwnFailure(std::string_view operation) {
    const auto failure = std::current_exception();
    TavuTrace::Trace(TavuEventLevel::Error, "[CrashReportHelper] - {0} in {1}: {2}",
                     GetInnerExceptionChainText(failure), operation, GetMessage(failure));
}

/// Awaits a report for a caller that does not.
Async::Task<> LogFailureAsync(Async::Task<> report, const char* operation) {
    try {
        co_await report;
    } catch (...) {
        LogOwnFailure(operation);
    }
}

}  // namespace

void CrashReportHelper::SetCrashReportAdapter(std::shared_ptr<ICrashReportAdapter> adapter) {
    InstalledAdapter() = std::move(adapter);
}
std::shared_ptr<ICrashReportAdapter> CrashReportHelper::GetCrashReportAdapter() { return InstalledAdapter(); }

bool CrashReportHelper::IsEnabled() {
    const auto adapter = GetCrashReportAdapter();
    return adapter && adapter->IsInitialized();
}

void CrashReportHelper::SetRelease(const QString& release) {
    if (const auto adapter = GetCrashReportAdapter()) adapter->SetRelease(release);
}
void CrashReportHelper::SetEnvironment(const QString& environment) {
    if (const auto adapter = GetCrashReportAdapter()) adapter->SetEnvironment(environment);
}
void CrashReportHelper::SetUser(const QString& id, const QString& userName, const QString& eMail) {
    if (const auto adapter = GetCrashReportAdapter()) adapter->SetUser(id, userName, eMail);
}
void CrashReportHelper::SetDefaultTagValue(const QString& key, const std::optional<QString>& value) {
    if (const auto adapter = GetCrashReportAdapter()) adapter->SetDefaultTagValue(key, value);
}
void CrashReportHelper::SetDefaultExtraData(const QString& key, const std::optional<QString>& value) {
    if (const auto adapter = GetCrashReportAdapter()) adapter->SetDefaultExtraData(key, value);
}

void CrashReportHelper::LeaveBreadCrumb(std::string_view crumb) try {
    const auto adapter = GetCrashReportAdapter();
    if (adapter)
        adapter->LeaveBreadCrumb(QString::fromStdString(SensitiveLogDataObfuscator::Obscure(std::string(crumb))));
} catch (...) {
    LogOwnFailure("LeaveBreadCrumb");
}

void CrashReportHelper::LeaveFormattedBreadCrumb(TavuEventLevel level, const std::string& crumb) {
    TavuTrace::Trace(level, std::string_view(crumb));
    LeaveBreadCrumb(std::string_view(crumb));
}

void CrashReportHelper::LogException(std::exception_ptr exception, CrashReportTags tags, CrashReportExtra extra) {
    const Async::DetachedWork detached;
    static_cast<void>(LogFailureAsync(LogExceptionAsync(exception, tags, extra), "LogException"));
}

Async::Task<> CrashReportHelper::LogExceptionAsync(std::exception_ptr exception, CrashReportTags tags,
                                                   CrashReportExtra extra) {
    if (const auto adapter = GetCrashReportAdapter()) co_await adapter->LogExceptionAsync(exception, tags, extra);
}

void CrashReportHelper::LogLastException(std::exception_ptr exception) {
    if (const auto adapter = GetCrashReportAdapter()) adapter->LogLastException(exception);
}

void CrashReportHelper::LogMessage(QString message, CrashReportLogLevel level, CrashReportTags tags) {
    const Async::DetachedWork detached;
    static_cast<void>(LogFailureAsync(LogMessageAsync(message, level, tags), "LogMessage"));
}

Async::Task<> CrashReportHelper::LogMessageAsync(QString message, CrashReportLogLevel level, CrashReportTags tags) {
    if (const auto adapter = GetCrashReportAdapter()) co_await adapter->LogMessageAsync(message, level, tags);
}

Async::Task<> CrashReportHelper::FlushAsync() {
    if (const auto adapter = GetCrashReportAdapter()) co_await adapter->FlushAsync();
}

}  // namespace TavuNet
