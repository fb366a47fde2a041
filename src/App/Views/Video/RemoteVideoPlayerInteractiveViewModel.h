#pragma once

#include "VideoControls.h"
#include "VideoPlayerPageDataSource.h"

#include <App/Pages/Playback/MediaWidget.h>
#include <App/Pages/Playback/RemotePlayback.h>
#include <App/Views/Players/RemoteControlStatus.h>

namespace Tavu {

/// The controls for a video that plays on another player. They show the state that the player reports, and follow it to
/// the next video. Main thread only.
class RemoteVideoPlayerInteractiveViewModel : public VideoControls {
    Q_OBJECT
public:
    using Data = std::shared_ptr<VideoPlayerPageDataSource>;

    /// A player also reports a stop between two videos. Only when it has stopped for this long, playback is over.
    static constexpr std::chrono::seconds LongestPause{3};
    /// The same while another video is to follow, to which the player may count down for ten seconds.
    static constexpr std::chrono::seconds LongestCountdown{13};

    /// Starts the item of `data` on the selected player, unless the player plays it already (`isAttaching`).
    void Start(Data data);
    /// The user has left the page for another one. The player keeps playing.
    void Hide() { widget_->Clear(); }
    /// The page was closed and will not come back.
    void End();
    /// `Play` starts the video again when the player has stopped.
    Async::Task<> ObeyAsync(PlayerOrder::Any order) override;

    bool IsPlaying() const override { return playback_ && playback_->IsPlaying(); }
    bool CanPlay() const override { return Can(Control::PlayPause); }
    bool CanStop() const override { return Can(Control::Stop); }
    bool CanSeek() const override { return Can(Control::SeekTo); }
    bool CanStep() const override { return Can(Control::StepForward) || Can(Control::StepBack); }
    bool CanSkipNext() const override;
    bool CanSkipPrevious() const override;
    bool CanSetVolume() const override { return Can(Control::Volume); }

    int VolumePercent() const override { return playback_ ? qRound(playback_->Volume() * 100) : 0; }
    bool IsMuted() const override { return playback_ && playback_->IsMuted(); }
    void SetMuted(bool isMuted) override;

signals:
    /// The player has stopped and no other video has followed, or the user has pressed Stop.
    void ended();

protected:
    Time PlayedPosition() const override { return data_ ? data_->initialPosition : Time(); }
    Time Duration() const override;

private:
    using Control = TavuNet::PlayerControl;

    bool Can(Control control) const { return playback_ && playback_->Can(control); }
    Async::Task<> SeekToAsync(Time position);
    void OnChanged();
    void FollowQueue();
    bool IsLastOfQueue() const;
    void ShowStatus();
    Async::Task<> EndLaterAsync(std::stop_token token);

    /// Tells the other pages how far the item was watched, as after playback on this device.
    void TellPages() const;

    Data data_;
    std::shared_ptr<RemotePlayback> playback_;
    RemoteControlStatus status_;
    const std::shared_ptr<MediaWidget> widget_ = Async::Make<MediaWidget>();
    bool hasBegun_ = false;
    std::optional<Async::Latest> pause_;  ///< the wait while the player reports a stop
};

}  // namespace Tavu
