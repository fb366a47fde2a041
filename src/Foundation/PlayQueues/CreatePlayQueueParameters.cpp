#include "CreatePlayQueueParameters.h"

#include <Net/Model/ItemQueries.h>

namespace Tavu {

using namespace TavuNet;

std::optional<MediaType> CreatePlayQueueParameters::QueueType() const {
    if (queueType) return queueType;
    if (playlist) return ToMediaType(playlist->GetEnum<PlaylistType>("playlistType"));
    if (selectedItem) return ToLeafMediaType(*selectedItem);
    return container && !container->Children().empty() ? ToLeafMediaType(*container->Children().front()) : std::nullopt;
}

}  // namespace Tavu
