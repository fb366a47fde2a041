#include "CreatePlayQueueParameters.h"

#include "PlayQueueCreation.h"

#include <Net/Model/ItemQueries.h>

namespace Tavu {

using namespace TavuNet;

std::optional<MediaType> CreatePlayQueueParameters::QueueType() const {
    if (queueType) return queueType;
    if (playlist) return ToMediaType(playlist->GetEnum<PlaylistType>("playlistType"));
    if (selectedItem) return ToLeafMediaType(*selectedItem);
    return container ? GetQueueType(container->Children()) : std::nullopt;
}

CreatePlayQueueParameters GetRequestToRecreate(const PlayQueue& queue) {
    const auto selected = queue.SelectedItem();
    if (const auto& first = queue.GetOrigin().request) {
        auto request = *first;
        request.selectedItem = selected;
        request.end = {};
        request.mayPlay = {};
        return request;
    }
    auto items = queue.GetContainer()->Children();
    std::erase_if(items, [&](const auto& item) {
        return item->Type() != selected->Type() || item->LibrarySectionUuid() != selected->LibrarySectionUuid();
    });
    const auto container = std::make_shared<TavuContainer>(*queue.GetContainer(), std::move(items));
    // Otherwise the server would sort the items by their numbers alone, whatever season or album they belong to.
    if (selected && selected->IsEpisodeItem()) container->type = TavuItemType::ShowDirectory;
    if (selected && selected->IsMusicItem()) container->type = TavuItemType::ArtistDirectory;
    return {.container = container,
            .selectedItem = selected,
            .queueType = queue.Type(),
            .shuffle = queue.IsShuffled(),
            .createFromChildren = true};
}

}  // namespace Tavu
