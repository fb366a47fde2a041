#pragma once

#include <Async/Task.h>
#include <Platform/Process/Format.h>

#include <atomic>
#include <chrono>

namespace TavuNet {

class ITraceSink;
struct LockedLogFile;
enum class LogIdentifier;

enum class TavuEventLevel { Off = 0, Error = 1, Warning = 2, Info = 3, Debug = 4, Verbose = 5 };

/// The level as log lines show it: "WARNING".
std::string_view GetUpperName(TavuEventLevel level);

/// The log of this process. Any thread, any time; a message above the level costs a comparison.
///
///     TavuTrace::Info("Found {0}", server.Name());
///
/// Formats are checked when they are compiled. A text alone is written as it stands, braces included. Access tokens are
/// masked before a line goes anywhere. No call here throws or waits for the disk; only a thread that writes faster than
/// the disk takes is held back a little, and never the main thread.
class TavuTrace {
public:
    /// Begins the log file of this process; `sink` gets every line, too. A second call only sets the level.
    static void Initialize(LogIdentifier identifier, TavuEventLevel level, std::shared_ptr<ITraceSink> sink = {});
    /// Writes pending lines and ends the log. Later messages do no harm.
    static void Close();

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
        Error(std::string_view(Format(format, fmt::make_format_args(arguments...))));
    }
    template <class... Arguments>
    static void Trace(TavuEventLevel level, fmt::format_string<const Arguments&...> format,
                      const Arguments&... arguments) {
        if (level <= Level()) Write(level, Format(format, fmt::make_format_args(arguments...)));
    }

    static void Verbose(std::string_view message) { Trace(TavuEventLevel::Verbose, message); }
    static void Debug(std::string_view message) { Trace(TavuEventLevel::Debug, message); }
    static void Info(std::string_view message) { Trace(TavuEventLevel::Info, message); }
    static void Warning(std::string_view message) { Trace(TavuEventLevel::Warning, message); }
    static void Error(std::string_view message);
    static void Trace(TavuEventLevel level, std::string_view message) {
        if (level <= Level()) Write(level, std::string(message));
    }

    /// The temporary level while there is one, else the default.
    static TavuEventLevel Level() {
        const auto temporary = temporaryOverrideLevel_.load(std::memory_order_relaxed);
        return temporary != TavuEventLevel::Off ? temporary : defaultLevel_.load(std::memory_order_relaxed);
    }
    static bool IsVerboseEnabled() { return Level() > TavuEventLevel::Debug; }

    static TavuEventLevel DefaultLevel() { return defaultLevel_; }
    /// From now on the file takes this level and no more, also while a temporary one is set.
    static void SetDefaultLevel(TavuEventLevel level);
    static TavuEventLevel TemporaryOverrideLevel() { return temporaryOverrideLevel_; }
    /// `Off` ends it.
    static void SetTemporaryOverrideLevel(TavuEventLevel level);
    /// Lets the file take the present `Level()` again.
    static void EnableListener();

    /// Ends when all lines so far are in the file; fails when they cannot be written.
    static Async::Task<> FlushAsync();
    /// The same for the last moments of a process: blocks, needs no event loop. False when that fails or takes longer
    /// than `limit`.
    static bool FlushNow(std::chrono::milliseconds limit);

    /// The folder with all log files; fails when there is none.
    static Async::Task<QString> GetStorageFolderAsync();
    /// None when there is no such file. This and the next fail before `Initialize`.
    static Async::Task<std::optional<LockedLogFile>> GetLockedLogFileAsync(LogIdentifier identifier);
    /// The whole file with the lines so far.
    static Async::Task<std::optional<QByteArray>> CopyLogAsync(LogIdentifier identifier);

    /// Never throws: a format that does not fit its arguments is returned as it is.
    static std::string Format(fmt::string_view format, fmt::format_args arguments);

private:
    static void Write(TavuEventLevel level, std::string message);

    static inline std::atomic<TavuEventLevel> defaultLevel_ = TavuEventLevel::Off;
    static inline std::atomic<TavuEventLevel> temporaryOverrideLevel_ = TavuEventLevel::Off;
};

}  // namespace TavuNet
