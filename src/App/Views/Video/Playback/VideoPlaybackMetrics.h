#pragma once

#include "VideoPlayback.h"

#include <App/Views/Video/VideoPlayerPageDataSource.h>

namespace Tavu {

/// Why a video stops.
enum class MediaStopReason {
    Unknown = 0,
    NotStopped = 1,
    Completed = 2,
    Failure = 3,
    Stopped = 4,     ///< by the user
    Terminated = 6,  ///< by the server
    Skipped = 7,
    Restart = 8,  ///< it goes on in another way
};

/// Counts how long people watch, and tells the usage metrics what they watch and how it ends. Belongs to one page.
class VideoPlaybackMetrics {
public:
    using Time = std::chrono::milliseconds;

    explicit VideoPlaybackMetrics(Async::Clock& clock) : clock_(clock) {}

    /// The time runs while this is true.
    void SetPlaying(bool isPlaying);
    /// Notes down the time since the last call, for the case that there is no other.
    void Save();

    struct Start {
        Time position{};
        QString reasonIfRestart = {};  ///< "quality"; null for a new item
    };
    void ReportItemStart(const VideoPlayerPageDataSource& data, const VideoPlayback& playback, const Start& start);
    /// Of the whole item, not for a restart.
    void ReportItemEnd(const VideoPlayerPageDataSource& data, const PartDecision& decision, MediaStopReason reason);
    /// The user leaves the player.
    void ReportSessionEnd(const VideoPlayerPageDataSource& data);

private:
    Async::Clock& clock_;
    std::optional<Time> runsSince_;  ///< by the clock's `Uptime`
};

}  // namespace Tavu
