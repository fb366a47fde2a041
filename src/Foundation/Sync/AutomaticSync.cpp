#include "AutomaticSync.h"

#include "LocalDatabase.h"
#include "SyncListManager.h"

#include <Async/Sampling.h>
#include <Async/Together.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/Log.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Storage/Folders.h>

#include <QScopedValueRollback>

namespace Tavu {

using namespace std::chrono_literals;
using namespace TavuNet;

namespace {

constexpr Log automaticLog{"SyncListManager"};  // the sync list says what is ready

constexpr auto whileConverting = 15s;
constexpr auto afterFailure = 60s;
constexpr auto duringShortOutage = 10s;
constexpr auto shortOutage = 5min;        // a server or router that restarts is back within this time
constexpr auto usually = 5min;            // an episode that was watched makes room for the next one
constexpr auto afterServerError = 30min;  // it may be for good, and a run reads all documents again

bool IsConverting(const TavuSyncItem& item) { return !item.IsComplete() && item.state != TavuSyncItemState::Failed; }
bool HasReadyFiles(const TavuSyncItem& item) { return item.HasReadyItems(); }
bool IsAwaited(const TavuSyncItem& item) { return IsConverting(item) || HasReadyFiles(item); }

int CountReadyFiles(const TavuSyncList& list) {
    int count = 0;
    for (const auto& item : list.syncItems) count += item.itemsReadyCount.value_or(0);
    return count;
}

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

AutomaticSync::AutomaticSync(Preferences& preferences, TavuServerManager& serverManager, SyncListManager& lists,
                             SyncStorage& storage, SyncOperationManager& runs)
    : preferences_(preferences), serverManager_(serverManager), lists_(lists), storage_(storage), runs_(runs) {
    Platform::Listen(&lists, &SyncListManager::syncListUpdated, this, &AutomaticSync::AskAgain);
    Platform::Listen(&lists, &SyncListManager::syncItemAdded, this, &AutomaticSync::AskAgain);
    Platform::Listen(&lists, &SyncListManager::syncItemDeleted, this, &AutomaticSync::AskAgain);
    Platform::Listen(&storage, &SyncStorage::changeEnded, this, [this] {
        areFilesUnknown_ = true;  // they may have been lost with their disk
        AskAgain();
    });
    // Waits a second, since a run uses the limit from its start, and the user may still be raising it.
    Platform::Listen(&storage, &SyncStorage::roomChanged, this, Async::Throttled(1s, Async::Clock::Current(), [&lists] {
        LogExceptionIfFaulted(lists.TryRefreshAsync());
    }));
    Platform::Listen(&serverManager, &TavuServerManager::activeConnectionStateChanged, this,
                     [this](const auto& device, const auto&, ConnectionState, ConnectionState state) {
                         const auto visit = visits_.find(device->id);
                         if (state != ConnectionState::Available || visit == visits_.end() || !visit->second.hasFailed)
                             return;
                         visits_.erase(visit);
                         news_.Set();
                     });
    Platform::Listen(&runs, &SyncOperationManager::operationStarted, this, [this](const auto& run) { run_ = run; });
    Platform::Listen(&runs, &SyncOperationManager::idle, this, &AutomaticSync::OnRunEnded);
}

Async::Task<> AutomaticSync::FollowAsync(std::stop_token token) {
    if (preferences_.SyncWhenAppStarts()) runs_.StartSync();
    while (true) {
        news_ = Async::Completion<>();
        try {
            co_await DeleteLeftContentAsync();
            if (IsGoodMoment() && co_await IsRunDueAsync(token) && IsGoodMoment()) Start();
        } catch (const std::exception&) {  // such as a full disk: a run could not remember what goes wrong
            Async::ThrowIfCanceled(token);
            automaticLog.Failed("finding out whether a sync operation is due");
        }
        Async::Scope pause(token);
        co_await Async::First(Async::Clock::Current().DelayAsync(whileConverting, pause.Token()),
                              news_.Awaited(pause.Token()));
        Async::ThrowIfCanceled(token);
    }
}

void AutomaticSync::Start() {
    const StartSyncOutcome outcome = runs_.StartSync(runs_.ExtentOfAutomaticRun());
    const bool isRefused = outcome >= StartSyncOutcome::DisabledNotSignedIn;
    automaticLog.Write(isRefused ? TavuEventLevel::Warning : TavuEventLevel::Debug, "Automatic sync operation {0}",
                       Explain(outcome));
}

bool AutomaticSync::IsGoodMoment() const {
    const auto* page = PageNavigation::Current();
    return !runs_.IsBusy() && !storage_.IsChanging() && !AppLifetimeStatus::Current()->IsSuspending() &&
           serverManager_.MyTavuAccount().IsSignedIn() && SyncListManager::IsOwnerSignedIn() &&
           !(page && page->IsVideoPlayerPage()) && runs_.MayUseNetwork();
}

Async::Task<bool> AutomaticSync::IsRunDueAsync(std::stop_token token) {
    co_await ForgetPastObstaclesAsync();
    if (std::exchange(areFilesUnknown_, false)) co_await lists_.LookForFilesAsync();
    std::vector<Async::Task<Answer>> answers;
    {
        const QScopedValueRollback asking(isAsking_, true);
        for (const auto& server : lists_.GetServers())
            if (IsToBeAsked(*server)) answers.push_back(AskAsync(server, token));
        co_await Async::All(answers);
    }
    const auto isAny = [&](Answer wanted) {
        return std::ranges::any_of(answers, [&](const auto& answer) { return answer.Get() == wanted; });
    };
    if (isAny(Answer::Unfinished)) co_return true;
    if (answers.empty() || !preferences_.SyncWhenItemsReadyOnServer()) co_return false;
    if (!isAny(Answer::Ready)) {
        automaticLog.Verbose("Automatic sync found no sync items with ready media items");
        co_return false;
    }
    const char* obstacle = co_await FindObstacleAsync();
    if (obstacle) automaticLog.Warning("Automatic sync operation did not start: {0}", obstacle);
    co_return !obstacle;
}

/// When the user deleted the last sync item, the disk with the files may have been missing, or the process has ended.
Async::Task<> AutomaticSync::DeleteLeftContentAsync() {
    if (preferences_.SyncItemCount() != 0 || runs_.IsBusy() || storage_.IsChanging()) co_return;
    const QScopedValueRollback asking(isAsking_, true);
    const auto isThere = [&storage = storage_] { return storage.IsStillThere(); };
    if (co_await Async::RunInBackground(isThere)) co_await lists_.DeleteAllContentAsync();
}

bool AutomaticSync::HasItem(const TavuServer& server, bool (*is)(const TavuSyncItem&)) const {
    return std::ranges::any_of(lists_.SyncItems(),
                               [&](const auto& item) { return item.serverId == server.id && is(item); });
}

bool AutomaticSync::IsToBeAsked(const TavuServer& server) const {
    const auto visit = visits_.find(server.id);
    if (visit == visits_.end() || visit->second.hadRun) return true;
    const auto now = Async::Clock::Current().Uptime();
    const bool isJustLost = !server.IsAvailable() && runEnded_ && now - *runEnded_ < shortOutage;
    const auto pause = visit->second.hasFailed         ? (isJustLost ? duringShortOutage : afterFailure)
                       : HasItem(server, IsConverting) ? whileConverting
                                                       : usually;
    return now - visit->second.time >= pause;
}

Async::Task<AutomaticSync::Answer> AutomaticSync::AskAsync(Server server, std::stop_token token) {
    const bool isUnfinished =
        runs_.HasLeftFiles() || preferences_.SyncUnfinishedServers().split(',').contains(server->id);
    const bool isAwaited = isUnfinished || HasItem(*server, IsAwaited);
    if (!server->IsAvailable() && isAwaited)
        co_await server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, token);
    std::optional<TavuSyncList> list;
    if (server->IsAvailable()) list = co_await lists_.TryGetServerSyncListAsync(server, token);
    const int readyCount = list ? CountReadyFiles(*list) : 0;
    const Visit before = std::exchange(visits_[server->id], {});
    visits_[server->id] = {Async::Clock::Current().Uptime(), !list && !before.hadRun, readyCount};
    if (isUnfinished && list) co_return Answer::Unfinished;
    const bool isReady = before.hadRun ? readyCount > before.readyCount
                         : list        ? list->ItemsReady()
                                       : server->IsAvailable() && HasItem(*server, HasReadyFiles);
    co_return isReady ? Answer::Ready : Answer::NothingReady;
}

// Obstacles.

/// The disk may be mounted again, or have room again; no signal tells.
Async::Task<> AutomaticSync::ForgetPastObstaclesAsync() {
    auto& isDiskMissing = preferences_.SyncLastSyncOperationDiskUnavailable;
    if (isDiskMissing() && co_await Async::RunInBackground([&storage = storage_] { return storage.Initialized(); })) {
        co_await LocalDatabase::Current()->DeleteLocalSyncErrorsAsync(SyncTransferOutcome::DiskError);
        isDiskMissing.Reset();
        areFilesUnknown_ = true;
        visits_.clear();
    }
    const auto hasRoom = [&storage = storage_, room = missingRoom_] {
        return storage.GetBufferedFreeDiskSpace() >= room &&
               SyncStorage::GetBufferedFreeDiskSpace(Platform::DataFolder()) > 0;
    };
    if (preferences_.SyncLastSyncOperationDiskFull() && co_await Async::RunInBackground(hasRoom))
        storage_.ClearDiskObstacles();
}

bool AutomaticSync::IsServerErrorOver() const {
    return !runEnded_ || Async::Clock::Current().Uptime() - *runEnded_ >= afterServerError;
}

/// Whether all files that are ready have failed before. Network errors do not count: interrupted downloads are resumed
/// automatically.
Async::Task<bool> AutomaticSync::HasAllFailedAsync() const {
    using enum SyncTransferOutcome;
    const SyncTransferOutcome mild = IsServerErrorOver() ? ServerError : NetworkError;
    const auto isSerious = [mild](const LocalSyncError& error) { return error.error > mild; };
    auto& database = *LocalDatabase::Current();
    if (!co_await database.HasLocalSyncErrorsAsync(mild)) co_return false;
    for (const auto& item : lists_.SyncItems()) {
        const auto errors = co_await database.GetLocalSyncErrorsAsync(item.id);
        if (item.itemsReadyCount > std::ranges::count_if(errors, isSerious)) co_return false;
    }
    co_return true;
}

Async::Task<const char*> AutomaticSync::FindObstacleAsync() const {
    if (co_await HasAllFailedAsync()) co_return "there are local errors";
    const bool hasLostServer = !preferences_.SyncUnfinishedServers().isEmpty();
    // What did not fit has failed, but smaller files may still come.
    const bool hasRoom = co_await Async::RunInBackground([&storage = storage_] {
        return storage.GetSyncAvailableDiskSpace().space > 0 &&
               SyncStorage::GetBufferedFreeDiskSpace(Platform::DataFolder()) > 0;
    });
    const std::pair<bool, const char*> obstacles[] = {
        {preferences_.SyncLastSyncOperationDiskFull() && !hasRoom, "out of disk space during last sync"},
        {preferences_.SyncLastSyncOperationDiskQuotaReached() && !hasRoom,
         "sync storage limit reached during last sync"},
        {preferences_.SyncLastSyncOperationDiskUnavailable(), "sync storage location was unavailable during last sync"},
        {preferences_.SyncLastSyncOperationMetadataFailed() && !hasLostServer && !IsServerErrorOver(),
         "metadata download failed during last sync"},
        {preferences_.SyncLastSyncOperationCancelled(), "last sync was cancelled"}};
    const auto obstacle = std::ranges::find(obstacles, true, &std::pair<bool, const char*>::first);
    co_return obstacle == std::end(obstacles) ? nullptr : obstacle->second;
}

// News.

void AutomaticSync::AskAgain() {
    if (Token().stop_requested()) return;     // a coroutine that ends keeps this object for longer than `runs_`
    if (isAsking_ || runs_.IsBusy()) return;  // the news comes from the answers, or the servers are asked after the run
    visits_.clear();
    news_.Set();
}

void AutomaticSync::OnRunEnded() {
    const auto run = std::exchange(run_, nullptr);
    if (!run) return;  // it was ended before it began
    missingRoom_ = run->MissingRoom();
    const auto now = Async::Clock::Current().Uptime();
    runEnded_ = now;
    const QStringList lost = run->LostServers();
    const bool wasCutOff = lost.isEmpty() && !preferences_.SyncUnfinishedServers().isEmpty();
    const auto before = std::exchange(visits_, {});
    for (const auto& server : lists_.GetServers()) {
        // The next run follows at once only if something has arrived: some servers call a file ready for good.
        const bool isLost = run->WasInVain() || lost.contains(server->id);
        if (!isLost && (run->HasReceivedFiles() || wasCutOff)) continue;
        const auto visit = before.find(server->id);
        visits_[server->id] = {now, isLost, visit == before.end() ? 0 : visit->second.readyCount, !isLost};
    }
    areFilesUnknown_ = areFilesUnknown_ || lists_.MissesFiles();
    news_.Set();
}

}  // namespace Tavu
