#pragma once

#include <App/Binding/BindableBase.h>
#include <Foundation/Pages/PlayerOrder.h>

namespace Tavu {

/// The state and the commands of the controls over a video, whether it plays here or on another player. Times are
/// milliseconds. Main thread only.
class VideoControls : public Tavu::BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    /// Also true while the video still opens or buffers.
    Q_PROPERTY(bool isPlaying READ IsPlaying NOTIFY propertiesChanged)
    Q_PROPERTY(bool canPlay READ CanPlay NOTIFY propertiesChanged)
    /// Whether there is a Stop button: a video on another player keeps playing when its page is closed.
    Q_PROPERTY(bool canStop READ CanStop NOTIFY propertiesChanged)
    Q_PROPERTY(bool canSeek READ CanSeek NOTIFY propertiesChanged)
    Q_PROPERTY(bool canStep READ CanStep NOTIFY propertiesChanged)
    Q_PROPERTY(bool canSkipNext READ CanSkipNext NOTIFY propertiesChanged)
    Q_PROPERTY(bool canSkipPrevious READ CanSkipPrevious NOTIFY propertiesChanged)
    Q_PROPERTY(bool canSetVolume READ CanSetVolume NOTIFY propertiesChanged)
    /// Whether the video plays on this device: only then are there buttons for zoom, quality, streams and sharing.
    Q_PROPERTY(bool hasPicture READ HasPicture CONSTANT)
    Q_PROPERTY(double duration READ GetDuration NOTIFY propertiesChanged)
    Q_PROPERTY(double position READ GetPosition NOTIFY positionChanged)
    Q_PROPERTY(QString total READ Total NOTIFY propertiesChanged)
    Q_PROPERTY(QString elapsed READ Elapsed NOTIFY positionChanged)
    Q_PROPERTY(QString remaining READ Remaining NOTIFY positionChanged)
    Q_PROPERTY(bool isScrubbing READ IsScrubbing NOTIFY positionChanged)
    Q_PROPERTY(QString preview READ Preview NOTIFY positionChanged)
    Q_PROPERTY(int volumePercent READ VolumePercent WRITE SetVolumePercent NOTIFY volumeChanged)
    Q_PROPERTY(bool isMuted READ IsMuted WRITE SetMuted NOTIFY volumeChanged)
    Q_PROPERTY(bool isZoomed MEMBER isZoomed_ NOTIFY isZoomedChanged)
    Q_PROPERTY(bool isMenuOpen MEMBER isMenuOpen_ NOTIFY interactionChanged)

public:
    using Time = std::chrono::milliseconds;

    VideoControls();

    virtual bool IsPlaying() const = 0;
    virtual bool CanPlay() const { return true; }
    virtual bool CanStop() const { return false; }
    virtual bool CanSeek() const = 0;
    virtual bool CanStep() const { return CanSeek(); }
    virtual bool CanSkipNext() const = 0;
    virtual bool CanSkipPrevious() const = 0;
    virtual bool CanSetVolume() const { return true; }
    virtual bool HasPicture() const { return false; }

    /// The playback position or, while the user is scrubbing, the chosen one.
    Time Position() const { return scrubbed_.value_or(PlayedPosition()); }
    QString Total() const;
    QString Elapsed() const;
    QString Remaining() const;

    // Scrubbing: the user looks for a position while the video keeps playing. `EndScrubbing` seeks to it.

    Q_INVOKABLE void Scrub(double position);
    Q_INVOKABLE void EndScrubbing();
    bool IsScrubbing() const { return scrubbed_.has_value(); }
    /// The thumbnail for the chosen position; empty when the server has none.
    virtual QString Preview() const { return {}; }

    virtual int VolumePercent() const = 0;
    void SetVolumePercent(int percent) { Obey(PlayerOrder::SetVolume{percent / 100.0}); }
    virtual bool IsMuted() const = 0;
    virtual void SetMuted(bool isMuted) = 0;

    Q_INVOKABLE void TogglePlayPause() { Obey(PlayerOrder::TogglePlayPause()); }
    Q_INVOKABLE void Stop() { Obey(PlayerOrder::Stop()); }
    Q_INVOKABLE void StepBack() { Obey(PlayerOrder::StepBack()); }
    Q_INVOKABLE void StepForward() { Obey(PlayerOrder::StepForward()); }
    Q_INVOKABLE void SkipPrevious() { Obey(PlayerOrder::SkipPrevious()); }
    Q_INVOKABLE void SkipNext() { Obey(PlayerOrder::SkipNext()); }
    virtual Async::Task<> ObeyAsync(PlayerOrder::Any order) = 0;

    /// To be called after each input of the user. Controls that hide by themselves then stay visible for a while.
    virtual void Interact() {}

signals:
    void positionChanged();
    void volumeChanged();
    void isZoomedChanged();
    void interactionChanged();

protected:
    virtual Time PlayedPosition() const = 0;
    virtual Time Duration() const = 0;
    void StopScrubbing() { scrubbed_.reset(); }

    /// Keeps the controls visible without any input.
    bool isMenuOpen_ = false;

private:
    void Obey(PlayerOrder::Any order);
    double GetPosition() const { return double(Position().count()); }
    double GetDuration() const { return double(Duration().count()); }

    std::optional<Time> scrubbed_;
    bool isZoomed_ = false;
};

}  // namespace Tavu
