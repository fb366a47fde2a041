#include "ChildDataSource.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <App/Model/Items/LibraryItems.h>

namespace Tavu {

using namespace TavuNet;

QString ChildDataSource::Subtitle() const {
    if (!Item()) return {};
    if (Item()->Type() == TavuItemType::AlbumDirectory) return Item()->Get("year");
    return FormatEpisodeNumber(*Item());
}

// TODO(music): the player measures how long a song really is.
QString TrackDataSource::Duration() const {
    return Item()->Duration().count() > 0 ? ToRuntimeString(Item()->Duration()) : QString();
}

std::vector<TavuDirectory> TrackDataSource::Related() const {
    std::vector<TavuDirectory> playable;
    for (const TavuRelated& related : Item()->Related())
        std::ranges::copy_if(related.directories, std::back_inserter(playable),
                             [](const TavuDirectory& directory) { return !directory.IsBrowseable(); });
    return playable;
}

}  // namespace Tavu
