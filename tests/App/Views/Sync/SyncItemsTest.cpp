#include <App/Views/Details/Videos/MoviePage.h>
#include <App/Views/Details/Videos/ShowPage.h>
#include <App/Views/Library/SectionPage.h>
#include <App/Views/Library/SyncedContentContainer.h>
#include <App/Views/Sync/SyncItemPopup.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Account/MyTavuSession.h>
#include <Platform/Desktop/Listen.h>
#include <StandIn/AccountService.h>
#include <StandIn/MediaServer.h>
#include <StandIn/SyncLists.h>
#include <Support/FakeNetwork.h>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

/// Jane syncs what she sees.
class SyncItemsTest : public WindowTest {
protected:
    void SetUp() override {
        account.List(attic);
        UseAccountService(account);
        Start();
        program->process.preferences->SyncCurrentUserId.Reset();
        program->process.preferences->SyncWhenItemsReadyOnServer.Set(false);
        Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, 15s));
        Await(OpenServerAsync(attic.Url().toString(), {}));
        LaunchShell();
        // The sections tell what may be synced.
        ASSERT_TRUE(Eventually([&] { return !Manager().PrimaryServer()->librarySectionInfo.isEmpty(); }));
    }

    template <class Page>
    Page& Open(const QString& list, const QString& title) {
        const auto items = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(list));
        const auto item = std::ranges::find(items->Children(), title, &TavuItem::GetTitle);
        Await(NavigateByItemAsync(*PageNavigation::Current(), *item));
        auto& page = dynamic_cast<Page&>(*PageNavigation::Current());
        EXPECT_TRUE(Eventually([&] { return page.DataSource().IsDataLoaded(); }));
        return page;
    }
    static SyncItemPopup* Popup() { return PopupHost::Current()->Find<SyncItemPopup>(); }
    std::vector<StandIn::SyncLists::Item> SyncItems() const { return attic.SyncLists()->Items(); }

    StandIn::MediaServer attic;
    StandIn::AccountService account;
};

TEST_F(SyncItemsTest, ASeasonComesAlongChangesAndGoesAgain) {
    const auto& show = Open<ShowPage>("/library/sections/2/all", "The Varne Inquiry");
    const auto season = show.DataSource().Items()[1]->Item();
    Await(NavigateByItemAsync(*PageNavigation::Current(), season));
    ASSERT_TRUE(Shows("What the Snow Kept")) << "the page is complete, so its commands do not move any more";
    Press("Sync");
    ASSERT_TRUE(Shows("New sync item"));
    Popup()->DataSource().SetUnwatched(true);
    Popup()->DataSource().SetLimitingEnabled(true);
    Popup()->DataSource().SetLimitCount(3);
    TakeFinishedPicture("sync-item");
    Press("Save");
    ASSERT_TRUE(Eventually([&] { return !IsShown("Save"); }));
    ASSERT_TRUE(Shows("Awaiting transfer")) << "nothing is downloaded until the user starts it";
    TakeFinishedPicture("season-syncing");
    ASSERT_EQ(SyncItems().size(), 1);
    const auto syncItem = SyncItems()[0];
    EXPECT_EQ(syncItem.Option("title"), "The Varne Inquiry S2");
    EXPECT_EQ(syncItem.Option("rootTitle"), "Shows");
    EXPECT_EQ(syncItem.Option("metadataType"), "episode");
    EXPECT_EQ(syncItem.Option("Policy/unwatched") + syncItem.Option("Policy/scope") + syncItem.Option("Policy/value"),
              "1count3");
    const QByteArray path = season->Address().toUtf8().toPercentEncoding();
    EXPECT_TRUE(syncItem.Option("Location/uri").endsWith("/directory/" + path))
        << syncItem.Option("Location/uri").toStdString();

    attic.Disturb("GET /sync/*/*/library/parts/**", [](HttpAnswer& answer) { answer.haltAfter = 1'500'000; });
    auto& runs = *SyncOperationManager::Current();
    runs.StartSync();
    ASSERT_TRUE(Eventually([&] { return IsShown("Syncing, 23%"); })) << "three quarters of the first of three";
    attic.EndDisturbances();
    runs.CancelSync();
    Await(runs.Work());
    EXPECT_TRUE(Shows("Awaiting transfer"));
    program->process.preferences->SyncWhenItemsReadyOnServer.Set(true);
    EXPECT_TRUE(Shows("Awaiting transfer")) << "the user has cancelled the download";
    program->process.preferences->SyncWhenItemsReadyOnServer.Set(false);
    runs.StartSync();
    Await(runs.Work());
    ASSERT_TRUE(Shows("Synced"));

    // Closing the form without saving changes nothing.
    Press("Synced");
    ASSERT_TRUE(Shows("Edit sync item"));
    Popup()->DataSource().SetLimitCount(200);
    QTest::mouseClick(&Window(), Qt::LeftButton, {}, {20, Window().height() - 20});
    ASSERT_TRUE(Eventually([&] { return !IsShown("Save"); }));
    Press("Synced");
    EXPECT_TRUE(Shows("Edit sync item"));
    EXPECT_EQ(Popup()->DataSource().LimitCount(), 3);

    account.Disturb("PUT /devices/**", [](HttpAnswer& answer) { answer.status = 500; });
    Press("Save");
    ASSERT_TRUE(Shows("Unable to save sync item"));
    Press("OK");
    account.EndDisturbances();
    EXPECT_TRUE(Eventually([] { return !Popup()->IsWorking(); }));

    Popup()->Delete();  // the page has a button of this name, too
    Press("Yes");
    EXPECT_TRUE(Shows("Sync"));
    EXPECT_FALSE(Popup());
    EXPECT_TRUE(SyncItems().empty());
}

TEST_F(SyncItemsTest, AShowStaysSyncedWhenItsLastEpisodesWereWatched) {
    const auto& show = Open<ShowPage>("/library/sections/2/all", "Night Tram");
    const auto client = TavuClient::FromPrimaryServer();
    const QString season = show.DataSource().Items()[0]->Item()->Address();
    auto episodes = Await(client->GetContainerAsync(season))->Children();
    const auto watchNext = [&] {
        Await(client->GetAsync("/:/scrobble?key=" + episodes.front()->Get("ratingKey")));
        episodes.erase(episodes.begin());
    };
    while (episodes.size() > 2) watchNext();
    Press("Sync");
    ASSERT_TRUE(Shows("New sync item"));
    Popup()->DataSource().SetUnwatched(true);
    Press("Save");
    ASSERT_TRUE(Shows("Awaiting transfer"));
    auto& runs = *SyncOperationManager::Current();
    runs.StartSync();
    Await(runs.Work());
    ASSERT_TRUE(Shows("Synced"));

    // No run follows, since nothing is ready to download, so the files and their documents stay.
    while (!episodes.empty()) {
        watchNext();
        Await(SyncListManager::Current()->TryGetServerSyncListAsync(Manager().PrimaryServer(), {}));
        ASSERT_EQ(SyncListManager::Current()->SyncItems()[0].itemsCount, int(episodes.size()));
        Open<ShowPage>("/library/sections/2/all", "Night Tram");
        ASSERT_TRUE(Shows("Synced")) << episodes.size() << " left";
    }
}

TEST_F(SyncItemsTest, AFilmSaysWhyItIsNotHere) {
    Hotspot network;
    auto& limit = program->process.preferences->SyncStorageLimit;
    limit.Set(quint64(1'000'000));
    Open<MoviePage>("/library/sections/1/all", "A Quiet Orbit");
    Press("Sync");
    Press("Save");
    ASSERT_TRUE(Shows("Awaiting transfer"));
    auto& runs = *SyncOperationManager::Current();
    runs.StartSync();
    Await(runs.Work());
    ASSERT_TRUE(Shows("Transfer failed: storage limit reached")) << "as on the status page";
    TakeFinishedPicture("film-not-synced");

    limit.Reset();
    SyncStorage::Current()->ClearDiskObstacles();
    program->clock.Advance(1s);
    EXPECT_TRUE(Shows("Awaiting transfer"));
    network.SetMetered(true);
    EXPECT_TRUE(Shows("Waiting for an unmetered network"));
    network.SetMetered(false);
    EXPECT_TRUE(Shows("Awaiting transfer"));
    const auto test = [this] {
        using enum TavuDevice::TestUntil;
        return Await(Manager().PrimaryServer()->TryTestConnectionsAsync(TestForce::Always, AllAreDone, {}));
    };
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    ASSERT_TRUE(Eventually([&] {
        program->clock.Advance(11s);  // a successful answer, maybe one that was still on its way, has to expire first
        return !test();
    }));
    EXPECT_TRUE(Shows("Awaiting transfer"));
    attic.EndDisturbances();
    ASSERT_TRUE(test());
    EXPECT_TRUE(Shows("Awaiting transfer"));

    attic.SyncLists()->Change(SyncItems().at(0).id, [](auto& item) {
        item.status = {{"itemsSuccessfulCount", "0"}, {"itemsReadyCount", "0"}, {"itemsDownloadedCount", "0"}};
    });
    Await(SyncListManager::Current()->TryGetServerSyncListAsync(Manager().PrimaryServer(), {}));
    EXPECT_TRUE(Shows("1 item failed conversion"));
}

TEST_F(SyncItemsTest, AFilmIsNotHereUntilItHasTheNewQuality) {
    Hotspot network;
    Open<MoviePage>("/library/sections/1/all", "A Quiet Orbit");
    Press("Sync");
    Press("Save");
    ASSERT_TRUE(Shows("Awaiting transfer"));
    auto& runs = *SyncOperationManager::Current();
    runs.StartSync();
    Await(runs.Work());
    ASSERT_TRUE(Shows("Synced"));
    network.SetMetered(true);  // so nobody asks the server
    bool isEdited = false;
    const QObject context;
    Platform::Listen(SyncListManager::Current(), &SyncListManager::wishChanged, &context, [&] { isEdited = true; });
    Press("Synced");
    Popup()->DataSource().SetQuality(3);
    Press("Save");
    EXPECT_TRUE(Shows("Waiting for an unmetered network"));
    ASSERT_TRUE(Eventually([&] { return isEdited; })) << "the end of an edit would cut off the run below";
    network.SetMetered(false);
    EXPECT_TRUE(Shows("Awaiting transfer")) << "though the old file is still here";
    runs.StartSync();
    Await(runs.Work());
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    EXPECT_TRUE(Shows("Synced")) << "though the server cannot be asked any more";
}

TEST_F(SyncItemsTest, ASectionCanStillComeAlongAfterARestart) {
    Open<SectionPage>("/library/sections", "Movies");
    Press("Browse");
    ASSERT_TRUE(Shows("Sync"));
    Start();
    LaunchShell();
    Press("Jane");
    ASSERT_TRUE(Eventually([] { return dynamic_cast<SectionPage*>(PageNavigation::Current()); }));
    EXPECT_TRUE(Shows("Sync"));
}

/// Jane has synced the films of a genre.
class SyncedFilmsTest : public SyncItemsTest {
protected:
    void SetUp() override {
        SyncItemsTest::SetUp();
        Open<SectionPage>("/library/sections", "Movies");
        EXPECT_FALSE(IsShown("Sync")) << "the rows of Discover cannot be synced";
        Press("Browse");
        EXPECT_EQ(Movies().Syncable()->title, "Movies: All movies");
        const auto genre = Movies().MediaFilters()->FindFilter("genre");
        Await(genre->LoadValuesAsync());
        Movies().MediaFilters()->ToggleValue(genre->GetOrAddValue("Horror", "Horror").get());
        ASSERT_TRUE(
            Eventually([&] { return Movies().Container() && Movies().Container()->address.contains("Horror"); }));
        wanted = Titles();
        Press("Sync");
        ASSERT_TRUE(Shows("Save"));
        Press("Save");
        ASSERT_TRUE(Shows("Awaiting transfer"));
        auto& runs = *SyncOperationManager::Current();
        EXPECT_EQ(runs.StartSync(), StartSyncOutcome::Started);
        Await(runs.Work());
        EXPECT_TRUE(Shows("Synced"));
    }

    static SectionPageDataSource& Movies() {
        return dynamic_cast<SectionPage&>(*PageNavigation::Current()).DataSource();
    }
    static QStringList Titles() {
        QStringList titles;
        for (int row = 0; Movies().ItemList() && row < Movies().ItemList()->Count(); ++row) {
            const auto* tile = dynamic_cast<ITavuItemDataSource*>(Movies().ItemList()->ObjectAt(row));
            titles << (tile && tile->Item() ? tile->Item()->GetTitle() : QString());
        }
        titles.sort();
        return titles;
    }
    bool ShowsWhatIsHere(LibraryViewType viewType) {
        return Eventually([&] {
            return Movies().ViewType() == viewType && Movies().Container() &&
                   Movies().Container()->address.startsWith("/sync/") && Titles() == wanted;
        });
    }
    static void ToggleSynced() {
        const auto& filters = Movies().MediaFilters()->AllFilters();
        const auto synced = std::ranges::find_if(filters, &MediaFilterDataSource::IsSyncedFilter);
        ASSERT_NE(synced, filters.end());
        Movies().MediaFilters()->ToggleFilter(synced->get());
    }

    QStringList wanted;
};

TEST_F(SyncedFilmsTest, ComeAlongAsTheyAreFilteredAndAreThenShownFromHere) {
    EXPECT_EQ(SyncItems().at(0).Option("title"), "Movies: Horror");
    const QByteArray uri = QByteArray::fromPercentEncoding(SyncItems()[0].Option("Location/uri"));
    EXPECT_TRUE(uri.contains("genre=Horror") && !uri.contains("excludeFields")) << uri.toStdString();

    ToggleSynced();
    EXPECT_TRUE(ShowsWhatIsHere(LibraryViewType::All)) << Titles().join(", ").toStdString();
    TakeFinishedPicture("section-synced");
}

TEST_F(SyncedFilmsTest, AreInOtherListsToo) {
    ToggleSynced();
    ASSERT_TRUE(ShowsWhatIsHere(LibraryViewType::All));
    Press("All movies");
    ASSERT_TRUE(Shows("Recently added"));
    EXPECT_FALSE(IsShown("Recently viewed") || IsShown("By folder")) << "this device has no such lists";
    Press("Recently added");
    EXPECT_TRUE(ShowsWhatIsHere(LibraryViewType::RecentlyAdded)) << Titles().join(", ").toStdString();

    const auto section = Movies().Item();
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Movies().SelectViewType("On deck");
    program->clock.Advance(6s);
    EXPECT_TRUE(ShowsWhatIsHere(LibraryViewType::OnDeck)) << "while the server does not answer";
    attic.EndDisturbances();
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    attic.Release();
    Movies().SelectViewType("Recently released");
    EXPECT_TRUE(ShowsWhatIsHere(LibraryViewType::RecentlyReleased)) << "while the server is away";
    PageNavigation::Current()->GoBack();
    static_cast<void>(NavigateByItemAsync(*PageNavigation::Current(), section));
    ASSERT_TRUE(Eventually([] { return dynamic_cast<SectionPage*>(PageNavigation::Current()); }));
    EXPECT_TRUE(ShowsWhatIsHere(LibraryViewType::RecentlyReleased)) << "on the next visit";
    EXPECT_FALSE(IsShown("Connection error"));

    Start();
    LaunchShell();
    Press("Jane");
    ASSERT_TRUE(Eventually([] { return dynamic_cast<SectionPage*>(PageNavigation::Current()); }));
    EXPECT_TRUE(ShowsWhatIsHere(LibraryViewType::RecentlyReleased)) << "after a restart";

    attic.EndDisturbances();
    ToggleSynced();
    EXPECT_TRUE(Eventually([&] { return Titles().size() > wanted.size(); })) << "then the list comes from the server";
    Press("Recently released");
    EXPECT_TRUE(Shows("By folder"));
}

TEST_F(SyncItemsTest, AlbumsThatWereAddedLastAreAlbumsHereToo) {
    const auto albums =
        Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/3/all?type=9&sort=addedAt:desc"));
    for (const std::size_t place : {2, 0}) {
        const auto album = albums->Children()[place];
        TavuSyncItem syncItem{.title = album->GetTitle(), .metadataType = TavuSyncItemMetadataType::Track};
        syncItem.SetLimit(SyncItemLimit{SyncItemLimitType::ByNumberOfItems, 1});
        syncItem.serverId = attic.Identifier();
        syncItem.location = TavuSyncLocation::FromUri("library://7/item/" + EscapeDataString(album->Address()));
        Await(SyncListManager::Current()->AddOrUpdateSyncItemAsync(syncItem));
    }
    auto& runs = *SyncOperationManager::Current();
    EXPECT_EQ(runs.StartSync(), StartSyncOutcome::Started);
    Await(runs.Work());

    const auto added = Async::Make<SyncedContentContainer>(
        attic.Identifier(), "/library/sections/3/recentlyAdded?type=9", MetadataType::Album);
    const auto list = Await(added->ReadAsync(100, {}));
    QStringList titles;
    for (const auto& item : list->Children()) titles << item->GetTitle();
    EXPECT_EQ(titles, (QStringList{albums->Children()[0]->GetTitle(), albums->Children()[2]->GetTitle()}));
}

TEST_F(SyncItemsTest, ItIsKnownOfEveryServerWhatMayComeAlong) {
    const StandIn::MediaServer cabin({.address = "127.0.0.4"}, {.name = "Cabin"});
    const auto server = std::make_shared<TavuServer>(cabin.Identifier());
    server->AddOrReplaceConnection(std::make_shared<TavuConnection>(cabin.Url()));
    Manager().AddServer(server);
    Await(server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::AllAreDone, {}));
    EXPECT_NE(Manager().PrimaryServer(), server);
    EXPECT_TRUE(Eventually([&] { return !server->librarySectionInfo.isEmpty(); }));
}

TEST_F(SyncItemsTest, LibrariesOfOneNameSayWhichServerTheyAreFrom) {
    const StandIn::MediaServer cabin({.address = "127.0.0.4"}, {.name = "Cabin"});
    account.List(cabin);
    const auto server = std::make_shared<TavuServer>(cabin.Identifier());
    server->name = "Cabin";
    server->AddOrReplaceConnection(std::make_shared<TavuConnection>(cabin.Url()));
    Manager().AddServer(server);
    Await(server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::AllAreDone, {}));
    const auto takeAlong = [](const QString& serverId, const QString& list, TavuSyncItemMetadataType type) {
        const auto item = Await(TavuClient::FromServer(serverId)->GetContainerAsync(list))->Children().front();
        TavuSyncItem syncItem{.title = item->GetTitle(), .metadataType = type, .serverId = serverId};
        syncItem.SetLimit(SyncItemLimit{SyncItemLimitType::ByNumberOfItems, 1});
        syncItem.location = TavuSyncLocation::FromUri("library://7/item/" + EscapeDataString(item->Address()));
        Await(SyncListManager::Current()->AddOrUpdateSyncItemAsync(syncItem));
        SyncOperationManager::Current()->StartSync();
        Await(SyncOperationManager::Current()->Work());
    };
    takeAlong(attic.Identifier(), "/library/sections/3/all?type=9", TavuSyncItemMetadataType::Track);
    takeAlong(attic.Identifier(), "/library/sections/1/all", TavuSyncItemMetadataType::Movie);
    Manager().SetPrimaryServer(Manager().SelfServer());
    ASSERT_TRUE(Eventually([&] { return IsShown("Movies") && IsShown("Music") && !IsShown("Shows"); }));

    takeAlong(cabin.Identifier(), "/library/sections/3/all?type=9", TavuSyncItemMetadataType::Track);
    Click(*Find("Refresh"));
    ASSERT_TRUE(Shows("Music (Attic)"));
    EXPECT_TRUE(IsShown("Movies")) << "there is only one";
    const auto trail = [] { return dynamic_cast<PageBase&>(*PageNavigation::Current()).Chrome().Trail().Titles(); };
    Press("Music (Cabin)");
    EXPECT_TRUE(Eventually([&] { return trail() == QStringList{"Music (Cabin)"}; }));
    const auto copies = Await(FindCopiesByTitleAsync([](const QString&) { return true; }));
    std::set<QString> servers;
    for (const auto& copy : copies->Children()) {
        if (copy->Type() != TavuItemType::AlbumDirectory) continue;
        const QString name = OriginalKeyOf(*copy).first == cabin.Identifier() ? "Cabin" : "Attic";
        servers.insert(name);
        Await(NavigateByItemAsync(*PageNavigation::Current(), copy));
        EXPECT_TRUE(Eventually([&] { return trail().value(0) == "Music (" + name + ')'; })) << name.toStdString();
    }
    EXPECT_EQ(servers.size(), 2) << "an album of each";
}

TEST_F(SyncItemsTest, ShowsHereCountTheirEpisodesAnewAfterARun) {
    const auto shows = Await(TavuClient::FromServer(attic.Identifier())->GetContainerAsync("/library/sections/2/all"));
    const auto show = *std::ranges::find(shows->Children(), "The Varne Inquiry", &TavuItem::GetTitle);
    const auto takeAlong = [&](int count) {
        TavuSyncItem syncItem = SyncListManager::Current()->SyncItems().value(0);
        syncItem.title = show->GetTitle();
        syncItem.metadataType = TavuSyncItemMetadataType::Episode;
        syncItem.serverId = attic.Identifier();
        syncItem.location = TavuSyncLocation::FromUri("library://7/directory/" + EscapeDataString(show->Address()));
        syncItem.SetLimit(SyncItemLimit{SyncItemLimitType::ByNumberOfItems, count});
        Await(SyncListManager::Current()->AddOrUpdateSyncItemAsync(syncItem));
        SyncOperationManager::Current()->StartSync();
        Await(SyncOperationManager::Current()->Work());
    };
    takeAlong(1);
    Manager().SetPrimaryServer(Manager().SelfServer());
    Press("Shows");
    ASSERT_TRUE(Shows("The Varne Inquiry"));
    auto& library = dynamic_cast<SectionPage&>(*PageNavigation::Current()).DataSource();
    const auto countsEpisodes = [&](int count) {
        return Eventually([&] {
            const auto* tile = dynamic_cast<ITavuItemDataSource*>(library.ItemList()->ObjectAt(0));
            return tile && tile->Item() && tile->Item()->Get<int>("leafCount") == count;
        });
    };
    EXPECT_TRUE(countsEpisodes(1));
    Press("The Varne Inquiry");
    ASSERT_TRUE(Eventually([] { return dynamic_cast<ShowPage*>(PageNavigation::Current()); }));
    takeAlong(3);
    PageNavigation::Current()->GoBack();
    EXPECT_TRUE(countsEpisodes(3));
}

/// The form for a sync item, without a window.
struct SyncItemForm : testing::Test {
    ~SyncItemForm() override { process->End(); }

    static TavuSyncItem Item(TavuSyncItemMetadataType type, qint64 id = TavuSyncItem::NewId) {
        TavuSyncItem item;
        item.id = id;
        item.metadataType = type;
        item.location = TavuSyncLocation::FromUri("library://7/directory/%2Flibrary%2Fmetadata%2F7");
        return item;
    }

    const std::unique_ptr<Process> process = std::make_unique<Process>(ProcessRole::Window, LogIdentifier::Tavu);
    Preferences& preferences = *process->preferences;
};

TEST_F(SyncItemForm, BeginsWithTheNearestQuality) {
    const std::pair<std::optional<int>, const char*> bitrates[] = {
        {std::nullopt, "Original"}, {1000, "Original"}, {200, "320kbps"}, {128, "128kbps"}, {1, "96kbps"}};
    for (const auto& [wanted, offered] : bitrates) {
        preferences.SyncDefaultMusicBitrate.Set(wanted);
        const auto form = Async::Make<SyncItemPopupDataSource>(Item(TavuSyncItemMetadataType::Track));
        EXPECT_EQ(form->Qualities().at(form->Quality()), offered);
    }
    // The server is unknown, so it may be too old to send films unconverted.
    preferences.SyncDefaultVideoQualitySetting.Set(VideoQualitySetting::Original);
    const auto film = Async::Make<SyncItemPopupDataSource>(Item(TavuSyncItemMetadataType::Movie));
    EXPECT_EQ(film->Quality(), 0);
    EXPECT_TRUE(film->SyncItem().settings.maxVideoBitrate);
    film->SetQuality(2);
    film->UpdateSyncDefaultPreferences();
    const auto next = Async::Make<SyncItemPopupDataSource>(Item(TavuSyncItemMetadataType::Clip));
    EXPECT_EQ(next->Quality(), 2);
}

TEST_F(SyncItemForm, KeepsALimitThatItDoesNotOffer) {
    TavuSyncItem item = Item(TavuSyncItemMetadataType::Episode, 5);
    item.SetLimit(SyncItemLimit{SyncItemLimitType::ByDurationHours, 3});
    const auto hours = Async::Make<SyncItemPopupDataSource>(item);
    EXPECT_EQ(hours->LimitTypes().at(hours->LimitType()), "Hours");
    hours->SetLimitingEnabled(false);
    EXPECT_EQ(hours->SyncItem().scope, TavuSyncItemScope::All);
    hours->SetLimitingEnabled(true);
    EXPECT_EQ(hours->SyncItem().durationLimit, std::chrono::hours(3));

    item.SetLimit(SyncItemLimit{SyncItemLimitType::ByNumberOfItems, 400});
    const auto many = Async::Make<SyncItemPopupDataSource>(item);
    EXPECT_EQ(many->LimitTypes(), QStringList("Episodes"));
    EXPECT_EQ(many->SyncItem().countLimit, 400);
    EXPECT_EQ(many->LimitUnit(), "Episodes");
    many->SetLimitCount(1);
    EXPECT_EQ(many->LimitUnit(), "Episode");
}
