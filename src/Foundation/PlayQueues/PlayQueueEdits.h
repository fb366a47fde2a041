#pragma once

#include <Async/Lock.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

class PlayQueue;

// What people change in a play queue or a playlist reaches its server in their order, whichever list they see it in.
// Main thread only.

/// A turn to edit a list, which others wait for as long as somebody has it.
struct EditTurn {
    struct Edits;
    std::shared_ptr<const Edits> edits;
    Async::Lock::Turn turn;

    /// Stops when the list is deleted: then nobody needs to hear that it could not be changed.
    std::stop_token ListToken() const;
};

/// Whoever edits the queue has a turn until the server has answered. Whoever loads it waits for one, to get it as it
/// was made.
Async::Task<EditTurn> ObtainEditTurnAsync(const PlayQueue& queue, std::stop_token token);
Async::Task<EditTurn> ObtainEditTurnAsync(const TavuNet::TavuItem& playlist, std::stop_token token);

/// There is no such playlist any more.
void EndEditsOf(const TavuNet::TavuItem& playlist);

bool IsAnyEditWaiting();
/// Ends when none waits any more that was made before.
Async::Task<> AllEditsAsync(std::stop_token token);

}  // namespace Tavu
