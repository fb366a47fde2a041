#pragma once

#include "Documents.h"

namespace StandIn {

// A playlist or play queue is an element with an <Entry> for each of its items.

/// Entries keep their number when the list changes.
Item FindEntry(Item list, const QByteArray& id);

/// The playable items that "library://<section>/directory/<address>" names.
Items ItemsOf(Library& library, const QByteArray& uri);

/// "…/items/7/move?after=3"; without an entry to follow, or after 0, it becomes the first.
bool Move(Item list, const HttpRequest& request);

void ServePlaylists(HttpServer& server, std::shared_ptr<Library> library);

}  // namespace StandIn
