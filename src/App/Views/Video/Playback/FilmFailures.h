#pragma once

#include "VideoPlayback.h"

#include <Foundation/Playback/PlayerError.h>

namespace Tavu {

/// Decides how to continue after a film has failed. While the server seems to be away, the film is tried again in the
/// same way for some time; otherwise in another way, until none is left. Belongs to one film.
class FilmFailures {
public:
    using Time = std::chrono::milliseconds;

    /// The decisions that the next start has to avoid; none when another start is of no use. `place` is the position in
    /// the film where it failed, `avoided` what the failed start has avoided already.
    std::optional<ForceMediaDecisions> GetWaysToAvoid(const PlayerError& error, Time place, bool wasDirectPlay,
                                                      ForceMediaDecisions avoided);
    /// Whether the last failure was a lost connection, which may soon be back.
    bool IsServersFault() const { return isServersFault_; }
    /// How often the film has failed since it last played.
    int Count() const { return count_; }

private:
    // The failures at the present position, since the first one there.
    Time place_{};
    std::optional<Time> since_;  ///< by the clock's `Uptime`
    int count_ = 0;
    bool isServersFault_ = false;
};

}  // namespace Tavu
