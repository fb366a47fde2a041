#pragma once

#include "VideoControls.h"
#include "VideoPlayerFacet.h"

namespace Tavu {

/// The controls over a video that plays here. They come when the user does something, and go when he only watches.
/// Times are milliseconds in the part that plays. Main thread only.
class VideoPlayerInteractiveViewModel : public Tavu::VideoControls {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::VideoPlayer* player READ Player NOTIFY playerChanged)
    Q_PROPERTY(Tavu::VideoSubtitles* subtitles READ Subtitles NOTIFY playerChanged)
    Q_PROPERTY(bool hasPoster READ HasPoster NOTIFY propertiesChanged)
    Q_PROPERTY(bool isPictureOld READ IsPictureOld NOTIFY propertiesChanged)
    Q_PROPERTY(bool isOpening READ IsOpening NOTIFY propertiesChanged)
    Q_PROPERTY(bool isInteractive READ IsInteractive NOTIFY isInteractiveChanged)

public:
    /// The controls stay for so long after the last thing that the user did.
    static constexpr std::chrono::seconds AutoHideInterval{3};

    explicit VideoPlayerInteractiveViewModel(std::shared_ptr<VideoPlayerFacet> facet);

    VideoPlayer* Player() const { return facet_->Player(); }
    VideoSubtitles* Subtitles() const { return facet_->Subtitles(); }
    /// Until the first picture since the user came.
    bool HasPoster() const { return hasPoster_; }
    bool IsPictureOld() const { return facet_->IsPictureOld(); }
    bool IsOpening() const { return Player() && Player()->State() == PlayerState::Opening; }
    bool IsSounding() const { return facet_->State() == PlayerState::Playing; }
    /// The controls can be seen. They always can unless something plays.
    bool IsInteractive() const { return isInteractive_; }

    bool IsPlaying() const override { return isPlaying_; }
    bool CanSeek() const override { return facet_->CanSeek(); }
    bool CanSkipNext() const override { return facet_->CanSkipNext(); }
    bool CanSkipPrevious() const override { return facet_->CanSkipPrevious(); }
    bool HasPicture() const override { return true; }
    QString Preview() const override;

    int VolumePercent() const override;
    bool IsMuted() const override { return Player() && Player()->IsMuted(); }
    void SetMuted(bool isMuted) override;

    Async::Task<> ObeyAsync(PlayerOrder::Any order) override { return facet_->ObeyAsync(std::move(order)); }
    void Interact() override;

signals:
    void playerChanged();
    void isInteractiveChanged();

protected:
    Time PlayedPosition() const override { return facet_->Position(); }
    Time Duration() const override { return facet_->Duration(); }

private:
    void FollowPlayer();
    void OnChanged();
    bool AreHeld() const;
    Async::Task<> HideLaterAsync(std::stop_token token);

    const std::shared_ptr<VideoPlayerFacet> facet_;
    bool hasPoster_ = true;
    bool isPlaying_ = false;
    bool isInteractive_ = true;
    Async::Latest rest_{Token()};
};

}  // namespace Tavu
