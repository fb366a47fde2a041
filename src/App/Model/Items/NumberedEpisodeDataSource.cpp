#include "NumberedEpisodeDataSource.h"

#include "LibraryItems.h"

namespace Tavu {

/// An item in a queue that was made from a playlist has both identifiers, and the queue accepts only its own.
int NumberedEpisodeDataSource::GetPlayQueueOrPlaylistItemId(const TavuNet::TavuItem& item) {
    return item.Get<int>(item.Has("playQueueItemID") ? "playQueueItemID" : "playlistItemID");
}

QStringList NumberedEpisodeDataSource::Related() const {
    QStringList titles;
    if (Item() && Item()->Type() == TavuNet::TavuItemType::TrackItem)
        for (const TavuNet::TavuDirectory& directory : GetPlayableDirectories(*Item())) titles << directory.Title();
    return titles;
}

}  // namespace Tavu
