#include <Net/Tools/Chunks.h>

#include <gtest/gtest.h>

TEST(Chunks, HoldAsManyAsAskedForAndTheLastTheRest) {
    using Lists = std::vector<std::vector<int>>;
    EXPECT_EQ(TavuNet::Chunks(std::vector{1, 2, 3, 4, 5}, 2), Lists({{1, 2}, {3, 4}, {5}}));
    EXPECT_EQ(TavuNet::Chunks(std::vector{1, 2, 3, 4}, 2), Lists({{1, 2}, {3, 4}}));
    EXPECT_EQ(TavuNet::Chunks(std::vector<int>(), 2), Lists({{}}));
}
