#pragma once

#include <Foundation/PlayQueues/PlayQueue.h>
#include <Net/Timelines/TimelineData.h>

/// Whether a timeline of another player is about something that this device knows. Main thread only.
namespace Tavu {

/// What the player plays from: a play queue, a list, or the item alone.
QString ContainerKeyOf(const TavuNet::TimelineData& timeline);

bool IsSameItem(const TavuNet::TimelineData& timeline, const TavuNet::TavuItem& item);

/// The entry of the queue that the player plays. If its timeline has no entry number, the first entry with the same
/// item. Null when the player plays something else.
PlayQueue::Item FindEntry(const PlayQueue& queue, const TavuNet::TimelineData& timeline);

/// Where the player is in `item`, as a whole: it reports the position in the part that plays.
std::optional<TavuNet::TimelineData::Time> GetPositionInItem(const TavuNet::TavuItem& item,
                                                             const TavuNet::TimelineData& timeline);

/// Which part of `item` lies at `position`, and where that is in the part. None when the player has not named a part,
/// as for an item that consists of one.
std::optional<TavuNet::TavuMedia::PartPosition> GetPlaceInParts(const TavuNet::TavuItem& item,
                                                                const TavuNet::TimelineData& timeline,
                                                                TavuNet::TimelineData::Time position);

/// Compares play queues only by their path, and ignores the parameter "checkFiles" of library containers.
enum class ContainerSource { Library, Other };
bool IsSameContainer(const QString& containerKey, const QString& otherKey, ContainerSource source);

/// Whether the player plays `queue` or, when that is null, the container that `item` comes from.
bool IsInSameContainer(const TavuNet::TimelineData& timeline, const PlayQueue* queue, const TavuNet::TavuItem& item);

/// The same for media that only the player can reach: `queue` was made from its earlier timelines. A null `queue`
/// matches a timeline without a container.
bool RepresentsSyntheticPlayQueue(const TavuNet::TimelineData& timeline, const PlayQueue* queue);

/// Adds the play queue to a timeline of this device.
void SetPlayQueueData(TavuNet::TimelineData& timeline, const PlayQueue& queue);

}  // namespace Tavu
