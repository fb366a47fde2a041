#pragma once

#include <Async/Task.h>
#include <Platform/Format.h>

namespace TavuNet {

enum class TavuEventLevel { Off = 0, Error = 1, Warning = 2, Info = 3, Debug = 4, Verbose = 5 };

/// The log of this process. Any thread, any time; a message above the level costs a comparison.
///
///     TavuTrace::Info("[{0}] - Found {1}", "TavuServerManager", server.Name());
///
/// Formats are checked when they are compiled. A text alone is written as it stands, braces included.
class TavuTrace {
public:
    template <class... Arguments>
    static void Verbose(fmt::format_string<const Arguments&...> format, const Arguments&... arguments) {
        Trace(TavuEventLevel::Verbose, format, arguments...);
    }
    template <class... Arguments>
    static void Debug(fmt::format_string<const Arguments&...> format, const Arguments&... arguments) {
        Trace(TavuEventLevel::Debug, format, arguments...);
    }
    template <class... Arguments>
    static void Info(fmt::format_string<const Arguments&...> format, const Arguments&... arguments) {
        Trace(TavuEventLevel::Info, format, arguments...);
    }
    template <class... Arguments>
    static void Warning(fmt::format_string<const Arguments&...> format, const Arguments&... arguments) {
        Trace(TavuEventLevel::Warning, format, arguments...);
    }
    /// Also leaves a breadcrumb for crash reports, whatever the level.
    template <class... Arguments>
    static void Error(fmt::format_string<const Arguments&...> format, const Arguments&... arguments) {
        Error(std::string_view(fmt::format(format, arguments...)));
    }
    template <class... Arguments>
    static void Trace(TavuEventLevel level, fmt::format_string<const Arguments&...> format,
                      const Arguments&... arguments) {
        if (level <= Level()) Trace(level, std::string_view(fmt::format(format, arguments...)));
    }

    static void Verbose(std::string_view message) { Trace(TavuEventLevel::Verbose, message); }
    static void Debug(std::string_view message) { Trace(TavuEventLevel::Debug, message); }
    static void Info(std::string_view message) { Trace(TavuEventLevel::Info, message); }
    static void Warning(std::string_view message) { Trace(TavuEventLevel::Warning, message); }
    static void Error(std::string_view message);
    static void Trace(TavuEventLevel level, std::string_view message);

    static TavuEventLevel Level();
};

}  // namespace TavuNet
