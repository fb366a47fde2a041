#pragma once

#include "VideoControls.h"
#include "VideoPlayerPageDataSource.h"

#include <App/Pages/Facets/MediaWidget.h>
#include <App/Views/Players/RemoteControlStatus.h>
#include <App/Views/Players/RemotePlayback.h>

namespace Tavu {

/// The controls over a video that the user controls on another player. They show what that player tells, and follow it
/// to whatever it plays next. Main thread only.
class RemoteVideoPlayerInteractiveViewModel : public VideoControls {
    Q_OBJECT
public:
    using Data = std::shared_ptr<VideoPlayerPageDataSource>;

    /// A player that has stopped for so long has not just gone on to the next video.
    static constexpr std::chrono::seconds LongestPause{3};

    /// Has the selected player play what `data` has, unless it does already.
    void Start(Data data);
    /// Another page is there. The player goes on.
    void Hide() { widget_->Clear(); }
    /// The page is left for good.
    void End();
    /// Playing begins anew when the player has stopped.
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
    /// The video is over there, and nothing has followed it; or the user wants it to end.
    void ended();

protected:
    Time PlayedPosition() const override { return data_ ? data_->initialPosition : Time(); }
    Time Duration() const override;

private:
    using Control = TavuNet::PlayerControl;

    bool Can(Control control) const { return playback_ && playback_->Can(control); }
    void OnChanged();
    void FollowQueue();
    void ShowStatus();
    Async::Task<> EndLaterAsync(std::stop_token token);

    Data data_;
    std::shared_ptr<RemotePlayback> playback_;
    RemoteControlStatus status_;
    const std::shared_ptr<MediaWidget> widget_ = Async::Make<MediaWidget>();
    bool hasBegun_ = false;
    std::optional<Async::Latest> pause_;  ///< while the player has stopped
};

}  // namespace Tavu
