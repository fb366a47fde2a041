#pragma once

#include "SyncPaths.h"
#include "SyncTransferOutcome.h"

#include <Async/Completion.h>
#include <Async/Lock.h>
#include <Async/Scope.h>
#include <Platform/Process/ProcessWide.h>

#include <QObject>

namespace Tavu {

class Preferences;

/// How much a run may still write.
struct AvailableDiskSpace {
    quint64 space = 0;           ///< bytes
    bool isUserLimited = false;  ///< the user's limit is reached before the disk is full
};

/// The files of synced content. They lie in "SyncStorage/sync/<device>/<server>", in our data folder or in a folder
/// that the user chose, which may be on a disk that is not mounted.
class SyncStorage : public QObject, public Async::Object, public Platform::ProcessWide<SyncStorage> {
    Q_OBJECT
public:
    /// The free space is unknown, for example because the disk is missing.
    static constexpr quint64 Unavailable = ~quint64(0);

    explicit SyncStorage(Preferences& preferences);

    // Any thread. Functions that access the disk may block.

    bool IsSyncStorageOnDefaultLocation() const;
    /// ".../SyncStorage", where all local paths begin; it need not exist.
    QString BaseFolder() const;
    /// Fails when a symbolic link is on the way there.
    QString LocalPathToAbsoluteLocalPath(const QString& localPath) const;
    /// Empty for a file outside the storage.
    QString AbsoluteLocalPathToLocalPath(const QString& path) const;

    /// The folder of the content, which is created when it is missing. None when that fails, or the disk is missing.
    std::optional<QString> GetSyncFolder() const;
    /// Whether the folder that `GetSyncFolder` found can still be written to. Creates nothing: when the disk was
    /// removed, the path may lead to another disk.
    bool IsStillThere() const;
    /// Creates the parent folder for a synced file. False when that fails, or when the disk with the content was
    /// removed: then the path leads to another disk, where nothing is created.
    bool MakeFolderFor(const QString& path) const;
    /// Whether the disk with the storage is mounted. Without the disk, its mount point may be an empty folder. `used`
    /// is how many bytes of synced files there should be.
    static bool IsThere(const QString& root, std::optional<quint64> used);
    /// Whether the disk with the content is mounted. Creates nothing.
    bool IsDiskThere() const { return IsThere(RootFolder(), UsedSyncStorageSpace()); }
    /// Whether the folder exists and can be written to.
    bool Initialized() const { return GetSyncFolder().has_value(); }
    /// The identifiers of the servers that have files here.
    QStringList GetServers() const;
    std::optional<QString> TryGetFolder(const QString& serverPath) const;
    std::optional<QString> TryGetFile(const QString& serverPath) const;

    /// Free bytes on the disk, less 100 MB that always stay free.
    quint64 GetBufferedFreeDiskSpace(quint64 freed = 0) const;
    static quint64 GetBufferedFreeDiskSpace(const QString& folder, quint64 freed = 0);
    /// `freed`: as it would be after synced files of so many bytes were deleted.
    AvailableDiskSpace GetSyncAvailableDiskSpace(quint64 freed = 0) const;
    /// The size of all synced files in bytes; none until a run has counted it.
    std::optional<quint64> UsedSyncStorageSpace() const;
    void SetUsedSyncStorageSpace(std::optional<quint64> bytes);
    void AddUsedSyncStorageSpace(qint64 bytes);

    // Main thread.

    /// Whether `IsDiskThere` was false when `LookForDisk` looked last.
    bool IsDiskMissing() const { return isDiskMissing_; }
    /// After `InitializeAsync`, this happens by itself whenever a disk is mounted or unmounted.
    void LookForDisk();

    // Main thread. Each of these waits until nothing writes to the storage any more.

    /// Completes a move that the end of the process interrupted, once all content is in the new folder.
    Async::Task<> InitializeAsync();
    /// Whether the storage is being moved or deleted, or is about to be. No run may start then.
    bool IsChanging() const { return changes_ > 0; }

    /// False when some files are left; the log says why.
    Async::Task<bool> DeleteAllContentAsync();
    /// Moves the content to a folder that the user chose, or back to our data folder. `AlreadyTransferred` when it is
    /// there already; after a failure everything is as before. Synced files that are in the new folder from earlier
    /// stay, and the next run finds out which of them are wanted. Nothing is lost when the process is killed: after the
    /// next start `InterruptedMove` names the target, and the same call completes the move.
    Async::Task<SyncTransferOutcome> MoveSyncStorageFolderAsync(QString chosen);
    std::optional<QString> InterruptedMove() const;
    /// Forgets that the last run lacked disk space, so that runs start automatically again. Call it when the storage
    /// was moved, its limit raised, or an item deleted.
    void ClearDiskObstacles();

signals:
    /// Code that writes to the storage must stop, and keeps the deferral until it has.
    void changeBegins(Async::Deferral deferral);
    void changeEnded();
    void storageLocationChanged();
    /// The disk with the content was removed, or is back.
    void diskChanged();
    void roomChanged();

private:
    class Change;
    using Find = std::optional<QString> (*)(const QString& folder, const QString& localPath);

    static QString BaseFolderIn(const QString& root) { return root + "/SyncStorage"; }
    static void MakeBaseFolderIn(const QString& root);
    static QString DeviceFolderIn(const QString& root);
    static std::optional<SyncTransferOutcome> FindObstacle(const QString& from, const QString& chosen,
                                                           std::optional<quint64> used, bool isResumed);
    static SyncTransferOutcome TryMoveOrCopy(const QString& from, const QString& to, std::stop_token token);
    /// `hadContent`: before the move there were files in `from`.
    static void UndoMove(const QString& from, const QString& to, bool hadContent);

    QString RootFolder() const;
    Async::Task<> LookForDiskAsync(std::stop_token token);
    std::optional<QString> TryFind(const QString& serverPath, Find find) const;

    /// Emits `changeBegins`, and completes when nothing writes to the storage any more.
    Async::Task<> AnnounceChangeAsync();
    Async::Task<bool> TrySaveAsync();
    Async::Task<bool> TryUseFolderAsync(QString from, QString to);
    Async::Task<> DeleteMovedContentAsync();

    Preferences& preferences_;
    const QString dataFolder_;
    Async::Lock changing_;
    int changes_ = 0;
    Async::Latest looking_{Token()};
    bool isDiskMissing_ = false;
};

}  // namespace Tavu
