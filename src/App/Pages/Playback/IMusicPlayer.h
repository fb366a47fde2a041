#pragma once

#include <Foundation/Pages/ITimelineDataGenerator.h>
#include <Foundation/Pages/PlayerOrder.h>

#include <array>

namespace Tavu {

/// Plays music whichever page is open, on this device or on the player that the user controls. Main thread only.
class IMusicPlayer {
public:
    enum class Place { ThisDevice, ControlledPlayer };

    virtual ~IMusicPlayer();

    /// The player of this device; null in a process without one.
    static IMusicPlayer* Current() { return players_[std::size_t(Place::ThisDevice)]; }
    /// The player that the user's commands are for: the controlled one if there is one, otherwise that of this device.
    static IMusicPlayer* Get();
    /// The player that media keys are for: that of this device while it has music open that the controlled player has
    /// not taken over, otherwise as `Get`.
    static IMusicPlayer* GetHeard();

    bool IsRemote() const { return place_ == Place::ControlledPlayer; }
    /// There is a queue of tracks; without one the commands do nothing.
    virtual bool IsAvailable() const = 0;
    /// A track plays, or will soon.
    virtual bool IsPlaying() const = 0;
    /// A track plays or, on this device, is paused. One that was stopped, or restored from an earlier run, does not
    /// count.
    virtual bool IsOpen() const { return IsPlaying(); }

    /// Carries out any order but `SetStreams`: music has no streams to choose from.
    void Obey(PlayerOrder::Any order);
    virtual void SetMuted(bool isMuted) = 0;

    virtual TavuNet::TimelineData GetMediaTimelineData(TimelineDataTargets targets) const = 0;

protected:
    explicit IMusicPlayer(Place place) : place_(place) { players_[std::size_t(place)] = this; }

    /// Gets no `TogglePlayPause`, `FastForward` and `Rewind`: `Obey` has turned them into play, pause and skips.
    virtual void CarryOut(const PlayerOrder::Any& order) = 0;

private:
    static inline std::array<IMusicPlayer*, 2> players_{};
    const Place place_;
};

}  // namespace Tavu
