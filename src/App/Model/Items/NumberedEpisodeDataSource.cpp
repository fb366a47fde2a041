#include "NumberedEpisodeDataSource.h"

#include "LibraryItems.h"

namespace Tavu {

/// A queue that was made of a playlist tells both, and knows its entries only by its own.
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
