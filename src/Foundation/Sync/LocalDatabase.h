#pragma once

#include "SyncTransferOutcome.h"

#include <Async/Cancellation.h>
#include <Async/Lock.h>
#include <Net/Account/MyTavuAccount.h>
#include <Platform/Process/ProcessWide.h>
#include <Platform/Storage/Sqlite.h>

#include <QList>

#include <optional>

namespace Tavu {

/// A film, song or picture that the last sync run could not download.
struct LocalSyncError {
    qint64 syncItemId = 0;
    QString ratingKey;
    SyncTransferOutcome error = SyncTransferOutcome::Success;
};

/// What the user did with an item on this device: how far it was watched, and which streams were chosen.
struct LocalViewState {
    qint64 id = 0;          ///< the row; 0 for a state that is not stored yet
    qint64 syncItemId = 0;  ///< 0 for an item without a copy on this device
    QString ratingKey;
    QString serverId;
    qint64 userId = TavuNet::MyTavuAccount::InvalidUserId;  ///< who did that
    bool isDirty = false;  ///< the view offset and count have yet to be sent to the server
    qint64 updatedAt = 0;  ///< seconds since 1970
    std::optional<std::chrono::milliseconds> viewOffset;
    std::optional<int> viewCountDelta;  ///< how often it was watched since the last sync run; -1: marked as unwatched
    std::optional<std::chrono::milliseconds> duration;
    QString guid;
    QString url;
    QString key;
    QString containerKey;
    QString identifier;

    // The chosen streams; empty until the user chooses one.
    std::optional<int> audioStreamId;
    std::optional<int> subtitleStreamId;
    bool areStreamsDirty = false;  ///< the chosen streams have yet to be sent to the server

    bool IsAwaited() const { return isDirty || areStreamsDirty; }  ///< by its server
    /// Whether the item was seen to its end, and the server does not know it yet.
    bool IsFinishedWithoutServer() const { return isDirty && viewCountDelta.value_or(0) > 0 && !viewOffset; }
};

/// What only this device knows: which downloads failed, and what was watched while its server was away.
/// Any thread with an event loop; the thread pool does the work, in the order of the calls. Failures are
/// SqliteExceptions.
class LocalDatabase : public Platform::ProcessWide<LocalDatabase> {
public:
    /// Creates the database when it is missing, and deletes the file of an early version.
    Async::Task<> InitializeAsync();

    // Transfer errors.

    Async::Task<> AddLocalSyncErrorAsync(LocalSyncError error);
    Async::Task<> DeleteLocalSyncErrorsAsync();
    Async::Task<> DeleteLocalSyncErrorsAsync(SyncTransferOutcome kind);
    /// Whether there is an error more severe than `mild`.
    Async::Task<bool> HasLocalSyncErrorsAsync(SyncTransferOutcome mild = SyncTransferOutcome::Success);
    Async::Task<QList<LocalSyncError>> GetLocalSyncErrorsAsync(qint64 syncItemId);
    /// `Success` when there is no error.
    Async::Task<SyncTransferOutcome> GetMostSevereLocalSyncErrorAsync(qint64 syncItemId);

    // View states.

    Async::Task<QList<LocalViewState>> GetLocalViewStatesAsync();
    /// Calls `change` with the stored state of the same item and user, or with `fresh` when there is none, and saves it
    /// unless `change` returns false. Without a copy, a state is needed only until its server has it, and is deleted
    /// then. All of this is one transaction. `change` runs on the thread pool.
    Async::Task<> ChangeLocalViewStateAsync(LocalViewState fresh, std::function<bool(LocalViewState&)> change);
    Async::Task<> DeleteLocalViewStatesAsync(QList<qint64> ids);
    /// Keeps the rows that have yet to be sent to their servers.
    Async::Task<> DeleteCleanLocalViewStatesAsync(QList<qint64> ids);

    /// Deletes all transfer errors and view states, for when nothing is synced any more. Keeps the view states that
    /// have yet to be sent to their servers.
    Async::Task<> DeleteSyncContentAsync();

    /// For other statements: `work` gets the open database, on the thread pool.
    template <class Work>
    auto RunAsync(Work work) {
        using Result = std::invoke_result_t<Work&, Platform::SqliteDatabase&>;
        const auto run = [](std::shared_ptr<File> file, Work work) -> Async::Task<Result> {
            const auto turn = co_await file->lock.Obtain();
            co_return co_await Async::RunInBackground([file, work]() mutable { return Run(*file, work); });
        };
        return run(file_, std::move(work));
    }

private:
    Async::Task<> DeleteLocalViewStatesAsync(QList<qint64> ids, const std::string& statement);

    struct File {
        Async::Lock lock;  ///< guards `database`
        std::optional<Platform::SqliteDatabase> database;
    };
    static Platform::SqliteDatabase& Open(File& file);
    static void PutAside(const Platform::SqliteException& damage);

    /// Some damage shows only while `work` runs. Opens the file once more first, since another process may have
    /// replaced it by a new one; only the second failure replaces it here.
    template <class Work>
    static auto Run(File& file, Work& work) {
        for (int attempt = 1;; ++attempt) {
            try {
                return work(Open(file));
            } catch (const Platform::SqliteException& failure) {
                if (!failure.isDamaged || attempt == 3) throw;
                file.database.reset();
                if (attempt == 2) PutAside(failure);
            }
        }
    }

    const std::shared_ptr<File> file_ = std::make_shared<File>();
};

}  // namespace Tavu
