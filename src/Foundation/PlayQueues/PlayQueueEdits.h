#pragma once

#include "PlayQueue.h"

#include <Async/Lock.h>
#include <Net/Http/TavuClient.h>

namespace Tavu {

// What people change in a play queue or a playlist reaches its server in their order, whichever list they see it in.
// Main thread only.

/// Leads to the server of `object` in the name of the present user, also once another one has taken over: then no other
/// way does. To be called for each request.
using OwnClient = std::function<TavuNet::TavuClient::Pointer()>;
OwnClient MakeOwnClient(std::shared_ptr<const TavuNet::TavuAddressableObject> object);

/// A turn to edit a list, which others wait for as long as somebody has it.
struct EditTurn {
    struct Edits;
    std::shared_ptr<const Edits> edits;
    Async::Lock::Turn turn;
    OwnClient client;

    /// Any version of the list, to be edited in the name of who asked for the turn.
    std::shared_ptr<PlayQueue> Own(const PlayQueue& queue) const;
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
