#pragma once

#include "MusicPlayerItemDataSource.h"

#include <App/Popups/ModelessMessage.h>
#include <App/Views/PlayQueues/PlayQueuePageDataSource.h>
#include <Foundation/Display/DisplayActiveScope.h>
#include <Net/Timelines/TimelineData.h>

namespace Tavu {

/// The current song and the play queue around it. This object lives as long as the player, which keeps it up to date
/// whether a page shows it or not.
class MusicPlayerPageDataSource : public Tavu::PlayQueuePageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::MusicPlayerItemDataSource* nowPlaying READ NowPlaying NOTIFY nowPlayingChanged)
    Q_PROPERTY(QString previousImage READ PreviousImage NOTIFY propertiesChanged)
    Q_PROPERTY(QString nextImage READ NextImage NOTIFY propertiesChanged)
    Q_PROPERTY(bool isShuffled READ IsShuffled NOTIFY propertiesChanged)
    Q_PROPERTY(bool isPlaying READ IsPlaying NOTIFY stateChanged)
    Q_PROPERTY(bool canPlay READ CanPlay NOTIFY stateChanged)
    Q_PROPERTY(bool canRepeat READ CanRepeat NOTIFY stateChanged)
    Q_PROPERTY(bool canSetVolume READ CanSetVolume NOTIFY stateChanged)
    Q_PROPERTY(bool canSeek READ CanSeek NOTIFY stateChanged)
    Q_PROPERTY(bool hasSteps READ HasSteps NOTIFY stateChanged)
    Q_PROPERTY(bool canStep READ CanStep NOTIFY stateChanged)
    Q_PROPERTY(bool canSkipNext READ CanSkipNext NOTIFY progressChanged)
    Q_PROPERTY(bool canSkipPrevious READ CanSkipPrevious NOTIFY progressChanged)
    Q_PROPERTY(Repeat repeat READ GetRepeat NOTIFY stateChanged)
    Q_PROPERTY(double progress READ ProgressInMilliseconds NOTIFY progressChanged)
    Q_PROPERTY(double duration READ DurationInMilliseconds NOTIFY progressChanged)
    Q_PROPERTY(QString progressText READ NowPlayingProgressText NOTIFY progressChanged)
    Q_PROPERTY(QString remainingText READ NowPlayingTimeRemainingText NOTIFY progressChanged)
    Q_PROPERTY(int volume READ Volume NOTIFY volumeChanged)
    Q_PROPERTY(bool isMuted READ IsMuted NOTIFY volumeChanged)
    Q_PROPERTY(Tavu::ModelessMessageDataSource* failure READ Failure NOTIFY failureChanged)
    Q_PROPERTY(bool isPlaylistOpen MEMBER isPlaylistOpen_ NOTIFY isPlaylistOpenChanged)
    Q_PROPERTY(bool isLyricShown READ IsLyricShown WRITE SetLyricShown NOTIFY isLyricShownChanged)
    Q_PROPERTY(bool isTimedLyricInSync READ IsTimedLyricInSync WRITE SetTimedLyricInSync NOTIFY isLyricShownChanged)

public:
    using Time = std::chrono::milliseconds;
    enum class Repeat { None, One, All };
    Q_ENUM(Repeat)

    MusicPlayerPageDataSource() : PlayQueuePageDataSource(TavuNet::MediaType::Music) {}

    /// Loads nothing: a queue in `parameter` goes to the player, by `playRequested`.
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;

    // Set by the player.

    /// Shows another queue, or a new state of the present one. Its selected item is the current song.
    void ShowQueue(Queue queue);
    void SetState(bool isPlaying, bool canSeek);
    void SetStepping(bool hasSteps) { SetProperty(hasSteps_, hasSteps, &MusicPlayerPageDataSource::stateChanged); }
    void SetRepeat(TavuNet::RepeatType repeat);
    /// Whether the server has yet to send the part of a long queue that is around the current song. Skipping is
    /// possible meanwhile, since there may be more songs.
    void SetPartMissing(bool isMissing) {
        SetProperty(isPartMissing_, isMissing, &MusicPlayerPageDataSource::progressChanged);
    }
    void SetProgress(Time progress, Time duration);
    void SetVolume(int volume, bool isMuted);

    /// What only another player reports. Not set for this device.
    struct Remote {
        QString player;
        TavuNet::PlayerControllable controllable;
        bool isShuffled = false;

        bool operator==(const Remote&) const = default;
    };
    void SetRemote(Remote remote);
    /// Shows an error of the other player; an empty text removes it.
    void SetFailure(const QString& text);

    /// Null when there is nothing to play.
    MusicPlayerItemDataSource* NowPlaying() const { return nowPlaying_.get(); }
    PlayQueue::Item NowPlayingItem() const { return nowPlaying_ ? nowPlaying_->Item() : nullptr; }
    bool IsPlaying() const { return isPlaying_; }
    bool CanPlay() const { return Allows(TavuNet::PlayerControl::PlayPause); }
    bool CanRepeat() const { return Allows(TavuNet::PlayerControl::Repeat); }
    bool CanSetVolume() const { return Allows(TavuNet::PlayerControl::Volume); }
    bool CanShuffle() const override {
        return PlayQueuePageDataSource::CanShuffle() && Allows(TavuNet::PlayerControl::Shuffle);
    }
    bool CanSeek() const { return canSeek_; }
    /// Whether there are buttons for steps of some seconds. They stay while the next song opens, though it cannot step
    /// yet.
    bool HasSteps() const { return hasSteps_; }
    bool CanStep() const { return hasSteps_ && canSeek_; }
    bool IsPartMissing() const { return isPartMissing_; }
    bool CanSkipNext() const;
    bool CanSkipPrevious() const { return CanSkipPrevious(progress_); }
    /// The same at `position` in the song. Some seconds after its beginning, even the first song can skip back: to its
    /// own beginning.
    bool CanSkipPrevious(Time position) const;
    bool IsShuffled() const { return remote_ ? remote_->isShuffled : CurrentQueue() && CurrentQueue()->IsShuffled(); }
    TavuNet::RepeatType RepeatState() const { return repeat_; }
    TavuNet::RepeatType NextRepeatState() const { return TavuNet::NextRepeatType(repeat_); }
    Time NowPlayingProgress() const { return progress_; }
    QString NowPlayingProgressText() const;
    QString NowPlayingTimeRemainingText() const;
    int Volume() const { return volume_; }  ///< in percent
    bool IsMuted() const { return isMuted_ || volume_ == 0; }
    ModelessMessageDataSource* Failure() const { return failure_.get(); }

    // Lyrics.

    bool IsLyricShown() const { return isLyricShown_; }
    void SetLyricShown(bool isShown);
    /// Whether timed lyrics scroll with the song. They stop doing so when the user scrolls them.
    bool IsTimedLyricInSync() const { return isTimedLyricInSync_; }
    void SetTimedLyricInSync(bool isInSync);

    void OnPageActivated() override { UpdateDisplay(); }
    void OnPageDeactivated() override { display_.reset(); }
    /// The player has kept the data up to date.
    void OnResumedState() override {}

signals:
    /// The user wants to hear this queue.
    void playRequested(const Tavu::PlayQueuePageNavigationParams& parameter);

    void nowPlayingChanged();
    void stateChanged();
    void progressChanged();
    void volumeChanged();
    void failureChanged();
    void isPlaylistOpenChanged();
    void isLyricShownChanged();

protected:
    /// Names the player when that is another one; this device's music has no heading.
    void SetBreadcrumbs() override;

private:
    bool Allows(TavuNet::PlayerControl control) const { return !remote_ || remote_->controllable.testFlag(control); }
    QString PreviousImage() const;
    QString NextImage() const;
    Repeat GetRepeat() const { return Repeat(std::clamp(int(repeat_), 0, 2)); }
    double ProgressInMilliseconds() const { return double(progress_.count()); }
    double DurationInMilliseconds() const { return double(duration_.count()); }
    /// Whether skipping back restarts the song, instead of leading to the one before.
    bool IsPastBeginning() const;
    void UpdateLyric();
    void UpdateDisplay();

    std::shared_ptr<MusicPlayerItemDataSource> nowPlaying_;
    bool isPlaying_ = false;
    bool canSeek_ = false;
    bool hasSteps_ = false;
    TavuNet::RepeatType repeat_ = TavuNet::RepeatType::None;
    bool isPartMissing_ = false;
    Time progress_{}, duration_{};
    int volume_ = 100;
    bool isMuted_ = false;
    std::optional<Remote> remote_;
    std::shared_ptr<ModelessMessageDataSource> failure_;
    bool isPlaylistOpen_ = true;
    bool isLyricShown_ = false;
    bool isTimedLyricInSync_ = true;
    std::optional<DisplayActiveScope> display_;  ///< keeps the display on while timed lyrics scroll
};

}  // namespace Tavu
