#include <Net/Http/TavuHttpException.h>
#include <Net/Listener/RequestHead.h>

#include <gtest/gtest.h>

using namespace TavuNet;

namespace {

/// The status with which `head` is refused; 200 when it is valid.
int Answer(const QByteArray& head) {
    try {
        ParseRequestHead(head);
        return 200;
    } catch (const TavuHttpException& refusal) {
        return refusal.statusCode;
    }
}

TavuHttpRequest Parse(const QByteArray& headers) {
    return ParseRequestHead("GET / HTTP/1.1\r\n" + headers + "\r\n\r\n");
}

}  // namespace

TEST(RequestHead, TellsWhatIsAskedFor) {
    const auto request = ParseRequestHead(
        "POST /player/playback/playMedia?key=%2Flibrary%2F1&title=100%&offset=5 HTTP/1.0\r\n"
        "x-tavu-device-name:  Mein%20Ger%C3%A4t \r\nCookie: first\r\nCookie: a=%3B\r\nContent-Length: 12\r\n\r\n");
    EXPECT_EQ(request.method, HttpVerb::Post);
    EXPECT_EQ(request.url.path(), "/player/playback/playMedia");
    EXPECT_EQ(request.Query().Get("key"), "/library/1");
    EXPECT_EQ(request.Query().Get("title"), "100%");
    EXPECT_EQ(request.version, QVersionNumber(1, 0));
    EXPECT_EQ(request.headers.Get("X-Tavu-Device-Name"), "Mein Gerät");
    EXPECT_EQ(request.headers.Get("cookie"), "a=%3B") << "for a server behind us, which reads its escapes itself";
    EXPECT_EQ(request.ContentLength(), 12);
}

TEST(RequestHead, TakesAddressesInAllTheirForms) {
    const struct {
        const char *target, *url;
    } cases[] = {
        {"http://attic:32468/resources?a=1", "/resources?a=1"},
        {"//player//playback", "/player//playback"},
        {"/a%252Fb/[1]", "/a%252Fb/[1]"},
        {"/ger\xC3\xA4t", "/ger%C3%83%C2%A4t"},
    };
    for (const auto& [target, url] : cases)
        EXPECT_EQ(ParseRequestHead(QByteArray("GET ") + target + " HTTP/1.1\r\n\r\n").url.toEncoded(), url) << target;
}

TEST(RequestHead, RefusesWhatIsNoRequest) {
    const struct {
        QByteArray head;
        int status;
    } cases[] = {
        {"GET / HTTP/1.1\r\nHost: a\r\n\r\n", 200},
        {"GET / 1.1\r\n\r\n", 200},
        {"get / HTTP/1.1\r\n\r\n", 400},
        {"PATCH / HTTP/1.1\r\n\r\n", 400},
        {"GET * HTTP/1.1\r\n\r\n", 400},
        {"GET  HTTP/1.1\r\n\r\n", 400},
        {"GET / HTTP/x\r\n\r\n", 400},
        {"GET / a HTTP/1.1\r\n\r\n", 400},
        {"GET /\r\n\r\n", 400},
        {"GET / HTTP/1.1\nHost: a\r\n\r\n", 400},
        {"GET / HTTP/1.1\r\nHost: a\rb\r\n\r\n", 400},
        {"GET / HTTP/1.1\r\nHost\r\n\r\n", 400},
        {"GET / HTTP/1.1\r\nA B: 1\r\n\r\n", 400},
        {"GET /" + QByteArray(20'000, 'a') + " HTTP/1.1\r\n\r\n", 414},
        {"GET / HTTP/1.1\r\nRange: bytes=0-1,5-6\r\n\r\n", 416},
        {"\r\n\r\n", 400},
        {"", 400},
    };
    for (const auto& [head, status] : cases) EXPECT_EQ(Answer(head), status) << head.left(40).constData();
}

TEST(RequestHead, CannotHideAnotherHeaderInAValue) {
    EXPECT_EQ(Parse("X-Tavu-Device-Name: a%0D%0ALocation: b").headers.Get("X-Tavu-Device-Name"), "a  Location: b");
}

TEST(RequestHead, AsksForOneRange) {
    const struct {
        const char* range;
        std::optional<ByteRange> places;
    } cases[] = {
        {"bytes=100-199", {{100, 199}}},
        {"bytes=100-", {{100, {}}}},
        {"bytes=-500", {{{}, 500}}},
        {"bytes=-", {}},
        {"items=0-5", {}},
        {"bytes 0-5", {}},
        {"bytes=a-5", {}},
        {"bytes=--5", {}},
        {"bytes=0-1,5-6", {}},
        {"bytes=99999999999999999999-", {}},
    };
    for (const auto& [range, places] : cases) EXPECT_EQ(ParseRange(range), places) << range;

    const auto backwards = Parse("Range: bytes=500-100");
    EXPECT_FALSE(backwards.rangeBegin || backwards.rangeEnd) << "is none";
}
