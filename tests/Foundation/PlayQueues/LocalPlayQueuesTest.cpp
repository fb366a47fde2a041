#include <Foundation/PlayQueues/LocalPlayQueues.h>

#include <gtest/gtest.h>

using namespace Tavu;
using TavuNet::TavuContainer;
using TavuNet::TavuItemType;

namespace {

TavuContainer MakeQueue(int size) {
    TavuContainer queue(nullptr, TavuItemType::AlbumDirectory, {});
    for (int id = 1; id <= size; ++id) {
        const auto track = std::make_shared<TavuNet::TavuItem>(queue, TavuItemType::TrackItem);
        track->Set("playQueueItemID", id);
        queue.Children().push_back(track);
    }
    return queue;
}

std::vector<int> Order(const TavuContainer& queue) {
    std::vector<int> ids;
    for (const auto& track : queue.Children()) ids.push_back(track->Get<int>("playQueueItemID"));
    return ids;
}

}  // namespace

TEST(Shuffling, GivesEveryProcessTheSameOrder) {
    const Async::ManualClock clock;
    TavuContainer here = MakeQueue(8), there = MakeQueue(8);
    ShuffleLocalPlayQueueChildren(here, clock);
    EXPECT_NE(Order(here), Order(MakeQueue(8)));

    ShuffleLocalPlayQueueChildren(there, here.Get<int>("playQueueShuffleSeed"));
    EXPECT_EQ(Order(there), Order(here));

    ShuffleLocalPlayQueueChildren(there = MakeQueue(8), -7);
    EXPECT_EQ(Order(there), std::vector({1, 3, 7, 5, 2, 8, 4, 6})) << "saved queues rely on it";
}

TEST(Shuffling, GoesBackToTheOrderOfTheQueue) {
    const Async::ManualClock clock;
    TavuContainer queue = MakeQueue(8);
    queue.Set("playQueueShuffleSeed", 5);
    ShuffleLocalPlayQueueChildren(queue, clock);
    EXPECT_EQ(queue.Get("playQueueShuffleSeed"), "5");

    UnshuffleLocalPlayQueueChildren(queue);
    EXPECT_EQ(Order(queue), Order(MakeQueue(8)));
    EXPECT_FALSE(queue.Has("playQueueShuffleSeed"));
}
