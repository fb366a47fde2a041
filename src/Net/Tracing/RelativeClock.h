#pragma once

#include <chrono>

namespace TavuNet {

/// The time since this process first asked for it, whatever happens to the clock on the wall. Any thread.
struct RelativeClock {
    static std::chrono::nanoseconds ElapsedTime() {
        static const auto start = std::chrono::steady_clock::now();
        return std::chrono::steady_clock::now() - start;
    }
};

}  // namespace TavuNet
