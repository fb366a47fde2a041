#include "SyncListManager.h"

#include "LocalDatabase.h"
#include "MyTavuSyncClient.h"
#include "ServerSyncClient.h"
#include "SyncOperationManager.h"
#include "SyncStorage.h"
#include "SyncedItems.h"

#include <Async/Together.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServer.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Services/Resources.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log managerLog{"SyncListManager"};

/// Cancels requests that must not delay the end of the application.
std::stop_token UntilSuspension() { return AppLifetimeStatus::Current()->ExtendedExecutionCancellationToken(); }

auto QualityOf(const TavuSyncItem& item) {
    const MediaSettings& settings = item.settings;
    return std::tie(settings.videoQuality, settings.maxVideoBitrate, settings.musicBitrate, settings.photoQuality);
}

bool IsDownloading() {
    const auto* runs = SyncOperationManager::Current();
    return runs && runs->Operation() && runs->Operation()->State() == SyncOperationState::TransferringMedia;
}

/// Sends a command to a server. Any answer counts as success, whatever its status.
Async::Task<bool> TryOrderAsync(TavuClient::Pointer client, SyncListManager::Server server, QString path,
                                const char* work) {
    try {
        if (!client) throw TavuException("There is no connection");
        co_await client->PutAsync(path, UntilSuspension());
        co_return true;
    } catch (const std::exception&) {
        managerLog.Failed(TavuEventLevel::Warning, "asking server {0} to {1}", server->name, work);
        co_return false;
    }
}

}  // namespace

SyncListManager::SyncListManager(Preferences& preferences, TavuServerManager& serverManager, SyncStorage& storage,
                                 LocalDatabase& database)
    : preferences_(preferences), serverManager_(serverManager), storage_(storage), database_(database) {}

Async::Task<> SyncListManager::InitializeAsync() {
    if (co_await file_.IsAvailableAsync()) {
        try {
            list_ = *co_await file_.ReadAsync();
            co_await RestoreOwnerAsync();
        } catch (const FileStorageException&) {
            managerLog.Failed(TavuEventLevel::Warning, "reading sync lists from disk");
        }
    }
    isInitialized_ = true;
}

// The list as it is known.

bool SyncListManager::HasUnlistedContent() const {
    return list_ && !HasSyncItems() && preferences_.SyncItemCount() > 0 && IsOwnerSignedIn();
}

std::optional<TavuSyncItem> SyncListManager::GetSyncItem(qint64 id) const {
    const auto items = SyncItems();
    const auto found = std::ranges::find(items, id, &TavuSyncItem::id);
    return found == items.end() ? std::nullopt : std::optional(*found);
}

std::optional<TavuSyncItem> SyncListManager::GetSyncItem(const OriginalPath& content) const {
    const auto items = SyncItems();
    const auto found = std::ranges::find_if(items, [&](const auto& item) {
        return item.serverId == content.serverId && item.location && item.location->path == content.path;
    });
    return found == items.end() ? std::nullopt : std::optional(*found);
}

QList<SyncListManager::Server> SyncListManager::GetServers() const {
    QList<Server> servers;
    for (const auto& item : SyncItems())
        if (const auto server = serverManager_.FindServer(item.serverId); server && !servers.contains(server))
            servers.append(server);
    return servers;
}

bool SyncListManager::IsSyncServer(const QString& serverId) const {
    return std::ranges::any_of(SyncItems(), [&](const auto& item) { return item.serverId == serverId; });
}

// The owner of the synced content.

bool SyncListManager::IsOwnerSignedIn() {
    const qint64 owner = Preferences::Current()->SyncCurrentUserId();
    return owner == MyTavuAccount::InvalidUserId || owner == TavuServerManager::Published()->MyTavuAccount().id;
}

void SyncListManager::SetCurrentSyncUser(const MyTavuAccount& account) {
    const auto together = preferences_.Together();
    const QString& name = account.title.isEmpty() ? account.userName : account.title;
    preferences_.SyncCurrentUserId.Set(account.id);
    preferences_.SyncItemCount.Reset();
    preferences_.SyncCurrentUsername.Set(name.isEmpty() ? account.emailAddress : name);
}

/// Takes the owner from the saved list after the settings were lost. Otherwise every user could see and delete the
/// synced content.
Async::Task<> SyncListManager::RestoreOwnerAsync() {
    if (preferences_.SyncCurrentUserId() != MyTavuAccount::InvalidUserId) co_return;
    const MyTavuAccount owner{.id = list_->ownerId, .title = list_->ownerName};
    if (owner.id == MyTavuAccount::InvalidUserId) co_return;
    const auto hasFiles = [&storage = storage_] { return !storage.GetServers().isEmpty(); };
    if (co_await Async::RunInBackground(hasFiles)) SetCurrentSyncUser(owner);
}

/// Lets other users sync once the owner's list is empty and no synced files are left. Files on a disk that is not
/// mounted count as left.
Async::Task<> SyncListManager::ForgetOwnerOfNothingAsync() {
    const auto isOwner = [this] { return preferences_.SyncCurrentUserId() == serverManager_.MyTavuAccount().id; };
    if (!list_ || HasSyncItems() || !isOwner()) co_return;
    const bool isEmpty = co_await Async::RunInBackground(
        [&storage = storage_] { return storage.GetSyncFolder() && storage.GetServers().isEmpty(); });
    if (isEmpty && !HasSyncItems() && isOwner()) ForgetOwner();
}

void SyncListManager::ForgetOwner() {
    const auto together = preferences_.Together();
    preferences_.SyncCurrentUserId.Reset();
    preferences_.SyncCurrentUsername.Reset();
    preferences_.SyncItemCount.Reset();
}

/// Call it when the user has added an item, or deleted one.
void SyncListManager::CountItems(int change) {
    const int known = preferences_.SyncItemCount() + change, listed = int(list_->syncItems.size());
    if (IsOwnerSignedIn()) preferences_.SyncItemCount.Set(std::max(known, listed));
}

// Requests to the account service. There is no `co_await` between an answer and the change of `list_`, so no change
// gets lost.

MyTavuSyncClient SyncListManager::Service() const { return MyTavuSyncClient(preferences_.DeviceUuid()); }

Async::Task<bool> SyncListManager::TryRefreshAsync() {
    if (!isInitialized_) {
        managerLog.Warning("Not initialized yet in call to TryRefreshAsync");
        co_return false;
    }
    if (!serverManager_.MyTavuAccount().IsSignedIn()) co_return false;
    try {
        co_await RefreshAsync();
        co_return true;
    } catch (const std::exception&) {
        if (!IsOperationCanceledException(std::current_exception())) managerLog.Failed("refreshing sync lists");
        co_return false;
    }
}

Async::Task<> SyncListManager::RefreshAsync() {
    bool isLess = false;  // an item was deleted on another device, or this one was interrupted
    {
        const auto turn = co_await asking_.Obtain();
        const MyTavuAccount account = serverManager_.MyTavuAccount();
        TavuSyncList list = co_await Service().GetSyncListAsync(UntilSuspension());
        if (serverManager_.MyTavuAccount().id != account.id) throw TavuException("Another user has signed in");
        const auto isGone = [&](const TavuSyncItem& item) {
            return std::ranges::find(list.syncItems, item.id, &TavuSyncItem::id) == list.syncItems.end();
        };
        isLess = list_ && std::ranges::any_of(list_->syncItems, isGone);
        // While a run downloads files, the service does not know yet how many have arrived.
        for (TavuSyncItem& item : list.syncItems)
            if (const auto known = GetSyncItem(item.id); known && known->version == item.version && IsDownloading())
                item.TakeStatus(*known);
        list_ = std::move(list);
        if (HasSyncItems() && preferences_.SyncCurrentUserId() == MyTavuAccount::InvalidUserId)
            SetCurrentSyncUser(account);
        if (HasSyncItems() && IsOwnerSignedIn()) preferences_.SyncItemCount.Set(int(list_->syncItems.size()));
    }
    const auto count = list_->syncItems.size();
    co_await ForgetOwnerOfNothingAsync();  // the last item may have been deleted on another device
    if (isLess && IsOwnerSignedIn()) emit wishChanged();
    emit syncListUpdated();
    co_await SaveAsync();
    managerLog.Info("Downloaded {0} sync item(s)", count);
}

Async::Task<> SyncListManager::AddOrUpdateSyncItemAsync(TavuSyncItem item) {
    if (item.HasValidId()) managerLog.Debug("Editing sync item {0}", item.id);
    else managerLog.Debug("Adding sync item");
    if (!serverManager_.MyTavuAccount().IsSignedIn())
        throw TavuException(TavuNet::Resources::GetString("UserNotSignedIn"));
    if (!IsOwnerSignedIn())
        throw TavuException(tr("User %1 has synced content on this device. That content must be deleted before you can "
                               "sync with your current account.")
                                .arg(preferences_.SyncCurrentUsername()));
    co_await EnsureListIsKnownAsync();
    const qint64 id = co_await SendAsync(item);
    preferences_.SyncLastSyncOperationMetadataFailed.Reset();  // or an old error would hold up what the user wants now
    co_await SaveAsync();
    co_await TryRefreshServerOfAsync(item);
    managerLog.Debug("{0} sync item {1}", item.HasValidId() ? "Edited" : "Added", id);
    if (!item.HasValidId()) {
        emit syncItemAdded(item);
    } else {
        emit wishChanged();
        emit syncListUpdated();
    }
}

Async::Task<> SyncListManager::EnsureListIsKnownAsync() {
    if (!list_) co_await TryRefreshAsync();
    if (!list_) throw TavuException(tr("Unable to read current sync list"));
}

/// Returns the id that the account service has given to the item.
Async::Task<qint64> SyncListManager::SendAsync(TavuSyncItem item) {
    const auto turn = co_await asking_.Obtain();
    const MyTavuAccount account = serverManager_.MyTavuAccount();
    const TavuSyncItem answer = co_await Service().AddOrUpdateSyncItemAsync(item);
    if (serverManager_.MyTavuAccount().id != account.id) co_return answer.id;  // the list is another user's now
    if (!item.HasValidId()) {
        list_->syncItems.append(answer);
        if (preferences_.SyncCurrentUserId() == MyTavuAccount::InvalidUserId) SetCurrentSyncUser(account);
        CountItems(+1);
    } else if (const auto known = std::ranges::find(list_->syncItems, item.id, &TavuSyncItem::id);
               known != list_->syncItems.end()) {
        if (item.version) ++*item.version;  // or the service would refuse the next change
        item.TakeStatus(*known);
        if (QualityOf(item) != QualityOf(*known)) item.itemsDownloadedCount = 0;  // the files on this device are old
        item.state = TavuSyncItemState::Pending;  // until its server has looked what the change needs
        *known = item;
    }
    co_return answer.id;
}

Async::Task<> SyncListManager::DeleteSyncItemAsync(TavuSyncItem item) {
    managerLog.Debug("Deleting sync item {0}", item.id);
    if (!list_) co_await TryRefreshAsync();
    bool wasLast = false;
    {
        const auto turn = co_await asking_.Obtain();
        co_await DeleteAtServiceAsync(item.id);
        // An unknown list may have further items, and the content of another user must stay.
        const auto count =
            list_ ? list_->syncItems.removeIf([&](const auto& other) { return other.id == item.id; }) : 0;
        if (count > 0) CountItems(-1);
        wasLast = count > 0 && preferences_.SyncItemCount() == 0 && IsOwnerSignedIn();
    }
    emit wishChanged();  // at once, since this process may be killed
    co_await SaveAsync();
    const bool isDone = !wasLast || co_await DeleteAllContentAsync();
    co_await TryRefreshServerOfAsync(item);
    if (preferences_.SyncLastSyncOperationDiskFull() || preferences_.SyncLastSyncOperationDiskQuotaReached())
        storage_.ClearDiskObstacles();
    emit syncItemDeleted(item);
    managerLog.Debug("Deleted sync item {0}", item.id);
    if (!isDone) throw TavuException(tr("Some files couldn’t be deleted. Check that their disk is connected."));
}

/// An item that the service does not know any more counts as deleted.
Async::Task<> SyncListManager::DeleteAtServiceAsync(qint64 id) {
    try {
        co_await Service().DeleteSyncItemAsync(id);
    } catch (const TavuHttpException& failure) {
        if (failure.statusCode != 404) throw;
    }
}

Async::Task<> SyncListManager::DeleteAllSyncItemsAsync() {
    managerLog.Debug("Deleting all sync items");
    co_await EnsureListIsKnownAsync();
    QList<TavuSyncItem> items;
    QList<Server> servers;
    {
        const auto turn = co_await asking_.Obtain();
        items = SyncItems();
        const qint64 user = serverManager_.MyTavuAccount().id;
        for (const auto& item : items) {
            // Another user's list has no such item, which would count as deleted here.
            if (serverManager_.MyTavuAccount().id != user) throw TavuException("Another user has signed in");
            co_await DeleteAtServiceAsync(item.id);
        }
        servers = GetServers();
        list_ = TavuSyncList();
        preferences_.SyncItemCount.Set(0);
    }
    co_await SaveAsync();
    for (const auto& server : servers) co_await TryRefreshServerSyncListsAsync(server);
    {
        const auto together = preferences_.Together();
        for (auto* flag :
             {&preferences_.SyncLastSyncOperationDiskFull, &preferences_.SyncLastSyncOperationDiskQuotaReached,
              &preferences_.SyncLastSyncOperationDiskUnavailable, &preferences_.SyncLastSyncOperationMetadataFailed,
              &preferences_.SyncLastSyncOperationResourceDownloadFailed, &preferences_.SyncLastSyncOperationCancelled})
            flag->Reset();
    }
    for (const auto& item : items) emit syncItemDeleted(item);
    managerLog.Debug("Deleted all sync items");
}

Async::Task<bool> SyncListManager::DeleteAllContentAsync() {
    const auto owner = preferences_.SyncCurrentUserId();
    const bool isDeleted = co_await storage_.DeleteAllContentAsync();
    if (isDeleted) {
        LogExceptionIfFaulted(database_.DeleteSyncContentAsync());
        preferences_.SyncItemCount.Reset();
        preferences_.SyncLastSyncOperationMetadataFailed.Reset();
    }
    const bool isAnotherHere = preferences_.SyncCurrentUserId() == owner && !IsOwnerSignedIn();
    if (isDeleted && isAnotherHere) ForgetOwner();  // another user signed in meanwhile
    co_await ForgetOwnerOfNothingAsync();
    co_return isDeleted;
}

// Files.

Async::Task<SyncedLeaves> SyncListManager::FindFilesAsync(TavuSyncItem item) {
    const QString path = GetServerPathForSyncItem(item);
    const bool isPart = path.contains('?');  // of a library; other parts may be synced, too
    SyncedLeaves files;
    bool isNothingHere = false;
    try {
        files = co_await FindSyncedLeavesAsync(path, isPart ? std::optional(item.id) : std::nullopt);
    } catch (const CopyNotFoundException&) {  // nothing was downloaded yet, or everything was deleted
        isNothingHere = true;
    } catch (const TavuException&) {  // the files cannot be read
    }
    const auto isStorageThere = [&storage = storage_] { return storage.Initialized(); };
    const bool isAllMissing = isNothingHere && co_await Async::RunInBackground(isStorageThere, Async::DiskPool());
    const auto before = GetSyncItem(item.id);
    files_[item.id] = {.present = files.present ? int(files.present->Children().size()) : 0,
                       .count = isAllMissing ? std::numeric_limits<int>::max() : files.count};
    const auto now = GetSyncItem(item.id);
    if (now && now->itemsReadyCount != before->itemsReadyCount) {
        const auto received = std::ranges::find(list_->syncItems, item.id, &TavuSyncItem::id);
        managerLog.Info("{0} file(s) of sync item {1} are missing", MissingCount(*received), item.id);
        emit syncListUpdated();
    }
    co_return files;
}

Async::Task<> SyncListManager::LookForFilesAsync() {
    for (const auto& item : SyncItems()) co_await FindFilesAsync(item);
}

int SyncListManager::MissingCount(const TavuSyncItem& received) const {
    const auto files = files_.find(received.id);
    if (files == files_.end()) return 0;
    return std::max(0,
                    std::min(received.itemsDownloadedCount.value_or(0), files->second.count) - files->second.present);
}

TavuSyncItem SyncListManager::Corrected(TavuSyncItem received) const {
    if (const int missing = MissingCount(received)) {
        *received.itemsDownloadedCount -= missing;
        received.itemsReadyCount = received.itemsReadyCount.value_or(0) + missing;
    }
    return received;
}

TavuSyncList SyncListManager::Corrected(TavuSyncList received) const {
    for (TavuSyncItem& item : received.syncItems) item = Corrected(item);
    return received;
}

bool SyncListManager::MissesFiles() const {
    return list_ && std::ranges::any_of(list_->syncItems, [&](const auto& item) { return MissingCount(item) > 0; });
}

void SyncListManager::CountAwaited(qint64 id, int count) {
    if (!list_) return;
    const auto item = std::ranges::find(list_->syncItems, id, &TavuSyncItem::id);
    if (item == list_->syncItems.end() || item->itemsReadyCount.value_or(0) <= count) return;
    item->itemsDownloadedCount = item->itemsDownloadedCount.value_or(0) + *item->itemsReadyCount - count;
    item->itemsReadyCount = count;
    emit syncListUpdated();
}

void SyncListManager::CountDownload(qint64 id) {
    if (!list_) return;
    if (const auto files = files_.find(id); files != files_.end())
        files->second.present = std::min(files->second.present + 1, files->second.count);
    const auto item = std::ranges::find(list_->syncItems, id, &TavuSyncItem::id);
    if (item == list_->syncItems.end() || !item->HasReadyItems()) return;
    --*item->itemsReadyCount;
    item->itemsDownloadedCount = item->itemsDownloadedCount.value_or(0) + 1;
}

Async::Task<> SyncListManager::SaveAsync() {
    if (!list_) co_return;
    TavuSyncList list = *list_;
    list.ownerId = preferences_.SyncCurrentUserId();
    list.ownerName = preferences_.SyncCurrentUsername();
    try {
        co_await file_.WriteAsync(list);
    } catch (const FileStorageException&) {
        managerLog.Failed(TavuEventLevel::Warning, "writing sync list to disk");
    }
}

// Requests to the servers.

Async::Task<bool> SyncListManager::TryRefreshServerSyncListsAsync(Server server) {
    managerLog.Debug("Asking server {0} to refresh sync lists", server->name);
    return TryOrderAsync(TavuClient::FromDevice(server), server, "/sync/refreshSynclists", "refresh sync lists");
}

Async::Task<> SyncListManager::TryRefreshAllServerSyncListsAsync() {
    std::vector<Async::Task<bool>> tasks;
    for (const auto& server : GetServers()) tasks.push_back(TryRefreshServerSyncListsAsync(server));
    return Async::All(std::move(tasks));
}

Async::Task<> SyncListManager::TryRefreshServerOfAsync(TavuSyncItem item) {
    const auto server = serverManager_.FindServer(item.serverId);
    if (server && server->IsAvailable()) co_await TryRefreshServerSyncListsAsync(server);
}

Async::Task<> SyncListManager::TryUploadServerStatusAsync() {
    const auto ask = [](Server server) -> Async::Task<bool> {
        const auto client =
            co_await TavuClient::FromServerAsync(server->id, TavuNet::Timeouts::ClientDefault, UntilSuspension());
        co_return co_await TryOrderAsync(client, server, "/sync/uploadStatus", "upload status");
    };
    std::vector<Async::Task<bool>> tasks;
    for (const auto& server : GetServers()) tasks.push_back(ask(server));
    return Async::All(std::move(tasks));
}

Async::Task<std::optional<TavuSyncList>> SyncListManager::TryGetServerSyncListAsync(Server server,
                                                                                    std::stop_token token) {
    const QString deviceId = preferences_.DeviceUuid();
    try {
        const TavuSyncList list = co_await ServerSyncClient(server->id).GetSyncListStatusAsync(deviceId, token);
        TakeStatus(list);
        QStringList ids;
        for (const auto& item : list.syncItems) ids << QString::number(item.id);
        managerLog.Verbose("Server {0} returned {1} sync item(s): {2}", server->name, ids.size(), ids.join(','));
        co_return Corrected(list);
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        managerLog.Failed(TavuEventLevel::Warning, "getting sync list {0} status from server {1}", deviceId,
                          server->name);
    }
    co_return std::nullopt;
}

/// The account service learns of it later.
void SyncListManager::TakeStatus(const TavuSyncList& answer) {
    if (!list_) return;
    bool isNews = false;
    for (TavuSyncItem& item : list_->syncItems)
        for (const TavuSyncItem& newer : answer.syncItems) {
            // The server may have yet to hear of the last change.
            const bool isOld = newer.version && newer.version < item.version;
            const bool isSame = newer.id == item.id && newer.serverId == item.serverId;
            if (isSame && newer.state && !isOld) isNews = item.TakeStatus(newer) || isNews;
        }
    if (!isNews) return;
    LogExceptionIfFaulted(SaveAsync());
    emit syncListUpdated();
}

}  // namespace Tavu
