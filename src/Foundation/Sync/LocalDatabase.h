#pragma once

#include "SyncTransferOutcome.h"

#include <Async/Cancellation.h>
#include <Async/Lock.h>
#include <Platform/Process/ProcessWide.h>
#include <Platform/Storage/Sqlite.h>

#include <QList>

#include <optional>

namespace Tavu {

/// A file that the last run could not bring here.
struct LocalSyncError {
    qint64 syncItemId = 0;
    QString ratingKey;
    SyncTransferOutcome error = SyncTransferOutcome::Success;
};

/// What happened to a synced item on this device.
struct LocalViewState {
    qint64 id = 0;  ///< its row; 0 while it has none
    qint64 syncItemId = 0;
    QString ratingKey;
    QString serverId;
    bool isDirty = false;  ///< its server does not know how far, or how often, it was watched
    qint64 updatedAt = 0;  ///< seconds since 1970
    std::optional<std::chrono::milliseconds> viewOffset;
    std::optional<int> viewCountDelta;  ///< how often it was watched since; -1: marked as unwatched
    std::optional<std::chrono::milliseconds> duration;
    QString guid;
    QString url;
    QString key;
    QString containerKey;
    QString identifier;

    // None while nobody has chosen any.
    std::optional<int> audioStreamId;
    std::optional<int> subtitleStreamId;
    bool areStreamsDirty = false;  ///< its server does not know of that choice
};

/// What this device alone knows of synced items: which files did not arrive, and what was watched without the server.
/// Any thread with an event loop; the thread pool does the work, in the order in which it was asked for. Failures are
/// SqliteExceptions.
class LocalDatabase : public Platform::ProcessWide<LocalDatabase> {
public:
    /// Makes the file when it is missing, and deletes what an early version left.
    Async::Task<> InitializeAsync();

    // Transfer errors.

    Async::Task<> AddLocalSyncErrorAsync(LocalSyncError error);
    Async::Task<> DeleteLocalSyncErrorsAsync();
    Async::Task<> DeleteLocalSyncErrorsAsync(SyncTransferOutcome kind);
    /// Whether there is one that is more severe than `mild`.
    Async::Task<bool> HasLocalSyncErrorsAsync(SyncTransferOutcome mild = SyncTransferOutcome::Success);
    Async::Task<QList<LocalSyncError>> GetLocalSyncErrorsAsync(qint64 syncItemId);
    /// `Success` when there is none.
    Async::Task<SyncTransferOutcome> GetMostSevereLocalSyncErrorAsync(qint64 syncItemId);

    // View states.

    Async::Task<QList<LocalViewState>> GetLocalViewStatesAsync();
    /// Calls `change` with the state of this item, or with a new one; saves it unless the answer is false. Nobody gets
    /// in between. `change` runs on the thread pool.
    Async::Task<> ChangeLocalViewStateAsync(qint64 syncItemId, QString ratingKey,
                                            std::function<bool(LocalViewState&)> change);
    Async::Task<> DeleteLocalViewStatesAsync(QList<qint64> ids);
    /// Leaves out those that their servers do not know.
    Async::Task<> DeleteCleanLocalViewStatesAsync(QList<qint64> ids);

    /// All of both, when nothing is synced any more.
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
    Async::Task<> DeleteLocalViewStatesAsync(QList<qint64> ids, const char* statement);

    struct File {
        Async::Lock lock;  ///< guards the rest
        std::optional<Platform::SqliteDatabase> database;
    };
    static Platform::SqliteDatabase& Open(File& file);
    static void PutAside(const Platform::SqliteException& damage);

    /// Some damage shows only in the middle of the work. Another process may have begun a new file by then.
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
