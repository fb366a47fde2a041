#pragma once

#include <App/Pages/Facets/IMediaPlayerFacet.h>
#include <App/Views/Video/Playback/PlayedFilm.h>
#include <Foundation/Pages/ITimelineDataGenerator.h>
#include <Foundation/Pages/PageFacet.h>
#include <Foundation/Pages/PlayerOrder.h>

namespace Tavu {

/// Plays the videos of a page, one after the other: gives each a player, passes on what the user wants, and finds what
/// comes next. The page shows `Player`'s picture. Main thread only.
class VideoPlayerFacet : public QObject, public PageFacet, public IMediaPlayerFacet {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;
    using MakePlayer = std::function<std::shared_ptr<VideoPlayer>()>;

    explicit VideoPlayerFacet(MakePlayer makePlayer) : makePlayer_(std::move(makePlayer)) {}

    // All of these are null, zero or false while nobody is on the page, or nothing plays.

    VideoPlayer* Player() const { return film_ ? film_->Screen().player.get() : nullptr; }
    /// What stands in its picture.
    VideoSubtitles* Subtitles() const { return film_ ? film_->Screen().subtitles.get() : nullptr; }
    PlayerState State() const { return film_ ? film_->State() : PlayerState::Closed; }
    /// The first picture has been there.
    bool IsMediaStarted() const { return film_ && film_->IsStarted(); }
    /// The player still has the last picture of the item before.
    bool IsPictureOld() const { return hasOldPicture_; }
    /// In the part that plays.
    Time Position() const { return film_ && film_->Playback() ? film_->Position() : Time(); }
    Time Duration() const { return film_ && film_->Playback() ? film_->Playback()->Current().duration : Time(); }
    /// Not in a stream that a server converts in one piece.
    bool CanSeek() const { return film_ && film_->CanSeek(); }
    bool CanSkipNext() const override;
    bool CanSkipPrevious() const override;

    /// What the user wants, here or at another device. Fails with a `TavuErrorException` that tells why not.
    Async::Task<> ObeyAsync(PlayerOrder::Any order);

    Async::Task<> ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter) override;
    /// An item of the queue that plays, as somebody has chosen it: `origin` is a word of the usage metrics.
    void PlayItem(std::shared_ptr<TavuNet::TavuItem> item, const QString& origin);

    /// None while nothing plays.
    std::optional<TavuNet::TimelineData> GetMediaTimelineData(TimelineDataTargets targets) const;

    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;
    void OnNavigatedFrom(NavigationMode mode, IPageBase& page) override;
    void OnLoadedState() override { OnResumedState(); }
    void OnResumedState() override { StartFilm(); }
    void OnAppResumed() override;
    /// The time to note down figures.
    void SaveMetrics() {
        if (film_) film_->SaveMetrics();
    }

signals:
    void playerChanged();
    /// What can be done now, and what is told, is another.
    void changed();

private:
    void Do(const PlayerOrder::Play&);
    void Do(const PlayerOrder::Pause&);
    void Do(const PlayerOrder::TogglePlayPause&);
    void Do(const PlayerOrder::Stop&);
    void Do(const PlayerOrder::SkipNext&) { Skip(1); }
    void Do(const PlayerOrder::SkipPrevious&) { Skip(-1); }
    void Do(const PlayerOrder::StepForward&);
    void Do(const PlayerOrder::StepBack&);
    void Do(const PlayerOrder::FastForward&) { Do(PlayerOrder::StepForward()); }
    void Do(const PlayerOrder::Rewind&) { Do(PlayerOrder::StepBack()); }
    void Do(const PlayerOrder::SeekTo& order);
    void Do(const PlayerOrder::SetVolume& order);
    template <class NotForVideos>
    void Do(const NotForVideos&) {}

    VideoScreen MakeScreen();
    void BeginFilm(VideoScreen screen);
    /// While Tavu closes or the machine sleeps, nothing begins: `OnAppResumed` catches up on it.
    void StartFilm();
    /// The application closes, or the machine goes to sleep.
    void FollowSuspension();
    void ChangeQuality(VideoQualitySetting setting);

    // What comes next.
    void Skip(int direction);
    Async::Task<> MoveOnAsync(int distance, PlayedFilm::Next next, QString origin, std::stop_token token);
    Async::Task<> PreparePostPlayAsync(std::stop_token token);
    Async::Task<> LoadAsync(PlayQueuePageNavigationParams parameter, std::shared_ptr<TavuNet::TavuMedia> mediaBefore,
                            std::stop_token token);

    const MakePlayer makePlayer_;
    std::optional<Async::Scope> visit_;
    std::shared_ptr<PlayedFilm> film_;  ///< null while nobody is on the page
    bool hasOldPicture_ = false;        ///< of the film before this one
    /// How far, as long as the server is asked what is there.
    struct {
        int distance = 0;
        std::stop_token token;
    } skip_;
    std::optional<std::stop_callback<std::function<void()>>> suspension_;
    bool isSuspended_ = false;
};

}  // namespace Tavu
