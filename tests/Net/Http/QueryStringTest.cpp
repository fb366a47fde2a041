#include <Net/Http/QueryString.h>

#include <gtest/gtest.h>

using namespace TavuNet;

TEST(QueryString, IsExactToTheByte) {
    EXPECT_EQ(QueryStringBuilder({{"X-Tavu-Product", "a b"}, {"type", "1"}}).ToString(),
              "?type=1&X-Tavu-Product=a%20b");
    EXPECT_EQ(ToFullUrl("/library/sections", {{"sort", "titleSort:asc"}}), "/library/sections?sort=titleSort%3Aasc");
    EXPECT_EQ(ToFullUrl("/x?y=1", {{"key", "/a%2Fb[1]"}, {"none", ""}}), "/x?y=1&key=%2Fa%252Fb%5B1%5D&none=");
    EXPECT_EQ(ToFullUrl("/x", {}), "/x");
}

TEST(QueryString, IsReadAsServersReadIt) {
    const auto query = ParseQueryString("http://attic.example/x?a=1&b=%20x&a=2&flag&c=d=e#end");
    EXPECT_EQ(query.Get("a"), "2");
    EXPECT_EQ(query.Get("b"), " x");
    EXPECT_EQ(query.Get("flag&c"), "d=e");
    EXPECT_EQ(query.Pairs().constFirst().first, "a");
    EXPECT_TRUE(ParseQueryString("/library/sections").IsEmpty());
    EXPECT_TRUE(ParseQueryString("http://attic.example/x=1").IsEmpty());
    EXPECT_EQ(ParseQueryString("a=1&b=2").Get("b"), "2");
}

TEST(QueryString, ComesBackAsItWasWritten) {
    auto query = ParseQueryString("/x?year%3E=1990&sort=a:b+c&X-Tavu-Token=t&none=&genre=%2f");
    EXPECT_EQ(query.Get("year>"), "1990");
    query.Set("k", "a&b");
    query.Set("year>", "2000");
    EXPECT_EQ(query.ToString(), "?year%3E=2000&sort=a:b+c&none=&genre=%2f&k=a%26b&X-Tavu-Token=t");
}
