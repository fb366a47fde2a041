#pragma once

#include "Documents.h"

namespace StandIn {

// A playlist or play queue is an element with an <Entry> for each of its items.

/// Entries keep their id when the list changes.
Item FindEntry(Item list, const QByteArray& id);

/// The playable items that "library://<section>/directory/<address>" names.
Items ItemsOf(Library& library, const QByteArray& uri);

/// Executes "…/items/7/move?after=3". Without "after", or with 0, the entry becomes the first.
bool Move(Item list, const HttpRequest& request);

void ServePlaylists(HttpServer& server, std::shared_ptr<Library> library);

}  // namespace StandIn
