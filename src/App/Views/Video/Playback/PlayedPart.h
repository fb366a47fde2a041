#pragma once

#include "VideoPlayback.h"
#include "VideoPlayer.h"
#include "VideoSubtitles.h"

#include <App/Views/Video/VideoPlayerPageDataSource.h>
#include <Foundation/MediaDecision/StreamingBufferUnderflowDetectionLogic.h>

namespace Tavu {

/// Most videos start within this time. For others the user gets a message, because the old picture stays in view.
inline constexpr std::chrono::seconds LongestQuietStart{3};

/// What a film needs from its page: the player, the subtitles over the picture, and the data that the page shows.
struct VideoScreen {
    std::shared_ptr<VideoPlayer> player;
    std::shared_ptr<VideoSubtitles> subtitles;
    std::shared_ptr<VideoPlayerPageDataSource> data;
};

/// Plays one part of a film: follows the player, reports its state, and keeps the server's conversion alive. Emits
/// nothing more once its owner has released it. Main thread only.
class PlayedPart : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;

    /// `context` receives the real duration of the file.
    PlayedPart(VideoScreen screen, std::shared_ptr<PartPlaybackContext> context, Time position, bool isPlayWanted);

    void Open();
    void SetPlayWanted(bool isWanted);
    void SeekTo(Time position);
    bool CanSeek() const { return context_->streamOffset == Time() && screen_.player->CanSeek(); }
    /// Plays the stream of this type that has just been selected. Only for direct play.
    void SwitchStream(TavuNet::TavuStreamType type);

    /// The state of the player, except while that is closed or opening. Then a part that the user has paused counts as
    /// paused. Otherwise, a closed player counts as buffering, because after a failure the film may wait for its server
    /// and continue by itself, and so does one that takes long to open.
    PlayerState State() const;
    /// The position in the part.
    Time Position() const { return position_; }
    bool HasStalled() const { return hasStalled_; }

signals:
    void opened();
    void started();
    void ended();
    void failed(const Tavu::PlayerError& error);
    /// The player has been opening or buffering for seconds, because the data arrive too slowly or not at all.
    void stalled();
    void stateChanged();
    void positionChanged();

private:
    Async::Task<> WatchStartAsync(std::stop_token token);
    void OnOpened();
    void OnStarted();
    void OnStateChanged();
    void WatchForStalls(PlayerState state);
    void OnSeekCompleted();
    void OnUnderflow();
    Async::Task<> ReportLongWaitAsync(std::stop_token wait);
    void ShowBuffering();
    QString GetStatus() const;
    Async::Task<> ExplainStallAsync(std::stop_token token);
    void ShowMessage(MessageType type, const QString& text);
    void HideMessage();

    Async::Task<> PingAsync(std::stop_token token);
    Async::Task<> SendTimelinesWhileBufferingAsync(std::stop_token token);

    const VideoScreen screen_;
    const std::shared_ptr<PartPlaybackContext> context_;
    Time position_;
    bool isPlayWanted_;
    bool isStartSlow_ = false;
    bool hasStarted_ = false;  ///< the first picture was shown
    bool hasStalled_ = false;
    std::shared_ptr<StreamingBufferUnderflowDetectionLogic> stalls_;  ///< null until the file is open
    std::shared_ptr<ModelessMessageDataSource> message_;              ///< the last message that this part has shown
    std::optional<PlayerState> state_;                                ///< the last state that was reported
    Async::Latest periodicRequests_{Token()};  ///< repeated while the part is paused or buffering
};

/// Ends the server's conversion of a part that is over.
Async::Task<> StopConversionAsync(PartPlaybackContext part);

}  // namespace Tavu
