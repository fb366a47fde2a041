#pragma once

#include "Documents.h"

namespace StandIn {

/// Channels, and the store that has more of them. Each shows some clips of the library, but for their media it sends
/// players on, to an answer that wants a cookie with each request. What cannot be installed says why.
void ServeChannels(HttpServer& server, std::shared_ptr<Library> library);

}  // namespace StandIn
