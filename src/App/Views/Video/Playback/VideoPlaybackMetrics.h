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
    Restart = 8,  ///< playback continues in another way
};

/// Measures the playing time, and reports to the usage metrics what is played and how it ends. Belongs to one film.
class VideoPlaybackMetrics {
public:
    using Time = std::chrono::milliseconds;

    explicit VideoPlaybackMetrics(Async::Clock& clock) : clock_(clock) {}

    /// The playing time is measured while this is true.
    void SetPlaying(bool isPlaying);
    /// Saves the playing time since the last call, in case the application ends before the next one.
    void Save();

    /// `reasonIfRestart` is a word like "quality"; null for a new item.
    void ReportItemStart(const VideoPlayerPageDataSource& data, const VideoPlayback& playback,
                         const QString& reasonIfRestart);
    /// For the end of the whole item; a restart is not reported.
    void ReportItemEnd(const VideoPlayerPageDataSource& data, const PartDecision& decision, MediaStopReason reason);

private:
    Async::Clock& clock_;
    std::optional<Time> runsSince_;  ///< by the clock's `Uptime`
};

}  // namespace Tavu
