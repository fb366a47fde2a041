#include "VideoPlayerInteractiveViewModel.h"

#include <Foundation/Playback/HeardVolume.h>
#include <Foundation/Preferences/Preferences.h>

namespace Tavu {

using namespace std::chrono_literals;

VideoPlayerInteractiveViewModel::VideoPlayerInteractiveViewModel(std::shared_ptr<VideoPlayerFacet> facet)
    : facet_(std::move(facet)) {
    QAccessible::installActivationObserver(this);
    connect(facet_.get(), &VideoPlayerFacet::playerChanged, this, &VideoPlayerInteractiveViewModel::FollowPlayer);
    connect(facet_.get(), &VideoPlayerFacet::changed, this, &VideoPlayerInteractiveViewModel::OnChanged);
}

void VideoPlayerInteractiveViewModel::FollowPlayer() {
    if (const auto* player = Player()) {
        hasPoster_ = true;
        isMenuOpen_ = false;
        connect(player, &VideoPlayer::positionChanged, this, &VideoPlayerInteractiveViewModel::positionChanged);
        connect(player, &VideoPlayer::volumeChanged, this, &VideoPlayerInteractiveViewModel::volumeChanged);
        connect(player, &VideoPlayer::mutedChanged, this, &VideoPlayerInteractiveViewModel::volumeChanged);
    }
    emit playerChanged();
    emit volumeChanged();
    OnChanged();
}

void VideoPlayerInteractiveViewModel::OnChanged() {
    if (facet_->IsMediaStarted()) hasPoster_ = false;
    if (!CanSeek()) StopScrubbing();
    const bool isPlaying = facet_->IsPlaying();
    const bool hasChanged = std::exchange(isPlaying_, isPlaying) != isPlaying;
    if (hasChanged && (isInteractive_ || !isPlaying)) Interact();  // a start by itself brings no controls
    OnPropertiesChanged();
    emit positionChanged();
}

int VideoPlayerInteractiveViewModel::VolumePercent() const { return Player() ? qRound(Player()->Volume() * 100) : 0; }

void VideoPlayerInteractiveViewModel::SetMuted(bool isMuted) {
    if (!Player()) return;
    Player()->SetMuted(isMuted);
    const double last = Preferences::Current()->VideoPlayerVolume() / 100.0;
    if (!isMuted && IsMuted()) Player()->SetVolume(HeardVolume(last).Follow(0));
}

void VideoPlayerInteractiveViewModel::Interact() {
    SetProperty(isInteractive_, true, &VideoPlayerInteractiveViewModel::isInteractiveChanged);
    static_cast<void>(HideLaterAsync(autoHide_.Begin()));
}

void VideoPlayerInteractiveViewModel::Hide() {
    autoHide_.End();
    SetProperty(isInteractive_, false, &VideoPlayerInteractiveViewModel::isInteractiveChanged);
}

Async::Task<> VideoPlayerInteractiveViewModel::HideLaterAsync(std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(AutoHideInterval, token);
    if (IsPlaying() && !isMenuOpen_ && !IsScrubbing())
        SetProperty(isInteractive_, false, &VideoPlayerInteractiveViewModel::isInteractiveChanged);
}

}  // namespace Tavu
