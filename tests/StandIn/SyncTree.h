#pragma once

#include "SyncLists.h"

namespace StandIn {

/// What a device is to have of this server, as it fetches it: the library once more below "/sync/<device>/<server>",
/// with nothing else in it. The server is done with each file at once, and knows when the device has it. Of films there
/// is only the beginning, `convertedFilm` bytes.
void ServeSyncTree(HttpServer& server, std::shared_ptr<Library> library, std::shared_ptr<SyncLists> lists,
                   qint64 convertedFilm);

}  // namespace StandIn
