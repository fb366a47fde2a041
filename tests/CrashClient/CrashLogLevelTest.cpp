#include <CrashClient/CrashLogLevel.h>

#include <gtest/gtest.h>

TEST(CrashLogLevel, IsReadOnlyAsItIsWritten) {
    using namespace CrashClient;
    EXPECT_EQ(ParseCrashLogLevel(ToText(CrashLogLevel::Fatal)), CrashLogLevel::Fatal);
    EXPECT_FALSE(ParseCrashLogLevel("Fatal"));
}
