#pragma once

#include "RelativeClock.h"
#include "TavuTrace.h"

namespace TavuNet {

/// Logs how long a block took, as the last argument of the format:
///
///     const StopwatchTrace trace(TavuEventLevel::Debug, "[{0}] - Refresh of {1} took {2}", "TavuServerManager", name);
class StopwatchTrace {
public:
    template <class... Arguments>
    StopwatchTrace(TavuEventLevel level, fmt::format_string<const Arguments&..., const std::string&> format,
                   Arguments... arguments)
        : write_([=](const std::string& elapsed) { TavuTrace::Trace(level, format, arguments..., elapsed); }) {}
    StopwatchTrace(const StopwatchTrace&) = delete;
    ~StopwatchTrace();

private:
    std::function<void(const std::string& elapsed)> write_;
    std::chrono::nanoseconds start_ = RelativeClock::ElapsedTime();
};

}  // namespace TavuNet
