#pragma once

#include <Foundation/PlayQueues/PlayQueue.h>
#include <Net/Timelines/TimelineData.h>

/// Whether a timeline of another player is about something that this device knows. Main thread only.
namespace Tavu {

/// What the player plays from: a play queue, a list, or the item alone.
QString ContainerKeyOf(const TavuNet::TimelineData& timeline);

bool IsSameItem(const TavuNet::TimelineData& timeline, const TavuNet::TavuItem& item);

/// Play queues go by their path alone. Containers of a library may differ in whether the server checks its files.
enum class ContainerSource { Library, Other };
bool IsSameContainer(const QString& containerKey, const QString& otherKey, ContainerSource source);

/// Whether the player plays `queue`, or from where `item` comes when that is null.
bool IsInSameContainer(const TavuNet::TimelineData& timeline, const PlayQueue* queue, const TavuNet::TavuItem& item);

/// The same for something that only the player can reach: `queue` then holds what it said of it before. Null stands for
/// no container.
bool RepresentsSyntheticPlayQueue(const TavuNet::TimelineData& timeline, const PlayQueue* queue);

/// Says in a timeline of ours from which queue something is played.
void SetPlayQueueData(TavuNet::TimelineData& timeline, const PlayQueue& queue);

}  // namespace Tavu
