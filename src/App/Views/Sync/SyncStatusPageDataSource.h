#pragma once

#include "SyncStatusPageItemDataSource.h"

#include <App/Binding/ObservableCollection.h>
#include <App/Views/Status/StatusPane.h>
#include <Foundation/Sync/SyncOperation.h>
#include <Foundation/Sync/TranscodeQueueClient.h>

namespace Tavu {

/// The sync pane of the status page: all sync items with their progress, and what the present run does, or why the last
/// one failed. While the page is open, it follows the run and polls the conversion queues of the servers.
class SyncStatusPageDataSource : public Tavu::StatusPane {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* items READ ItemList CONSTANT)
    Q_PROPERTY(QString summary READ Summary NOTIFY propertiesChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(bool isSubtitleHighlighted READ IsSubtitleHighlighted NOTIFY propertiesChanged)
    Q_PROPERTY(double syncProgress READ SyncProgress NOTIFY propertiesChanged)
    Q_PROPERTY(bool isSyncing READ IsSyncing NOTIFY propertiesChanged)
    Q_PROPERTY(bool isComplete READ IsComplete NOTIFY propertiesChanged)
    Q_PROPERTY(QString storageFree READ StorageFree NOTIFY propertiesChanged)
    Q_PROPERTY(bool showNoItemsNotice READ ShowNoItemsNotice NOTIFY propertiesChanged)
    Q_PROPERTY(bool hasUnlistedContent READ HasUnlistedContent NOTIFY propertiesChanged)
    Q_PROPERTY(bool isSignedIn READ IsSignedIn NOTIFY propertiesChanged)
    Q_PROPERTY(bool isOwnerAccount READ IsOwnerAccount NOTIFY propertiesChanged)
    Q_PROPERTY(QString syncCurrentUserName READ SyncCurrentUserName NOTIFY propertiesChanged)

public:
    SyncStatusPageDataSource();

    ListModel* ItemList() const override { return items_.get(); }

    /// "synced 2 of 3 items"
    QString Summary() const;
    /// What the present run does; without one, why the last one failed, or what the user can do.
    QString Subtitle() const;
    /// Whether the subtitle needs the user's attention.
    bool IsSubtitleHighlighted() const;
    /// The total progress from 0 to 1. A film counts for more than a song.
    double SyncProgress() const;
    bool IsSyncing() const;
    bool IsCancelling() const;
    bool IsComplete() const { return SyncProgress() == 1; }
    /// "38.2 GB available"
    QString StorageFree() const;
    bool IsAwaitingTransfer() const;

    bool IsSignedIn() const;
    /// Whether the synced content belongs to the user, or there is none.
    bool IsOwnerAccount() const;
    /// The owner of the synced content.
    QString SyncCurrentUserName() const;
    bool ShowNoItemsNotice() const;
    /// Whether synced media is here, though there are no rows for it.
    bool HasUnlistedContent() const;

    // Commands of a row.

    Q_INVOKABLE void Open(Tavu::SyncStatusPageItemDataSource* row);
    /// `place` is a point in the window.
    Q_INVOKABLE void OpenMenu(Tavu::SyncStatusPageItemDataSource* row, QPointF place);
    Q_INVOKABLE void SignIn();

    Async::Task<> LoadStateAsync(NavigationParameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    void OnNavigatedTo(NavigationMode mode) override;
    void OnNavigatedFrom(NavigationMode mode) override;
    void OnLoadedState() override;
    void OnPropertiesChanged() override;

private:
    using Row = std::shared_ptr<SyncStatusPageItemDataSource>;
    using Item = SyncLineDataSource::Item;
    using Server = TranscodeQueueClient::Server;
    using Jobs = TranscodeQueueClient::Jobs;

    Row GetSyncItemData(qint64 id) const;
    /// The most important failure of the last run; empty when it had none.
    QString FailureOfLastRun() const;
    /// Null while nothing is converted for any row.
    Item FindRelevantTranscodeJob() const;

    void FollowRuns(QObject* context);
    void FollowList(QObject* context);
    void FollowUser(QObject* context);
    void OnSyncOperationStateChanged(SyncOperationState previous, SyncOperationState state);
    void OnPartTransferProgress(const PartTransferProgress& progress);
    void OnMediaTransferCompleted(const SyncedMedia& media, SyncTransferOutcome outcome);
    void OnSyncManagerIdle();
    void OnTranscodeQueueUpdated(const Server& server, const Jobs& jobs);

    /// Updates all rows or, with a `serverId`, only those of this server.
    void RefreshItems(const QList<TavuSyncItem>& syncItems, const QString& serverId = {});
    Async::Task<> ReturnAsync(std::stop_token token);
    Async::Task<> RefreshServerSyncListStatusAsync(std::stop_token token);
    Async::Task<> RefreshServerSyncListStatusAsync(Server server, std::stop_token token);
    Async::Task<> RefreshSyncItemStatusAsync(Row row, std::stop_token token);
    Async::Task<> LoadThumbnailAsync(Row row, std::stop_token token);
    Async::Task<> CalculateAvailableStorageAsync(std::stop_token token);
    Async::Task<> FollowDiskAsync(std::stop_token visit);
    Async::Task<> FollowAccountServiceAsync(std::stop_token visit);

    /// Polls the conversion queues of all servers that have sync items. Does nothing when exactly these are polled
    /// already.
    void StartQueueClient();
    void StopQueueClient() { queueClient_.reset(); }

    const std::shared_ptr<ObservableCollection<SyncStatusPageItemDataSource>> items_ =
        Async::Make<ObservableCollection<SyncStatusPageItemDataSource>>();
    const std::shared_ptr<Command> sync_ = Async::Make<Command>("sync", tr("Sync now"), "download");
    const std::shared_ptr<Command> cancel_ = Async::Make<Command>("cancelSync", tr("Cancel sync"), "x-circle");

    std::shared_ptr<TranscodeQueueClient> queueClient_;  ///< null while no server is polled
    QList<Server> askedServers_;
    std::map<QString, Item> conversions_;  ///< by server: its latest job for one of the rows
    std::optional<SyncedPart> inProgressTransfer_;
    double displayedSyncProgress_ = 0;
    bool wasListUnavailable_ = false;  ///< which ended the last run
    std::optional<quint64> bytesAvailable_;
    Async::Latest storage_{Token()};
    Async::Latest thumbnails_{Token()};
};

}  // namespace Tavu
