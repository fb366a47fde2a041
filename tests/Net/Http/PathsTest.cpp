#include <Net/Http/Paths.h>

#include <gtest/gtest.h>

using namespace TavuNet;

TEST(Paths, LeadFromTheDocumentThatHoldsThem) {
    const struct {
        const char *base, *path, *combined;
    } cases[] = {
        {"/library/metadata/12", "children", "/library/metadata/12/children"},
        {"/library/metadata/12", "/library/metadata/13", "/library/metadata/13"},
        {"/library/sections/1/all?type=2", "12", "/library/sections/1/all/12"},
        {"http://10.0.0.5:32400/library?type=1", "/photo/a%252Fb", "http://10.0.0.5:32400/photo/a%252Fb"},
        {"https://attic.example", "/identity", "https://attic.example/identity"},
        {"https://attic.example/", "library", "https://attic.example/library"},
        {"/library", "rtmp://10.0.0.5/live", "rtmp://10.0.0.5/live"},
        {"", "children", "children"},
        {"/library", "", "/library"},
    };
    for (const auto& [base, path, combined] : cases) EXPECT_EQ(CombinePaths(base, path), combined);
}

TEST(Paths, TellWhichItemTheyMean) {
    EXPECT_EQ(PathParser("/library/metadata/123/children?x=1").MetadataId(), 123);
    EXPECT_TRUE(PathParser("/library/metadata/123/children?x=1").IsMetadataItemChildrenPath());
    EXPECT_FALSE(PathParser("/library/metadata/abc").MetadataId());
    EXPECT_TRUE(PathParser("library/metadata/5").Segments().isEmpty());
    EXPECT_TRUE(PathParser("/playQueues/7").IsPlayQueuePath());
}

TEST(Paths, TellOrdersFromLists) {
    for (const char* list : {"/playQueues/5?own=1", "/library/metadata/7", "/:/plugins/harbour/root", "http://a:80/x",
                             "https://art.example/update/a/1.jpg", "/photo/:/transcode?url=%2Fa.jpg&width=9"})
        EXPECT_FALSE(IsCommand(list)) << list;
    for (const char* order : {"/:/scrobble?key=7", "/a/../%3A/rate", "/a%2F:%2Frate", "http://attic:80/:/rate",
                              "/system/appstore/harbour/uninstall/.", "/library/sections/1/refresh?force=1",
                              "/system/appstore/harbour/install#x", "/photo/:/transcode?width=9&url=%2F:%2Frate"})
        EXPECT_TRUE(IsCommand(order)) << order;
}

TEST(Paths, BecomeAddressesByteForByte) {
    const struct {
        const char *written, *sent;
    } cases[] = {
        {"http://attic.example/a%252Fb/[1]?f[]=%2F&s=a:b+c;d", "http://attic.example/a%252Fb/[1]?f[]=%2F&s=a:b+c;d"},
        {"http://attic.example/100%/a%2Fb", "http://attic.example/100%25/a%2Fb"},
        {"http://attic.example/a b\"<\\\r\n>", "http://attic.example/a%20b%22%3C%5C%0D%0A%3E"},
        {"http://attic.example/Träume", "http://attic.example/Tr%C3%A4ume"},
        {"http://[fe80::1]:32400/x", "http://[fe80::1]:32400/x"},
        {"/library", ""},
        {"attic.example/x", ""},
        {"http://", ""},
        {"http://attic.example:99999/", ""},
        {"http://at tic/", ""},
    };
    for (const auto& [written, sent] : cases) EXPECT_EQ(ParseAddress(written).toEncoded(), sent) << written;
}
