#pragma once

#include <Foundation/Account/AccountFollower.h>
#include <Foundation/Display/DisplayInfoService.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Lifetime/ExtendedExecutionManager.h>
#include <Foundation/Servers/ServerManagerStorage.h>
#include <Foundation/Sync/LocalDatabase.h>
#include <Net/Tracing/LogIdentifier.h>
#include <Platform/Network/DesktopNetwork.h>

namespace Tavu {

class LocalViewStateManager;
class PapertrailManager;
class SyncListManager;
class SyncStorage;
class TavuMetricsClient;

enum class ProcessRole {
    Window,      ///< the application itself
    Share,       ///< takes a shared link, often while the application runs
    Background,  ///< works without a window for the signed-in user, and asks no questions
};

/// Creates and destroys the objects that every process of ours needs, in a fixed order. `main` makes it after the
/// application object and keeps it to the end. Main thread only.
///
///     Tavu::Process process(Tavu::ProcessRole::Background, LogIdentifier::CameraUploadBackgroundTask);
class Process {
public:
    /// `display` describes the screen, if there is one. Afterwards the settings have the form of this version.
    Process(ProcessRole role, TavuNet::LogIdentifier log,
            std::shared_ptr<DisplayInfoService> display = std::make_shared<DisplayInfoService>());
    Process(const Process&) = delete;
    ~Process() { End(); }

    /// "4.0.0.0-1f2e3d (beta)". Can be called before a `Process` exists.
    static QString Version();

    /// Keeps an object that ends before the process, like those of the window, for coroutines that may still use it.
    void KeepForCoroutines(const Async::Object& object) { kept_.push_back(object.KeepAlive()); }

    /// Waits for the coroutines of this thread to end, and destroys all members. Other objects that the coroutines use
    /// must outlive this call, see `KeepForCoroutines`. Returns the names of coroutines that did not end in time.
    std::vector<std::string> End();

    /// Restores what the last run saved: secrets, the account and the known servers. The first call begins, all others
    /// wait for the same result.
    Async::Task<> RestoreAsync();

    const ProcessRole role;
    AppLifetimeStatus lifetime;
    EventManager events;
    ExtendedExecutionManager extendedExecution;
    const std::shared_ptr<DisplayInfoService> display;
    std::shared_ptr<Preferences> preferences;
    std::shared_ptr<PapertrailManager> networkLogging;
    std::shared_ptr<Platform::DesktopNetwork> network;
    std::optional<TavuNet::TavuServerManager> serverManager;
    std::shared_ptr<AccountFollower> accountFollower;
    std::shared_ptr<ServerManagerStorage> serverStorage;
    LocalDatabase localDatabase;
    std::shared_ptr<SyncStorage> syncStorage;
    std::shared_ptr<SyncListManager> syncLists;
    std::shared_ptr<LocalViewStateManager> viewStates;
    std::shared_ptr<TavuMetricsClient> metrics;

private:
    static Async::Task<> RestoreAsync(Process* process);

    std::vector<std::shared_ptr<const void>> kept_;
    std::optional<Async::Task<>> migration_;
    std::optional<Async::Task<>> restoration_;
};

}  // namespace Tavu
