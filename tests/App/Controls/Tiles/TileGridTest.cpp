#include <App/Controls/Tiles/TileView.h>
#include <App/Model/Hubs/TavuHubDataSource.h>
#include <App/Pictures/PictureTest.h>
#include <Support/Containers.h>

using namespace Tavu;

/// A grid of three groups with a hundred tiles each, which can also be shown as a list.
class TileGridTest : public testing::Test {
protected:
    void SetUp() override {
        const auto groups = Async::Make<ObservableCollection<TavuHubDataSource>>();
        for (int group = 0; group < 3; ++group)
            groups->Append(Async::Make<TavuHubDataSource>(ReadItem("<Hub title='Group'>" + Films(group) + "</Hub>")));
        grid->setProperty("groups", QVariant::fromValue(groups.get()));
        keepsGroups = groups;
        grid.window.requestActivate();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&grid.window));
        grid.window.grabWindow();
    }
    static QByteArray Films(int group) {
        QByteArray films;
        for (int film = 0; film < 100; ++film)
            films += "<Video type='movie' ratingKey='" + QByteArray::number(100 * group + film) + "'/>";
        return films;
    }

    static QObject* ItemOf(const QQuickItem* tile) { return tile->property("item").value<QObject*>(); }
    static qreal Top(const QQuickItem* tile) { return tile->mapToScene({}).y(); }
    /// Null when it is out of sight.
    const Tile* FindTile(const QObject* item) const {
        const auto tiles = FindItems<Tile>(*grid);
        const auto tile = std::ranges::find(tiles, item, &TileGridTest::ItemOf);
        return tile == tiles.end() ? nullptr : *tile;
    }
    const QObject* FirstItemInSight() const {
        std::map<std::pair<qreal, qreal>, const Tile*> tiles;
        for (const Tile* tile : FindItems<Tile>(*grid))
            if (Top(tile) >= 0) tiles[{Top(tile), tile->x()}] = tile;
        return ItemOf(tiles.begin()->second);
    }

    /// Expects that the tile of `item` keeps its place in the next frame, and after all events that follow.
    void ExpectToStay(const QObject* item, const char* property, const QVariant& value) {
        const qreal top = Top(FindTile(item));
        grid->setProperty(property, value);
        for (int frame = 0; frame < 2; ++frame) {
            grid.window.grabWindow();
            ASSERT_TRUE(FindTile(item)) << property;
            EXPECT_EQ(Top(FindTile(item)), top) << property;
            Async::Home::Settle();
        }
        for (const Tile* tile : FindItems<Tile>(*grid))
            EXPECT_EQ(tile->implicitHeight(), grid->property("isList").toBool() ? 40 : 150);
    }

    std::shared_ptr<ListModel> keepsGroups;
    PictureWindow grid{R"(TileGrid {
        property bool isList
        width: 600; height: 600; focus: true
        itemWidth: 100; columnSpacing: 0; rowSpacing: 0; columns: isList ? 1 : 0
        delegate: isList ? line : poster
        Component { id: poster; Tile { required property var item; implicitHeight: 150 } }
        Component { id: line; TileLine { required property var item; implicitHeight: 40 } }
    })"};
};

TEST_F(TileGridTest, StaysAtWhatPeopleLookAtWhenItsTilesChange) {
    const std::pair<const char*, QVariant> changes[] = {{"isList", true}, {"isList", false}, {"width", 480},
                                                        {"isList", true}, {"width", 600},    {"isList", false}};
    grid->setProperty("contentY", 3500);
    grid.window.grabWindow();
    for (const auto& [property, value] : changes) ExpectToStay(FirstItemInSight(), property, value);

    FindItems<TileView>(*grid)[1]->Enter(0, false);
    QTest::keyClick(&grid.window, Qt::Key_PageDown);
    const QObject* here = ItemOf(grid.window.activeFocusItem());
    ASSERT_TRUE(Eventually([&] { return Top(FindTile(here)) == 24; })) << "it is scrolled into view";
    for (const auto& [property, value] : changes) {
        ExpectToStay(here, property, value);
        EXPECT_EQ(grid.window.activeFocusItem(), FindTile(here)) << "it still has the focus";
    }
}

TEST_F(TileGridTest, GoesOnWherePeopleLook) {
    TileView& tiles = *FindItems<TileView>(*grid)[0];  // six in a row
    tiles.Enter(250, false);
    for (int i = 0; i < 10; ++i) QTest::keyClick(&grid.window, Qt::Key_Down);
    EXPECT_EQ(tiles.CurrentIndex(), 62) << "the keys are faster than the scrolling";
    ASSERT_TRUE(Eventually([&] { return Top(grid.window.activeFocusItem()) == 600 - 150 - 24; }));
    grid->setProperty("contentY", 0);  // as the wheel does
    grid.window.grabWindow();
    EXPECT_EQ(tiles.IndexInSight(), 0);
    QTest::keyClick(&grid.window, Qt::Key_Down);
    EXPECT_EQ(tiles.CurrentIndex(), 8);
    EXPECT_EQ(grid.window.activeFocusItem(), tiles.CurrentTile());
}

TEST_F(TileGridTest, SelectsOneRangeOverAllGroups) {
    const auto selection = Async::Make<SelectedItems>();
    grid->setProperty("selectedItems", QVariant::fromValue(selection.get()));
    grid->setProperty("columns", 100);  // all tiles are in sight
    grid.window.grabWindow();
    auto groups = FindItems<TileView>(*grid);
    std::erase_if(groups, [](const TileView* group) { return !group->Model(); });
    const struct {
        Qt::KeyboardModifier modifier;
        int tile, first, last;
    } clicks[] = {{Qt::ControlModifier, 50, 50, 50},    {Qt::ShiftModifier, 210, 50, 210},
                  {Qt::ShiftModifier, 120, 50, 120},    {Qt::ShiftModifier, 40, 40, 50},
                  {Qt::ShiftModifier, 299, 50, 299},    {Qt::ControlModifier, 150, 150, 150},
                  {Qt::ShiftModifier, 90, 90, 150},     {Qt::ShiftModifier, 203, 150, 203},
                  {Qt::ControlModifier, 200, 200, 200}, {Qt::ShiftModifier, 210, 200, 210}};
    const auto click = [&](int tile, Qt::KeyboardModifier modifier) {
        TileView& group = *groups[size_t(tile / 100)];
        group.Click(group.TileAt(tile % 100), modifier);
    };
    for (const auto& [modifier, tile, first, last] : clicks) {
        if (modifier == Qt::ControlModifier) selection->Clear();
        click(tile, modifier);
        EXPECT_EQ(selection->Count(), last - first + 1) << tile;
        for (const int end : {first, last})
            EXPECT_TRUE(selection->Contains(*groups[size_t(end / 100)]->Model()->ObjectAt(end % 100))) << tile;
    }

    selection->Clear();
    for (const int tile : {280, 50}) click(tile, Qt::ControlModifier);
    for (const int tile : {210, 120}) click(tile, Qt::ShiftModifier);
    EXPECT_EQ(selection->Count(), 72) << "the one behind the range was selected before";

    selection->Clear();
    click(50, Qt::ControlModifier);
    for (int i = 0; i < 4; ++i) QTest::keyClick(&grid.window, Qt::Key_Right);
    click(210, Qt::ShiftModifier);
    EXPECT_EQ(selection->Count(), 161) << "from the click, not from where the keys have led";
    click(40, Qt::ShiftModifier);
    groups[2]->forceActiveFocus(Qt::TabFocusReason);
    click(215, Qt::ShiftModifier);
    EXPECT_EQ(selection->Count(), 11 + 6) << "a range that was given up does not go on";
}
