#include <App/Model/Lists/WindowedItems.h>
#include <Net/Devices/TavuServerManager.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>

#include <QAbstractItemModelTester>

using namespace Tavu;

namespace {

constexpr int allFilms = 5'000;
constexpr auto listedFilms = "/library/sections/5/all?sort=ratingKey";

struct WindowedItemsTest : testing::Test {
    std::shared_ptr<WindowedItems> Make(const QString& listAddress = listedFilms) {
        auto items = Async::Make<WindowedItems>(client, listAddress, [this](const auto& item) {
            ++rows;
            return Async::Make<TavuItemDataSource>(item);
        });
        QObject::connect(items.get(), &FetchedList::incrementalLoadError, &context, [this] { ++errors; });
        return items;
    }
    /// What a view does with the rows that it shows.
    void Look(const WindowedItems& items, int first, int count = 20) {
        for (int row = first; row < first + count; ++row) items.data(items.index(row), ListModel::Item);
    }
    static int FilmAt(const WindowedItems& items, int row) {
        const auto* shown = dynamic_cast<const TavuItemDataSource*>(items.ExistingObjectAt(row));
        return shown && shown->Item() ? shown->Item()->MetadataId().value() : 0;
    }
    std::vector<QByteArray> RequestedWindows() const {
        std::vector<QByteArray> windows;
        for (const auto& request : server.Log("/library/sections/*/all"))
            windows.push_back(request.Header("X-Tavu-Container-Start") + '+' + request.Header("X-Tavu-Container-Size"));
        return windows;
    }

    TavuNet::TavuServerManager serverManager;
    StandIn::MediaServer server{{}, {.films = allFilms}};
    const TavuNet::TavuClient::Pointer client = TavuNet::TavuClient::FromAbsoluteUrl(server.Url().toString());
    int rows = 0;  ///< how many were made
    int errors = 0;
    const QObject context;  ///< disconnects from lists that a running load keeps alive
};

}  // namespace

TEST_F(WindowedItemsTest, HasAllRowsAtOnceAndFetchesThoseThatPeopleLookAt) {
    const auto items = Make();
    const QAbstractItemModelTester rules(items.get());
    Await(items->LoadMoreItemsAsync());
    ASSERT_EQ(items->Count(), allFilms);
    const int firstFilm = FilmAt(*items, 0);
    EXPECT_GT(firstFilm, 0);

    Look(*items, 2'500);
    EXPECT_TRUE(Eventually([&] { return FilmAt(*items, 2'519) == firstFilm + 2'519; }));
    EXPECT_EQ(FilmAt(*items, 2'500), firstFilm + 2'500);
    EXPECT_EQ(RequestedWindows().size(), 2u);
}

TEST_F(WindowedItemsTest, ForgetsWhatPeopleScrolledPast) {
    const auto items = Make();
    Await(items->LoadMoreItemsAsync());
    rows = 0;
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    for (int row = 100; row < 4'900; row += 20) Look(*items, row);
    EXPECT_TRUE(Eventually([&] { return RequestedWindows().size() == 2; }));
    for (int row = 1'000; row < 4'900; row += 20) Look(*items, row);
    server.EndDisturbances();
    server.Release();
    EXPECT_TRUE(Eventually([&] { return FilmAt(*items, 4'899) > 0; }));
    EXPECT_LE(RequestedWindows().size(), 4u);
}

TEST_F(WindowedItemsTest, LeavesARequestThatHangsWhenPeopleScrollOn) {
    Async::ManualClock clock;
    const auto items = Make();
    Await(items->LoadMoreItemsAsync());
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Look(*items, 1'000);
    ASSERT_TRUE(Eventually([&] { return RequestedWindows().size() == 2; }));
    server.EndDisturbances();
    Look(*items, 3'000);
    clock.Advance(std::chrono::seconds(1));
    EXPECT_TRUE(Eventually([&] { return FilmAt(*items, 3'019) > 0; }));
    EXPECT_EQ(errors, 0);
    EXPECT_EQ(FilmAt(*items, 1'000), 0);
    server.Release();
}

TEST_F(WindowedItemsTest, WaitsForARangeFromASlowServer) {
    Async::ManualClock clock;
    const auto items = Make();
    Await(items->LoadMoreItemsAsync());
    Look(*items, 2'500);  // after a jump, so the rows before it are missing
    ASSERT_TRUE(Eventually([&] { return FilmAt(*items, 2'519) > 0; }));
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto range = items->LoadRowsAsync(2'500, 2'700, {});
    ASSERT_TRUE(Eventually([&] { return RequestedWindows().size() == 3; }));
    server.EndDisturbances();
    clock.Advance(std::chrono::seconds(1));
    server.Release();
    Await(range);
    EXPECT_EQ(RequestedWindows().size(), 4u);  // none twice
}

TEST_F(WindowedItemsTest, WaitsForASlowServerWhilePeopleLookAtWhatItSends) {
    Async::ManualClock clock;
    const auto items = Make();
    Await(items->LoadMoreItemsAsync());
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    items->rowsInView = 20;
    items->endOfView = 2'520;
    Look(*items, 2'500);
    ASSERT_TRUE(Eventually([&] { return RequestedWindows().size() == 2; }));
    Look(*items, 2'520, 40);  // a view prepares more tiles than it shows
    clock.Advance(std::chrono::seconds(1));
    server.EndDisturbances();
    server.Release();
    EXPECT_TRUE(Eventually([&] { return FilmAt(*items, 2'559) > 0; }));
    EXPECT_EQ(RequestedWindows()[2], "2539+60");  // not again what was under way
}

TEST_F(WindowedItemsTest, GoesOnAfterAFailure) {
    const auto items = Make();
    Await(items->LoadMoreItemsAsync());
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Look(*items, 3'000);
    EXPECT_TRUE(Eventually([&] { return errors == 1; }));
    EXPECT_EQ(items->Count(), allFilms);
    server.EndDisturbances();
    Await(items->LoadMoreItemsAsync());
    EXPECT_GT(FilmAt(*items, 3'019), 0);

    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Look(*items, 2'000);
    EXPECT_TRUE(Eventually([&] { return errors == 2; }));
    server.EndDisturbances();
    items->GoOnLater();
    Look(*items, 2'020);
    EXPECT_TRUE(Eventually([&] { return FilmAt(*items, 2'000) > 0 && FilmAt(*items, 2'039) > 0; }));
}

TEST_F(WindowedItemsTest, KeepsItsPlaceWhenTheServerHasOtherItems) {
    const auto items = Make();
    const QAbstractItemModelTester rules(items.get());
    Await(items->LoadMoreItemsAsync());
    Look(*items, 1'000);
    EXPECT_TRUE(Eventually([&] { return FilmAt(*items, 1'010) > 0; }));
    const int film = FilmAt(*items, 1'010);
    const auto* row = items->ExistingObjectAt(1'010);

    // An item that is deleted here is removed at once, and all others move up.
    Await(client->DeleteAsync("/library/metadata/" + QString::number(FilmAt(*items, 5))));
    items->RemoveItem(5);
    EXPECT_EQ(items->Count(), allFilms - 1);
    EXPECT_EQ(items->ExistingObjectAt(1'009), row);

    // An item that another device has deleted goes with the next refresh.
    Await(client->DeleteAsync("/library/metadata/" + QString::number(FilmAt(*items, 1))));
    Await(items->RefreshAsync({}));
    EXPECT_EQ(items->Count(), allFilms - 2);
    Look(*items, 1'000);
    EXPECT_TRUE(Eventually([&] { return FilmAt(*items, 1'008) == film; }));
}

TEST_F(WindowedItemsTest, GoesOnWhenTheListEndsBeforeWhatPeopleLookAt) {
    const auto items = Make("/library/sections/1/all");
    const QAbstractItemModelTester rules(items.get());
    bool isRefuted = false;
    QObject::connect(items.get(), &WindowedItems::windowsRefuted, &context, [&] { isRefuted = true; });
    Await(items->LoadMoreItemsAsync());
    const int count = items->Count();
    items->rowsInView = 3;
    items->endOfView = count;
    const int film = FilmAt(*items, count - 1);
    for (int row = 0; row < count - 5; ++row)
        Await(client->DeleteAsync("/library/metadata/" + QString::number(FilmAt(*items, row))));
    Await(items->RefreshAsync({}));
    EXPECT_FALSE(isRefuted);
    EXPECT_EQ(items->Count(), 5);
    EXPECT_EQ(FilmAt(*items, 4), film);
}

TEST_F(WindowedItemsTest, TellsOfAServerThatSendsOtherWindows) {
    server.On("/short",
              HttpAnswer::Xml(R"(<MediaContainer totalSize="500"><Video type="movie" key="/1"/></MediaContainer>)"));
    server.On("/whole", HttpAnswer::Xml(R"(<MediaContainer><Video type="movie" key="/1"/></MediaContainer>)"));
    bool isRefuted = false;
    const auto items = Make("/short");
    QObject::connect(items.get(), &WindowedItems::windowsRefuted, &context, [&] { isRefuted = true; });
    Await(items->LoadMoreItemsAsync());
    EXPECT_TRUE(isRefuted);
    EXPECT_EQ(items->Count(), 0);

    const QByteArray films = QByteArray(R"(<Video type="movie" key="/1"/>)").repeated(60);
    server.On("/endless", HttpAnswer::Xml(R"(<MediaContainer totalSize="2000000000">)" + films + "</MediaContainer>"));
    const auto endless = Make("/endless");
    Await(endless->LoadMoreItemsAsync());
    EXPECT_EQ(endless->Count(), 0);

    const auto whole = Make("/whole");  // an old server sends everything
    Await(whole->LoadMoreItemsAsync());
    EXPECT_EQ(whole->Count(), 1);
}

TEST_F(WindowedItemsTest, AsksForWhatLiesAroundThePeopleView) {
    using Window = WindowedItems::Window;
    const auto items = Make();
    Await(items->LoadMoreItemsAsync());  // the first 60
    EXPECT_EQ(RequestedWindows(), std::vector<QByteArray>{"0+60"});
    EXPECT_EQ(items->FindWindow(59, 20), std::nullopt);
    EXPECT_EQ(items->FindWindow(60, 20), (Window{60, 60}));        // rows that are there end the window
    EXPECT_EQ(items->FindWindow(2'500, 20), (Window{2'440, 80}));  // two screens back, and one more on both sides
    EXPECT_EQ(items->FindWindow(allFilms - 1, 20), (Window{4'939, 61}));
}
