#include <App/Model/Items/NumberedEpisodeDataSource.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

TEST(NumberedEpisodeDataSource, IsKnownByTheQueueThatItIsIn) {
    const std::pair<const char*, int> cases[] = {
        {"<Video/>", 0},
        {"<Video playQueueItemID='5'/>", 5},
        {"<Video playlistItemID='9'/>", 9},
        {"<Video playQueueItemID='5' playlistItemID='9'/>", 5},
    };
    for (const auto& [item, id] : cases)
        EXPECT_EQ(Async::Make<Tavu::NumberedEpisodeDataSource>(ReadItem(item), 1)->PlayQueueOrPlaylistItemId(), id);
}
