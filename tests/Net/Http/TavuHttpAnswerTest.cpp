#include <Net/Http/TavuHttpAnswer.h>
#include <Net/Model/TavuContainer.h>

#include <gtest/gtest.h>

using namespace TavuNet;

namespace {

/// Status, headers and body, as the listener would send them.
std::string Written(const TavuHttpAnswer& answer) {
    std::string text = std::to_string(answer.statusCode) + '\n' + answer.headers.ToString();
    return answer.body ? text + "\r\n\r\n" + answer.body->readAll().toStdString() : text;
}

}  // namespace

TEST(TavuHttpAnswer, SaysWhatControllersAndPlayersExpect) {
    EXPECT_EQ(Written(TavuHttpAnswer(404)), "404\nContent-Length = 0");
    EXPECT_EQ(Written(TavuHttpAnswer::Redirect("/x")), "301\nContent-Length = 0\r\nLocation = /x");
    EXPECT_EQ(Written(TavuHttpAnswer(500, {7, "Not \"now\""})),
              "500\nContent-Type = text/xml\r\nContent-Length = 50\r\n\r\n<Response code=\"7\" status=\"Not "
              "&quot;now&quot;\" />");
    EXPECT_EQ(Written(TavuHttpAnswer(500, TavuError())),
              "500\nContent-Type = text/xml\r\nContent-Length = 12\r\n\r\n<Response />");

    const HeaderTable::Header site{"Origin", "https://account.example"};
    const std::string granted =
        "Access-Control-Allow-Methods = GET, POST, OPTIONS, HEAD\r\n"
        "Access-Control-Allow-Origin = https://account.example\r\nAccess-Control-Max-Age = 1209600";
    EXPECT_EQ(Written(TavuHttpAnswer::AccessGranted({.headers = {site}})), "200\nContent-Length = 0\r\n" + granted);
    EXPECT_EQ(
        Written(TavuHttpAnswer::AccessGranted({.headers = {site, {"access-control-request-headers", "x-a, x-b"}}})),
        "200\nContent-Length = 0\r\nAccess-Control-Allow-Headers = x-a, x-b\r\n" + granted);

    const auto container =
        TavuContainer::FromXml(nullptr, "/", "<MediaContainer size='1'><Directory title='a'/></MediaContainer>");
    EXPECT_EQ(Written(TavuHttpAnswer::FromContainer(*container)),
              "200\nContent-Type = text/xml\r\nContent-Length = 69\r\n\r\n"
              "<MediaContainer size=\"1\">\n  <Directory title=\"a\" />\n</MediaContainer>");
}
