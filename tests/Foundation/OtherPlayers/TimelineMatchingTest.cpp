#include <Foundation/OtherPlayers/TimelineMatching.h>
#include <Support/Await.h>
#include <Support/Containers.h>

using namespace Tavu;
using namespace TavuNet;

TEST(TimelineMatching, KnowsTheItemAgain) {
    TavuServerManager manager;
    const auto track = ReadItem("<Track key='/library/metadata/7'/>", {}, Attic().Client());
    TimelineData timeline;
    timeline.key = "http://10.0.0.9/library%2Fmetadata/7";
    timeline.machineIdentifier = "attic";
    EXPECT_TRUE(IsSameItem(timeline, *track));
    timeline.machineIdentifier = "cellar";
    EXPECT_FALSE(IsSameItem(timeline, *track));
    timeline.machineIdentifier.clear();
    timeline.address = "attic.example";
    EXPECT_FALSE(IsSameItem(timeline, *track)) << "without a port it may be any program on that host";
    timeline.port = 32400;
    EXPECT_TRUE(IsSameItem(timeline, *track));
    timeline.key = "/library/metadata/8";
    EXPECT_FALSE(IsSameItem(timeline, *track));
}

TEST(TimelineMatching, KnowsTheContainerAgain) {
    using enum ContainerSource;
    EXPECT_TRUE(IsSameContainer("/playQueues/5?window=200", "/playQueues/5", Other));
    EXPECT_TRUE(IsSameContainer("/a?checkFiles=1&b=2", "/a?b=2", Library));
    EXPECT_FALSE(IsSameContainer("/a?checkFiles=1&b=2", "/a?b=2", Other));
    EXPECT_FALSE(IsSameContainer("/a?b=2", "/a?b=3", Library));
    EXPECT_FALSE(IsSameContainer({}, "/a", Library));
}
