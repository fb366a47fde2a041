#pragma once

#include <Async/Scope.h>

namespace Tavu {

/// The state of a player. The numbers are fixed, since others store them.
enum class PlayerState {
    Closed = 0,
    Stopped = 1,
    Opening = 2,
    Buffering = 3,
    Playing = 4,
    Paused = 5,
    // Before and after a seek.
    SkipStarted = 6,
    SkipCompleted = 7,
};

struct MediaPlayerStatus {
    PlayerState state = PlayerState::Closed;
    std::chrono::milliseconds position{};
};

/// Detects that a stream arrives too slowly: adds up how long the player has waited for data since it first played.
/// Lives on the thread of the player, which reports its status.
class StreamingBufferUnderflowDetectionLogic : public QObject, public Async::Object {
    Q_OBJECT
public:
    /// `startPosition` is where playback begins; none for the beginning.
    StreamingBufferUnderflowDetectionLogic(std::optional<std::chrono::milliseconds> startPosition,
                                           std::chrono::milliseconds underflowThreshold,
                                           Async::Clock& clock = Async::Clock::Current());

    void OnStatus(const MediaPlayerStatus& status);

signals:
    /// The player has waited for `count` times the threshold. A seek restarts the count.
    void underflow(int count);

private:
    void Restart();
    void CountWaiting();
    Async::Task<> WatchAsync(std::stop_token token);

    const bool isStartingFromBeginning_;
    const std::chrono::milliseconds threshold_;
    Async::Clock& clock_;

    bool hasPlayed_ = false;
    bool hasClosed_ = false;
    std::chrono::milliseconds waited_{};
    int reported_ = 0;
    std::optional<std::chrono::milliseconds> waitsSince_;  ///< set while the player waits, by the clock's `Uptime`
    Async::Latest watch_{Token()};
};

}  // namespace Tavu
