#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/CommonPreferenceTasks.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>

#include <gtest/gtest.h>

using namespace TavuNet;

TEST(CommonPreferenceTasks, LetLogAndRequestsGoByThePreferences) {
    const Tavu::EventManager events;
    const auto preferences = Async::Make<Tavu::Preferences>(MediaResolution{1920, 1080});
    preferences->LogFileTraceLevel.Set(TavuEventLevel::Warning);
    Tavu::ExecuteCommonPreferenceTasks(*preferences);
    EXPECT_EQ(TavuTrace::DefaultLevel(), TavuEventLevel::Warning);
    EXPECT_EQ(allowInsecureConnections, AutoDowngradeToInsecureConnection::Never);

    preferences->LogFileTraceLevel.Set(TavuEventLevel::Info);
    preferences->AllowInsecureConnections.Set(AutoDowngradeToInsecureConnection::Always);
    preferences->SetDeviceName("Attic");
    EXPECT_EQ(TavuTrace::DefaultLevel(), TavuEventLevel::Info);
    EXPECT_EQ(allowInsecureConnections, AutoDowngradeToInsecureConnection::Always);
    EXPECT_EQ(TavuDefaultHttpHeaders::Current().deviceName, "Attic");
}
