#include <App/Pages/Navigation/PageFrame.h>
#include <App/Views/Settings/PreferencesPageDataSource.h>
#include <App/Views/Status/StatusPage.h>
#include <App/Views/Sync/SyncActions.h>
#include <App/Views/Sync/SyncItemDetailsPage.h>
#include <App/Views/Sync/SyncStatusPageDataSource.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Account/MyTavuSession.h>
#include <StandIn/AccountService.h>
#include <Support/FakeNetwork.h>

#include <QDirIterator>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

/// Jane syncs albums, and follows the progress.
class SyncStatusTest : public WindowTest {
protected:
    void SetUp() override {
        UseAccountService(account);
        account.List(attic);
        Start();
        program->process.preferences->SyncWhenItemsReadyOnServer.Set(false);
        Await(OpenServerAsync(attic.Url().toString(), {}));
        Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, 5s));
        LaunchShell();
        ASSERT_TRUE(Eventually([&] { return Lists().IsKnown(); }));
    }
    void TearDown() override {
        attic.EndDisturbances();
        if (Lists().HasSyncItems()) Await(Lists().DeleteAllSyncItemsAsync());
        Await(Lists().DeleteAllContentAsync());
        WindowTest::TearDown();
    }

    static SyncListManager& Lists() { return *SyncListManager::Current(); }
    /// Adds a sync item for `count` songs of an album.
    void Want(int count, int index = 0) {
        const auto albums =
            Await(TavuClient::FromServer(attic.Identifier())->GetContainerAsync("/library/sections/3/all?type=9"));
        const auto& album = *albums->Children()[std::size_t(index)];
        TavuSyncItem item{.rootTitle = album.GetTitle(),
                          .title = album.GetTitle(),
                          .metadataType = TavuSyncItemMetadataType::Track,
                          .serverId = attic.Identifier()};
        item.location = TavuSyncLocation::FromUri("library://7/directory/%2Flibrary%2Fmetadata%2F" +
                                                  album.Get("ratingKey") + "%2Fchildren");
        item.SetLimit(SyncItemLimit{.count = count});
        Await(Lists().AddOrUpdateSyncItemAsync(item));
        title = item.title;
    }
    void OpenStatus() {
        Press("More");
        Press("Status");
        ASSERT_TRUE(Shows("Sync now"));
    }
    std::size_t Questions() const { return attic.Log("/sync/transcodeQueue").size(); }
    /// Whether the conversion queue is polled again within the next seconds.
    bool IsAsked() {
        const std::size_t before = Questions();
        return Eventually([&] { return Questions() > before; });
    }

    StandIn::AccountService account;
    StandIn::MediaServer attic;
    QString title;
};

TEST_F(SyncStatusTest, ShowsARunAndEndsItAtOnce) {
    Want(3);
    OpenStatus();
    ASSERT_TRUE(Shows("Sync now to transfer your media"));
    EXPECT_TRUE(Shows("Awaiting transfer"));
    attic.Disturb("GET /sync/*/*/library/parts/**", [](HttpAnswer& answer) { answer.haltAfter = 5'000'000; });
    Press("Sync now");
    ASSERT_TRUE(Shows("Transferring"));
    EXPECT_FALSE(IsShown("Sync now"));
    TakeFinishedPicture("status-sync");
    Window().resize(420, 860);
    TakeFinishedPicture("status-sync-narrow");
    Window().resize(1440, 900);
    Press("Cancel sync");
    EXPECT_TRUE(Shows("Sync now")) << "though the server has stopped sending";
    EXPECT_TRUE(Eventually([&] { return Window().activeFocusItem() == Find("Sync now"); }));

    account.Disturb("GET /devices/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Press("Sync now");
    EXPECT_TRUE(Shows("Can’t reach the account service"));
    account.EndDisturbances();
    attic.EndDisturbances();
    attic.Disturb("PUT /sync/*/*/files/**", [](HttpAnswer& answer) { answer = {.status = 500}; });
    Press("Sync now");
    EXPECT_TRUE(Shows("Transfer failed: server error")) << "the songs are here, but the server does not know";
    attic.EndDisturbances();
    ASSERT_TRUE(Shows("Sync now"));
    Press("Sync now");
    EXPECT_TRUE(Shows("Sync complete"));
    EXPECT_TRUE(Shows("Idle"));
    program->process.preferences->SyncFolderStorageToken.Set("/nowhere");
    EXPECT_TRUE(Shows("Sync location not available"));
    EXPECT_TRUE(Shows("The disk with your synced media is missing"));
    program->process.preferences->SyncFolderStorageToken.Reset();
}

TEST_F(SyncStatusTest, SaysThatARunEndedInVainAlsoWhenNothingIsSynced) {
    OpenStatus();
    ASSERT_TRUE(Shows("Nothing synced yet"));
    account.Disturb("GET /devices/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Press("Sync now");
    EXPECT_TRUE(Shows("Can’t reach the account service"));
    TakeFinishedPicture("status-sync-nothing");
    account.EndDisturbances();
    program->clock.Advance(30s);
    EXPECT_TRUE(Shows("Idle")) << "the account service answers again";
}

TEST_F(SyncStatusTest, AsksBeforeItReplacesWhatTheAccountNoLongerLists) {
    Want(1);
    OpenStatus();
    Press("Sync now");
    ASSERT_TRUE(Shows("Sync complete"));
    TavuSyncItem another = Lists().SyncItems()[0];
    another.id = TavuSyncItem().id;
    ASSERT_TRUE(Shows("Sync now"));
    account.Disturb("GET /devices/**",
                    [](HttpAnswer& answer) { answer = HttpAnswer::Xml("<SyncList><SyncItems/></SyncList>"); });
    Press("Sync now");
    EXPECT_TRUE(Shows("Your sync list is empty")) << "the song is still here";
    const auto adding = AddOrEditSyncItemAsync(another, nullptr);
    ASSERT_TRUE(Shows("Replace synced media?"));
    Press("No");
    EXPECT_FALSE(Await(adding));
    EXPECT_FALSE(Lists().HasSyncItems());
}

TEST_F(SyncStatusTest, SaysWhatWasLackingOnlyUntilThereIsMoreRoom) {
    program->process.preferences->SyncStorageLimit.Set(quint64(7'000'000));
    Want(3);
    OpenStatus();
    Press("Sync now");
    ASSERT_TRUE(Shows("Transfer failed: storage limit reached"));
    ASSERT_TRUE(Shows("Sync has reached the configured storage limit"));
    program->process.preferences->SyncStorageLimit.Reset();
    SyncStorage::Current()->ClearDiskObstacles();
    program->clock.Advance(1s);
    EXPECT_TRUE(Shows("Awaiting transfer"));
    EXPECT_TRUE(Shows("Sync now to transfer your media"));
    Press("Sync now");
    EXPECT_TRUE(Shows("Sync complete"));
}

TEST_F(SyncStatusTest, SaysOnEachPageThatItWaitsForAnotherNetwork) {
    Hotspot network;
    const QString waits = "Waiting for an unmetered network";
    Want(2);
    OpenStatus();
    ASSERT_TRUE(Shows("Sync now to transfer your media"));
    network.SetMetered(true);
    EXPECT_TRUE(Eventually([&] { return IsShown(waits) && !IsShown("Awaiting transfer"); }));
    EXPECT_FALSE(IsShown("Sync now to transfer your media"));
    TakeFinishedPicture("status-sync-metered");
    Press(title);
    EXPECT_TRUE(Shows(waits));
    program->process.preferences->SyncUseCellularData.Set(true);
    EXPECT_TRUE(Shows("Awaiting transfer"));
    program->process.preferences->SyncUseCellularData.Reset();
}

TEST_F(SyncStatusTest, SaysWhatSomethingElseHasDeleted) {
    Want(2);
    OpenStatus();
    Press("Sync now");
    ASSERT_TRUE(Shows("Sync complete"));
    PageNavigation::Current()->GoBack();
    QDirIterator songs(SyncStorage::Current()->BaseFolder(), {"file.mp3"}, QDir::Files, QDirIterator::Subdirectories);
    ASSERT_TRUE(QFile::remove(songs.next()));
    OpenStatus();
    EXPECT_TRUE(Shows("Awaiting transfer"));
    Press(title);
    EXPECT_TRUE(Shows("Synced 1 of 2 items"));
}

TEST_F(SyncStatusTest, SaysWhatItsServerHasDeleted) {
    attic.Instruct("conversion?seconds=1000");
    Want(1);
    const QString album = Lists().SyncItems()[0].location->path.section('/', 0, 3);
    Await(TavuClient::FromServer(attic.Identifier())->SendAsync(HttpVerb::Delete, album, {}, {}));
    OpenStatus();
    EXPECT_TRUE(Shows("No longer on the server"));
    EXPECT_FALSE(IsShown("Sync complete"));
}

TEST_F(SyncStatusTest, ShowsTheRoomThatThereIsNow) {
    Want(1);
    OpenStatus();
    auto& pane = dynamic_cast<SyncStatusPageDataSource&>(
        *dynamic_cast<StatusPage&>(*PageNavigation::Current()).DataSource().Selected());
    auto& preferences = *program->process.preferences;
    preferences.SyncStorageLimit.Set(quint64(90) << 20);
    preferences.SyncCachedUsedDiskSpace.Set(qint64(80) << 20);
    const auto room = [](qint64 megabytes) { return ToFriendlyFileSize(megabytes << 20) + " available"; };
    EXPECT_TRUE(Eventually([&] { return pane.StorageFree() == room(10); }));
    preferences.SyncCachedUsedDiskSpace.Set(qint64(30) << 20);
    program->clock.Advance(3s);
    EXPECT_TRUE(Eventually([&] { return pane.StorageFree() == room(60); }));
}

TEST_F(SyncStatusTest, FetchesByItselfWhatAServerHasConverted) {
    program->process.preferences->SyncWhenItemsReadyOnServer.Set(true);
    attic.Instruct("conversion?seconds=1000");
    Want(1);
    ASSERT_TRUE(Eventually([] { return Lists().SyncItems()[0].state == TavuSyncItemState::Processing; }));
    Async::Home::Settle();  // it now waits until it asks again
    attic.Instruct("conversion");
    program->clock.Advance(15s);
    EXPECT_TRUE(Eventually([&] { return !attic.Log("PUT /sync/*/*/files/*/downloaded").empty(); }));
}

TEST_F(SyncStatusTest, AsksWhatIsConvertedOnlyWhileSomebodyLooks) {
    attic.Instruct("conversion?seconds=1000");
    Want(2);
    OpenStatus();
    EXPECT_TRUE(IsAsked());
    Press(title);
    ASSERT_TRUE(Shows("Synced 0 of 2 items"));
    ASSERT_TRUE(Shows("Pending")) << "the server has answered";
    EXPECT_TRUE(IsAsked()) << "the details page polls, too";
    PageNavigation::Current()->GoBack();
    ASSERT_TRUE(Shows("Sync now"));
    PageNavigation::Current()->GoBack();
    Async::Home::Settle();
    attic.ClearLog();
    program->clock.Advance(5s);
    EXPECT_EQ(Questions(), 0);
    dynamic_cast<PageBase&>(*PageNavigation::Current()).Frame()->GoForward();
    EXPECT_TRUE(IsAsked());
}

TEST_F(SyncStatusTest, LeadsToEachOfItAndToItsEnd) {
    Want(1, 1);
    const QString other = title;
    Want(2);
    OpenStatus();
    Press("Sync now");
    ASSERT_TRUE(Shows("Idle"));
    Press(title);
    ASSERT_TRUE(Shows("Synced 2 items"));
    TakeFinishedPicture("sync-item-details");

    auto& page = dynamic_cast<SyncItemDetailsPage&>(*PageNavigation::Current());
    const auto copy = Await(page.DataSource().GetNavigationItemAsync(page.DataSource().Items()[0], {}));
    ASSERT_TRUE(copy);
    EXPECT_TRUE(copy->Address().startsWith("/sync/")) << "the copy on this device";

    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Press("Delete");
    Press("Yes");
    ASSERT_TRUE(Shows(other));
    EXPECT_TRUE(Eventually([&] { return !IsShown(title); })) << "though its server is away";
    Press(other);
    Press("Delete");
    Press("Yes");
    EXPECT_TRUE(Shows("Nothing synced yet")) << "the page of the deleted item is closed";
    EXPECT_FALSE(dynamic_cast<PageBase&>(*PageNavigation::Current()).Frame()->CanGoForward());
}

TEST_F(SyncStatusTest, DeletesNothingWhileTheAccountServiceIsAway) {
    Want(1);
    OpenStatus();
    Press("Sync now");
    ASSERT_TRUE(Shows("Sync complete"));
    Press("Sync settings");
    ASSERT_TRUE(Shows("Delete all synced content"));
    TakeFinishedPicture("settings-sync");
    account.Disturb("DELETE /devices/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Press("Delete");
    Press("Yes");
    ASSERT_TRUE(Shows("Unable to delete all sync items from 127.0.0.3"));
    Press("OK");
    EXPECT_TRUE(Lists().HasSyncItems());
    EXPECT_FALSE(SyncStorage::Current()->GetServers().isEmpty());

    account.EndDisturbances();
    ASSERT_TRUE(Eventually([&] { return Find("Delete")->isEnabled(); }));
    Press("Delete");
    Press("Yes");
    EXPECT_TRUE(Eventually([&] { return !Lists().HasSyncItems() && SyncStorage::Current()->GetServers().isEmpty(); }));
}
