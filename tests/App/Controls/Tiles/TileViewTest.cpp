#include <App/Controls/Tiles/TileView.h>
#include <App/Model/Items/TavuItemDataSource.h>
#include <Support/Await.h>
#include <Support/Pictures.h>

#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickView>
#include <QSignalSpy>

using Tavu::TileView;

namespace {

using Rows = Tavu::ObservableCollection<Tavu::TavuItemDataSource>;

std::vector<Rows::Pointer> MakeRows(int count) {
    std::vector<Rows::Pointer> rows;
    while (int(rows.size()) < count) rows.push_back(Async::Make<Tavu::TavuItemDataSource>());
    return rows;
}

}  // namespace

/// 10,000 tiles of 100 x 100 in four columns, of which 400 pixels can be seen.
class TileViewTest : public testing::Test {
protected:
    void SetUp() override {
        window.engine()->addImportPath(":/qt/qml");
        component.setData(R"(
            import QtQuick
            import Tavu.App
            Flickable {
                required property ListModel rows
                width: 400; height: 400
                TileView {
                    width: 400; columns: 4; tileWidth: 100; model: parent.parent.rows
                    delegate: Tile { required property var item; implicitHeight: 100 }
                }
            })",
                          {});
        rows->Append(MakeRows(10'000));
        auto* root = qobject_cast<QQuickItem*>(
            component.createWithInitialProperties({{"rows", QVariant::fromValue(rows.get())}}));
        ASSERT_TRUE(root) << component.errorString().toStdString();
        view = root->findChild<TileView*>();
        window.setContent({}, nullptr, root);
        window.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
        ASSERT_TRUE(Eventually([&] { return view->TileAt(0); }));
        view->Enter(0, false);
    }

    void Scroll(qreal y) {
        window.rootObject()->setProperty("contentY", y);
        ASSERT_TRUE(Eventually([&] { return view->TileAt(int(y) / 100 * 4); }));
    }
    /// Whether the focused tile shows this row.
    bool IsAt(const Rows::Pointer& row) const {
        const QQuickItem* tile = window.activeFocusItem();
        return tile && tile->property("item").value<QObject*>() == row.get() && tile->isVisible();
    }

    const std::shared_ptr<Rows> rows = Async::Make<Rows>();
    QQuickView window;
    QQmlComponent component{window.engine()};
    TileView* view = nullptr;
};

TEST_F(TileViewTest, MakesNoMoreTilesThanCanBeSeen) {
    EXPECT_EQ(view->implicitHeight(), 250'000);
    for (int y = 0; y < 20'000; y += 130) Scroll(y);
    EXPECT_LE(view->childItems().size(), 4 * 5 + 1) << "the visible rows, and the focused tile";
    EXPECT_TRUE(IsAt((*rows)[0]));
}

TEST_F(TileViewTest, GoesOnWithoutTilesThatDoNotLoad) {
    QQmlComponent component(window.engine());
    component.setData(
        "import QtQuick\nimport Tavu.App\n"
        "TileView { width: 400; columns: 4; tileWidth: 100; delegate: Qt.createComponent('Nowhere.qml') }",
        QUrl("file:///"));
    view = qobject_cast<TileView*>(component.createWithInitialProperties({{"model", QVariant::fromValue(rows.get())}}));
    ASSERT_TRUE(view) << component.errorString().toStdString();
    window.setContent({}, nullptr, view);
    view->SetCurrentIndex(1);
    EXPECT_TRUE(view->CurrentTile());
}

TEST_F(TileViewTest, StaysWithTheRowThatHasTheKeyboard) {
    QTest::keyClick(&window, Qt::Key_Down);
    QTest::keyClick(&window, Qt::Key_Right);
    const auto here = (*rows)[5];
    const QQuickItem* tile = window.activeFocusItem();
    ASSERT_TRUE(IsAt(here));

    const std::pair<const char*, std::function<void()>> changes[] = {
        {"inserted before", [&] { rows->Insert(0, MakeRows(2)); }},
        {"removed before", [&] { rows->Remove(1, 3); }},
        {"moved", [&] { rows->Move(4, 9); }},
        {"another replaced", [&] { rows->Replace(3, MakeRows(1)[0]); }},
    };
    for (const auto& [what, change] : changes) {
        change();
        const int row = int(std::ranges::find(*rows, here) - rows->begin());
        EXPECT_TRUE(Eventually([&] { return view->TileAt(row) == tile; })) << what;
        EXPECT_TRUE(IsAt(here)) << what;
        EXPECT_EQ(view->CurrentIndex(), row) << what;
    }

    rows->Remove(view->CurrentIndex());
    EXPECT_TRUE(Eventually([&] { return IsAt((*rows)[view->CurrentIndex()]); })) << "its neighbour has the focus";
    rows->Clear();
    rows->Append(MakeRows(3));
    EXPECT_TRUE(Eventually([&] { return view->TileAt(2); }));
    EXPECT_EQ(view->CurrentIndex(), 0);
}

TEST_F(TileViewTest, ObeysKeysForTheTileThatIsFramed) {
    view->SetCurrentIndex(2);  // as a queue does when another song begins
    ASSERT_TRUE(IsAt((*rows)[0]));
    QSignalSpy menus(view, &TileView::menuRequested);
    QTest::keyClick(&window, Qt::Key_Menu);
    ASSERT_EQ(menus.size(), 1);
    EXPECT_EQ(menus[0][0].value<BindableBase*>(), (*rows)[0].get());
}

TEST_F(TileViewTest, LeavesKeysAloneThatLeadOutOfIt) {
    rows->Remove(6, rows->Count() - 6);  // a row of four and one of two
    ASSERT_TRUE(Eventually([&] { return view->implicitHeight() == 200; }));
    struct Step {
        Qt::Key key;
        int place;
    };
    for (const auto [key, place] : {Step{Qt::Key_Up, 0},
                                    {Qt::Key_Left, 0},
                                    {Qt::Key_End, 5},
                                    {Qt::Key_Right, 5},
                                    {Qt::Key_Down, 5},
                                    {Qt::Key_Up, 1},
                                    {Qt::Key_Right, 2},
                                    {Qt::Key_Right, 3},
                                    {Qt::Key_Right, 3},
                                    {Qt::Key_Down, 5},
                                    {Qt::Key_PageUp, 1}}) {
        const int before = view->CurrentIndex();
        QKeyEvent event(QEvent::KeyPress, key, {});
        QCoreApplication::sendEvent(&window, &event);
        EXPECT_EQ(view->CurrentIndex(), place) << key;
        EXPECT_EQ(event.isAccepted(), place != before) << key;
    }
}

TEST_F(TileViewTest, ActsOnWhatTheTileShowedWhenItWasPressed) {
    std::vector<Tavu::BindableBase*> clicked;
    QObject::connect(view, &TileView::itemClicked, view, [&](auto* item) { clicked.push_back(item); });
    const auto first = (*rows)[0];
    QQuickItem* tile = view->TileAt(0);
    rows->Insert(0, MakeRows(1));
    view->Click(tile);
    EXPECT_EQ(clicked, std::vector<Tavu::BindableBase*>{first.get()});
    rows->Remove(1);
    view->Click(tile);
    EXPECT_EQ(clicked.size(), 1u) << "its row was removed";
}

TEST_F(TileViewTest, ForgetsWhatWasChosenWithItsRow) {
    const auto chosen = Async::Make<Tavu::SelectedItems>();
    chosen->Select((*rows)[7].get());
    view->SetSelection(chosen.get());
    EXPECT_TRUE(chosen->IsEmpty()) << "it is left from an earlier visit";
    for (const int row : {1, 2, 3}) chosen->Select((*rows)[row].get());
    EXPECT_TRUE(view->TileAt(2)->property("isSelected").toBool());
    rows->Remove(2);
    EXPECT_EQ(chosen->Count(), 2);
    rows->Clear();
    EXPECT_TRUE(chosen->IsEmpty());
    EXPECT_FALSE(view->IsSelecting());
}

TEST_F(TileViewTest, SelectsWithShiftAndCtrlWhatHandsExpect) {
    const auto chosen = Async::Make<Tavu::SelectedItems>();
    QTest::keyClick(&window, Qt::Key_Right, Qt::ShiftModifier);
    EXPECT_EQ(view->CurrentIndex(), 0) << "in a list without a selection";
    view->SetSelection(chosen.get());
    const auto selected = [&] {
        std::vector<int> places;  // in the order in which a playlist would get them
        for (const auto& object : *chosen) places.push_back(int(std::ranges::find(*rows, object) - rows->begin()));
        return places;
    };
    const auto click = [&](int row, Qt::KeyboardModifier modifier) {
        const QPoint middle = view->TileAt(row)->mapToScene({50, 50}).toPoint();
        QTest::mouseClick(&window, Qt::LeftButton, modifier, middle);
    };
    using Places = std::vector<int>;
    int opened = 0;
    QObject::connect(view, &TileView::itemClicked, view, [&] { ++opened; });

    QTest::keyClick(&window, Qt::Key_Up, Qt::ShiftModifier);
    EXPECT_EQ(selected(), Places{0}) << "at the edge, the tile itself";
    chosen->Clear();

    QTest::keyClick(&window, Qt::Key_Right);
    for (const auto key : {Qt::Key_Right, Qt::Key_Down}) QTest::keyClick(&window, key, Qt::ShiftModifier);
    EXPECT_EQ(selected(), (Places{1, 2, 3, 4, 5, 6}));
    QTest::keyClick(&window, Qt::Key_Up, Qt::ShiftModifier);
    EXPECT_EQ(selected(), (Places{1, 2})) << "the range becomes shorter again";
    for (int i = 0; i < 2; ++i) QTest::keyClick(&window, Qt::Key_Left, Qt::ShiftModifier);
    EXPECT_EQ(selected(), (Places{0, 1})) << "and goes on to the other side of its start";
    QTest::keyClick(&window, Qt::Key_Up, Qt::ShiftModifier);
    EXPECT_EQ(selected(), (Places{0, 1}));

    click(9, Qt::ControlModifier);
    EXPECT_EQ(selected(), (Places{0, 1, 9}));
    click(11, Qt::ShiftModifier);
    EXPECT_EQ(selected(), (Places{0, 1, 9, 10, 11}));
    click(10, Qt::NoModifier);
    EXPECT_EQ(selected(), (Places{0, 1, 9, 11}));
    chosen->Clear();
    click(5, Qt::ControlModifier);
    EXPECT_EQ(selected(), Places{5}) << "Ctrl begins a selection";
    EXPECT_EQ(opened, 0);

    QTest::keyClick(&window, Qt::Key_End);
    view->Click(view->CurrentTile(), Qt::ShiftModifier);
    EXPECT_EQ(chosen->Count(), rows->Count() - 5) << "from the last click on, wherever the keys have led since";
    chosen->Clear();
    Scroll(0);
    view->SetCurrentIndex(3);
    click(7, Qt::ShiftModifier);
    EXPECT_EQ(selected(), (Places{3, 4, 5, 6, 7})) << "but not when that selection is over";

    int changes = 0;
    QObject::connect(chosen.get(), &Tavu::ListModel::countChanged, view, [&] { ++changes; });
    view->SelectAll();
    EXPECT_EQ(chosen->Count(), rows->Count());
    rows->Clear();
    EXPECT_TRUE(chosen->IsEmpty());
    EXPECT_LE(changes, 3) << "a change for each of thousands of items would take minutes";
}

TEST_F(TileViewTest, OpensTheMenuAtTheTileOfTheKeyboard) {
    std::vector<QPointF> places;
    QObject::connect(view, &TileView::menuRequested, view,
                     [&](const auto*, const auto*, QPointF place) { places.push_back(place); });
    QTest::keyClick(&window, Qt::Key_Menu);
    view->setProperty("columns", 1);
    view->setProperty("tileWidth", 400);
    QTest::keyClick(&window, Qt::Key_Menu);
    view->setProperty("isMirrored", true);
    QTest::keyClick(&window, Qt::Key_Menu);
    EXPECT_EQ(places, (std::vector<QPointF>{{50, 50}, {50, 50}, {350, 50}}));
}

TEST_F(TileViewTest, TellsATileThatComesBackWhatHappenedMeanwhile) {
    const auto chosen = Async::Make<Tavu::SelectedItems>();
    view->SetSelection(chosen.get());
    const auto look = [&](qreal height) {
        window.rootObject()->setHeight(height);
        window.grabWindow();
    };
    rows->Remove(5, rows->Count() - 5);  // one tile has the second row to itself
    look(200);
    look(100);
    ASSERT_FALSE(view->TileAt(4));
    chosen->Select((*rows)[4].get());
    look(200);
    EXPECT_TRUE(view->TileAt(4)->property("isSelecting").toBool());
    EXPECT_TRUE(view->TileAt(4)->property("isSelected").toBool());
}

TEST_F(TileViewTest, LetsPicturesWaitWhileItFliesBy) {
    const auto isReady = [&](int index) { return view->TileAt(index)->property("isReady").toBool(); };
    EXPECT_TRUE(isReady(4));
    Scroll(100'000);
    EXPECT_FALSE(isReady(4000));
    EXPECT_TRUE(Eventually([&] { return isReady(4000); }));
}
