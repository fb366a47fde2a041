#include <App/Model/Items/NumberedEpisodeDataSource.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

TEST(NumberedEpisodeDataSource, NamesAnEpisodeByWhatItHas) {
    const struct {
        const char *item, *number, *title;
    } cases[] = {
        {"<Video type='episode' title='Ebb' parentIndex='2' index='5'/>", "S2 · E5", "(Ebb)"},
        {"<Video type='episode' parentIndex='2' index='5'/>", "S2 · E5", ""},
        {"<Video type='episode' title='Ebb' originallyAvailableAt='2016-03-05'/>", "05 Mar 2016", "(Ebb)"},
        {"<Video type='episode' title='Ebb'/>", "", "Ebb"},
        {"<Video type='movie' title='Ebb' year='2015'/>", "2015", ""},
    };
    for (const auto& [item, number, title] : cases) {
        const auto line = Async::Make<Tavu::NumberedEpisodeDataSource>(ReadItem(item), 1);
        EXPECT_EQ(line->Subtitle(), number) << item;
        EXPECT_EQ(line->EpisodeTitle(), title) << item;
    }
}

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
