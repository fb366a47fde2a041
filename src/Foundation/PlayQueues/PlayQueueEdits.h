#pragma once

#include <Async/Lock.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

class PlayQueue;

// What people change in a play queue or a playlist reaches its server in their order, whichever list they see it in.
// Main thread only.

/// Whoever edits the queue has a turn until the server has answered. Whoever loads it waits for one, to get it as it
/// was made.
Async::Lock EditsOf(const PlayQueue& queue);
Async::Lock EditsOf(const TavuNet::TavuItem& playlist);

/// Ends when no edit waits any more that was made before.
Async::Task<> AllEditsAsync(std::stop_token token);

}  // namespace Tavu
