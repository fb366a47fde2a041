#include "SyncOperationManager.h"

#include "LocalDatabase.h"
#include "SyncListManager.h"

#include <Async/Sampling.h>
#include <Async/Together.h>
#include <Foundation/Display/DisplayInfoService.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Services/ServiceRepository.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/TavuTrace.h>
#include <Platform/Storage/Folders.h>

namespace Tavu {

using namespace std::chrono_literals;
using namespace TavuNet;

namespace {

constexpr Log operationsLog{"SyncOperationManager"};
constexpr Log listLog{"SyncListManager"};  // for automatic starts, which the sync list triggers

const char* Explain(StartSyncOutcome outcome) {
    using enum StartSyncOutcome;
    switch (outcome) {
        case Started: return "started because items were ready";
        case Queued: return "queued";
        case AlreadyQueued: return "did not start: sync operation already queued";
        case DisabledNotSignedIn: return "did not start: user is not signed in";
        case DisabledWrongUserAccount: return "did not start: wrong user account";
        case DisabledOnCellularNetwork: return "did not start: sync is disabled on a cellular network";
        case DisabledDuringVideoPlayback: return "did not start: video playback is in progress";
    }
    return "";
}

}  // namespace

SyncOperationManager::SyncOperationManager(Preferences& preferences, TavuServerManager& serverManager,
                                           SyncListManager& lists, SyncStorage& storage)
    : preferences_(preferences), serverManager_(serverManager), lists_(lists), storage_(storage) {
    connect(&storage, &SyncStorage::changeBegins, this,
            [this](Async::Deferral deferral) { LogExceptionIfFaulted(EndForStorageChangeAsync(std::move(deferral))); });
    connect(&lists, &SyncListManager::readinessLearned, this, &SyncOperationManager::StartWhenReady);
    // Waits a second, since a run uses the limit from its start, and the user may still be raising it.
    connect(&storage, &SyncStorage::roomChanged, this, Async::Throttled(1s, Async::Clock::Current(), [&lists] {
        LogExceptionIfFaulted(lists.TryRefreshAsync());
    }));
    connect(&serverManager, &TavuServerManager::myTavuAccountChanged, this, [this](AccountChange change) {
        if (!IsAnotherUser(change)) return;  // otherwise the synced content is not theirs
        waiting_.End();                      // refreshing the list starts a run when the owner is back
        End(Course::GivingWay);
    });
    preferences.SyncWhenItemsReadyOnServer.Follow(this, [this] {
        if (!preferences_.SyncWhenItemsReadyOnServer()) waiting_.End();
    });
}

SyncOperationManager::~SyncOperationManager() { CancelSync(); }

StartSyncOutcome SyncOperationManager::StartSync() {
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
    work_ = RunAsync();
    LogExceptionIfFaulted(*work_);
    return Started;
}

bool SyncOperationManager::MayUseNetwork() const { return preferences_.SyncUseCellularData() || !IsNetworkMetered(); }

void SyncOperationManager::CancelSync() { End(Course::Cancelled); }

void SyncOperationManager::End(Course course) {
    if (!IsBusy() || course_ == Course::Cancelled) return;
    course_ = course;
    if (operation_) operation_->Cancel();
}

Async::Task<> SyncOperationManager::Work() const {
    if (work_) co_await work_->Ended();
}

Async::Task<> SyncOperationManager::RunAsync() {
    waiting_.End();
    while (true) {
        co_await RunOnceAsync();
        if (course_ != Course::RunningAndQueued) break;
        course_ = Course::Running;
        if (operation_->State() == SyncOperationState::Cancelled) {
            operationsLog.Info("Cancelling queued sync operation because previous sync operation was cancelled");
            break;
        }
        if (AppLifetimeStatus::Current()->IsSuspendingAndNotInExtendedExecution()) break;
    }
    // The owner did not cancel this run, so an automatic run may download the rest.
    if (std::exchange(course_, Course::Idle) == Course::GivingWay)
        preferences_.SyncLastSyncOperationCancelled.Set(false);
    const auto run = std::exchange(operation_, nullptr);
    work_.reset();
    emit idle();
    if (run) ScheduleNextRun(*run);
}

void SyncOperationManager::ScheduleNextRun(const SyncOperation& run) {
    missingRoom_ = run.MissingRoom();
    // Look for more only after a complete run that found media. Otherwise an item that never becomes ready, or never
    // arrives, would cause endless requests.
    const bool isThrough = run.State() == SyncOperationState::Complete;
    const bool isCutOff = isThrough && run.HasLostConnection();
    if (std::exchange(isMoreReady_, false) && run.HasFoundMedia() && isThrough && !isCutOff)
        LogExceptionIfFaulted(lists_.TryRefreshAsync());
    if (run.WasSuspended() || run.HasLostFreeNetwork())
        LogExceptionIfFaulted(StartWhenPossibleAsync(10s, waiting_.Begin()));
    else if (isCutOff) LogExceptionIfFaulted(StartWhenPossibleAsync(60s, waiting_.Begin()));  // it may fail each time
    else if (preferences_.SyncLastSyncOperationDiskFull() && preferences_.SyncWhenItemsReadyOnServer())
        LogExceptionIfFaulted(StartWhenThereIsRoomAsync(waiting_.Begin()));
}

Async::Task<> SyncOperationManager::RunOnceAsync() {
    if (!thread_) thread_.emplace("sync");
    const MediaResolution screen = ServiceRepository::Get<IDisplayInfoService>()->ScreenResolution();
    const auto operation =
        co_await Async::RunAt(thread_->Place(), [screen] { return Async::Make<SyncOperation>(screen); });
    // No `co_await` between this loop and the start of the run: a storage change is either awaited here, or finds
    // `operation_` and ends it.
    while (storage_.IsChanging()) co_await Async::Emitted(&storage_, &SyncStorage::changeEnded, Token());
    if (IsEnding()) co_return;
    operation_ = operation;
    PassOn(*operation_);
    emit operationStarted(operation_);
    const quint64 limit = preferences_.SyncStorageLimit();
    co_await Async::RunAt(thread_->Place(), [operation = operation_] { return operation->RunAsync(); });
    const bool isRoomNew = preferences_.SyncStorageLimit() > limit;  // the run has used the limit from its start
    if (isRoomNew && preferences_.SyncLastSyncOperationDiskQuotaReached()) storage_.ClearDiskObstacles();
}

void SyncOperationManager::PassOn(const SyncOperation& operation) {
    const auto pass = [&](auto signal, auto ownSignal) { connect(&operation, signal, this, ownSignal); };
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

// Automatic starts, when a server has converted something.

/// Tries again and again until a server with content for this device is reachable over a network that may be used, but
/// not while a video plays. After a sleep, the network and the servers may come back later than this machine. The first
/// `pause` is long enough for connection tests from before the sleep to expire.
Async::Task<> SyncOperationManager::StartWhenPossibleAsync(std::chrono::seconds pause, std::stop_token token) {
    for (;; pause = std::min<std::chrono::seconds>(pause * 2, 60s)) {
        co_await Async::Clock::Current().DelayAsync(pause, token);
        const auto* page = PageNavigation::Current();
        const bool isWatching = page && page->IsVideoPlayerPage();
        if (AppLifetimeStatus::Current()->IsSuspending() || isWatching || !MayUseNetwork()) continue;
        if (co_await IsServerReachableAsync(token) && co_await lists_.TryRefreshAsync()) break;
    }
    Async::ThrowIfCanceled(token);
    if (!IsBusy()) StartSync();  // otherwise the refreshed list has started a run
}

/// Polls, since no signal tells when a full disk has room again.
Async::Task<> SyncOperationManager::StartWhenThereIsRoomAsync(std::stop_token token) {
    const auto hasRoom = [&storage = storage_, room = missingRoom_] {
        return storage.GetBufferedFreeDiskSpace() >= room &&
               SyncStorage::GetBufferedFreeDiskSpace(Platform::DataFolder()) > 0;
    };
    while (!co_await Async::RunInBackground(hasRoom)) co_await Async::Clock::Current().DelayAsync(60s, token);
    Async::ThrowIfCanceled(token);
    storage_.ClearDiskObstacles();  // which starts the next run
}

/// Whether a server with content for this device is reachable. Without one, a run can only fail.
Async::Task<bool> SyncOperationManager::IsServerReachableAsync(std::stop_token token) const {
    const auto items = lists_.SyncItems();
    const bool isAnyReady = std::ranges::any_of(items, &TavuSyncItem::HasReadyItems);
    auto servers = lists_.GetServers();
    servers.removeIf([&](const auto& server) {
        return std::ranges::none_of(items, [&](const auto& item) {
            return item.serverId == server->id && (item.HasReadyItems() || !isAnyReady);
        });
    });
    std::vector<Async::Task<bool>> tests;
    for (const auto& server : servers)
        tests.push_back(server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, token));
    co_await Async::All(tests);
    co_return std::ranges::any_of(servers, [](const auto& server) { return server->IsAvailable(); });
}

void SyncOperationManager::StartWhenReady(bool areItemsReady) {
    if (!preferences_.SyncWhenItemsReadyOnServer()) return;
    if (areItemsReady) LogExceptionIfFaulted(StartWhenReadyAsync());
    else listLog.Verbose("Automatic sync found no sync items with ready media items");
}

Async::Task<> SyncOperationManager::StartWhenReadyAsync() {
    auto& isDiskMissing = preferences_.SyncLastSyncOperationDiskUnavailable;
    if (isDiskMissing() && co_await Async::RunInBackground([&storage = storage_] { return storage.Initialized(); })) {
        // Throws when the database cannot be written, and then no run starts.
        co_await LocalDatabase::Current()->DeleteLocalSyncErrorsAsync(SyncTransferOutcome::DiskError);
        isDiskMissing.Reset();
    }
    // Network errors are no obstacle: interrupted downloads are resumed automatically.
    const bool hasErrors =
        co_await LocalDatabase::Current()->HasLocalSyncErrorsAsync(SyncTransferOutcome::NetworkError);
    const std::pair<bool, const char*> obstacles[] = {
        {hasErrors, "there are local errors"},
        {preferences_.SyncLastSyncOperationDiskFull(), "out of disk space during last sync"},
        {preferences_.SyncLastSyncOperationDiskQuotaReached(), "sync storage limit reached during last sync"},
        {preferences_.SyncLastSyncOperationDiskUnavailable(), "sync storage location was unavailable during last sync"},
        {preferences_.SyncLastSyncOperationMetadataFailed(), "metadata download failed during last sync"},
        {preferences_.SyncLastSyncOperationCancelled(), "last sync was cancelled"}};
    for (const auto& [isThere, reason] : obstacles)
        if (isThere) {
            listLog.Warning("Automatic sync operation did not start: {0}", reason);
            if (preferences_.SyncLastSyncOperationDiskFull()) co_await StartWhenThereIsRoomAsync(waiting_.Begin());
            co_return;
        }
    if (!IsBusy() && !co_await IsServerReachableAsync(Token())) {
        listLog.Debug("Automatic sync operation was postponed: no server is available");
        co_return co_await StartWhenPossibleAsync(10s, waiting_.Begin());
    }
    if (IsBusy()) {
        isMoreReady_ = true;
        listLog.Debug("Automatic sync operation was postponed: sync operation already in progress");
        co_return;
    }
    const StartSyncOutcome outcome = StartSync();
    const bool isRefused = outcome >= StartSyncOutcome::DisabledNotSignedIn;
    listLog.Write(isRefused ? TavuEventLevel::Warning : TavuEventLevel::Debug, "Automatic sync operation {0}",
                  Explain(outcome));
}

}  // namespace Tavu
