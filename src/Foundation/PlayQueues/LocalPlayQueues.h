#pragma once

#include <Async/Clock.h>
#include <Net/Model/TavuContainer.h>

/// Play queues that this device keeps itself, because the server is too old for them or has lost them, or because the
/// items belong to no server. Their containers have the same attributes as those of a server's queues. As there, an
/// edit makes a new container; the items stay the same objects.
namespace Tavu {

struct LocalPlayQueueOrder {
    bool isShuffled = false;
    bool beginsUnwatched = false;  ///< with the first unwatched item; with a special only when nothing else is left
};

/// Whether it is an episode outside of the seasons that the user has not begun.
bool IsUnseenSpecial(const TavuNet::TavuItem& item);

/// Makes a queue of everything in `source` that can be played. The items are copied, since others may show the
/// originals. `selectedItem` is one of the originals; null selects the first one.
std::shared_ptr<TavuNet::TavuContainer> CreateLocalPlayQueue(const TavuNet::TavuContainer& source,
                                                             const std::shared_ptr<TavuNet::TavuItem>& selectedItem,
                                                             LocalPlayQueueOrder order, const Async::Clock& clock);

// A very long list is queued in two steps: the user sees the chosen item at once, and the others when they are loaded.

/// A queue with only this item of `source`, but with the total count of the list.
std::shared_ptr<TavuNet::TavuContainer> BeginLocalPlayQueue(const TavuNet::TavuContainer& source,
                                                            const std::shared_ptr<TavuNet::TavuItem>& item);
bool IsOnlyBegun(const TavuNet::TavuContainer& queue);

/// The properties of such a queue that another thread needs.
struct LocalPlayQueueBeginning {
    explicit LocalPlayQueueBeginning(const TavuNet::TavuContainer& queue);

    int id, version, itemId;
    QString itemAddress;
};
/// The next version of the queue, with all items of `list`. If the item that the queue began with is no longer in the
/// list, the first item takes its place.
std::shared_ptr<TavuNet::TavuContainer> CompleteLocalPlayQueue(const LocalPlayQueueBeginning& beginning,
                                                               const TavuNet::TavuContainer& list);

/// Turns the known part of a queue that its server has lost into a local queue.
std::shared_ptr<TavuNet::TavuContainer> AdoptPlayQueue(const TavuNet::TavuContainer& queue);

/// Moves an entry behind another one, or to the beginning.
std::shared_ptr<TavuNet::TavuContainer> MoveInLocalPlayQueue(const TavuNet::TavuContainer& queue, int playQueueItemId,
                                                             std::optional<int> afterItemId);

/// Removes an entry, if it is still there. If it was selected, the next one is selected then.
std::shared_ptr<TavuNet::TavuContainer> DeleteFromLocalPlayQueue(const TavuNet::TavuContainer& queue,
                                                                 int playQueueItemId);

/// A shuffled queue begins with its selected item, as those of servers do: everything else is still to come.
std::shared_ptr<TavuNet::TavuContainer> ShuffleLocalPlayQueue(const TavuNet::TavuContainer& queue, bool shuffle,
                                                              const Async::Clock& clock);

// These change the order. The queue contains the seed of its shuffled order, so that all processes of ours that have
// the queue play its items in the same order. There is no seed when the seed alone does not give the order.

/// Puts the selected item first, and shuffles the others behind it.
void ShuffleBehindSelectedItem(TavuNet::TavuContainer& queue, const Async::Clock& clock);

/// Uses the seed of the queue or, without one, a new seed from the time.
void ShuffleLocalPlayQueueChildren(TavuNet::TavuContainer& queue, const Async::Clock& clock);

/// The same seed always gives the same items the same new order.
void ShuffleLocalPlayQueueChildren(TavuNet::TavuContainer& queue, int seed);

/// Restores the order in which the items were queued.
void UnshuffleLocalPlayQueueChildren(TavuNet::TavuContainer& queue);

}  // namespace Tavu
