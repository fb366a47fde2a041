#include <Net/Tools/VersionParser.h>

#include <gtest/gtest.h>

using TavuNet::VersionParser::TryParse;

TEST(VersionParser, TakesWhatServersReport) {
    EXPECT_EQ(TryParse("1.2.3.4"), QVersionNumber({1, 2, 3, 4}));
    EXPECT_EQ(TryParse("1.2.3.4.5"), QVersionNumber({1, 2, 3, 4}));
    EXPECT_EQ(TryParse("0.9.17.1-abc.def"), QVersionNumber({0, 9, 17, 1}));
    EXPECT_EQ(TryParse("1.2-beta"), QVersionNumber(1, 2));
    for (const char* text : {"", "  ", "7", "1.", "1..2", "1.two", "one", "1.99999999999", "-1.2"})
        EXPECT_FALSE(TryParse(text)) << text;
}
