#include <Foundation/Foundation.h>
#include <Foundation/Requests/DefaultHttpHeaders.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>

#include <gtest/gtest.h>

TEST(DefaultHttpHeaders, TellWhoWeAreAndWhatWeCan) {
    const Tavu::Foundation foundation;
    foundation.display->SetScreenResolution({2560, 1440});
    Tavu::SetDefaultHttpHeaders({"a1", "Den", "1.2.3.0", {.isPlayer = true, .isServer = true}});

    const auto headers = TavuNet::TavuDefaultHttpHeaders::Current();
    EXPECT_EQ(headers.clientIdentifier, "a1");
    EXPECT_EQ(headers.deviceName, "Den");
    EXPECT_EQ(headers.version, "1.2.3.0");
    EXPECT_EQ(headers.provides, "controller,sync-target,player,pubsub-player,server");
    EXPECT_EQ(headers.deviceScreenResolution, "2560x1440");
    EXPECT_EQ(headers.deviceScreenDensity, "96");
    EXPECT_EQ(headers.platformVersion.count('.'), 3);
    EXPECT_EQ(Tavu::GetXTavuProvidesHeader({.isServer = true}), "controller,sync-target,server");
}
