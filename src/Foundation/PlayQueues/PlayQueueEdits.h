#pragma once

#include "PlayQueue.h"

#include <Async/Lock.h>
#include <Net/Http/TavuClient.h>

namespace Tavu {

// The user's edits of a play queue or a playlist reach its server in the order in which they were made, whatever page
// they were made on. Main thread only.

/// Makes a client for the server of `object` in the name of the user who is signed in now. It stays valid after a
/// switch to another user, when other clients do not. To be called for each request.
using OwnClient = std::function<TavuNet::TavuClient::Pointer()>;
OwnClient MakeOwnClient(std::shared_ptr<const TavuNet::TavuAddressableObject> object);

/// The right to edit a list. Other edits wait until it is released.
struct EditTurn {
    struct Edits;
    std::shared_ptr<const Edits> edits;
    Async::Lock::Turn turn;
    OwnClient client;

    /// Any version of the list, to be edited in the name of the user for whom the turn was obtained.
    std::shared_ptr<PlayQueue> Own(const PlayQueue& queue) const;
    /// Stops when the list is deleted: then a failed edit need not be reported.
    std::stop_token ListToken() const;
};

/// Each edit of a queue holds a turn until the server has answered. Loading a queue also waits for a turn, so that it
/// includes the edits before.
Async::Task<EditTurn> ObtainEditTurnAsync(const PlayQueue& queue, std::stop_token token);
Async::Task<EditTurn> ObtainEditTurnAsync(const TavuNet::TavuItem& playlist, std::stop_token token);

/// To be called when the playlist was deleted.
void EndEditsOf(const TavuNet::TavuItem& playlist);

bool IsAnyEditWaiting();
/// Ends when all edits that wait now have been made.
Async::Task<> AllEditsAsync(std::stop_token token);

}  // namespace Tavu
