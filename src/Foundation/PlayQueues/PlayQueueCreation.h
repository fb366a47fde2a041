#pragma once

#include "CreatePlayQueueParameters.h"

namespace Tavu {

/// How much of a new queue is needed at once.
enum class PlayQueueExtent {
    Whole,
    BeginningIfLong,  ///< of very many photos only the selected one, see `BeginLocalPlayQueue`
};

/// Creates the queue that `request` describes: on the server if that can keep it, otherwise on this device. Nothing
/// plays it yet. Fails with a `TavuException` whose message can be shown.
Async::Task<std::shared_ptr<PlayQueue>> MakePlayQueueAsync(CreatePlayQueueParameters request, PlayQueueExtent extent,
                                                           std::stop_token token);

/// The type of a queue of these items: that of the first one, but a photo album may also begin with a clip. None
/// without items.
std::optional<TavuNet::MediaType> GetQueueType(const TavuNet::TavuContainer::Items& items);
/// Whether the container's server can make a queue of it.
bool CanUseServerPlayQueue(const TavuNet::TavuContainer& container);

}  // namespace Tavu
