#pragma once

#include <Async/Task.h>

namespace Tavu {

class Preferences;

/// Whether the preferences allow a live tile on the present network connection.
bool IsLiveTileWanted(const Preferences& preferences);

/// Shows up to five items on the tile that the user may want to watch next: what is on deck or new on the servers of
/// the home, and the account's list of what to watch later. The tile stays as it is when there are no such items. Main
/// thread only.
Async::Task<> RefreshLiveTileAsync(std::stop_token token);

}  // namespace Tavu
