#pragma once

#include "SyncPaths.h"

#include <Foundation/Storage/FileStorage.h>
#include <Platform/Desktop/Announcer.h>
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

/// What this device is to have, as the account service keeps it, with a copy for the time without a network. The first
/// user who wants something owns what is synced here, until all of it is deleted. Main thread only; other threads ask
/// for copies.
class SyncListManager : public QObject,
                        public Async::Object,
                        public Platform::Announcer,
                        public Platform::ProcessWide<SyncListManager> {
    Q_OBJECT
public:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    SyncListManager(Preferences& preferences, TavuNet::TavuServerManager& serverManager, SyncStorage& storage,
                    LocalDatabase& database);

    /// Reads the copy.
    Async::Task<> InitializeAsync();

    QList<TavuSyncItem> SyncItems() const { return list_ ? list_->syncItems : QList<TavuSyncItem>(); }
    bool HasSyncItems() const { return list_ && !list_->syncItems.isEmpty(); }
    /// Somebody has read the list: from the disk, or from the account service.
    bool IsKnown() const { return list_.has_value(); }
    std::optional<TavuSyncItem> GetSyncItem(qint64 id) const;
    /// By its content.
    std::optional<TavuSyncItem> GetSyncItem(const OriginalPath& content) const;
    /// Those that have the content, as far as they are known.
    QList<Server> GetServers() const;
    bool IsSyncServer(const QString& serverId) const;
    /// The user who is signed in has something here, or nobody has. Any thread.
    static bool IsOwnerSignedIn();

    /// Asks the account service. False when that was not possible; the list stays as it was.
    Async::Task<bool> TryRefreshAsync();
    /// Adds an item that is new, changes any other. Fails with a `TavuException` whose message is fit for the user.
    Async::Task<> AddOrUpdateSyncItemAsync(TavuSyncItem item);
    /// With the last item all files go. Fails like the above.
    Async::Task<> DeleteSyncItemAsync(TavuSyncItem item);
    /// The files stay until `DeleteAllContentAsync`. Fails like the above.
    Async::Task<> DeleteAllSyncItemsAsync();
    /// All files, and what is remembered of them. False when some are left: then they stay their owner's.
    Async::Task<bool> DeleteAllContentAsync();

    // What the servers are told and asked. What goes wrong is logged.

    Async::Task<bool> TryRefreshServerSyncListsAsync(Server server);
    Async::Task<> TryRefreshAllServerSyncListsAsync();
    /// They ask this device what it has.
    Async::Task<> TryUploadServerStatusAsync();
    Async::Task<std::optional<TavuSyncList>> TryGetServerSyncListAsync(Server server, std::stop_token token);

signals:
    void syncListUpdated();
    void syncItemAdded(const Tavu::TavuSyncItem& item);
    void syncItemDeleted(const Tavu::TavuSyncItem& item);
    /// The list is as new as it can be, or a server was asked for its part in it: does anything wait to be fetched?
    void readinessLearned(bool areItemsReady);

private:
    MyTavuSyncClient Service() const;
    void SetCurrentSyncUser(const TavuNet::MyTavuAccount& account);
    Async::Task<> RestoreOwnerAsync();
    Async::Task<> ForgetOwnerOfNothingAsync();
    void ForgetOwner();
    Async::Task<> RefreshAsync();
    Async::Task<> EnsureListIsKnownAsync();
    Async::Task<qint64> SendAsync(TavuSyncItem item);
    Async::Task<> DeleteAtServiceAsync(qint64 id);
    Async::Task<> TryWriteSyncListAsync();
    Async::Task<> TryRefreshServerOfAsync(TavuSyncItem item);

    Preferences& preferences_;
    TavuNet::TavuServerManager& serverManager_;
    SyncStorage& storage_;
    LocalDatabase& database_;
    const FileStorage<TavuSyncList> file_{"SyncStorage/SyncLists.xml"};
    bool isInitialized_ = false;
    std::optional<TavuSyncList> list_;  ///< none until somebody has read one
    Async::Lock asking_;                ///< the account service, one thing at a time
};

}  // namespace Tavu
