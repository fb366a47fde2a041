#include <Net/Services/Resources.h>

#include <gtest/gtest.h>

TEST(Resources, HaveATextForEachKeyAndNoneForOthers) {
    EXPECT_EQ(TavuNet::Resources::GetString("FilmMediaType"), "film");
    EXPECT_EQ(TavuNet::Resources::GetString("NobodyWroteThis"), "");
}
