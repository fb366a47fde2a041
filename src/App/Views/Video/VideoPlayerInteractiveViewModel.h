#pragma once

#include "VideoControls.h"
#include "VideoPlayerFacet.h"

#include <QAccessible>

namespace Tavu {

/// The controls over a video that plays on this device. They appear with every input, and hide while the user only
/// watches. Main thread only.
class VideoPlayerInteractiveViewModel : public Tavu::VideoControls, private QAccessible::ActivationObserver {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::VideoPlayer* player READ Player NOTIFY playerChanged)
    Q_PROPERTY(Tavu::VideoSubtitles* subtitles READ Subtitles NOTIFY playerChanged)
    Q_PROPERTY(bool hasPoster READ HasPoster NOTIFY propertiesChanged)
    Q_PROPERTY(bool isPictureOld READ IsPictureOld NOTIFY propertiesChanged)
    Q_PROPERTY(bool isOpening READ IsOpening NOTIFY propertiesChanged)
    Q_PROPERTY(bool isInteractive READ IsInteractive NOTIFY isInteractiveChanged)
    /// A screen reader needs the controls also while they are not visible.
    Q_PROPERTY(bool isRead MEMBER isRead_ NOTIFY isReadChanged)

public:
    /// How long the controls stay visible after the last input.
    static constexpr std::chrono::seconds AutoHideInterval{3};

    explicit VideoPlayerInteractiveViewModel(std::shared_ptr<VideoPlayerFacet> facet);
    ~VideoPlayerInteractiveViewModel() override { QAccessible::removeActivationObserver(this); }

    VideoPlayer* Player() const { return facet_->Player(); }
    VideoSubtitles* Subtitles() const { return facet_->Subtitles(); }
    /// Whether the artwork covers the player: until the first picture since the page was opened.
    bool HasPoster() const { return hasPoster_; }
    bool IsPictureOld() const { return facet_->IsPictureOld(); }
    bool IsOpening() const { return Player() && Player()->State() == PlayerState::Opening; }
    bool IsSounding() const { return facet_->State() == PlayerState::Playing; }
    /// Whether the controls are visible. They always are while nothing plays.
    bool IsInteractive() const { return isInteractive_; }

    bool IsPlaying() const override { return isPlaying_; }
    bool CanSeek() const override { return facet_->CanSeek(); }
    bool CanSkipNext() const override { return facet_->CanSkipNext(); }
    bool CanSkipPrevious() const override { return facet_->CanSkipPrevious(); }
    bool HasPicture() const override { return true; }
    QString Preview() const override { return IsScrubbing() ? facet_->Preview(Position()) : QString(); }

    int VolumePercent() const override;
    bool IsMuted() const override { return Player() && (Player()->IsMuted() || VolumePercent() == 0); }
    void SetMuted(bool isMuted) override;

    Async::Task<> ObeyAsync(PlayerOrder::Any order) override { return facet_->ObeyAsync(std::move(order)); }
    void Interact() override;
    /// For a video that begins by itself, as in a slideshow: the controls wait for the user's first input.
    void Hide();

signals:
    void playerChanged();
    void isInteractiveChanged();
    void isReadChanged();

protected:
    Time PlayedPosition() const override { return facet_->Position(); }
    Time Duration() const override { return facet_->Duration(); }

private:
    void accessibilityActiveChanged(bool isActive) override {
        SetProperty(isRead_, isActive, &VideoPlayerInteractiveViewModel::isReadChanged);
    }
    void FollowPlayer();
    void OnChanged();
    Async::Task<> HideLaterAsync(std::stop_token token);

    const std::shared_ptr<VideoPlayerFacet> facet_;
    bool hasPoster_ = true;
    bool isPlaying_ = false;
    bool isInteractive_ = true;
    bool isRead_ = QAccessible::isActive();
    Async::Latest autoHide_{Token()};
};

}  // namespace Tavu
