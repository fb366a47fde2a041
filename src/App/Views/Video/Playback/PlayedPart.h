#pragma once

#include "VideoPlayback.h"
#include "VideoPlayer.h"
#include "VideoSubtitles.h"

#include <App/Views/Video/VideoPlayerPageDataSource.h>
#include <Foundation/MediaDecision/StreamingBufferUnderflowDetectionLogic.h>

namespace Tavu {

/// Most have begun by then. Others leave people before an old picture, who wonder.
inline constexpr std::chrono::seconds LongestQuietStart{3};

/// What a film plays on: the player of a page, the subtitles in its picture, and what the page shows around that.
struct VideoScreen {
    std::shared_ptr<VideoPlayer> player;
    std::shared_ptr<VideoSubtitles> subtitles;
    std::shared_ptr<VideoPlayerPageDataSource> data;
};

/// One part of a film, from the moment its file opens: follows the player, says how it goes, and keeps the server's
/// conversion alive. It is silent as soon as its owner lets go. Main thread only.
class PlayedPart : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;

    /// `context` learns how long the file really is.
    PlayedPart(VideoScreen screen, std::shared_ptr<PartPlaybackContext> context, Time position, bool isPlayWanted);

    void Open();
    void SetPlayWanted(bool isWanted);
    void SeekTo(Time position);
    bool CanSeek() const { return context_->streamOffset == Time() && screen_.player->CanSeek(); }
    /// After another stream of this type was selected in a file that plays as it is.
    void SwitchStream(TavuNet::TavuStreamType type);

    /// The player's. After a failure the film may wait for its server, and go on by itself as the user wants: that
    /// counts as buffering or paused. One that opens for long counts as buffering, and as paused if it is not to play.
    PlayerState State() const;
    /// In the part.
    Time Position() const { return position_; }
    bool HasStalled() const { return hasStalled_; }

signals:
    void opened();
    void started();
    void ended();
    void failed(const Tavu::PlayerError& error);
    /// It does not arrive fast enough, and the player has waited for seconds.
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
    void OnStalled();
    void ShowBuffering();
    QString GetStatus() const;
    Async::Task<> ExplainStallAsync(std::stop_token token);
    void ShowMessage(MessageType type, const QString& text);
    void HideMessage();

    Async::Task<> PingAsync(std::stop_token token);
    Async::Task<> TellWhileBufferingAsync(std::stop_token token);

    const VideoScreen screen_;
    const std::shared_ptr<PartPlaybackContext> context_;
    Time position_;
    bool isPlayWanted_;
    bool isStartSlow_ = false;
    bool hasStalled_ = false;
    std::shared_ptr<StreamingBufferUnderflowDetectionLogic> stalls_;  ///< from the moment when the file is open
    std::shared_ptr<ModelessMessageDataSource> message_;              ///< the last one that this part has shown
    std::optional<PlayerState> state_;                                ///< the last one that was told
    Async::Latest meanwhile_{Token()};                                ///< what is done again and again in that state
};

/// Ends what a server did for a part that is over.
Async::Task<> StopConversionAsync(PartPlaybackContext part);

}  // namespace Tavu
