#pragma once

#include <Async/Clock.h>

#include <algorithm>

namespace TavuNet {

/// A time limit that starts when the object is created.
class TimeoutHelper {
public:
    TimeoutHelper(std::chrono::milliseconds timeout, const Async::Clock& clock)
        : clock_(&clock), end_(clock.Uptime() + timeout) {}

    /// Never less than zero.
    std::chrono::milliseconds Remaining() const {
        return std::max(end_ - clock_->Uptime(), std::chrono::milliseconds::zero());
    }

private:
    const Async::Clock* clock_;
    std::chrono::milliseconds end_;
};

}  // namespace TavuNet
