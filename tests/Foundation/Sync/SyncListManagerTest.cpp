#include "SyncTest.h"

#include <Async/Clock.h>
#include <Foundation/Sync/TranscodeQueueClient.h>
#include <Foundation/Sync/TranscodeState.h>
#include <Net/Model/TavuContainer.h>

#include <QFile>
#include <QTemporaryDir>

using namespace std::chrono_literals;
using namespace TavuNet;
using namespace Tavu;

namespace {

struct SyncListManagerTest : SyncTest {
    TavuSyncItem Season() const {
        TavuSyncItem item{.rootTitle = "Tide & Time",
                          .title = "Season 1",
                          .metadataType = TavuSyncItemMetadataType::Episode,
                          .serverId = attic.Identifier(),
                          .unwatched = true,
                          .location = TavuSyncLocation::FromUri("library://7/directory/%2Flibrary%2Fmetadata%2F7")};
        item.settings.videoQuality = 60;
        item.settings.videoResolution = {1280, 720};
        item.SetLimit(SyncItemLimit{SyncItemLimitType::ByNumberOfItems, 5});
        return item;
    }

    template <class T>
    static QString Failure(Async::Task<T> task) {
        try {
            Await(task);
            return {};
        } catch (const TavuException& failure) {
            return failure.what();
        }
    }

    /// Creates a file as if it had been synced for one of the items.
    QString AddFile() const {
        const QString path = storage.LocalPathToAbsoluteLocalPath(
            ServerPathToLocalPath(GetServerPath(attic.Identifier()) + "/library/film.mkv"));
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        return path;
    }
};

}  // namespace

TEST_F(SyncListManagerTest, ChangesReachTheAccountAndTheServerAndOutliveTheProcess) {
    QStringList events;
    QObject::connect(&lists, &SyncListManager::syncItemAdded, [&](const auto& item) { events += item.title; });
    Await(lists.AddOrUpdateSyncItemAsync(Season()));
    EXPECT_EQ(service.Log("POST /devices/**").back().target.toStdString(),
              ("/devices/" + process->preferences->DeviceUuid().toLatin1() +
               "/sync_items?SyncItem%5BmachineIdentifier%5D=" + attic.Identifier() +
               "&SyncItem%5Btitle%5D=Season%201&SyncItem%5BrootTitle%5D=Tide%20%26%20Time"
               "&SyncItem%5BmetadataType%5D=episode&SyncItem%5BPolicy%5D%5Bunwatched%5D=1"
               "&SyncItem%5BPolicy%5D%5Bscope%5D=count&SyncItem%5BPolicy%5D%5Bvalue%5D=5"
               "&SyncItem%5BLocation%5D%5Buri%5D=library%3A%2F%2F7%2Fdirectory%2F%252Flibrary%252Fmetadata%252F7"
               "&SyncItem%5BMediaSettings%5D%5BvideoQuality%5D=60"
               "&SyncItem%5BMediaSettings%5D%5BvideoResolution%5D=1280x720&X-Tavu-Token=jane-1")
                  .toStdString());
    EXPECT_EQ(attic.Log("PUT /sync/refreshSynclists").size(), 1);
    EXPECT_EQ(events, QStringList("Season 1"));
    EXPECT_EQ(process->preferences->SyncCurrentUsername(), "Jane");

    TavuSyncItem known = lists.GetSyncItem({attic.Identifier(), "/library/metadata/7"}).value();
    for (const int episodes : {2, 3}) {  // the second change needs the version that the first one made
        known.SetLimit(SyncItemLimit{.count = episodes});
        EXPECT_EQ(Failure(lists.AddOrUpdateSyncItemAsync(known)), "");
        known = lists.GetSyncItem(known.id).value();
    }
    EXPECT_EQ(attic.SyncLists()->Items().front().Option("Policy/value"), "3");
    known.settings.videoResolution = {};  // that of the original
    EXPECT_EQ(Failure(lists.AddOrUpdateSyncItemAsync(known)), "");
    EXPECT_TRUE(Await(lists.TryRefreshAsync()));
    known = lists.GetSyncItem(known.id).value();
    EXPECT_FALSE(known.settings.videoResolution.HasValue());

    const auto next =
        Async::Make<SyncListManager>(*process->preferences, *process->serverManager, storage, process->localDatabase);
    Await(next->InitializeAsync());
    ASSERT_TRUE(next->HasSyncItems());
    EXPECT_EQ(next->SyncItems().front().ToQueryString(), known.ToQueryString());
    EXPECT_EQ(next->SyncItems().front().metadataType, TavuSyncItemMetadataType::Episode);
}

TEST_F(SyncListManagerTest, FilesGoWithTheLastItem) {
    const QString film = AddFile();
    Await(process->localDatabase.AddLocalSyncErrorAsync({.syncItemId = 1, .ratingKey = "7"}));
    for (int i = 0; i < 2; ++i) Await(lists.AddOrUpdateSyncItemAsync(Season()));
    const auto items = lists.SyncItems();
    Await(lists.DeleteSyncItemAsync(items[0]));
    EXPECT_TRUE(QFile::exists(film));

    service.Disturb("GET /devices/*/sync_items",
                    [](HttpAnswer& answer) { answer = HttpAnswer::Xml("<SyncList><SyncItems/></SyncList>"); });
    EXPECT_TRUE(Await(lists.TryRefreshAsync()));
    Await(lists.AddOrUpdateSyncItemAsync(Season()));
    Await(lists.DeleteSyncItemAsync(lists.SyncItems().front()));
    EXPECT_TRUE(QFile::exists(film)) << "the service has listed nothing by mistake";

    service.EndDisturbances();
    EXPECT_TRUE(Await(lists.TryRefreshAsync()));

    service.Disturb("DELETE /devices/**", [](HttpAnswer& answer) { answer.status = 500; });
    EXPECT_NE(Failure(lists.DeleteSyncItemAsync(items[1])), "");
    EXPECT_TRUE(lists.HasSyncItems() && QFile::exists(film));

    service.EndDisturbances();
    attic.SyncLists()->Remove(items[1].id);  // on another device of the user, so the service answers 404
    Await(lists.DeleteSyncItemAsync(items[1]));
    EXPECT_FALSE(QFile::exists(film));
    EXPECT_TRUE(storage.GetServers().isEmpty());
    EXPECT_EQ(process->preferences->SyncCurrentUserId(), -1);
    EXPECT_TRUE(Eventually([&] { return !Await(process->localDatabase.HasLocalSyncErrorsAsync()); }));

    Await(lists.AddOrUpdateSyncItemAsync(Season()));
    attic.SyncLists()->Remove(lists.SyncItems()[0].id);
    EXPECT_EQ(process->preferences->SyncCurrentUsername(), "Jane");
    EXPECT_TRUE(Await(lists.TryRefreshAsync()));
    EXPECT_EQ(process->preferences->SyncCurrentUsername(), "") << "other users can sync now";
}

TEST_F(SyncListManagerTest, FilesOnADiskThatIsAwayStayTheirOwners) {
    const QTemporaryDir place;
    const QString disk = place.filePath("disk"), away = place.filePath("away");
    ASSERT_TRUE(QDir().mkdir(disk));
    Await(storage.MoveSyncStorageFolderAsync(disk));
    const QString film = AddFile();
    process->preferences->SyncCachedUsedDiskSpace.Set(1);
    for (const bool isEverything : {false, true}) {
        Await(lists.AddOrUpdateSyncItemAsync(Season()));
        ASSERT_TRUE(QDir().rename(disk, away));
        if (isEverything) {
            Await(lists.DeleteAllSyncItemsAsync());
            EXPECT_FALSE(Await(lists.DeleteAllContentAsync()));
        } else {
            EXPECT_NE(Failure(lists.DeleteSyncItemAsync(lists.SyncItems().front())), "");
        }
        EXPECT_TRUE(Await(lists.TryRefreshAsync()));
        ASSERT_TRUE(QDir().rename(away, disk) && QFile::exists(film));
        EXPECT_FALSE(lists.HasSyncItems());
        SignIn("mia", "rabbit");
        EXPECT_TRUE(Await(lists.TryRefreshAsync()));
        EXPECT_FALSE(SyncListManager::IsOwnerSignedIn()) << "otherwise Mia would see Jane's files";
        SignIn("jane", "harbour");
    }
    EXPECT_TRUE(Await(lists.DeleteAllContentAsync()));
    EXPECT_EQ(process->preferences->SyncCurrentUsername(), "");
    process->preferences->SyncFolderStorageToken.Reset();
}

TEST_F(SyncListManagerTest, AnotherUserOfTheHomeLeavesTheOwnersFilesAlone) {
    const QString film = AddFile();
    Await(lists.AddOrUpdateSyncItemAsync(Season()));
    const TavuSyncItem janes = lists.SyncItems().front();

    SignIn("mia", "rabbit");
    service.ClearLog();
    EXPECT_TRUE(Failure(lists.AddOrUpdateSyncItemAsync(Season())).contains("User Jane has synced content"));
    EXPECT_TRUE(service.Log().empty());
    EXPECT_TRUE(Await(lists.TryRefreshAsync()));
    EXPECT_FALSE(lists.HasSyncItems());
    Await(lists.DeleteSyncItemAsync({.id = 1}));  // an earlier item of Mia's
    EXPECT_TRUE(QFile::exists(film));
    process->preferences->SyncCurrentUserId.Reset();  // lost with all other settings
    Await(Async::Make<SyncListManager>(*process->preferences, *process->serverManager, storage, process->localDatabase)
              ->InitializeAsync());
    EXPECT_FALSE(SyncListManager::IsOwnerSignedIn());

    SignIn("jane", "harbour");
    service.Disturb("/devices/**", [](HttpAnswer& answer) { answer.cutAfter = 20; });
    EXPECT_FALSE(Await(lists.TryRefreshAsync()));
    service.EndDisturbances();
    EXPECT_TRUE(Await(lists.TryRefreshAsync()));
    EXPECT_TRUE(lists.GetSyncItem(janes.id));
}

TEST_F(SyncListManagerTest, AnotherUserOfTheHomeDeletesNothingInTheOwnersPlace) {
    for (int i = 0; i < 2; ++i) Await(lists.AddOrUpdateSyncItemAsync(Season()));
    service.Disturb("DELETE /devices/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto deletion = lists.DeleteAllSyncItemsAsync();
    EXPECT_TRUE(Eventually([&] { return service.Log("DELETE /devices/**").size() == 1; }));
    SignIn("mia", "rabbit");
    service.EndDisturbances();
    service.Release();
    EXPECT_EQ(Failure(deletion), "Another user has signed in");
    EXPECT_EQ(process->preferences->SyncCurrentUsername(), "Jane");
}

TEST_F(SyncListManagerTest, ServersTellWhatIsReady) {
    Await(lists.AddOrUpdateSyncItemAsync(Season()));
    const int id = attic.SyncLists()->Items().front().id;
    attic.SyncLists()->Change(id,
                              [](auto& item) { item.status = {{"itemsReadyCount", "2"}, {"state", "processing"}}; });
    int updates = 0;
    QObject::connect(&lists, &SyncListManager::syncListUpdated, [&] { ++updates; });
    const auto list = Await(lists.TryGetServerSyncListAsync(lists.GetServers().front(), {}));
    ASSERT_TRUE(list && !list->syncItems.isEmpty());
    EXPECT_EQ(list->syncItems.front().itemsReadyCount, 2);
    EXPECT_EQ(lists.SyncItems().front().itemsReadyCount, 2) << "the account service may not know that yet";
    Await(lists.TryGetServerSyncListAsync(lists.GetServers().front(), {}));
    EXPECT_EQ(updates, 1);
}

TEST_F(SyncListManagerTest, ServersTellAgainAndAgainWhatTheyConvert) {
    attic.On("/sync/transcodeQueue",
             HttpAnswer::Xml("<MediaContainer><TranscodeJob type='transcode' progress='12'/>"
                             "<TranscodeJob type='transcode' progress='0'/><TranscodeJob/></MediaContainer>"));
    const auto queue = Async::Make<TranscodeQueueClient>(QList{process->serverManager->FindServer(attic.Identifier())},
                                                         std::chrono::milliseconds(1));
    QStringList active;
    QObject::connect(
        queue.get(), &TranscodeQueueClient::transcodeQueueUpdated, [&](const auto& server, const auto& jobs) {
            active += server->name + QString::number(std::ranges::count_if(jobs->Children(), [](const auto& job) {
                          return IsActiveConversionJob(*job);
                      }));
        });
    queue->Start();
    EXPECT_TRUE(Eventually([&] { return active.size() > 1; }));
    EXPECT_EQ(active.front(), "Attic2");
}

TEST_F(SyncListManagerTest, ServersAreAskedLessOftenWhileTheyConvertNothing) {
    Async::ManualClock clock;
    const auto server = process->serverManager->FindServer(attic.Identifier());
    const auto queue = Async::Make<TranscodeQueueClient>(QList{server}, TranscodeQueueClient::UsualFrequency);
    int answers = 0;
    QObject::connect(queue.get(), &TranscodeQueueClient::transcodeQueueUpdated, [&] { ++answers; });
    queue->Start();
    ASSERT_TRUE(Eventually([&] { return answers == 1; }));
    clock.Advance(9s);
    Await(lists.TryGetServerSyncListAsync(server, {}));  // an earlier question has arrived, too
    EXPECT_EQ(attic.Log("/sync/transcodeQueue").size(), 1);
    attic.On("/sync/transcodeQueue", HttpAnswer::Xml("<MediaContainer><TranscodeJob/></MediaContainer>"));
    for (const auto pause : {1s, 2s, 2s}) {
        const int before = answers;
        clock.Advance(pause);
        EXPECT_TRUE(Eventually([&] { return answers > before; }));
    }
}
