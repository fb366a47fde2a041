#include "ListPage.h"

#include <App/Controls/Tiles/TileView.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/Navigation/PageFrame.h>
#include <App/Pages/PlayCommands/PlayQueueMenus.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/Shell/BlankPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/PlayQueueEdits.h>
#include <Net/Tracing/RecordingAdapter.h>
#include <StandIn/MediaServer.h>
#include <Support/Places.h>

using namespace Tavu;
using namespace TavuNet;

/// The window with a page whose items are played and queued.
class PlayQueueableDataSourceTest : public WindowTest {
protected:
    void SetUp() override {
        NavigationHelper::RegisterPage<ListPage>(QUrl::fromLocalFile(Fixture("pages/ListPage.qml")));
        for (const auto page : {NavigationPage::VideoPlayerPage, NavigationPage::VideoPlayQueuePage})
            NavigationHelper::RegisterPage({QString::number(int(page)),
                                            QUrl("qrc:/qt/qml/Tavu/App/Views/Shell/BlankPage.qml"), page,
                                            [] { return Async::Make<BlankPage>(); }});
        Start();
    }
    void Connect(const HttpServer& server) {
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
    }

    /// Opens a page with what is below this item.
    void Open(const QString& container, const QString& title) {
        const auto items = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(container));
        const auto item = std::ranges::find(items->Children(), title, &TavuItem::GetTitle);
        ASSERT_NE(item, items->Children().end()) << title.toStdString();
        Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::SeasonPage, *item));
        ASSERT_TRUE(Shows("Play queue"));
    }
    /// Opens the page of the films, after all of them were put into a play queue.
    void OpenQueuedFilms(const HttpServer& server) {
        Connect(server);
        Open("/library/sections", "Movies");
        List().Play(PlayQueueableDataSource::What::Everything);
        ASSERT_TRUE(IsOn(NavigationPage::VideoPlayerPage));
        PageNavigation::Current()->GoBack();
        ASSERT_TRUE(Shows("Play queue"));
    }
    static ListPageDataSource& Data() { return dynamic_cast<ListPage&>(*PageNavigation::Current()).DataSource(); }
    static PageFrame& Frame() { return *dynamic_cast<PageBase&>(*PageNavigation::Current()).Frame(); }
    static PlayQueueableDataSource& List() { return *Data().PlayCommands(); }
    void Choose(std::initializer_list<int> rows) {
        for (const int row : rows) List().Selection().Select(Data().Items()[row].get());
    }
    QStringList LinesOfMenu() {
        Press("Play queue");
        const auto flyout = dynamic_cast<PageBase&>(*PageNavigation::Current()).Chrome().Flyout();
        QStringList lines;
        for (const auto& command : flyout->Lines()) lines << (command->IsEnabled() ? "" : "-") + command->Text();
        flyout->Close();
        return lines;
    }

    static std::shared_ptr<PlayQueue> Queue() {
        return ApplicationPlayQueueManager::Current()->GetPlayQueue(MediaType::Video);
    }
    static QStringList TitlesOf(const TavuContainer::Items& items) {
        QStringList titles;
        for (const auto& item : items) titles << item->GetTitle();
        return titles;
    }
    static bool IsOn(NavigationPage page) {
        return Eventually([page] { return PageNavigation::Current()->Kind() == page; });
    }
};

TEST_F(PlayQueueableDataSourceTest, PlaysExactlyWhatIsChosen) {
    const StandIn::MediaServer server;
    Connect(server);
    Open("/library/sections", "Movies");
    Data().viewType = LibraryViewType::All;
    Choose({4, 1, 7});
    EXPECT_EQ(List().Selection().Count(), 3);
    Press("Play Selected");
    ASSERT_TRUE(IsOn(NavigationPage::VideoPlayerPage));
    const QStringList titles = TitlesOf(Queue()->GetContainer()->Children());
    PageNavigation::Current()->GoBack();
    QStringList expected;
    for (const int row : {1, 4, 7}) expected << Data().Items()[row]->Title();
    EXPECT_EQ(titles, expected);
    EXPECT_FALSE(List().HasSelectedItems()) << "the selection ends with the visit";
}

TEST_F(PlayQueueableDataSourceTest, OffersWhatMakesSense) {
    const StandIn::MediaServer server;
    Connect(server);
    const auto episode = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/metadata/91"));
    Open(episode->Children().front()->Get("grandparentKey") + "/children", "Season 2");
    EXPECT_EQ(LinesOfMenu(),
              (QStringList{"Play", "Play All", "Shuffle", "-Play Next", "-Add to Queue", "Add to Playlist"}))
        << "there is no queue yet";
    Data().viewType = LibraryViewType::All;
    EXPECT_EQ(LinesOfMenu(),
              (QStringList{"Play All", "Shuffle", "-Add to Queue", "Add to Playlist", "Create Smart Playlist"}));
    Choose({0, 1});
    EXPECT_EQ(LinesOfMenu(), (QStringList{"Play Selected", "-Play Selected Next", "-Add Selected to Up Next",
                                          "Add Selected to Playlist"}));
    const auto menuOf = [](int row) {
        QStringList lines;
        for (const auto& command : MakeItemMenu(List(), *Data().Items()[row], true)) lines << command->Text();
        return lines;
    };
    EXPECT_EQ(menuOf(0), (QStringList{"Play", "Select"})) << "adding is for the whole selection now";

    const auto sections = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections"));
    const auto photos = std::ranges::find(sections->Children(), TavuItemType::PhotoSection, &TavuItem::Type);
    Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::SeasonPage, *photos));
    ASSERT_TRUE(Eventually([] { return Data().Items().Count() > 0; }));
    EXPECT_EQ(menuOf(0), (QStringList{"Play", "Play Next", "Add to Up Next", "Select"}))
        << "playlists of photos are listed nowhere";
}

TEST_F(PlayQueueableDataSourceTest, LeavesATrailForCrashReports) {
    const StandIn::MediaServer server;
    Connect(server);
    Open("/library/sections", "Movies");
    const auto reports = RecordingAdapter::Install();
    Press("Play queue");
    Press("Add to Playlist");
    List().CreateSmartPlaylist({});
    List().AddItemToPlaylist(*Data().Items()[0], {});
    Choose({1});
    List().AddToPlaylist({});
    EXPECT_EQ(reports->crumbs.filter("[PlayQueueCommandFacet]"),
              (QStringList{"[PlayQueueCommandFacet] - Button tapped",
                           "[PlayQueueCommandFacet] - AddToPlaylist button clicked",
                           "[PlayQueueCommandFacet] - CreateSmartPlaylist button clicked",
                           "[PlayQueueCommandFacet] - AddItemToPlaylist button clicked",
                           "[PlayQueueCommandFacet] - AddSelectedToPlaylist button clicked"}));
}

TEST_F(PlayQueueableDataSourceTest, ChoosesFromTheMenuOfATile) {
    const StandIn::MediaServer server;
    Connect(server);
    Open("/library/sections", "Movies");
    dynamic_cast<PageBase&>(*PageNavigation::Current()).FocusItem(Data().Items()[1].get());
    ASSERT_TRUE(Eventually([&] { return Window().activeFocusItem()->property("index") == 1; }));
    auto* tile = Window().activeFocusItem();
    QTest::keyClick(&Window(), Qt::Key_Menu);
    ASSERT_TRUE(Shows("Select"));
    TakeFinishedPicture("menu-of-a-tile");
    QTest::mouseClick(&Window(), Qt::LeftButton, {}, tile->mapToScene({10, 10}).toPoint());
    EXPECT_TRUE(Eventually([&] { return !IsShown("Select"); })) << "a press beside the menu only closes it";
    EXPECT_EQ(Window().activeFocusItem(), tile);

    QTest::keyClick(&Window(), Qt::Key_Menu);
    Press("Select");
    EXPECT_EQ(List().Selection()[0], Data().Items()[1]);
    Click(*Find(Data().Items()[3]->Title()));
    EXPECT_EQ(List().Selection().Count(), 2) << "from now on a click selects";
    TakePicture(Window(), "commands-of-chosen-items");
    Press("Clear selection");
    EXPECT_FALSE(List().HasSelectedItems());
    EXPECT_TRUE(Eventually([&] { return !IsShown("Clear selection"); }));
    EXPECT_TRUE(Eventually([&] { return qobject_cast<Tile*>(Window().activeFocusItem()); }))
        << "the button that had the focus is gone with the selection";

    List().Selection().Select(Data().Items()[1].get());
    auto* page = dynamic_cast<PageBase*>(PageNavigation::Current());
    EXPECT_TRUE(page->OnBackPress());
    EXPECT_FALSE(List().HasSelectedItems());
    EXPECT_EQ(PageNavigation::Current(), page) << "going back only ends the selection";
}

TEST_F(PlayQueueableDataSourceTest, FindsWhatIsPlayedInTheEndWhereServersDoNot) {
    const StandIn::MediaServer server;
    Connect(server);
    Open("/library/sections", "Movies");
    Data().viewType = LibraryViewType::Folder;
    List().Play(PlayQueueableDataSource::What::Everything);
    ASSERT_TRUE(IsOn(NavigationPage::VideoPlayerPage));
    EXPECT_TRUE(server.Log("POST /playQueues").at(0).target.endsWith("%252Flibrary%252Fsections%252F1%252Fall"));

    const StandIn::MediaServer old({.address = "127.0.0.5"}, {.version = "0.9.8.1"});
    Await(OpenServerAsync(old.Url().toString(), {}));
    Open("/library/sections", "Shows");
    List().Play(PlayQueueableDataSource::What::Everything);
    ASSERT_TRUE(IsOn(NavigationPage::VideoPlayerPage));
    EXPECT_TRUE(Queue()->IsLocal());
    EXPECT_GT(Queue()->ItemCount(), 30);
    for (const auto& item : Queue()->GetContainer()->Children()) EXPECT_TRUE(item->IsEpisodeItem());
}

TEST_F(PlayQueueableDataSourceTest, QueuesWhatIsChosenAndShowsTheQueueOnce) {
    const StandIn::MediaServer server;
    Connect(server);
    Open("/library/sections", "Movies");
    const QStringList films = TitlesOf(Data().Container()->Children());
    List().Play(PlayQueueableDataSource::What::Everything);
    ASSERT_TRUE(IsOn(NavigationPage::VideoPlayerPage));
    PageNavigation::Current()->GoBack();
    ASSERT_TRUE(Shows("Play queue"));

    const int depth = Frame().BackStackDepth();
    Choose({5, 3, 8});
    List().AddSelectedItemsToUpNext(PlayQueueManager::Place::AtTheEnd);
    ASSERT_TRUE(IsOn(NavigationPage::VideoPlayQueuePage));
    EXPECT_EQ(TitlesOf(Queue()->GetContainer()->Children()).mid(0, 5),
              (QStringList{films[0], films[5], films[3], films[8], films[1]}));
    EXPECT_EQ(Frame().BackStackDepth(), depth + 1);

    PageNavigation::Current()->GoBack();
    ASSERT_TRUE(Shows("Play queue"));
    Choose({7, 9});
    List().AddSelectedItemsToUpNext(PlayQueueManager::Place::Next);
    ASSERT_TRUE(IsOn(NavigationPage::VideoPlayQueuePage));
    EXPECT_EQ(TitlesOf(Queue()->GetContainer()->Children()).mid(0, 4),
              (QStringList{films[0], films[7], films[9], films[5]}));
}

TEST_F(PlayQueueableDataSourceTest, SaysOnceWhatFailsUnlessTheUserHasGone) {
    StandIn::MediaServer server;
    OpenQueuedFilms(server);

    server.On("PUT /playQueues/*", HttpAnswer{.status = 500, .late = HttpAnswer::untilReleased});
    const auto progress = dynamic_cast<PageBase&>(*PageNavigation::Current()).ProgressBar();
    for (const bool staysHere : {false, true}) {
        ASSERT_TRUE(Shows("Play queue"));
        server.ClearLog();
        Choose({2, 3, 4});
        List().AddSelectedItemsToUpNext(PlayQueueManager::Place::Next);
        ASSERT_TRUE(Eventually([&] { return server.Log("PUT /playQueues/*").size() == 1; }));
        if (!staysHere) PageNavigation::Current()->GoBack();
        server.Release();
        ASSERT_TRUE(Eventually([&] { return !progress->IsBusy(); }));
        EXPECT_EQ(Dialogs::Current()->Shown() != nullptr, staysHere);
        EXPECT_EQ(server.Log("PUT /playQueues/*").size(), 1) << "the others are not tried";
        if (!staysHere) dynamic_cast<PageBase&>(*PageNavigation::Current()).Frame()->GoForward();
    }
    EXPECT_EQ(List().Selection().Count(), 3) << "the items stay selected for another try";
    Press("OK");
}

TEST_F(PlayQueueableDataSourceTest, AddsEverythingInTheNameOfWhoChoseItThoughAnotherUserTakesOver) {
    StandIn::MediaServer server;
    const auto come = [&](const QString& token) {
        Manager().PrimaryServer()->ActiveConnection()->accessToken = token;
        Manager().Publish();
    };
    OpenQueuedFilms(server);
    come("jane-here");

    server.Disturb("PUT /playQueues/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    server.ClearLog();
    Choose({2, 3, 4});
    List().AddSelectedItemsToUpNext(PlayQueueManager::Place::AtTheEnd);
    ASSERT_TRUE(Eventually([&] { return server.Log("PUT /playQueues/*").size() == 1; }));
    List().AddSelectedItemsToUpNext(PlayQueueManager::Place::AtTheEnd);  // an impatient second press
    EXPECT_TRUE(IsAnyEditWaiting()) << "the program does not end before the changes are sent";
    Manager().SetMyTavuAccount({.accessToken = "mia", .id = 3}, AccountChange::Switched);
    come("mia-here");
    server.EndDisturbances();
    server.Release();
    EXPECT_TRUE(Eventually([] { return !IsAnyEditWaiting(); }));
    const auto additions = server.Log("PUT /playQueues/*");
    EXPECT_EQ(additions.size(), 3);
    for (const auto& addition : additions) EXPECT_TRUE(addition.target.contains("jane-here"));
}
