#pragma once

#include "SyncPaths.h"
#include "SyncTransferOutcome.h"

#include <Async/Completion.h>
#include <Async/Lock.h>
#include <Platform/Desktop/Announcer.h>
#include <Platform/Process/ProcessWide.h>

#include <QObject>

namespace Tavu {

class Preferences;

/// What a run may still write.
struct AvailableDiskSpace {
    quint64 space = 0;           ///< bytes
    bool isUserLimited = false;  ///< by what the user set, not by the disk
};

/// The files of what was taken along. They lie in "SyncStorage/sync/<device>/<server>", in our data folder or in one
/// that the user chose, which may be on a disk that is not there just now.
class SyncStorage : public QObject,
                    public Async::Object,
                    public Platform::Announcer,
                    public Platform::ProcessWide<SyncStorage> {
    Q_OBJECT
public:
    /// No disk tells how much is free.
    static constexpr quint64 Unavailable = ~quint64(0);

    explicit SyncStorage(Preferences& preferences);

    // Any thread. What looks at the disk may wait for it.

    bool IsSyncStorageOnDefaultLocation() const;
    /// ".../SyncStorage", where all local paths begin; it need not exist.
    QString BaseFolder() const;
    /// Fails when a symbolic link is on the way there.
    QString LocalPathToAbsoluteLocalPath(const QString& localPath) const;
    /// Empty for what is no file of ours.
    QString AbsoluteLocalPathToLocalPath(const QString& path) const;

    /// Makes the folder for the content when it is missing. None when that cannot be.
    std::optional<QString> GetSyncFolder() const;
    /// Whether the folder that `GetSyncFolder` found can still be written to. Makes nothing: with the disk gone, there
    /// may be another one in its place.
    bool IsStillThere() const;
    /// For a file of the content. False when that cannot be, as when the disk with the content is gone: what stands in
    /// its place is another disk.
    bool MakeFolderFor(const QString& path) const;
    /// The folder is there, and may be written to.
    bool Initialized() const { return GetSyncFolder().has_value(); }
    /// The identifiers of those of whom there is something.
    QStringList GetServers() const;
    std::optional<QString> TryGetFolder(const QString& serverPath) const;
    std::optional<QString> TryGetFile(const QString& serverPath) const;

    /// Of the disk, less 100 MB that always stay free.
    quint64 GetBufferedFreeDiskSpace() const;
    static quint64 GetBufferedFreeDiskSpace(const QString& folder);
    AvailableDiskSpace GetSyncAvailableDiskSpace() const;
    /// Bytes that all of it takes; none while nobody has counted them.
    std::optional<quint64> UsedSyncStorageSpace() const;
    void SetUsedSyncStorageSpace(std::optional<quint64> bytes);
    void AddUsedSyncStorageSpace(qint64 bytes);

    // Main thread. Each of these waits until nobody writes to the storage any more.

    /// Goes on where the last run ended while it deleted what it had moved.
    Async::Task<> InitializeAsync();
    /// Somebody changes the storage, or waits for his turn to do so. Nobody may begin to write to it.
    bool IsChanging() const { return changes_ > 0; }

    /// False when some of it is left; the log says why.
    Async::Task<bool> DeleteAllContentAsync();
    /// To a folder that the user chose, or back to our data folder. `AlreadyTransferred` when it lies there; for any
    /// failure everything is as before. Killed at any moment, nothing is lost: then `InterruptedMove` names the folder
    /// in the next run, and the same call finishes the work.
    Async::Task<SyncTransferOutcome> MoveSyncStorageFolderAsync(QString chosen);
    Async::Task<SyncTransferOutcome> ResetSyncStorageFolderAsync();
    std::optional<QString> InterruptedMove() const;
    /// For when there is another place, a higher limit, or less to keep: what the last run lacked keeps no run from
    /// beginning by itself any longer.
    void ForgetWhatWasLacking();

signals:
    /// Whoever writes to the storage has to end that, and keeps the deferral until then.
    void changeBegins(Async::Deferral deferral);
    void changeEnded();
    void storageLocationChanged();
    void roomChanged();

private:
    class Change;
    using Find = std::optional<QString> (*)(const QString& folder, const QString& localPath);

    static QString BaseFolderIn(const QString& root) { return root + "/SyncStorage"; }
    static void MakeBaseFolderIn(const QString& root);
    static QString DeviceFolderIn(const QString& root);
    /// Where a disk was, there may be an empty folder without it. `used` is what should be there.
    static bool IsThere(const QString& root, std::optional<quint64> used);
    static std::optional<SyncTransferOutcome> FindObstacle(const QString& from, const QString& chosen,
                                                           std::optional<quint64> used);
    static SyncTransferOutcome TryBring(const QString& from, const QString& to, std::stop_token token);
    static void TakeBack(const QString& from, const QString& to);

    QString RootFolder() const;
    std::optional<QString> TryFind(const QString& serverPath, Find find) const;

    /// Ends when nobody writes.
    Async::Task<> AnnounceChangeAsync();
    Async::Task<bool> TrySaveAsync();
    Async::Task<bool> TryUseFolderAsync(QString from, QString to);
    Async::Task<> DeleteMovedContentAsync();

    Preferences& preferences_;
    const QString dataFolder_;
    Async::Lock changing_;
    int changes_ = 0;
};

}  // namespace Tavu
