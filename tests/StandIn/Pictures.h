#pragma once

#include "Library.h"

#include <Support/HttpServer.h>

namespace StandIn {

/// The pictures of `library/`, as they are and through the photo transcoder; with a library, too, what its films show.
void ServePictures(HttpServer& server, std::shared_ptr<Library> library = {});

}  // namespace StandIn
