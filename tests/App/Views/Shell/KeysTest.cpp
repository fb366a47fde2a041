#include <App/Controls/Tiles/TileView.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FlyoutContainer.h>
#include <App/Views/Shell/BlankPage.h>
#include <App/Views/Shell/TavuShell.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <StandIn/MediaServer.h>
#include <Support/Places.h>

#include <QMetaEnum>

#include <iostream>

using namespace Tavu;

/// The whole window with a server, used with the keyboard. Prints where each key leads.
class Keys : public WindowTest {
protected:
    void SetUp() override {
        NavigationHelper::RegisterPage({"AlbumPage", QUrl::fromLocalFile(Fixture("pages/ItemPage.qml")),
                                        NavigationPage::AlbumPage, [] { return Async::Make<BlankPage>(); }});
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
        ASSERT_TRUE(Eventually([&] { return IsAtTile(); })) << "the first tile has the focus";
        ASSERT_TRUE(Eventually([&] { return Find("Movies"); })) << "the menu is there";
        std::cout << "                " << Where() << std::endl;
    }

    bool IsAtTile() { return qobject_cast<TileView*>(Window().activeFocusItem()->parentItem()); }
    /// The text of the focused item.
    std::string Where() {
        const QQuickItem* focused = Window().activeFocusItem();
        for (const char* name : {"title", "text", "placeholderText"})
            if (const QString text = focused->property(name).toString(); !text.isEmpty()) return text.toStdString();
        return focused->metaObject()->className();
    }
    std::string Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(&Window(), key, modifiers);
        const auto keyName = QMetaEnum::fromType<Qt::Key>().valueToKey(key);
        std::cout << qPrintable(QString(keyName).leftJustified(16)) << Where() << std::endl;
        return Where();
    }
    QString PageName() { return dynamic_cast<PageBase*>(PageNavigation::Current())->Type().name; }
    bool IsAt(const QString& page) {
        return Eventually([&] { return PageName() == page && (page == "MainPage" ? IsAtTile() : Where() == "Play"); });
    }
    /// Opens an album, beginning at the first tile of the home page.
    void OpenAlbum() {
        Press(Qt::Key_Down);
        Press(Qt::Key_Down);
        Press(Qt::Key_Right);
        album = Press(Qt::Key_Right);
        Press(Qt::Key_Return);
        ASSERT_TRUE(IsAt("AlbumPage"));
    }

    StandIn::MediaServer server;
    std::string album;
};

TEST_F(Keys, WalkToAnItemAndBackToItsTile) {
    ASSERT_TRUE(Shows("Playlists"));
    Window().grabWindow();  // a new entry gets its place with a frame
    const std::string first = Where();
    EXPECT_EQ(Press(Qt::Key_Left), "Home");
    EXPECT_EQ(Press(Qt::Key_Down), "Playlists");
    TakePicture(Window(), "keys-menu");
    EXPECT_EQ(Press(Qt::Key_Right), first);
    EXPECT_EQ(Press(Qt::Key_Up), "Now playing");
    TakePicture(Window(), "keys-commands");
    EXPECT_EQ(Press(Qt::Key_Down), first);

    OpenAlbum();
    server.ClearLog();
    Press(Qt::Key_Escape);
    ASSERT_TRUE(IsAt("MainPage"));
    EXPECT_EQ(Where(), album);
    std::cout << "                " << Where() << std::endl;
    TakePicture(Window(), "keys-row");
    for (const HttpRequest& request : server.Log())
        EXPECT_TRUE(request.target.startsWith("/photo/")) << request.target.toStdString() << " was loaded already";
}

TEST_F(Keys, StopOnceAtEachRow) {
    const std::string first = Where();
    Press(Qt::Key_Right);
    EXPECT_EQ(Press(Qt::Key_Tab), "Eleven Lanterns");
    EXPECT_EQ(Press(Qt::Key_Tab), "Ines Varga");
    Press(Qt::Key_Backtab);
    Press(Qt::Key_Backtab);
    EXPECT_EQ(Press(Qt::Key_Left), first) << "each row remembers its tile";
}

TEST_F(Keys, AreNotNeededToCloseTheNarrowMenu) {
    Window().resize(420, 800);
    ASSERT_TRUE(Eventually([&] { return Window().contentItem()->width() == 420; }));
    const QPoint beside(350, int(Window().activeFocusItem()->mapToScene({0, 80}).y()));  // at a film beside the menu
    int time = 1'000'000;
    const auto clickBeside = [&] {
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
            qt_handleMouseEvent(&Window(), beside, Window().mapToGlobal(beside),
                                type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton, type,
                                {}, time);
        QCoreApplication::processEvents();
    };
    Click(*Find("Menu"));
    ASSERT_TRUE(Eventually([&] { return IsShown("Movies") && Find("Movies")->mapToScene({}).x() > 0; }));
    clickBeside();
    ASSERT_TRUE(Eventually([&] { return !IsShown("Movies"); })) << "it slides out";
    time += 350;
    clickBeside();
    QTest::qWait(50);  // no event shows that no page opens
    EXPECT_EQ(PageName(), "MainPage") << "the second click of a slow double click does not count";
    time += 1000;
    clickBeside();
    EXPECT_TRUE(Eventually([&] { return PageName() != "MainPage"; })) << "a later click counts";
}

TEST_F(Keys, FindTheNarrowMenuClosedAfterAnyChoice) {
    Window().resize(420, 800);
    ASSERT_TRUE(Eventually([&] { return Window().contentItem()->width() == 420; }));
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_F12}) {
        Click(*Find("Menu"));
        EXPECT_EQ(Press(Qt::Key_Down), "Home");
        Press(key);
        EXPECT_TRUE(Eventually([&] { return !IsShown("Movies"); })) << "the home page is open already";
        EXPECT_TRUE(IsAtTile());
    }
}

TEST_F(Keys, WalkThroughANarrowWindow) {
    Window().resize(420, 800);
    ASSERT_TRUE(Eventually([&] { return Window().contentItem()->width() == 420; }));
    const std::string first = Where();
    Click(*Find("Menu"));
    EXPECT_EQ(Press(Qt::Key_Down), "Home");
    EXPECT_TRUE(Eventually([&] { return Window().activeFocusItem()->mapToScene({}).x() > 0; })) << "it slides in";
    TakePicture(Window(), "keys-narrow-menu");
    EXPECT_EQ(Press(Qt::Key_Escape), first) << "the menu is closed";
    ASSERT_TRUE(Eventually([&] { return !IsShown("Movies"); })) << "it slides out";
    Click(*Find("Search"));
    ASSERT_EQ(Where(), "Search");
    Press(Qt::Key_Escape);
    EXPECT_TRUE(Eventually([&] { return !IsShown("Movies"); })) << "Escape in the search box also closes the menu";
    for (int row = 0; row < 6; ++row) Press(Qt::Key_Down);
    EXPECT_EQ(Where(), "Now playing");
    TakePicture(Window(), "keys-narrow-commands");
    Press(Qt::Key_Up);
    EXPECT_TRUE(IsAtTile());
}

TEST_F(Keys, ComeBackFromTheHeadingToWhatPeopleSee) {
    Window().resize(700, 480);
    const auto page = [&] {
        QQuickItem* item = Window().activeFocusItem();
        while (item && item->metaObject()->indexOfMethod("restoreFocus(QQuickItem*)") < 0) item = item->parentItem();
        return item;
    };
    for (const char* name : {"MainPage", "SectionPage"}) {
        if (PageName() != name) WindowTest::Press("Movies");
        ASSERT_TRUE(Eventually([&] { return IsAtTile() && page()->property("contentHeight").toInt() > 900; })) << name;
        QQuickItem& rows = *page();
        for (const double place : {0., 450.}) {
            Press(Qt::Key_Down);
            Press(Qt::Key_Down);
            Press(place > 0 ? Qt::Key_Home : Qt::Key_End);
            QMetaObject::invokeMethod(&rows, "jumpTo", Q_ARG(double, place));  // as the wheel does
            Window().grabWindow();
            Find("Now playing")->forceActiveFocus(Qt::MouseFocusReason);
            Press(Qt::Key_Down);
            EXPECT_TRUE(IsAtTile());
            QTest::qWait(300);  // a wrong position would come by an animation
            EXPECT_NEAR(rows.property("contentY").toDouble(), place, 200) << name;
        }
    }
}

TEST_F(Keys, LeadFromTheTabsToWhatPeopleSee) {
    Window().resize(700, 480);
    WindowTest::Press("Movies");
    ASSERT_TRUE(Shows("Discover"));
    for (const char* tab : {"Browse", "Discover"}) {
        WindowTest::Press(tab);
        QQuickItem* page = nullptr;
        ASSERT_TRUE(Eventually([&] {
            for (QQuickItem* item : FindItems<QQuickItem>(*Window().contentItem()))
                if (item->metaObject()->indexOfMethod("restoreFocus(QQuickItem*)") >= 0) page = item;
            return page && page->property("contentHeight").toInt() > 1200;
        }));
        QTest::qWait(500);  // no event shows that the tab has found its focus and place
        QMetaObject::invokeMethod(page, "jumpTo", Q_ARG(double, 600));  // as the wheel does
        Window().grabWindow();
        Press(Qt::Key_Down);
        EXPECT_TRUE(IsAtTile());
        QTest::qWait(300);  // a wrong position would come by an animation
        EXPECT_NEAR(page->property("contentY").toDouble(), 600, 200) << tab;
    }
}

TEST_F(Keys, LeadToARowWhoseTopIsHidden) {
    WindowTest::Press("Movies");
    ASSERT_TRUE(Shows("Browse"));
    WindowTest::Press("Browse");
    ASSERT_TRUE(Eventually([&] { return Press(Qt::Key_Down), IsAtTile(); }));
    const std::string first = Where();
    QQuickItem* grid = Window().activeFocusItem();
    while (grid->metaObject()->indexOfMethod("jumpTo(double)") < 0) grid = grid->parentItem();
    QMetaObject::invokeMethod(grid, "jumpTo", Q_ARG(double, 100));  // as the wheel does
    Find("Browse")->forceActiveFocus(Qt::TabFocusReason);
    EXPECT_EQ(Press(Qt::Key_Down), first);
    QTest::qWait(300);  // no event shows that the row has come into sight
    QMetaObject::invokeMethod(grid, "jumpTo", Q_ARG(double, 100));
    EXPECT_EQ(Press(Qt::Key_Up), "Browse");
}

TEST_F(Keys, StayOnTheTabThatTheyChose) {
    WindowTest::Press("Movies");
    ASSERT_TRUE(Shows("Discover"));
    ASSERT_TRUE(Eventually([&] { return IsAtTile(); }));
    EXPECT_EQ(Press(Qt::Key_Up), "Discover");
    for (const auto& [key, tab] : {std::pair(Qt::Key_Right, "Browse"), std::pair(Qt::Key_Left, "Discover")}) {
        Press(key);
        QTest::qWait(500);  // most often the content of the other tab is there by then
        EXPECT_EQ(Where(), tab);
        EXPECT_TRUE(Eventually([&] { return Press(Qt::Key_Down), IsAtTile(); }));
        EXPECT_EQ(Press(Qt::Key_Up), tab) << "the current tab";
    }
}

TEST_F(Keys, LeadToTheCommandsOfAnEmptyPage) {
    server.On("/hubs", HttpAnswer::Xml("<MediaContainer><Hub hubIdentifier='home.continue'/></MediaContainer>"));
    Press(Qt::Key_F5);
    ASSERT_TRUE(Shows("Nothing here yet"));
    Find("Home")->forceActiveFocus();
    EXPECT_EQ(Press(Qt::Key_Right), "Now playing");
    EXPECT_EQ(Press(Qt::Key_Down), "Now playing") << "the page has no other item";
}

TEST_F(Keys, AreNotLostWithTheMenu) {
    const std::string first = Where();
    const auto resize = [&](QSize size) {
        Window().resize(size);
        return Eventually([&] { return Window().contentItem()->size() == size; });
    };
    Press(Qt::Key_Left);
    const QSize wide = Window().size();
    ASSERT_TRUE(resize({420, 800}));
    EXPECT_TRUE(Eventually([&] { return Where() == first; })) << "the menu, which had the focus, is hidden";

    Click(*Find("Menu"));
    EXPECT_EQ(Press(Qt::Key_Down), "Home");
    ASSERT_TRUE(resize(wide));
    EXPECT_TRUE(Eventually([&] { return Where() == first; })) << "the menu is beside the page again";
    ASSERT_TRUE(resize({420, 800}));
    EXPECT_TRUE(Eventually([&] { return !IsShown("Movies"); })) << "the menu is closed now";

    Click(*Find("Search"));
    Type("lan");
    ASSERT_TRUE(resize(wide));
    Type("tern");
    EXPECT_EQ(Where(), "lantern") << "the user can go on typing";
}

TEST_F(Keys, LeaveTheMenuOpenThroughFullScreen) {
    const auto resize = [&](int width) {
        Window().resize(width, 800);
        return Eventually([&] { return Window().contentItem()->width() == width; });
    };
    ASSERT_TRUE(resize(1000));
    ASSERT_TRUE(Eventually([&] { return !IsShown("Libraries"); })) << "it is folded";
    Click(*Find("Menu"));
    ASSERT_TRUE(Shows("Libraries"));
    ASSERT_TRUE(resize(1920) && resize(1000));
    EXPECT_TRUE(Shows("Libraries"));
}

/// The page may have been opened from elsewhere than the menu.
TEST_F(Keys, FindTheChosenSectionInALowMenu) {
    Window().resize(1100, 380);
    ASSERT_TRUE(Eventually([&] { return Window().contentItem()->height() < 400; }));
    QQuickItem* entry = Find("Photos");
    ASSERT_TRUE(entry);
    const QQuickItem* menu = entry;
    while (!menu->inherits("QQuickFlickable")) menu = menu->parentItem();
    const auto isInSight = [&] {
        const double top = menu->mapFromItem(entry, {}).y();
        return top >= 0 && top + entry->height() <= menu->height();
    };
    ASSERT_FALSE(isInSight());
    QMetaObject::invokeMethod(entry, "clicked");
    EXPECT_TRUE(Eventually(isInSight));
    Window().resize(1100, 900);
    ASSERT_TRUE(Eventually([&] { return Window().contentItem()->height() > 800; }));
    Window().resize(1100, 380);
    EXPECT_TRUE(Eventually([&] { return Window().contentItem()->height() < 400 && isInSight(); }));
    TakePicture(Window(), "keys-low-menu");
}

TEST_F(Keys, UnfoldTheMenuOnlyForASearch) {
    Window().resize(1000, 800);
    ASSERT_TRUE(Eventually([&] { return !IsShown("Libraries"); }));
    Press(Qt::Key_F3);
    ASSERT_TRUE(Shows("Libraries"));
    Press(Qt::Key_Escape);
    EXPECT_TRUE(!IsShown("Libraries") && IsAtTile());

    Press(Qt::Key_F3);
    Type("lantern");
    ASSERT_TRUE(Shows("MOVIES"));
    QTest::mouseClick(&Window(), Qt::LeftButton, {}, {400, 400});  // beside the results
    EXPECT_TRUE(Eventually([&] { return !IsShown("MOVIES") && !IsShown("Libraries") && IsAtTile(); }));

    Press(Qt::Key_F3);
    Type("lantern");
    ASSERT_TRUE(Shows("MOVIES"));
    Press(Qt::Key_Down);
    EXPECT_TRUE(IsShown("Libraries")) << "the user may come back to the search box";
    Press(Qt::Key_Return);
    ASSERT_TRUE(Eventually([&] { return Where() == "Play"; }));
    Press(Qt::Key_F12);
    ASSERT_TRUE(IsAt("MainPage"));
    EXPECT_FALSE(IsShown("Libraries"));

    Press(Qt::Key_F3);
    WindowTest::Press("Eleven Lanterns");
    EXPECT_TRUE(Eventually([&] { return PageName() == "MoviePage"; })) << "the press reaches the page, too";
}

/// In full screen, the window shows no button to leave it.
TEST_F(Keys, LeaveFullScreenWhereNothingElseIsLeft) {
    const auto isFull = [&](bool isFull) {
        return Eventually([&] { return (Window().visibility() == QWindow::FullScreen) == isFull; });
    };
    OpenAlbum();
    Press(Qt::Key_F11);
    EXPECT_TRUE(isFull(true));
    emit dynamic_cast<PageBase&>(*PageNavigation::Current()).Chrome().searchBoxRequested();
    Press(Qt::Key_Escape);
    EXPECT_TRUE(isFull(true)) << "there is a way back from the page";
    Find("Play")->forceActiveFocus();
    Press(Qt::Key_Escape);
    ASSERT_TRUE(IsAt("MainPage"));
    EXPECT_TRUE(isFull(true)) << "the key has led back";
    program->process.preferences->RemoteControlFriendlyInterface.Set(true);
    Press(Qt::Key_Escape);
    EXPECT_TRUE(isFull(true)) << "a television";
    program->process.preferences->RemoteControlFriendlyInterface.Set(false);
    Press(Qt::Key_Backspace);
    EXPECT_TRUE(isFull(true));
    Press(Qt::Key_Escape);
    EXPECT_TRUE(isFull(false));
    EXPECT_TRUE(Eventually([&] { return !program->process.preferences->StartInFullScreen(); }));

    Press(Qt::Key_F11);
    EXPECT_TRUE(isFull(true));
    Press(Qt::Key_F3);
    Press(Qt::Key_Escape);
    EXPECT_TRUE(isFull(false)) << "the search box keeps the key from the page";
}

TEST_F(Keys, LeadBackAndForward) {
    using Modifiers = Qt::KeyboardModifiers;
    const std::pair<Qt::Key, Modifiers> ways[] = {{Qt::Key_Escape, {}}, {Qt::Key_Backspace, {}},
                                                  {Qt::Key_Back, {}},   {Qt::Key_Left, Qt::AltModifier},
                                                  {Qt::Key_F12, {}},    {Qt::Key_HomePage, {}}};
    OpenAlbum();
    for (const auto& [key, modifiers] : ways) {
        Press(key, modifiers);
        EXPECT_TRUE(IsAt("MainPage")) << key;
        if (key == Qt::Key_F12) break;  // going home removes the album from the history
        Press(Qt::Key_Right, Qt::AltModifier);
        EXPECT_TRUE(IsAt("AlbumPage")) << key;
    }
    Press(Qt::Key_Escape);
    EXPECT_EQ(PageName(), "MainPage");
}

TEST_F(Keys, OpenAMenuAndLeadHomeFromIt) {
    for (const auto& [key, modifiers] : {std::pair(Qt::Key_Menu, Qt::NoModifier), {Qt::Key_F10, Qt::ShiftModifier}}) {
        WindowTest::Press("Movies");
        ASSERT_TRUE(Eventually([&] { return PageName() == "SectionPage" && IsAtTile(); }));
        Press(key, modifiers);
        ASSERT_TRUE(Shows("Add to Playlist"));
        Press(Qt::Key_F12);
        EXPECT_TRUE(IsAt("MainPage"));
        EXPECT_FALSE(IsShown("Add to Playlist"));
    }
    WindowTest::Press("Movies");
    ASSERT_TRUE(Eventually([&] { return PageName() == "SectionPage" && IsAtTile(); }));
    WindowTest::Press("More");
    ASSERT_TRUE(Shows("Status"));
    Press(Qt::Key_HomePage);
    EXPECT_TRUE(IsAt("MainPage"));
    EXPECT_FALSE(IsShown("Status"));
}

TEST_F(Keys, AreWhereTheyWereOnEveryPage) {
    OpenAlbum();
    ASSERT_EQ(Press(Qt::Key_Down), "Title");
    QTest::mouseClick(&Window(), Qt::BackButton, {}, {900, 700});
    ASSERT_TRUE(IsAt("MainPage"));
    QTest::mouseClick(&Window(), Qt::ForwardButton, {}, {900, 700});
    EXPECT_TRUE(Eventually([&] { return Where() == "Title"; }));
}

TEST_F(Keys, AreWhereTheyWereAfterAClickInTheMenu) {
    const std::string tile = Press(Qt::Key_Right);
    for (const char* button : {"Settings", "Attic"}) {
        Click(*Find(button));
        ASSERT_TRUE(Eventually([&] { return FlyoutContainer::Shown() && Where() != tile; })) << button;
        FlyoutContainer::CloseFlyouts();
        EXPECT_TRUE(Eventually([&] { return !FlyoutContainer::Shown() && Where() == tile; })) << button;
    }
}

TEST_F(Keys, AreLeftToTextAndPasswords) {
    OpenAlbum();
    server.ClearLog();
    for (const char* box : {"Title", "PIN"}) {
        ASSERT_EQ(Press(Qt::Key_Down), box);
        for (const Qt::Key key : {Qt::Key_A, Qt::Key_Backspace, Qt::Key_Backspace, Qt::Key_F5, Qt::Key_F12}) Press(key);
        EXPECT_EQ(PageName(), "AlbumPage");
        EXPECT_EQ(Where(), box);
    }
}

TEST_F(Keys, ChooseAnAnswer) {
    const std::string first = Where();
    enum class Answer { Yes, No };
    const auto answer = Dialogs::AskAsync(Question<Answer>{.name = "TestDialog",
                                                           .title = "Delete?",
                                                           .commands = {{"Yes", Answer::Yes}, {"No", Answer::No}},
                                                           .defaultOutcome = Answer::No});
    ASSERT_TRUE(Eventually([&] { return Where() == "No"; }));
    Press(Qt::Key_F12);
    EXPECT_EQ(Press(Qt::Key_Left), "Yes");
    Press(Qt::Key_Return);
    EXPECT_EQ(Await(answer), Answer::Yes);
    EXPECT_TRUE(Eventually([&] { return Where() == first; }));
}

TEST_F(Keys, CloseWhatLiesOverThePageFirst) {
    OpenAlbum();
    auto* shell = dynamic_cast<TavuShell*>(Interface().RootFrame().CurrentPage());
    shell->ShowPrimaryServerList();
    ASSERT_TRUE(Eventually([&] { return Where() == "Attic"; }));
    Press(Qt::Key_Escape);
    EXPECT_EQ(FlyoutContainer::Shown(), nullptr);
    EXPECT_EQ(PageName(), "AlbumPage");
    EXPECT_TRUE(Eventually([&] { return Where() == "Play"; })) << "the button has the focus again";

    QTest::mouseClick(&Window(), Qt::RightButton, {}, Find("Title")->mapToScene({20, 20}).toPoint());
    ASSERT_TRUE(Shows("Paste"));
    QTest::mouseClick(&Window(), Qt::BackButton, {}, {900, 700});
    EXPECT_TRUE(Eventually([&] { return !IsShown("Paste"); }));
    EXPECT_EQ(PageName(), "AlbumPage");

    QTest::mouseClick(&Window(), Qt::BackButton, {}, {900, 700});
    EXPECT_TRUE(IsAt("MainPage"));
    QTest::mouseClick(&Window(), Qt::ForwardButton, {}, {900, 700});
    EXPECT_TRUE(IsAt("AlbumPage"));

    shell->ShowPrimaryServerList();
    ASSERT_TRUE(Eventually([&] { return Where() == "Attic"; }));
    shell->InnerFrame()->GoBack();
    EXPECT_TRUE(IsAt("MainPage")) << "the panel closes with its page";
    EXPECT_EQ(FlyoutContainer::Shown(), nullptr);
}
