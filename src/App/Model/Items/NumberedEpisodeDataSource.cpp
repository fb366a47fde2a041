#include "NumberedEpisodeDataSource.h"

namespace Tavu {

int NumberedEpisodeDataSource::PlayQueueOrPlaylistItemId() const {
    const bool isInPlaylist = Item() && Item()->Has("playlistItemID");
    return Item() ? Item()->Get<int>(isInPlaylist ? "playlistItemID" : "playQueueItemID") : 0;
}

}  // namespace Tavu
