#pragma once

#include <Async/Clock.h>

#include <optional>

namespace Tavu {

/// Measures how long the user looks at photos, for the usage metrics. Players measure their playback time in the same
/// way.
class PhotoViewingTime {
public:
    void Start() { since_ = Async::Clock::Current().Uptime(); }
    /// Adds the time since the last call to the saved totals. Called in between as well, because the program may end
    /// without `Stop`.
    void Save();
    void Stop() {
        Save();
        since_.reset();
    }

private:
    std::optional<std::chrono::milliseconds> since_;  ///< by the clock's `Uptime`; none while no photos are shown
};

}  // namespace Tavu
