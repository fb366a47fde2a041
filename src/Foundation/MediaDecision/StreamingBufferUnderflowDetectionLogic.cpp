#include "StreamingBufferUnderflowDetectionLogic.h"

#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using std::chrono::milliseconds;

StreamingBufferUnderflowDetectionLogic::StreamingBufferUnderflowDetectionLogic(
    std::optional<milliseconds> startPosition, milliseconds underflowThreshold, Async::Clock& clock)
    : isStartingFromBeginning_(startPosition.value_or(milliseconds()) == milliseconds()),
      threshold_(underflowThreshold),
      clock_(clock) {}

void StreamingBufferUnderflowDetectionLogic::OnStatus(const MediaPlayerStatus& status) {
    if (hasClosed_) return;
    if (!hasPlayed_) {
        // Every player waits while it opens a stream and looks for the start position. That does not count.
        hasPlayed_ = status.state == PlayerState::Playing && (isStartingFromBeginning_ || status.position.count() > 0);
        return;
    }
    CountWaiting();
    if (status.state == PlayerState::SkipStarted) return Restart();
    hasClosed_ = status.state == PlayerState::Closed;
    if (status.state != PlayerState::Buffering) {
        waitsSince_.reset();
        watch_.End();
    } else if (!waitsSince_) {
        waitsSince_ = clock_.Uptime();
        TavuNet::LogExceptionIfFaulted(WatchAsync(watch_.Begin()));
    }
}

void StreamingBufferUnderflowDetectionLogic::Restart() {
    watch_.End();
    waitsSince_.reset();
    hasPlayed_ = false;
    waited_ = {};
    reported_ = 0;
}

void StreamingBufferUnderflowDetectionLogic::CountWaiting() {
    if (!waitsSince_) return;
    const milliseconds now = clock_.Uptime();
    waited_ += now - std::exchange(waitsSince_, now).value();
    const int count = static_cast<int>(waited_ / threshold_);
    if (count > std::exchange(reported_, count)) emit underflow(count);
}

/// Reports a wait that has not ended yet.
Async::Task<> StreamingBufferUnderflowDetectionLogic::WatchAsync(std::stop_token token) {
    while (true) {
        co_await clock_.DelayAsync(threshold_ - waited_ % threshold_, token);
        CountWaiting();
    }
}

}  // namespace Tavu
