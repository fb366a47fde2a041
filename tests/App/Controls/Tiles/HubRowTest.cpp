#include <App/Controls/Tiles/TileView.h>
#include <App/Model/Hubs/TavuHubDataSource.h>
#include <App/Pictures/BetterImage.h>
#include <App/Pictures/PictureTest.h>
#include <Support/Containers.h>

using namespace Tavu;

TEST(HubItems, TheNextEpisodeOfAShowTakesTheTileOfTheOneBefore) {
    const auto hub = [](const QByteArray& identifier, const QByteArray& episode) {
        return ReadItem(
            "<Hub hubIdentifier='" + identifier + "'><Video type='episode' key='/library/metadata/" + episode +
            "' grandparentKey='/library/metadata/1'/>"
            "<Video type='episode' key='/library/metadata/20' grandparentKey='/library/metadata/2'/></Hub>");
    };
    for (const bool isNext : {true, false}) {
        const QByteArray identifier = isNext ? "home.continue" : "home.television.recent";
        const auto row = Async::Make<TavuHubDataSource>(hub(identifier, "11"));
        const auto tile = row->Tiles()[0];
        row->SetParent(hub(identifier, "12"));
        EXPECT_EQ(row->Tiles()[0] == tile, isNext) << "so the focus stays with the show";
        EXPECT_EQ(row->Tiles()[0]->Item()->Get("key"), "/library/metadata/12");
    }
}

/// A page of thirty rows with twenty films each, in a window that has room for four tiles of two rows.
class HubRowTest : public PictureTest {
protected:
    using Hubs = ObservableCollection<TavuHubDataSource>;

    void SetUp() override {
        for (int row = 0; row < 30; ++row) {
            QByteArray films;
            for (int film = 0; film < 20; ++film)
                films += "<Video type='movie' title='Ebb' ratingKey='" + QByteArray::number(100 * row + film) +
                         "' thumb='/library/pictures/posters/amber.jpg?" + QByteArray::number(100 * row + film) + "'/>";
            hubs->Append(Async::Make<TavuHubDataSource>(
                ReadItem("<Hub type='movie' title='Row " + QByteArray::number(row) + "'>" + films + "</Hub>", {},
                         TavuNet::TavuClient::FromPrimaryServer())));
        }
        page->setProperty("hubs", QVariant::fromValue(hubs.get()));
        views = FindItems<TileView>(*page);
        ASSERT_EQ(views.size(), 30u);
    }

    /// Expects that the next frame has all tiles for which there is room.
    void ExpectWholeRows(const char* when) {
        page.window.grabWindow();
        const QRectF window({}, page.window.size());
        int rows = 0;
        for (const TileView* view : views) {
            if (!view->mapRectToScene(view->boundingRect()).intersects(window)) continue;
            ++rows;
            for (int tile = 0; tile < 4; ++tile) {
                const QQuickItem* item = view->TileAt(tile);
                EXPECT_TRUE(item && item->property("isReady").toBool()) << when;
            }
        }
        EXPECT_GE(rows, 1) << when;
    }
    bool IsEveryPictureThere() {
        return std::ranges::all_of(FindItems<BetterImage>(*page), [](const BetterImage* image) {
            return image->Source().isEmpty() || image->IsOpened();
        });
    }

    const std::shared_ptr<PictureStore> store = MakeStore();
    const std::shared_ptr<Hubs> hubs = Async::Make<Hubs>();
    PictureWindow page{R"(RowsView {
        id: page
        property ListModel hubs
        focus: true
        width: 600; height: 600; spacing: 32
        Repeater {
            model: page.hubs
            HubRow {
                required property TavuHubDataSource item
                width: page.width; heading: item.title; model: item.items; delegate: ItemTile {}
            }
        }
    })"};
    std::vector<TileView*> views;
};

TEST_F(HubRowTest, AsksForNoMorePicturesThanCanBeSeen) {
    ASSERT_TRUE(Eventually([&] { return Asked().size() >= 8 && IsEveryPictureThere(); }));
    EXPECT_EQ(Asked().size(), 8);

    page->setProperty("contentY", 1);
    ASSERT_TRUE(Eventually([&] { return Asked().size() >= 12 && IsEveryPictureThere(); }))
        << "the row below comes into view soon";
    EXPECT_EQ(Asked().size(), 12);
}

TEST_F(HubRowTest, ShowsWholeRowsHoweverPeopleScroll) {
    ExpectWholeRows("at first");
    for (int y : {3000, 0, 5000}) {
        page->setProperty("contentY", y);
        ExpectWholeRows("jumped");
    }
    QWheelEvent wheel({300, 300}, {300, 300}, {}, {0, -240}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(&page.window, &wheel);
    for (int frame = 0; frame < 20; ++frame) {
        QTest::qWait(10);
        ExpectWholeRows("turned the wheel");
    }
    EXPECT_GT(page->property("contentY").toReal(), 5000);
}

TEST_F(HubRowTest, TakesTheKeyboardBelowTheWindow) {
    page.window.requestActivate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page.window));
    views[0]->Enter(400, false);
    for (int row = 1; row < 10; ++row) {
        QTest::keyClick(&page.window, Qt::Key_Down);  // faster than frames are drawn
        EXPECT_EQ(page.window.activeFocusItem(), views[row]->TileAt(2)) << "the nearest tile below";
    }
    const auto isInSight = [&](const QQuickItem& item) {
        return QRectF({}, page.window.size()).contains(item.mapRectToScene(item.boundingRect()));
    };
    EXPECT_TRUE(Eventually([&] { return isInSight(*page.window.activeFocusItem()); }));
    ExpectWholeRows("went there");
}

TEST_F(HubRowTest, GoesOnFromTheRowsThatPeopleSee) {
    page.window.requestActivate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page.window));
    const auto keyboard = [&] { return page.window.activeFocusItem(); };
    const auto scrollTo = [&](const TileView& view) {  // as the wheel does
        const double place = view.mapToItem(views[0], {}).y();
        QMetaObject::invokeMethod(&*page, "jumpTo", Q_ARG(double, place));
        page.window.grabWindow();
    };
    for (const auto key : {Qt::Key_Down, Qt::Key_Up, Qt::Key_Right, Qt::Key_Left, Qt::Key_PageDown}) {
        scrollTo(*views[0]);
        views[0]->Enter(400, false);
        scrollTo(*views[10]);
        QTest::keyClick(&page.window, key);
        EXPECT_EQ(keyboard(), views[10]->TileAt(2)) << key << ": the nearest visible tile";
        QTest::keyClick(&page.window, Qt::Key_Down);
        EXPECT_EQ(keyboard(), views[11]->TileAt(2)) << key;
    }
    for (const auto& [key, end] : {std::pair(Qt::Key_End, views[29]), std::pair(Qt::Key_Home, views[0])}) {
        scrollTo(*views[15]);
        QTest::keyClick(&page.window, key);
        EXPECT_EQ(keyboard()->parentItem(), end) << key << ": the end of the page, not of its visible part";
        scrollTo(*views[15]);
        QTest::keyClick(&page.window, key);
        EXPECT_TRUE(Eventually([&] {
            return page->property(key == Qt::Key_Home ? "atYBeginning" : "atYEnd").toBool();
        })) << key
            << ": also when the keyboard is there already";
    }
}

TEST_F(HubRowTest, ScrollsByNotchesAndPixels) {
    const auto turn = [&](QPoint pixels, QPoint angle) {
        QWheelEvent wheel({300, 300}, {300, 300}, pixels, angle, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&page.window, &wheel);
    };
    const auto position = [&] { return page->property("contentY").toReal(); };
    page.window.grabWindow();
    for (int notch = 0; notch < 5; ++notch) turn({}, {0, -120});
    EXPECT_TRUE(Eventually([&] { return position() == 600; })) << "all notches count, however fast they come";
    turn({-2, -7}, {-16, -56});
    EXPECT_EQ(position(), 607) << "a finger on a touchpad";
    turn({}, {0, 12000});
    EXPECT_TRUE(Eventually([&] { return position() == 0; })) << "it stops at the top";
}

TEST_F(HubRowTest, PressesNothingThatNobodySees) {
    page.window.requestActivate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page.window));
    int clicks = 0;
    QObject::connect(views[0], &TileView::itemClicked, [&] { ++clicks; });
    views[0]->Enter(0, false);
    page.window.grabWindow();
    page->setProperty("contentY", 3000);
    QTest::keyClick(&page.window, Qt::Key_Return);
    EXPECT_EQ(clicks, 0);
    EXPECT_TRUE(Eventually([&] { return page->property("contentY") == 0; }))
        << "the first press scrolls the focused tile into view";
    QTest::keyClick(&page.window, Qt::Key_Return);
    EXPECT_EQ(clicks, 1);
    QKeyEvent repetition(QEvent::KeyPress, Qt::Key_Return, {}, "\r", true);
    QCoreApplication::sendEvent(&page.window, &repetition);
    EXPECT_EQ(clicks, 1) << "the key is held down, maybe since before this page was opened";
}

TEST_F(HubRowTest, FollowsTheFocusedTileWhenItMovesToTheFront) {
    page.window.requestActivate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page.window));
    TavuHubDataSource& hub = *(*hubs)[0];
    const auto show = [&](std::vector<int> films) {
        QByteArray items;
        for (const int film : films) items += "<Video type='movie' key='/" + QByteArray::number(film) + "'/>";
        hub.SetParent(ReadItem("<Hub type='movie'>" + items + "</Hub>"));
    };
    QQuickItem* row = views[0]->parentItem()->parentItem();
    const auto begin = row->property("first").toReal();
    const auto leave = [&](int film) {  // the page keys of the row do not move the focus
        views[0]->SetCurrentIndex(film);
        views[0]->CurrentTile()->forceActiveFocus();
        QMetaObject::invokeMethod(row, "jumpTo", Q_ARG(double, begin + 700));
        page.window.grabWindow();
    };
    show({0, 1, 2, 3, 4, 5, 6, 7, 8, 9});
    leave(5);
    const auto* watched = hub.Tiles()[5].get();
    show({5, 0, 1, 2, 3, 4, 6, 7, 8, 9});
    EXPECT_TRUE(Eventually([&] { return row->property("contentX") == begin; }));
    EXPECT_EQ(page.window.activeFocusItem()->property("item").value<QObject*>(), watched);

    show({0, 1, 2, 3, 4, 6, 7, 8, 5, 9});
    page.window.grabWindow();
    double goal = 0;  // where an animation leads to
    QMetaObject::invokeMethod(row, "goal", Q_RETURN_ARG(double, goal));
    EXPECT_EQ(goal, begin) << "the user sees what was watched since";

    leave(0);
    show({0, 5, 1, 2, 3, 4, 6, 7, 8, 9});
    page.window.grabWindow();
    QTest::qWait(300);  // a wrong position would come by an animation
    EXPECT_EQ(row->property("contentX"), begin + 700) << "the user had scrolled away from it before";
}

TEST_F(HubRowTest, TurnsPages) {
    page.window.requestActivate();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page.window));
    views[0]->Enter(0, false);
    page.window.grabWindow();
    const auto rowAfter = [&](Qt::Key key) {
        QTest::keyClick(&page.window, key);
        return std::ranges::find(views, page.window.activeFocusItem()->parentItem()) - views.begin();
    };
    EXPECT_EQ(rowAfter(Qt::Key_PageDown), 1) << "there is room for no more";
    EXPECT_EQ(rowAfter(Qt::Key_End), 1) << "the last film of the row";
    EXPECT_EQ(rowAfter(Qt::Key_End), 29);
    EXPECT_EQ(rowAfter(Qt::Key_PageUp), 28);
    EXPECT_EQ(rowAfter(Qt::Key_Home), 28);
    EXPECT_EQ(rowAfter(Qt::Key_Home), 0);
}
