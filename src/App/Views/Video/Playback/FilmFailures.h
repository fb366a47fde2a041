#pragma once

#include "PlayerError.h"
#include "VideoPlayback.h"

namespace Tavu {

/// Decides what becomes of a film that fails. A server that went away is asked again for a while; else the film is
/// played in another way, until none is left. Belongs to one film.
class FilmFailures {
public:
    using Time = std::chrono::milliseconds;

    /// What the next start has to avoid; none when there is no use in another one. `place` is where in the film it
    /// failed, `avoided` what this start has left out.
    std::optional<ForceMediaDecisions> GetWaysToAvoid(const PlayerError& error, Time place, bool wasPlayedAsItIs,
                                                      ForceMediaDecisions avoided);
    /// The last one was, and may be over soon.
    bool IsServersFault() const { return isServersFault_; }

private:
    // Of the first failure at the place where it failed last.
    Time place_{};
    std::optional<Time> since_;  ///< by the clock's `Uptime`
    bool isServersFault_ = false;
};

}  // namespace Tavu
