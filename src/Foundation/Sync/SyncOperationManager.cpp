#include "SyncOperationManager.h"

#include "SyncListManager.h"

#include <Foundation/Display/DisplayInfoService.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/TavuTrace.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log operationsLog{"SyncOperationManager"};

}  // namespace

SyncOperationManager::SyncOperationManager(Preferences& preferences, TavuServerManager& serverManager,
                                           SyncListManager& lists, SyncStorage& storage)
    : preferences_(preferences), serverManager_(serverManager), lists_(lists), storage_(storage) {
    Platform::Listen(&storage, &SyncStorage::changeBegins, this, [this](Async::Deferral deferral) {
        LogExceptionIfFaulted(EndForStorageChangeAsync(std::move(deferral)));
    });
    Platform::Listen(&serverManager, &TavuServerManager::myTavuAccountChanged, this, [this](AccountChange change) {
        if (IsAnotherUser(change)) End(Course::GivingWay);  // the synced content is not theirs
    });
    Platform::Listen(&lists, &SyncListManager::wishChanged, this, &SyncOperationManager::OnWishChanged);
}

SyncOperationManager::~SyncOperationManager() { CancelSync(); }

StartSyncOutcome SyncOperationManager::StartSync(SyncExtent extent) {
    using enum StartSyncOutcome;
    const auto& account = serverManager_.MyTavuAccount();
    if (!account.IsSignedIn()) {
        operationsLog.Warning("Sync requires user to be signed in");
        return DisabledNotSignedIn;
    }
    if (!lists_.IsOwnerSignedIn()) {
        operationsLog.Warning("Attempting to sync with wrong user id: {0} instead of {1}", account.userName,
                              preferences_.SyncCurrentUsername());
        return DisabledWrongUserAccount;
    }
    if (!MayUseNetwork()) {
        operationsLog.Warning("Sync is disabled on a cellular network");
        return DisabledOnCellularNetwork;
    }
    if (const auto* page = PageNavigation::Current(); page && page->IsVideoPlayerPage()) {
        operationsLog.Warning("Cannot sync while video is playing");
        return DisabledDuringVideoPlayback;
    }
    if (course_ == Course::RunningAndQueued) return AlreadyQueued;
    if (IsBusy()) {
        if (course_ == Course::Running) course_ = Course::RunningAndQueued;
        return Queued;
    }
    course_ = Course::Running;
    extent_ = extent;
    work_ = RunAsync();
    LogExceptionIfFaulted(*work_);
    return Started;
}

/// A cancelled run is not continued, and neither does one begin by itself that the user wants to start. What the user
/// has deleted goes nevertheless.
SyncExtent SyncOperationManager::ExtentOfAutomaticRun() const {
    const bool isDownloadDue =
        preferences_.SyncWhenItemsReadyOnServer() || !preferences_.SyncUnfinishedServers().isEmpty();
    return isDownloadDue && !preferences_.SyncLastSyncOperationCancelled() ? SyncExtent::Everything
                                                                           : SyncExtent::DeletionsOnly;
}

bool SyncOperationManager::MayUseNetwork() const { return preferences_.SyncUseCellularData() || !IsNetworkMetered(); }

void SyncOperationManager::FollowNetworkUse(const QObject* context, const std::function<void()>& react) const {
    if (const auto* network = Platform::NetworkInformation::Current())
        connect(network, &Platform::NetworkInformation::networkStatusChanged, context, react);
    preferences_.SyncUseCellularData.Follow(context, react);
}

void SyncOperationManager::CancelSync() { End(Course::Cancelled); }

void SyncOperationManager::End(Course course) {
    if (!IsBusy() || course_ == Course::Cancelled) return;
    course_ = course;
    if (operation_) operation_->Cancel();
}

/// Lets a run begin that deletes the files that are not wanted any more.
void SyncOperationManager::OnWishChanged() {
    hasLeftFiles_ = true;
    if (IsBusy()) return End(Course::GivingWay);  // the files that the run has found are out of date
    // Also after a restart, unless the run would then bring what the user does not want to have now.
    if (preferences_.SyncWhenItemsReadyOnServer() || preferences_.SyncLastSyncOperationCancelled())
        preferences_.SyncUnfinishedServers.Set(IdsOfServers().join(','));
}

QStringList SyncOperationManager::IdsOfServers() const {
    QStringList ids;
    for (const auto& server : lists_.GetServers()) ids << server->id;
    return ids;
}

Async::Task<> SyncOperationManager::Work() const {
    if (work_) co_await work_->Ended();
}

Async::Task<> SyncOperationManager::RunAsync() {
    while (true) {
        co_await RunOnceAsync();
        if (course_ != Course::RunningAndQueued) break;
        course_ = Course::Running;
        extent_ = SyncExtent::Everything;
        if (operation_->State() == SyncOperationState::Cancelled) {
            operationsLog.Info("Cancelling queued sync operation because previous sync operation was cancelled");
            break;
        }
        if (AppLifetimeStatus::Current()->IsSuspendingAndNotInExtendedExecution()) break;
    }
    // The owner did not cancel this run, so an automatic run may download the rest.
    if (std::exchange(course_, Course::Idle) == Course::GivingWay && extent_ == SyncExtent::Everything)
        preferences_.SyncLastSyncOperationCancelled.Set(false);
    operation_.reset();
    work_.reset();
    emit idle();
}

QStringList SyncOperationManager::FindUnfinishedServers(const QStringList& all, const QStringList& before) const {
    if (operation_->State() == SyncOperationState::Complete) return operation_->LostServers();
    if (operation_->WasInVain()) return before;
    const bool isCutOff =
        course_ == Course::GivingWay || operation_->WasSuspended() || operation_->HasLostFreeNetwork();
    return isCutOff ? all : QStringList();
}

Async::Task<> SyncOperationManager::RunOnceAsync() {
    if (!thread_) thread_.emplace("sync");
    const MediaResolution screen = DisplayInfoService::Current()->ScreenResolution();
    const auto operation = co_await Async::RunAt(
        thread_->Place(), [screen, extent = extent_] { return Async::Make<SyncOperation>(screen, extent); });
    // No `co_await` between this loop and the start of the run: a storage change is either awaited here, or finds
    // `operation_` and ends it.
    while (storage_.IsChanging()) co_await Async::Emitted(&storage_, &SyncStorage::changeEnded, Token());
    if (IsEnding()) co_return;
    operation_ = operation;
    PassOn(*operation_);
    FollowNetworkUse(operation_.get(), [run = operation_.get()] { run->EndIfNetworkCosts(); });
    emit operationStarted(operation_);
    const quint64 limit = preferences_.SyncStorageLimit();
    const QStringList before = preferences_.SyncUnfinishedServers().split(',', Qt::SkipEmptyParts);
    const QStringList servers = IdsOfServers();
    const bool mayGoOn = extent_ == SyncExtent::Everything || !before.isEmpty();
    if (mayGoOn) preferences_.SyncUnfinishedServers.Set(servers.join(','));  // in case the process is killed
    const bool hadLeftFiles = std::exchange(hasLeftFiles_, false);
    co_await Async::RunAt(thread_->Place(), [operation = operation_] { return operation->RunAsync(); });
    if (mayGoOn) preferences_.SyncUnfinishedServers.Set(FindUnfinishedServers(servers, before).join(','));
    // When the user cancels a run with downloads, the deletions are still to be done.
    const bool areOnlyDownloadsCancelled = course_ == Course::Cancelled && extent_ == SyncExtent::Everything;
    const bool isToBeContinued = !FindUnfinishedServers(servers, servers).isEmpty();
    if ((areOnlyDownloadsCancelled || isToBeContinued) && !operation_->HasCleanedUp())
        hasLeftFiles_ = hasLeftFiles_ || hadLeftFiles;
    co_await lists_.SaveAsync();  // it counts the files that have arrived

    const bool isRoomNew = preferences_.SyncStorageLimit() > limit;  // the run has used the limit from its start
    if (isRoomNew && preferences_.SyncLastSyncOperationDiskQuotaReached()) storage_.ClearDiskObstacles();
}

void SyncOperationManager::PassOn(const SyncOperation& operation) {
    const auto pass = [&](auto signal, auto ownSignal) { Platform::Listen(&operation, signal, this, ownSignal); };
    pass(&SyncOperation::stateChanged, &SyncOperationManager::stateChanged);
    pass(&SyncOperation::mediaTransferCompleted, &SyncOperationManager::mediaTransferCompleted);
    pass(&SyncOperation::partTransferBeginning, &SyncOperationManager::partTransferBeginning);
    pass(&SyncOperation::partTransferProgress, &SyncOperationManager::partTransferProgress);
    pass(&SyncOperation::partTransferCompleted, &SyncOperationManager::partTransferCompleted);
    pass(&SyncOperation::diskSpaceUtilizationChanged, &SyncOperationManager::diskSpaceUtilizationChanged);
}

Async::Task<> SyncOperationManager::EndForStorageChangeAsync([[maybe_unused]] Async::Deferral deferral) {
    if (!operation_ || IsFinished(operation_->State())) co_return;  // the next run waits for the change
    End(Course::GivingWay);
    co_await Work();
}

}  // namespace Tavu
