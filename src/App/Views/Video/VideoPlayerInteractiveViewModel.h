#pragma once

#include "VideoPlayerFacet.h"

namespace Tavu {

/// What the controls over a video show and do. They come when the user does something, and go when he only watches.
/// Times are milliseconds in the part that plays. Main thread only.
class VideoPlayerInteractiveViewModel : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::VideoPlayer* player READ Player NOTIFY playerChanged)
    Q_PROPERTY(Tavu::VideoSubtitles* subtitles READ Subtitles NOTIFY playerChanged)
    Q_PROPERTY(bool hasPoster READ HasPoster NOTIFY propertiesChanged)
    Q_PROPERTY(bool isOpening READ IsOpening NOTIFY propertiesChanged)
    Q_PROPERTY(bool isPlaying READ IsPlaying NOTIFY propertiesChanged)
    Q_PROPERTY(bool canSeek READ CanSeek NOTIFY propertiesChanged)
    Q_PROPERTY(bool canSkipNext READ CanSkipNext NOTIFY propertiesChanged)
    Q_PROPERTY(bool canSkipPrevious READ CanSkipPrevious NOTIFY propertiesChanged)
    Q_PROPERTY(double duration READ GetDuration NOTIFY propertiesChanged)
    Q_PROPERTY(double position READ GetPosition NOTIFY positionChanged)
    Q_PROPERTY(QString elapsed READ Elapsed NOTIFY positionChanged)
    Q_PROPERTY(QString remaining READ Remaining NOTIFY positionChanged)
    Q_PROPERTY(bool isScrubbing READ IsScrubbing NOTIFY positionChanged)
    Q_PROPERTY(QString preview READ Preview NOTIFY positionChanged)
    Q_PROPERTY(int volumePercent READ VolumePercent WRITE SetVolumePercent NOTIFY volumeChanged)
    Q_PROPERTY(bool isMuted READ IsMuted WRITE SetMuted NOTIFY volumeChanged)
    Q_PROPERTY(bool isZoomed MEMBER isZoomed_ NOTIFY isZoomedChanged)
    Q_PROPERTY(bool isInteractive READ IsInteractive NOTIFY isInteractiveChanged)
    Q_PROPERTY(bool isPointerOver MEMBER isPointerOver_ NOTIFY heldChanged)
    Q_PROPERTY(bool isMenuOpen MEMBER isMenuOpen_ NOTIFY heldChanged)

public:
    using Time = VideoPlayerFacet::Time;

    /// The controls stay for so long after the last thing that the user did.
    static constexpr std::chrono::seconds AutoHideInterval{3};

    explicit VideoPlayerInteractiveViewModel(std::shared_ptr<VideoPlayerFacet> facet);

    VideoPlayer* Player() const { return facet_->Player(); }
    VideoSubtitles* Subtitles() const { return facet_->Subtitles(); }
    /// Until the first picture since the user came.
    bool HasPoster() const { return hasPoster_; }
    bool IsOpening() const { return GetState() == PlayerState::Opening; }
    /// Or will as soon as it can.
    bool IsPlaying() const { return isPlaying_; }
    bool IsSounding() const { return GetState() == PlayerState::Playing; }
    bool CanSeek() const { return facet_->CanSeek(); }
    bool CanSkipNext() const { return facet_->CanSkipNext(); }
    bool CanSkipPrevious() const { return facet_->CanSkipPrevious(); }

    /// While the user looks for a place, that one.
    Time Position() const { return scrubbed_.value_or(facet_->Position()); }
    QString Elapsed() const;
    QString Remaining() const;

    // The user looks for a place in the video, which goes on meanwhile.

    Q_INVOKABLE void Scrub(double position);
    Q_INVOKABLE void EndScrubbing();
    bool IsScrubbing() const { return scrubbed_.has_value(); }
    /// The scene there; empty when the server has none.
    QString Preview() const;

    int VolumePercent() const;
    void SetVolumePercent(int percent) { facet_->SetVolume(percent / 100.0); }
    bool IsMuted() const { return Player() && Player()->IsMuted(); }
    void SetMuted(bool isMuted);

    Q_INVOKABLE void TogglePlayPause() { facet_->TogglePlayPause(); }
    Q_INVOKABLE void StepBack() { facet_->StepBack(); }
    Q_INVOKABLE void StepForward() { facet_->StepForward(); }
    Q_INVOKABLE void SkipPrevious() { facet_->SkipPrevious(); }
    Q_INVOKABLE void SkipNext() { facet_->SkipNext(); }

    /// The controls can be seen. They always can unless something plays.
    bool IsInteractive() const { return isInteractive_; }
    /// The user did something.
    Q_INVOKABLE void Interact();

signals:
    void playerChanged();
    void positionChanged();
    void volumeChanged();
    void isZoomedChanged();
    void isInteractiveChanged();
    void heldChanged();

private:
    PlayerState GetState() const { return Player() ? Player()->State() : PlayerState::Closed; }
    double GetPosition() const { return double(Position().count()); }
    double GetDuration() const { return double(facet_->Duration().count()); }

    void FollowPlayer();
    void OnChanged();
    /// The user is at the controls, though he does nothing.
    bool AreHeld() const;
    Async::Task<> HideLaterAsync(std::stop_token token);

    const std::shared_ptr<VideoPlayerFacet> facet_;
    bool hasPoster_ = true;
    bool isPlaying_ = false;
    std::optional<Time> scrubbed_;
    bool isZoomed_ = false;
    bool isInteractive_ = true;
    bool isPointerOver_ = false;
    bool isMenuOpen_ = false;
    Async::Latest rest_{Token()};
};

}  // namespace Tavu
