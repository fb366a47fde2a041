#pragma once

#include <Async/Task.h>

namespace Tavu {

class Preferences;

/// The user wants one, and nothing speaks against it just now.
bool IsLiveTileWanted(const Preferences& preferences);

/// Puts up to five things on the tile that he may want to see next: what is on deck or new on the servers of his home,
/// and what he put aside to watch later. The tile stays as it is when nobody has any. Main thread only.
Async::Task<> RefreshLiveTileAsync(std::stop_token token);

}  // namespace Tavu
