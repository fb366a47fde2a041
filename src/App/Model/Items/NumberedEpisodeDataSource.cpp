#include "NumberedEpisodeDataSource.h"

namespace Tavu {

/// A queue that was made of a playlist tells both, and knows its entries only by its own.
int NumberedEpisodeDataSource::GetPlayQueueOrPlaylistItemId(const TavuNet::TavuItem& item) {
    return item.Get<int>(item.Has("playQueueItemID") ? "playQueueItemID" : "playlistItemID");
}

}  // namespace Tavu
