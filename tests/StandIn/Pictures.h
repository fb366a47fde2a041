#pragma once

#include <Support/HttpServer.h>

namespace StandIn {

/// The library's pictures, as they are and through the photo transcoder.
void ServePictures(HttpServer& server);

}  // namespace StandIn
