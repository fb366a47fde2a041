#include <App/Views/Sync/SyncStorageManagement.h>
#include <App/WindowTest.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncStorage.h>

using namespace Tavu;

/// The user keeps synced media on another disk.
class SyncStorageManagement : public WindowTest {
protected:
    void SetUp() override {
        Start();
        EXPECT_TRUE(QDir().mkpath(QFileInfo(File()).path()));
        QFile file(File());
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    }
    void TearDown() override {
        Preferences().SyncFolderStorageToken.Reset();
        Preferences().SyncFolderMoveInProgressStorageToken.Reset();
        WindowTest::TearDown();
    }
    Tavu::Preferences& Preferences() { return *program->process.preferences; }
    /// The present path of a synced film.
    QString File() {
        return program->process.syncStorage->LocalPathToAbsoluteLocalPath(
            ServerPathToLocalPath(GetServerPath("attic") + "/library/film.mkv"));
    }

    // On the same disk a move would be over at once.
    const QTemporaryDir disk{(QFileInfo("/dev/shm").isWritable() ? "/dev/shm" : QDir::tempPath()) + "/tavu-XXXXXX"};
};

TEST_F(SyncStorageManagement, TellsHowAMoveWent) {
    LaunchShell();
    const QString inside = File();
    EXPECT_EQ(Await(MoveSyncStorageFolderAsync(disk.path())), SyncTransferOutcome::Success);
    EXPECT_TRUE(Shows("Sync content has been moved to the new location"));
    EXPECT_TRUE(File().startsWith(disk.path()) && QFileInfo::exists(File()) && !QFileInfo::exists(inside));
    EXPECT_EQ(Await(MoveSyncStorageFolderAsync("/proc")), SyncTransferOutcome::DiskError);
    EXPECT_TRUE(
        Shows("Unable to move sync content to the new location.\n\n"
              "Please make sure there is enough free space at /proc."));

    EXPECT_EQ(Await(ResetSyncStorageFolderAsync()), SyncTransferOutcome::Success);
    EXPECT_TRUE(Shows("Sync content has been moved back to the application folder"));
    EXPECT_TRUE(File() == inside && QFileInfo::exists(inside));
}

TEST_F(SyncStorageManagement, AsksBeforeItGivesUpADiskThatIsNotThere) {
    LaunchShell();
    Preferences().SyncFolderStorageToken.Set("/nowhere");
    const auto refused = ResetSyncStorageFolderAsync();
    Press("No");
    EXPECT_EQ(Await(refused), SyncTransferOutcome::Cancelled);
    EXPECT_EQ(Preferences().SyncFolderStorageToken(), "/nowhere");
    const auto reset = ResetSyncStorageFolderAsync();
    Press("Yes");
    EXPECT_EQ(Await(reset), SyncTransferOutcome::Success);
    EXPECT_TRUE(Shows("Sync location has been reset to the application folder"));
}

TEST_F(SyncStorageManagement, TheNextRunFinishesAMove) {
    Preferences().SyncFolderMoveInProgressStorageToken.Set(disk.path());
    ASSERT_TRUE(QDir().mkdir(disk.filePath("SyncStorage")));
    LaunchShell();
    EXPECT_TRUE(Shows("Sync content has been moved to the new location"));
    EXPECT_TRUE(File().startsWith(disk.path()) && QFileInfo::exists(File()));

    const QTemporaryDir emptyMountPoint;
    for (const QString& missingDisk : {QString("/nowhere"), emptyMountPoint.path()}) {
        Preferences().SyncFolderMoveInProgressStorageToken.Set(missingDisk);
        Start();
        LaunchShell();
        EXPECT_TRUE(
            Shows("Unable to move local sync content to new location.\n\n"
                  "Please make sure it is still available and there is enough free space."));
        Press("OK");
        EXPECT_EQ(SyncStorage::Current()->InterruptedMove(), missingDisk) << "the next start tries again";
    }
}
