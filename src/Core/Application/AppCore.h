#pragma once

#include "ApplicationBehavior.h"
#include "IMainWindow.h"

#include <Async/Clock.h>
#include <Foundation/Process.h>
#include <Platform/Process/RunMarker.h>
#include <Platform/Process/SleepWatch.h>

#include <optional>

namespace Tavu {

class IServerFinder;
class PlayerSubscriptionManager;
class SyncOperationManager;

enum class SuspensionReason { WindowClosed, MachineSleeps, SessionEnds };

/// The spine of the program with the window: starts it up in order, lets it go to sleep and wakes it, and ends it.
/// Main thread only.
class AppCore : public QObject, public Async::Object, public Platform::ProcessWide<AppCore> {
    Q_OBJECT
public:
    /// What it works with; whatever it only refers to lives longer.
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

    // The start.

    /// Comes once. `arguments` is what the program was started for (see `IMainWindow`). Never fails: what went wrong is
    /// shown, and ends the program. Who closes the window at once ends it with `token`.
    Async::Task<> LaunchAsync(QString arguments, std::stop_token token = {});
    /// The user wants to see the window, which may have closed already.
    void BringToFront();
    /// The user started the program again while it runs.
    void LaunchAgain(const QString& arguments);
    using UserWait = std::shared_ptr<const void>;
    /// The start goes on when the user has answered. While anybody keeps what this returns, no end counts as a crash.
    [[nodiscard]] UserWait WaitForUser();
    /// The start went well: the user sees his shelves.
    void NotifyShellContentLoaded();
    bool IsLaunching() const { return isLaunching_; }

    /// Work of the start that nobody waits for, but a suspension does; also what that has yet to tell others.
    void RegisterInitializationTask(Async::Task<> task);

    // Pauses.

    /// Saves what is open and stops the work, for which it waits as long as the system allows. False when the user came
    /// back meanwhile.
    Async::Task<bool> SuspendAsync(SuspensionReason reason);
    void Resume();
    /// From now on the application is suspended and resumed with the machine.
    void FollowSleep(Platform::SleepWatch& watch);
    /// None while it runs.
    std::optional<SuspensionReason> Suspension() const { return suspension_; }
    bool IsSuspending() const { return suspension_.has_value(); }

    void SetIsAppInForeground(bool isInForeground);

    /// Saves and ends the program. It stays without a window until work is done that must not be cut off; when the user
    /// starts it again meanwhile, it goes on.
    Async::Task<> ExitAsync(SuspensionReason reason);

signals:
    /// For the second time in a row or more: whoever can help needs to see why.
    void failedToStartRepeatedly();
    /// The event loop may end.
    void ended();

private:
    Async::Task<> InitializeNewProcessAsync(QString arguments, std::stop_token token);
    void FollowEvents();
    void OnSignIn();
    void OnCurrentUserChanged(std::string_view message);
    Async::Task<> OnUnauthorizedAsync(std::stop_token token);
    Async::Task<> OpenLocalDatabaseAsync();
    Async::Task<> InitializeSyncAsync();
    /// It goes on playing, whatever happened here.
    Async::Task<> RestoreControlledPlayerAsync();
    bool MayRestoreSession() const;
    void DescribeStart(const QString& arguments);
    void CountStart();
    Async::Task<> ShowLogsAsync(std::stop_token token);

    /// Why a suspension waits no longer.
    enum class Interruption { Resumed, SystemPolicy };
    /// False when the user came back.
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
    std::shared_ptr<SyncOperationManager> sync_;  ///< null until the start is that far
    std::vector<Async::Task<>> initializationTasks_;
    std::weak_ptr<const void> userWait_;
    int startupCrashes_ = 0;  ///< starts before this one that did not get as far as the shelves
    bool isLaunching_ = false;
    bool hasPages_ = false;  ///< before that, those of the last run are still the ones to keep
    bool isExiting_ = false;
    bool isAppInForeground_ = true;
    std::optional<SuspensionReason> suspension_;
    std::optional<Async::Completion<Interruption>> interruption_;  ///< while a suspension waits for work
};

}  // namespace Tavu
