#include "AppCore.h"

#include <Async/Together.h>
#include <Core/Session/SuspensionManager.h>
#include <Foundation/Account/AccountFollower.h>
#include <Foundation/Account/Credentials.h>
#include <Foundation/CameraUpload/CameraUploadManager.h>
#include <Foundation/Metrics/TavuMetricsClient.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/PlayQueues/LaunchArguments.h>
#include <Foundation/PlayQueues/PlayQueueEdits.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Foundation/Sync/AutomaticSync.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/StopwatchTrace.h>
#include <Platform/Desktop/Listen.h>

#include <QPointer>
#include <QScopedValueRollback>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log coreLog{"AppCore"};
constexpr auto controlledPlayerKey = "PlayerSubscriptionManager";

/// After more crashes in a row the last session is not restored: its pages may be what crashes the start.
constexpr int mostCrashesWithSession = 2;

/// Waits until changes of playlists and queues have reached their servers, but no longer than `limit`.
Async::Task<> WaitForEditsAsync(Async::Clock* clock, std::chrono::seconds limit, std::stop_token token) {
    Async::Scope wait(token);
    wait.EndAfter(limit, *clock);
    co_await AllEditsAsync(wait.Token()).Ended();
}

/// Work that must not be cut off when the window closes.
class LongWork : public IExtendedExecutionTasksProvider {
public:
    LongWork(std::weak_ptr<SyncOperationManager> sync, Async::Clock& clock) : sync_(std::move(sync)), clock_(clock) {}

    Async::Task<> Tasks() const override {
        const auto sync = sync_.lock();
        return Async::All(
            std::vector{sync ? sync->Work() : NoWork(), CameraUploadManager::CurrentUploadTask(),
                        WaitForEditsAsync(&clock_, std::chrono::minutes(2),
                                          AppLifetimeStatus::Current()->ExtendedExecutionCancellationToken())});
    }
    QStringList GetPendingTaskNames() const override {
        QStringList names;
        if (const auto sync = sync_.lock(); sync && sync->IsBusy()) names << "sync";
        if (CameraUploadManager::IsUploading()) names << "camera upload";
        if (IsAnyEditWaiting()) names << "edits of lists";
        return names;
    }

private:
    static Async::Task<> NoWork() { co_return; }

    const std::weak_ptr<SyncOperationManager> sync_;
    Async::Clock& clock_;
};

}  // namespace

AppCore::AppCore(Dependencies dependencies) : dependencies_(dependencies) {}
AppCore::~AppCore() = default;

Async::Task<> AppCore::LaunchAsync(QString arguments, std::stop_token token) {
    const StopwatchTrace trace(coreLog, TavuEventLevel::Verbose, "OnLaunchAsync took {0}");
    isLaunching_ = true;
    DescribeStart(arguments);
    CountStart();
    std::exception_ptr failure;
    try {
        co_await InitializeNewProcessAsync(std::move(arguments), token);
    } catch (...) {
        failure = std::current_exception();
    }
    Async::ThrowIfCanceled(token);  // the window and the other dependencies may be gone
    if (failure) {
        coreLog.Failed(failure, "launching");
        CrashReportHelper::LogException(failure);
        co_await dependencies_.window.ShowMessageAsync(tr("Application Launch Error"),
                                                       QString::fromStdString(GetMessage(failure)));
        co_await ExitAsync(SuspensionReason::WindowClosed);
        co_return;
    }
    hasPages_ = true;
    preferences_.AppState.Set(AppState::Active);
    emit process_.events.applicationLaunched();
}

Async::Task<> AppCore::InitializeNewProcessAsync(QString arguments, std::stop_token token) {
    // The order of these steps matters.
    dependencies_.window.FollowArguments(arguments, Launch::First);  // follows them once the pages exist
    co_await process_.RestoreAsync();
    // The Secret Service and the server answer while the first pages are made.
    const auto& account = serverManager_.MyTavuAccount();
    if (!account.IsSignedIn()) process_.accountFollower->LookForCredentials();
    const auto server = serverManager_.PrimaryServer();
    if (server && !account.isLocked)
        LogExceptionIfFaulted(
            server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, token));
    if (dependencies_.marker.Previous() != Platform::PreviousExecutionState::NotRunning)
        co_await RestoreControlledPlayerAsync();
    behaviors_.Tell(&ApplicationBehavior::OnInitializingProcess);
    sync_ = Async::Make<SyncOperationManager>(preferences_, serverManager_, *process_.syncLists, *process_.syncStorage);
    process_.extendedExecution.Initialize(std::make_shared<LongWork>(sync_, dependencies_.clock));
    co_await OpenLocalDatabaseAsync();
    process_.viewStates->Follow(*sync_);
    if (serverManager_.MyTavuAccount().IsSignedIn()) {
        coreLog.Crumb(TavuEventLevel::Verbose, "Notifying account is signed in");
        OnSignIn();
    }
    FollowEvents();
    RegisterInitializationTask(InitializeSyncAsync(Token()));
    RegisterInitializationTask(
        dependencies_.serverFinder.StartAsync(process_.lifetime.ExtendedExecutionCancellationToken()));

    // The account must be unlocked before the first page asks for the PIN.
    co_await process_.accountFollower->UnlockIfAutomaticSignInAsync(serverManager_.AccountToken());
    if (!MayRestoreSession() || !co_await dependencies_.window.RestoreSessionAsync())
        dependencies_.window.ShowSplashPage();
}

/// Without the database, only downloaded items are missing.
Async::Task<> AppCore::OpenLocalDatabaseAsync() {
    try {
        co_await process_.localDatabase.InitializeAsync();
    } catch (const std::runtime_error& failure) {
        coreLog.Error("Error initializing database: {0}", failure.what());
    }
}

Async::Task<> AppCore::InitializeSyncAsync(std::stop_token) {
    coreLog.Crumb(TavuEventLevel::Verbose, "Initializing Sync infrastructure");
    co_await process_.syncStorage->InitializeAsync();
    auto& lists = *process_.syncLists;
    co_await lists.InitializeAsync();
    co_await lists.TryRefreshAsync();
    if (lists.HasSyncItems()) {
        co_await lists.TryUploadServerStatusAsync();
        co_await lists.TryRefreshAllServerSyncListsAsync();
    }
    automaticSync_ = Async::Make<AutomaticSync>(preferences_, serverManager_, lists, *process_.syncStorage, *sync_);
    automaticSync_->Begin();
}

Async::Task<> AppCore::RestoreControlledPlayerAsync() {
    auto& session = *SuspensionManager::Current();
    SavedAny::Register<PlayerSubscriptionState>();
    try {
        co_await session.RestoreCriticalStateAsync();
    } catch (const SuspensionManagerException&) {  // already logged
        co_return;
    }
    coreLog.Crumb(TavuEventLevel::Info, "Application is resuming from being terminated");
    const auto state = std::exchange(session.criticalSessionState.state, {});
    if (const auto* player = Find<PlayerSubscriptionState>(state, controlledPlayerKey))
        dependencies_.players.Restore(*player);
}

/// Describes the start in the log and in crash reports.
void AppCore::DescribeStart(const QString& arguments) {
    const QString kind = LaunchArguments::IsLink(arguments) ? "Protocol" : "Launch";
    const QString previous = QString::fromLatin1(EnumName(dependencies_.marker.Previous()));
    coreLog.Info("Kind: {0}, PreviousExecutionState: {1}", kind, previous);
    preferences_.EnableCrashReporting.Follow(this, [kind, previous] {  // the user may allow crash reports only later
        CrashReportHelper::SetDefaultTagValue("Tavu Activation Kind", kind);
        CrashReportHelper::SetDefaultTagValue("Tavu Previous Execution State", previous);
    });
}

void AppCore::CountStart() {
    auto& count = preferences_.StartupConsecutiveCrashCount;
    startupCrashes_ = count();
    count.Set(startupCrashes_ + 1);  // set back by a successful start; a crash has no chance to do so
    if (startupCrashes_ < 2) return;
    if (preferences_.AreProtectedPreferencesAvailable()) preferences_.EnableCrashReporting.Set(true);
    coreLog.Info(
        "There have been {0} consecutive crashes at startup. Automatically enabling logging, crash reporting and "
        "network logging",
        startupCrashes_);
    emit failedToStartRepeatedly();
    LogExceptionIfFaulted(ShowLogsAsync(Token()));
}

/// Opens the folder of the log files: a user who cannot start the program never gets to the settings that lead there.
Async::Task<> AppCore::ShowLogsAsync(std::stop_token) {
    dependencies_.window.ShowFolder(co_await TavuTrace::GetStorageFolderAsync());
}

AppCore::UserWait AppCore::WaitForUser() {
    UserWait wait = userWait_.lock();
    if (wait || !isLaunching_) return wait;
    preferences_.StartupConsecutiveCrashCount.Set(startupCrashes_);
    wait.reset(this, [core = QPointer(this)](const void*) {
        if (core && core->isLaunching_) core->preferences_.StartupConsecutiveCrashCount.Set(core->startupCrashes_ + 1);
    });
    userWait_ = wait;
    return wait;
}

bool AppCore::MayRestoreSession() const {
    return dependencies_.marker.Previous() != Platform::PreviousExecutionState::NotRunning &&
           startupCrashes_ <= mostCrashesWithSession && preferences_.MigratedVersion() == Preferences::Version();
}

void AppCore::BringToFront() {
    if (interruption_) interruption_->Set(Interruption::Resumed);
    else if (IsSuspending()) Resume();  // the window had closed, and the program was about to end
    dependencies_.window.BringToFront();
}

void AppCore::LaunchAgain(const QString& arguments) {
    BringToFront();
    // Without a server the start may never finish, and the user needs to see the page that says so. A link waits for
    // the content.
    if (isLaunching_ && !LaunchArguments::IsLink(arguments))
        return coreLog.Error("Already executing LaunchAsync. Ignoring call.");
    dependencies_.window.FollowArguments(arguments, Launch::Again);
}

void AppCore::NotifyShellContentLoaded() {
    if (!std::exchange(isLaunching_, false)) return;
    preferences_.StartupConsecutiveCrashCount.Set(0);
    dependencies_.marker.Leave(Platform::PreviousExecutionState::NotRunning);
    behaviors_.Tell(&ApplicationBehavior::OnStarted);
    if (TavuTrace::TemporaryOverrideLevel() == TavuEventLevel::Off) return;
    TavuTrace::SetTemporaryOverrideLevel(TavuEventLevel::Off);
    TavuTrace::EnableListener();
}

void AppCore::RegisterInitializationTask(Async::Task<> task) {
    std::erase_if(initializationTasks_, [](const auto& other) { return other.IsDone(); });
    initializationTasks_.push_back(task);
    LogExceptionIfFaulted(std::move(task));
}

void AppCore::FollowEvents() {
    coreLog.Crumb("Register for events");
    Platform::Listen(&serverManager_, &TavuServerManager::myTavuAccountChanged, this, &AppCore::OnAccountChanged);
    Platform::Listen(&serverManager_, &TavuServerManager::myTavuUnauthorizedError, this,
                     [this] { LogExceptionIfFaulted(OnUnauthorizedAsync(Token())); });
}

void AppCore::OnAccountChanged(AccountChange change) {
    switch (change) {
        case AccountChange::SignedIn:
        case AccountChange::Created: return OnSignIn();
        case AccountChange::SignedOut: return OnCurrentUserChanged("Signed out of MyTavu");
        case AccountChange::Switched: return OnCurrentUserChanged("Switched Tavu Home account");
        case AccountChange::Unlocked: return CrashReportHelper::LeaveBreadCrumb("Unlocked MyTavu account");
        default: return;
    }
}

void AppCore::OnSignIn() {
    const bool isLocked = serverManager_.MyTavuAccount().isLocked;
    OnCurrentUserChanged(isLocked ? "Signed in to MyTavu (locked)" : "Signed in to MyTavu");
}

void AppCore::OnCurrentUserChanged(std::string_view message) {
    const auto& account = serverManager_.MyTavuAccount();
    coreLog.Crumb(TavuEventLevel::Info, "{0}", message);
    CrashReportHelper::SetUser(account.IsSignedIn() ? QString::number(account.id) : QString());
    behaviors_.Tell(&ApplicationBehavior::OnCurrentUserChanged);
}

Async::Task<> AppCore::OnUnauthorizedAsync(std::stop_token) {
    LogExceptionIfFaulted(Credentials::RemoveAsync());
    if (!serverManager_.MyTavuAccount().IsSignedIn()) co_return;
    const bool mayAsk = !dependencies_.window.IsShowingVideo();
    const bool hasSettings = !dependencies_.window.IsShowingSplashPage();
    serverManager_.Session().SignOutMyTavu();
    if (!mayAsk) co_return;
    co_await dependencies_.window.ShowMessageAsync(tr("Please Sign In Again"),
                                                   tr("Your credentials have expired. Please sign in again."));
    if (hasSettings) dependencies_.window.ShowPreferences(PreferencesPageSection::MyTavu);
}

Async::Task<bool> AppCore::SuspendAsync(SuspensionReason reason) {
    coreLog.Crumb(TavuEventLevel::Info, "Application is suspending ({0})", EnumName(reason));
    suspension_ = reason;
    const auto workIsOver = WaitForWorkAsync(reason);  // first, since it asks the system for time
    UpdateLastSuccessfulSessionTimestamp();
    dependencies_.window.CloseUserQuestion();
    behaviors_.Tell(&ApplicationBehavior::OnSuspending);
    if (!co_await workIsOver) {
        DoResume();
        co_return false;
    }
    if (hasPages_) co_await SaveSessionAsync();
    if (reason != SuspensionReason::MachineSleeps)
        co_await WaitForEditsAsync(&dependencies_.clock, std::chrono::seconds(5), Token());
    for (const auto& task : std::exchange(initializationTasks_, {})) co_await task.Ended();
    if (!IsSuspending()) co_return false;  // the machine woke up meanwhile
    process_.lifetime.OnSuspendingAfterExtendedExecution();
    preferences_.AppState.Set(AppState::Suspended);
    co_await FlushLogsAsync();
    coreLog.Info("Suspend deferral complete");
    co_return IsSuspending();
}

Async::Task<bool> AppCore::WaitForWorkAsync(SuspensionReason reason) {
    auto& lifetime = process_.lifetime;
    const auto work = process_.extendedExecution.CurrentWorkTask();
    const QString names = process_.extendedExecution.GetPendingTaskNames().join(", ");
    if (work.IsDone()) {
        coreLog.Verbose("Not asking for ExtendedExecution, since no long-running task is active");
    } else if (reason != SuspensionReason::WindowClosed) {
        coreLog.Crumb("ExtendedExecution has been denied for {0}", names);
    } else {
        coreLog.Crumb(TavuEventLevel::Info, "ExtendedExecution has been granted. Waiting for tasks to complete ({0})",
                      names);
        lifetime.OnSuspending(ExtendedExecution::Granted);
        const auto interruption = interruption_.emplace().Awaited();
        const bool isInterrupted = co_await Async::First(interruption, work) == 0;
        interruption_.reset();
        if (!isInterrupted) co_return true;
        const Interruption reason = co_await interruption;
        coreLog.Warning("Extended execution has been revoked: {0}", EnumName(reason));
        co_return reason == Interruption::SystemPolicy;
    }
    lifetime.OnSuspending(ExtendedExecution::Denied);
    co_return true;
}

Async::Task<> AppCore::SaveSessionAsync() {
    try {
        auto& state = SuspensionManager::Current()->criticalSessionState.state;
        state.clear();
        if (const auto player = dependencies_.players.SaveState())
            state.emplaceBack(controlledPlayerKey, SavedAny(*player));
        co_await dependencies_.window.SaveSessionAsync();
        coreLog.Crumb(TavuEventLevel::Info, "Application is suspended");
    } catch (const std::exception&) {  // the program ends nevertheless, and the next start opens the home page
        const auto exception = std::current_exception();
        coreLog.Failed(exception, "while saving suspension state");
        if (!IsOperationCanceledException(exception)) CrashReportHelper::LogException(exception);
    }
}

Async::Task<> AppCore::FlushLogsAsync() {
    // `Ended` ignores failures: nothing here may keep the program from ending. Metrics that the service does not accept
    // in time stay in a file.
    const auto metrics = process_.metrics->FlushMetricsAsync(std::chrono::seconds(2));
    co_await preferences_.SavedAsync().Ended();
    co_await CrashReportHelper::FlushAsync().Ended();
    co_await metrics.Ended();
    co_await TavuTrace::FlushAsync().Ended();
}

void AppCore::UpdateLastSuccessfulSessionTimestamp() {
    if (!isLaunching_) preferences_.LastSuccessfulSessionTimestamp.Set(QDateTime::currentDateTimeUtc());
}

void AppCore::Resume() {
    if (!IsSuspending()) return coreLog.Info("Application is resuming again, after an aborted suspension");
    coreLog.Crumb(TavuEventLevel::Info, "Application is resuming again");
    DoResume();
}

void AppCore::DoResume() {
    suspension_.reset();
    process_.lifetime.OnResuming();
    dependencies_.serverFinder.Resume(process_.lifetime.ExtendedExecutionCancellationToken());
    behaviors_.Tell(&ApplicationBehavior::OnResuming);
    LogExceptionIfFaulted(OnResumingAsync(Token()));
}

Async::Task<> AppCore::OnResumingAsync(std::stop_token) {
    co_await process_.accountFollower->UnlockIfAutomaticSignInAsync(serverManager_.AccountToken());
    co_await dependencies_.window.EnsureUserIsAuthenticatedAsync();
    if (IsSuspending()) co_return;  // the application was suspended again while it asked the user
    dependencies_.window.NotifyOfAppResuming();
    preferences_.AppState.Set(AppState::Active);
}

void AppCore::SetIsAppInForeground(bool isInForeground) {
    if (std::exchange(isAppInForeground_, isInForeground) == isInForeground) return;
    CrashReportHelper::LeaveBreadCrumb(isInForeground ? "App brought to foreground" : "App sent to background");
    UpdateLastSuccessfulSessionTimestamp();
    behaviors_.Tell(&ApplicationBehavior::OnVisibilityChanged, isInForeground);
}

void AppCore::FollowSleep(Platform::SleepWatch& watch) {
    connect(&watch, &Platform::SleepWatch::fallingAsleep, this,
            [this](Async::Deferral deferral) { LogExceptionIfFaulted(FallAsleepAsync(std::move(deferral))); });
    connect(&watch, &Platform::SleepWatch::wokeUp, this, [this] {
        dependencies_.marker.Leave(Platform::PreviousExecutionState::NotRunning);
        Resume();
        behaviors_.Tell(&ApplicationBehavior::OnActivated, true);
    });
}

Async::Task<> AppCore::FallAsleepAsync([[maybe_unused]] Async::Deferral deferral) {
    behaviors_.Tell(&ApplicationBehavior::OnActivated,
                    false);  // the window stays active, but the network will be gone
    if (co_await SuspendAsync(SuspensionReason::MachineSleeps))
        dependencies_.marker.Leave(Platform::PreviousExecutionState::Terminated);  // in case the machine never wakes up
}

Async::Task<> AppCore::ExitAsync(SuspensionReason reason) {
    if (isExiting_) {  // the window is hidden already, but unfinished work may keep the process alive
        if (interruption_ && reason == SuspensionReason::SessionEnds) interruption_->Set(Interruption::SystemPolicy);
        co_return;
    }
    const QScopedValueRollback exiting(isExiting_, true);
    dependencies_.window.Hide();
    // Suspending fails when the application was resumed: by the user, then the program goes on; or by the machine
    // waking up, then we try again.
    while (!co_await SuspendAsync(reason))
        if (isAppInForeground_) co_return;
    // Ending during the start is not a crash, so the count of crashes is set back. It is saved before anything else,
    // since the run marker may be gone when a late part of the start finishes.
    if (std::exchange(isLaunching_, false)) {
        preferences_.StartupConsecutiveCrashCount.Set(startupCrashes_);
        co_await preferences_.SavedAsync().Ended();
    }
    dependencies_.marker.Leave(reason == SuspensionReason::WindowClosed ? Platform::PreviousExecutionState::ClosedByUser
                                                                        : Platform::PreviousExecutionState::Terminated);
    behaviors_ = {};  // the objects that behaviours refer to may be destroyed before this one
    emit ended();
}

}  // namespace Tavu
