#include "SyncOperation.h"

#include "SyncListManager.h"
#include "SyncMediaTransfer.h"
#include "SyncMetadataOperation.h"
#include "TranscodeState.h"

#include <Async/Thread.h>
#include <Async/Together.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServer.h>
#include <Net/Model/TavuItem.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/StopwatchTrace.h>
#include <Platform/Storage/Folders.h>
#include <Platform/Storage/Sqlite.h>

#include <QFileInfo>

namespace Tavu {

using namespace TavuNet;

namespace {

/// In bytes. When a file smaller than this does not fit on the disk, the run counts as successful nevertheless.
constexpr quint64 SmallNeed = 5120;

MediaResolution HalfOf(const MediaResolution& size) {
    const auto half = [](std::optional<int> side) { return side ? std::optional(*side / 2) : std::nullopt; };
    return {half(size.x), half(size.y)};
}

const char* Explain(CancellationReason reason) {
    using enum CancellationReason;
    switch (reason) {
        case None: break;
        case CancelledByUser: return "by user";
        case DiskFull: return "because the disk is full";
        case DiskQuotaReached: return "because the sync space storage limit has been reached";
        case DiskUnavailable: return "because the sync storage location is unavailable";
        case SyncListUnavailable: return "because the device's sync list on the account service is unavailable";
        case SwitchedToCellularNetwork:
            return "because device is on cellular network and syncing over cellular is disabled";
    }
    return "";
}

/// Ends the run when the application is suspended, unless it was granted extended execution.
std::function<void()> EndWhenSuspended(std::stop_source end) {
    return [end]() mutable {
        if (AppLifetimeStatus::Current()->IsSuspendingAndNotInExtendedExecution()) end.request_stop();
    };
}

void CountTransfer(SyncTransferOutcome outcome, int& successes, int& failures) {
    using enum SyncTransferOutcome;
    if (outcome == Success || outcome == AlreadyTransferred) ++successes;
    else if (IsLocalError(outcome) && outcome != FileTooLarge && outcome != MaxPathError) ++failures;
}

}  // namespace

SyncOperation::SyncOperation(MediaResolution screen, SyncExtent extent)
    : storage_(*SyncStorage::Current()),
      extent_(extent),
      fullScreen_(screen),
      halfScreen_(HalfOf(screen)),
      suspension_(AppLifetimeStatus::Current()->CancellationToken(), EndWhenSuspended(cancellation_)),
      lateSuspension_(AppLifetimeStatus::Current()->ExtendedExecutionCancellationToken(),
                      EndWhenSuspended(cancellation_)) {}

// The course of the run.

Async::Task<> SyncOperation::RunAsync() {
    using enum SyncOperationState;
    const auto self = KeepAlive();
    const auto begin = std::chrono::steady_clock::now();
    syncOperationLog.Debug("Starting sync");
    SaveCancellationReason();  // clears the reason of the last run, in case the process is killed during this one
    auto end = Cancelled;
    try {
        co_await RunStepsAsync();
        end = Complete;
    } catch (const SyncOperationCancelledException&) {  // the log has the reason
    } catch (const Platform::SqliteException& failure) {
        syncOperationLog.Error("Cannot remember what goes wrong: {0}", failure.what());
        // The errors that keep automatic runs from starting cannot be stored, so a cancellation reason has to.
        const bool isFull = SyncStorage::GetBufferedFreeDiskSpace(Platform::DataFolder()) == 0;
        if (cancellationReason_ == CancellationReason::None)
            SetCancellationReason(isFull ? CancellationReason::DiskFull : CancellationReason::DiskUnavailable);
    } catch (const std::exception& failure) {
        if (!IsOperationCanceledException(std::current_exception()))
            syncOperationLog.Error("Unexpected {0} while syncing: {1}",
                                   GetInnerExceptionChainText(std::current_exception()), failure.what());
        else if (cancellationReason_ == CancellationReason::None)
            SetCancellationReason(CancellationReason::CancelledByUser);  // the process was suspended
    }
    SaveCancellationReason();
    SetState(end);
    if (!IsFinished(state_)) SetState(Cancelled);  // cancelled after the last step
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - begin;
    syncOperationLog.Info("Sync operation is {0} after {1:.1f} s", EnumName(State()), time.count());
}

Async::Task<> SyncOperation::RunStepsAsync() {
    if (!storage_.Initialized()) SetCancellationReason(CancellationReason::DiskUnavailable);
    CheckIfCancelled();
    const struct {
        const char* name;
        Step step;
    } steps[] = {{"Calculated available disk space", &SyncOperation::CalculateAvailableDiskSpaceAsync},
                 {"Refreshed sync list", &SyncOperation::RefreshSyncListAsync},
                 {"Initialized servers", &SyncOperation::InitializeServersAsync},
                 {"Walked server trees", &SyncOperation::WalkServerTreesAsync},
                 {"Cleaned up old files", &SyncOperation::CleanUpOldFilesAsync},
                 {"Synced media", &SyncOperation::SyncMediaAsync},
                 {"Uploaded status for all servers", &SyncOperation::UploadServerStatusAsync}};
    for (const auto& [name, step] : steps) {
        const StopwatchTrace trace(syncOperationLog, TavuEventLevel::Verbose, "Run: {0} in {1}", name);
        co_await (this->*step)();
        CheckIfCancelled();
    }
    // Only now, since one large file must not keep away all others.
    if (lackOfRoom_ != CancellationReason::None) SetCancellationReason(lackOfRoom_);
    CheckIfCancelled();
}

/// Saves the cancellation reason, which keeps automatic runs from starting.
void SyncOperation::SaveCancellationReason() const {
    auto& preferences = *Preferences::Current();
    const auto together = preferences.Together();
    const CancellationReason reason = cancellationReason_;
    preferences.SyncLastSyncOperationDiskFull.Set(reason == CancellationReason::DiskFull);
    preferences.SyncLastSyncOperationDiskQuotaReached.Set(reason == CancellationReason::DiskQuotaReached);
    preferences.SyncLastSyncOperationDiskUnavailable.Set(reason == CancellationReason::DiskUnavailable);
    if (extent_ == SyncExtent::DeletionsOnly) return;  // the downloads stay cancelled, or not
    preferences.SyncLastSyncOperationCancelled.Set(reason == CancellationReason::CancelledByUser && !WasSuspended());
}

void SyncOperation::SetState(SyncOperationState state) {
    using enum SyncOperationState;
    Async::Changes::Change change(changes_);
    const SyncOperationState previous = state_;
    if (state == previous || IsFinished(previous) || (previous == Cancelling && state != Cancelled)) return;
    state_ = state;
    change.Tell([this, previous, state] { emit stateChanged(previous, state); });
}

void SyncOperation::SetCancellationReason(CancellationReason reason) {
    const Async::Changes::Change change(changes_);
    if (cancellationReason_ == CancellationReason::None) cancellationReason_ = reason;
    else
        syncOperationLog.Warning("Cancellation reason {0} cannot override existing reason {1}", EnumName(reason),
                                 EnumName(cancellationReason_.load()));
}

void SyncOperation::Cancel() {
    isCancelRequested_ = true;
    SetState(SyncOperationState::Cancelling);
    SetCancellationReason(CancellationReason::CancelledByUser);
    cancellation_.request_stop();
}

void SyncOperation::EndIfNetworkCosts() {
    if (cancellationReason_ != CancellationReason::None) return;
    if (!IsNetworkMetered() || Preferences::Current()->SyncUseCellularData()) return;
    SetCancellationReason(CancellationReason::SwitchedToCellularNetwork);
    cancellation_.request_stop();
}

void SyncOperation::CheckIfCancelled() {
    using enum CancellationReason;
    const NetworkType type = GetConnectionType(GetInternetConnectionProfile());
    if (std::exchange(lastNetworkType_, type) != type) syncOperationLog.Debug("Using {0} network", EnumName(type));
    EndIfNetworkCosts();
    if (cancellationReason_ == None && AppLifetimeStatus::Current()->IsSuspendingAndNotInExtendedExecution())
        SetCancellationReason(CancelledByUser);
    if (cancellationReason_ == None) return;
    syncOperationLog.Warning("Sync operation cancelled {0}", Explain(cancellationReason_));
    throw SyncOperationCancelledException();
}

// The steps of the run.

Async::Task<> SyncOperation::CalculateAvailableDiskSpaceAsync() {
    syncOperationLog.Debug("Calculating available disk space");
    SetState(SyncOperationState::CalculatingAvailableDiskSpace);
    availableDiskSpace_ = storage_.GetSyncAvailableDiskSpace();
    syncOperationLog.Debug("Finished calculating available disk space: {0} bytes, {1}", availableDiskSpace_.space,
                           availableDiskSpace_.isUserLimited ? "limited" : "unlimited");
    co_return;
}

Async::Task<> SyncOperation::RefreshSyncListAsync() {
    syncOperationLog.Debug("Refreshing sync list");
    SetState(SyncOperationState::RefreshingSyncList);
    const auto refresh = [] { return SyncListManager::Current()->TryRefreshAsync(); };
    if (!co_await Async::RunAt(Async::Home::Main(), refresh)) {
        SetCancellationReason(CancellationReason::SyncListUnavailable);
        co_return;
    }
    syncItems_ = co_await Async::RunAt(Async::Home::Main(), [] { return SyncListManager::Current()->SyncItems(); });
    syncOperationLog.Debug("Finished refreshing sync list: {0} sync item(s)", syncItems_.size());
}

Async::Task<> SyncOperation::InitializeServersAsync() {
    syncOperationLog.Debug("Initializing server list");
    SetState(SyncOperationState::RefreshingServers);
    const auto initialize = []() -> Async::Task<std::vector<Server>> {
        auto& lists = *SyncListManager::Current();
        const auto known = lists.GetServers();
        std::vector<Async::Task<bool>> tests;
        for (const auto& server : known)
            tests.push_back(
                server->TryTestConnectionsAsync(TestForce::WhenWorthwhile, TavuDevice::TestUntil::AllAreDone, {}));
        co_await Async::All(tests);
        std::vector<Server> servers;
        for (const auto& server : known) {
            server->ChooseActiveConnectionNoTest(TavuDevice::KeepCurrent::Yes);
            servers.push_back(
                {server->id, server->name, server->IsVersionOrGreater(ServerKnowledge::SyncMediaFlagsVersion)});
        }
        syncOperationLog.Debug("Found {0} server(s) to sync against", servers.size());
        syncOperationLog.Debug("Refreshing sync lists on all servers");
        co_await lists.TryRefreshAllServerSyncListsAsync();
        syncOperationLog.Debug("Finished refreshing sync lists on all servers");
        // The account service may not know yet what was watched since.
        std::vector<Async::Task<std::optional<TavuSyncList>>> answers;
        for (const auto& server : known)
            if (server->IsAvailable()) answers.push_back(lists.TryGetServerSyncListAsync(server, {}));
        co_await Async::All(answers);
        co_return servers;
    };
    servers_ = co_await Async::RunAt(Async::Home::Main(), initialize);
    syncItems_ = co_await Async::RunAt(Async::Home::Main(), [] { return SyncListManager::Current()->SyncItems(); });
}

Async::Task<> SyncOperation::WalkServerTreesAsync() {
    syncOperationLog.Debug("Walking server metadata trees, syncing metadata and resources from {0} servers",
                           servers_.size());
    SetState(SyncOperationState::WalkingTree);
    co_await SyncMetadataOperation::WalkAsync(this);
    auto& preferences = *Preferences::Current();
    preferences.SyncLastSyncOperationMetadataFailed.Set(results_.HasMetadataFailures());
    preferences.SyncLastSyncOperationResourceDownloadFailed.Set(results_.HasResourceFailures());
    syncOperationLog.Debug("Finished walking server metadata trees");
    results_.Dump();
    std::map<qint64, int> counts;
    for (const TavuSyncItem& item : syncItems_)
        if (results_.ContainsServer(item.serverId) && !results_.IsIncomplete(item.serverId))
            counts[item.id] = int(itemsToTransfer_[item.id].size());
    co_await Async::RunAt(Async::Home::Main(), [counts] {
        for (const auto& [id, count] : counts) SyncListManager::Current()->CountAwaited(id, count);
    });
}

Async::Task<> SyncOperation::SyncMediaAsync() {
    if (extent_ == SyncExtent::Everything) co_await SyncMediaTransfer::TransferAllAsync(this);
}

Async::Task<> SyncOperation::UploadServerStatusAsync() {
    syncOperationLog.Debug("Uploading server status");
    SetState(SyncOperationState::UploadingServerStatus);
    const auto upload = [] { return SyncListManager::Current()->TryUploadServerStatusAsync(); };
    co_await Async::RunAt(Async::Home::Main(), upload);
    syncOperationLog.Debug("Finished uploading status for all servers");
}

// What the metadata walk has found.

bool SyncOperation::AddValidLocalPath(const QString& serverId, const QString& localPath) {
    const auto before = validLocalPaths_.size();
    validLocalPaths_.insert(localPath);
    if (validLocalPaths_.size() == before) return false;
    ++results_.FindOrCreate(serverId).fileCount;
    return true;
}

void SyncOperation::ReportMetadataTransfer(const QString& serverId, SyncTransferOutcome outcome) {
    auto& server = results_.FindOrCreate(serverId);
    CountTransfer(outcome, server.successCount, server.metadataFailureCount);
    if (IsLocalError(outcome)) server.LowerTo(KnownTree::Incomplete);
    if (outcome == SyncTransferOutcome::NetworkError) server.hasLostConnection = true;
}

void SyncOperation::ReportResourceTransfer(const QString& serverId, SyncTransferOutcome outcome) {
    auto& server = results_.FindOrCreate(serverId);
    CountTransfer(outcome, server.successCount, server.resourceFailureCount);
    if (outcome == SyncTransferOutcome::NetworkError) server.LowerTo(KnownTree::WithGaps);
}

void SyncOperation::ReportMediaFound(const FoundMedia& found, Source source) {
    const auto& [serverId, item, media] = found;
    const TranscodeState state = GetTranscodeState(*media).value_or(CombinedTranscodeState()).state;
    bool isToTransfer = IsReady(state);
    for (const auto& part : media->Parts()) {
        const QString path = part->Address();
        if (path.isEmpty()) continue;
        try {
            const QString localPath = ServerPathToLocalPath(path, serverId);
            if (!isToTransfer && validLocalPaths_.contains(localPath)) continue;  // found in another container before
            AddValidLocalPath(serverId, localPath);
            // The server counts the file as downloaded, but it is missing here, for example after a disk was replaced.
            const QFileInfo file(storage_.LocalPathToAbsoluteLocalPath(localPath));
            if (IsComplete(state) && file.size() == 0) isToTransfer = true;
            if (isToTransfer) AddValidLocalPath(serverId, localPath + ".tmp");  // the transfer resumes from it
        } catch (const TavuException&) {  // the transfer will report it; go on with the other parts
        }
    }
    if (!isToTransfer || source == Source::Disk) return;
    const auto syncItemId = GetSyncItemId(*media);
    if (!syncItemId) {
        syncOperationLog.Error("Ignoring media item with no sync item id: {0}", item->Address());
        return;
    }
    const QString key = GetUniqueIdentifierForSyncItem(*media);  // channel items have no rating key
    if (itemsToTransfer_[*syncItemId].try_emplace({key.toLongLong(), key}, found).second) ++mediaCount_;
}

// Disk space.

void SyncOperation::AnnotateDiskSpaceChange(qint64 bytes) {
    if (bytes == 0) return;
    storage_.AddUsedSyncStorageSpace(bytes);
    availableDiskSpace_ = storage_.GetSyncAvailableDiskSpace();  // 0 while the user's limit is exceeded
    const quint64 space = availableDiskSpace_.space;
    if (bytes < 0) {
        syncOperationLog.Verbose("Reclaiming {0} bytes of disk space, {1} bytes available", -bytes, space);
    } else {
        syncOperationLog.Verbose("Used {0} bytes of disk space, {1} bytes remaining", bytes, space);
    }
    emit diskSpaceUtilizationChanged(bytes);
}

bool SyncOperation::CheckAvailableDiskSpace(quint64 bytes, Need need) {
    const quint64 space = availableDiskSpace_.space;
    if (bytes <= space) return true;
    if (need == Need::Optional) {
        syncOperationLog.Error("Disk space check failed: need {0} bytes, but only have {1} bytes available", bytes,
                               space);
    } else if (bytes < SmallNeed) {
        syncOperationLog.Warning(
            "Almost out of disk space, granting an undeserved pardon to {0} bytes usage with {1} bytes available",
            bytes, space);
    } else {
        syncOperationLog.Error("Out of disk space: need {0} bytes, but only have {1} bytes available", bytes, space);
        missingRoom_ = lackOfRoom_ == CancellationReason::None ? bytes : std::min<quint64>(missingRoom_, bytes);
        lackOfRoom_ =
            availableDiskSpace_.isUserLimited ? CancellationReason::DiskQuotaReached : CancellationReason::DiskFull;
        if (space == 0) SetCancellationReason(lackOfRoom_);  // no other file fits either
    }
    return false;
}

void SyncOperation::EndIfDiskIsFullOrGone() {
    if (!storage_.IsStillThere()) SetCancellationReason(CancellationReason::DiskUnavailable);
    else if (storage_.GetBufferedFreeDiskSpace() == 0) SetCancellationReason(CancellationReason::DiskFull);
}

}  // namespace Tavu
