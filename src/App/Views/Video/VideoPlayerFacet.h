#pragma once

#include <App/Pages/Facets/IMediaPlayerFacet.h>
#include <App/Views/Video/Playback/PlayedFilm.h>
#include <Foundation/Display/DisplayActiveScope.h>
#include <Foundation/Pages/ITimelineDataGenerator.h>
#include <Foundation/Pages/PageFacet.h>
#include <Foundation/Pages/PlayerOrder.h>

namespace Tavu {

/// Plays the videos of a page, one after the other: makes the player, carries out the user's commands, and finds the
/// next video. The page shows the picture of `Player`. Main thread only.
class VideoPlayerFacet : public QObject, public PageFacet, public IMediaPlayerFacet {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;
    using MakePlayer = std::function<std::shared_ptr<VideoPlayer>()>;

    explicit VideoPlayerFacet(MakePlayer makePlayer) : makePlayer_(std::move(makePlayer)) {}

    // All of these are null, zero or false while the user is on another page, or nothing plays.

    VideoPlayer* Player() const { return film_ ? film_->Screen().player.get() : nullptr; }
    /// The subtitles that the page shows over the picture.
    VideoSubtitles* Subtitles() const { return film_ ? film_->Screen().subtitles.get() : nullptr; }
    PlayerState State() const { return film_ ? film_->State() : PlayerState::Closed; }
    /// Also true while the film still opens or buffers, and between two clips.
    bool IsPlaying() const;
    /// Whether the first picture of the film has been shown.
    bool IsMediaStarted() const { return film_ && film_->IsStarted(); }
    /// Whether the player still shows the last picture of the previous item.
    bool IsPictureOld() const { return hasOldPicture_; }
    Time Position() const { return film_ ? film_->Position() : Time(); }
    Time Duration() const { return film_ ? film_->Duration() : Time(); }
    /// The thumbnail for a position in the film; empty when the server has none.
    QString Preview(Time position) const;
    /// False for a stream that the server converts in one piece.
    bool CanSeek() const { return film_ && film_->CanSeek(); }
    bool CanSkipNext() const override;
    bool CanSkipPrevious() const override;

    /// Carries out a command of the user, given here or on another device. Fails with a `TavuErrorException` that
    /// contains the reason.
    Async::Task<> ObeyAsync(PlayerOrder::Any order);

    Async::Task<> ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter) override;
    /// Plays another item of the present queue. `origin` says where in the application the user chose it, for the usage
    /// metrics.
    void PlayItem(std::shared_ptr<TavuNet::TavuItem> item, const QString& origin);

    /// None while nothing plays.
    std::optional<TavuNet::TimelineData> GetMediaTimelineData(TimelineDataTargets targets) const;

    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;
    void OnNavigatedFrom(NavigationMode mode, IPageBase& page) override;
    void OnLoadedState() override { OnResumedState(); }
    void OnResumedState() override { StartFilm(); }
    void OnAppResumed() override;
    /// Saves the playing time so far, for the usage metrics.
    void SaveMetrics() {
        if (film_) film_->SaveMetrics();
    }

signals:
    void playerChanged();
    /// The available controls or the timeline have changed.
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

    /// Whether the present item has ended or was left, and the next one begins by itself.
    bool IsBetweenItems() const;
    VideoScreen MakeScreen();
    void BeginFilm(VideoScreen screen);
    /// Does nothing while the application closes or the machine sleeps; then `OnAppResumed` starts the film later.
    void StartFilm();
    /// Stops the film when the application closes or the machine goes to sleep.
    void FollowSuspension();
    void ChangeQuality(VideoQualitySetting setting);
    void UpdateDisplay();

    // The next video.
    void Skip(int direction);
    Async::Task<> MoveOnAsync(int distance, PlayedFilm::Next next, QString origin, std::stop_token token);
    Async::Task<> PreparePostPlayAsync(std::stop_token token);
    Async::Task<> LoadAsync(PlayQueuePageNavigationParams parameter, std::shared_ptr<TavuNet::TavuMedia> mediaBefore,
                            std::stop_token token);

    const MakePlayer makePlayer_;
    std::optional<Async::Scope> visit_;
    std::shared_ptr<PlayedFilm> film_;  ///< null while the user is on another page
    bool hasOldPicture_ = false;        ///< see `IsPictureOld`
    std::optional<DisplayActiveScope> display_;
    /// A skip that waits for the server: by how many items, and the token that cancels it.
    struct {
        int distance = 0;
        std::stop_token token;
    } skip_;
    std::optional<std::stop_callback<std::function<void()>>> suspension_;
    bool isSuspended_ = false;
};

}  // namespace Tavu
