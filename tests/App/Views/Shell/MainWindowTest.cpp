#include <App/UserInterface.h>
#include <App/Views/Account/SignInMyTavuPopup.h>
#include <App/Window/WindowState.h>
#include <Support/Await.h>
#include <Support/Pictures.h>

#include <QGuiApplication>
#include <QTimer>

class MainWindow : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(QTest::qWaitForWindowExposed(&window)); }

    const std::shared_ptr<Tavu::UserInterface> userInterface = Async::Make<Tavu::UserInterface>();
    QQuickWindow& window = userInterface->Window();
};

TEST_F(MainWindow, ShowsItsNameOverArt) {
    EXPECT_EQ(window.title(), "Tavu");
    QImage picture;
    // The art is read in the background and fades in.
    EXPECT_TRUE(Eventually([&] {
        picture = TakePicture(window, "window");
        return picture.pixelColor(700, 200).lightness() > 25;
    }));
    EXPECT_GT(picture.pixelColor(628, 430).green(), 200) << "the lamp of the sign";
}

TEST_F(MainWindow, FillsTheScreenAndComesBack) {
    Click(*FindByText(window.contentItem(), "Maximise"));
    EXPECT_TRUE(Eventually([&] { return window.visibility() == QWindow::Maximized; }));
    userInterface->BringToFront();
    EXPECT_EQ(window.visibility(), QWindow::Maximized) << "as it was";
    Click(*FindByText(window.contentItem(), "Restore"));
    EXPECT_TRUE(Eventually([&] { return window.visibility() == QWindow::Windowed; }));
}

TEST_F(MainWindow, GivesItsTitleBarAwayInFullScreen) {
    const auto place = [&](const char* text) { return FindByText(window.contentItem(), text)->mapToScene({}).y(); };
    Click(*FindByText(window.contentItem(), "Maximise"));
    ASSERT_TRUE(Eventually([&] { return window.visibility() == QWindow::Maximized; }));
    Click(*FindByText(window.contentItem(), "Full screen"));
    ASSERT_TRUE(Eventually([&] { return window.visibility() == QWindow::FullScreen; }));
    EXPECT_FALSE(Tavu::WindowState::SetFullScreenMode(true)) << "it is there already";
    QTest::mouseMove(&window, {700, 400});
    EXPECT_TRUE(Eventually([&] { return place("Leave full screen") < 0; }));

    QTest::mouseMove(&window, {700, 0});
    EXPECT_TRUE(Eventually([&] { return place("Leave full screen") == 0; }));
    TakePicture(window, "window-full-screen");
    QTest::mouseMove(&window, {700, 400});
    EXPECT_TRUE(Eventually([&] { return place("Leave full screen") < 0; }));
    QTest::keyClick(&window, Qt::Key_Tab);
    EXPECT_TRUE(Eventually([&] { return place("Leave full screen") == 0; })) << "the keyboard is there";
    Click(*FindByText(window.contentItem(), "Leave full screen"));
    EXPECT_TRUE(Eventually([&] { return window.visibility() == QWindow::Maximized; })) << "as before";

    window.hide();
    EXPECT_FALSE(Tavu::WindowState::ToggleFullScreenMode());
    EXPECT_FALSE(window.isVisible());
}

TEST_F(MainWindow, ShowsTheRingForTheKeyboardAlone) {
    const auto ringed = [&] { return window.grabWindow().pixelColor(1283, 2).lightness() > 240; };
    QTest::keyClick(&window, Qt::Key_Tab);
    EXPECT_TRUE(Eventually(ringed)) << "around the first button of the title bar";
    TakePicture(window, "window-keyboard");
    QTest::mouseClick(&window, Qt::LeftButton, {}, {700, 700});
    EXPECT_FALSE(ringed());
}

TEST_F(MainWindow, LeadsOutOfAPopupThatFillsIt) {
    const auto popup = Async::Make<Tavu::SignInMyTavuPopup>();
    const auto outcome = popup->ShowAsync({});
    const auto back = [&] { return FindByText(window.contentItem(), "Back"); };
    ASSERT_TRUE(Eventually([&] { return FindByText(window.contentItem(), "Password"); }));
    EXPECT_FALSE(back()) << "there is room beside it";
    window.resize(360, 640);
    ASSERT_TRUE(Eventually(back));
    Click(*back());
    EXPECT_EQ(Await(outcome), Tavu::SignInMyTavuPopupOutcome::Cancel);
}

TEST_F(MainWindow, EndsTheApplicationWhenClosed) {
    QTimer::singleShot(0, [&] { Click(*FindByText(window.contentItem(), "Close")); });
    QTimer::singleShot(5000, [] { QGuiApplication::exit(1); });
    EXPECT_EQ(QGuiApplication::exec(), 0);
    EXPECT_FALSE(window.isVisible());
}
