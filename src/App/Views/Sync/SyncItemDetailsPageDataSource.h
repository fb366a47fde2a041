#pragma once

#include "SyncSubItemDataSource.h"

#include <App/Pages/Lists/ListDataSource.h>
#include <Foundation/Sync/SyncOperation.h>
#include <Foundation/Sync/TavuSyncItem.h>
#include <Foundation/Sync/TranscodeQueueClient.h>

namespace Tavu {

struct SyncItemDetailsPageState : PageDataSourceState {
    TavuSyncItem syncItem;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("SyncItem", syncItem);
    }
};

/// One sync item with all its media. While the page is open, it follows the sync run and polls the server's conversion
/// queue.
class SyncItemDetailsPageDataSource : public TavuItemCollectionDataSource<SyncSubItemDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString status READ Status NOTIFY propertiesChanged)
    Q_PROPERTY(double syncItemProgress READ SyncItemProgress NOTIFY propertiesChanged)
    Q_PROPERTY(bool isComplete READ IsComplete NOTIFY propertiesChanged)
    Q_PROPERTY(QString errorText READ ErrorText NOTIFY propertiesChanged)

public:
    using State = SyncItemDetailsPageState;
    State SaveState() const { return {.syncItem = syncItem_}; }
    bool RestoreState(const State& state);

    const TavuSyncItem& SyncItem() const { return syncItem_; }

    const QString& Title() const { return syncItem_.title; }
    QString Subtitle() const { return syncItem_.ToDescription(); }
    /// "synced 2 of 10 items"
    QString Status() const;
    /// From 0 to 1.
    double SyncItemProgress() const { return totals_.maximum > 0 ? totals_.progress / totals_.maximum : 0; }
    bool IsComplete() const { return totals_.maximum > 0 && totals_.progress == totals_.maximum; }
    /// Why there are no media to show; empty when there are.
    const QString& ErrorText() const { return errorText_; }

    /// The item that a row opens: the copy once it is complete, until then the original on the server. Null when there
    /// is none. Fails with a `TavuException`.
    Async::Task<std::shared_ptr<TavuNet::TavuItem>> GetNavigationItemAsync(
        std::shared_ptr<const SyncSubItemDataSource> row, std::stop_token token) const;

    void OnPageLoading(const NavigationParameter& syncItem) override;
    Async::Task<> LoadStateAsync(NavigationParameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    void OnNavigatedTo(NavigationMode mode) override;
    void OnNavigatedFrom(NavigationMode mode) override;
    void OnPropertiesChanged() override;

protected:
    void SetBreadcrumbs() override { ShowTrail({NavigationItem(syncItem_.title)}); }

private:
    using Row = std::shared_ptr<SyncSubItemDataSource>;
    using Jobs = TranscodeQueueClient::Jobs;

    /// The sums over all rows.
    struct Totals {
        double progress = 0;
        double maximum = 0;
        int completeCount = 0;
    };
    struct Answer {
        std::vector<SyncedContent> contents;
        QHash<QString, SyncTransferOutcome> errors;  ///< by the keys of the contents
        QString errorText;
    };

    Async::Task<Answer> AskServerAsync(std::stop_token token) const;
    void Show(const Answer& answer);
    /// Starts `RefreshStateAsync` without waiting for it.
    void RefreshItems();

    void FollowRuns(QObject* context);
    void OnSyncOperationStateChanged(SyncOperationState state);
    void OnPartTransferProgress(const PartTransferProgress& progress);
    void OnPartTransferCompleted(const SyncedPart& part, SyncTransferOutcome outcome);
    void OnMediaTransferCompleted(const SyncedMedia& media, SyncTransferOutcome outcome);
    void OnTranscodeQueueUpdated(const Jobs& jobs);
    void OnSyncListUpdated();
    Async::Task<> LeaveAsync(std::stop_token token);

    /// Polls the server's conversion queue from now on, unless it is polled already or there are no rows.
    void StartQueueClient();
    Async::Task<> RefreshRowAsync(Row row, std::stop_token token);
    /// The row of the medium; null when it is not on this page.
    Row Find(const SyncedMedia& media) const;

    TavuSyncItem syncItem_;
    QString errorText_;
    Totals totals_;
    QHash<QString, Row> rowsByKey_;
    std::vector<Row> converting_;
    std::shared_ptr<TranscodeQueueClient> queueClient_;  ///< null while the server is not polled
    int lastRequest_ = 0;                                ///< answers to earlier requests are ignored
};

}  // namespace Tavu
