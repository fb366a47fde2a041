#pragma once

#include "FilmFailures.h"
#include "PlayedPart.h"
#include "ServerOrders.h"
#include "VideoPlaybackMetrics.h"

#include <Foundation/Pages/PlayerOrder.h>
#include <Foundation/ThisPlayer/TimelineSenderManager.h>

namespace Tavu {

/// Plays one item, from the first start until another item takes its place: opens part after part, tries another way
/// after a failure, obeys the server, and reports the position. The state of playback ends with this object. Main
/// thread only.
class PlayedFilm : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;
    using ServerDecision = std::optional<ServerMediaDecision>;
    /// What follows the film: the post-play screen, the same without a countdown, the next item at once, or the
    /// previous page.
    enum class Next { PostPlay, WhenChosen, AtOnce, Back };

    explicit PlayedFilm(VideoScreen screen) : screen_(std::move(screen)) {}

    /// Plays the item of the page from its last position.
    void Start();
    /// Starts the item again, in another way. `reason` is a word for the usage metrics; null when the reason is a
    /// failure, not the user or the server.
    void Restart(const QString& reason, ServerDecision serverDecision = {});
    /// Shows the message "Opening…" when a start takes long. `start` is the token of that start.
    Async::Task<> ShowOpeningWhenSlowAsync(std::stop_token start);
    /// Ends playback. Before this returns, pages and metrics are updated and the last timeline is on its way to the
    /// server. The task ends when the servers have ended their conversions.
    Async::Task<> EndAsync(MediaStopReason reason);
    /// Ends playback, and shows the reason in a dialog.
    Async::Task<> ShowFailureAsync(QString title, QString text, std::stop_token token);
    /// Cancels a start that is under way. The token is for what happens instead, mostly the start of another film.
    /// Until the user plays this film again, `Restart` does nothing.
    std::stop_token Interrupt() {
        isBeingLeft_ = true;
        return next_.Begin();
    }

    // The commands of the user.

    void SetPlayWanted(bool isWanted);
    void Stop();
    /// A position in the present part that lies behind its end counts from the beginning of the film, as for a
    /// controller that knows only the whole film.
    void SeekTo(const PlayerOrder::SeekTo& order);
    void StepBy(Time distance);
    /// Selects another audio or subtitle stream. Fails with a `TavuException` when that is impossible.
    Async::Task<> SelectStreamAsync(TavuNet::TavuStreamType type, int id);

    /// Handles the server's answer to a timeline: it may order that the film is played in another way, or that it ends.
    void OnServerAnswered(const std::shared_ptr<TavuNet::TavuContainer>& answer);

    // The state of playback.

    const VideoScreen& Screen() const { return screen_; }
    /// Null unless the film plays, or waits to continue after a failure.
    const VideoPlayback* Playback() const { return session_ ? session_->playback.get() : nullptr; }
    /// The position in the film, which may consist of several parts.
    Time Position() const { return session_ ? Playback()->ToPositionInItem(PositionInPart()) : lastPosition_; }
    /// The duration of all parts together.
    Time Duration() const { return session_ ? Playback()->Duration() : lastDuration_; }
    Time PositionInPart() const { return part_ ? part_->Position() : place_ ? place_->position : Time(); }
    PlayerState State() const;
    /// False for a stream that the server converts in one piece.
    bool CanSeek() const { return part_ && part_->CanSeek(); }
    /// Whether the first picture has been shown since the first start. It stays true during a restart.
    bool IsStarted() const { return isStarted_; }
    MediaStopReason StopReason() const { return stopReason_; }
    /// Whether playback has ended. After a lost connection, it continues by itself when the server is back.
    bool IsOver() const;
    /// Whether the film has failed, and for another reason than a lost connection.
    bool IsBroken() const { return failures_ && !failures_->IsServersFault(); }
    bool WasSuccessful() const { return wasSuccessful_; }
    void SaveMetrics() { metrics_.Save(); }

signals:
    /// The available controls or the timeline have changed.
    void changed();
    void opening();
    void over(Tavu::PlayedFilm::Next next);

private:
    // The start, up to the first picture.
    Async::Task<> StartAsync(ServerDecision serverDecision, std::stop_token token);
    Async::Task<> RestartAsync(Async::Task<> end, ServerDecision serverDecision, std::stop_token token);
    void OpenPart(Time position);
    Async::Task<> GoToPartAsync(VideoPlace place, std::stop_token token);
    void GoToNextPart(Time position);
    bool IsPlayWanted() const { return isPlayWanted_.value_or(screen_.data->Options().autoPlay); }

    // During playback.
    void SeekInFilm(Time position);
    void OnOpened();
    Async::Task<> LoadPlaybackDetailsAsync(std::stop_token token);
    void OnStarted();
    void OnStateChanged();
    void OnPositionChanged();
    void OnEnded();
    void OnFailed(const PlayerError& error);
    Async::Task<> OnFailedAsync(PlayerError error, std::stop_token token);
    Async::Task<> OnCutOffAsync(std::stop_token token);
    Async::Task<bool> TryOtherFileAsync(std::stop_token token);
    Async::Task<> OnStalledAsync(std::stop_token token);
    void WaitForServer(QString serverId, const PlayerError& error);
    Async::Task<> StartWhenBackAsync(QString serverId, std::stop_token token);
    Async::Task<> ShowOrderAsync(QString text, std::stop_token token);

    // The end.
    /// Why the film does not play, for the user.
    QString Explain(const PlayerError& error) const;
    void DeclareFailure(const QString& reason);
    void Close(MediaStopReason reason);
    void UpdateWatchState(const Async::Task<>& lastTimeline);

    /// What belongs to one start, until the next one.
    struct Session {
        Session(std::shared_ptr<VideoPlayback> playback, std::stop_token film)
            : playback(std::move(playback)), scope(std::move(film)) {}

        const std::shared_ptr<VideoPlayback> playback;
        Async::Scope scope;
        std::optional<ServerTermination> termination;
    };

    const VideoScreen screen_;
    Async::Latest next_{Token()};  ///< the start that is under way, or what follows the film
    std::optional<Session> session_;
    std::shared_ptr<PlayedPart> part_;     ///< null between two parts
    std::optional<Async::Task<>> rescue_;  ///< from the last stall
    MediaStopReason stopReason_ = MediaStopReason::NotStopped;
    std::shared_ptr<TimelineSendContext> timeline_;
    VideoPlaybackMetrics metrics_{Async::Clock::Current()};

    bool isBeingLeft_ = false;
    std::optional<bool> isPlayWanted_;                   ///< none until the user has pressed Play or Pause
    std::optional<PlayerOrder::SeekTo> wantedPosition_;  ///< of a seek that came before the film was ready
    std::optional<VideoPlace> place_;                    ///< where playback ended last, or where the next part begins
    Time lastPosition_{};                                ///< `Position` when playback ended
    Time lastDuration_{};                                ///< `Duration` then
    QString restartReason_;
    bool isStarted_ = false;
    bool hasPlayed_ = false;  ///< the first picture of the present file was shown, so this device can play it
    bool wasSuccessful_ = false;
    std::optional<FilmFailures> failures_;  ///< none before the first failure
    ServerOrders orders_;
};

}  // namespace Tavu
