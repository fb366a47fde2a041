#pragma once

#include <Foundation/Pages/ITimelineDataGenerator.h>
#include <Foundation/Pages/PlayerOrder.h>

#include <array>

namespace Tavu {

/// Plays music whatever the user looks at: this device does, and the other player that he controls. Main thread only.
class IMusicPlayer {
public:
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

    /// Music has no streams to choose from; all else it obeys.
    void Obey(PlayerOrder::Any order);
    virtual void SetMuted(bool isMuted) = 0;

    virtual TavuNet::TimelineData GetMediaTimelineData(TimelineDataTargets targets) const = 0;

protected:
    explicit IMusicPlayer(Place place) : place_(place) { players_[std::size_t(place)] = this; }

    /// What means the same for music is one order by then: no toggling, and no winding.
    virtual void CarryOut(const PlayerOrder::Any& order) = 0;

private:
    static inline std::array<IMusicPlayer*, 2> players_{};
    const Place place_;
};

}  // namespace Tavu
