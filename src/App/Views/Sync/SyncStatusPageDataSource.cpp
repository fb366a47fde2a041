#include "SyncStatusPageDataSource.h"

#include "SyncActions.h"
#include "SyncItemCommands.h"
#include "SyncItemDetailsPage.h"

#include <App/Model/Lists/SmartRefresh.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/PageBase.h>
#include <App/Views/Settings/PreferencesPageDataSource.h>
#include <Async/Sampling.h>
#include <Async/Thread.h>
#include <Async/Together.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/ServerSyncClient.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/Sync/TranscodeState.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace std::chrono_literals;
using namespace TavuNet;

namespace {

constexpr Log paneLog{"SyncStatusPageDataSource"};
constexpr double smallestStep = 0.005;  // of the total progress; smaller changes are not shown

std::shared_ptr<TavuItem> First(const std::shared_ptr<TavuContainer>& container) {
    return container->Children().empty() ? nullptr : container->Children().front();
}

/// The first item of a sync item's copy on this device. Null while there is none.
Async::Task<std::shared_ptr<TavuItem>> TryFindCopyAsync(TavuSyncItem item) {
    const bool isList = item.location && item.location->path.contains('?');  // a filtered list, which has no copy
    if (!item.location || (isList && item.location->source == SyncLocationSource::Library)) co_return nullptr;
    try {
        co_return First(co_await GetSyncedContainerAsync(GetServerPathForSyncItem(item)));
    } catch (const TavuException&) {
        co_return nullptr;
    }
}

/// The first item of a sync item on its server.
Async::Task<std::shared_ptr<TavuItem>> TryFindOnServerAsync(TavuSyncItem item, std::stop_token token) {
    const auto client = TavuClient::FromServer(item.serverId);
    if (!client || !item.location) co_return nullptr;
    try {
        co_return First(co_await client->GetContainerAsync(item.location->path, 0, 1, token));
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        paneLog.Failed(TavuEventLevel::Warning, "getting thumbnail for sync item {0} from server {1}", item.id,
                       client->DeviceName());
    }
    co_return nullptr;
}

}  // namespace

SyncStatusPageDataSource::SyncStatusPageDataSource()
    : StatusPane(StatusPivot::Sync, tr("Sync"), QUrl("qrc:/qt/qml/Tavu/App/Views/Sync/SyncStatusControl.qml")) {
    const auto settings = Async::Make<Command>("syncSettings", tr("Sync settings"), "gear");
    for (const auto& command : {sync_, cancel_, settings}) AddCommand(command);
    connect(sync_.get(), &Command::triggered, this, [] { LogExceptionIfFaulted(StartSyncOperationAsync()); });
    connect(cancel_.get(), &Command::triggered, this, [this] {
        SyncOperationManager::Current()->CancelSync();
        OnPropertiesChanged();
    });
    connect(settings.get(), &Command::triggered, this,
            [this] { PreferencesPageDataSource::Show(PreferencesPageSection::Sync, Page()->PageScope().Token()); });
    // The account service has answered. Followed also while the page is not open.
    Platform::Listen(SyncListManager::Current(), &SyncListManager::syncListUpdated, this,
                     [this] { wasListUnavailable_ = false; });
}

// Loading.

Async::Task<> SyncStatusPageDataSource::LoadStateAsync(NavigationParameter, std::stop_token token) {
    return RefreshStateAsync(std::move(token));
}

Async::Task<> SyncStatusPageDataSource::RefreshStateAsync(std::stop_token) {
    RefreshItems(SyncListManager::Current()->SyncItems());
    co_await SyncListManager::Current()->TryRefreshAsync();  // its signals update the rows
}

void SyncStatusPageDataSource::OnLoadedState() {
    StatusPane::OnLoadedState();
    OnPropertiesChanged();
}

void SyncStatusPageDataSource::RefreshItems(const QList<TavuSyncItem>& syncItems, const QString& serverId) {
    const Merge merge{
        .key = [](const TavuSyncItem& item) { return item.id; },
        .rowKey = [](const SyncStatusPageItemDataSource& row) { return row.SyncItem().id; },
        .make = [](const TavuSyncItem& item) { return Async::Make<SyncStatusPageItemDataSource>(item); },
        .update = [](SyncStatusPageItemDataSource& row, const TavuSyncItem& item) { row.Update(item); },
    };
    if (serverId.isEmpty()) SmartRefresh(*items_, syncItems, merge);
    else
        SmartRefreshPartial(*items_, syncItems, merge,
                            [&](const auto& row) { return row.SyncItem().serverId == serverId; });
    OnPropertiesChanged();
    StartQueueClient();
    const auto token = thumbnails_.Begin();
    for (const auto& row : *items_) {
        LogExceptionIfFaulted(row->RefreshWorstTransferOutcomeAsync());
        if (!row->SubItem()) LogExceptionIfFaulted(LoadThumbnailAsync(row, token));
    }
}

Async::Task<> SyncStatusPageDataSource::RefreshServerSyncListStatusAsync(std::stop_token token) {
    const auto* lists = SyncListManager::Current();
    items_->RemoveAll([&](const auto& row) { return !lists->GetSyncItem(row.SyncItem().id); });
    std::vector<Async::Task<>> tasks;
    for (const auto& server : lists->GetServers()) tasks.push_back(RefreshServerSyncListStatusAsync(server, token));
    return Async::All(std::move(tasks));
}

Async::Task<> SyncStatusPageDataSource::RefreshServerSyncListStatusAsync(Server server, std::stop_token token) {
    auto list = co_await SyncListManager::Current()->TryGetServerSyncListAsync(server, token);
    if (!list) co_return;
    list->syncItems.removeIf([&](const auto& item) { return item.serverId != server->id; });
    if (!list->syncItems.isEmpty()) RefreshItems(list->syncItems, server->id);
}

/// Reads the numbers of a row from the server, which has the newest after a conversion or a run.
Async::Task<> SyncStatusPageDataSource::RefreshSyncItemStatusAsync(Row row, std::stop_token token) {
    const TavuSyncItem item = row->SyncItem();
    try {
        const TavuSyncItem status = co_await ServerSyncClient(item.serverId).GetSyncItemStatusAsync(item.id, token);
        row->Update(SyncListManager::Current()->Corrected(status));
        row->OnPropertiesChanged();
        OnPropertiesChanged();
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        paneLog.Failed(TavuEventLevel::Warning, "getting sync item {0} status from server {1}", item.id, item.serverId);
    }
}

Async::Task<> SyncStatusPageDataSource::LoadThumbnailAsync(Row row, std::stop_token token) {
    const TavuSyncItem item = row->SyncItem();
    Item first = co_await TryFindCopyAsync(item);
    const char* place = first ? "Local" : "Remote";
    if (!first) first = co_await TryFindOnServerAsync(item, token);
    if (!first) co_return;
    row->SetSubItem(first);
    paneLog.Verbose("{0} thumbnail for sync item {1}: {2}", place, item.id, first->Address());
}

Async::Task<> SyncStatusPageDataSource::CalculateAvailableStorageAsync(std::stop_token) {
    const auto* storage = SyncStorage::Current();
    const quint64 available = co_await Async::RunInBackground([storage] {
        return storage->Initialized() ? storage->GetSyncAvailableDiskSpace().space : SyncStorage::Unavailable;
    });
    const QString before = StorageFree();
    bytesAvailable_ = available;
    if (StorageFree() != before) OnPropertiesChanged();
}

/// Updates the free disk space regularly, since other programs use the disk, too.
Async::Task<> SyncStatusPageDataSource::FollowDiskAsync(std::stop_token visit) {
    while (true) {
        co_await Async::Clock::Current().DelayAsync(3s, visit);
        LogExceptionIfFaulted(CalculateAvailableStorageAsync(storage_.Begin()));
    }
}

/// Nothing signals that the account service is available again, so it is asked every 30 seconds.
Async::Task<> SyncStatusPageDataSource::FollowAccountServiceAsync(std::stop_token visit) {
    while (true) {
        co_await Async::Clock::Current().DelayAsync(30s, visit);
        if (wasListUnavailable_) co_await SyncListManager::Current()->TryRefreshAsync();
    }
}

// While the page is open.

void SyncStatusPageDataSource::OnNavigatedTo(NavigationMode mode) {
    StatusPane::OnNavigatedTo(mode);
    QObject* visit = PageScope().Context();
    FollowRuns(visit);
    FollowList(visit);
    FollowUser(visit);
    LogExceptionIfFaulted(FollowDiskAsync(PageScope().Token()));
    LogExceptionIfFaulted(FollowAccountServiceAsync(PageScope().Token()));
    LogExceptionIfFaulted(SyncListManager::Current()->LookForFilesAsync());
    if (mode != NavigationMode::New) LogExceptionIfFaulted(ReturnAsync(PageScope().Token()));
}

void SyncStatusPageDataSource::OnNavigatedFrom(NavigationMode mode) {
    StatusPane::OnNavigatedFrom(mode);
    StopQueueClient();
}

Async::Task<> SyncStatusPageDataSource::ReturnAsync(std::stop_token token) {
    const ProgressBarScope busy(Page());
    inProgressTransfer_.reset();
    for (const auto& row : *items_) {
        row->EndTransfer(SyncTransferOutcome::Cancelled);  // the run signals the present one
        LogExceptionIfFaulted(row->RefreshWorstTransferOutcomeAsync());
    }
    OnPropertiesChanged();
    StartQueueClient();
    if (HasLocalConnectivity()) co_await RefreshServerSyncListStatusAsync(token);
}

void SyncStatusPageDataSource::FollowRuns(QObject* context) {
    const auto follow = [&](auto signal, auto handler) {
        Platform::Listen(SyncOperationManager::Current(), signal, context, std::bind_front(handler, this));
    };
    using Pane = SyncStatusPageDataSource;
    SyncOperationManager::Current()->FollowNetworkUse(context, [this] {
        for (const auto& row : *items_) row->OnPropertiesChanged();
        OnPropertiesChanged();
    });
    Platform::Listen(SyncOperationManager::Current(), &SyncOperationManager::operationStarted, context,
                     [this] { OnPropertiesChanged(); });
    follow(&SyncOperationManager::idle, &Pane::OnSyncManagerIdle);
    follow(&SyncOperationManager::stateChanged, &Pane::OnSyncOperationStateChanged);
    follow(&SyncOperationManager::partTransferProgress, &Pane::OnPartTransferProgress);
    follow(&SyncOperationManager::mediaTransferCompleted, &Pane::OnMediaTransferCompleted);
    Platform::Listen(SyncOperationManager::Current(), &SyncOperationManager::partTransferBeginning, context,
                     [this](const SyncedPart& part) { OnPartTransferProgress({.part = part}); });
}

void SyncStatusPageDataSource::FollowList(QObject* context) {
    const auto* lists = SyncListManager::Current();
    const auto refresh = [this, lists] { RefreshItems(lists->SyncItems()); };
    Platform::Listen(lists, &SyncListManager::syncListUpdated, context, refresh);
    // Keeps what the rows have of the other items, since it may come from the servers and be newer than the list.
    const auto keep = [this, lists] {
        auto items = lists->SyncItems();
        for (TavuSyncItem& item : items)
            if (const auto row = GetSyncItemData(item.id)) item = row->SyncItem();
        RefreshItems(items);
    };
    Platform::Listen(lists, &SyncListManager::syncItemAdded, context, keep);
    Platform::Listen(lists, &SyncListManager::syncItemDeleted, context, keep);

    const auto calculate = [this] { LogExceptionIfFaulted(CalculateAvailableStorageAsync(storage_.Begin())); };
    Platform::Listen(SyncStorage::Current(), &SyncStorage::storageLocationChanged, context, [this, calculate] {
        bytesAvailable_.reset();
        OnPropertiesChanged();
        calculate();
    });
    Platform::Listen(SyncStorage::Current(), &SyncStorage::diskChanged, context, [this, calculate] {
        OnPropertiesChanged();
        calculate();
    });
    Platform::Listen(SyncOperationManager::Current(), &SyncOperationManager::diskSpaceUtilizationChanged, context,
                     Async::Sampled(500ms, Async::Clock::Current(), calculate));
    Preferences::Current()->SyncStorageLimit.Follow(context, calculate);
}

void SyncStatusPageDataSource::FollowUser(QObject* context) {
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::myTavuAccountChanged, context,
                     [this](AccountChange change) {
                         if (change == AccountChange::SignedIn || change == AccountChange::Created)
                             LogExceptionIfFaulted(SyncListManager::Current()->TryRefreshAsync());
                         if (change == AccountChange::SignedOut) StopQueueClient();
                         OnPropertiesChanged();
                     });
    Preferences::Current()->SyncCurrentUserId.Follow(context, [this] { OnPropertiesChanged(); });
}

// Progress of runs and conversions.

void SyncStatusPageDataSource::OnSyncOperationStateChanged(SyncOperationState previous, SyncOperationState state) {
    const auto& operation = SyncOperationManager::Current()->Operation();
    wasListUnavailable_ = operation && operation->IsListUnavailable();
    if (previous == SyncOperationState::WalkingTree)
        LogExceptionIfFaulted(RefreshServerSyncListStatusAsync(PageScope().Token()));
    if (state == SyncOperationState::TransferringMedia)  // this run tries again what failed before
        for (const auto& row : *items_) row->SetWorstTransferOutcome(SyncTransferOutcome::Success);
    OnPropertiesChanged();
}

void SyncStatusPageDataSource::OnPartTransferProgress(const PartTransferProgress& progress) {
    if (const auto row = GetSyncItemData(progress.part.media.syncItemId)) row->ShowTransfer(progress);
    const bool isNew = std::exchange(inProgressTransfer_, progress.part) != progress.part;
    if (isNew || std::abs(SyncProgress() - displayedSyncProgress_) >= smallestStep) OnPropertiesChanged();
}

void SyncStatusPageDataSource::OnMediaTransferCompleted(const SyncedMedia& media, SyncTransferOutcome outcome) {
    inProgressTransfer_.reset();
    if (const auto row = GetSyncItemData(media.syncItemId)) row->EndTransfer(outcome);
    OnPropertiesChanged();
}

void SyncStatusPageDataSource::OnSyncManagerIdle() {
    OnPropertiesChanged();
    // The numbers that the servers sent during the run may not include all downloads.
    for (const auto& row : *items_)
        if (!row->SyncItem().IsSynced()) LogExceptionIfFaulted(RefreshSyncItemStatusAsync(row, PageScope().Token()));
}

void SyncStatusPageDataSource::OnTranscodeQueueUpdated(const Server& server, const Jobs& jobs) {
    std::map<qint64, Item> active;
    for (const auto& job : jobs->Children())
        if (IsActiveConversionJob(*job)) active[job->Get<qint64>("syncItemId")] = job;
    for (const auto& row : *items_) {
        if (row->SyncItem().serverId != server->id) continue;
        const auto job = active.find(row->SyncItem().id);
        if (row->SetConvertingJob(job == active.end() ? nullptr : job->second))
            LogExceptionIfFaulted(RefreshSyncItemStatusAsync(row, PageScope().Token()));
    }
    const auto relevant = std::ranges::find_if(
        jobs->Children(), [&](const Item& job) { return GetSyncItemData(job->Get<qint64>("syncItemId")) != nullptr; });
    conversions_[server->id] = relevant == jobs->Children().end() ? nullptr : *relevant;
    OnPropertiesChanged();
}

void SyncStatusPageDataSource::StartQueueClient() {
    const auto servers = SyncListManager::Current()->GetServers();
    if (queueClient_ && servers == askedServers_ && !items_->IsEmpty()) return;
    StopQueueClient();
    if (items_->IsEmpty() || !Page() || !Page()->IsInPage()) return;
    askedServers_ = servers;
    queueClient_ = Async::Make<TranscodeQueueClient>(servers, TranscodeQueueClient::UsualFrequency);
    connect(queueClient_.get(), &TranscodeQueueClient::transcodeQueueUpdated, this,
            &SyncStatusPageDataSource::OnTranscodeQueueUpdated);
    queueClient_->Start();
}

SyncStatusPageDataSource::Row SyncStatusPageDataSource::GetSyncItemData(qint64 id) const {
    const auto row = std::ranges::find(*items_, id, [](const auto& row) { return row->SyncItem().id; });
    return row == items_->end() ? nullptr : *row;
}

// Commands of a row.

void SyncStatusPageDataSource::Open(SyncStatusPageItemDataSource* row) {
    Page()->SetSelectedItem(row);
    LogExceptionIfFaulted(NavigationHelper::NavigateSafelyAsync<SyncItemDetailsPage>(*Page(), row->SyncItem()));
}

void SyncStatusPageDataSource::OpenMenu(SyncStatusPageItemDataSource* row, QPointF place) {
    const auto edit = Async::Make<Command>("edit", tr("Edit"), "pencil");
    const auto remove = Async::Make<Command>("delete", tr("Delete"), "trash");
    const TavuSyncItem item = row->SyncItem();
    connect(edit.get(), &Command::triggered, this, [this, item] { EditSyncItem(*Page(), item); });
    connect(remove.get(), &Command::triggered, this,
            [this, item] { LogExceptionIfFaulted(TryDeleteSyncItemAsync(Page(), item)); });
    Page()->OpenFlyout({edit, remove}, {place, QSizeF()});
}

void SyncStatusPageDataSource::SignIn() {
    PreferencesPageDataSource::Show(PreferencesPageSection::MyTavu, Page()->PageScope().Token());
}

}  // namespace Tavu
