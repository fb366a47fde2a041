#pragma once

#include "PlayedFilm.h"

#include <Net/Library/StreamSelectionClient.h>

/// Other sound or subtitles while a film plays. `film` is there as long as `token` has not stopped, which is its own.
namespace Tavu {

/// As people choose in the menus. They read why it is impossible.
Async::Task<> ChangeStreamAsync(PlayedFilm* film, TavuNet::TavuStreamType type, int id, std::stop_token token);

/// As a controller wants it. Fails with a `TavuErrorException` that tells it why not.
Async::Task<> SetStreamIdsAsync(PlayedFilm* film, TavuNet::StreamSelectionClient::StreamIds ids, std::stop_token token);

}  // namespace Tavu
