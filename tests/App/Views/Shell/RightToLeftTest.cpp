#include <App/WindowTest.h>
#include <StandIn/MediaServer.h>

/// The whole window in a language that is read from right to left.
class RightToLeft : public WindowTest {
protected:
    void SetUp() override {
        QGuiApplication::setLayoutDirection(Qt::RightToLeft);
        Start();
        Await(Tavu::OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
        ASSERT_TRUE(Shows("The Varne Inquiry") && Shows("Movies"));
    }
    void TearDown() override {
        WindowTest::TearDown();
        QGuiApplication::setLayoutDirection(Qt::LeftToRight);
    }

    /// The distance from the right edge of the window, where reading begins.
    qreal Distance(const QString& text) {
        const QQuickItem& item = *Find(text);
        return Window().width() - item.mapRectToScene(item.boundingRect()).right();
    }

    StandIn::MediaServer server;
};

TEST_F(RightToLeft, TurnsTheShelves) {
    EXPECT_LT(Distance("Movies"), 100);
    const auto isInLine = [&] { return Distance("The Varne Inquiry") == Distance("Continue watching"); };
    EXPECT_TRUE(Eventually(isInLine)) << "the row begins below its heading";
    EXPECT_LT(Distance("The Varne Inquiry"), Distance("The Salt Lantern"));
    QTest::keyClick(&Window(), Qt::Key_Left);
    EXPECT_EQ(Window().activeFocusItem()->property("title"), "The Salt Lantern");
    TakeFinishedPicture("home-right-to-left");

    Window().resize(420, 800);
    ASSERT_TRUE(Eventually([&] { return Window().contentItem()->width() == 420; }));
    EXPECT_TRUE(Eventually(isInLine));
    Click(*Find("Menu"));
    EXPECT_TRUE(Eventually([&] { return Distance("Movies") > 0 && Distance("Movies") < 100; })) << "it slides in";
    TakeFinishedPicture("menu-right-to-left");
}
