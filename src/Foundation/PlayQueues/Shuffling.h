#pragma once

#include <Async/Clock.h>
#include <Net/Model/TavuContainer.h>

/// The order of play queues that this device keeps itself. The queue carries the seed of its order, so that each of our
/// processes that holds it plays its items in the same one.
namespace Tavu {

/// By the seed of the queue; without one, by a new one from the time.
void ShuffleLocalPlayQueueChildren(TavuNet::TavuContainer& queue, const Async::Clock& clock);

/// The same seed gives the same items in the same order the same new order.
void ShuffleLocalPlayQueueChildren(TavuNet::TavuContainer& queue, int seed);

/// Back to the order in which they were queued.
void UnshuffleLocalPlayQueueChildren(TavuNet::TavuContainer& queue);

}  // namespace Tavu
