#include "FolderMove.h"
#include "LocalDatabase.h"
#include "SyncStorage.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Storage/Folders.h>
#include <Platform/Storage/Mounts.h>

#include <QDir>
#include <QStorageInfo>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log changesLog{"SyncStorage"};
/// Stands for our data folder in `SyncFolderMoveInProgressStorageToken`, where an empty text means that nothing is
/// moved.
constexpr char DefaultSyncStorageToken[] = "{d2d3207c-a6fb-44d9-bfcb-89c37794705b}";

/// Resolves symbolic links, so that each folder has only one path.
QString Canonical(const QString& path) {
    const QString canonical = QFileInfo(path).canonicalFilePath();
    return canonical.isEmpty() ? path : canonical;
}

/// A folder inside our data folder counts as the data folder itself.
QString ToRootFolder(const QString& chosen) {
    return IsInFolder(chosen, Platform::DataFolder()) ? Platform::DataFolder() : QDir::cleanPath(chosen);
}

/// False when some files are left.
bool TryRemoveFolder(const QString& folder, const QString& last) {
    changesLog.Debug("Deleting sync storage");
    try {
        RemoveFolder(folder, last);
        changesLog.Debug("Deleted sync storage");
        return true;
    } catch (const std::system_error&) {
        changesLog.Failed("deleting sync storage");
        return false;
    }
}

}  // namespace

/// No run starts to write to the storage as long as a `Change` exists.
class SyncStorage::Change {
public:
    explicit Change(SyncStorage& storage) : storage_(storage) { ++storage_.changes_; }
    Change(const Change&) = delete;
    ~Change() {
        if (--storage_.changes_ == 0) emit storage_.changeEnded();
    }

private:
    SyncStorage& storage_;
};

Async::Task<> SyncStorage::AnnounceChangeAsync() {
    auto [deferral, over] = Async::Defer(Token());
    emit changeBegins(std::move(deferral));
    co_await over;
}

Async::Task<> SyncStorage::InitializeAsync() {
    Platform::FollowMounts(this, [this] { LookForDisk(); });
    Platform::Listen(this, &SyncStorage::storageLocationChanged, this, &SyncStorage::LookForDisk);
    LookForDisk();
    const Change change(*this);
    const auto turn = co_await changing_.Obtain(Token());
    const auto target = InterruptedMove();
    const QString from = RootFolder(), to = target.value_or(from);
    // On the same disk a move is a single rename. The process may have ended before the new folder was saved.
    const bool hasMoved = to != from && co_await Async::RunInBackground([=] {
                              return IsThere(from, std::nullopt) && !QFileInfo::exists(DeviceFolderIn(from)) &&
                                     QFileInfo::exists(DeviceFolderIn(to));
                          });
    if (hasMoved) co_await TryUseFolderAsync(from, to);
    co_await DeleteMovedContentAsync();
}

// Deletion.

Async::Task<bool> SyncStorage::DeleteAllContentAsync() {
    const Change change(*this);
    const auto turn = co_await changing_.Obtain(Token());
    co_await AnnounceChangeAsync();
    changesLog.Debug("Deleting all local sync storage");
    const quint64 used = UsedSyncStorageSpace().value_or(0);
    const bool isDeleted = co_await Async::RunInBackground([root = RootFolder(), base = BaseFolder(), used] {
        // Without its disk, the folder may still be there as an empty mount point.
        const bool isThere = used ? IsThere(root, used) : QFileInfo(root).isDir();
        return isThere && TryRemoveFolder(DeviceFolderIn(root), base);
    });
    if (!isDeleted) co_return false;
    SetUsedSyncStorageSpace(std::nullopt);
    changesLog.Debug("Deleted all local sync storage");
    co_return true;
}

// Moves. The settings always name a folder with all of the content: first it is in the new place, then the settings say
// so, and only then the old place is emptied.

std::optional<QString> SyncStorage::InterruptedMove() const {
    const QString target = preferences_.SyncFolderMoveInProgressStorageToken();
    if (target.isEmpty()) return std::nullopt;
    return target == DefaultSyncStorageToken ? Platform::DataFolder() : target;
}

Async::Task<SyncTransferOutcome> SyncStorage::MoveSyncStorageFolderAsync(QString chosen) {
    const Change change(*this);
    const auto turn = co_await changing_.Obtain(Token());
    co_await AnnounceChangeAsync();
    const QString from = RootFolder(), to = ToRootFolder(chosen);
    auto& inProgress = preferences_.SyncFolderMoveInProgressStorageToken;

    const auto obstacle =
        co_await Async::RunInBackground([=, used = UsedSyncStorageSpace(), isResumed = InterruptedMove() == to] {
            return FindObstacle(from, chosen, used, isResumed);
        });
    if (obstacle) {
        inProgress.Reset();
        co_return *obstacle;
    }
    const bool hadContent = co_await Async::RunInBackground([from] { return QFileInfo::exists(DeviceFolderIn(from)); });
    inProgress.Set(to == Platform::DataFolder() ? QString(DefaultSyncStorageToken) : to);
    co_await TrySaveAsync();
    auto outcome = co_await Async::RunInBackground([=, token = Token()] { return TryMoveOrCopy(from, to, token); });
    if (outcome == SyncTransferOutcome::Success && !co_await TryUseFolderAsync(from, to))
        outcome = SyncTransferOutcome::DiskFull;
    if (outcome == SyncTransferOutcome::Success) {
        co_await DeleteMovedContentAsync();
    } else {
        co_await Async::RunInBackground([=] { UndoMove(from, to, hadContent); });
        inProgress.Reset();
    }
    co_return outcome;
}

/// None when the storage can be moved. A resumed move found enough room when it began, and has filled part of it.
std::optional<SyncTransferOutcome> SyncStorage::FindObstacle(const QString& from, const QString& chosen,
                                                             std::optional<quint64> used, bool isResumed) {
    const QString to = ToRootFolder(chosen);
    if (!QFileInfo(to).isDir() || !QFileInfo(to).isWritable()) {
        changesLog.Error("Unable to create sync storage folder");
        return SyncTransferOutcome::DiskError;
    }
    if (!IsThere(from, used)) {  // its disk is missing
        if (to == Platform::DataFolder()) {
            changesLog.Info("Ignoring inexistent external sync storage folder and reseting to default location.");
            return std::nullopt;
        }
        changesLog.Error("An error occurred while moving the sync cache from {0}: The source folder is not available.",
                         from);
        return SyncTransferOutcome::DiskError;
    }
    const QString base = Canonical(BaseFolderIn(Canonical(from))), target = Canonical(chosen);
    if (target != base && IsInFolder(target, base)) return SyncTransferOutcome::DiskError;
    if (target == base || Canonical(to) == Canonical(from)) return SyncTransferOutcome::AlreadyTransferred;
    if (used && !isResumed && QStorageInfo(from) != QStorageInfo(to) && *used > GetBufferedFreeDiskSpace(to)) {
        changesLog.Error("Unable to create sync storage folder. Not enough free space.");
        return SyncTransferOutcome::DiskFull;
    }
    return std::nullopt;
}

SyncTransferOutcome SyncStorage::TryMoveOrCopy(const QString& from, const QString& to, std::stop_token token) {
    if (QFileInfo::exists(DeviceFolderIn(from)))
        changesLog.Debug("A sync storage folder exists. Contents will be moved to {0}.", DeviceFolderIn(to));
    try {
        MoveOrCopyFolder(DeviceFolderIn(from), DeviceFolderIn(to), std::move(token));
        MakeBaseFolderIn(to);
        return SyncTransferOutcome::Success;
    } catch (const std::system_error& failure) {
        changesLog.Failed("while moving the sync cache to {0}", to);
        if (failure.code() == std::errc::filename_too_long) return SyncTransferOutcome::MaxPathError;
        return failure.code() == std::errc::no_space_on_device ? SyncTransferOutcome::DiskFull
                                                               : SyncTransferOutcome::DiskError;
    }
}

/// Undoes a move that failed. What was in the new folder before stays there.
void SyncStorage::UndoMove(const QString& from, const QString& to, bool hadContent) {
    if (!IsThere(from, std::nullopt)) return;  // its disk is missing
    const QString before = DeviceFolderIn(from), after = DeviceFolderIn(to);
    try {
        const bool isRenamed = hadContent && !QFileInfo::exists(before);
        if (isRenamed) MoveOrCopyFolder(after, before, {});
        RemoveCopies(before, after, to);
    } catch (const std::system_error&) {
        changesLog.Failed("after moving the sync cache to {0}", to);
    }
}

Async::Task<bool> SyncStorage::TrySaveAsync() {
    try {
        co_await preferences_.SavedAsync();
        co_return true;
    } catch (const std::runtime_error&) {
        co_return false;  // for example on a full disk
    }
}

/// Saves `to` as the folder of the storage. False when the preferences cannot be written; then everything is as before.
Async::Task<bool> SyncStorage::TryUseFolderAsync(QString from, QString to) {
    const auto note = [this](const QString& root, const QString& left) {
        const auto together = preferences_.Together();
        preferences_.SyncFolderStorageToken.Set(root == Platform::DataFolder() ? QString() : root);
        preferences_.SyncFolderMovedFrom.Set(left);
        preferences_.SyncFolderMoveInProgressStorageToken.Reset();
    };
    const bool isOldThere = co_await Async::RunInBackground([from] { return QFileInfo::exists(from); });
    note(to, isOldThere ? from : QString());
    if (!co_await TrySaveAsync()) {
        note(from, {});
        co_return false;
    }
    ClearDiskObstacles();
    const bool hasContent = co_await Async::RunInBackground([to] { return QFileInfo::exists(DeviceFolderIn(to)); });
    if (!hasContent) SetUsedSyncStorageSpace(std::nullopt);  // the content was lost with its disk
    co_return true;
}

void SyncStorage::ClearDiskObstacles() {
    LogExceptionIfFaulted(LocalDatabase::Current()->DeleteLocalSyncErrorsAsync());
    {
        const auto together = preferences_.Together();
        preferences_.SyncLastSyncOperationDiskFull.Reset();
        preferences_.SyncLastSyncOperationDiskQuotaReached.Reset();
        preferences_.SyncLastSyncOperationDiskUnavailable.Reset();
    }
    emit roomChanged();
}

/// Deletes what the last move has left in the old folder. When the old disk is missing, a later call does so.
Async::Task<> SyncStorage::DeleteMovedContentAsync() {
    const QString left = preferences_.SyncFolderMovedFrom();
    const bool isDeleted = left.isEmpty() || left == RootFolder() || co_await Async::RunInBackground([left] {
                               return QFileInfo(left).isDir() && TryRemoveFolder(DeviceFolderIn(left), left);
                           });
    if (isDeleted) preferences_.SyncFolderMovedFrom.Reset();
}

}  // namespace Tavu
