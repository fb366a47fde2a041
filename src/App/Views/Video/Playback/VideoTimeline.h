#pragma once

#include "PlayedFilm.h"

namespace Tavu {

/// The timeline of a film, for its server or for controllers. None when there is nothing to report.
std::optional<TavuNet::TimelineData> GetVideoTimeline(const PlayedFilm& film, TimelineDataTargets targets);

}  // namespace Tavu
