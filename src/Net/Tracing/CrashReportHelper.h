#pragma once

#include "TavuTrace.h"

#include <QMap>

#include <exception>
#include <memory>
#include <optional>

namespace TavuNet {

enum class CrashReportLogLevel { Invalid = 0, Debug = 1, Info = 2, Warning = 3, Error = 4 };

using CrashReportTags = QMap<QString, QString>;
using CrashReportExtra = QMap<QString, QString>;

/// The crash client behind `CrashReportHelper` while crash reporting is on. Any thread.
class ICrashReportAdapter {
public:
    virtual ~ICrashReportAdapter() = default;

    virtual bool IsInitialized() const = 0;
    virtual void SetRelease(const QString& release) = 0;
    virtual void SetEnvironment(const QString& environment) = 0;
    virtual void SetUser(const QString& id, const QString& userName, const QString& eMail) = 0;
    virtual void LeaveBreadCrumb(const QString& crumb) = 0;
    /// Without a value, removes the entry.
    virtual void SetDefaultExtraData(const QString& key, const std::optional<QString>& value) = 0;
    virtual void SetDefaultTagValue(const QString& key, const std::optional<QString>& value) = 0;
    virtual Async::Task<> LogMessageAsync(QString message, CrashReportLogLevel level, CrashReportTags tags) = 0;
    virtual Async::Task<> LogExceptionAsync(std::exception_ptr exception, CrashReportTags tags,
                                            CrashReportExtra extra) = 0;
    /// Stores the report before it returns: for a process that is about to end.
    virtual void LogLastException(std::exception_ptr exception) = 0;
    virtual Async::Task<> FlushAsync() = 0;
};

/// Reports failures and notable messages, with breadcrumbs of what happened before. Any thread. Does nothing while
/// crash reporting is off, so callers need not check.
class CrashReportHelper {
public:
    static void SetCrashReportAdapter(std::shared_ptr<ICrashReportAdapter> adapter);
    static std::shared_ptr<ICrashReportAdapter> GetCrashReportAdapter();
    static bool IsEnabled();

    static void SetRelease(const QString& release);
    static void SetEnvironment(const QString& environment);
    static void SetUser(const QString& id, const QString& userName = {}, const QString& eMail = {});
    static void SetDefaultTagValue(const QString& key, const std::optional<QString>& value);
    static void SetDefaultExtraData(const QString& key, const std::optional<QString>& value);

    /// What the user or the system just did; each report contains the latest breadcrumbs. Tokens are masked.
    static void LeaveBreadCrumb(std::string_view crumb);
    /// The same, and writes the crumb to the log at `level`.
    template <class... Arguments>
    static void LeaveBreadCrumb(TavuEventLevel level, fmt::format_string<const Arguments&...> format,
                                const Arguments&... arguments) {
        if (level > TavuTrace::Level() && !GetCrashReportAdapter()) return;
        LeaveFormattedBreadCrumb(level, TavuTrace::Format(format, fmt::make_format_args(arguments...)));
    }
    template <class First, class... Rest>
    static void LeaveBreadCrumb(fmt::format_string<const First&, const Rest&...> format, const First& first,
                                const Rest&... rest) {
        LeaveBreadCrumb(TavuEventLevel::Verbose, format, first, rest...);
    }

    static void LogException(std::exception_ptr exception, CrashReportTags tags = {}, CrashReportExtra extra = {});
    static Async::Task<> LogExceptionAsync(std::exception_ptr exception, CrashReportTags tags = {},
                                           CrashReportExtra extra = {});
    static void LogLastException(std::exception_ptr exception);
    static void LogMessage(QString message, CrashReportLogLevel level, CrashReportTags tags = {});
    static Async::Task<> LogMessageAsync(QString message, CrashReportLogLevel level, CrashReportTags tags = {});
    /// Sends the stored reports.
    static Async::Task<> FlushAsync();

private:
    static void LeaveFormattedBreadCrumb(TavuEventLevel level, const std::string& crumb);
};

}  // namespace TavuNet
