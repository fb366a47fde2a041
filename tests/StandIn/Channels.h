#pragma once

#include "Documents.h"

namespace StandIn {

/// Serves channels, and the store that installs them. Each channel lists some clips of the library, whose media are
/// indirect: the player first requests their real address, and gets a cookie that it has to send with each request for
/// the file. One channel refuses to be installed, and says why.
void ServeChannels(HttpServer& server, std::shared_ptr<Library> library);

}  // namespace StandIn
