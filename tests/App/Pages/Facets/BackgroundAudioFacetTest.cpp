#include <App/Pages/Facets/BackgroundAudioFacet.h>
#include <Net/Devices/TavuServerManager.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

TEST(BackgroundAudioFacet, PlaysNothingFromWhereAStrangerLeads) {
    const TavuNet::TavuServerManager manager;
    const auto guest = std::make_shared<TavuNet::TavuClient>(
        TavuNet::TavuConnection::FromDeviceId(QUrl("http://10.0.0.9:32400"), "a guest's server", ""));
    const auto show = ReadItem("<Directory theme='/theme' parentTheme='http://127.0.0.1:631/jobs'/>", {}, guest);
    EXPECT_TRUE(Tavu::GetThemeAddress(show, "theme").startsWith("http://10.0.0.9:32400/theme"));
    EXPECT_EQ(Tavu::GetThemeAddress(show, "parentTheme"), "");
    EXPECT_EQ(Tavu::GetThemeAddress(show, "grandparentTheme"), "");
}
