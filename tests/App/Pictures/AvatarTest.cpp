#include <App/Pictures/Avatar.h>
#include <App/Pictures/TranscodedImageSource.h>

#include <gtest/gtest.h>

TEST(Avatar, ComesInTheSizeOfTheScreen) {
    const struct {
        const char* address;
        double scaleFactor;
        const char* expected;
    } cases[] = {
        {"https://pictures.example/ada", 1.5, "https://pictures.example/ada?s=60"},
        {"https://pictures.example/ada?d=blank", 1, "https://pictures.example/ada?d=blank&s=40"},
        {"", 1, ""},
    };
    for (const auto& [address, scaleFactor, expected] : cases)
        EXPECT_EQ(Tavu::TranscodedImageSource::FromKey(Tavu::ToAvatar(address, 40, scaleFactor)).address, expected);
}
