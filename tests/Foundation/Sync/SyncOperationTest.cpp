#include "SyncTest.h"

#include <Async/Clock.h>
#include <Foundation/Sync/AutomaticSync.h>
#include <Foundation/Sync/MyTavuSyncClient.h>
#include <Foundation/Sync/SyncMetadataOperation.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/HttpBinaryTransfer.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Library/ItemOperationClient.h>
#include <Net/Model/TavuContainer.h>
#include <Platform/Storage/Folders.h>
#include <Support/FakeNetwork.h>
#include <Support/Places.h>

#include <QDirIterator>
#include <QProcess>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTemporaryDir>

#include <atomic>
#include <random>
#include <set>

using namespace std::chrono_literals;
using namespace TavuNet;
using namespace Tavu;

class SyncOperationTest : public SyncTest {
protected:
    SyncOperationTest() {
        process->preferences->SyncWhenItemsReadyOnServer.Set(false);
        for (auto* flag : {&process->preferences->SyncLastSyncOperationDiskQuotaReached,
                           &process->preferences->SyncLastSyncOperationCancelled})
            flag->Reset();
        process->preferences->SyncStorageLimit.Reset();
    }
    ~SyncOperationTest() override {
        automatic.reset();
        manager.reset();
        SetSelfServerPort(std::nullopt);
    }

    /// Adds a sync item for `count` songs of an album, or changes it.
    TavuSyncItem Want(int count, int album = 0) {
        TavuSyncItem item = lists.SyncItems().value(album);
        const auto albums =
            Await(TavuClient::FromServer(attic.Identifier())->GetContainerAsync("/library/sections/3/all?type=9"));
        const QString key = albums->Children()[std::size_t(album)]->Get("ratingKey");
        item.title = "Album";
        item.metadataType = TavuSyncItemMetadataType::Track;
        item.serverId = attic.Identifier();
        item.location = TavuSyncLocation::FromUri("library://7/directory/%2Flibrary%2Fmetadata%2F" + key);
        item.SetLimit(SyncItemLimit{.count = count});
        Await(lists.AddOrUpdateSyncItemAsync(item));
        return lists.SyncItems()[album];
    }
    SyncOperationState Sync() {
        std::shared_ptr<SyncOperation> run;
        QObject context;
        QObject::connect(manager.get(), &SyncOperationManager::operationStarted, &context,
                         [&](const auto& operation) { run = operation; });
        EXPECT_EQ(manager->StartSync(), StartSyncOutcome::Started);
        EXPECT_TRUE(Eventually([&] { return !manager->IsBusy(); }));
        return run ? run->State() : SyncOperationState::Starting;
    }
    /// The contents of all files called `name`, by their paths below "/library/". Unfinished downloads have another
    /// name.
    std::map<QString, QByteArray> Songs(const QString& name = "file.mp3") {
        std::map<QString, QByteArray> songs;
        for (QDirIterator files(storage.BaseFolder(), {name}, QDir::Files, QDirIterator::Subdirectories);
             files.hasNext();) {
            QFile file(files.next());
            EXPECT_TRUE(file.open(QIODevice::ReadOnly));
            songs.emplace(file.fileName().section("/library/", 1), file.readAll());
        }
        return songs;
    }
    /// The size of all files in the storage, including unfinished downloads.
    quint64 BytesOnDisk() const {
        quint64 bytes = 0;
        for (QDirIterator files(*storage.GetSyncFolder(), QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
            bytes += quint64(QFileInfo(files.next()).size());
        return bytes;
    }
    QByteArray OnServer(const QString& song) {
        const auto response = Await(TavuClient::FromServer(attic.Identifier())->GetAsync("/library/" + song));
        return Await(response->ReadContentAsync(100 << 20));
    }
    void LoseServer(Async::ManualClock& clock) {
        attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
        clock.Advance(11s);  // the last successful connection test has to expire first
        const auto server = process->serverManager->FindServer(attic.Identifier());
        using enum TavuDevice::TestUntil;
        EXPECT_FALSE(Await(server->TryTestConnectionsAsync(TestForce::Always, AllAreDone, {})));
    }
    /// Whether automatic runs download the songs as time passes.
    bool GoesOn(Async::ManualClock& clock, int count = 1) {
        return Eventually([&] {
            if (!manager->IsBusy()) clock.Advance(3s);
            LetServerAnswer();
            return !manager->IsBusy() && int(Songs().size()) == count;
        });
    }
    /// Lets time pass until a run begins. In one step, every request that begins meanwhile would come too late, and
    /// `AutomaticSync` would take the server for lost.
    void Pass(Async::ManualClock& clock, std::chrono::minutes time) {
        for (const auto end = clock.Uptime() + time; clock.Uptime() < end && !manager->IsBusy(); LetServerAnswer())
            clock.Advance(5s);
    }
    /// Lets time pass for `AutomaticSync`. False when it doesn't ask the server afterwards.
    bool AsksAfter(Async::ManualClock& clock, std::chrono::minutes time) {
        attic.ClearLog();
        Pass(clock, time);
        const bool isAsked = Eventually([&] {
            clock.Advance(1s);
            LetServerAnswer();
            return Requests("GET /sync/*/status") > 0;
        });
        LetServerAnswer();
        return isAsked;
    }
    /// To be called when a manual clock goes on. It must be no faster than requests, or they would all come too late.
    void LetServerAnswer() {
        Await(TavuHttpClient{}.SendAsync({.url = attic.Url("/identity")}));
        Async::Home::Settle();
    }
    /// Lets runs start by themselves from now on, as after a start of the application.
    void StartAutomatically() {
        automatic =
            Async::Make<AutomaticSync>(*process->preferences, *process->serverManager, lists, storage, *manager);
        automatic->Begin();
    }
    /// Begins a run whose server stops sending in the middle of the only song.
    bool HaltsWithinASong() {
        Want(1);
        attic.Disturb("GET /sync/*/*/library/parts/**", [](HttpAnswer& answer) { answer.haltAfter = 100'000; });
        StartAutomatically();
        manager->StartSync();
        return Eventually([&] { return !Songs("file.mp3.tmp").empty(); });
    }
    /// Whether the server was asked what is ready, and no run has followed.
    bool Rests() {
        const bool isAsked = Eventually([&] { return Requests("GET /sync/*/status") > 0; });
        Async::Home::Settle();
        return isAsked && !manager->IsBusy();
    }
    std::size_t Requests(const QString& route) const { return attic.Log(route).size(); }

    /// From now on the server has new versions of all songs, of `size` bytes.
    void Renew(int size, const QByteArray& name = "file.mp3") {
        attic.Disturb("GET /sync/*/*/library/**", [=](HttpAnswer& answer) {
            const QRegularExpression sizeOfFile("(?<= size=\")\\d{5,}");
            answer.body = QString(answer.body).replace(sizeOfFile, QString::number(size)).toUtf8();
            answer.body.replace("transcodedComplete", "transcoded").replace("file.mp3", name);
        });
        attic.Disturb("GET /sync/*/*/library/parts/**",
                      [=](HttpAnswer& answer) { answer = {.body = QByteArray(size, 'n')}; });
    }
    /// How many songs of the item can be played without a network: each has to be listed, and needs its own document,
    /// its file and its picture.
    int Playable(const TavuSyncItem& item) {
        const auto list = Await(lists.FindFilesAsync(item)).present;
        if (!list) return 0;
        return int(std::ranges::count_if(list->Children(), [this](const auto& song) {
            return Await(GetSyncedContainerAsync(song->Address()))->Children().front()->IsAccessible() &&
                   storage.TryGetFile(song->GetFullPath("thumb"));
        }));
    }

    std::shared_ptr<SyncOperationManager> manager =
        Async::Make<SyncOperationManager>(*process->preferences, *process->serverManager, lists, storage);
    std::shared_ptr<AutomaticSync> automatic;
};

TEST_F(SyncOperationTest, BringsWhatIsWantedAndNothingElse) {
    Want(3);
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    const auto songs = Songs();
    ASSERT_EQ(songs.size(), 3);
    for (const auto& [name, content] : songs) EXPECT_EQ(content, OnServer(name)) << name.toStdString();
    EXPECT_EQ(Requests("PUT /sync/*/*/files/*/downloaded"), 3);
    const QString album = GetServerPath(attic.Identifier()) + "/library/sections/3/all";
    EXPECT_TRUE(storage.TryGetFile(album + "/index.xml.gz"));
    EXPECT_GT(*storage.UsedSyncStorageSpace(), 1'000'000);

    attic.ClearLog();
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    EXPECT_EQ(Requests("/sync/*/*/library/parts/**") + Requests("/photo/**"), 0) << "everything is downloaded already";

    QFile::remove(storage.LocalPathToAbsoluteLocalPath(
        ServerPathToLocalPath(GetServerPath(attic.Identifier()) + "/library/" + Songs().begin()->first)));
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    EXPECT_EQ(Songs().size(), 3) << "though the server counts the song as downloaded";

    Want(1);
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    EXPECT_EQ(Songs().size(), 1);
}

TEST_F(SyncOperationTest, BringsTheEpisodesOfAShowInTheirOrder) {
    const auto shows = Await(TavuClient::FromServer(attic.Identifier())->GetContainerAsync("/library/sections/2/all"));
    const auto show = std::ranges::find(shows->Children(), "The Varne Inquiry", &TavuItem::GetTitle);
    TavuSyncItem syncItem{.title = "Show", .metadataType = TavuSyncItemMetadataType::Episode};
    syncItem.serverId = attic.Identifier();
    syncItem.location = TavuSyncLocation::FromUri("library://7/directory/" + EscapeDataString((*show)->Address()));
    Await(lists.AddOrUpdateSyncItemAsync(syncItem));
    attic.On("GET /sync/*/*/library/parts/**", HttpAnswer{.status = 500});  // only the order matters here
    QStringList keys;
    const QObject context;
    QObject::connect(manager.get(), &SyncOperationManager::partTransferBeginning, &context,
                     [&](const SyncedPart& part) { keys << part.media.ratingKey; });
    Sync();
    const auto all = Await(TavuClient::FromServer(attic.Identifier())
                               ->GetContainerAsync("/library/metadata/" + (*show)->Get("ratingKey") + "/allLeaves"));
    QStringList episodes;
    for (const auto& episode : all->Children()) episodes << episode->Get("ratingKey");
    EXPECT_EQ(episodes.first().size() + 1, episodes.last().size()) << "the test needs keys of different lengths";
    EXPECT_EQ(keys, episodes);
}

TEST_F(SyncOperationTest, KnowsHowMuchRoomItsFilesTake) {
    const auto films = Await(TavuClient::FromServer(attic.Identifier())->GetContainerAsync("/library/sections/1/all"));
    const auto film = std::ranges::find(films->Children(), "Overwinter", &TavuItem::GetTitle);  // has two files
    TavuSyncItem syncItem{.title = "Film", .metadataType = TavuSyncItemMetadataType::Movie};
    syncItem.serverId = attic.Identifier();
    syncItem.location = TavuSyncLocation::FromUri("library://7/item/" + EscapeDataString((*film)->Address()));
    Await(lists.AddOrUpdateSyncItemAsync(syncItem));
    attic.Disturb("GET /sync/*/*/library/parts/**", [](HttpAnswer& answer) { answer.cutAfter = 500'000; });
    Sync();
    EXPECT_EQ(storage.UsedSyncStorageSpace(), BytesOnDisk()) << "unfinished downloads count as used, too";
    attic.EndDisturbances();
    Sync();
    EXPECT_EQ(storage.UsedSyncStorageSpace(), BytesOnDisk());
    const auto parts = Songs("file.mkv");
    ASSERT_EQ(parts.size(), 2);
    const QString part = storage.LocalPathToAbsoluteLocalPath(
        ServerPathToLocalPath(GetServerPath(attic.Identifier()) + "/library/" + parts.rbegin()->first));
    for (const bool isEmptied : {false, true}) {
        EXPECT_TRUE(isEmptied ? QFile::resize(part, 0) : QFile::remove(part));
        Sync();
        EXPECT_EQ(Songs("file.mkv"), parts);
        EXPECT_EQ(storage.UsedSyncStorageSpace(), BytesOnDisk()) << "the part that was still here counts once";
    }
}

TEST_F(SyncOperationTest, GoesOnWhereTheLineWasCut) {
    Want(2);
    attic.Disturb("GET /sync/*/*/library/parts/**", [](HttpAnswer& answer) { answer.cutAfter = 100'000; });
    Sync();
    EXPECT_TRUE(Songs().empty());
    EXPECT_EQ(Songs("file.mp3.tmp").size(), 2);
    EXPECT_EQ(Requests("PUT /sync/*/*/files/*/downloaded"), 0);
    EXPECT_TRUE(Await(process->localDatabase.HasLocalSyncErrorsAsync()));

    attic.EndDisturbances();
    attic.ClearLog();
    Sync();
    for (const auto& request : attic.Log("GET /sync/*/*/library/parts/**")) EXPECT_TRUE(request.HasHeader("Range"));
    for (const auto& [name, content] : Songs()) EXPECT_EQ(content, OnServer(name));
    EXPECT_EQ(Songs().size(), 2);
    EXPECT_TRUE(Songs("*.tmp").empty());
    EXPECT_FALSE(Await(process->localDatabase.HasLocalSyncErrorsAsync()));
}

namespace {

/// A file of zeros, larger than the 4 GB that old file systems take.
struct Zeros : HttpContent, Async::Object {
    static constexpr qint64 most = qint64(4) << 30, size = most + 200'000;

    Async::Task<std::optional<qint64>> SizeAsync(std::stop_token) override { co_return size; }
    Async::Task<QByteArray> ReadAsync(qint64 position, qint64 limit, std::stop_token) override {
        co_return QByteArray(std::min(limit, size - position), '\0');
    }
};

}  // namespace

TEST_F(SyncOperationTest, GoesOnWithMoreThanFourGigabytes) {
    Want(1);
    attic.Disturb("GET /sync/*/*/library/**", [](HttpAnswer& answer) {
        const QRegularExpression sizeOfFile("(?<= size=\")\\d{5,}");
        answer.body = QString(answer.body).replace(sizeOfFile, QString::number(Zeros::size)).toUtf8();
    });
    attic.Disturb("GET /sync/*/*/library/parts/**",
                  [](HttpAnswer& answer) { answer = {.content = Async::Make<Zeros>()}; });
    const auto songs = Await(TavuClient::FromServer(attic.Identifier())
                                 ->GetContainerAsync(lists.SyncItems().front().location->path + "/children"));
    const QString song = songs->Children().front()->Media().front()->Parts().front()->Address();
    QFile file(storage.LocalPathToAbsoluteLocalPath(
        ServerPathToLocalPath(OriginalServerPathToServerPath(attic.Identifier(), song))));
    QDir().mkpath(QFileInfo(file).path());
    {
        QFile begun(file.fileName() + ".tmp");
        ASSERT_TRUE(begun.open(QIODevice::WriteOnly) && begun.seek(Zeros::most));
        begun.write("what came before");
        ASSERT_TRUE(begun.resize(Zeros::size - 1'000));
    }
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly) && file.seek(Zeros::most));
    EXPECT_EQ(file.read(16), "what came before");
    EXPECT_EQ(file.size(), Zeros::size);
    file.remove();
}

TEST_F(SyncOperationTest, DeletesNothingOfAServerThatDidNotTellAll) {
    Want(2);
    Sync();
    const QString root = GetServerPath(attic.Identifier());
    const auto sections = [&] {
        QFile file(storage.TryGetFile(root + "/library/sections/index.xml.gz").value_or(QString()));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    const QByteArray before = sections();
    const std::pair<const char*, HttpAnswer> answers[] = {
        {"GET /sync/*/*", {.status = 500}},
        {"GET /sync/*/*/library/metadata/**", {.status = 500}},
        {"GET /sync/*/*/library/sections", HttpAnswer::Html("<html><body>Welcome to our hotel</body></html>")}};
    for (const auto& [route, instead] : answers) {
        attic.Disturb(route, [instead = instead](HttpAnswer& answer) { answer = instead; });
        Sync();
        EXPECT_EQ(Songs().size(), 2) << route;
        EXPECT_TRUE(sections() == before) << route;
        EXPECT_TRUE(process->preferences->SyncLastSyncOperationMetadataFailed());
        attic.EndDisturbances();
    }
    const QByteArray tooLong = (root + '/' + QString(300, 'x')).toUtf8();
    const QByteArray films = (root + "/library/sections/1").toUtf8();
    for (const QByteArray& folders :
         {"<Directory key='" + tooLong + "'/>", "<Directory key='" + films + "'/><Directory/>"}) {
        attic.On("GET /sync/*/*/library/sections", HttpAnswer::Xml("<MediaContainer>" + folders + "</MediaContainer>"));
        Sync();
        EXPECT_EQ(Songs().size(), 2) << "the songs may be in a list that was not read";
    }
}

TEST_F(SyncOperationTest, DeletesTheLastEpisodesOnceTheyWereWatched) {
    const auto server = TavuClient::FromServer(attic.Identifier());
    const auto show = Await(server->GetContainerAsync("/library/sections/2/all"))->Children().front();
    TavuSyncItem item{.title = "Show", .metadataType = TavuSyncItemMetadataType::Episode};
    item.serverId = attic.Identifier();
    item.location = TavuSyncLocation::FromUri("library://7/directory/" + EscapeDataString(show->Address()));
    item.unwatched = true;
    item.SetLimit(SyncItemLimit{.count = 2});
    Await(lists.AddOrUpdateSyncItemAsync(item));
    Sync();
    ASSERT_EQ(Songs("file.mkv").size(), 2);
    Await(ItemOperationClient::MarkItemWatchedAsync(server, show->Get("ratingKey"), true, {}));
    attic.Disturb("GET /sync/*/status", [](HttpAnswer& answer) { answer.body.replace("complete", "processing"); });
    service.Disturb("GET /devices/*/sync_items",
                    [](HttpAnswer& answer) { answer.body.replace("complete", "processing"); });
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    EXPECT_EQ(Songs("file.mkv").size(), 2) << "the server has yet to look what is left";
    attic.EndDisturbances();
    service.EndDisturbances();
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    EXPECT_EQ(Songs("file.mkv").size(), 0);
    EXPECT_FALSE(process->preferences->SyncLastSyncOperationMetadataFailed());
}

TEST_F(SyncOperationTest, KeepsWhatIsHereUntilItsSuccessorIsComplete) {
    SetSelfServerPort(1);  // the copies are read in the name of this device's own server
    process->serverManager->UpdateSelfServer();
    const TavuSyncItem item = Want(3);
    const auto answer = [](HttpServer& server, const char* route, HttpAnswer instead) {
        server.Disturb(route, [=](HttpAnswer& answer) { answer = instead; });
    };
    const auto cut = [&] {
        attic.Disturb("GET /sync/*/*/library/parts/**", [](HttpAnswer& answer) { answer.cutAfter = 100'000; });
    };
    const auto limit = [&] {  // both versions of a song do not fit
        process->preferences->SyncStorageLimit.Set(*storage.UsedSyncStorageSpace() + 100'000);
    };
    const HttpAnswer cutOff{.hangsUp = true}, nothing = HttpAnswer::Xml("<MediaContainer size='0'/>");
    const HttpAnswer nameless = HttpAnswer::Xml("<MediaContainer size='1'><Directory title='All'/></MediaContainer>");
    const HttpAnswer emptyList = HttpAnswer::Xml("<SyncList><SyncItems/></SyncList>");
    const struct {
        const char* happens;
        std::function<void()> make;
        int playable = 3, renewed = 0;
    } cases[] = {
        {"the network goes during the first new version", [&] { Renew(800'000), cut(); }},
        {"the same, and the new versions have other names", [&] { Renew(800'000, "new.mp3"), cut(); }},
        {"the same, and the network goes before all documents are read",
         [&] { Renew(800'000, "new.mp3"), cut(), answer(attic, "GET /sync/*/*/library/metadata/*", cutOff); }},
        {"the same, and the network goes before the new pictures are here",
         [&] {
             Renew(800'000, "new.mp3"), answer(attic, "GET /photo/**", cutOff);
             attic.Disturb("GET /sync/*/*/library/**", [](HttpAnswer& answer) { answer.body.replace(".jpg", ".png"); });
         },
         3, 3},
        {"new versions arrive", [&] { Renew(800'000, "new.mp3"); }, 3, 3},
        {"the same, and the server never sends some documents",
         [&] {
             Renew(800'000, "new.mp3"), answer(attic, "GET /sync/*/*/library/metadata/*", {.status = 500});
             Sync();
         },
         3, 3},
        {"there is room for only one version", [&] { Renew(800'000), limit(); }, 3, 3},
        {"the same, and the server does not send the new one",
         [&] { Renew(800'000), limit(), answer(attic, "GET /sync/*/*/library/parts/**", {.status = 503}); }},
        {"the same, and the network goes during the first one", [&] { Renew(6'600'000), limit(), cut(); }, 2},
        {"there is room for only one version, and the new ones have other names",
         [&] { Renew(800'000, "new.mp3"), limit(); }, 3, 3},
        {"there is no room for the new version alone", [&] { Renew(90'000'000), limit(); }},
        {"an album comes empty", [&] { answer(attic, "GET /sync/*/*/library/metadata/*/children", nothing); }},
        {"the library comes empty", [&] { answer(attic, "GET /sync/*/*/library/sections", nothing); }},
        {"everything comes empty", [&] { answer(attic, "GET /sync/**", nothing); }},
        {"the library has only a folder that leads nowhere",
         [&] { answer(attic, "GET /sync/*/*/library/sections", nameless); }},
        {"everything leads nowhere", [&] { answer(attic, "GET /sync/**", nameless); }},
        {"the sync list comes empty", [&] { answer(service, "GET /devices/*/sync_items", emptyList); }},
        {"one song is not wanted any more", [&] { Want(2); }, 2},
    };
    for (const auto& [happens, make, playable, renewed] : cases) {
        Await(storage.DeleteAllContentAsync());
        Sync();
        ASSERT_EQ(Playable(item), 3) << happens;
        make();
        Sync();
        EXPECT_EQ(Playable(item), playable) << happens;
        const auto isNew = [](const auto& song) { return song.second == QByteArray(800'000, 'n'); };
        EXPECT_EQ(std::ranges::count_if(Songs("*.mp3"), isNew), renewed) << happens;
        if (!process->preferences->SyncLastSyncOperationMetadataFailed())
            EXPECT_EQ(storage.UsedSyncStorageSpace(), BytesOnDisk()) << happens;
        attic.EndDisturbances();
        service.EndDisturbances();
        process->preferences->SyncStorageLimit.Reset();
    }
}

TEST_F(SyncOperationTest, LeavesOtherDevicesTheirMediaInAFolderThatTheyShare) {
    const QTemporaryDir disk;
    ASSERT_EQ(Await(storage.MoveSyncStorageFolderAsync(disk.path())), SyncTransferOutcome::Success);
    QFile film(storage.BaseFolder() + "/sync/other-device/attic/library/parts/1/file.mkv");
    QDir().mkpath(QFileInfo(film).path());
    ASSERT_TRUE(film.open(QIODevice::WriteOnly));
    film.close();
    for (const int count : {2, 1}) {
        Want(count);
        EXPECT_EQ(Sync(), SyncOperationState::Complete);
        EXPECT_EQ(Songs().size(), count);
        EXPECT_TRUE(film.exists());
    }
    EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(Platform::DataFolder())), SyncTransferOutcome::Success);
}

TEST_F(SyncOperationTest, KeepsSongsWhosePicturesHaveImpossibleNames) {
    Want(2);
    Sync();
    for (const QByteArray& folder : {QByteArray("/../"), '/' + QByteArray(300, 'x') + '/'}) {
        attic.Disturb("GET /sync/*/*/**",
                      [=](HttpAnswer& answer) { answer.body.replace("/library/pictures/", "/library" + folder); });
        EXPECT_EQ(Sync(), SyncOperationState::Complete);
        EXPECT_EQ(Songs().size(), 2) << folder.toStdString();
        attic.EndDisturbances();
    }
}

TEST_F(SyncOperationTest, GivesServersNoSayInTheFilesOfOthers) {
    const StandIn::MediaServer cabin({.address = "127.0.0.4"}, {.name = "Cabin"});
    service.List(cabin);
    TavuSyncItem item = Want(1);
    Sync();
    item.id = TavuSyncItem::NewId;
    item.serverId = cabin.Identifier();
    Await(lists.AddOrUpdateSyncItemAsync(item));
    const QString song = "/library/" + Songs().begin()->first;
    QFile other(storage.LocalPathToAbsoluteLocalPath(ServerPathToLocalPath(GetServerPath(cabin.Identifier()) + song)));
    QDir().mkpath(QFileInfo(other).path());
    ASSERT_TRUE(other.open(QIODevice::WriteOnly));
    other.close();

    attic.Disturb("GET /sync/*/*/**", [own = attic.Identifier(), other = cabin.Identifier()](HttpAnswer& answer) {
        answer.body.replace(own + "/library/parts", other + "/library/parts")
            .replace("transcodedComplete", "transcoded");
    });
    Sync();
    EXPECT_TRUE(other.exists());
}

TEST_F(SyncOperationTest, LeavesAServerWhoseListsNeverEnd) {
    Want(2);
    Sync();
    const QScopedValueRollback limit(SyncMetadataOperation::mostFiles, 500);
    attic.On("GET /sync/*/*/library/metadata/**", [](const HttpRequest& request) {
        static std::atomic next = 1000;
        const QByteArray root = request.Path().left(request.Path().indexOf("/library/"));
        QByteArray lists;
        for (int i = 0; i < 50; ++i)
            lists += "<Directory type='album' key='" + root + "/library/metadata/" + QByteArray::number(++next) + "'/>";
        return HttpAnswer::Xml("<MediaContainer>" + lists + "</MediaContainer>");
    });
    attic.ClearLog();
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    EXPECT_LT(Requests("GET /sync/*/*/**"), 100);
    EXPECT_TRUE(process->preferences->SyncLastSyncOperationMetadataFailed());
    EXPECT_EQ(Songs().size(), 2) << "the songs may be in a list that was not read";
}

TEST_F(SyncOperationTest, WritesNothingOutsideTheServersOwnFolder) {
    Want(1);
    attic.On("GET /sync/*/*/library/sections", [](const HttpRequest& request) {
        const QByteArray root = request.Path().chopped(17), other = root.left(root.lastIndexOf('/')) + "/other";
        QByteArray items;
        for (const QByteArray& path : {root + "/../../evil", other + "/evil", QByteArray("/etc/evil"),
                                       root + "/" + QByteArray(300, 'x'), root + "/%2E%2E/evil", root + "/./evil"})
            items += "<Directory key='" + path + "' thumb='" + path + "' type='movie' title='x'/>";
        return HttpAnswer::Xml("<MediaContainer>" + items + "</MediaContainer>");
    });
    Sync();
    const QString own = storage.LocalPathToAbsoluteLocalPath(ServerPathToLocalPath(GetServerPath(attic.Identifier())));
    for (QDirIterator files(Platform::DataFolder(), {"*evil*"}, QDir::AllEntries, QDirIterator::Subdirectories);
         files.hasNext();)
        EXPECT_TRUE(files.next().startsWith(own + '/')) << files.filePath().toStdString();
}

TEST_F(SyncOperationTest, EndsWithItsReasonWhenThereIsNoRoom) {
    Want(3);
    process->preferences->SyncStorageLimit.Set(quint64(7'000'000));
    EXPECT_EQ(Sync(), SyncOperationState::Cancelled);
    EXPECT_TRUE(process->preferences->SyncLastSyncOperationDiskQuotaReached());
    EXPECT_TRUE(Songs("*.tmp").empty());

    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    StartAutomatically();
    EXPECT_TRUE(Rests()) << "no automatic run before there is more room";

    process->preferences->SyncStorageLimit.Set(quint64(70'000'000));
    storage.ClearDiskObstacles();
    EXPECT_TRUE(Eventually([&] { return Songs().size() == 3 && !manager->IsBusy(); }))
        << "an automatic run downloads the rest";
}

TEST_F(SyncOperationTest, BringsWhatFitsWhenALargeFileDoesNot) {
    const TavuSyncItem item = Want(3);
    QString large;  // the first song that is listed, which is also the first to be transferred
    attic.Disturb("GET /sync/*/*/library/**", [&large](HttpAnswer& answer) {
        const QRegularExpression part("<Part [^>]*key=\"([^\"]*)\"[^>]*>"), size(" size=\"\\d+\"");
        QString body = QString::fromUtf8(answer.body);
        for (auto found = part.globalMatch(answer.body); found.hasNext();) {
            const auto match = found.next();
            if (large.isEmpty()) large = match.captured(1);
            if (match.captured(1) == large)
                body.replace(match.captured(), match.captured().replace(size, " size=\"99000000\""));
        }
        answer.body = body.toUtf8();
    });
    process->preferences->SyncStorageLimit.Set(quint64(70'000'000));
    EXPECT_EQ(Sync(), SyncOperationState::Cancelled);
    EXPECT_EQ(Songs().size(), 2);
    EXPECT_TRUE(process->preferences->SyncLastSyncOperationDiskQuotaReached()) << "people learn that room is missing";
    EXPECT_EQ(Await(process->localDatabase.GetMostSevereLocalSyncErrorAsync(item.id)),
              SyncTransferOutcome::DiskQuotaReached);

    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    StartAutomatically();
    EXPECT_TRUE(Rests()) << "the large file would fail again";
    Want(1, 1);
    emit lists.syncListUpdated();
    EXPECT_TRUE(Eventually([&] { return Songs().size() == 3 && !manager->IsBusy(); }));
}

TEST_F(SyncOperationTest, GoesOnWhenAFullDiskHasRoomAgain) {
    Want(1);
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    process->preferences->SyncLastSyncOperationDiskFull.Set(true);
    StartAutomatically();
    EXPECT_TRUE(Eventually([&] { return Songs().size() == 1 && !manager->IsBusy(); }));
    EXPECT_FALSE(process->preferences->SyncLastSyncOperationDiskFull());
}

TEST_F(SyncOperationTest, BringsTheRestWhenThereIsMoreRoomMeanwhile) {
    Want(3);
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    process->preferences->SyncStorageLimit.Set(quint64(7'000'000));
    const QObject context;
    QObject::connect(manager.get(), &SyncOperationManager::partTransferBeginning, &context, [&] {
        process->preferences->SyncStorageLimit.Set(quint64(70'000'000));
        storage.ClearDiskObstacles();
    });
    StartAutomatically();
    EXPECT_TRUE(Eventually([&] { return Songs().size() == 3 && !manager->IsBusy(); }));
}

TEST_F(SyncOperationTest, BringsTheRestWhenAnotherItemHasMadeRoom) {
    const TavuSyncItem first = Want(2);
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    process->preferences->SyncStorageLimit.Set(*storage.UsedSyncStorageSpace() + 1'000'000);
    Want(1, 1);
    EXPECT_EQ(Sync(), SyncOperationState::Cancelled);
    ASSERT_TRUE(process->preferences->SyncLastSyncOperationDiskQuotaReached());
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    StartAutomatically();
    bool isOver = false;
    const QObject context;
    QObject::connect(manager.get(), &SyncOperationManager::idle, &context, [&] { isOver = true; });
    Await(lists.DeleteSyncItemAsync(first));
    EXPECT_TRUE(Eventually([&] { return isOver; }));
    EXPECT_EQ(Songs().size(), 1);
    EXPECT_FALSE(process->preferences->SyncLastSyncOperationDiskQuotaReached());
}

TEST_F(SyncOperationTest, LeavesOutWhatWasDeletedMeanwhile) {
    Async::ManualClock clock;
    StartAutomatically();
    const TavuSyncItem first = Want(3);
    Want(1, 1);
    const char* files = "GET /sync/*/*/library/parts/**";
    attic.Disturb(files, [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    manager->StartSync();
    ASSERT_TRUE(Eventually([&] { return Requests(files) == 1; }));
    Await(lists.DeleteSyncItemAsync(first));
    attic.EndDisturbances();
    attic.Release();
    EXPECT_TRUE(GoesOn(clock)) << "with the other item";
}

TEST_F(SyncOperationTest, KeepsItsReasonWhenThereIsNoMoreRoomThanAtItsBeginning) {
    Want(3);
    process->preferences->SyncStorageLimit.Set(quint64(7'000'000));
    const QObject context;
    const auto changeOnesMind = [&] {  // on the first part; after the last one the run is over
        for (const int limit : {70'000'000, 6'000'000}) {
            process->preferences->SyncStorageLimit.Set(quint64(limit));
            storage.ClearDiskObstacles();
        }
    };
    QObject::connect(manager.get(), &SyncOperationManager::partTransferBeginning, &context, changeOnesMind,
                     Qt::SingleShotConnection);
    EXPECT_EQ(Sync(), SyncOperationState::Cancelled);
    EXPECT_TRUE(process->preferences->SyncLastSyncOperationDiskQuotaReached());
}

TEST_F(SyncOperationTest, KnowsWhenItsDiskHasGone) {
    const TavuSyncItem item = Want(2);
    const QTemporaryDir place;
    const QString disk = place.filePath("disk"), away = place.filePath("away");
    QDir().mkdir(disk);
    EXPECT_EQ(Await(process->syncStorage->MoveSyncStorageFolderAsync(disk)), SyncTransferOutcome::Success);
    for (const char* route : {"GET /sync/*/*/library/sections/**", "GET /sync/*/*/library/parts/**"}) {
        attic.Disturb(route, [&](HttpAnswer&) { QDir().rename(disk, away); });
        EXPECT_EQ(Sync(), SyncOperationState::Cancelled) << route;
        EXPECT_TRUE(process->preferences->SyncLastSyncOperationDiskUnavailable()) << route;
        EXPECT_FALSE(process->preferences->SyncLastSyncOperationMetadataFailed()) << route;
        EXPECT_FALSE(QFileInfo::exists(disk)) << "nothing may be created where the disk was";
        for (const auto& error : Await(process->localDatabase.GetLocalSyncErrorsAsync(item.id)))
            EXPECT_EQ(error.error, SyncTransferOutcome::DiskError);
        attic.EndDisturbances();
        QDir().rename(away, disk);
    }
    QDir().rename(disk, away);
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    attic.ClearLog();
    StartAutomatically();
    EXPECT_TRUE(Rests());
    QDir().rename(away, disk);
    emit lists.syncListUpdated();
    EXPECT_TRUE(Eventually([&] { return Songs().size() == 2 && !manager->IsBusy(); }))
        << "an automatic run downloads them";
    process->preferences->SyncFolderStorageToken.Reset();
}

TEST_F(SyncOperationTest, RestsWhenItCannotRememberWhatFailed) {
    Want(1);
    const auto write = [&](const char* pragma) {  // as with a disk that is full or read-only
        Await(process->localDatabase.RunAsync([=](Platform::SqliteDatabase& database) { database.Run(pragma); }));
    };
    write("PRAGMA query_only = ON");
    EXPECT_EQ(Sync(), SyncOperationState::Cancelled);
    const auto& preferences = *process->preferences;
    EXPECT_TRUE(preferences.SyncLastSyncOperationDiskUnavailable() || preferences.SyncLastSyncOperationDiskFull())
        << "otherwise automatic runs would start again and again, without a message";

    write("PRAGMA query_only = OFF");
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    EXPECT_EQ(Songs().size(), 1);
}

TEST_F(SyncOperationTest, StartsByItselfWhenSomethingIsReady) {
    Want(1);
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    Async::ManualClock clock;
    LoseServer(clock);
    StartAutomatically();
    clock.Advance(20s);
    EXPECT_FALSE(manager->IsBusy());
    EXPECT_FALSE(process->preferences->SyncLastSyncOperationMetadataFailed())
        << "it would keep automatic runs from starting";
    attic.EndDisturbances();
    EXPECT_TRUE(GoesOn(clock));
}

TEST_F(SyncOperationTest, GoesOnAfterItsServerWasOutOfOrder) {
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    Want(2);
    for (const char* route : {"GET /sync/*/*/library/parts/**", "GET /sync/**"}) {
        attic.Disturb(route, [](HttpAnswer& answer) { answer = {.status = 503}; });
        Sync();
        EXPECT_EQ(Songs().size(), 0) << route;
        attic.EndDisturbances();
    }
    Async::ManualClock clock;
    StartAutomatically();
    EXPECT_TRUE(GoesOn(clock, 2));
}

TEST_F(SyncOperationTest, TriesAgainLaterWhenAServerHasFailed) {
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    int count = 0;
    for (const char* route : {"GET /sync/*/*/library/parts/**", "GET /sync/*/*/library/sections"}) {
        Want(++count);
        attic.Disturb(route, [](HttpAnswer& answer) { answer = {.status = 500}; });
        Async::ManualClock clock;
        StartAutomatically();
        Sync();
        attic.EndDisturbances();
        EXPECT_TRUE(AsksAfter(clock, 0min));
        for (int part = 0; part < 4; ++part) EXPECT_TRUE(AsksAfter(clock, 5min));
        EXPECT_EQ(Songs().size(), count - 1) << "the error may be for good: " << route;
        Pass(clock, 16min);
        EXPECT_TRUE(GoesOn(clock, count)) << route;
        automatic.reset();
    }
}

TEST_F(SyncOperationTest, BringsWhatIsNewAfterAnOldServerError) {
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    process->preferences->SyncLastSyncOperationMetadataFailed.Set(true);
    Async::ManualClock clock;
    StartAutomatically();
    Want(1);
    EXPECT_TRUE(GoesOn(clock));
}

TEST_F(SyncOperationTest, BeginsOnlyWhenNobodyChangesTheStorage) {
    Want(1);
    QObject context;
    QObject::connect(manager.get(), &SyncOperationManager::operationStarted, &context,
                     [&] { EXPECT_FALSE(storage.IsChanging()); });
    const auto isIdle = [&] { return !manager->IsBusy(); };
    const auto deletion = storage.DeleteAllContentAsync();
    manager->StartSync();
    Await(deletion);
    EXPECT_TRUE(Eventually(isIdle));
    EXPECT_EQ(Songs().size(), 1);

    manager->StartSync();  // either ends at once, or waits for the deletion
    Await(storage.DeleteAllContentAsync());
    EXPECT_TRUE(Eventually(isIdle));
}

TEST_F(SyncOperationTest, RunsOneAtATimeAndStopsWhenItIsTold) {
    Want(1);
    attic.Disturb("GET /sync/*/*/library/parts/**", [](HttpAnswer& answer) { answer.haltAfter = 100'000; });
    EXPECT_EQ(manager->StartSync(), StartSyncOutcome::Started);
    EXPECT_EQ(manager->StartSync(), StartSyncOutcome::Queued);
    EXPECT_EQ(manager->StartSync(), StartSyncOutcome::AlreadyQueued);
    ASSERT_TRUE(Eventually([&] { return !Songs("file.mp3.tmp").empty(); }));
    manager->CancelSync();
    EXPECT_TRUE(Eventually([&] { return !manager->IsBusy(); })) << "though the server has stopped sending";
    EXPECT_TRUE(process->preferences->SyncLastSyncOperationCancelled());

    SignIn("mia", "rabbit");
    EXPECT_EQ(manager->StartSync(), StartSyncOutcome::DisabledWrongUserAccount);
    EXPECT_EQ(Songs("file.mp3.tmp").size(), 1) << "Jane's unfinished download stays";
}

TEST_F(SyncOperationTest, GoesOnByItselfWhenItsOwnerIsBack) {
    Want(1);
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    attic.Disturb("GET /sync/*/*/library/parts/**", [](HttpAnswer& answer) { answer.haltAfter = 100'000; });
    manager->StartSync();
    ASSERT_TRUE(Eventually([&] { return !Songs("file.mp3.tmp").empty(); }));
    SignIn("mia", "rabbit");
    ASSERT_TRUE(Eventually([&] { return !manager->IsBusy(); }));

    attic.EndDisturbances();
    Async::ManualClock clock;
    SignIn("jane", "harbour");
    StartAutomatically();
    clock.Advance(2s);
    EXPECT_FALSE(manager->IsBusy()) << "her servers have yet to be found";
    FindServer();
    EXPECT_TRUE(GoesOn(clock));
}

TEST_F(SyncOperationTest, StartsByItselfAfterEverythingWasDeletedDuringARun) {
    Want(1);
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    attic.Disturb("GET /sync/*/*/library/parts/**", [](HttpAnswer& answer) { answer.haltAfter = 100'000; });
    manager->StartSync();
    ASSERT_TRUE(Eventually([&] { return !Songs("file.mp3.tmp").empty(); }));
    Await(lists.DeleteAllSyncItemsAsync());
    Await(storage.DeleteAllContentAsync());
    ASSERT_TRUE(Eventually([&] { return !manager->IsBusy(); }));

    attic.EndDisturbances();
    Want(1);
    StartAutomatically();
    EXPECT_TRUE(Eventually([&] { return Songs().size() == 1 && !manager->IsBusy(); }));
}

TEST_F(SyncOperationTest, GoesOnByItselfWhenTheMachineHasSlept) {
    Async::ManualClock clock;
    ASSERT_TRUE(HaltsWithinASong());
    process->lifetime.OnSuspending(ExtendedExecution::Denied);
    ASSERT_TRUE(Eventually([&] { return !manager->IsBusy(); }));
    EXPECT_FALSE(process->preferences->SyncLastSyncOperationCancelled())
        << "it would keep automatic runs from starting, also after a restart";

    attic.EndDisturbances();
    clock.Advance(5s);
    EXPECT_FALSE(manager->IsBusy()) << "the machine is asleep";
    LoseServer(clock);
    process->lifetime.OnResuming();
    clock.Advance(20s);
    EXPECT_FALSE(manager->IsBusy()) << "the server cannot be reached yet";
    attic.EndDisturbances();
    EXPECT_TRUE(GoesOn(clock));
}

TEST_F(SyncOperationTest, GoesOnByItselfWhenTheConnectionIsBack) {
    Async::ManualClock clock;
    StartAutomatically();
    int count = 0;
    for (const char* route : {"GET /sync/*/*/library/sections/**", "GET /sync/*/*/library/parts/**"}) {
        Want(++count);
        attic.Disturb(route, [](HttpAnswer& answer) { answer.cutAfter = 100; });
        manager->StartSync();
        ASSERT_TRUE(Eventually([&] { return !manager->IsBusy(); }));
        attic.EndDisturbances();
        service.Disturb("/**", [](HttpAnswer& answer) { answer.status = 503; });
        Sync();  // in vain, since nobody sends the sync list
        service.EndDisturbances();
        clock.Advance(30s);
        EXPECT_FALSE(manager->IsBusy()) << "a server that cuts every connection must not be asked without a pause";
        if (count == 1) StartAutomatically();  // also after the next start
        EXPECT_TRUE(GoesOn(clock, count)) << route;
    }
}

TEST_F(SyncOperationTest, GoesOnWithTheSameFileAfterAnOutage) {
    Async::ManualClock clock;
    StartAutomatically();
    QStringList begun, arrived;
    std::set<SyncTransferOutcome> outcomes;
    const QObject context;
    QObject::connect(manager.get(), &SyncOperationManager::partTransferBeginning, &context, [&](const auto& part) {
        if (!begun.contains(part.media.ratingKey)) begun << part.media.ratingKey;
    });
    QObject::connect(manager.get(), &SyncOperationManager::mediaTransferCompleted, &context,
                     [&](const SyncedMedia& media, SyncTransferOutcome outcome) {
                         outcomes.insert(outcome);
                         if (outcome == SyncTransferOutcome::Success) arrived << media.ratingKey;
                     });
    int count = 0;
    for (const bool isServerAway : {false, true}) {
        std::atomic<bool> isCut = false, isAway = false;
        attic.Disturb("/**", [&](HttpAnswer& answer) { answer.hangsUp = isAway; });
        attic.Disturb("GET /sync/*/*/library/parts/**", [&, isServerAway](HttpAnswer& answer) {
            if (isCut.exchange(true)) return;
            answer.cutAfter = 100'000;
            isAway = isServerAway;
        });
        Want(count += 3);
        manager->StartSync();
        if (isServerAway) {
            ASSERT_TRUE(Eventually([&] { return isAway && !manager->IsBusy(); }));
            EXPECT_EQ(begun.size(), arrived.size() + 1) << "the others wait for the server, too";
        }
        isAway = false;
        const auto back = clock.Uptime();
        EXPECT_TRUE(GoesOn(clock, count));
        EXPECT_LT(clock.Uptime() - back, 30s) << "soon, though nothing tells that the server is back";
        EXPECT_EQ(arrived, begun);
        attic.EndDisturbances();
    }
    EXPECT_FALSE(outcomes.contains(SyncTransferOutcome::NetworkError)) << "nothing was wrong with the files";
}

TEST_F(SyncOperationTest, AsksWhoIsThereAfterAFilmHasKeptItWaiting) {
    Hotspot network;
    process->serverManager->FindServer(attic.Identifier())->Connections().front()->accessToken = "jane-1";
    Want(1);
    std::optional<BinaryTransferPause> film(std::in_place);
    bool isWaiting = false;
    const QObject context;
    QObject::connect(manager.get(), &SyncOperationManager::partTransferBeginning, &context, [&] { isWaiting = true; });
    manager->StartSync();
    ASSERT_TRUE(Eventually([&] { return isWaiting; }));
    EXPECT_EQ(attic.Tokens(), std::set<QByteArray>{"jane-1"});

    attic.Disturb("/identity", [](HttpAnswer& answer) {
        answer = HttpAnswer::Xml("<MediaContainer machineIdentifier='stranger'/>");
    });
    ++network.lostAddresses;
    attic.ClearLog();
    film.reset();
    ASSERT_TRUE(Eventually([&] { return !manager->IsBusy(); }));
    EXPECT_EQ(attic.Tokens(), std::set<QByteArray>()) << "the user is in another network, where a stranger answers";
    EXPECT_EQ(Requests("GET /sync/*/*/library/parts/**"), 0);

    attic.EndDisturbances();
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    EXPECT_EQ(Songs().size(), 1);
}

TEST_F(SyncOperationTest, GetsTheOtherFilesWhenOneMakesItsServerCrash) {
    std::atomic<bool> isDown = false;
    const auto crashAt = [&](const QString& route) {
        attic.EndDisturbances();
        isDown = false;
        attic.Disturb(route, [&](HttpAnswer&) { isDown = true; });
        attic.Disturb("/**", [&](HttpAnswer& answer) { answer.hangsUp = isDown; });
    };
    Want(3);
    const QString files = "GET /sync/*/*/library/parts/**";
    crashAt(files);
    Sync();
    EXPECT_EQ(Songs().size(), 0);
    crashAt("GET " + attic.Log(files).front().Path());
    Sync();
    EXPECT_TRUE(isDown);
    EXPECT_EQ(Songs().size(), 2);
}

TEST_F(SyncOperationTest, GoesOnByItselfWhenItCostsNothingAnyMore) {
    Hotspot network;
    const TavuSyncItem item = Want(1);
    attic.Disturb("GET /sync/*/*/library/parts/**", [&](HttpAnswer& answer) {
        answer.cutAfter = 500'000;
        network.isMetered = true;
    });
    Async::ManualClock clock;
    StartAutomatically();
    manager->StartSync();
    ASSERT_TRUE(Eventually([&] { return !manager->IsBusy(); }));
    EXPECT_TRUE(Await(process->localDatabase.GetLocalSyncErrorsAsync(item.id)).empty()) << "no transfer has failed";
    attic.EndDisturbances();
    const auto requests = attic.Log().size();
    clock.Advance(5min);
    EXPECT_FALSE(manager->IsBusy()) << "the user does not want to sync over it";
    EXPECT_EQ(attic.Log().size(), requests);
    network.isMetered = false;
    EXPECT_TRUE(GoesOn(clock));
}

TEST_F(SyncOperationTest, StopsWithinAFileWhenItBeginsToCostMoney) {
    Hotspot network;
    auto& mayCost = process->preferences->SyncUseCellularData;
    const TavuSyncItem item = Want(1);
    const QString files = "GET /sync/*/*/library/parts/**";
    attic.Disturb(files, [](HttpAnswer& answer) { answer.haltAfter = 100'000; });
    const auto begins = [&] {
        const auto before = Requests(files);
        manager->StartSync();
        return Eventually([&] { return Requests(files) > before; });
    };
    const auto ends = [&] { return Eventually([&] { return !manager->IsBusy(); }); };
    ASSERT_TRUE(begins());
    network.SetMetered(true);
    EXPECT_TRUE(ends());
    mayCost.Set(true);
    ASSERT_TRUE(begins());
    mayCost.Set(false);
    EXPECT_TRUE(ends()) << "the user has changed the setting";
    EXPECT_TRUE(Await(process->localDatabase.GetLocalSyncErrorsAsync(item.id)).empty()) << "no transfer has failed";

    attic.EndDisturbances();
    Async::ManualClock clock;
    StartAutomatically();
    network.isMetered = false;
    EXPECT_TRUE(GoesOn(clock));
}

TEST_F(SyncOperationTest, BringsByItselfWhatItsServerHasNext) {
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    Async::ManualClock clock;
    StartAutomatically();
    const TavuSyncItem item = Want(1);
    EXPECT_TRUE(GoesOn(clock));
    Want(3);
    EXPECT_TRUE(GoesOn(clock, 3)) << "the user has raised the limit";

    const auto raise = [](auto& item) { item.options["Policy/value"] = "4"; };
    EXPECT_TRUE(attic.SyncLists()->Change(int(item.id), raise));  // as when a song was played on another device
    Pass(clock, 5min);
    EXPECT_TRUE(GoesOn(clock, 4));

    const auto next =
        Async::Make<SyncListManager>(*process->preferences, *process->serverManager, storage, process->localDatabase);
    Await(next->InitializeAsync());
    EXPECT_EQ(next->SyncItems().front().itemsDownloadedCount, 4) << "after a start without a network";
}

TEST_F(SyncOperationTest, DeletesByItselfWhatIsNotWantedAnyMore) {
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    Async::ManualClock clock;
    StartAutomatically();
    Want(3);
    ASSERT_TRUE(GoesOn(clock, 3));
    const TavuSyncItem other = Want(2, 1);
    ASSERT_TRUE(GoesOn(clock, 5));
    Want(1);
    EXPECT_TRUE(GoesOn(clock, 3)) << "the user has lowered the limit";
    Await(lists.DeleteSyncItemAsync(other));
    EXPECT_TRUE(GoesOn(clock, 1));

    const TavuSyncItem elsewhere = Want(2, 1);
    ASSERT_TRUE(GoesOn(clock, 3));
    Await(MyTavuSyncClient(process->preferences->DeviceUuid()).DeleteSyncItemAsync(elsewhere.id));
    Await(lists.TryRefreshAsync());
    EXPECT_TRUE(GoesOn(clock, 1)) << "another device has deleted the item";
}

TEST_F(SyncOperationTest, DeletesByItselfWhatIsNotWantedAnyMoreThoughItMayBringNothing) {
    enum class Stop { CancelledBefore, CancelledAfterwards, OnlyTheUserStarts };
    using enum Stop;
    auto& isCancelled = process->preferences->SyncLastSyncOperationCancelled;
    for (const Stop stop : {CancelledBefore, CancelledAfterwards, OnlyTheUserStarts}) {
        SCOPED_TRACE(int(stop));
        process->preferences->SyncWhenItemsReadyOnServer.Set(false);
        const TavuSyncItem first = Want(2);
        EXPECT_EQ(Sync(), SyncOperationState::Complete);
        ASSERT_EQ(Songs().size(), 2);
        const TavuSyncItem second = Want(1, 1);
        process->preferences->SyncWhenItemsReadyOnServer.Set(stop != OnlyTheUserStarts);
        if (stop != OnlyTheUserStarts) {
            attic.Disturb("GET /sync/*/*/library/parts/**", [](HttpAnswer& answer) { answer.haltAfter = 100'000; });
            manager->StartSync();
            ASSERT_TRUE(Eventually([&] { return !Songs("file.mp3.tmp").empty(); }));
            if (stop == CancelledAfterwards) {
                Await(lists.DeleteSyncItemAsync(first));
                ASSERT_TRUE(Eventually([&] { return !manager->IsBusy(); }));
                attic.Disturb("GET /sync/*/*/library/**", [](HttpAnswer& answer) { answer.haltAfter = 10; });
                manager->StartSync();
                ASSERT_TRUE(Eventually([&] {
                    return manager->Operation() && manager->Operation()->State() == SyncOperationState::WalkingTree;
                }));
            }
            manager->CancelSync();
            ASSERT_TRUE(Eventually([&] { return !manager->IsBusy(); }));
            attic.EndDisturbances();
        }
        if (stop != CancelledAfterwards) Await(lists.DeleteSyncItemAsync(first));

        Async::ManualClock clock;
        StartAutomatically();  // as after a restart
        EXPECT_TRUE(GoesOn(clock, 0));
        EXPECT_TRUE(AsksAfter(clock, 5min));
        EXPECT_TRUE(Rests());
        EXPECT_EQ(Songs().size(), 0) << "the user has to start the other download";
        EXPECT_EQ(isCancelled(), stop != OnlyTheUserStarts);
        EXPECT_EQ(Songs("file.mp3.tmp").size(), stop != OnlyTheUserStarts) << "it goes on from there";
        automatic.reset();
        EXPECT_EQ(Sync(), SyncOperationState::Complete);
        EXPECT_EQ(Songs().size(), 1);
        Await(lists.DeleteSyncItemAsync(second));
    }
}

TEST_F(SyncOperationTest, DeletesByItselfWhatAnUnfinishedRunHasLeft) {
    Hotspot network;
    Want(3);
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    Async::ManualClock clock;
    StartAutomatically();
    std::shared_ptr<SyncOperation> run;
    const QObject context;
    QObject::connect(manager.get(), &SyncOperationManager::operationStarted, &context,
                     [&](const auto& operation) { run = operation; });
    const auto reaches = [&](auto state) {
        return Eventually([&] {
            if (!manager->IsBusy()) clock.Advance(1s);
            return run && run->State() == state;
        });
    };

    attic.Disturb("GET /sync/*/*/library/**", [](HttpAnswer& answer) { answer.haltAfter = 10; });
    Want(2);
    ASSERT_TRUE(reaches(SyncOperationState::WalkingTree));
    network.SetMetered(true);
    ASSERT_TRUE(reaches(SyncOperationState::Cancelled));
    attic.EndDisturbances();
    network.isMetered = false;
    EXPECT_TRUE(GoesOn(clock, 2)) << "the run was cut off";

    run.reset();
    service.Disturb("GET /**", [](HttpAnswer& answer) { answer.status = 503; });
    Want(1);
    ASSERT_TRUE(reaches(SyncOperationState::Cancelled));
    EXPECT_TRUE(run->WasInVain());
    service.EndDisturbances();
    EXPECT_TRUE(GoesOn(clock)) << "the run had no sync list";
}

TEST_F(SyncOperationTest, DeletesByItselfWhatWasLeftOnADiskThatWasAway) {
    const QTemporaryDir place;
    const QString disk = place.filePath("disk"), away = place.filePath("away");
    ASSERT_TRUE(QDir().mkdir(disk));
    Await(storage.MoveSyncStorageFolderAsync(disk));
    Async::ManualClock clock;
    StartAutomatically();
    for (const char* next : {"jane", "mia"}) {
        Want(1);
        Sync();
        ASSERT_EQ(Songs().size(), 1);
        ASSERT_TRUE(QDir().rename(disk, away));
        EXPECT_THROW(Await(lists.DeleteSyncItemAsync(lists.SyncItems().front())), TavuException);
        SignIn(next, QString(next) == "mia" ? "rabbit" : "harbour");
        EXPECT_TRUE(Await(lists.TryRefreshAsync()));
        ASSERT_TRUE(QDir().rename(away, disk));
        EXPECT_TRUE(GoesOn(clock, 0)) << next;
        EXPECT_TRUE(Eventually([&] { return process->preferences->SyncCurrentUserId() == -1; })) << next;
    }
    process->preferences->SyncFolderStorageToken.Reset();
}

TEST_F(SyncOperationTest, BringsByItselfWhatIsNewThoughAnotherFileIsBroken) {
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    Async::ManualClock clock;
    StartAutomatically();
    attic.Disturb("GET /sync/*/*/library/parts/**", [](HttpAnswer& answer) { answer.status = 404; });
    const TavuSyncItem broken = Want(1);
    ASSERT_TRUE(Eventually([&] {
        if (!manager->IsBusy()) clock.Advance(1s);
        return !manager->IsBusy() && !Await(process->localDatabase.GetLocalSyncErrorsAsync(broken.id)).empty();
    }));
    attic.EndDisturbances();
    Pass(clock, 10min);
    EXPECT_TRUE(Rests()) << "the user has to start it again";
    Want(1, 1);
    EXPECT_TRUE(GoesOn(clock, 2));
}

TEST_F(SyncOperationTest, BeginsAnewWhenTheUserChangesWhatIsWanted) {
    Async::ManualClock clock;
    ASSERT_TRUE(HaltsWithinASong());
    attic.EndDisturbances();
    Want(2);
    EXPECT_TRUE(GoesOn(clock, 2)) << "the files of the first run may be old versions now";
}

TEST_F(SyncOperationTest, LeavesAServerInPeaceThatCallsAFileReadyForGood) {
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    attic.On("PUT /sync/*/*/files/*/downloaded", HttpAnswer());
    Async::ManualClock clock;
    Want(1);
    StartAutomatically();
    std::vector<std::chrono::milliseconds> runs;  // when they began
    const QObject context;
    QObject::connect(manager.get(), &SyncOperationManager::operationStarted, &context,
                     [&] { runs.push_back(clock.Uptime()); });
    EXPECT_TRUE(Eventually([&] { return runs.size() == 2 && !manager->IsBusy(); })) << "there may have been more";
    for (int i = 0; i < 4; ++i) clock.Advance(1min);
    EXPECT_EQ(runs.size(), 2u);

    Renew(800'000);
    ASSERT_TRUE(Eventually([&] {
        if (!manager->IsBusy()) clock.Advance(1s);
        Await(TavuHttpClient{}.SendAsync({.url = attic.Url("/identity")}));
        return runs.size() == 4;
    }));
    EXPECT_LT(runs[3] - runs[2], 1min) << "there may have been more new versions";
}

TEST_F(SyncOperationTest, AsksAfterARunWhatItsServerStillConverts) {
    const Async::ManualClock clock;
    const TavuSyncItem item = Want(1);
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    const QString status = QStringLiteral(
        "<SyncList><SyncItems><SyncItem id='%1'><Server machineIdentifier='%2'/><Status state='processing'/>"
        "</SyncItem></SyncItems></SyncList>");
    attic.On("GET /sync/*/status", HttpAnswer::Xml(status.arg(item.id).arg(item.serverId).toUtf8()));
    StartAutomatically();
    const auto isConverting = [&] { return lists.SyncItems().front().state == TavuSyncItemState::Processing; };
    EXPECT_TRUE(Eventually(isConverting));
    EXPECT_EQ(Sync(), SyncOperationState::Complete);  // it has read the list of the account service
    EXPECT_TRUE(Eventually(isConverting));
    EXPECT_FALSE(manager->IsBusy());
}

TEST_F(SyncOperationTest, BringsBackWhatSomethingElseDeleted) {
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    SetSelfServerPort(1);  // the copies are read in the name of this device's own server
    process->serverManager->UpdateSelfServer();
    const TavuSyncItem item = Want(2);
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    const auto songs = Songs();
    for (const bool isAll : {false, true}) {
        if (isAll) QDir(storage.BaseFolder() + "/sync").removeRecursively();
        else
            QFile::remove(storage.LocalPathToAbsoluteLocalPath(
                ServerPathToLocalPath(GetServerPath(attic.Identifier()) + "/library/" + songs.begin()->first)));
        Await(lists.TryRefreshAsync());
        Await(lists.LookForFilesAsync());
        EXPECT_EQ(lists.GetSyncItem(item.id)->itemsReadyCount, isAll ? 2 : 1) << "so the pages say what is missing";
        StartAutomatically();
        EXPECT_TRUE(Eventually([&] { return Songs() == songs && !manager->IsBusy(); }));
        EXPECT_TRUE(Eventually([&] { return lists.GetSyncItem(item.id)->itemsReadyCount == 0; }));
    }
}

TEST_F(SyncOperationTest, BringsBackWhatWasLostWithItsDisk) {
    process->preferences->SyncWhenItemsReadyOnServer.Set(true);
    SetSelfServerPort(1);
    process->serverManager->UpdateSelfServer();
    const QTemporaryDir place;
    const QString disk = place.filePath("disk");
    ASSERT_TRUE(QDir().mkdir(disk));
    Await(storage.MoveSyncStorageFolderAsync(disk));
    Async::ManualClock clock;
    StartAutomatically();
    Want(2);
    ASSERT_TRUE(GoesOn(clock, 2));
    clock.Advance(1min);
    ASSERT_TRUE(Rests());
    ASSERT_TRUE(QDir().rename(disk, place.filePath("away")));
    EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(Platform::DataFolder())), SyncTransferOutcome::Success);
    EXPECT_TRUE(GoesOn(clock, 2));
}

TEST_F(SyncOperationTest, KnowsWhatAKilledRunHasDownloadedBeforeTheAccountDoes) {
    const TavuSyncItem item = Want(2);
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    attic.SyncLists()->Change(int(item.id), [](auto& listed) {
        listed.status["itemsReadyCount"] = "2";
        listed.status["itemsDownloadedCount"] = "0";
    });
    Await(lists.TryRefreshAsync());
    EXPECT_EQ(lists.GetSyncItem(item.id)->itemsReadyCount, 2);
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    EXPECT_EQ(lists.GetSyncItem(item.id)->itemsReadyCount, 0);
    EXPECT_EQ(lists.GetSyncItem(item.id)->itemsDownloadedCount, 2);
}

TEST_F(SyncOperationTest, LosesNothingWhenItIsKilled) {
    Want(4);
    std::minstd_rand random(7);
    for (int kills = 0; kills < 12; ++kills) {
        QProcess sync;
        sync.start(BuiltFile("tests/Probes/tavu-sync"),
                   {service.Url().toString(), attic.Url().toString(), attic.Identifier()});
        ASSERT_TRUE(sync.waitForStarted());
        sync.waitForFinished(int(100 + random() % 900));
        sync.kill();
        sync.waitForFinished();
        for (const auto& [name, content] : Songs()) EXPECT_EQ(content, OnServer(name)) << name.toStdString();
    }
    EXPECT_EQ(Sync(), SyncOperationState::Complete);
    EXPECT_EQ(Songs().size(), 4);
    for (const auto& [name, content] : Songs()) EXPECT_EQ(content, OnServer(name)) << name.toStdString();
    EXPECT_TRUE(Songs("*.tmp").empty());
}
