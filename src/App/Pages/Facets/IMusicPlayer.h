#pragma once

#include <Foundation/Pages/IRemoteControlTarget.h>
#include <Foundation/Pages/ITimelineDataGenerator.h>

#include <array>

namespace Tavu {

/// Plays music whatever the user looks at: this device does, and the other player that he controls. Main thread only.
class IMusicPlayer {
public:
    using Time = std::chrono::milliseconds;
    enum class Place { ThisDevice, ControlledPlayer };

    virtual ~IMusicPlayer();

    /// That of this device; null in a process without one.
    static IMusicPlayer* Current() { return players_[std::size_t(Place::ThisDevice)]; }
    /// The one that the user means: that of the player which he controls, else that of this device.
    static IMusicPlayer* Get();

    bool IsRemote() const { return place_ == Place::ControlledPlayer; }
    /// There is a queue of tracks; without one the commands do nothing.
    virtual bool IsAvailable() const = 0;
    /// One can be heard, or will be soon.
    virtual bool IsPlaying() const = 0;
    /// One is on or, on this device, paused. One that was stopped, or is only left from another day, is not.
    virtual bool IsOpen() const { return IsPlaying(); }

    virtual void Play() = 0;
    virtual void Pause() = 0;
    virtual void Stop() = 0;
    virtual void SkipNext() = 0;
    virtual void SkipPrevious() = 0;
    /// To the entry of the queue with this key.
    virtual void SkipTo(const QString& key) = 0;
    virtual void StepForward() = 0;
    virtual void StepBack() = 0;
    virtual void SeekTo(Time position) = 0;
    /// From 0 to 1.
    virtual void SetVolume(double volume) = 0;
    virtual void SetMuted(bool isMuted) = 0;
    virtual void SetShuffle(ShuffleType shuffle) = 0;
    virtual void SetRepeat(TavuNet::RepeatType repeat) = 0;

    virtual TavuNet::TimelineData GetMediaTimelineData(TimelineDataTargets targets) const = 0;

protected:
    explicit IMusicPlayer(Place place) : place_(place) { players_[std::size_t(place)] = this; }

private:
    static inline std::array<IMusicPlayer*, 2> players_{};
    const Place place_;
};

}  // namespace Tavu
