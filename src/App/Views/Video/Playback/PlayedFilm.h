#pragma once

#include "FilmFailures.h"
#include "PlayedPart.h"
#include "ServerOrders.h"
#include "VideoPlaybackMetrics.h"

#include <Foundation/Display/DisplayActiveScope.h>
#include <Foundation/ThisPlayer/TimelineSenderManager.h>

namespace Tavu {

/// A film, from the wish to see it to the wish for another one: goes from part to part, finds another way when
/// something fails, does what its server wants, and tells how far it went. All that is known of it ends with it. Main
/// thread only.
class PlayedFilm : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;
    using ServerDecision = std::optional<ServerMediaDecision>;
    /// What comes after it.
    enum class Next { PostPlay, AtOnce, Back };

    explicit PlayedFilm(VideoScreen screen) : screen_(std::move(screen)) {}

    /// Plays what the page knows, from where it was.
    void Start();
    /// The same in another way. `reason` is a word of the usage metrics; null when neither user nor server want that.
    void Restart(const QString& reason, ServerDecision serverDecision = {});
    /// The user reads that it is opening when it takes long until `start` has led to something to play.
    Async::Task<> SaySoWhenSlowAsync(std::stop_token start);
    /// Lets go of what plays. Servers, pages and metrics are told before it returns; the task ends when servers have
    /// ended what they did for it.
    Async::Task<> EndAsync(MediaStopReason reason);
    /// The same, and the user reads why.
    Async::Task<> ShowFailureAsync(QString title, QString text, std::stop_token token);
    /// Ends what is about to happen, like a start: the token is for what happens instead, mostly another film. Until
    /// the user goes on with this one, nothing begins it anew.
    std::stop_token Interrupt() {
        isBeingLeft_ = true;
        return next_.Begin();
    }

    // What the user wants.

    void SetPlayWanted(bool isWanted);
    void Stop();
    void SeekTo(Time position);
    /// Another sound, or other subtitles. Fails with a `TavuException` when they cannot be selected.
    Async::Task<> SelectStreamAsync(TavuNet::TavuStreamType type, int id);

    /// What its server says to a timeline: it may want the film to be played in another way, or to end.
    void OnServerAnswered(const std::shared_ptr<TavuNet::TavuContainer>& answer);

    // How it goes.

    const VideoScreen& Screen() const { return screen_; }
    /// Null unless it plays, or is about to go on after a failure.
    const VideoPlayback* Playback() const { return session_ ? session_->playback.get() : nullptr; }
    /// In the part.
    Time Position() const { return part_ ? part_->Position() : place_ ? place_->position : Time(); }
    PlayerState State() const { return part_ ? part_->State() : screen_.player->State(); }
    /// Not in a stream that a server converts in one piece.
    bool CanSeek() const { return part_ && part_->CanSeek(); }
    /// The first picture has been there since it was last begun; a restart does not count.
    bool IsStarted() const { return isStarted_; }
    MediaStopReason StopReason() const { return stopReason_; }
    /// Nothing follows by itself.
    bool IsOver() const;
    /// It has failed, and its server is not to blame.
    bool IsBroken() const { return failures_ && !failures_->IsServersFault(); }
    bool WasSuccessful() const { return wasSuccessful_; }
    void SaveMetrics() { metrics_.Save(); }

signals:
    /// What can be done now, and what is told, is another.
    void changed();
    void opening();
    void over(Tavu::PlayedFilm::Next next);

private:
    // From the wish to the first picture.
    Async::Task<> StartAsync(ServerDecision serverDecision, std::stop_token token);
    Async::Task<> RestartAsync(Async::Task<> end, ServerDecision serverDecision, std::stop_token token);
    void OpenPart(Time position);
    Async::Task<> GoToNextPartAsync(Time position, std::stop_token token);
    bool IsPlayWanted() const { return isPlayWanted_.value_or(screen_.data->Options().autoPlay); }

    // How it goes on.
    void OnOpened();
    Async::Task<> LearnHowItIsPlayedAsync(std::stop_token token);
    void OnStarted();
    void OnStateChanged();
    void OnPositionChanged();
    void OnEnded();
    void OnFailed(const PlayerError& error);
    Async::Task<> OnFailedAsync(PlayerError error, std::stop_token token);
    QString GetReason(const PlayerError& error) const;
    Async::Task<> ShowOrderAsync(QString text, std::stop_token token);

    // The end.
    void DeclareFailure(const QString& reason);
    void Close(MediaStopReason reason);
    void TellHowFarItWent(const Async::Task<>& lastTimeline);

    /// From one start to the next.
    struct Session {
        Session(std::shared_ptr<VideoPlayback> playback, std::stop_token film)
            : playback(std::move(playback)), scope(std::move(film)) {}

        const std::shared_ptr<VideoPlayback> playback;
        Async::Scope scope;
        DisplayActiveScope display;
        std::optional<ServerTermination> termination;
    };

    const VideoScreen screen_;
    Async::Latest next_{Token()};  ///< what is about to happen
    std::optional<Session> session_;
    std::shared_ptr<PlayedPart> part_;  ///< null between two of them
    MediaStopReason stopReason_ = MediaStopReason::NotStopped;
    std::shared_ptr<TimelineSendContext> timeline_;
    VideoPlaybackMetrics metrics_{Async::Clock::Current()};

    bool isBeingLeft_ = false;
    std::optional<bool> isPlayWanted_;    ///< none until the user says so
    std::optional<Time> wantedPosition_;  ///< said before there was anything to play
    std::optional<VideoPlace> place_;     ///< where it stopped
    QString restartReason_;
    bool isStarted_ = false;
    bool hasPlayed_ = false;  ///< some of the file, so this device can
    bool wasSuccessful_ = false;
    std::optional<FilmFailures> failures_;  ///< since it played well
    ServerOrders orders_;
};

}  // namespace Tavu
