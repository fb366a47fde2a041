#include <App/Views/Account/SignInMyTavuPopup.h>
#include <App/Window/WindowState.h>

#include <App/WindowTest.h>

#include <QGuiApplication>
#include <QQmlComponent>
#include <QTimer>

class MainWindow : public WindowTest {
protected:
    void SetUp() override { Start(); }
};

TEST_F(MainWindow, ShowsItsNameOverArt) {
    EXPECT_EQ(Window().title(), "Tavu");
    QImage picture;
    // The background art is loaded on another thread, and fades in.
    EXPECT_TRUE(Eventually([&] {
        picture = TakePicture(Window(), "window");
        return picture.pixelColor(700, 200).lightness() > 25;
    }));
    EXPECT_GT(picture.pixelColor(628, 430).green(), 200) << "the lamp in the logo";
}

TEST_F(MainWindow, HasRoomForItsNameInLargeLetters) {
    QQmlComponent setting(qmlEngine(&Window()));
    setting.setData("import QtQml; import Tavu.App; QtObject { Component.onCompleted: Theme.textScale = 3 }", {});
    const std::unique_ptr<QObject> set(setting.create());
    ASSERT_TRUE(set) << setting.errorString().toStdString();
    TakePicture(Window(), "window-large-letters");
    const QQuickItem* strip = Find("Close")->parentItem()->parentItem();
    const QQuickItem* name = FindByText(const_cast<QQuickItem*>(strip), "Tavu");
    ASSERT_TRUE(name);
    EXPECT_GE(name->mapToScene({}).y(), 0);
    EXPECT_LE(name->property("contentHeight").toDouble(), strip->height());
}

TEST_F(MainWindow, FillsTheScreenAndComesBack) {
    Click(*Find("Maximize"));
    EXPECT_TRUE(Eventually([&] { return Window().visibility() == QWindow::Maximized; }));
    Interface().BringToFront();
    EXPECT_EQ(Window().visibility(), QWindow::Maximized) << "the window stays maximized";
    Click(*Find("Restore"));
    EXPECT_TRUE(Eventually([&] { return Window().visibility() == QWindow::Windowed; }));
}

TEST_F(MainWindow, GivesItsTitleBarAwayInFullScreen) {
    const auto place = [&](const char* text) { return Find(text)->mapToScene({}).y(); };
    Click(*Find("Maximize"));
    ASSERT_TRUE(Eventually([&] { return Window().visibility() == QWindow::Maximized; }));
    Click(*Find("Full screen"));
    ASSERT_TRUE(Eventually([&] { return Window().visibility() == QWindow::FullScreen; }));
    EXPECT_FALSE(Tavu::WindowState::SetFullScreenMode(true)) << "the window is in full screen already";
    QTest::mouseMove(&Window(), {700, 400});
    EXPECT_TRUE(Eventually([&] { return place("Exit full screen") < 0; }));

    QTest::mouseMove(&Window(), {700, 0});
    EXPECT_TRUE(Eventually([&] { return place("Exit full screen") == 0; }));
    TakePicture(Window(), "window-full-screen");
    QTest::mouseMove(&Window(), {700, 400});
    EXPECT_TRUE(Eventually([&] { return place("Exit full screen") < 0; }));
    QTest::keyClick(&Window(), Qt::Key_Tab);
    EXPECT_TRUE(Eventually([&] { return place("Exit full screen") == 0; })) << "the title bar has the focus";
    Click(*Find("Exit full screen"));
    EXPECT_TRUE(Eventually([&] { return Window().visibility() == QWindow::Maximized; }))
        << "the window is maximized again";

    Window().hide();
    EXPECT_FALSE(Tavu::WindowState::ToggleFullScreenMode());
    EXPECT_FALSE(Window().isVisible());
}

TEST_F(MainWindow, OpensAsItWasLeft) {
    const auto has = [&](QSize size, QWindow::Visibility visibility) {
        return Eventually([&] { return Window().size() == size && Window().visibility() == visibility; });
    };
    const QSize screen = Window().screen()->size();
    EXPECT_TRUE(has({1440, 900}, QWindow::Windowed));
    Window().resize(900, 700);
    Start();
    EXPECT_TRUE(has({900, 700}, QWindow::Windowed));

    QTest::mouseDClick(&Window(), Qt::LeftButton, {}, {450, 20});
    EXPECT_TRUE(has(screen, QWindow::Maximized));
    Start();
    EXPECT_TRUE(has(screen, QWindow::Maximized));
    EXPECT_EQ(program->process.preferences->WindowWidth(), 900) << "the size of the restored window";

    QTest::keyClick(&Window(), Qt::Key_F11);
    EXPECT_TRUE(has(screen, QWindow::FullScreen));
    Start();
    EXPECT_TRUE(has(screen, QWindow::FullScreen));
    QTest::keyClick(&Window(), Qt::Key_F11);
    Window().resize(screen * 2);
    Start();
    EXPECT_TRUE(has(screen, QWindow::Windowed)) << "the saved size is reduced to the screen";
}

TEST_F(MainWindow, HasAMenuOnItsTitleBar) {
    QTest::mouseClick(&Window(), Qt::RightButton, {}, {450, 20});
    const auto line = [&]() -> QQuickItem* {
        for (auto* item : FindItems<QQuickItem>(*Window().contentItem()))
            if (item->inherits("QQuickMenuItem") && item->property("text") == "Maximize") return item;
        return nullptr;
    };
    ASSERT_TRUE(Eventually(line));
    Click(*line());
    EXPECT_TRUE(Eventually([&] { return Window().visibility() == QWindow::Maximized; }));
}

TEST_F(MainWindow, ObeysWhateverIsOpen) {
    using Tavu::Dialogs, Tavu::SimpleYesNoDialogOutcome;
    const auto is = [&](QWindow::Visibility visibility) {
        return Eventually([&] { return Window().visibility() == visibility; });
    };
    const auto tryAll = [&](const char* what) {
        Click(*Find("Maximize"));
        EXPECT_TRUE(is(QWindow::Maximized)) << what;
        QTest::keyClick(&Window(), Qt::Key_F11);
        EXPECT_TRUE(is(QWindow::FullScreen)) << what;
        QTest::keyClick(&Window(), Qt::Key_F11);
        QTest::mouseDClick(&Window(), Qt::LeftButton, {}, {450, 20});
        EXPECT_TRUE(is(QWindow::Windowed)) << what;
    };
    const auto question = Tavu::SimpleYesNoDialog("Delete", "Really?");
    const auto answer = Dialogs::AskAsync(question);
    ASSERT_TRUE(Shows("Really?"));
    const QQuickItem* focused = Window().activeFocusItem();
    tryAll("a dialog");
    EXPECT_EQ(Window().activeFocusItem(), focused) << "the dialog keeps the focus";
    TakePicture(Window(), "window-dialog");
    Press("No");
    EXPECT_EQ(Await(answer), SimpleYesNoDialogOutcome::No);

    const auto popup = Async::Make<Tavu::SwitchHomeUserAccountPopup>(Tavu::HomeUserSelection::Initiative::Application);
    const auto outcome = popup->ShowAsync({});
    ASSERT_TRUE(Eventually([&] { return popup->IsOpen(); }));
    tryAll("what covers the pages");
    popup->Close();
    EXPECT_TRUE(Eventually([&] { return outcome.IsDone(); }));
}

TEST_F(MainWindow, ClosesMenusWithAPressOnItsFrame) {
    const auto popup = Async::Make<Tavu::SignInMyTavuPopup>();
    const auto outcome = popup->ShowAsync({});
    ASSERT_TRUE(Shows("Password"));
    const QPoint title(450, 20), button = Find("Minimize")->mapToScene({5, 15}).toPoint(), edge(0, 450);
    for (const QPoint& place : {title, button, edge}) {
        const QPoint box = Find("Password")->mapToScene({5, 5}).toPoint();
        QTest::mouseClick(&Window(), Qt::RightButton, {}, box);
        ASSERT_TRUE(Shows("Select all"));
        QTest::mousePress(&Window(), Qt::LeftButton, {}, place);
        EXPECT_TRUE(Eventually([&] { return !IsShown("Select all"); })) << place.x();
        QTest::mouseRelease(&Window(), Qt::LeftButton, {}, {450, 300});
    }
    EXPECT_TRUE(popup->IsOpen());
    popup->Close();
    EXPECT_TRUE(Eventually([&] { return outcome.IsDone(); }));
}

TEST_F(MainWindow, LeavesTheWheelToAModalPopup) {
    QQmlComponent component(qmlEngine(&Window()));
    component.setData(R"(
        import QtQuick
        import QtQuick.Templates
        Popup {
            width: 400; height: 400; modal: true; visible: true
            contentItem: ListView { model: 100; delegate: Item { width: 400; height: 40 } }
        })",
                      {});
    const std::unique_ptr<QObject> popup(
        component.createWithInitialProperties({{"parent", QVariant::fromValue(Window().contentItem())}}));
    ASSERT_TRUE(popup) << component.errorString().toStdString();
    ASSERT_TRUE(Eventually([&] { return popup->property("opened").toBool() && IsShown("Minimize"); }));
    const auto turn = [&] {
        const auto position = [&] { return popup->property("contentItem").value<QQuickItem*>()->property("contentY"); };
        const double before = position().toDouble();
        const QPointF place(200, 200);
        QWheelEvent event(place, Window().mapToGlobal(place), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&Window(), &event);
        return position().toDouble() > before;
    };
    EXPECT_TRUE(turn());
    Tavu::Toast::Show({.content = "News"});
    ASSERT_TRUE(Shows("News"));
    EXPECT_TRUE(turn()) << "toasts cover no more than they have to";
}

TEST_F(MainWindow, HidesToastsDuringAQuestion) {
    Tavu::Toast::Show({.content = "News"});
    ASSERT_TRUE(Shows("News"));
    const auto answer = Tavu::Dialogs::AskAsync(Tavu::SimpleYesNoDialog("Delete", "Really?"));
    EXPECT_TRUE(Eventually([&] { return !IsShown("News"); })) << "it could cover the buttons";
    Press("No");
    Await(answer);
    EXPECT_TRUE(Shows("News"));
}

TEST_F(MainWindow, KeepsAClickOnAToastFromWhatLiesBelow) {
    QQmlComponent component(qmlEngine(&Window()));
    component.setData(R"(
        import QtQuick
        Item {
            id: page
            property int presses: 0
            anchors.fill: parent
            MouseArea { anchors.fill: parent; acceptedButtons: Qt.AllButtons; onPressed: ++page.presses }
            TapHandler { acceptedButtons: Qt.AllButtons; onTapped: ++page.presses }
        })",
                      {});
    const std::unique_ptr<QObject> page(
        component.createWithInitialProperties({{"parent", QVariant::fromValue(Window().contentItem())}}));
    ASSERT_TRUE(page) << component.errorString().toStdString();
    const auto finger = std::unique_ptr<QPointingDevice>(QTest::createTouchDevice());
    const auto click = [&](QPoint place) { QTest::mouseClick(&Window(), Qt::LeftButton, {}, place); };
    const auto clickRight = [&](QPoint place) { QTest::mouseClick(&Window(), Qt::RightButton, {}, place); };
    const auto tap = [&](QPoint place) {
        QTest::touchEvent(&Window(), finger.get()).press(0, place);
        QTest::touchEvent(&Window(), finger.get()).release(0, place);
    };
    for (const auto& [what, press] :
         {std::pair<const char*, std::function<void(QPoint)>>("click", click), {"right", clickRight}, {"tap", tap}}) {
        Tavu::Toast::Show({.content = "News"});
        ASSERT_TRUE(Shows("News"));
        Window().grabWindow();  // the toast gets its place with a frame
        const QPoint place = Find("News")->mapToScene({5, 5}).toPoint();
        press(place);
        EXPECT_TRUE(Eventually([&] { return !IsShown("News"); })) << what << " puts it away";
        EXPECT_EQ(page->property("presses"), 0) << what;
        press(place + QPoint(0, -200));
        EXPECT_GT(page->property("presses").toInt(), 0) << what << " beside it";
        page->setProperty("presses", 0);
    }
}

TEST_F(MainWindow, ShowsTheRingForTheKeyboardAlone) {
    const auto ringed = [&] { return Window().grabWindow().pixelColor(1283, 2).lightness() > 240; };
    QTest::keyClick(&Window(), Qt::Key_Tab);
    EXPECT_TRUE(Eventually(ringed)) << "around the first button of the title bar";
    TakePicture(Window(), "window-keyboard");
    QTest::mouseClick(&Window(), Qt::LeftButton, {}, {700, 700});
    EXPECT_FALSE(ringed());
}

TEST_F(MainWindow, LeadsOutOfAPopupThatFillsIt) {
    const auto popup = Async::Make<Tavu::SignInMyTavuPopup>();
    const auto outcome = popup->ShowAsync({});
    const auto back = [&] { return Find("Back"); };
    ASSERT_TRUE(Eventually([&] { return Find("Password"); }));
    EXPECT_FALSE(back()) << "the window has room beside the popup";
    Window().resize(360, 640);
    ASSERT_TRUE(Eventually(back));
    Click(*back());
    EXPECT_EQ(Await(outcome), Tavu::SignInMyTavuPopupOutcome::Cancel);
}

TEST_F(MainWindow, EndsTheApplicationWhenClosed) {
    QTimer::singleShot(0, [&] { Click(*Find("Close")); });
    QTimer::singleShot(5000, [] { QGuiApplication::exit(1); });
    EXPECT_EQ(QGuiApplication::exec(), 0);
    EXPECT_FALSE(Window().isVisible());
}

TEST_F(MainWindow, OpensNoPageOnceItsApplicationHasGone) {
    LaunchShell();
    Start();
    Interface().Close();
    EXPECT_FALSE(Await(Interface().RestoreSessionAsync())) << "the pages of the last run do not open";
    Interface().NavigateToShell();
    Interface().ShowSplashPage();
    EXPECT_FALSE(Interface().RootFrame().CurrentPage());
}
