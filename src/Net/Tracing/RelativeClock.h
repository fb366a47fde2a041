#pragma once

#include <chrono>

namespace TavuNet {

/// The time since its first use in this process, unaffected by changes of the system time. Any thread.
struct RelativeClock {
    static std::chrono::nanoseconds ElapsedTime() {
        static const auto start = std::chrono::steady_clock::now();
        return std::chrono::steady_clock::now() - start;
    }
};

}  // namespace TavuNet
