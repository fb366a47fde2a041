#pragma once

#include "VideoPlayback.h"
#include "VideoPlayer.h"

#include <App/Views/Video/VideoPlayerPageDataSource.h>

namespace Tavu {

/// Notices that a part does not arrive fast enough, and finds out why. Made when it has opened; lives until it ends.
class VideoStallWatch : public QObject, public Async::Object {
    Q_OBJECT
public:
    VideoStallWatch(std::shared_ptr<VideoPlayer> player, std::chrono::milliseconds startPosition);

    /// Around a seek, during which every player waits.
    void OnSkipStarted() { Tell(PlayerState::SkipStarted); }

signals:
    /// The player waits for data, and has done so for seconds.
    void stalled(bool isFirstTime);

private:
    void Tell(PlayerState state);

    const std::shared_ptr<VideoPlayer> player_;
    const std::shared_ptr<StreamingBufferUnderflowDetectionLogic> detection_;
    bool hasStalled_ = false;
};

/// What to tell the user, with what he can do about it.
Async::Task<QString> DescribeStallAsync(std::shared_ptr<VideoPlayerPageDataSource> data, PartPlaybackContext part,
                                        std::stop_token token);

}  // namespace Tavu
