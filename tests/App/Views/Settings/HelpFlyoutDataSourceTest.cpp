#include <App/Views/Settings/HelpFlyoutDataSource.h>
#include <Net/Services/ReleaseInformation.h>

#include <QLocale>

#include <gtest/gtest.h>

TEST(HelpFlyoutDataSource, SaysWhatIsKnownOfTheBuild) {
    QLocale::setDefault(QLocale::c());
    TavuNet::ReleaseInformation::Initialize("4c142847aa", "1.2.0-beta.3", QDate(2026, 12, 26), "beta");
    EXPECT_EQ(Tavu::HelpFlyoutDataSource::Version(), "1.2.0-beta.3-4c142847 (26 Dec 2026)");
}

TEST(HelpFlyoutDataSource, MakesDoWithTheVersion) {
    TavuNet::ReleaseInformation::Initialize("", "1.2.0", {}, "");
    EXPECT_EQ(Tavu::HelpFlyoutDataSource::Version(), "1.2.0");
}
