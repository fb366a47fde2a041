#pragma once

#include "Log.h"
#include "RelativeClock.h"

namespace TavuNet {

/// Logs how long a block took, as the last argument of the format:
///
///     const StopwatchTrace trace(managerLog, TavuEventLevel::Debug, "Refresh of {0} took {1}", name);
class StopwatchTrace {
public:
    template <class... Arguments>
    StopwatchTrace(const Log& log, TavuEventLevel level,
                   fmt::format_string<const Arguments&..., const std::string&> format, Arguments... arguments)
        : write_([=](const std::string& elapsed) { log.Write(level, format, arguments..., elapsed); }) {}
    StopwatchTrace(const StopwatchTrace&) = delete;
    ~StopwatchTrace();

private:
    std::function<void(const std::string& elapsed)> write_;
    std::chrono::nanoseconds start_ = RelativeClock::ElapsedTime();
};

}  // namespace TavuNet
