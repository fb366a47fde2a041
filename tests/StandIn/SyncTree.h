#pragma once

#include "Instructions.h"
#include "SyncLists.h"

namespace StandIn {

/// What a device is to have of this server, as it fetches it: the library once more below "/sync/<device>/<server>",
/// with nothing else in it. The server knows when the device has a file. It is done with each at once, unless it is
/// told "conversion?seconds=5&fails=260": then it takes so long for each, one after the other, and fails with this one.
/// Of films there is only the beginning, `convertedFilm` bytes.
///
/// Returns what writes into the lists how far it is.
std::function<void()> ServeSyncTree(HttpServer& server, const QByteArray& identifier, std::shared_ptr<Library> library,
                                    std::shared_ptr<SyncLists> lists, std::shared_ptr<Instructions> instructions,
                                    qint64 convertedFilm);

}  // namespace StandIn
