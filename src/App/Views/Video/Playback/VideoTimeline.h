#pragma once

#include "PlayedFilm.h"

namespace Tavu {

/// What servers and controllers are told of a film. None when there is nothing to tell.
std::optional<TavuNet::TimelineData> GetVideoTimeline(const PlayedFilm& film, TimelineDataTargets targets);

}  // namespace Tavu
