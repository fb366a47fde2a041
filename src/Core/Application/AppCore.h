#pragma once

#include "ApplicationBehavior.h"
#include "IMainWindow.h"

#include <Async/Clock.h>
#include <Foundation/Process.h>
#include <Platform/Process/RunMarker.h>
#include <Platform/Process/SleepWatch.h>

#include <optional>

namespace Tavu {

class AutomaticSync;
class IServerFinder;
class PlayerSubscriptionManager;
class SyncOperationManager;

enum class SuspensionReason { WindowClosed, MachineSleeps, SessionEnds };

/// The life cycle of the program with the window: starts its parts in order, suspends and resumes them, and ends it.
/// Main thread only.
class AppCore : public QObject, public Async::Object, public Platform::ProcessWide<AppCore> {
    Q_OBJECT
public:
    /// The objects that the core works with. Whatever it only refers to outlives it.
    struct Dependencies {
        Process& process;
        IServerFinder& serverFinder;
        IMainWindow& window;
        PlayerSubscriptionManager& players;
        Platform::RunMarker marker;
        Async::Clock& clock;
    };

    explicit AppCore(Dependencies dependencies);
    ~AppCore() override;

    ApplicationBehaviors& Behaviors() { return behaviors_; }

    /// Called once. `arguments` is what the program was started for (see `IMainWindow`). Never fails: an error is shown
    /// to the user, and ends the program. `token` stops the start when the user closes the window at once.
    Async::Task<> LaunchAsync(QString arguments, std::stop_token token = {});
    /// The user wants to see the window, which may have closed already.
    void BringToFront();
    /// The user started the program again while it runs.
    void LaunchAgain(const QString& arguments);
    using UserWait = std::shared_ptr<const void>;
    /// Call this before the start waits for an answer of the user. While the returned object exists, an end of the
    /// program does not count as a crash.
    [[nodiscard]] UserWait WaitForUser();
    /// The start has succeeded: the home page shows its content.
    void NotifyShellContentLoaded();
    bool IsLaunching() const { return isLaunching_; }

    /// Adds a task that a suspension waits for: work that the start leaves to the background, or a last message to
    /// other devices.
    void RegisterInitializationTask(Async::Task<> task);

    /// Saves the session and stops all work, for which it waits as long as the system allows. False when the user
    /// returned meanwhile.
    Async::Task<bool> SuspendAsync(SuspensionReason reason);
    void Resume();
    /// From now on the application is suspended and resumed with the machine.
    void FollowSleep(Platform::SleepWatch& watch);
    /// Why the application is suspended; none while it runs.
    std::optional<SuspensionReason> Suspension() const { return suspension_; }
    bool IsSuspending() const { return suspension_.has_value(); }

    void SetIsAppInForeground(bool isInForeground);

    /// Saves the session and ends the program. Without a window, the process goes on until work is done that must not
    /// be cut off; when the user starts the program again meanwhile, it shows its window again.
    Async::Task<> ExitAsync(SuspensionReason reason);

signals:
    /// The start has failed twice in a row or more, so logging is switched on.
    void failedToStartRepeatedly();
    /// The event loop may end now.
    void ended();

private:
    Async::Task<> InitializeNewProcessAsync(QString arguments, std::stop_token token);
    void FollowEvents();
    void OnAccountChanged(TavuNet::AccountChange change);
    void OnSignIn();
    void OnCurrentUserChanged(std::string_view message);
    Async::Task<> OnUnauthorizedAsync(std::stop_token token);
    Async::Task<> OpenLocalDatabaseAsync();
    Async::Task<> InitializeSyncAsync(std::stop_token token);
    /// Connects again to the player that this device controlled before it was terminated; that player has gone on
    /// playing.
    Async::Task<> RestoreControlledPlayerAsync();
    bool MayRestoreSession() const;
    void DescribeStart(const QString& arguments);
    void CountStart();
    Async::Task<> ShowLogsAsync(std::stop_token token);

    /// Why a suspension stops waiting for work.
    enum class Interruption { Resumed, SystemPolicy };
    /// False when the user returned.
    Async::Task<bool> WaitForWorkAsync(SuspensionReason reason);
    Async::Task<> SaveSessionAsync();
    Async::Task<> FlushLogsAsync();
    Async::Task<> FallAsleepAsync(Async::Deferral deferral);
    void DoResume();
    Async::Task<> OnResumingAsync(std::stop_token token);
    void UpdateLastSuccessfulSessionTimestamp();

    const Dependencies dependencies_;
    Process& process_ = dependencies_.process;
    Preferences& preferences_ = *process_.preferences;
    TavuNet::TavuServerManager& serverManager_ = *process_.serverManager;
    ApplicationBehaviors behaviors_;
    std::shared_ptr<SyncOperationManager> sync_;    ///< created during the start; null before
    std::shared_ptr<AutomaticSync> automaticSync_;  ///< created once the sync list was read
    std::vector<Async::Task<>> initializationTasks_;
    std::weak_ptr<const void> userWait_;
    int startupCrashes_ = 0;  ///< how many starts in a row, just before this one, ended before the home page was shown
    bool isLaunching_ = false;
    bool hasPages_ = false;  ///< until this is true, the saved session of the last run is kept
    bool isExiting_ = false;
    bool isAppInForeground_ = true;
    std::optional<SuspensionReason> suspension_;
    std::optional<Async::Completion<Interruption>> interruption_;  ///< set while a suspension waits for work
};

}  // namespace Tavu
