#include <App/Controls/Tiles/TileView.h>
#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Pictures/PictureTest.h>
#include <Support/Containers.h>

#include <QGuiApplication>
#include <QScopeGuard>
#include <QStyleHints>

using Tavu::DetailedItemDataSourceBase;

/// A grid of a hundred watched films. `told` lists the signals that it emits.
class MediaTileTest : public testing::Test {
protected:
    void SetUp() override {
        while (films->Count() < 100) films->Append(Make(seen));
        grid->setProperty("model", QVariant::fromValue(films.get()));
        ASSERT_TRUE(Eventually([&] { return view->TileAt(1); }));
    }

    static std::shared_ptr<DetailedItemDataSourceBase> Make(const QByteArray& element) {
        return Async::Make<DetailedItemDataSourceBase>(ReadItem(element));
    }
    /// Gives the second tile another item.
    QImage Show(const QByteArray& element) {
        films->Replace(1, Make(element));
        return grid.window.grabWindow();
    }
    QPoint At(qreal x, qreal y) const { return view->TileAt(1)->mapToScene({x, y}).toPoint(); }
    QString Told() const { return grid->property("told").toString(); }

    static constexpr auto seen = "<Video type='movie' title='Night Train' year='2015' viewCount='1'/>";
    static constexpr auto begun = "<Video type='movie' duration='100000' viewOffset='40000'/>";

    const std::shared_ptr<Tavu::ObservableCollection<DetailedItemDataSourceBase>> films =
        Async::Make<Tavu::ObservableCollection<DetailedItemDataSourceBase>>();
    PictureWindow grid{R"(TileGrid {
        property string told
        property bool isRightToLeft
        width: 600; height: 600; columns: 4
        LayoutMirroring.enabled: isRightToLeft
        LayoutMirroring.childrenInherit: true
        delegate: ItemTile {}
        onItemClicked: told += "open "
        onPlayRequested: told += "play "
        onMenuRequested: told += "menu "
    })"};
    Tavu::TileView* const view = grid->findChild<Tavu::TileView*>();
};

TEST_F(MediaTileTest, KeepsNothingOfTheItemThatItShowedBefore) {
    const QQuickItem* tile = view->TileAt(1);
    const QImage plain = Show(seen);
    for (const auto* other : {begun, "<Video type='movie' title='Night Train' year='2015'/>",
                              "<Directory type='show' title='Varne' leafCount='12'/>"}) {
        EXPECT_NE(Show(other), plain) << other;
        EXPECT_EQ(Show(seen), plain) << other;
    }
    EXPECT_EQ(view->TileAt(1), tile);
}

TEST_F(MediaTileTest, IsAsTallInEveryScript) {
    const qreal height = view->TileAt(1)->implicitHeight();
    for (const auto* title : {"映画", "ภาพยนตร์", "فيلم", "🎬"}) {
        Show(QByteArray("<Video type='movie' viewCount='1' title='") + title + "'/>");
        EXPECT_EQ(view->TileAt(1)->implicitHeight(), height) << title;
    }
}

TEST_F(MediaTileTest, CountsEpisodesOnAShow) {
    Show("<Directory type='show' title='Varne' leafCount='12' viewedLeafCount='5'/>");
    EXPECT_TRUE(FindByText(view->TileAt(1), "7"));
}

TEST_F(MediaTileTest, TellsWhatThePointerMeant) {
    Show(begun);
    auto* window = &grid.window;
    const QPoint picture = At(70, 60);
    const QPoint button = At(26, 180);
    QTest::mouseClick(window, Qt::LeftButton, {}, picture);
    QTest::mouseClick(window, Qt::LeftButton, {}, button);
    QTest::mouseClick(window, Qt::RightButton, {}, picture);
    EXPECT_EQ(Told(), "open play menu ");

    QTest::mousePress(window, Qt::LeftButton, {}, picture);
    QTest::mouseRelease(window, Qt::LeftButton, {}, picture + QPoint(150, 0));
    EXPECT_EQ(Told(), "open play menu ") << "released outside the tile";

    const auto isHovered = [&] { return view->TileAt(1)->property("hovered").toBool(); };
    QTest::mousePress(window, Qt::LeftButton, {}, At(1, 60));
    QTest::mouseMove(window, At(-2, 60));
    EXPECT_FALSE(isHovered());
    QTest::mouseMove(window, At(1, 60));
    EXPECT_TRUE(isHovered());
    QTest::mouseRelease(window, Qt::LeftButton, {}, At(1, 60));
    EXPECT_EQ(Told(), "open play menu open ") << "the pointer left the tile and came back before the release";

    Show(seen);
    QTest::mouseClick(window, Qt::LeftButton, {}, button);
    EXPECT_EQ(Told(), "open play menu open open ") << "a watched film has no play button";
}

TEST_F(MediaTileTest, TellsWhatTheFingerMeant) {
    auto* window = &grid.window;
    const std::unique_ptr<QPointingDevice> screen(QTest::createTouchDevice());
    const auto touch = [&] { return QTest::touchEvent(window, screen.get()); };
    auto* hints = QGuiApplication::styleHints();
    const auto end =
        qScopeGuard([=, usual = hints->mousePressAndHoldInterval()] { hints->setMousePressAndHoldInterval(usual); });
    constexpr int never = 1'000'000;
    hints->setMousePressAndHoldInterval(never);
    const QPoint picture = At(70, 150);
    touch().press(0, picture);
    touch().release(0, picture);
    EXPECT_EQ(Told(), "open ");

    hints->setMousePressAndHoldInterval(1);
    touch().press(0, picture);
    EXPECT_TRUE(Eventually([&] { return Told() == "open menu "; }));
    touch().release(0, picture);
    EXPECT_EQ(Told(), "open menu ") << "a long press is no click";
    hints->setMousePressAndHoldInterval(never);

    touch().press(0, picture);
    QPoint finger = picture;
    EXPECT_TRUE(Eventually([&] {
        touch().move(0, finger -= QPoint(0, 5));  // arrives with the next frame
        return grid->property("contentY").toReal() > 0 && !view->TileAt(1)->property("pressed").toBool();
    })) << grid->property("contentY").toReal();
    touch().release(0, finger);
    EXPECT_EQ(Told(), "open menu ") << "nor is scrolling";

    touch().press(0, picture);
    touch().move(0, picture - QPoint(0, 100));
    touch().release(0, picture - QPoint(0, 100));
    EXPECT_EQ(Told(), "open menu ") << "nor is a swipe that came between two frames";
}

TEST_F(MediaTileTest, HasItsDotWhereReadingBegins) {
    const auto isDotAt = [&](qreal x) {
        const QImage picture = grid.window.grabWindow();
        return picture.pixelColor(At(x, FindByText(view->TileAt(1), "Ebb")->y() + 10)) == QColor(0xC8EE6E);
    };
    Show("<Video type='movie' title='Ebb'/>");
    const qreal right = view->TileAt(1)->width() - 3;
    EXPECT_TRUE(isDotAt(3));
    grid->setProperty("isRightToLeft", true);
    EXPECT_TRUE(isDotAt(right));
    EXPECT_FALSE(isDotAt(3));
}
