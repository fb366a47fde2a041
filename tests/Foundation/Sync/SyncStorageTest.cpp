#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Process.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>
#include <Support/FullDisk.h>
#include <Support/Places.h>

#include <QDirIterator>
#include <QProcess>
#include <QRandomGenerator>

using namespace Tavu;

namespace {

struct SyncStorageTest : testing::Test {
    using Files = QMap<QString, QByteArray>;

    SyncStorageTest() {
        process->preferences->SyncFolderStorageToken.Reset();
        process->preferences->SyncCachedUsedDiskSpace.Reset();
        QDir(storage.BaseFolder()).removeRecursively();
        for (int i = 0; i < 30; ++i) Write(QStringLiteral("/library/%1/index.xml.gz").arg(i), QByteArray::number(i));
        Write("/library/parts/1/film.mkv", QByteArray(3 << 20, 'f'));
        Write("/library/parts/2/film.mkv.tmp", QByteArray(100'000, 't'));
    }
    ~SyncStorageTest() override { process->End(); }

    void Write(const QString& path, const QByteArray& content) {
        const QString local =
            storage.LocalPathToAbsoluteLocalPath(ServerPathToLocalPath(OriginalServerPathToServerPath("attic", path)));
        QDir().mkpath(QFileInfo(local).path());
        QFile file(local);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }

    static Files Read(const QString& folder) {
        Files files;
        for (QDirIterator all(folder, QDir::Files, QDirIterator::Subdirectories); all.hasNext();) {
            QFile file(all.next());
            file.open(QIODevice::ReadOnly);
            if (!file.fileName().endsWith("SyncLists.xml"))
                files[QDir(folder).relativeFilePath(file.fileName())] = file.readAll();
        }
        return files;
    }
    Files All() const {
        Files all;
        for (const QString& root : {Platform::DataFolder(), otherDisk.path(), sameDisk.path()})
            for (const auto& [name, content] : Read(root + "/SyncStorage").asKeyValueRange())
                all[root + name] = content;
        return all;
    }

    std::unique_ptr<Process> process = std::make_unique<Process>(ProcessRole::Window, TavuNet::LogIdentifier::Tavu);
    SyncStorage& storage = *process->syncStorage;
    // A move to another disk copies the files; on the same disk it only renames the folder.
    const QTemporaryDir otherDisk{(QFileInfo("/dev/shm").isWritable() ? "/dev/shm" : QDir::tempPath()) +
                                  "/tavu-XXXXXX"};
    const QTemporaryDir sameDisk;
};

}  // namespace

TEST_F(SyncStorageTest, MovesToAnotherDiskAndBack) {
    const Files files = Read(storage.BaseFolder());
    ASSERT_EQ(files.size(), 32);
    for (const QString& folder : {otherDisk.path(), sameDisk.path(), Platform::DataFolder()}) {
        EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(folder)), SyncTransferOutcome::Success);
        EXPECT_EQ(storage.BaseFolder(), folder + "/SyncStorage");
        EXPECT_EQ(Read(storage.BaseFolder()), files);
        EXPECT_EQ(All().size(), files.size()) << "nothing is left in the old folders";
        EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(folder)), SyncTransferOutcome::AlreadyTransferred);
    }
    EXPECT_TRUE(storage.IsSyncStorageOnDefaultLocation());
    EXPECT_TRUE(Await(storage.DeleteAllContentAsync()));
    EXPECT_TRUE(All().isEmpty());
}

TEST_F(SyncStorageTest, MovesToTheFolderAboveButNotIntoItself) {
    const Files files = Read(storage.BaseFolder());
    const QString folder = sameDisk.path() + "/media", inside = storage.BaseFolder() + "/sync";
    EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(inside)), SyncTransferOutcome::DiskError);
    ASSERT_TRUE(QDir().mkdir(folder));
    for (const QString& target : {folder, sameDisk.path()}) {
        EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(target)), SyncTransferOutcome::Success);
        EXPECT_EQ(Read(target + "/SyncStorage"), files);
    }
    EXPECT_FALSE(QFileInfo::exists(folder + "/SyncStorage"));
}

TEST_F(SyncStorageTest, LeavesEverythingWhereItIsWhenTheOtherDiskIsFull) {
    const Files files = All();
    {
        const FullDisk disk(2 << 20);
        EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(otherDisk.path())), SyncTransferOutcome::DiskError);
    }
    EXPECT_EQ(All(), files);
    EXPECT_FALSE(storage.InterruptedMove());
    storage.SetUsedSyncStorageSpace(quint64(1) << 60);
    EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(otherDisk.path())), SyncTransferOutcome::DiskFull);
    EXPECT_EQ(All(), files);
    process->preferences->SyncFolderMoveInProgressStorageToken.Set(otherDisk.path());
    EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(otherDisk.path())), SyncTransferOutcome::Success)
        << "an interrupted move has filled the disk itself";
}

TEST_F(SyncStorageTest, KeepsWhatIsOnADiskThatIsChosenAgain) {
    EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(otherDisk.path())), SyncTransferOutcome::Success);
    for (const bool isSyncedMeanwhile : {false, true}) {
        Files files = Read(storage.BaseFolder());
        process->preferences->SyncFolderStorageToken.Reset();  // as when the disk was forgotten at home
        if (isSyncedMeanwhile) {
            const QByteArray newer(2 << 20, 'n');
            Write("/library/parts/1/film.mkv", newer);
            for (auto [name, content] : files.asKeyValueRange())
                if (name.endsWith("/parts/1/film.mkv")) content = newer;
        }
        const Files before = All();
        {
            const FullDisk disk(isSyncedMeanwhile ? 1 << 20 : 0);  // without room for the film, or for the settings
            EXPECT_NE(Await(storage.MoveSyncStorageFolderAsync(otherDisk.path())), SyncTransferOutcome::Success);
        }
        EXPECT_EQ(All(), before);
        EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(otherDisk.path())), SyncTransferOutcome::Success);
        EXPECT_EQ(Read(storage.BaseFolder()), files);
        EXPECT_EQ(All().size(), files.size()) << "nothing is left in the old folder";
    }
}

TEST_F(SyncStorageTest, WaitsForWhoeverWrites) {
    const int count = All().size();
    Async::Deferral writing;
    bool hasEnded = false;
    QObject::connect(&storage, &SyncStorage::changeBegins, [&](Async::Deferral deferral) { writing = deferral; });
    QObject::connect(&storage, &SyncStorage::changeEnded, [&] { hasEnded = true; });
    const auto deletion = storage.DeleteAllContentAsync();
    EXPECT_TRUE(Eventually([&] { return writing != nullptr; }));
    Async::Home::Settle();
    EXPECT_TRUE(storage.IsChanging());
    EXPECT_EQ(All().size(), count);
    writing.reset();
    EXPECT_TRUE(Await(deletion));
    EXPECT_TRUE(hasEnded && !storage.IsChanging());
}

TEST_F(SyncStorageTest, DoesWithoutADiskThatIsGone) {
    EXPECT_TRUE(Await(storage.DeleteAllContentAsync()));
    auto& isMissed = process->preferences->SyncLastSyncOperationDiskUnavailable;
    const QString emptyMountPoint = sameDisk.path();
    for (const QString& folder : {QString("/media/gone"), emptyMountPoint}) {
        storage.SetUsedSyncStorageSpace(3 << 20);
        isMissed.Set(true);
        process->preferences->SyncFolderStorageToken.Set(folder);
        EXPECT_FALSE(storage.GetSyncFolder());
        EXPECT_FALSE(storage.MakeFolderFor(storage.BaseFolder() + "/sync/device/attic/film.mkv"));
        EXPECT_FALSE(QFileInfo::exists(storage.BaseFolder())) << "a run that still writes must not create the folder";
        EXPECT_FALSE(Await(storage.DeleteAllContentAsync())) << "the files may come back with their disk";
        EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(otherDisk.path())), SyncTransferOutcome::DiskError);
        EXPECT_TRUE(isMissed());
        EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(Platform::DataFolder())), SyncTransferOutcome::Success);
        EXPECT_TRUE(storage.Initialized());
        EXPECT_FALSE(isMissed()) << "it would keep automatic runs from starting";
        EXPECT_FALSE(storage.UsedSyncStorageSpace()) << "the content was lost with its disk";
    }
}

TEST_F(SyncStorageTest, FollowsItsDiskToAnotherMountPoint) {
    const QString stick = sameDisk.filePath("STICK"), renamed = stick + '1';
    ASSERT_TRUE(QDir().mkpath(stick + "/Media"));
    ASSERT_EQ(Await(storage.MoveSyncStorageFolderAsync(stick + "/Media")), SyncTransferOutcome::Success);
    storage.SetUsedSyncStorageSpace(3 << 20);
    const auto isAt = [&](const QString& folder) {
        storage.LookForDisk();  // as when a disk was mounted
        return Eventually(
            [&] { return storage.BaseFolder() == folder + "/Media/SyncStorage" && storage.Initialized(); });
    };
    ASSERT_TRUE(QDir().rename(stick, renamed) && QDir().mkdir(stick));
    EXPECT_TRUE(isAt(renamed)) << "the old mount point was left behind";
    ASSERT_TRUE(QDir().rmdir(stick) && QDir().rename(renamed, stick));
    EXPECT_TRUE(isAt(stick));
    EXPECT_EQ(Read(storage.BaseFolder()).size(), 32);
}

TEST_F(SyncStorageTest, TouchesNothingWithoutTheSettings) {
    process.reset();
    const QString settings = Platform::ConfigFolder() + "/settings.db";
    ASSERT_TRUE(QFile::rename(settings, settings + ".away") && QDir().mkdir(settings));  // cannot be opened
    process = std::make_unique<Process>(ProcessRole::Window, TavuNet::LogIdentifier::Tavu);
    EXPECT_FALSE(process->syncStorage->Initialized()) << "the preferences name the storage folder";
    process->End();
    ASSERT_TRUE(QDir().rmdir(settings) && QFile::rename(settings + ".away", settings));
}

TEST_F(SyncStorageTest, TakesNoOtherDiskForItsOwnBeforeThereIsContent) {
    EXPECT_TRUE(Await(storage.DeleteAllContentAsync()));
    EXPECT_EQ(Await(storage.MoveSyncStorageFolderAsync(otherDisk.path())), SyncTransferOutcome::Success);
    EXPECT_TRUE(storage.Initialized());
    EXPECT_TRUE(Await(storage.DeleteAllContentAsync()));
    EXPECT_TRUE(storage.Initialized());
    ASSERT_TRUE(QDir(otherDisk.filePath("SyncStorage")).removeRecursively());  // leaves an empty mount point
    EXPECT_FALSE(storage.Initialized());
    EXPECT_EQ(storage.GetBufferedFreeDiskSpace(), SyncStorage::Unavailable);
}

TEST_F(SyncStorageTest, LosesNothingWhenItIsKilledWhileItMoves) {
    const Files files = Read(storage.BaseFolder());
    process->End();
    QStringList folders{otherDisk.path(), sameDisk.path(), Platform::DataFolder()};
    constexpr int toItsEnd = -1;
    const auto run = [](const QStringList& arguments, int lifetime) {
        QProcess mover;
        mover.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        mover.start(BuiltFile("tests/Probes/tavu-sync-storage"), arguments);
        if (!mover.waitForFinished(lifetime)) {
            mover.kill();
            mover.waitForFinished();
        }
        return QString::fromUtf8(mover.readAllStandardOutput()).trimmed();
    };
    for (int kills = 0; kills < 8; ++kills)
        run({folders[kills % folders.size()]}, QRandomGenerator::global()->bounded(20, 300));
    EXPECT_EQ(Read(run({}, toItsEnd)), files);
    EXPECT_EQ(All().size(), files.size());
}

TEST_F(SyncStorageTest, KeepsToADiskThatIsMissingAfterAnInterruptedMove) {
    // On the way back from the disk, only some files have arrived. Without the disk, its mount point is empty.
    const QString emptyMountPoint = sameDisk.path();
    process->preferences->SyncFolderStorageToken.Set(emptyMountPoint);
    process->preferences->SyncFolderMoveInProgressStorageToken.Set("{d2d3207c-a6fb-44d9-bfcb-89c37794705b}");
    Await(storage.InitializeAsync());
    EXPECT_EQ(storage.BaseFolder(), emptyMountPoint + "/SyncStorage");
    EXPECT_TRUE(storage.InterruptedMove()) << "it can be finished when the disk is back";
}

TEST_F(SyncStorageTest, TellsHowMuchARunMayWrite) {
    auto& limit = process->preferences->SyncStorageLimit;
    constexpr quint64 megabyte = 1 << 20;
    const quint64 free = storage.GetBufferedFreeDiskSpace();
    ASSERT_GT(free, 2 * megabyte);
    const struct {
        std::optional<quint64> used;
        quint64 limit, space;
        bool isUserLimited;
    } cases[] = {{{}, megabyte, megabyte, true},
                 {megabyte / 4, megabyte, megabyte / 4 * 3, true},
                 {megabyte, megabyte, 0, true},
                 {2 * megabyte, megabyte, 0, true}};
    for (const auto& [used, most, space, isUserLimited] : cases) {
        limit.Set(most);
        storage.SetUsedSyncStorageSpace(used);
        const auto available = storage.GetSyncAvailableDiskSpace();
        EXPECT_TRUE(available.space == space && available.isUserLimited == isUserLimited) << used.value_or(0);
    }
    const bool isDiskKnown = free != SyncStorage::Unavailable;  // some containers do not tell the free space
    if (isDiskKnown) {
        limit.Set(free / 2 * 3);
        storage.SetUsedSyncStorageSpace(free);
        EXPECT_TRUE(storage.GetSyncAvailableDiskSpace().isUserLimited)
            << "the limit leaves half of the free space unused";
    }
    limit.Set(isDiskKnown ? free * 4 : free);
    storage.SetUsedSyncStorageSpace(std::nullopt);
    storage.AddUsedSyncStorageSpace(5);
    EXPECT_FALSE(storage.UsedSyncStorageSpace()) << "unknown until a run has counted all files";
    EXPECT_FALSE(storage.GetSyncAvailableDiskSpace().isUserLimited);
    limit.Reset();
}
