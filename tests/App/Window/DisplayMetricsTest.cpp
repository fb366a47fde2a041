#include <App/Window/DisplayMetrics.h>
#include <Foundation/Display/DisplayInfoService.h>

#include <QScreen>
#include <QWindow>

#include <gtest/gtest.h>

using TavuNet::MediaResolution;

TEST(DisplayMetrics, FollowTheWindow) {
    Tavu::DisplayInfoService display;
    QWindow window;
    window.resize(1000, 500);
    Tavu::FollowWindow(window, display);
    EXPECT_EQ(display.WindowSize(), (MediaResolution{1000, 500}));
    const QSize screen = window.screen()->size();
    EXPECT_EQ(display.ScreenResolution(), (MediaResolution{screen.width(), screen.height()}));

    window.resize(600, 900);
    EXPECT_EQ(display.WindowSize(), (MediaResolution{900, 600}));
}
