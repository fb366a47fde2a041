#include <Foundation/Display/DisplayInfoService.h>

#include <gtest/gtest.h>

using TavuNet::MediaResolution;

TEST(DisplayInfoService, MeasuresInWholePixelsWithTheLongerSideFirst) {
    Tavu::DisplayInfoService display;
    EXPECT_EQ(display.ScreenResolution(), (MediaResolution{1920, 1080})) << "before the window tells";

    display.SetScreenResolution({1365.5, 767.5});
    display.SetWindowSize({720, 1280});
    EXPECT_EQ(display.ScreenResolution(), (MediaResolution{1366, 768}));
    EXPECT_EQ(display.WindowSize(), (MediaResolution{1280, 720}));
}
