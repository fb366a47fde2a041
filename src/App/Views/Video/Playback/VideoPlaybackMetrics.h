#pragma once

#include "VideoPlayback.h"

#include <App/Views/Video/VideoPlayerPageDataSource.h>

namespace Tavu {

/// Why a video stops.
enum class MediaStopReason {
    NotStopped = 1,
    Completed = 2,
    Failure = 3,
    Stopped = 4,     ///< by the user
    Terminated = 6,  ///< by the server
    Skipped = 7,
    Restart = 8,  ///< it goes on in another way
};

/// Counts how long people watch, and tells the usage metrics what they watch and how it ends. Belongs to one film.
class VideoPlaybackMetrics {
public:
    using Time = std::chrono::milliseconds;

    explicit VideoPlaybackMetrics(Async::Clock& clock) : clock_(clock) {}

    /// The time runs while this is true.
    void SetPlaying(bool isPlaying);
    /// Notes down the time since the last call, for the case that there is no other.
    void Save();

    /// `reasonIfRestart` is a word like "quality"; null for a new item.
    void ReportItemStart(const VideoPlayerPageDataSource& data, const VideoPlayback& playback,
                         const QString& reasonIfRestart);
    /// Of the whole item, not for a restart.
    void ReportItemEnd(const VideoPlayerPageDataSource& data, const PartDecision& decision, MediaStopReason reason);

private:
    Async::Clock& clock_;
    std::optional<Time> runsSince_;  ///< by the clock's `Uptime`
};

}  // namespace Tavu
