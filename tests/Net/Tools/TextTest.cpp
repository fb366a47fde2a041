#include <Net/Tools/ProtocolText.h>
#include <Net/Tools/Text.h>

#include <gtest/gtest.h>

using namespace TavuNet;

TEST(Text, GivesInitials) {
    EXPECT_EQ(ToInitials("  Jane van   der Berg "), "JB");
    EXPECT_EQ(ToInitials("Anne-Marie Smith"), "AS");
    EXPECT_EQ(ToInitials("cher"), "c");
    EXPECT_EQ(ToInitials("  "), "");
    EXPECT_EQ(ToInitials("🎸 Band"), "🎸B");
}

TEST(Text, ChangesCaseAtTheFront) {
    EXPECT_EQ(ToCamelCaseInvariant("ViewOffset"), "viewOffset");
    EXPECT_EQ(ToCamelCaseInvariant(""), "");
}

TEST(Text, HashesToUpperCaseDigits) {
    EXPECT_EQ(ToSha1("abc"), "A9993E364706816ABA3E25717850C26C9CD0D89D");
    EXPECT_EQ(ToSha256("abc"), "BA7816BF8F01CFEA414140DE5DAE2223B00361A396177A9CB410FF61F20015AD");
}

TEST(ProtocolText, ReadsTimes) {
    const QDateTime noon(QDate(2017, 3, 5), QTime(12, 0), Qt::UTC);
    EXPECT_EQ(Time_tToUtcDateTime(noon.toSecsSinceEpoch()), noon);
    EXPECT_LT(Time_tToUtcDateTime(0), Time_tToUtcDateTime(-1));
}
