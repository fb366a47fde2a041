#pragma once

#include <Async/Clock.h>
#include <Foundation/Pages/PlayerOrder.h>

namespace Tavu {

/// Knows the volume to which a silenced player returns. Sliders, keys and the wheel pass many volumes on their way down
/// to 0, so only one that has lasted for a moment counts. All volumes are from 0 to 1.
class HeardVolume {
public:
    /// For a player of which nothing is known yet.
    HeardVolume() = default;
    /// For a player that has had this volume for a while.
    explicit HeardVolume(double volume) : heard_(volume > 0 ? volume : PlayerOrder::SetVolume::Audible) {}

    /// Takes the player's present volume. Returns the one to store: for 0, the last that was heard, which is 0 when the
    /// player has been silent since it is known.
    double Follow(double volume) {
        const auto now = Async::Clock::Current().Uptime();
        if (volume_ > 0 && (now - since_ >= Moment || heard_ == 0)) heard_ = volume_;
        if (std::exchange(volume_, volume) != volume) since_ = now;
        return volume > 0 ? volume : heard_;
    }

private:
    /// Longer than the second between two reports of another player.
    static constexpr std::chrono::milliseconds Moment{1500};

    double heard_ = 0;
    double volume_ = 0;
    std::chrono::milliseconds since_{};
};

}  // namespace Tavu
