#include "FilmFailures.h"

#include <Async/Clock.h>

namespace Tavu {

/// A film that fails again this close to its last failure has not played since: its file may be damaged there.
constexpr std::chrono::seconds ShortestPlay{1};

std::optional<ForceMediaDecisions> FilmFailures::GetWaysToAvoid(const PlayerError& error, Time place,
                                                                bool wasDirectPlay, ForceMediaDecisions avoided) {
    using enum ForceMediaDecision;
    using enum PlayerError::Cause;
    const Time now = Async::Clock::Current().Uptime();
    if (!since_ || std::chrono::abs(place - place_) > ShortestPlay) place_ = place, since_ = now, count_ = 0;
    ++count_;
    isServersFault_ = error.IsAboutConnection() && now - *since_ < RetryPeriod;
    if (isServersFault_) return avoided;
    if (error.cause == FileNotFound || error.cause == DiskMissing || error.cause == Other) return std::nullopt;
    const auto before = std::exchange(avoided, avoided | (wasDirectPlay ? NoDirectPlay : NoDirectStream));
    if (error.cause == Damaged) avoided |= NoDirectPlay | NoDirectStream;
    return avoided == before ? std::nullopt : std::optional(avoided);
}

}  // namespace Tavu
