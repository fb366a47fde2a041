#include <App/Views/Music/QueueChange.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

using namespace Tavu;
using namespace TavuNet;

namespace {

/// The part of a queue that a server sends.
struct Part {
    std::vector<int> entries;
    int selected = 0;
    int total = int(entries.size());  ///< the length of the whole queue

    PlayQueue Read() const {
        QByteArray xml = "<MediaContainer playQueueID='5' playQueueSelectedItemID='" + QByteArray::number(selected) +
                         "' playQueueTotalCount='" + QByteArray::number(total) + "'>";
        for (const int id : entries) xml += "<Track playQueueItemID='" + QByteArray::number(id) + "'/>";
        return {ReadContainer(xml + "</MediaContainer>", "/playQueues/5"), MediaType::Music, {}};
    }
};

}  // namespace

TEST(QueueChange, FollowsTheSongThatPlays) {
    using enum QueueChange::Song;
    const Part album{{1, 2, 3, 4}}, part{.entries = {4, 5, 6}, .total = 9};
    const struct {
        const char* name;
        int song;
        Part before, after;
        QueueChange expected;
    } cases[] = {
        {"another song was removed", 2, album, {{1, 2, 4}, 2}, {Stays}},
        {"the server has selected another song", 2, album, {{4, 2, 1, 3}, 4}, {Stays, 2}},
        {"it has selected a removed one", 3, album, {{2, 3, 4}, 1}, {Stays, 3}},
        {"the song was removed", 2, album, {{1, 3, 4}, 1}, {Removed, 3}},
        {"together with the next one", 2, album, {{1, 4}, 1}, {Removed, 4}},
        {"and was the last one", 4, album, {{1, 2, 3}, 1}, {Removed, 3}},
        {"together with all after it", 3, album, {{1, 2}, 1}, {Removed}},
        {"nothing is left", 2, album, {}, {Removed}},
        {"the song was removed from a long queue", 5, part, {{3, 4, 6}, 3, 8}, {Removed, 6}},
        {"the user has gone to another part", 5, part, {{6, 7, 8}, 7, 9}, {InOtherPart}},
        {"after a song was removed there", 5, part, {{7, 8, 9}, 8, 8}, {InOtherPart}},
    };
    for (const auto& [name, song, before, after, expected] : cases) {
        const QueueChange change = FollowSong(song, before.Read(), after.Read());
        EXPECT_EQ(change.song, expected.song) << name;
        EXPECT_EQ(change.selection, expected.selection) << name;
    }
}
