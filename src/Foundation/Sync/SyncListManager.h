#pragma once

#include "SyncPaths.h"

#include <Foundation/Storage/FileStorage.h>
#include <Platform/Process/ProcessWide.h>

namespace TavuNet {
class TavuServer;
class TavuServerManager;
struct MyTavuAccount;
}  // namespace TavuNet

namespace Tavu {

class LocalDatabase;
class MyTavuSyncClient;
class Preferences;
class SyncStorage;
struct SyncedLeaves;

/// The sync list of this device: the items that the user wants to have here. The account service keeps it; a copy on
/// the disk serves while there is no network. The first user who adds an item owns the synced content of this device,
/// until all of it is deleted. Main thread only; other threads get copies with `Async::RunAt`.
class SyncListManager : public QObject, public Async::Object, public Platform::ProcessWide<SyncListManager> {
    Q_OBJECT
public:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    SyncListManager(Preferences& preferences, TavuNet::TavuServerManager& serverManager, SyncStorage& storage,
                    LocalDatabase& database);

    /// Reads the list from the disk.
    Async::Task<> InitializeAsync();

    QList<TavuSyncItem> SyncItems() const { return list_ ? Corrected(*list_).syncItems : QList<TavuSyncItem>(); }
    bool HasSyncItems() const { return list_ && !list_->syncItems.isEmpty(); }
    /// Whether the account service suddenly lists nothing, though the user has deleted nothing here. The synced files
    /// stay until there is a list again, and then go if it does not name them.
    bool HasUnlistedContent() const;
    /// Whether the list was read, from the disk or from the account service.
    bool IsKnown() const { return list_.has_value(); }
    std::optional<TavuSyncItem> GetSyncItem(qint64 id) const;
    /// The item that syncs this content.
    std::optional<TavuSyncItem> GetSyncItem(const OriginalPath& content) const;
    /// The servers that have the content, as far as they are known.
    QList<Server> GetServers() const;
    bool IsSyncServer(const QString& serverId) const;
    /// Whether the signed-in user owns the synced content, or nobody does. Any thread.
    static bool IsOwnerSignedIn();

    /// Reads the list from the account service. False when that failed; then the list stays as it was.
    Async::Task<bool> TryRefreshAsync();
    /// Writes the list to the disk. A failure is logged.
    Async::Task<> SaveAsync();
    /// Adds a new item, or changes an existing one. Fails with a `TavuException` whose message is fit for the user.
    Async::Task<> AddOrUpdateSyncItemAsync(TavuSyncItem item);
    /// Deleting the last item deletes all synced files; those on a disk that is missing go once it is back. Fails like
    /// the above.
    Async::Task<> DeleteSyncItemAsync(TavuSyncItem item);
    /// The files stay until `DeleteAllContentAsync`. Fails like the above.
    Async::Task<> DeleteAllSyncItemsAsync();
    /// Deletes all synced files, and their errors and view states. False when some files are left, which keep their
    /// owner.
    Async::Task<bool> DeleteAllContentAsync();

    // Files. One that something else has deleted counts as ready on its server, and as not downloaded.

    /// The files of the sync item on this device; with nothing in it when there are none.
    Async::Task<SyncedLeaves> FindFilesAsync(TavuSyncItem item);
    /// Looks for the files of all sync items.
    Async::Task<> LookForFilesAsync();
    /// Whether files were missing when somebody looked last.
    bool MissesFiles() const;
    /// The item with the files that are really here, whatever its server counts.
    TavuSyncItem Corrected(TavuSyncItem received) const;
    /// Call it when a run has found `count` files of the item to download. The account service may still count those
    /// that an interrupted run has downloaded.
    void CountAwaited(qint64 id, int count);
    /// Call it when a run has downloaded a file of the item, and its server knows. Without a signal: whoever shows the
    /// progress follows the run.
    void CountDownload(qint64 id);

    // Requests to the servers. Failures are logged.

    Async::Task<bool> TryRefreshServerSyncListsAsync(Server server);
    Async::Task<> TryRefreshAllServerSyncListsAsync();
    /// Asks all servers of the list to upload this device's sync status.
    Async::Task<> TryUploadServerStatusAsync();
    /// Asks a server how far it is with its items. The list has that, too, afterwards.
    Async::Task<std::optional<TavuSyncList>> TryGetServerSyncListAsync(Server server, std::stop_token token);

signals:
    /// The list was read anew, or a server has got further with an item.
    void syncListUpdated();
    void syncItemAdded(const Tavu::TavuSyncItem& item);
    /// The files on this device may be of another quality now, or not wanted any more.
    void wishChanged();
    void syncItemDeleted(const Tavu::TavuSyncItem& item);

private:
    /// The files of an item, as somebody found them last.
    struct Files {
        int present = 0;
        int count = 0;  ///< with those that were not downloaded yet
    };

    MyTavuSyncClient Service() const;
    void SetCurrentSyncUser(const TavuNet::MyTavuAccount& account);
    Async::Task<> RestoreOwnerAsync();
    Async::Task<> ForgetOwnerOfNothingAsync();
    void ForgetOwner();
    void CountItems(int change);
    Async::Task<> RefreshAsync();
    Async::Task<> EnsureListIsKnownAsync();
    Async::Task<qint64> SendAsync(TavuSyncItem item);
    Async::Task<> DeleteAtServiceAsync(qint64 id);
    void TakeStatus(const TavuSyncList& answer);
    /// How many files of the item something else has deleted. `received` is the item as a server sent it.
    int MissingCount(const TavuSyncItem& received) const;
    TavuSyncList Corrected(TavuSyncList received) const;
    Async::Task<> TryRefreshServerOfAsync(TavuSyncItem item);

    Preferences& preferences_;
    TavuNet::TavuServerManager& serverManager_;
    SyncStorage& storage_;
    LocalDatabase& database_;
    const FileStorage<TavuSyncList> file_{"SyncStorage/SyncLists.xml"};
    bool isInitialized_ = false;
    std::optional<TavuSyncList> list_;  ///< as it was received; empty until a list was read
    std::map<qint64, Files> files_;     ///< by item
    Async::Lock asking_;                ///< held during a request to the account service
};

}  // namespace Tavu
