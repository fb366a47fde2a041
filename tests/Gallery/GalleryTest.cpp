#include "GalleryWindow.h"

#include <App/Controls/Tiles/TileView.h>
#include <App/Pictures/BetterImage.h>
#include <Net/Http/TavuClient.h>
#include <Support/Await.h>
#include <Support/Pictures.h>

using Tavu::DetailedItemDataSourceBase;

/// These tests use the keyboard, except those about the pointer.
class Gallery : public testing::Test, protected GalleryWindow {
protected:
    void SetUp() override {
        window.setProperty("isStill", true);
        Await(opening);
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
        window.requestActivate();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    }

    void Open(const QString& page) { window.setProperty("page", page); }
    void Press(Qt::Key key, int times = 1) {
        for (; times > 0; --times) QTest::keyClick(&window, key);
    }
    /// The title of the tile with the keyboard focus.
    QString FocusedTitle() const {
        const auto* item = qvariant_cast<DetailedItemDataSourceBase*>(window.activeFocusItem()->property("item"));
        return item ? item->Title() : QString();
    }
    /// A screenshot as soon as all pictures and symbols are loaded.
    QImage TakeWholePicture(const QString& name) {
        window.grabWindow();  // the first frame of a page makes its tiles
        EXPECT_TRUE(Eventually([&] { return IsWhole(*window.contentItem()); }));
        return TakePicture(window, name);
    }

private:
    static bool IsWhole(const QQuickItem& item) {
        const bool isInSight = item.mapRectToScene(item.boundingRect()).intersects({{}, item.window()->size()});
        if (!isInSight && !item.size().isEmpty()) return true;
        const auto* image = qobject_cast<const Tavu::BetterImage*>(&item);
        if (image && !image->Source().isEmpty() && !image->IsOpened()) return false;
        const QVariant isReady = item.property("isReady");
        const auto isDone = [](const QQuickItem* child) {
            return child->isVisible() ? IsWhole(*child) : !child->property("isLoading").toBool();
        };
        return (!isReady.isValid() || isReady.toBool()) && std::ranges::all_of(item.childItems(), isDone);
    }
};

TEST_F(Gallery, ShowsEveryFamilyOfControls) {
    for (const QString& page : window.property("pages").toStringList()) {
        Open(page);
        TakeWholePicture("gallery-" + page.toLower());
    }
}

TEST_F(Gallery, IsWalkedThroughByArrows) {
    Press(Qt::Key_Down);
    EXPECT_EQ(FocusedTitle(), "The Varne Inquiry");
    Press(Qt::Key_Down);
    EXPECT_EQ(FocusedTitle(), "Eleven Lanterns");
    Press(Qt::Key_Right, 8);
    TakeWholePicture("gallery-home-keys");
    EXPECT_EQ(FocusedTitle(), "Neon Harvest");
    Press(Qt::Key_Up);
    EXPECT_EQ(FocusedTitle(), "Deep Water Mail") << "the nearest above";
    Press(Qt::Key_Up);
    EXPECT_EQ(FocusedTitle(), "Deep Water Mail") << "there is nothing above";
    Press(Qt::Key_Down, 9);
    TakeWholePicture("gallery-home-end");
}

/// All pixels that differ.
QRegion Difference(const QImage& before, const QImage& after) {
    QRegion difference;
    for (int y = 0; y < before.height(); ++y)
        for (int x = 0; x < before.width(); ++x)
            if (before.pixel(x, y) != after.pixel(x, y)) difference += QRect(x, y, 1, 1);
    return difference;
}

TEST_F(Gallery, KeepsItsPlaceWhenSomethingWasWatchedElsewhere) {
    Press(Qt::Key_Down, 6);
    Press(Qt::Key_Right);
    const QQuickItem* tile = window.activeFocusItem();
    const auto isAtRest = [&] {
        const auto items = FindItems<QQuickItem>(*window.contentItem());
        return std::ranges::none_of(items, [](const auto* item) { return item->property("isSeen").toBool(); });
    };
    ASSERT_TRUE(Eventually(isAtRest)) << "the scroll bar has gone";
    const QImage before = TakeWholePicture("gallery-home-unwatched");

    const auto* item = qvariant_cast<DetailedItemDataSourceBase*>(tile->property("item"));
    const QString watched = "/:/scrobble?identifier=com.tavuapp.plugins.library&key=" + item->Item()->Get("ratingKey");
    Await(TavuNet::TavuClient::FromPrimaryServer()->GetAsync(watched));
    Await(sample->RefreshStateAsync({}));

    const QImage after = TakeWholePicture("gallery-home-watched");
    EXPECT_EQ(window.activeFocusItem(), tile);
    const QRectF title = tile->mapRectToScene({0, tile->height() - 44, tile->width(), 22});
    const QQuickItem* left = FindByText(window.contentItem(), "3");
    ASSERT_TRUE(left) << "its show has one episode less to go";
    const QRegion marks = QRegion(title.toRect()) + left->mapRectToScene(left->boundingRect()).toRect();
    const QRegion change = Difference(before, after);
    EXPECT_TRUE(change.intersects(title.toRect())) << "the dot has gone";
    EXPECT_TRUE((change - marks).isEmpty()) << "and nothing else changed";
}

TEST_F(Gallery, TurnsTheTilesOfARowByPages) {
    auto* tiles =
        qobject_cast<Tavu::TileView*>(FindByText(window.contentItem(), "Eleven Lanterns")->parentItem()->parentItem());
    const auto firstTile = [&] { return (tiles->VisibleArea().x() + 40) / 172; };
    const auto turn = [&](const QString& button) {
        QQuickItem* row = tiles;
        while (!FindByText(row, button)) row = row->parentItem();
        Click(*FindByText(row, button));
    };
    turn("Next page");
    EXPECT_TRUE(Eventually([&] { return firstTile() == 6; })) << "the one that stood there in part";
    turn("Previous page");
    EXPECT_TRUE(Eventually([&] { return firstTile() == 0; }));
    for (int i = 0; i < 10; ++i) turn("Next page");
    TakeWholePicture("gallery-home-paged");
    EXPECT_TRUE(tiles->TileAt(tiles->Model()->Count() - 1)) << "the last one is there to its end";
}

TEST_F(Gallery, ScrollsThePageWithTheWheelOverARow) {
    const auto* title = FindByText(window.contentItem(), "Eleven Lanterns");
    const QPointF place = title->mapToScene({20, -100});
    QWheelEvent wheel(place, window.mapToGlobal(place), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(&window, &wheel);
    EXPECT_TRUE(Eventually([&] { return title->mapToScene({20, -100}).y() < place.y() - 20; }));
    EXPECT_EQ(title->mapToScene({20, -100}).x(), place.x());
}

TEST_F(Gallery, OpensAMenuWhereTheTileIs) {
    auto* title = FindByText(window.contentItem(), "Eleven Lanterns");
    const QPoint poster = title->mapToScene({20, -100}).toPoint();
    QTest::mouseClick(&window, Qt::RightButton, {}, poster);
    EXPECT_TRUE(Eventually([&] { return FindByText(window.contentItem(), "Mark as seen"); }));
    EXPECT_EQ(FocusedTitle(), "");
    TakeWholePicture("gallery-menu");
    Press(Qt::Key_Escape);
    EXPECT_EQ(FocusedTitle(), "Eleven Lanterns") << "the keyboard is back at the tile";
    Press(Qt::Key_Menu);
    EXPECT_TRUE(Eventually([&] { return FindByText(window.contentItem(), "Mark as seen"); }));
}

TEST_F(Gallery, ChoosesSeveral) {
    Open("Wall");
    Press(Qt::Key_Down);
    const auto& chosen = *sample->Selection();
    Press(Qt::Key_Return);
    EXPECT_TRUE(chosen.IsEmpty()) << "a click opens";

    Press(Qt::Key_Menu);
    EXPECT_TRUE(Eventually([&] { return FindByText(window.contentItem(), "Select"); }));
    Press(Qt::Key_Down);
    Press(Qt::Key_Return);
    EXPECT_TRUE(Eventually([&] { return chosen.Count() == 1; }));
    Press(Qt::Key_Right);
    Press(Qt::Key_Return);
    Press(Qt::Key_Down);
    Press(Qt::Key_Return);
    EXPECT_EQ(chosen.Count(), 3) << "from now on a click chooses";
    TakeWholePicture("gallery-grid-select");
    Press(Qt::Key_Return);
    EXPECT_EQ(chosen.Count(), 2);
}
