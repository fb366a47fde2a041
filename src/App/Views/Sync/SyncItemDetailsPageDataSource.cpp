#include "SyncItemDetailsPageDataSource.h"

#include <App/Model/Lists/SmartRefresh.h>
#include <App/Pages/Navigation/PageFrame.h>
#include <App/Pages/PageBase.h>
#include <App/Popups/Dialogs.h>
#include <Async/Thread.h>
#include <Foundation/Requests/Timeouts.h>
#include <Foundation/Sync/LocalDatabase.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/Sync/TranscodeState.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log detailsLog{"SyncItemDetailsPageDataSource"};

/// The medium that the item's server makes for this sync item; null when there is none.
std::shared_ptr<TavuMedia> FindMedia(const TavuItem& item, qint64 syncItemId) {
    const auto found = std::ranges::find(item.Media(), std::optional(syncItemId),
                                         [](const auto& media) { return GetSyncItemId(*media); });
    return found == item.Media().end() ? nullptr : *found;
}

/// A file that something else has deleted waits to be downloaded again, though the server counts it as downloaded.
void CorrectState(TavuPart& part, const SyncStorage& storage) {
    if (IsComplete(GetTranscodeState(part)) && !storage.TryGetFile(part.Address()))
        part.Set("transcodeState", EnumName(TranscodeState::Transcoded));
}

/// Call this on the thread pool, since a container may have very many items.
std::vector<SyncedContent> ReadContents(const TavuContainer& container, qint64 syncItemId, const SyncStorage& storage) {
    std::vector<SyncedContent> contents;
    for (const auto& item : container.Children())
        if (const auto media = FindMedia(*item, syncItemId)) {
            for (const auto& part : media->Parts()) CorrectState(*part, storage);
            contents.push_back({item, media, GetUniqueIdentifierForSyncItem(*media)});
        }
    return contents;
}

}  // namespace

bool SyncItemDetailsPageDataSource::RestoreState(const SyncItemDetailsPageState& state) {
    syncItem_ = state.syncItem;
    return syncItem_.HasValidId();
}

// Texts and progress.

QString SyncItemDetailsPageDataSource::Status() const {
    const bool isKnown = !Items().IsEmpty();
    const int total = isKnown ? Items().Count() : syncItem_.itemsCount.value_or(0);
    const int synced = isKnown ? totals_.completeCount : syncItem_.itemsDownloadedCount.value_or(0);
    return total == 0 ? tr("no items") : ToSyncedText(synced, total);
}

void SyncItemDetailsPageDataSource::OnPropertiesChanged() {
    totals_ = {};
    for (const auto& row : Items()) {
        totals_.progress += row->Progress();
        totals_.maximum += row->ProgressMaximum();
        totals_.completeCount += row->IsComplete();
    }
    TavuItemCollectionDataSource::OnPropertiesChanged();
}

// Loading.

void SyncItemDetailsPageDataSource::OnPageLoading(const NavigationParameter& syncItem) {
    if (const auto* item = std::any_cast<TavuSyncItem>(&syncItem)) syncItem_ = *item;
}

Async::Task<> SyncItemDetailsPageDataSource::LoadStateAsync(NavigationParameter, std::stop_token token) {
    SetBreadcrumbs();
    OnPropertiesChanged();
    return RefreshStateAsync(std::move(token));
}

Async::Task<> SyncItemDetailsPageDataSource::RefreshStateAsync(std::stop_token token) {
    const int request = ++lastRequest_;
    const Answer answer = co_await AskServerAsync(token);
    if (request == lastRequest_) Show(answer);
}

void SyncItemDetailsPageDataSource::RefreshItems() { LogExceptionIfFaulted(RefreshStateAsync(PageScope().Token())); }

Async::Task<SyncItemDetailsPageDataSource::Answer> SyncItemDetailsPageDataSource::AskServerAsync(
    std::stop_token token) const {
    const qint64 id = syncItem_.id;
    const Answer nothing{.errorText = tr("Item details cannot be displayed when the server is not available.")};
    const auto server = TavuServerManager::Current()->FindServer(syncItem_.serverId);
    if (!server || !server->IsAvailable()) co_return nothing;
    const auto client = co_await TavuClient::FromServerAsync(server->id, Timeouts::SyncServerDefault, token);
    if (!client) co_return nothing;

    const QString path = QStringLiteral("/sync/items/%1").arg(id);
    TavuClient::Container container;
    try {
        container = co_await client->GetContainerAsync(path, token);
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        detailsLog.Failed("getting {0}", path);
        co_return nothing;
    }
    Answer answer;
    answer.contents = co_await Async::RunInBackground(
        [container, id, storage = SyncStorage::Current()] { return ReadContents(*container, id, *storage); });
    if (answer.contents.empty()) answer.errorText = tr("The sync item has no media.");
    for (const auto& error : co_await LocalDatabase::Current()->GetLocalSyncErrorsAsync(id))
        answer.errors[error.ratingKey] = error.error;
    co_return answer;
}

void SyncItemDetailsPageDataSource::Show(const Answer& answer) {
    const auto outcomeOf = [&](const SyncedContent& content) {
        return answer.errors.value(content.key, SyncTransferOutcome::Success);
    };
    SmartRefresh(Items(), answer.contents,
                 Merge{
                     .key = [](const SyncedContent& content) { return content.key; },
                     .rowKey = [](const SyncSubItemDataSource& row) { return row.Content().key; },
                     .make =
                         [&](const SyncedContent& content) {
                             const auto row = Async::Make<SyncSubItemDataSource>(content);
                             row->SetWorstTransferOutcome(outcomeOf(content));
                             return row;
                         },
                     .update =
                         [&](SyncSubItemDataSource& row, const SyncedContent& content) {
                             row.Update(content);
                             row.SetWorstTransferOutcome(outcomeOf(content));
                         },
                 });
    errorText_ = answer.errorText;
    rowsByKey_.clear();
    for (const auto& row : Items()) rowsByKey_.insert(row->Content().key, row);
    OnPropertiesChanged();
    StartQueueClient();
}

Async::Task<> SyncItemDetailsPageDataSource::RefreshRowAsync(Row row, std::stop_token token) {
    const auto item = row->Content().item;
    try {
        const auto container = co_await TavuClient::FromItem(*item)->GetContainerAsync(item->Address(), token);
        const auto contents = ReadContents(*container, syncItem_.id, *SyncStorage::Current());
        if (contents.empty()) co_return;
        row->Update(contents.front());
        row->OnPropertiesChanged();
        OnPropertiesChanged();
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        detailsLog.Failed("refreshing sync item {0}", item->Address());
    }
}

Async::Task<std::shared_ptr<TavuItem>> SyncItemDetailsPageDataSource::GetNavigationItemAsync(
    std::shared_ptr<const SyncSubItemDataSource> row, std::stop_token token) const {
    const TavuItem& item = *row->Content().item;
    const bool isInList = item.IsMusicItem() || item.IsPhotoItem();  // has no page, but its album has one
    const QString parent = isInList ? item.GetFullPath("parentKey") : QString();
    const QString address = parent.isEmpty() ? item.Address() : parent;
    const auto client = row->IsComplete() ? nullptr : TavuClient::FromServer(syncItem_.serverId);
    const bool isReachable = client && client->IsAvailable() && client->Connection().HasConnectivity();
    const auto container = isReachable
                               ? co_await client->GetContainerAsync(ServerPathToOriginalServerPath(address), token)
                               : co_await GetSyncedContainerAsync(address);
    co_return container->Children().empty() ? nullptr : container->Children().front();
}

// While the page is open.

void SyncItemDetailsPageDataSource::OnNavigatedTo(NavigationMode mode) {
    TavuItemCollectionDataSource::OnNavigatedTo(mode);
    QObject* visit = PageScope().Context();
    FollowRuns(visit);
    auto* lists = SyncListManager::Current();
    Platform::Listen(lists, &SyncListManager::syncListUpdated, visit, [this] { OnSyncListUpdated(); });
    Platform::Listen(lists, &SyncListManager::syncItemDeleted, visit, [this] { OnSyncListUpdated(); });
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::activeConnectionStateChanged, visit,
                     [this](const auto& device, const auto&, ConnectionState, ConnectionState state) {
                         const bool isBack = state == ConnectionState::Available && device->id == syncItem_.serverId;
                         if (isBack && !errorText_.isEmpty()) RefreshItems();
                     });
    LogExceptionIfFaulted(lists->FindFilesAsync(syncItem_));
    if (mode == NavigationMode::New) return;
    for (const auto& row : Items())
        row->EndTransfer(SyncTransferOutcome::Cancelled);  // the run signals the present one
    OnSyncListUpdated();
}

void SyncItemDetailsPageDataSource::OnNavigatedFrom(NavigationMode mode) {
    TavuItemCollectionDataSource::OnNavigatedFrom(mode);
    queueClient_.reset();
}

void SyncItemDetailsPageDataSource::OnSyncListUpdated() {
    const auto* lists = SyncListManager::Current();
    if (!lists->IsKnown()) return;
    const auto present = lists->GetSyncItem(syncItem_.id);
    if (!present) return LogExceptionIfFaulted(LeaveAsync(PageScope().Token()));
    syncItem_ = *present;
    SetBreadcrumbs();
    RefreshItems();
}

/// Closes the page, because its sync item was deleted.
Async::Task<> SyncItemDetailsPageDataSource::LeaveAsync(std::stop_token) {
    const auto& run = SyncOperationManager::Current()->Operation();
    if (run && run->State() == SyncOperationState::RefreshingSyncList)  // it was deleted on another device
        co_await ShowSimpleDialogAsync(tr("Error"), tr("The Sync Item no longer exists"));
    else co_await Async::Enter{Async::Home::Current()};  // the navigation to this page may not be over
    Page()->Frame()->GoBackForGood();
}

void SyncItemDetailsPageDataSource::FollowRuns(QObject* context) {
    auto* runs = SyncOperationManager::Current();
    runs->FollowNetworkUse(context, [this] {
        for (const auto& row : Items()) row->OnPropertiesChanged();
    });
    Platform::Listen(runs, &SyncOperationManager::stateChanged, context,
                     [this](SyncOperationState, SyncOperationState state) { OnSyncOperationStateChanged(state); });
    Platform::Listen(runs, &SyncOperationManager::partTransferBeginning, context,
                     [this](const SyncedPart& part) { OnPartTransferProgress({.part = part}); });
    Platform::Listen(runs, &SyncOperationManager::partTransferProgress, context,
                     [this](const PartTransferProgress& progress) { OnPartTransferProgress(progress); });
    Platform::Listen(
        runs, &SyncOperationManager::partTransferCompleted, context,
        [this](const SyncedPart& part, SyncTransferOutcome outcome) { OnPartTransferCompleted(part, outcome); });
    Platform::Listen(
        runs, &SyncOperationManager::mediaTransferCompleted, context,
        [this](const SyncedMedia& media, SyncTransferOutcome outcome) { OnMediaTransferCompleted(media, outcome); });
}

// Progress of runs and conversions.

void SyncItemDetailsPageDataSource::OnSyncOperationStateChanged(SyncOperationState state) {
    if (state != SyncOperationState::TransferringMedia) return;
    for (const auto& row : Items())  // this run tries again what failed before
        row->SetWorstTransferOutcome(SyncTransferOutcome::Success);
}

void SyncItemDetailsPageDataSource::OnPartTransferProgress(const PartTransferProgress& progress) {
    const auto row = Find(progress.part.media);
    if (row && row->ShowTransfer(progress)) OnPropertiesChanged();
}

void SyncItemDetailsPageDataSource::OnPartTransferCompleted(const SyncedPart& part, SyncTransferOutcome outcome) {
    if (const auto row = Find(part.media)) row->EndPart(part.partIndex, outcome);
}

void SyncItemDetailsPageDataSource::OnMediaTransferCompleted(const SyncedMedia& media, SyncTransferOutcome outcome) {
    const auto row = Find(media);
    if (!row) return;
    row->EndTransfer(outcome);
    OnPropertiesChanged();
}

void SyncItemDetailsPageDataSource::OnTranscodeQueueUpdated(const Jobs& jobs) {
    std::map<Row, std::shared_ptr<TavuItem>> active;
    for (const auto& job : jobs->Children())
        if (const auto row = Find({job->Get<qint64>("syncItemId"), job->Get("ratingKey")});
            row && IsActiveConversionJob(*job))
            active[row] = job;
    const auto before = std::exchange(converting_, {});
    for (const auto& row : before)
        if (!active.contains(row) && row->SetConvertingJob(nullptr))
            LogExceptionIfFaulted(RefreshRowAsync(row, PageScope().Token()));
    for (const auto& [row, job] : active) {
        row->SetConvertingJob(job);
        converting_.push_back(row);
    }
    if (!before.empty() || !converting_.empty()) OnPropertiesChanged();
}

void SyncItemDetailsPageDataSource::StartQueueClient() {
    const auto server = TavuServerManager::Current()->FindServer(syncItem_.serverId);
    if (Items().IsEmpty() || !server || !Page() || !Page()->IsInPage()) return queueClient_.reset();
    if (queueClient_) return;
    queueClient_ = Async::Make<TranscodeQueueClient>(QList{server}, TranscodeQueueClient::UsualFrequency);
    connect(queueClient_.get(), &TranscodeQueueClient::transcodeQueueUpdated, this,
            [this](const auto&, const Jobs& jobs) { OnTranscodeQueueUpdated(jobs); });
    queueClient_->Start();
}

SyncItemDetailsPageDataSource::Row SyncItemDetailsPageDataSource::Find(const SyncedMedia& media) const {
    return media.syncItemId == syncItem_.id ? rowsByKey_.value(media.ratingKey) : nullptr;
}

}  // namespace Tavu
