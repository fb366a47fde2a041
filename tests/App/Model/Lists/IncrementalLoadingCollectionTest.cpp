#include <App/Model/Items/TavuItemDataSource.h>
#include <App/Model/Lists/IncrementalLoadingCollection.h>
#include <Net/Devices/TavuServerManager.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>

#include <QAbstractItemModelTester>
#include <QQmlComponent>
#include <QQuickItem>
#include <QQuickView>

using namespace Tavu;

namespace {

constexpr int filmCount = 2'000;

using Tiles = IncrementalLoadingCollection<TavuItemDataSource>;

struct IncrementalLoadingCollectionTest : testing::Test {
    IncrementalLoadingCollectionTest() {
        const auto count = [this](const char* event) { return [this, event] { ++events[event]; }; };
        QObject::connect(tiles.get(), &Tiles::incrementalLoadStarting, &context, count("starting"));
        QObject::connect(tiles.get(), &Tiles::incrementalLoadComplete, &context, count("complete"));
        QObject::connect(tiles.get(), &Tiles::incrementalLoadError, &context, count("error"));
        QObject::connect(tiles.get(), &Tiles::rowsInserted, &context, count("insertion"));
    }

    void ShowFilms(const QString& address = "/library/sections/5/all?sort=ratingKey") {
        tiles->Show(Async::Make<IncrementalLoadingContainer>(client, address));
    }
    /// The numbers of the films that the tiles show. The server has numbered its films one after the other.
    std::vector<int> Films() const {
        std::vector<int> films;
        for (const auto& tile : *tiles) films.push_back(tile->Item()->MetadataId().value());
        return films;
    }
    static std::vector<int> Sequence(int first, int count) {
        std::vector<int> numbers(std::size_t(count), first);
        for (int i = 0; i < count; ++i) numbers[std::size_t(i)] += i;
        return numbers;
    }
    std::vector<QByteArray> RequestedWindows() const {
        std::vector<QByteArray> windows;
        for (const auto& request : server.Log("/library/sections/*/all"))
            windows.push_back(request.Header("X-Tavu-Container-Start") + '+' + request.Header("X-Tavu-Container-Size"));
        return windows;
    }

    TavuNet::TavuServerManager serverManager;
    StandIn::MediaServer server{{}, {.films = filmCount}};
    const TavuNet::TavuClient::Pointer client = TavuNet::TavuClient::FromAbsoluteUrl(server.Url().toString());
    const std::shared_ptr<Tiles> tiles =
        Async::Make<Tiles>([](const auto& item) { return Async::Make<TavuItemDataSource>(item); });
    std::map<std::string, int> events;
    const QObject context;  ///< disconnects from tiles that a running load keeps alive
};

}  // namespace

TEST_F(IncrementalLoadingCollectionTest, ReadsALongListToItsEnd) {
    const QAbstractItemModelTester rules(tiles.get());
    ShowFilms();
    while (tiles->HasMoreItems()) Await(tiles->LoadMoreItemsAsync());
    EXPECT_EQ(Films(), Sequence(Films().front(), filmCount));
    EXPECT_EQ(events["insertion"], filmCount / 50) << "views hear of each window once";
    EXPECT_EQ(events["starting"], events["complete"]);
}

TEST_F(IncrementalLoadingCollectionTest, GoesOnWhereItFailed) {
    ShowFilms();
    while (tiles->Count() < 300) Await(tiles->LoadMoreItemsAsync());
    bool isBroken = true;
    server.Disturb("/library/**", [&](HttpAnswer& answer) {
        if (isBroken) answer.cutAfter = 1000;
    });
    Await(tiles->LoadMoreItemsAsync());
    EXPECT_EQ(events["error"], 1);
    EXPECT_TRUE(tiles->HasMoreItems());

    // Reading rows that are there sends no request.
    const auto requests = server.Log().size();
    for (int row = 0; row < tiles->Count(); ++row) tiles->data(tiles->index(row), ListModel::Item);
    QCoreApplication::processEvents();
    EXPECT_EQ(server.Log().size(), requests);

    isBroken = false;
    while (tiles->Count() < 500) Await(tiles->LoadMoreItemsAsync());
    EXPECT_EQ(Films(), Sequence(Films().front(), tiles->Count()));
    EXPECT_EQ(RequestedWindows()[6], "300+50");
    EXPECT_EQ(RequestedWindows()[7], "300+50");
    EXPECT_EQ(events["starting"], events["complete"] + events["error"]);
}

TEST_F(IncrementalLoadingCollectionTest, ShowsNothingOfAListThatWasReplaced) {
    ShowFilms();
    Await(tiles->LoadMoreItemsAsync());
    const int firstFilm = Films().front();
    server.Disturb("/library/sections/5/all", [](HttpAnswer& answer) { answer.late = std::chrono::milliseconds(50); });
    const auto more = tiles->LoadMoreItemsAsync();
    EXPECT_TRUE(Eventually([&] { return server.Log("/library/sections/5/all").size() == 2; }));

    ShowFilms("/library/sections/1/all?sort=ratingKey");
    EXPECT_EQ(tiles->Count(), 0);
    while (tiles->HasMoreItems()) Await(tiles->LoadMoreItemsAsync());
    EXPECT_LT(Films().back(), firstFilm) << "the films of this section have smaller numbers";
    EXPECT_EQ(events["error"], 0) << "a canceled load is no error";
    EXPECT_EQ(events["starting"], events["complete"]);
}

TEST_F(IncrementalLoadingCollectionTest, KeepsThePlaceOfWhoRefreshesALongList) {
    const auto listing = [&] {
        return Async::Make<IncrementalLoadingContainer>(client, "/library/sections/5/all?sort=ratingKey");
    };
    tiles->Show(listing());
    while (tiles->Count() < 1'200) Await(tiles->LoadMoreItemsAsync());
    const std::vector<std::shared_ptr<TavuItemDataSource>> before(tiles->begin(), tiles->end());
    const QPersistentModelIndex place = tiles->index(1'000);
    server.ClearLog();
    tiles->Refresh(listing());
    Await(tiles->LoadMoreItemsAsync());
    EXPECT_EQ(place.row(), 1'000) << "views keep the keyboard and their position there";
    EXPECT_TRUE(std::ranges::equal(before, *tiles));
    EXPECT_LE(server.Log().size(), 2u) << "a few large pieces, not every window again";

    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.cutAfter = 1000; });
    tiles->Refresh(listing());
    Await(tiles->LoadMoreItemsAsync());
    EXPECT_EQ(events["error"], 1);
    EXPECT_EQ(tiles->Count(), int(before.size()));
}

TEST_F(IncrementalLoadingCollectionTest, ReadsOnWhenTheServerSendsSmallerWindows) {
    constexpr int largestWindow = 50;
    std::vector<std::pair<int, int>> windows;
    const QByteArray films = QByteArray(R"(<Video type="movie" key="/1"/>)").repeated(largestWindow);
    server.On("/films", HttpAnswer::Xml(R"(<MediaContainer totalSize="130">)" + films + "</MediaContainer>"));
    const auto listing = Async::Make<IncrementalLoadingContainer>(client, "/films");
    int count = 0;
    for (; !listing->IsComplete(); ++count) Await(listing->ReadAsync(1'000, {}));
    EXPECT_EQ(count, 3);
    EXPECT_EQ(server.Log("/films").back().Header("X-Tavu-Container-Start"), "100");

    server.On("/films", HttpAnswer::Xml(R"(<MediaContainer totalSize="130"/>)"));
    const auto shorter = Async::Make<IncrementalLoadingContainer>(client, "/films");
    Await(shorter->ReadAsync(1'000, {}));
    EXPECT_TRUE(shorter->IsComplete()) << "although the total is wrong";
}

TEST_F(IncrementalLoadingCollectionTest, StaysAheadOfTheView) {
    QQuickView view;
    for (const char* type : {"ListView", "GridView", "TableView"}) {
        SCOPED_TRACE(type);
        ShowFilms();
        view.setResizeMode(QQuickView::SizeRootObjectToView);
        view.resize(200, 400);
        QQmlComponent component(view.engine());
        component.setData(QByteArray("import QtQuick\n") + type +
                              " { property var rows; model: rows\n"
                              "delegate: Item { required property var item; implicitWidth: 200; implicitHeight: 40 } }",
                          {});
        view.setContent({}, &component,
                        component.createWithInitialProperties({{"rows", QVariant::fromValue(tiles.get())}}));
        view.show();
        EXPECT_TRUE(Eventually([&] { return tiles->Count() > 100; })) << "rows are loaded before anybody scrolls";
        view.rootObject()->setProperty("contentY", 40 * 90);
        EXPECT_TRUE(Eventually([&] { return tiles->Count() >= 200; }));
    }
}

TEST_F(IncrementalLoadingCollectionTest, ShowsWhatAllConditionsHaveInCommon) {
    const auto answer = [&](const QString& path, const QByteArray& films) {
        QByteArray text = "<MediaContainer>";
        for (const char film : films) text += QByteArray("<Video key='/") + film + "' ratingKey='" + film + "'/>";
        server.On(path, HttpAnswer::Xml(text + "</MediaContainer>"));
    };
    answer("/drama", "1234");
    answer("/crime", "4567");
    answer("/2015", "94261");
    tiles->Show(
        Async::Make<IntersectingContainer>(client, IntersectingContainer::Addresses{{"/drama", "/crime"}, {"/2015"}}));
    Await(tiles->LoadMoreItemsAsync());
    EXPECT_EQ(Films(), (std::vector{1, 2, 4, 6}));
    EXPECT_FALSE(tiles->HasMoreItems());
}

TEST_F(IncrementalLoadingCollectionTest, FollowsPagesThatLeadToTheNext) {
    server.On("/channel", HttpAnswer::Xml("<MediaContainer><Video key='/1' ratingKey='1'/>"
                                          "<Directory key='/settings' settings='1'/>"
                                          "<Directory key='/channel/next' paging='1'/></MediaContainer>"));
    server.On("/channel/next", HttpAnswer::Xml("<MediaContainer><Video key='/2' ratingKey='2'/></MediaContainer>"));
    const auto firstPage = Await(client->GetContainerAsync("/channel"));
    tiles->Show(Async::Make<IncrementalLoadingPagedContainer>(client, firstPage));
    while (tiles->HasMoreItems()) Await(tiles->LoadMoreItemsAsync());
    EXPECT_EQ(Films(), (std::vector{1, 2}));
    EXPECT_EQ(server.Log().size(), 2);
}
