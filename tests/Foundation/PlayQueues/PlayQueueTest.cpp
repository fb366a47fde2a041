#include <Foundation/PlayQueues/PlayQueue.h>

#include <Support/Containers.h>

#include <gtest/gtest.h>

using namespace Tavu;
using namespace TavuNet;

TEST(PlayQueue, IsAWindowOfALongOne) {
    PlayQueue queue(
        ReadContainer("<MediaContainer playQueueID='5' playQueueTotalCount='200' playQueueSelectedItemID='12'>"
                      "<Track playQueueItemID='11' ratingKey='1'/><Track playQueueItemID='12' ratingKey='2'/>"
                      "<Track playQueueItemID='13' ratingKey='2'/></MediaContainer>",
                      "/playQueues/5?center=12"),
        MediaType::Music, {});
    EXPECT_EQ(queue.OriginatingContainerAddress(), "/playQueues/5");
    EXPECT_EQ(queue.ItemCount(), 200);
    queue.SetSelectedItemId(99);
    EXPECT_EQ(queue.SelectedItem()->Get("playQueueItemID"), "12") << "nobody here has this number";
    queue.SetSelectedItemId({});
    EXPECT_EQ(queue.SelectedItem()->Get("playQueueItemID"), "11");

    EXPECT_EQ(queue.GetIndexOfItem(*ReadItem("<Track playQueueItemID='13' ratingKey='2'/>")), 2);
    EXPECT_EQ(queue.GetIndexOfItem(*ReadItem("<Track ratingKey='2'/>")), 1) << "one from the library";
    EXPECT_EQ(queue.GetIndexOfItem(*ReadItem("<Track ratingKey='3'/>")), -1);
}
