#pragma once

#include "PlayedFilm.h"

#include <Net/Library/StreamSelectionClient.h>

/// Select other audio and subtitles while a film plays. `token` is the film's own: `film` lives until it stops.
namespace Tavu {

/// For a choice in the menus of the player. A failure is shown in a dialog.
Async::Task<> ChangeStreamAsync(PlayedFilm* film, TavuNet::TavuStreamType type, int id, std::stop_token token);

/// For a command from a controller. Fails with a `TavuErrorException` that contains the reason.
Async::Task<> SetStreamIdsAsync(PlayedFilm* film, TavuNet::StreamSelectionClient::StreamIds ids, std::stop_token token);

}  // namespace Tavu
