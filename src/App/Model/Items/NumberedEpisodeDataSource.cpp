#include "NumberedEpisodeDataSource.h"

namespace Tavu {

int NumberedEpisodeDataSource::PlayQueueOrPlaylistItemId() const {
    // A queue that was made of a playlist tells both, and knows its entries only by its own.
    const bool isInQueue = Item() && Item()->Has("playQueueItemID");
    return Item() ? Item()->Get<int>(isInQueue ? "playQueueItemID" : "playlistItemID") : 0;
}

}  // namespace Tavu
