#pragma once

#include "Library.h"

#include <Support/HttpServer.h>

namespace StandIn {

/// Playlists and play queues.
void ServeLists(HttpServer& server, std::shared_ptr<Library> library);

}  // namespace StandIn
