#pragma once

#include <App/Pages/Facets/IMediaPlayerFacet.h>
#include <App/Views/Video/Playback/ServerTermination.h>
#include <App/Views/Video/Playback/VideoPlaybackMetrics.h>
#include <App/Views/Video/Playback/VideoPlaybackPlanner.h>
#include <App/Views/Video/Playback/VideoPlayer.h>
#include <App/Views/Video/Playback/VideoStallWatch.h>
#include <App/Views/Video/Playback/VideoSubtitles.h>
#include <Foundation/Display/DisplayActiveScope.h>
#include <Foundation/Pages/ITimelineDataGenerator.h>
#include <Foundation/Pages/PageFacet.h>
#include <Foundation/Player/TimelineSenderManager.h>
#include <Net/Library/StreamSelectionClient.h>

namespace Tavu {

/// Plays the video of a page: decides how, follows the player from part to part, finds another way when something goes
/// wrong, tells servers and controllers, and goes on with the next video. The page shows `Player`'s picture, and tells
/// here what the user wants. Main thread only.
class VideoPlayerFacet : public QObject, public PageFacet, public IMediaPlayerFacet {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;
    using MakePlayer = std::function<std::shared_ptr<VideoPlayer>()>;

    explicit VideoPlayerFacet(MakePlayer makePlayer);

    /// Null while nobody is on the page.
    VideoPlayer* Player() const { return player_.get(); }
    /// What stands in its picture; null while nobody is on the page.
    VideoSubtitles* Subtitles() const { return subtitles_.get(); }
    /// The player's. After a failure the film may wait for its server, and go on by itself as the user wants: that
    /// counts as buffering or paused. One that opens for long counts as buffering, and as paused if it is not to play.
    PlayerState State() const;
    /// The first picture of the present part has been there.
    bool IsMediaStarted() const { return isMediaStarted_; }
    /// The player still has the last picture of the item before.
    bool IsPictureOld() const { return isPictureOld_; }

    // In the part that plays; zero while none does.

    Time Position() const;
    Time Duration() const;
    /// Not in a stream that a server converts in one piece.
    bool CanSeek() const;
    bool CanSkipNext() const override;
    bool CanSkipPrevious() const override;

    // What the user wants, here or at another device.

    void Play();
    void Pause();
    void TogglePlayPause();
    void Stop();
    void SkipNext();
    void SkipPrevious();
    void StepForward();
    void StepBack();
    void SeekTo(Time position);
    void SetVolume(double volume);
    /// Fails with a `TavuErrorException` that tells the controller why not.
    Async::Task<> SetStreamIdsAsync(TavuNet::StreamSelectionClient::StreamIds ids, std::stop_token token);

    Async::Task<> ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter) override;
    /// An item of the queue that plays, as somebody has chosen it: `origin` is a word of the usage metrics.
    void PlayItem(std::shared_ptr<TavuNet::TavuItem> item, const QString& origin);

    /// None while nothing plays.
    std::optional<TavuNet::TimelineData> GetMediaTimelineData(TimelineDataTargets targets) const;

    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;
    void OnNavigatedFrom(NavigationMode mode, IPageBase& page) override;
    void OnLoadedState() override { Start(); }
    void OnResumedState() override;
    void OnAppResumed() override;
    /// The time to note down figures.
    void SaveMetrics() { metrics_.Save(); }

signals:
    void playerChanged();
    /// What can be done now, and what is told, is another.
    void changed();

private:
    using Data = std::shared_ptr<VideoPlayerPageDataSource>;
    using Playback = std::shared_ptr<VideoPlayback>;
    using ServerDecision = std::optional<ServerMediaDecision>;
    enum class PostPlay { No, Yes };

    Data GetData() const;
    bool IsPlayWanted() const;
    void SetPlayWanted(bool isWanted);

    /// The application closes, or the machine goes to sleep.
    void OnSuspending();

    // From the wish to the first picture.
    void Start(ServerDecision serverDecision = {});
    Async::Task<> StartAsync(ServerDecision serverDecision, std::stop_token token);
    void Restart(const QString& reason, ServerDecision serverDecision);
    Async::Task<> RestartAsync(Async::Task<> end, ServerDecision serverDecision, std::stop_token token);
    void OpenPart(Time position);
    Async::Task<> WatchStartAsync(std::stop_token token);

    // What the player tells.
    void FollowPlayer();
    void OnOpened();
    Async::Task<> LearnHowItIsPlayedAsync(Playback playback, std::stop_token token);
    void OnStarted();
    void OnStateChanged();
    void OnPositionChanged();
    void OnBufferingProgressChanged();
    void OnEnded();
    Async::Task<> GoToNextPartAsync(Time position);
    Async::Task<> OnFailedAsync(PlayerError error);
    QString GetReason(const PlayerError& error) const;
    /// The user reads `reason`, or what `GetReason` says.
    void DeclareFailure(const PlayerError& error, QString reason = {});
    /// Controllers know at once, though nobody may be here to read it.
    Async::Task<> ShowFailureAsync(QString title, QString text, std::stop_token token);
    void OnStalled(bool isFirstTime);
    Async::Task<> ExplainStallAsync(std::stop_token token);
    QString GetPlayerStatus() const;

    // What servers are told, and what they answer.
    void OnServerAnswered(const std::shared_ptr<TavuNet::TavuContainer>& answer);
    bool IsNews(const ServerMediaDecision& decision) const;
    void StartSubtitles();
    Async::Task<> StartSubtitlesBesideAsync(std::shared_ptr<TavuNet::TavuStream> stream, std::stop_token token);
    Async::Task<> PingWhilePausedAsync(PartPlaybackContext part, std::stop_token token);
    static Async::Task<> StopTranscodeSessionAsync(PartPlaybackContext part);
    Async::Task<> TellWhileBufferingAsync(std::stop_token token);
    void ShowModelessMessage(const QString& text);
    Async::Task<> TakeMessageAwayAsync(std::shared_ptr<ModelessMessageDataSource> message, std::stop_token token);

    // What the user changes while it plays.
    void ChangeQuality(VideoQualitySetting quality);
    Async::Task<> ChangeStreamAsync(TavuNet::TavuStreamType type, int id);
    /// Fails with a `TavuException` when it cannot be selected.
    Async::Task<> PlayStreamAsync(TavuNet::TavuStreamType type, int id);
    Async::Task<> KeepLanguagesAsync(std::shared_ptr<TavuNet::TavuMedia> before, std::stop_token token);
    Async::Task<bool> CanGoOnAsync(Playback playback, std::shared_ptr<TavuNet::TavuItem> item);

    // The end.
    /// Lets go of what plays. Servers, pages and metrics are told before it returns; the task ends when servers have
    /// ended what they did for it.
    Async::Task<> EndPlaybackAsync(MediaStopReason reason);
    /// Nothing follows by itself.
    bool IsOver() const;
    void TellHowFarItWent(const VideoPlayback& playback, const Async::Task<>& lastTimeline);
    Async::Task<> CloseVideoPlayerAsync(MediaStopReason reason, std::stop_token token);
    void Skip(int distance);
    /// Asks the server what comes next.
    Async::Task<> PreparePostPlayAsync();
    Async::Task<> MoveOnAsync(int distance, PostPlay postPlay, QString origin, std::stop_token token);
    Async::Task<> ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter, std::stop_token token);

    const MakePlayer makePlayer_;
    std::shared_ptr<VideoPlayer> player_;
    std::shared_ptr<VideoSubtitles> subtitles_;
    Async::Latest start_{Token()};  ///< from the wish to the next one, or until the user leaves

    Playback playback_;                 ///< null while nothing plays
    std::optional<Async::Scope> part_;  ///< what goes on while this part plays
    std::shared_ptr<VideoStallWatch> stallWatch_;
    std::shared_ptr<TimelineSendContext> timeline_;  ///< of the item
    std::optional<DisplayActiveScope> display_;
    /// How far, as long as the server is asked what is there.
    struct {
        int distance = 0;
        std::stop_token token;
    } skip_;
    std::optional<std::stop_callback<std::function<void()>>> suspension_;
    bool isSuspended_ = false;
    /// The first of those at the place where it failed last.
    struct Failure {
        Time place{};                 ///< in the item
        Time since{};                 ///< by the clock's `Uptime`
        bool isServersFault = false;  ///< the last one
    };
    std::optional<Failure> failure_;
    std::optional<ServerTermination> termination_;
    ServerDecision decision_;  ///< the last one that came while something played
    Time decidedAt_{};         ///< by the clock's `Uptime`
    VideoPlaybackMetrics metrics_{Async::Clock::Current()};

    MediaStopReason stopReason_ = MediaStopReason::Unknown;
    QString restartReason_;
    std::optional<bool> isPlayWanted_;    ///< none until the user says so
    std::optional<VideoPlace> place_;     ///< where the item stopped
    Time position_{};                     ///< the last known one in the part
    std::optional<Time> wantedPosition_;  ///< said before there was anything to play
    bool isMediaStarted_ = false;
    bool isStartSlow_ = false;
    bool isPictureOld_ = false;
    bool wasSuccessful_ = false;
    bool hasPlayed_ = false;  ///< some of the file, so this device can
    std::optional<Async::Latest> ping_;
    bool isBuffering_ = false;  ///< as far as the player has told
    std::optional<Async::Latest> buffering_;
};

}  // namespace Tavu
