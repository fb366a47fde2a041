#include <App/Binding/ObservableCollection.h>
#include <App/Controls/Tiles/TileView.h>
#include <App/Model/Hubs/TavuHubDataSource.h>
#include <App/Model/Lists/IncrementalLoadingCollection.h>
#include <App/Pages/Navigation/PageFocus.h>
#include <App/Window/InputMode.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/Pictures.h>

#include <QQmlComponent>
#include <QQmlContext>
#include <QQmlEngine>
#include <QQuickView>
#include <QSignalSpy>
#include <QTest>

using namespace Tavu;

/// A page with 500 rows, which is left and opened again, and a button beside it. Until a test says otherwise, the page
/// is a grid with five columns.
class PageFocusTest : public testing::Test {
protected:
    using Rows = ObservableCollection<TavuItemDataSource>;

    static std::vector<Rows::Pointer> Make(int count) {
        std::vector<Rows::Pointer> rows;
        while (int(rows.size()) < count) rows.push_back(Async::Make<TavuItemDataSource>());
        return rows;
    }

    void SetUp() override {
        window.engine()->addImportPath(":/qt/qml");
        rows->Append(Make(500));
        data->SetDataLoaded(true);
        Load(R"(TileGrid {
                    objectName: "view"; focus: true; anchors.fill: parent; columns: 5; columnSpacing: 0; rowSpacing: 0
                    model: root.rows
                    delegate: Tile { required property var item; implicitHeight: 100 }
                })");
    }
    void Load(const QByteArray& view) {
        component = std::make_unique<QQmlComponent>(window.engine());
        component->setData(R"(
            import QtQuick
            import Tavu.App
            Item {
                id: root
                required property ListModel rows
                width: 500; height: 500
                FocusScope { objectName: "host"; focus: true; width: 400; height: 500
                    )" + view + R"(
                }
                ActionButton { objectName: "button"; x: 400; text: "Elsewhere" }
            })",
                           {});
        focus.reset();
        place.reset();
        Open();
    }
    void TearDown() override { focus.reset(); }

    void Open() {
        focus.reset();
        auto* root = qobject_cast<QQuickItem*>(
            component->createWithInitialProperties({{"rows", QVariant::fromValue<ListModel*>(model)}}));
        ASSERT_TRUE(root) << component->errorString().toStdString();
        window.setContent({}, nullptr, root);
        window.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
        focus = std::make_unique<PageFocus>(*Find("host"), *Find("view"), place, data.get());
    }
    QQuickItem* Find(const QString& name) { return Find(*window.rootObject(), name); }
    /// Also finds the rows of lists, which are no QObject children of theirs.
    static QQuickItem* Find(const QQuickItem& root, const QString& name) {
        for (QQuickItem* item : root.childItems()) {
            if (item->objectName() == name) return item;
            if (QQuickItem* found = Find(*item, name)) return found;
        }
        return nullptr;
    }
    qreal Offset() { return Find("view")->property("contentY").toReal(); }
    /// Waits until the tile of `row` has the focus.
    bool ComesTo(const Rows::Pointer& row) {
        return Eventually([&] { return window.activeFocusItem()->property("item").value<QObject*>() == row.get(); });
    }
    void GoTo(int row) {
        auto* tiles = Find("view")->findChild<TileView*>();
        ASSERT_TRUE(Eventually([&] { return tiles->CurrentTile(); }));
        tiles->SetCurrentIndex(row);
        tiles->CurrentTile()->forceActiveFocus();
        Find("view")->setProperty("contentY", row / 5 * 100 - 130);
    }

    const EventManager events;
    const std::shared_ptr<Preferences> preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
    const std::shared_ptr<Rows> rows = Async::Make<Rows>();
    ListModel* model = rows.get();  ///< what the page shows
    const std::shared_ptr<PageDataSource> data = Async::Make<PageDataSource>();
    QQuickView window;
    std::unique_ptr<QQmlComponent> component;
    std::any place;
    std::unique_ptr<PageFocus> focus;
};

TEST_F(PageFocusTest, ComesBackToTheHeadingThatWasPressed) {
    const auto groups = Async::Make<TavuHubs>();
    for (const QByteArray number : {"1", "2"})
        groups->Append(Async::Make<TavuHubDataSource>(
            ReadItem("<Hub title='Group " + number + "'><Video type='movie' ratingKey='" + number + "'/></Hub>")));
    const auto showGroups = [&] { Find("view")->setProperty("groups", QVariant::fromValue(groups.get())); };
    const auto isAtHeading = [&] { return window.activeFocusItem()->property("text") == "Group 2"; };

    Load(R"(TileGrid {
                objectName: "view"; focus: true; anchors.fill: parent; hasClickableGroupHeaders: true
                delegate: Tile { required property var item; implicitHeight: 100 }
            })");
    showGroups();
    ASSERT_TRUE(Eventually([&] { return FindByText(window.rootObject(), "Group 2"); }));
    FindByText(window.rootObject(), "Group 2")->forceActiveFocus();
    ASSERT_TRUE(isAtHeading());
    Open();
    showGroups();
    EXPECT_TRUE(Eventually(isAtHeading));
}

TEST_F(PageFocusTest, BeginsAtTheTopInWhateverOrderRowsArriveAndStaysThere) {
    const auto groups = Async::Make<TavuHubs>();
    const auto isAt = [&](const char* title) {
        return Eventually([&] {
            const auto* tile =
                dynamic_cast<TavuItemDataSource*>(window.activeFocusItem()->property("item").value<QObject*>());
            return tile && tile->Item()->GetTitle() == title;
        });
    };
    const auto insertFirst = [&](const QByteArray& title) {
        groups->Insert(0, {Async::Make<TavuHubDataSource>(ReadItem(
                              "<Hub title='" + title + "'><Video type='movie' title='" + title + "'/></Hub>"))});
        window.grabWindow();
    };
    for (const bool isSlow : {false, true}) {
        groups->Clear();
        data->SetDataLoaded(false);
        Load(R"(TileGrid {
                    objectName: "view"; focus: true; anchors.fill: parent
                    delegate: Tile { required property var item; implicitHeight: 100 }
                })");
        Find("view")->setProperty("groups", QVariant::fromValue(groups.get()));
        insertFirst("Popular");
        insertFirst("New");
        if (!isSlow) data->SetDataLoaded(true);
        EXPECT_TRUE(isAt("New"));
        insertFirst("Featured");
        data->SetDataLoaded(true);
        window.grabWindow();
        EXPECT_TRUE(isAt("New")) << "the user may be about to press it";
    }
}

TEST_F(PageFocusTest, BeginsAtTheFirstControlOfAPageWithoutTilesAndStaysThere) {
    preferences->RemoteControlFriendlyInterface.Set(true);
    rows->Clear();
    Load(R"(FocusScope {
                objectName: "view"; anchors.fill: parent
                Tabs { id: tabs; labels: ["Sync", "Friends"] }
                TileGrid {
                    anchors { fill: parent; topMargin: tabs.height }
                    model: root.rows
                    delegate: Tile { required property var item; implicitHeight: 100 }
                }
            })");
    const auto isAtControl = [&] { return window.activeFocusItem()->property("text") == "Sync"; };
    EXPECT_TRUE(Eventually(isAtControl));
    rows->Append(Make(5));
    window.grabWindow();
    EXPECT_TRUE(isAtControl()) << "the user may be about to press it";
}

TEST_F(PageFocusTest, BeginsAtTheFirstTile) {
    const auto* mode = window.engine()->singletonInstance<InputMode*>(qmlTypeId("Tavu.App", 1, 0, "InputMode"));
    EXPECT_TRUE(ComesTo((*rows)[0]));
    EXPECT_FALSE(mode->KeyboardInUse()) << "nobody has pressed a key";

    preferences->RemoteControlFriendlyInterface.Set(true);
    focus.reset();
    place.reset();
    Open();
    EXPECT_TRUE(ComesTo((*rows)[0]));
    EXPECT_TRUE(mode->KeyboardInUse());

    Load(R"(FocusScope {
                objectName: "view"; anchors.fill: parent
                Tabs { id: tabs; labels: ["Video", "Music"] }
                TileGrid {
                    focus: true; anchors { fill: parent; topMargin: tabs.height }
                    model: root.rows
                    delegate: Tile { required property var item; implicitHeight: 100 }
                }
            })");
    EXPECT_TRUE(ComesTo((*rows)[0])) << "not at the tabs above";

    QTest::mouseClick(&window, Qt::LeftButton);
    ASSERT_FALSE(mode->KeyboardInUse());
    Load(R"(FocusScope { objectName: "view"; focus: true; ActionButton { focus: true; text: "Play" } })");
    EXPECT_TRUE(Eventually([&] { return mode->KeyboardInUse(); }))
        << "also where the page itself has chosen the first item";
}

TEST_F(PageFocusTest, ComesBackToTheSameTile) {
    const Rows::Pointer previous = (*rows)[206], here = (*rows)[207];
    const auto remove = [&](const Rows::Pointer& row) {
        for (int i = 0; i < rows->Count(); ++i)
            if ((*rows)[i] == row) return rows->Remove(i);
    };
    const struct {
        const char* meanwhile;
        std::function<void()> change;
        Rows::Pointer expected;
    } cases[] = {
        {"nothing", [] {}, here},
        {"others came before it", [&] { rows->Insert(0, Make(5)); }, here},
        {"it went", [&] { remove(here); }, previous},
    };
    for (const auto& [meanwhile, change, expected] : cases) {
        int row = 0;
        while ((*rows)[row] != here) ++row;
        GoTo(row);
        const qreal offset = Offset();
        focus.reset();
        change();
        Open();
        EXPECT_TRUE(ComesTo(expected)) << meanwhile;
        EXPECT_EQ(Offset(), offset) << meanwhile;
    }
}

TEST_F(PageFocusTest, ComesBackToATileThatHasMovedOutOfSight) {
    const Rows::Pointer here = (*rows)[207];
    GoTo(207);
    focus.reset();
    rows->Move(207, 0);  // what was watched last comes first
    Open();
    EXPECT_TRUE(ComesTo(here));
    EXPECT_EQ(Offset(), 0);
}

/// The user has opened a photo and gone on from there.
TEST_F(PageFocusTest, ComesBackToWhatWasSeenLast) {
    struct Album : Listing {
        Album() : Listing(false) {}
        Async::Task<Container> ReadAsync(int count, std::stop_token) override {
            QByteArray photos;
            for (const int end = begin + count; begin < end; ++begin)
                photos += "<Photo key='/" + QByteArray::number(begin) + "'/>";
            isComplete_ = begin >= 400;
            co_return ReadContainer("<MediaContainer>" + photos + "</MediaContainer>");
        }
        int begin = 0;
    };
    const auto album = Async::Make<IncrementalLoadingCollection<TavuItemDataSource>>(
        [](const auto& item) { return Async::Make<TavuItemDataSource>(item); });
    album->Show(Async::Make<Album>());
    Await(album->LoadMoreItemsAsync());
    model = album.get();
    Open();
    const struct {
        const char* seen;
        int distance, expected;
    } cases[] = {{"/13", 9, 13}, {"/11", 0, 11}, {"/1", -10, 1}, {"/elsewhere", 9, 4}, {"/350", 346, 350}};
    for (const auto& [seen, distance, expected] : cases) {
        GoTo(4);
        focus.reset();
        PageFocus::ComeBackTo(place, {{{}, seen}, distance});
        Open();
        EXPECT_TRUE(Eventually([&, expected = expected] {
            return album->Count() > expected &&
                   window.activeFocusItem()->property("item").value<QObject*>() == album->ObjectAt(expected);
        })) << seen;
        const auto* tile = window.activeFocusItem();
        EXPECT_TRUE(QRectF(0, 0, 400, 500).contains(tile->mapRectToScene(tile->boundingRect())))
            << "in sight: " << seen;
    }
}

TEST_F(PageFocusTest, ComesBackToWhereTheWheelLeft) {
    ASSERT_TRUE(ComesTo((*rows)[0]));
    Find("view")->setProperty("contentY", 3'000);
    QTest::keyClick(&window, Qt::Key_Backspace);
    Open();
    EXPECT_TRUE(ComesTo((*rows)[150]));
    QTest::qWait(300);  // a wrong position would come by an animation
    EXPECT_NEAR(Offset(), 3'000, 50);
}

TEST_F(PageFocusTest, KeepsTheDistanceToWhereARowBegins) {
    auto* context = window.engine()->rootContext();
    context->setContextProperty("edge", 16);
    Load(R"(Flickable {
                objectName: "view"; anchors.fill: parent; contentWidth: 2000; leftMargin: edge
                readonly property real begin: -leftMargin
                ActionButton { focus: true; text: "Here" }
            })");
    Find("view")->setProperty("contentX", 500 - 16);
    ASSERT_TRUE(Eventually([&] { return window.activeFocusItem()->property("text") == "Here"; }));
    focus.reset();
    context->setContextProperty("edge", 40);  // the window is wide now
    Open();
    EXPECT_TRUE(Eventually([&] { return Find("view")->property("contentX") == 500 - 40; }));
}

TEST_F(PageFocusTest, ShowsTheSameTilesThoughTheirColumnsAreOthers) {
    auto* context = window.engine()->rootContext();
    context->setContextProperty("fitting", 5);
    Load(R"(TileGrid {
                objectName: "view"; focus: true; anchors.fill: parent; columns: fitting; columnSpacing: 0; rowSpacing: 0
                model: root.rows
                delegate: Tile { required property var item; implicitHeight: 100 }
            })");
    ASSERT_TRUE(ComesTo((*rows)[0]));
    Find("view")->setProperty("contentY", 3'000);
    ASSERT_TRUE(Eventually([&] { return Find("view")->findChild<TileView*>()->IndexInSight() == 150; }));
    focus.reset();
    context->setContextProperty("fitting", 4);
    Open();
    EXPECT_TRUE(Eventually([&] { return Offset() == 3'700; })) << Offset();
}

TEST_F(PageFocusTest, WaitsForRowsUntilTheUserGoesElsewhere) {
    for (const bool isElsewhere : {false, true}) {
        GoTo(300);
        const qreal offset = Offset();
        focus.reset();
        rows->Clear();
        Open();
        QTest::qWait(50);  // the rows come late
        if (isElsewhere) Find("button")->forceActiveFocus();
        rows->Append(Make(500));
        if (isElsewhere) {
            QTest::qWait(100);  // no event shows that the focus stays
            EXPECT_EQ(window.activeFocusItem(), Find("button"));
        } else {
            EXPECT_TRUE(ComesTo((*rows)[300]));
            EXPECT_EQ(Offset(), offset);
        }
    }
}

TEST_F(PageFocusTest, BeginsAtTheFirstTileHoweverLateItComes) {
    Async::ManualClock clock;
    rows->Clear();
    Open();
    clock.Advance(std::chrono::seconds(30));
    QSignalSpy frames(&window, &QQuickWindow::frameSwapped);
    window.update();
    ASSERT_TRUE(frames.wait());
    rows->Append(Make(5));
    EXPECT_TRUE(ComesTo((*rows)[0]));
}

TEST_F(PageFocusTest, ComesBackToWhateverHadTheKeyboard) {
    rows->Clear();
    rows->Append(Make(50));
    Load(R"(RowsView {
                objectName: "view"; focus: true; anchors.fill: parent
                Repeater {
                    model: root.rows
                    Row {
                        required property var item
                        required property int index
                        height: 100
                        ActionButton { objectName: "play " + parent.index; text: "Play" }
                        ActionButton { objectName: "more " + parent.index; text: "More" }
                    }
                }
                TextBox { objectName: "box" }
                ListView {
                    objectName: "list"; width: 400; height: 300; model: root.rows
                    delegate: ActionButton { required property int index; objectName: "line " + index; text: "Line" }
                }
            })");
    const auto inner = [&] { return Find("list")->property("contentY").toReal(); };
    const struct {
        const char* focused;
        int newRows;
        const char* expected;
    } cases[] = {{"more 20", 0, "more 20"}, {"more 20", 3, "more 23"}, {"box", 0, "box"}, {"line 40", 1, "line 41"}};
    for (const auto& [focused, newRows, expected] : cases) {
        Find("list")->setProperty("currentIndex", 40);
        QQuickItem* item = Find(focused);
        ASSERT_TRUE(item) << focused;
        item->forceActiveFocus();
        Find("view")->setProperty("contentY", item->mapToItem(Find("view"), {}).y() + Offset() - 130);
        const std::pair offsets(Offset(), inner());
        focus.reset();
        rows->Insert(0, Make(newRows));
        Open();
        EXPECT_TRUE(Eventually([&] { return window.activeFocusItem() == Find(expected); })) << expected;
        EXPECT_EQ(std::pair(Offset(), inner()), offsets) << focused;
    }
}

TEST_F(PageFocusTest, GoesWhereThePageWantsIt) {
    focus->FocusItem((*rows)[333].get());
    EXPECT_TRUE(ComesTo((*rows)[333]));
    const QQuickItem* tile = window.activeFocusItem();
    EXPECT_TRUE(Eventually([&] { return QRectF(0, 0, 400, 500).contains(tile->mapRectToScene(tile->boundingRect())); }))
        << "in sight";

    Find("button")->forceActiveFocus();
    const Rows::Pointer next = Make(1).front();
    focus->SetSelectedItem(next.get());
    QTest::qWait(50);  // the row comes late
    rows->Append({next});
    QTest::qWait(50);  // no event shows that the focus stays
    EXPECT_EQ(window.activeFocusItem(), Find("button"));
    focus->FocusSelectedItem();
    EXPECT_TRUE(ComesTo(next));
}
