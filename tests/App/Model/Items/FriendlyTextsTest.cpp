#include <App/Model/Items/FriendlyTexts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuConnection.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

using namespace std::chrono_literals;
using namespace Tavu;

TEST(FriendlyTexts, SayHowLongSomethingTakes) {
    const struct {
        std::chrono::milliseconds duration;
        const char *friendly, *clock;
    } cases[] = {
        {45s, "45 sec", "00:45"},
        {4min + 30s, "4 min, 30 sec", "04:30"},
        {5min, "5 min", "05:00"},
        {7min + 30s, "7 min", "07:30"},
        {1h, "1 hour", "01:00:00"},
        {2h + 5min + 9s, "2 hours, 5 min", "02:05:09"},
        {25h + 3min, "1 day, 1 hour, 3 min", "25:03:00"},
        {50h, "2 days, 2 hours, 0 min", "50:00:00"},
    };
    for (const auto& [duration, friendly, clock] : cases) {
        const QString text = ToFriendlyRuntimeString(duration);
        EXPECT_EQ(QString(text).replace(QChar::Nbsp, ' '), friendly);
        EXPECT_EQ(text.count(' '), text.count(',')) << "a number stays with its unit";
        EXPECT_EQ(ToRuntimeString(duration), clock);
    }
}

TEST(FriendlyTexts, SayWhenSomethingWas) {
    const QDateTime now(QDate(2016, 3, 5), QTime(12, 0), Qt::UTC);
    const std::pair<std::chrono::seconds, const char*> cases[] = {
        {10s, "just now"},          {70s, "a minute ago"},     {10min, "10 minutes ago"},  {80min, "an hour ago"},
        {3h, "3 hours ago"},        {36h, "yesterday"},        {24h * 5, "5 days ago"},    {24h * 40, "a month ago"},
        {24h * 45, "2 months ago"}, {24h * 400, "a year ago"}, {24h * 800, "2 years ago"}, {-3h, "3 hours ago"},
    };
    for (const auto& [age, text] : cases) EXPECT_EQ(ToRelativeFriendlyString(now.addSecs(-age.count()), now), text);
    EXPECT_EQ(ToFriendlyDate(now.date()), "05 Mar 2016");
    EXPECT_EQ(ToFriendlyDate({}), "");
}

TEST(FriendlyTexts, NameConnectionsBriefly) {
    TavuNet::SetSecureDirectHostSuffix(".direct.example");
    const auto name = [](const char* address) { return ToFriendlyName(TavuNet::TavuConnection(QUrl(address))); };
    EXPECT_EQ(name("https://10-0-0-2.a8f00c.direct.example:32400"), "10-0-0-2.*.direct.example");
    EXPECT_EQ(name("http://attic.example:32400"), "attic.example");
}

TEST(FriendlyTexts, SayWhatKindOfExtraItIsOnlyOnce) {
    const auto title = [](const char* name) {
        return ToTitleWithRelation(*ReadItem("<Video extraType='1' title='" + QByteArray(name) + "'/>"));
    };
    EXPECT_EQ(title("Fog over Varne"), "Fog over Varne (Trailer)");
    EXPECT_EQ(title("Trailer"), "Trailer");
}
