#pragma once

#include <Async/Clock.h>

#include <optional>

namespace Tavu {

/// Counts how long people look around among photos, as players count how long they play. For the usage metrics.
class PhotoViewingTime {
public:
    void Start() { since_ = Async::Clock::Current().Uptime(); }
    /// Notes down the time since the last call, for the case that there is no other.
    void Save();
    void Stop() {
        Save();
        since_.reset();
    }

private:
    std::optional<std::chrono::milliseconds> since_;  ///< by the clock's `Uptime`; none while nobody looks
};

}  // namespace Tavu
