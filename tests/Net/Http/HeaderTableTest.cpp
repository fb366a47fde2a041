#include <Net/Http/CookieParser.h>
#include <Net/Http/HeaderTable.h>

#include <QDateTime>

#include <gtest/gtest.h>

using namespace TavuNet;

TEST(HeaderTable, FindsNamesInAnyCaseAndKeepsSecrets) {
    HeaderTable headers{{"Host", "attic"}, {"x-tavu-token", "secret"}, {"Cookie", "secret"}};
    headers.Set("HOST", "cellar\r\nAuthorization: mine");
    headers.Append("authorization", "secret");
    EXPECT_EQ(headers.ToString(),
              "HOST = cellar  Authorization: mine\r\nx-tavu-token = xxxxx\r\nCookie = xxxxx\r\n"
              "authorization = xxxxx");
    EXPECT_EQ(headers.Get("X-Tavu-Token"), "secret");
    EXPECT_THROW(headers.Add("host", "attic"), std::invalid_argument);
    headers.Remove("host");
    EXPECT_FALSE(headers.Has("Host"));
}

TEST(CookieParser, GivesAllCookiesTheSameHome) {
    const auto cookies =
        ParseCookies("a=1; b=\"2\"; c; d=e=f; Path=/x; domain=host1; expires=Wed, 06 Jan 2027 10:00:00 GMT");
    ASSERT_EQ(cookies.size(), 2);
    EXPECT_EQ(cookies[1].toRawForm(), "b=2; expires=Wed, 06-Jan-2027 10:00:00 GMT; domain=host1; path=/x");
    EXPECT_EQ(cookies[0].toRawForm(), "a=1; expires=Wed, 06-Jan-2027 10:00:00 GMT; domain=host1; path=/x");
}
