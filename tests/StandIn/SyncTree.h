#pragma once

#include "Instructions.h"
#include "SyncLists.h"

namespace StandIn {

/// Serves the sync tree of each device: the library below "/sync/<device>/<server>", reduced to the items that this
/// device syncs. Devices report here which files they have downloaded. Converting a file takes no time, unless the
/// server was instructed "conversion?seconds=5&fails=260": then files take five seconds each, one after the other, and
/// item 260 fails. Films are cut after `convertedFilm` bytes, or whole and small when that is 0.
///
/// Returns the function that writes the present progress into `lists`.
std::function<void()> ServeSyncTree(HttpServer& server, const QByteArray& identifier, std::shared_ptr<Library> library,
                                    std::shared_ptr<SyncLists> lists, std::shared_ptr<Instructions> instructions,
                                    qint64 convertedFilm);

}  // namespace StandIn
