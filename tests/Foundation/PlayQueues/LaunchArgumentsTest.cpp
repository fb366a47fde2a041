#include <Foundation/PlayQueues/LaunchArguments.h>
#include <Net/TavuException.h>

#include <gtest/gtest.h>

using namespace Tavu;
using namespace std::chrono_literals;

TEST(LaunchArguments, AreWrittenAsOtherVersionsReadThem) {
    EXPECT_EQ(LaunchArguments{}.ToString(), "?key=&shuffle=1&offset=0&primaryServerAddress=");
    EXPECT_EQ((LaunchArguments{.key = "/library/metadata/7", .shuffle = false, .offset = 90s}.ToLink()),
              "tavu:play?LaunchContext=%3Fkey%3D%252Flibrary%252Fmetadata%252F7%26shuffle%3D0%26offset%3D90000%26"
              "primaryServerAddress%3D");
}

TEST(LaunchArguments, SurviveTheRoadThroughALink) {
    const LaunchArguments sent{.key = "/library/sections/1/all?title=Law & Order=50%25+#x",
                               .shuffle = false,
                               .offset = 90s,
                               .primaryServerAddress = "https://attic.example:8443"};
    const LaunchArguments received = LaunchArguments::FromLink(sent.ToLink());
    EXPECT_EQ(received.key, sent.key);
    EXPECT_EQ(received.shuffle, sent.shuffle);
    EXPECT_EQ(received.offset, sent.offset);
    EXPECT_EQ(received.primaryServerAddress, sent.primaryServerAddress);
}

TEST(LaunchArguments, AreRefusedWithoutWhatToPlayOrWhereToStart) {
    for (const char* link :
         {"tavu:", "tavu:play?key=/library/metadata/7&offset=0",
          "tavu:play?LaunchContext=%3Fkey%3D%2Flibrary%2Fmetadata%2F7", "tavu:play?LaunchContext=%3Foffset%3D1.5",
          "tavu:play?LaunchContext=%3Foffset%3D-1", "tavu:play?LaunchContext=%3Foffset%3D99999999999"})
        EXPECT_THROW(LaunchArguments::FromLink(link), TavuNet::TavuException) << link;
    EXPECT_FALSE(LaunchArguments::FromString("shuffle=true&offset=0").shuffle);
}
