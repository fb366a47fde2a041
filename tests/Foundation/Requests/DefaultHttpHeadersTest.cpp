#include <Foundation/Display/DisplayInfoService.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Requests/DefaultHttpHeaders.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>

#include <gtest/gtest.h>

TEST(DefaultHttpHeaders, TellWhoWeAreAndWhatWeDoForOthers) {
    const Tavu::EventManager events;
    Tavu::DisplayInfoService display;
    display.SetScreenResolution({2560, 1440});
    const auto preferences = Async::Make<Tavu::Preferences>(display.ScreenResolution());
    preferences->SetDeviceName("Den");
    Tavu::SetDefaultHttpHeaders(*preferences);

    const auto headers = TavuNet::TavuDefaultHttpHeaders::Current();
    EXPECT_EQ(headers.clientIdentifier, preferences->DeviceUuid());
    EXPECT_EQ(headers.deviceName, "Den");
    EXPECT_EQ(headers.provides, "controller,sync-target");
    EXPECT_EQ(headers.deviceScreenResolution, "2560x1440");
    EXPECT_EQ(headers.deviceScreenDensity, "96");
    EXPECT_EQ(headers.version.count('.'), 3);
    EXPECT_EQ(headers.platformVersion.count('.'), 3);

    preferences->ActAsSecondaryServer.Set(true);
    EXPECT_EQ(Tavu::GetXTavuProvidesHeader(*preferences), "controller,sync-target,server");
    preferences->ListenForRemoteControlCommands.Set(true);
    EXPECT_EQ(Tavu::GetXTavuProvidesHeader(*preferences), "controller,sync-target,player,pubsub-player,server");
}
