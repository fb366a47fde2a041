#include <App/Controls/Tiles/TileView.h>
#include <App/Model/Lists/ItemRows.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Popups/Toast.h>
#include <App/Views/Account/SignInMyTavuPopup.h>
#include <App/Views/Home/MainPage.h>
#include <App/Views/Library/SectionPage.h>
#include <App/Views/Settings/PreferencesPageDataSource.h>
#include <App/Views/Shell/TavuShell.h>
#include <App/Views/Status/StatusPage.h>
#include <App/WindowTest.h>
#include <Foundation/Library/ItemActions.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Process.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Http/TavuClient.h>
#include <Net/Library/ItemOperationClient.h>
#include <Platform/Storage/SettingsStore.h>
#include <StandIn/AccountService.h>
#include <StandIn/MediaServer.h>
#include <Support/CameraFolder.h>
#include <Support/FakeNetwork.h>

using namespace Tavu;
using namespace std::chrono_literals;

/// A home page that has one row with one film.
constexpr auto snow = R"(<MediaContainer size="1"><Hub hubIdentifier="home.movies" title="New" type="movie" size="1">
    <Video ratingKey="9" key="/library/metadata/9" type="movie" title="Snow"/></Hub></MediaContainer>)";

/// The application with a server, beginning at the home page.
class HomePage : public WindowTest {
protected:
    void SetUp() override { Start(); }

    void Open() {
        Await(OpenServerAsync(server->Url().toString(), {}));
        LaunchShell();
        ASSERT_TRUE(Eventually([&] { return IsShown("Continue watching"); }));
    }
    TavuShell& Shell() { return dynamic_cast<TavuShell&>(*Interface().RootFrame().CurrentPage()); }
    MainPageDataSource& Data() { return dynamic_cast<MainPage&>(*PageNavigation::Current()).DataSource(); }
    QStringList Titles() {
        QStringList titles;
        for (const auto& hub : Data().Rows())
            for (const auto& tile : hub->Tiles()) titles << tile->Title();
        return titles;
    }
    void TakePictureAt(QSize size, const QString& name) {
        Window().resize(size);
        TakeFinishedPicture(name);
    }

    std::unique_ptr<StandIn::MediaServer> server = std::make_unique<StandIn::MediaServer>();
};

TEST_F(HomePage, MarksNoTileBelowAHiddenPointerForWhoUsesTheKeys) {
    program->process.preferences->AutoHideMouseCursor.Set(true);
    Open();
    const auto isAnyMarked = [&] {
        return std::ranges::any_of(FindItems<Tile>(*Window().contentItem()), &Tile::IsHovered);
    };
    int distance = 0;
    ASSERT_TRUE(Eventually([&] {  // the rows may still move
        const auto* tile = FindItems<Tile>(*Window().contentItem())[0];
        const QPointF middle = tile->mapToScene(tile->boundingRect().center());
        QTest::mouseMove(&Window(), middle.toPoint() + QPoint(++distance % 9, 0));
        return isAnyMarked();
    }));
    program->clock.Advance(3s);
    ASSERT_TRUE(Eventually([&] { return Window().cursor().shape() == Qt::BlankCursor; }));
    EXPECT_TRUE(Eventually(isAnyMarked)) << "a click would still go there";
    QTest::keyClick(&Window(), Qt::Key_Down);
    EXPECT_FALSE(isAnyMarked());
}

TEST_F(HomePage, ShowsTheShelvesInEveryWindow) {
    Open();
    EXPECT_TRUE(Eventually([&] { return IsShown("Movies") && IsShown("Playlists"); }));
    TakePictureAt({1440, 900}, "home");
    TakePictureAt({420, 800}, "home-narrow");
    TakePictureAt({900, 700}, "home-medium");
    const auto place = [&](const char* text) { return Find(text)->mapToScene({}).x(); };
    EXPECT_EQ(place("The Varne Inquiry"), place("Continue watching")) << "the row begins below its heading";
}

TEST_F(HomePage, ChangesWhatChangedAndNothingElse) {
    Open();
    const auto* row = Data().Rows()[0].get();
    const auto* tile = row->Tiles()[1].get();
    const double progress = tile->ItemProgress()->ProgressRatio();
    EXPECT_GT(progress, 0);
    emit program->process.events.itemRated(tile->Item(), 9);
    EXPECT_EQ(tile->Item()->Rating(), 9);

    server->ClearLog();
    emit program->process.events.itemViewed(tile->Item(), std::chrono::minutes(1));
    EXPECT_LT(tile->ItemProgress()->ProgressRatio(), progress);
    EXPECT_TRUE(Eventually([&] { return !server->Log("/hubs").empty(); })) << "the server may have another order now";
    EXPECT_TRUE(Eventually([&] { return tile->ItemProgress()->ProgressRatio() == progress; }))
        << "the progress that the server has";
    EXPECT_EQ(Data().Rows()[0].get(), row);
    EXPECT_EQ(row->Tiles()[1].get(), tile);
}

TEST_F(HomePage, ShowsNothingOfADeletedShow) {
    Open();
    ASSERT_TRUE(Titles().contains("The Varne Inquiry")) << "one of its episodes has a tile";
    const auto shows = Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/2/all"));
    const auto show = *std::ranges::find(shows->Children(), "The Varne Inquiry", &TavuNet::TavuItem::GetTitle);
    Await(TavuNet::ItemOperationClient(show).DeleteAsync());
    server->ClearLog();
    emit program->process.events.itemDeleted(show);
    EXPECT_FALSE(Titles().contains("The Varne Inquiry"));
    EXPECT_TRUE(Eventually([&] { return !server->Log("/hubs").empty(); })) << "other items may take its place";
}

/// The program for the camera upload has created a library while the window was closed.
TEST_F(HomePage, HasALibraryInItsMenuThatWasMadeSinceTheLastRun) {
    Open();
    ASSERT_TRUE(Shows("Photos"));
    const auto made = Await(TavuNet::TavuClient::FromPrimaryServer()->PostContainerAsync(
        "/library/sections?name=Quay&type=photo&agent=com.tavuapp.agents.none", {}, {}));
    program->process.preferences->CameraUploadServerUuid.Set(Manager().PrimaryServer()->id);
    const QString setting = program->process.preferences->CameraUploadSectionId.key;
    program.reset();
    Platform::SettingsStore(Platform::ConfigFolder() + "/settings.db")
        .Set("Local", setting, made->Children().front()->Get("key"));
    program.emplace();
    Await(program->process.RestoreAsync());
    ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
    EXPECT_TRUE(Shows("Quay"));
}

/// When playback went on to the next episodes by itself, those had no tile here.
TEST_F(HomePage, KnowsOnReturnWhatWasWatched) {
    Open();
    Press("Movies");
    ASSERT_TRUE(Eventually([&] { return PageNavigation::Current()->Kind() == NavigationPage::MovieSectionPage; }));
    const auto client = TavuNet::TavuClient::FromPrimaryServer();
    const auto seen =
        TavuNet::TavuContainer::FromXml(client, "/", "<MediaContainer><Video ratingKey='999'/></MediaContainer>");
    emit program->process.events.itemWatched(seen->Children().front(), 1);
    server->ClearLog();
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Eventually([&] { return !server->Log("/hubs").empty(); }));
}

TEST_F(HomePage, KnowsWhatWasWatchedWhileItLoaded) {
    Open();
    const auto findFilm = [&]() -> const HubDetailedItemDataSource* {
        for (const auto& hub : Data().Rows())
            for (const auto& tile : hub->Tiles())
                if (tile->Title() == "Dust Choir") return tile.get();
        return nullptr;
    };
    ASSERT_TRUE(findFilm()->ItemProgress()->UnwatchedFlagVisibility());
    server->ClearLog();
    server->Disturb("/hubs", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto refresh = Data().RefreshStateAsync(PageRefreshReason::FullRefresh);
    ASSERT_TRUE(Eventually([&] { return !server->Log("/hubs").empty(); }));
    server->EndDisturbances();
    Await(SetItemWatchedAsync(findFilm()->Item(), true));
    QTest::qWait(300);  // no event shows that nothing is sent
    EXPECT_EQ(server->Log("/hubs").size(), 1u) << "or marking many items would begin the request anew for each";
    server->Release();
    ASSERT_TRUE(Eventually([&] { return refresh.IsDone(); }));
    EXPECT_TRUE(Eventually([&] { return !findFilm()->ItemProgress()->UnwatchedFlagVisibility(); }));
    EXPECT_EQ(server->Log("/hubs").size(), 2u);
}

TEST_F(HomePage, TakesTheKeyboardToATile) {
    Open();
    const auto tile = Data().Rows()[3]->Tiles()[2];
    dynamic_cast<MainPage*>(PageNavigation::Current())->FocusItem(tile.get());
    EXPECT_TRUE(
        Eventually([&] { return Window().activeFocusItem()->property("item").value<QObject*>() == tile.get(); }));
}

/// The page that is opened folds the menu, so it is wider than the home page.
TEST_F(HomePage, IsFoundAgainWithARowAtItsEnd) {
    Open();
    Window().resize(1366, 768);
    ASSERT_TRUE(Eventually([&] { return Window().contentItem()->width() == 1366; }));
    const auto tiles = [&] {
        const QQuickItem* row = Find("Continue watching");
        while (!row->property("tiles").isValid()) row = row->parentItem();
        return row->property("tiles").value<TileView*>();
    };
    const auto scroller = [&] { return tiles()->parentItem()->parentItem(); };
    Window().grabWindow();
    const double end = scroller()->property("last").toDouble();
    ASSERT_GT(end, 200);
    scroller()->setProperty("contentX", end);
    Window().grabWindow();
    Click(*tiles()->TileAt(tiles()->Model()->Count() - 1));
    ASSERT_TRUE(Eventually([&] { return !IsShown("Continue watching"); }));
    QTest::keyClick(&Window(), Qt::Key_Backspace);
    ASSERT_TRUE(Shows("Continue watching"));
    EXPECT_TRUE(Eventually([&] { return scroller()->property("contentX").toDouble() == end; }));
}

TEST_F(HomePage, LeadsBackToWhatWasWatchedLast) {
    std::vector films{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    const auto toXml = [](int film) {
        return QString("<Video type='movie' ratingKey='%1' key='/library/metadata/%1' title='Film %1'/>").arg(film);
    };
    const auto answer = [&] {
        QString row;
        for (const int film : films) row += toXml(film);
        const QString others = toXml(101) + toXml(102) + toXml(103);
        server->On("/hubs", HttpAnswer::Xml(("<MediaContainer><Hub hubIdentifier='home.continue' type='movie' "
                                             "title='Continue watching'>" +
                                             row + "</Hub><Hub hubIdentifier='home.movies' type='movie' title='New'>" +
                                             others + "</Hub></MediaContainer>")
                                                .toUtf8()));
    };
    const auto tiles = [&](const char* heading) {
        const QQuickItem* row = Find(heading);
        while (!row->property("tiles").isValid()) row = row->parentItem();
        return row->property("tiles").value<TileView*>();
    };
    const auto focused = [&] {
        const auto* tile = Window().activeFocusItem()->property("item").value<QObject*>();
        return tile ? tile->property("title").toString() : QString();
    };
    answer();
    Open();
    const struct {
        const char* what;
        const char* row;
        int tile;     ///< had the focus
        int watched;  ///< 0 for none
        Qt::Key wayBack;
        const char* expected;
    } cases[] = {
        {"a new film, and Home", "Continue watching", 0, 21, Qt::Key_F12, "Film 21"},
        {"a new film", "Continue watching", 9, 22, Qt::Key_Escape, "Film 22"},
        {"a film of the row", "Continue watching", 9, 3, Qt::Key_Escape, "Film 3"},
        {"a new film, from another row", "New", 1, 23, Qt::Key_Escape, "Film 102"},
        {"nothing", "Continue watching", 9, 0, Qt::Key_Escape, "Film 7"},
    };
    for (const auto& [what, row, tile, watched, wayBack, expected] : cases) {
        SCOPED_TRACE(what);
        tiles(row)->SetCurrentIndex(tile);
        tiles(row)->CurrentTile()->forceActiveFocus();
        Window().grabWindow();
        Press("Movies");
        ASSERT_TRUE(Eventually([&] { return !IsShown("Continue watching"); }));
        if (watched) {
            std::erase(films, watched);
            films.insert(films.begin(), watched);
            answer();
            const auto client = TavuNet::TavuClient::FromPrimaryServer();
            const QString played = "<MediaContainer>" + toXml(watched) + "</MediaContainer>";
            emit program->process.events.itemViewed(
                TavuNet::TavuContainer::FromXml(client, "/", played.toUtf8())->Children().front(), 10min);
        }
        QTest::keyClick(&Window(), wayBack);
        ASSERT_TRUE(Shows("Continue watching"));
        EXPECT_TRUE(Eventually([&] { return Titles().front() == QString("Film %1").arg(films.front()); }));
        EXPECT_TRUE(Eventually([&] { return focused() == expected; })) << focused().toStdString();
        const auto* scroller = tiles("Continue watching")->parentItem()->parentItem();
        if (watched)
            EXPECT_TRUE(Eventually([&] { return scroller->property("contentX") == scroller->property("begin"); }));
    }
}

TEST_F(HomePage, KnowsOnReturnOfAFilmThatWasOnlyBegun) {
    Open();
    Press("Movies");
    ASSERT_TRUE(Eventually([] { return PageNavigation::Current()->Kind() == NavigationPage::MovieSectionPage; }));
    emit program->process.events.playRequested();
    server->On("/hubs", HttpAnswer::Xml(snow));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Eventually([&] { return Titles() == QStringList{"Snow"}; }));
}

TEST_F(HomePage, GoesToTheNextServer) {
    StandIn::MediaServer cabin({.address = "127.0.0.3"}, {.name = "Cabin"});
    cabin.On("/hubs", HttpAnswer::Xml(R"(<MediaContainer size="1"><Hub hubIdentifier="home.movies" title="In the cabin"
        type="movie" size="1"><Video ratingKey="9" key="/library/metadata/9" type="movie" title="Snow"/></Hub></MediaContainer>)"));
    Await(OpenServerAsync(cabin.Url().toString(), {}));
    Open();
    const auto pressKey = [&] { QTest::keyClick(&Window(), Qt::Key_S, Qt::ControlModifier | Qt::ShiftModifier); };
    Window().resize(420, 800);
    ASSERT_TRUE(Eventually([&] { return Window().contentItem()->width() == 420 && !IsShown("Movies"); }));
    Click(*Find("Menu"));
    pressKey();
    EXPECT_EQ(Manager().PrimaryServer()->name, "Attic") << "the menu lies over the page, whose shortcuts do not work";
    Window().resize(1440, 900);
    ASSERT_TRUE(Eventually([&] { return Window().contentItem()->width() == 1440; }));
    pressKey();
    EXPECT_TRUE(Eventually([&] { return IsShown("This device"); }));
    pressKey();
    EXPECT_TRUE(Eventually([&] { return IsShown("In the cabin"); }));
    EXPECT_EQ(Titles(), QStringList{"Snow"});
    EXPECT_TRUE(IsShown("Cabin"));
}

TEST_F(HomePage, SaysThatThereIsNoServerAndComesBack) {
    Open();
    const QUrl address = server->Url();
    server.reset();
    Click(*Find("Refresh"));
    ASSERT_TRUE(Eventually([&] { return IsShown("Can’t reach Attic"); }));
    TakePicture(Window(), "home-no-connection");
    EXPECT_EQ(Window().activeFocusItem()->property("text"), "Refresh");

    auto* shell = dynamic_cast<TavuShell*>(Interface().RootFrame().CurrentPage());
    shell->ShowPrimaryServerList();
    const auto isAtServer = [&] { return Window().activeFocusItem()->property("title") == "Attic"; };
    ASSERT_TRUE(Eventually(isAtServer));
    EXPECT_TRUE(IsShown("Offline"));
    const auto isSearching = [&] { return shell->DataSource().Refresh().IsSearching(); };
    shell->RefreshPage();
    ASSERT_TRUE(Eventually(isSearching));
    EXPECT_TRUE(IsShown("Can’t reach Attic")) << "the message stays during the search";
    ASSERT_TRUE(Eventually([&] { return !isSearching(); }));
    EXPECT_TRUE(IsShown("Can’t reach Attic"));
    EXPECT_TRUE(isAtServer()) << "the focus stays in the list of servers";
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_EQ(Window().activeFocusItem()->property("text"), "Refresh");

    server = std::make_unique<StandIn::MediaServer>(HttpServer::Place{.port = quint16(address.port())});
    QTest::keyClick(&Window(), Qt::Key_Return);
    ASSERT_TRUE(Eventually([&] { return IsShown("Continue watching"); }));

    emit dynamic_cast<MainPage&>(*PageNavigation::Current()).Chrome().searchBoxRequested();
    Type("ove");
    server.reset();
    shell->RefreshPage();
    ASSERT_TRUE(Eventually([&] { return IsShown("Can’t reach Attic"); }));
    EXPECT_EQ(Window().activeFocusItem()->property("text"), "ove") << "the focus stays in the search box";
}

TEST_F(HomePage, SaysWhoseMediaIsOnThisDevice) {
    const StandIn::AccountService account;
    UseAccountService(account);
    Start();
    Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", TavuNet::MyTavuSession::PinLock::Open, 15s));
    auto& preferences = *program->process.preferences;
    preferences.SyncCurrentUserId.Set(1002);
    preferences.SyncCurrentUsername.Set("Tom");
    Manager().SetPrimaryServer(Manager().SelfServer());
    LaunchShell();
    EXPECT_TRUE(Shows("Synced by Tom"));
    EXPECT_FALSE(IsShown("Media you sync appears here."));
}

TEST_F(HomePage, OffersToSignInWhereThereIsOnlyThisDeviceWithoutMedia) {
    const HttpServer account({.address = "127.0.0.3"});
    UseAccountService(account);
    Start();
    LaunchShell();
    ASSERT_TRUE(Shows("Home"));
    QTest::keyClick(&Window(), Qt::Key_S, Qt::ControlModifier | Qt::ShiftModifier);
    ASSERT_TRUE(Shows("Nothing on this device yet"));
    TakePictureAt({1440, 900}, "home-this-device");
    EXPECT_FALSE(IsShown("Select a library entry from the navigation menu to view content"))
        << "the menu has no libraries";
    Press("Sign in");
    EXPECT_TRUE(Eventually([] { return PopupHost::Current()->Find<SignInMyTavuPopup>() != nullptr; }));
}

TEST_F(HomePage, DoesNotTakeLocalPhotosForAServer) {
    const CameraFolder pictures;
    pictures.Add("Beach.jpg", "photo");
    Start();
    LaunchShell();
    Manager().RevertToSelfServer();
    ASSERT_TRUE(Shows("No server found"));
    Press("Local Photos");
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->Kind() != NavigationPage::Home; }));
    EXPECT_TRUE(Eventually([&] { return !IsShown("No server found"); }));
    PageNavigation::Current()->GoBack();
    ASSERT_TRUE(Shows("No server found"));
    TakePictureAt({1440, 900}, "home-local-photos");
    Press("Add a server");
    EXPECT_TRUE(Shows("Add a new server"));
    QTest::keyClick(&Window(), Qt::Key_Escape);

    Manager().SetPrimaryServer(Manager().SelfServer());
    EXPECT_TRUE(Shows("Select a library entry from the navigation menu to view content"));
    EXPECT_FALSE(IsShown("No server found")) << "the user has chosen this device";
}

TEST_F(HomePage, DoesNotTakeAFailedListOfServersForAnEmptyOne) {
    const StandIn::AccountService account;
    UseAccountService(account);
    Start();
    LaunchShell();
    program->finder->accountList = TavuNet::AccountListState::Missing;
    Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", TavuNet::MyTavuSession::PinLock::Open, 1min));
    Manager().RevertToSelfServer();
    ASSERT_TRUE(Shows("Can’t load your servers"));
    EXPECT_FALSE(IsShown("No server found"));
    TakePictureAt({1440, 900}, "home-no-list");

    program->finder->accountList = TavuNet::AccountListState::Loaded;
    Manager().BeginServerDiscovery().reset();
    EXPECT_TRUE(Shows("No server found"));
}

TEST_F(HomePage, SaysAtOnceThatItsServerIsAway) {
    Open();
    ASSERT_TRUE(Eventually([&] { return Shell().DataSource().Refresh().PageState() == ShellRefresh::State::Normal; }));
    const auto search = program->finder->search.emplace();
    server.reset();
    Click(*Find("Refresh"));
    EXPECT_TRUE(Shows("Can’t reach Attic")) << "it does not wait for the end of the search";
    search.Set();
}

TEST_F(HomePage, IsThereAsSoonAsItsServerIs) {
    Open();
    const auto search = program->finder->search.emplace();
    server->Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Click(*Find("Refresh"));
    ASSERT_TRUE(Shows("Can’t reach Attic"));
    server->EndDisturbances();
    using enum TavuNet::TavuDevice::TestUntil;
    Await(Manager().PrimaryServer()->TryTestConnectionsAsync(TavuNet::TestForce::Always, AllAreDone, {}));
    EXPECT_TRUE(Eventually([&] { return Shell().DataSource().Refresh().PageState() == ShellRefresh::State::Normal; }))
        << "it does not wait for the end of the search";
    search.Set();
}

TEST_F(HomePage, CatchesUpOnARefreshWhileTheUserWasElsewhere) {
    Open();
    Press("Movies");
    ASSERT_TRUE(Eventually([&] { return PageNavigation::Current()->Kind() == NavigationPage::MovieSectionPage; }));
    Await(Shell().DataSource().Refresh().RefreshStateAsync(PageRefreshReason::FullRefresh));
    server->On("/hubs", HttpAnswer::Xml(snow));
    PageNavigation::Current()->GoBack();
    EXPECT_TRUE(Eventually([&] { return Titles() == QStringList{"Snow"}; }));
}

TEST_F(HomePage, CatchesUpOnARefreshThatFoundNoServer) {
    Open();
    server->ClearLog();
    server->Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Click(*Find("Refresh"));
    ASSERT_TRUE(Shows("Can’t reach Attic"));
    ASSERT_TRUE(Eventually([&] { return !server->Log("/").empty(); }));
    server->On("/hubs", HttpAnswer::Xml(snow));
    server->EndDisturbances();
    server->ClearLog();
    program->clock.Advance(std::chrono::seconds(5));
    EXPECT_TRUE(Eventually([&] { return Titles() == QStringList{"Snow"}; }));
    QTest::qWait(300);  // there is no event when no further request follows
    EXPECT_LE(server->Log("/hubs").size(), 2) << "the second when it came up just as a run ended";
}

TEST_F(HomePage, KnowsOnReturnThatItsServerIsBack) {
    Open();
    ASSERT_TRUE(Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::MusicPlayerPage, {})));
    const auto connection = Manager().PrimaryServer()->ActiveConnection();
    connection->SetConnectionState(TavuNet::ConnectionState::Unavailable);
    PageNavigation::Current()->GoBack();
    EXPECT_TRUE(Eventually([&] { return IsShown("Continue watching") && !IsShown("Can’t reach Attic"); }));

    server->Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    connection->SetConnectionState(TavuNet::ConnectionState::Unavailable);
    ASSERT_TRUE(Shows("Can’t reach Attic"));
    server->EndDisturbances();
    program->clock.Advance(std::chrono::seconds(5));
    EXPECT_TRUE(Eventually([&] { return !IsShown("Can’t reach Attic"); }));
}

TEST_F(HomePage, WaitsForTheServerThatTheUserHasChosenSince) {
    Open();
    StandIn::MediaServer cabin({.address = "127.0.0.3"}, {.name = "Cabin"});
    const auto lose = [&](StandIn::MediaServer& lost) {
        lost.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
        Manager().PrimaryServer()->ActiveConnection()->SetConnectionState(TavuNet::ConnectionState::Unavailable);
    };
    lose(*server);
    ASSERT_TRUE(Shows("Can’t reach Attic"));
    Await(OpenServerAsync(cabin.Url().toString(), {}));
    ASSERT_TRUE(Shows("Continue watching"));
    lose(cabin);
    ASSERT_TRUE(Shows("Can’t reach Cabin"));
    cabin.EndDisturbances();
    program->clock.Advance(std::chrono::seconds(5));
    EXPECT_TRUE(Eventually([&] { return !IsShown("Can’t reach Cabin"); }));
}

TEST_F(HomePage, ReturnsToTheUsersServerFromWhateverStoodIn) {
    StandIn::MediaServer barn({.address = "127.0.0.3"}, {.name = "Barn"});
    Await(OpenServerAsync(barn.Url().toString(), {}));
    Open();
    const auto attic = Manager().PrimaryServer();
    const auto lose = [&] {
        server->Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
        attic->ActiveConnection()->SetConnectionState(TavuNet::ConnectionState::Unavailable);
        ASSERT_TRUE(Shows("Can’t reach Attic"));
    };
    const auto comesBack = [&] {
        server->EndDisturbances();
        attic->ActiveConnection()->SetConnectionState(TavuNet::ConnectionState::Available);
        return Eventually([&] { return Manager().PrimaryServer() == attic && IsShown("Continue watching"); });
    };
    lose();
    Manager().SelectBestPrimaryServer();  // as after a search for servers
    EXPECT_TRUE(Shows("Can’t reach Attic. Showing Barn until it’s back."));
    barn.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Manager().PrimaryServer()->ActiveConnection()->SetConnectionState(TavuNet::ConnectionState::Unavailable);
    EXPECT_TRUE(comesBack());

    lose();
    EXPECT_FALSE(IsShown("Browse this device")) << "nothing is synced to this device";
    SyncStorage::Current()->SetUsedSyncStorageSpace(1000);
    Shell().RefreshPage();
    Press("Browse this device");
    EXPECT_TRUE(Shows("Attic will appear as soon as it’s available."));
    EXPECT_TRUE(comesBack());
}

TEST_F(HomePage, SaysThatTheUsersServerHasRefusedAccess) {
    const StandIn::MediaServer barn({.address = "127.0.0.3"}, {.name = "Barn"});
    Await(OpenServerAsync(barn.Url().toString(), {}));
    Open();
    const auto attic = Manager().PrimaryServer();
    server->Disturb("/**", [](HttpAnswer& answer) { answer = {.status = 401}; });
    attic->ActiveConnection()->SetConnectionState(TavuNet::ConnectionState::Unavailable, nullptr,
                                                  TavuNet::WrongAnswer::Refused);
    EXPECT_TRUE(Eventually([&] {
        Manager().SelectBestPrimaryServer();  // as after a search for servers
        return IsShown("Attic refused access. Showing Barn.");
    }));
}

TEST_F(HomePage, LeadsBackToASectionWithoutAskingTheServer) {
    Open();
    ASSERT_TRUE(Shows("Movies"));
    const auto films = Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all"));
    ASSERT_TRUE(
        Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::MoviePage, films->Children().front())));
    const auto trail = [] { return &dynamic_cast<PageBase*>(PageNavigation::Current())->Chrome().Trail(); };
    ASSERT_TRUE(Eventually([&] { return trail()->Titles().size() == 2 && trail()->Titles()[0] == "Movies"; }));
    server->ClearLog();
    trail()->GoTo(0);
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->Kind() == NavigationPage::MovieSectionPage; }));
    EXPECT_TRUE(server->Log("/library/sections").empty());
}

TEST_F(HomePage, FindsTheServerOfTheHomeAgainForAnotherUser) {
    Manager().SetMyTavuAccount({.accessToken = "ada", .id = 1}, TavuNet::AccountChange::SignedIn);
    Await(OpenServerAsync(server->Url().toString(), {}));
    Manager().SetMyTavuAccount({.accessToken = "ben", .id = 2}, TavuNet::AccountChange::Switched);
    ASSERT_FALSE(Manager().PrimaryServer());
    ASSERT_FALSE(Manager().PrimaryServerId().isEmpty());
    LaunchShell();
    ASSERT_TRUE(Eventually([&] { return IsShown("No server found"); }));
    Await(OpenServerAsync(server->Url().toString(), {}));
    EXPECT_TRUE(Eventually([&] { return IsShown("Continue watching"); }));
    EXPECT_TRUE(Shows("Attic")) << "the menu shows the name of the server";
}

TEST_F(HomePage, KeepsNothingOfTheFormerUser) {
    using enum TavuNet::AccountChange;
    const TavuNet::MyTavuAccount ada{.accessToken = "ada", .id = 1},
        mia{.accessToken = "mia", .id = 3, .isRestricted = true};
    const struct {
        TavuNet::MyTavuAccount next;
        TavuNet::AccountChange change;
    } ends[] = {{mia, Switched}, {{}, SignedOut}};
    for (const auto& [next, change] : ends) {
        server->EndDisturbances();
        Manager().SetMyTavuAccount(ada, SignedIn);
        Await(OpenServerAsync(server->Url().toString(), {}));
        if (Interface().IsShowingSplashPage()) LaunchShell();
        ASSERT_TRUE(Shows("Movies") && Shows("Watch Later"));
        Press("Movies");
        ASSERT_TRUE(Eventually([&] { return PageNavigation::Current()->Kind() == NavigationPage::MovieSectionPage; }));
        QTest::keyClick(&Window(), Qt::Key_Escape);
        auto* frame = dynamic_cast<MainPage&>(*PageNavigation::Current()).Frame();
        ASSERT_TRUE(frame->CanGoForward());
        Toast::Show({.content = "Shared to Chirp"});
        ASSERT_TRUE(Shows("Shared to Chirp"));

        server->Disturb("/**", [](HttpAnswer& answer) {
            answer = HttpAnswer::Xml("<MediaContainer/>");  // the next user has no media
            answer.late = HttpAnswer::untilReleased;
        });
        emit frame->CurrentPage()
            ->Chrome()
            .refreshOfAllRequested();  // holds up the next refresh: the old content must go without waiting for it
        Manager().SetMyTavuAccount(next, change);
        EXPECT_EQ(Titles(), QStringList());
        EXPECT_FALSE(frame->CanGoForward());
        EXPECT_FALSE(frame->CanGoBack());
        EXPECT_FALSE(IsShown("Movies"));
        EXPECT_FALSE(IsShown("Watch Later"));
        EXPECT_FALSE(IsShown("Shared to Chirp"));
        server->Release();
    }
    server.reset();
    program.reset();
    QFile session(Platform::DataFolder() + "/_sessionState.xml");
    ASSERT_TRUE(session.open(QIODevice::ReadOnly));
    EXPECT_FALSE(session.readAll().contains("Movies"));
}

/// The home page does not wait for the search for servers, which may take long.
TEST_F(HomePage, IsThereAgainSoonAfterSomebodySignedOut) {
    Manager().SetMyTavuAccount({.accessToken = "ada", .id = 1}, TavuNet::AccountChange::SignedIn);
    Open();
    const auto isLoaded = [&] { return Shell().DataSource().Refresh().PageState() == ShellRefresh::State::Normal; };
    ASSERT_TRUE(Shows("Movies") && Eventually(isLoaded));
    const auto search = program->finder->search.emplace();
    const auto menus = server->Log("/library/sections").size();
    emit dynamic_cast<MainPage&>(*PageNavigation::Current()).Chrome().refreshOfAllRequested();
    ASSERT_TRUE(Eventually([&] { return server->Log("/library/sections").size() > menus; }) && Eventually(isLoaded));

    Manager().SetMyTavuAccount({}, TavuNet::AccountChange::SignedOut);
    EXPECT_EQ(Titles(), QStringList());
    EXPECT_TRUE(Shows("Continue watching"));
    search.Set();
}

TEST_F(HomePage, HasNoMenuOfTheFormerUserThatComesLate) {
    Await(OpenServerAsync(server->Url().toString(), {}));
    server->Disturb("/library/sections", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto menu = Async::Make<NavBarSectionsDataSource>();
    const auto refresh = menu->RefreshStateAsync({});
    EXPECT_TRUE(Eventually([&] { return !server->Log("/library/sections").empty(); }));
    menu->RemoveSections();
    server->Release();
    EXPECT_TRUE(Eventually([&] { return refresh.IsDone(); }));
    EXPECT_FALSE(menu->HasSections());
}

TEST_F(HomePage, HasItsMenuSoonThoughTheServerFailedAtFirst) {
    Await(OpenServerAsync(server->Url().toString(), {}));
    server->Disturb("/library/sections", [](HttpAnswer& answer) { answer.status = 503; });
    const auto menu = Async::Make<NavBarSectionsDataSource>();
    Await(menu->RefreshStateAsync({}));
    EXPECT_FALSE(menu->HasSections());
    server->EndDisturbances();
    EXPECT_TRUE(Eventually([&] { return menu->HasSections(); }));
}

TEST_F(HomePage, HasItsMenuAsSoonAsTheServerIsBack) {
    Await(OpenServerAsync(server->Url().toString(), {}));
    server->Disturb("/library/sections", [](HttpAnswer& answer) { answer.hangsUp = true; });
    program->clock.Stop();  // only the server's return ends the pause
    const auto menu = Async::Make<NavBarSectionsDataSource>();
    Await(menu->RefreshStateAsync({}));
    const auto connection = Manager().PrimaryServer()->ActiveConnection();
    connection->SetConnectionState(TavuNet::ConnectionState::Unavailable);
    server->EndDisturbances();
    EXPECT_FALSE(menu->HasSections());
    connection->SetConnectionState(TavuNet::ConnectionState::Available);
    EXPECT_TRUE(Eventually([&] { return menu->HasSections(); }));
    program->clock.Run();
}

TEST_F(HomePage, OffersNoLibrariesOfAServerThatHasJustGoneOff) {
    StandIn::MediaServer cellar({.address = "127.0.0.3"}, {.name = "Cellar", .version = "0.9.9.0"});
    const auto isOffered = [&] { return IsShown("Select a library entry from the navigation menu to view content"); };
    Await(OpenServerAsync(cellar.Url().toString(), {}));
    const auto old = Manager().PrimaryServer();
    Open();
    // The server's answer to a connection test that has already begun would count.
    ASSERT_TRUE(Eventually([&] { return !old->ActiveConnection()->IsTesting(); }));
    cellar.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    ASSERT_TRUE(Manager().SetPrimaryServer(old));
    bool wasOffered = false;
    EXPECT_TRUE(Eventually([&] {
        wasOffered = wasOffered || isOffered();
        program->clock.Advance(1s);
        return IsShown("Can’t reach Cellar");
    }));
    EXPECT_FALSE(wasOffered);
    cellar.EndDisturbances();
    program->clock.Advance(5s);
    EXPECT_TRUE(Eventually([&] { return isOffered() && IsShown("Movies"); }));
}

TEST_F(HomePage, LeavesNoSessionToTheNextUser) {
    Manager().SetMyTavuAccount({.accessToken = "ada", .id = 1}, TavuNet::AccountChange::SignedIn);
    Open();
    Await(Interface().SaveSessionAsync());
    const QString session = Platform::DataFolder() + "/_sessionState.xml";
    ASSERT_TRUE(QFile::exists(session));
    Manager().SetMyTavuAccount({}, TavuNet::AccountChange::SignedOut);
    EXPECT_TRUE(Eventually([&] { return !QFile::exists(session); }))
        << "whether or not the next session can be written";
}

TEST_F(HomePage, IsNamedInCrashReports) {
    Open();
    Press("Movies");
    ASSERT_TRUE(Eventually([&] { return PageNavigation::Current()->Kind() == NavigationPage::MovieSectionPage; }));
    const auto snapshot = CrashClient::takeShellSnapshot();
    EXPECT_EQ(snapshot.sourcePage, "SectionPage");
    ASSERT_EQ(snapshot.backStack.size(), 1);
    EXPECT_EQ(snapshot.backStack.front().page, "MainPage");
    EXPECT_EQ(snapshot.windowSize, Window().size());
    const auto films = Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all"));
    ASSERT_TRUE(
        Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::MoviePage, films->Children().front())));
    const auto section = CrashClient::takeShellSnapshot().backStack.back();
    EXPECT_EQ(section.page, "SectionPage");
    EXPECT_EQ(section.parameter, "/library/sections/1");
    program.reset();
    EXPECT_FALSE(CrashClient::takeShellSnapshot);
}

TEST_F(HomePage, LiesBelowAllOthersAfterARestart) {
    server->On("/hubs", {.status = 500});
    Await(OpenServerAsync(server->Url().toString(), {}));
    LaunchShell();
    Press("Movies");
    ASSERT_TRUE(Eventually([&] { return PageNavigation::Current()->Kind() == NavigationPage::MovieSectionPage; }));
    Start();
    Await(program->process.RestoreAsync());
    ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
    const auto* section = dynamic_cast<SectionPage*>(PageNavigation::Current());
    ASSERT_TRUE(section);
    EXPECT_TRUE(section->Frame()->CanGoBack());
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_EQ(PageNavigation::Current()->Kind(), NavigationPage::Home);
}

/// Another device may have played something meanwhile, however short the absence.
TEST_F(HomePage, HasWhatWasPlayedLastAfterARestart) {
    Open();
    Start();
    server->On("/hubs", HttpAnswer::Xml(snow));
    Await(program->process.RestoreAsync());
    ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
    EXPECT_TRUE(Eventually([&] { return Titles() == QStringList{"Snow"}; }));
}

TEST_F(HomePage, HasAMenuForFingers) {
    Open();
    Window().resize(420, 800);
    ASSERT_TRUE(Eventually([&] { return Window().contentItem()->width() == 420 && !IsShown("Movies"); }));
    const auto drag = [&](int from, int to) {
        QTest::mousePress(&Window(), Qt::LeftButton, {}, {from, 400});
        for (int step = 1; step <= 10; ++step) QTest::mouseMove(&Window(), {from + (to - from) * step / 10, 400});
        QTest::mouseRelease(&Window(), Qt::LeftButton, {}, {to, 400});
    };
    drag(10, 250);
    EXPECT_TRUE(Eventually([&] { return IsShown("Movies"); }));
    TakePictureAt({420, 800}, "home-narrow-menu");
    drag(250, 10);
    EXPECT_TRUE(Eventually([&] { return !IsShown("Movies"); }));
}

TEST_F(HomePage, LoadsAgainOnceItsServerHasLearnedWhatWasWatched) {
    Open();
    const auto film = Data().Rows()[0]->Tiles()[1]->Item();
    const auto isContinued = [&] { return GetMatchingRow(Data().Rows()[0]->Tiles(), *film) >= 0; };
    server->Disturb("/:/scrobble", [](HttpAnswer& answer) { answer = {.status = 503}; });
    Await(SetItemWatchedAsync(film, true));
    server->EndDisturbances();
    server->ClearLog();
    ASSERT_TRUE(Eventually([&] {
        program->clock.Advance(5s);
        return !server->Log("/:/scrobble").empty();
    }));
    EXPECT_TRUE(Eventually([&] { return !isContinued(); }));
}

TEST_F(HomePage, StandsThereAgainWithoutANetwork) {
    Open();
    ASSERT_TRUE(Shows("Movies"));
    const QStringList titles = Titles();
    server.reset();

    Start();
    Await(program->process.RestoreAsync());
    ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
    EXPECT_EQ(Titles(), titles);
    EXPECT_TRUE(Shows("Continue watching"));

    EXPECT_TRUE(Shows("Can’t reach Attic")) << "though nothing searches for servers";
    EXPECT_TRUE(IsShown("Continue watching") && IsShown("Movies"))
        << "the session is so recent that it needs no refresh";
}

TEST_F(HomePage, LeavesTheUserOnThisDeviceAfterARestartWithoutANetwork) {
    const CameraFolder pictures;
    pictures.Add("Beach.jpg", "photo");
    Open();
    server.reset();
    Manager().RevertToSelfServer();
    Press("Local Photos");
    const auto isAtPhotos = [] { return PageNavigation::Current()->Kind() == NavigationPage::PhotoSectionPage; };
    ASSERT_TRUE(Eventually(isAtPhotos));

    Start();
    Await(program->process.RestoreAsync());
    ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
    EXPECT_TRUE(Eventually([&] { return Manager().PrimaryServer() == Manager().SelfServer(); }));
    const auto& menu = Shell().DataSource().Menu();
    EXPECT_TRUE(Eventually([&] { return menu.HasSections(); }));
    ASSERT_TRUE(menu.SelectedLibrarySection());
    EXPECT_EQ(menu.SelectedLibrarySection()->Title(), "Local Photos");
    EXPECT_TRUE(isAtPhotos());
}

/// The rows were saved before, or were not saved when the program ended.
TEST_F(HomePage, KnowsAfterARestartWhatWasWatchedWithoutItsServer) {
    Open();
    const auto film = Data().Rows()[0]->Tiles()[1]->Item();
    ASSERT_GT(film->ViewOffset(), 0ms);
    server.reset();
    Await(program->process.viewStates->SetItemWatchedAsync(film, true, LocalViewStateManager::ServerKnows::No));
    ASSERT_GT(film->ViewOffset(), 0ms) << "the rows are saved as they were";
    Start();
    Await(program->process.RestoreAsync());
    ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
    const auto tile = Data().Rows()[0]->Tiles()[1];
    ASSERT_EQ(tile->Item()->GetTitle(), film->GetTitle());
    EXPECT_TRUE(Eventually([&] { return tile->Item()->ViewOffset() == 0ms && tile->Item()->ViewCount() > 0; }));
}

/// Nobody hears of a test that fails before there is a window.
TEST_F(HomePage, SaysAfterARestartThatItsServerIsAway) {
    Open();
    ASSERT_TRUE(Shows("Movies"));
    const quint16 port = quint16(server->Url().port());
    for (const bool comesUp : {false, true}) {
        server.reset();
        Start();
        Await(program->process.RestoreAsync());
        Await(program->finder->RefreshAsync());
        ASSERT_TRUE(Manager().PrimaryServer()->IsUnavailable());
        if (comesUp) server = std::make_unique<StandIn::MediaServer>(HttpServer::Place{.port = port});
        ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
        ASSERT_TRUE(Shows("Continue watching"));
        if (comesUp) ASSERT_TRUE(Eventually([&] { return Manager().PrimaryServer()->IsAvailable(); }));
        program->clock.Advance(3s);
        if (!comesUp) {
            EXPECT_TRUE(Shows("Can’t reach Attic"));
            server = std::make_unique<StandIn::MediaServer>(HttpServer::Place{.port = port});
            EXPECT_TRUE(Eventually([&] {
                program->clock.Advance(1s);
                return !server->Log("/hubs").empty();
            })) << "it is back";
            continue;
        }
        Toast::Show({.content = "News"});
        ASSERT_TRUE(Shows("News"));
        EXPECT_FALSE(IsShown("Can’t reach Attic")) << "it was only slow";
    }
}

/// The account service lists the server with an old address, and then with a relay. A search for servers goes on.
class HomeBehindARelay : public HomePage {
protected:
    void SetUp() override {
        HomePage::SetUp();
        network.emplace(Platform::NetworkState{.internetConnection = Platform::ConnectionProfile{
                                                   .connectivity = Platform::ConnectivityLevel::InternetAccess}});
        Manager().SetMyTavuAccount({.accessToken = "jane-1", .id = 1001}, TavuNet::AccountChange::SignedIn);
    }

    std::shared_ptr<TavuNet::TavuConnection> List(const QUrl& address, TavuNet::TavuConnectionType type) {
        const auto device = std::make_shared<TavuNet::TavuServer>(relay.Identifier());
        device->name = "Attic";
        device->isPresent = device->hasRelay = true;
        device->isOnOurNetwork = isOnOurNetwork;
        const auto connection = std::make_shared<TavuNet::TavuConnection>(address);
        connection->origin = TavuNet::ConnectionOrigin::MyTavu;
        connection->ownership = TavuNet::ConnectionOwnership::Owned;
        connection->type = type;
        return Manager().MergeConnection(device, connection);
    }
    void LaunchDuringSearch() {
        List(QUrl("https://127.0.0.9:1"), TavuNet::TavuConnectionType::Remote);
        Await(program->finder->RefreshAsync());
        search = program->finder->search.emplace();
        discovery = Manager().BeginServerDiscovery();
        LaunchShell();
        List(relay.Url(), TavuNet::TavuConnectionType::Relay);
        ASSERT_TRUE(Manager().SetPrimaryServer(Manager().FindServer(relay.Identifier())));
    }
    void TearDown() override {
        search.Set();
        discovery.reset();
        HomePage::TearDown();
    }

    StandIn::MediaServer relay{{.address = "127.0.0.3"}};
    std::optional<FakeNetwork> network;
    bool isOnOurNetwork = false;
    Async::Completion<> search;
    std::shared_ptr<void> discovery;
};

TEST_F(HomeBehindARelay, DoesNotWaitForTheSearch) {
    LaunchDuringSearch();
    EXPECT_TRUE(Shows("Continue watching"));
    EXPECT_FALSE(relay.Log("/hubs").empty());
}

TEST_F(HomeBehindARelay, UsesItOnlyWhereNothingElseLeadsToTheServer) {
    isOnOurNetwork = true;
    LaunchDuringSearch();
    const auto found = List(server->Url(), TavuNet::TavuConnectionType::Local);  // it has moved within the home
    found->SetConnectionState(TavuNet::ConnectionState::Available);
    ASSERT_TRUE(Shows("Continue watching"));
    program->clock.Advance(2s);
    Toast::Show({.content = "News"});
    ASSERT_TRUE(Shows("News"));
    EXPECT_TRUE(relay.Log().empty());

    isOnOurNetwork = false;  // the user has left home
    List(server->Url(), TavuNet::TavuConnectionType::Remote);
    server.reset();
    found->SetConnectionState(TavuNet::ConnectionState::Unavailable);
    EXPECT_TRUE(Eventually([&] { return Manager().PrimaryServer()->IsAvailable(); }));
    EXPECT_FALSE(relay.Log().empty());
}

/// As after a journey on which this device was its own server.
TEST_F(HomePage, HasTheMenuOfItsServerThoughTheLastRunHadAnother) {
    StandIn::MediaServer cabin({.address = "127.0.0.3"}, {.name = "Cabin"});
    cabin.On("/library/sections",
             HttpAnswer::Xml(
                 R"(<MediaContainer size="1"><Directory key="1" type="movie" title="Left behind"/></MediaContainer>)"));
    Open();
    Await(OpenServerAsync(cabin.Url().toString(), {}));
    ASSERT_TRUE(Shows("Left behind"));

    Start();
    Await(program->process.RestoreAsync());
    Await(OpenServerAsync(server->Url().toString(), {}));
    server->Disturb("/library/sections", [](HttpAnswer& answer) { answer.status = 500; });
    ASSERT_TRUE(Await(Interface().RestoreSessionAsync()));
    EXPECT_TRUE(Shows("Continue watching"));
    EXPECT_FALSE(IsShown("Left behind")) << "though there is no other menu yet";
    server->EndDisturbances();
    EXPECT_TRUE(Shows("Movies"));
}

TEST_F(HomePage, LoadsWhenItsServerComesUp) {
    Await(OpenServerAsync(server->Url().toString(), {}));
    const QUrl address = server->Url();
    server.reset();
    LaunchShell();
    ASSERT_TRUE(Shows("Can’t reach Attic"));
    Await(Shell().DataSource().Refresh().EndOfRunsAsync({}));  // a server that comes up just then is asked once more
    server = std::make_unique<StandIn::MediaServer>(HttpServer::Place{.port = quint16(address.port())});
    Await(program->finder->RefreshAsync());
    EXPECT_TRUE(Shows("Continue watching"));
    EXPECT_TRUE(Shows("Movies"));
    QTest::qWait(300);  // there is no event when no second request follows
    EXPECT_EQ(server->Log("/hubs").size(), 1);
}

TEST_F(HomePage, SaysWhyItHasNoShelves) {
    server->On("/hubs", {.status = 500});
    Await(OpenServerAsync(server->Url().toString(), {}));
    LaunchShell();
    EXPECT_TRUE(Shows("Error encountered while retrieving hubs"));
    EXPECT_FALSE(IsShown("Nothing here yet"));
    TakePictureAt({1440, 900}, "home-error");

    server->On("/hubs", HttpAnswer::Xml("<MediaContainer><Hub hubIdentifier='home.continue'/></MediaContainer>"));
    Click(*Find("Refresh"));
    EXPECT_TRUE(Shows("Nothing here yet"));
    TakePictureAt({1440, 900}, "home-empty");
}

TEST_F(HomePage, ShowsClipsAsWhatTheyAre) {
    server->On("/hubs", HttpAnswer::Xml(R"(<MediaContainer size="1"><Hub hubIdentifier="home.videos" title="At home"
        type="clip" size="1"><Video ratingKey="9" key="/library/metadata/9" type="clip" title="Snow" duration="600000"
        viewOffset="60000"/></Hub></MediaContainer>)"));
    Await(OpenServerAsync(server->Url().toString(), {}));
    LaunchShell();
    ASSERT_TRUE(Shows("Snow"));
    EXPECT_FALSE(IsShown("9 mins left"));
}

TEST_F(HomePage, KeepsTheOrderOfTheSections) {
    const auto answer = [&](const QStringList& titles) {
        QString sections;
        for (const QString& title : titles)
            sections += QString("<Directory key='%1' type='movie' title='%1' uuid='%1'/>").arg(title);
        server->On("/library/sections", HttpAnswer::Xml("<MediaContainer>" + sections.toUtf8() + "</MediaContainer>"));
    };
    const auto menu = [&] {
        QStringList titles;
        for (const auto& entry : Shell().DataSource().Menu().Libraries().Entries()) titles << entry->Title();
        return titles;
    };
    answer({"Films", "Shorts"});
    Open();
    ASSERT_TRUE(Eventually([&] { return menu() == QStringList{"Playlists", "Films", "Shorts"}; }));
    answer({"Shorts", "Animated", "Films", ""});
    Click(*Find("Refresh"));
    EXPECT_TRUE(Eventually([&] {
        return menu() == QStringList{"Playlists", "Shorts", "Animated", "Films", "Untitled"};
    })) << menu().join(", ").toStdString();
}

TEST_F(HomePage, NeedsNoAccountWhereThereAreNone) {
    Launch();
    EXPECT_TRUE(Shows("Home"));
    EXPECT_FALSE(IsShown("Sign in"));
    const auto saysSo = [this] {
        return Shows("No account service is set up for this installation.") && !IsShown("Sign in");
    };
    const auto& home = dynamic_cast<PageBase&>(*PageNavigation::Current());
    ASSERT_TRUE(Await(NavigationHelper::NavigateSafelyAsync<StatusPage>(home, StatusPivot::Sync)));
    for (const char* pane : {"Sync", "Camera upload", "Friends"}) {
        Press(pane);
        EXPECT_TRUE(saysSo()) << pane;
        TakePicture(Window(), QStringLiteral("status-without-accounts-%1").arg(pane));
    }
    for (const auto section : {PreferencesPageSection::MyTavu, PreferencesPageSection::CameraUpload}) {
        Interface().ShowPreferences(section);
        ASSERT_TRUE(Eventually([&] {
            const auto* panel = PreferencesPageDataSource::Shown();
            return panel && panel->Selected()->Section() == section;
        }));
        EXPECT_TRUE(saysSo()) << "in the settings";
    }
}

TEST_F(HomePage, LoadsWhatItMissedWhileTheUserWasElsewhere) {
    Await(OpenServerAsync(server->Url().toString(), {}));
    const auto client = TavuNet::TavuClient::FromPrimaryServer();
    const auto movies = Await(client->GetContainerAsync("/library/sections"))->Children().front();
    LaunchShell();
    ASSERT_TRUE(Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::MovieSectionPage, movies)));
    ASSERT_TRUE(Eventually([&] { return Shell().DataSource().Refresh().PageState() == ShellRefresh::State::Normal; }));
    PageNavigation::Current()->GoBack();
    EXPECT_TRUE(Eventually([&] { return IsShown("Continue watching"); }));
}

TEST_F(HomePage, EndsItsRefreshWhileTheUserListens) {
    Await(OpenServerAsync(server->Url().toString(), {}));
    LaunchShell();
    ASSERT_TRUE(Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::MusicPlayerPage, {})));
    EXPECT_TRUE(Eventually([&] { return Shell().DataSource().Refresh().PageState() == ShellRefresh::State::Normal; }));
}

TEST_F(HomePage, LoadsAgainWhenTheMachineSleptMeanwhile) {
    server->Disturb("/hubs", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Await(OpenServerAsync(server->Url().toString(), {}));
    LaunchShell();
    ASSERT_TRUE(Eventually([&] { return !server->Log("/hubs").empty(); }));
    program->process.lifetime.OnSuspending(ExtendedExecution::Denied);
    server->EndDisturbances();
    server->Release();
    EXPECT_TRUE(Eventually([&] { return Shell().DataSource().Refresh().PageState() == ShellRefresh::State::Normal; }));
    EXPECT_FALSE(IsShown("Movies"));

    program->process.lifetime.OnResuming();
    Interface().NotifyOfAppResuming();
    EXPECT_TRUE(Eventually([&] { return IsShown("Movies"); }));
}
