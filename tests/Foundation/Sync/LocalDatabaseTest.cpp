#include <Foundation/Sync/LocalDatabase.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>

#include <QFile>

using namespace Tavu;
using namespace std::chrono_literals;

namespace {

struct LocalDatabaseTest : testing::Test {
    LocalDatabaseTest() {
        for (const char* part : {"", "-wal", "-shm"}) QFile::remove(file + part);
    }

    LocalViewState Film() {
        const auto states = Await(database.GetLocalViewStatesAsync());
        return states.isEmpty() ? LocalViewState() : states.front();
    }

    const QString file = Platform::DataFolder() + "/Tavu.Local.db";
    LocalDatabase database;
};

}  // namespace

TEST_F(LocalDatabaseTest, TellsTheWorstErrorOfAnItem) {
    for (const auto& [item, error] : {std::pair(7, SyncTransferOutcome::NetworkError),
                                      {7, SyncTransferOutcome::DiskFull},
                                      {7, SyncTransferOutcome::ServerError},
                                      {8, SyncTransferOutcome::MaxPathError}})
        Await(database.AddLocalSyncErrorAsync({.syncItemId = item, .ratingKey = "1", .error = error}));
    EXPECT_EQ(Await(database.GetLocalSyncErrorsAsync(7)).size(), 3);
    EXPECT_EQ(Await(database.GetMostSevereLocalSyncErrorAsync(7)), SyncTransferOutcome::DiskFull);
    EXPECT_EQ(Await(database.GetMostSevereLocalSyncErrorAsync(9)), SyncTransferOutcome::Success);
    Await(database.DeleteLocalSyncErrorsAsync());
    EXPECT_FALSE(Await(database.HasLocalSyncErrorsAsync()));
}

TEST_F(LocalDatabaseTest, KeepsWhatWasWatchedUntilTheServerKnows) {
    const LocalViewState fresh{.syncItemId = 7, .ratingKey = "42", .serverId = "attic"};
    const auto watch = [&](auto change) { Await(database.ChangeLocalViewStateAsync(fresh, change)); };
    watch([](LocalViewState& state) {
        state.viewOffset = 90s;
        state.isDirty = true;
        return true;
    });
    watch([](LocalViewState& state) {
        state.viewCountDelta = state.viewCountDelta.value_or(0) + 1;
        state.viewOffset.reset();
        return true;
    });
    watch([](LocalViewState& state) {
        state.viewCountDelta = 100;
        return false;  // discards the change
    });
    EXPECT_EQ(Film().viewCountDelta, 1);
    EXPECT_FALSE(Film().viewOffset);
    EXPECT_EQ(Film().serverId, "attic");
    EXPECT_EQ(Await(database.GetLocalViewStatesAsync()).size(), 1);

    Await(database.DeleteCleanLocalViewStatesAsync({Film().id}));
    EXPECT_TRUE(Film().isDirty);
    watch([](LocalViewState& state) {
        state.isDirty = false;
        state.subtitleStreamId = 0;
        state.areStreamsDirty = true;
        return true;
    });
    Await(database.DeleteCleanLocalViewStatesAsync({Film().id}));
    EXPECT_TRUE(Film().areStreamsDirty);
    EXPECT_EQ(Film().subtitleStreamId, 0);
    EXPECT_FALSE(Film().audioStreamId);
    watch([](LocalViewState& state) {
        state.areStreamsDirty = false;
        return true;
    });
    Await(database.DeleteCleanLocalViewStatesAsync({Film().id}));
    EXPECT_TRUE(Await(database.GetLocalViewStatesAsync()).isEmpty());
}

TEST_F(LocalDatabaseTest, BeginsAnewWhenTheFileIsDamaged) {
    QFile damaged(file);
    ASSERT_TRUE(damaged.open(QIODevice::WriteOnly));
    damaged.write(QByteArray(10'000, 'x'));
    damaged.close();
    Await(database.InitializeAsync());
    EXPECT_FALSE(Await(database.HasLocalSyncErrorsAsync()));
    EXPECT_TRUE(QFile::exists(file + ".damaged"));

    // The first page is intact, so the damage shows only when a later one is read.
    Await(database.AddLocalSyncErrorAsync({7, "1", SyncTransferOutcome::ServerError}));
    Await(database.RunAsync([](auto& open) { open.Run("PRAGMA wal_checkpoint(TRUNCATE)"); }));
    ASSERT_TRUE(damaged.open(QIODevice::ReadWrite));
    damaged.seek(4096);
    damaged.write(QByteArray(damaged.size() - 4096, 'x'));
    damaged.close();
    LocalDatabase other;
    EXPECT_FALSE(Await(other.HasLocalSyncErrorsAsync()));
    Await(other.AddLocalSyncErrorAsync({7, "1", SyncTransferOutcome::ServerError}));
    EXPECT_TRUE(Await(other.HasLocalSyncErrorsAsync()));
}
