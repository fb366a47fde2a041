#pragma once

#include <Async/Clock.h>
#include <Net/Model/TavuContainer.h>

/// Play queues that this device keeps itself, because the server is too old for them or has lost them, or the items are
/// no server's.
/// Their containers have the attributes that a server would give them. As there, an edit makes a new container; the
/// items stay the same objects.
namespace Tavu {

struct LocalPlayQueueOrder {
    bool isShuffled = false;
    bool beginsUnwatched = false;  ///< with the first item that nobody has watched yet
};

/// Everything in `source` that can be played. The items are copies, since others may show the originals.
/// `selectedItem` is one of the originals; null for whatever comes first.
std::shared_ptr<TavuNet::TavuContainer> CreateLocalPlayQueue(const TavuNet::TavuContainer& source,
                                                             const std::shared_ptr<TavuNet::TavuItem>& selectedItem,
                                                             LocalPlayQueueOrder order, const Async::Clock& clock);

// Of a very long list people see the item that they want at once, and the others when they have come.

/// Nothing but this item of `source`, which says how many there are.
std::shared_ptr<TavuNet::TavuContainer> BeginLocalPlayQueue(const TavuNet::TavuContainer& source,
                                                            const std::shared_ptr<TavuNet::TavuItem>& item);
bool IsOnlyBegun(const TavuNet::TavuContainer& queue);

/// What another thread has to know of such a queue.
struct LocalPlayQueueBeginning {
    explicit LocalPlayQueueBeginning(const TavuNet::TavuContainer& queue);

    int id, version, itemId;
    QString itemAddress;
};
/// The next version of the queue, with all of `list`. An item that is not in the list any more gives its place
/// to the first one.
std::shared_ptr<TavuNet::TavuContainer> CompleteLocalPlayQueue(const LocalPlayQueueBeginning& beginning,
                                                               const TavuNet::TavuContainer& list);

/// What is known of a queue that its server has lost.
std::shared_ptr<TavuNet::TavuContainer> AdoptPlayQueue(const TavuNet::TavuContainer& queue);

/// Behind another entry, or to the beginning.
std::shared_ptr<TavuNet::TavuContainer> MoveInLocalPlayQueue(const TavuNet::TavuContainer& queue, int playQueueItemId,
                                                             std::optional<int> afterItemId);

/// Without the entry, which may be missing already. When it was selected, the one behind it is.
std::shared_ptr<TavuNet::TavuContainer> DeleteFromLocalPlayQueue(const TavuNet::TavuContainer& queue,
                                                                 int playQueueItemId);

std::shared_ptr<TavuNet::TavuContainer> ShuffleLocalPlayQueue(const TavuNet::TavuContainer& queue, bool shuffle,
                                                              const Async::Clock& clock);

// What changes the order. The queue carries the seed of its order, so that each of our processes that holds it plays
// its items in the same one.

/// By the seed of the queue; without one, by a new one from the time.
void ShuffleLocalPlayQueueChildren(TavuNet::TavuContainer& queue, const Async::Clock& clock);

/// The same seed gives the same items in the same order the same new order.
void ShuffleLocalPlayQueueChildren(TavuNet::TavuContainer& queue, int seed);

/// Back to the order in which they were queued.
void UnshuffleLocalPlayQueueChildren(TavuNet::TavuContainer& queue);

}  // namespace Tavu
