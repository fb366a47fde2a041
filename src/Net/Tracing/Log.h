#pragma once

#include "CrashReportHelper.h"
#include "ExceptionText.h"
#include "TavuTrace.h"

#include <QLatin1StringView>

namespace TavuNet {

/// Writes lines that begin with the name of their source: "[SyncOperation] - Found 3 lists". Any thread.
///
///     constexpr Log syncLog{"SyncOperation"};
///     syncLog.Debug("Found {0} lists", count);
class Log {
public:
    constexpr explicit Log(std::string_view name) : name_(name) {}
    constexpr explicit Log(QLatin1StringView name) : name_(name.data(), std::size_t(name.size())) {}

    template <class... Arguments>
    void Verbose(fmt::format_string<const Arguments&...> format, const Arguments&... arguments) const {
        Write(TavuEventLevel::Verbose, format, arguments...);
    }
    template <class... Arguments>
    void Debug(fmt::format_string<const Arguments&...> format, const Arguments&... arguments) const {
        Write(TavuEventLevel::Debug, format, arguments...);
    }
    template <class... Arguments>
    void Info(fmt::format_string<const Arguments&...> format, const Arguments&... arguments) const {
        Write(TavuEventLevel::Info, format, arguments...);
    }
    template <class... Arguments>
    void Warning(fmt::format_string<const Arguments&...> format, const Arguments&... arguments) const {
        Write(TavuEventLevel::Warning, format, arguments...);
    }
    /// Also leaves a breadcrumb for crash reports, whatever the level.
    template <class... Arguments>
    void Error(fmt::format_string<const Arguments&...> format, const Arguments&... arguments) const {
        Write(TavuEventLevel::Error, format, arguments...);
    }
    template <class... Arguments>
    void Write(TavuEventLevel level, fmt::format_string<const Arguments&...> format,
               const Arguments&... arguments) const {
        if (level <= TavuTrace::Level() || level == TavuEventLevel::Error)
            WriteLine(level, TavuTrace::Format(format, fmt::make_format_args(arguments...)));
    }

    /// Called in a `catch` block with what was being done. The line adds the types of the exception and its causes, and
    /// its message: "[SyncOperation] - TavuException->TimeoutException moving the cache: no answer".
    template <class... Arguments>
    void Failed(fmt::format_string<const Arguments&...> doing, const Arguments&... arguments) const {
        Failed(std::current_exception(), TavuEventLevel::Error, doing, arguments...);
    }
    template <class... Arguments>
    void Failed(TavuEventLevel level, fmt::format_string<const Arguments&...> doing,
                const Arguments&... arguments) const {
        Failed(std::current_exception(), level, doing, arguments...);
    }
    template <class... Arguments>
    void Failed(const std::exception_ptr& failure, fmt::format_string<const Arguments&...> doing,
                const Arguments&... arguments) const {
        Failed(failure, TavuEventLevel::Error, doing, arguments...);
    }
    template <class... Arguments>
    void Failed(const std::exception_ptr& failure, TavuEventLevel level, fmt::format_string<const Arguments&...> doing,
                const Arguments&... arguments) const {
        Write(level, "{0} {1}: {2}", GetInnerExceptionChainText(failure),
              TavuTrace::Format(doing, fmt::make_format_args(arguments...)), GetMessage(failure));
    }

    /// A breadcrumb for crash reports, which is also a line at `level`.
    template <class... Arguments>
    void Crumb(TavuEventLevel level, fmt::format_string<const Arguments&...> format,
               const Arguments&... arguments) const {
        CrashReportHelper::LeaveBreadCrumb(level, "[{0}] - {1}", name_,
                                           TavuTrace::Format(format, fmt::make_format_args(arguments...)));
    }
    template <class... Arguments>
    void Crumb(fmt::format_string<const Arguments&...> format, const Arguments&... arguments) const {
        Crumb(TavuEventLevel::Verbose, format, arguments...);
    }

private:
    void WriteLine(TavuEventLevel level, const std::string& text) const;

    std::string_view name_;
};

}  // namespace TavuNet
