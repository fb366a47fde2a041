#pragma once

#include "Library.h"

#include <Support/HttpServer.h>

namespace StandIn {

/// The pictures of `library/`, as they are and through the photo transcoder. With `library`, also its photos and
/// previews of its films.
void ServePictures(HttpServer& server, std::shared_ptr<Library> library = {});

}  // namespace StandIn
