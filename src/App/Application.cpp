#include "Application.h"

#include "Pictures/ManageMemoryPressure.h"
#include "Views/Music/MusicPlayerFacet.h"
#include "Views/Music/RemoteControlMusicPlayerFacet.h"
#include "Views/Players/HandOver.h"
#include "Views/Settings/PreferencesPageDataSource.h"
#include "Views/Sync/SyncStorageManagement.h"
#include "Window/AutoHideCursor.h"
#include "Window/DisplayMetrics.h"
#include "Window/GamePadKeys.h"
#include "Window/StartMarks.h"
#include "Window/WindowPlacement.h"

#include <Core/Application/AccountBehaviors.h>
#include <Core/Application/CameraUploadBehavior.h>
#include <Core/Application/LiveTileBehavior.h>
#include <Core/Application/MetricsSession.h>
#include <Core/Application/PreferenceBehaviors.h>
#include <Core/Application/PublishDevice.h>
#include <Core/Application/RemoteControlBehaviors.h>
#include <Core/Voice/VoiceCommandsBehavior.h>
#include <Foundation/LocalServer/HttpLogsRequestHandler.h>
#include <Foundation/LocalServer/HttpProxyRequestHandler.h>
#include <Foundation/LocalServer/HttpResourcesRequestHandler.h>
#include <Foundation/LocalServer/HttpSecondaryServerRequestHandler.h>
#include <Foundation/LocalServer/HttpWebRequestHandler.h>
#include <Foundation/OtherPlayers/HttpTimelineRequestHandler.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/LaunchArguments.h>
#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/ThisPlayer/HttpPlayerRequestHandler.h>
#include <Foundation/ThisPlayer/PubSubPlayerRequestHandler.h>
#include <Net/Devices/Addresses.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Storage/Folders.h>

#include <QGuiApplication>
#include <QQuickWindow>

namespace Tavu {

Application::Application(Process& process, IServerFinder& serverFinder, WindowFiles files)
    : process_(process),
      marker_(Platform::StateFolder() + "/LastRun"),
      playQueues_(Async::Make<ApplicationPlayQueueManager>(*process.preferences, *process.serverManager)),
      controlledPlayer_(Async::Make<PlayerSubscriptionManager>(process.events, Async::Clock::Current())),
      remotePlayQueues_(Async::Make<RemotePlayQueueManager>(*controlledPlayer_, process.events)),
      player_(Async::Make<PlayerRequestHandler>(PlayerRequestHandler::Dependencies{
          *process.preferences, *process.serverManager, process.events, process.lifetime, Async::Clock::Current()})),
      music_(Async::Make<MusicPlayerFacet>(Async::Make<AudioPlayerBackgroundTaskCommunicator>(), *playQueues_,
                                           *process.preferences)),
      remoteMusic_(Async::Make<RemoteControlMusicPlayerFacet>(*remotePlayQueues_)),
      handOver_(Async::Make<HandOver>(music_, remoteMusic_)),
      userInterface_(Async::Make<UserInterface>(WindowPlacement::Remembered(*process.preferences), std::move(files))),
      remoteControlToasts_(process.events),
      core_(Async::Make<AppCore>(AppCore::Dependencies{process, serverFinder, *userInterface_, *controlledPlayer_,
                                                       marker_, Async::Clock::Current()})) {
    QQuickWindow& window = userInterface_->Window();
    FollowWindow(window, *process.display);
    LogWhenShown("window");
    AddBehaviors(window, serverFinder);
    core_->FollowSleep(*sleep_);
    Platform::Listen(&process.events, &EventManager::applicationLaunched, core_.get(),
                     [] { TavuNet::LogExceptionIfFaulted(ResumeSuspendedSyncCacheMoveProcessAsync()); });
    QObject::connect(process.serverStorage.get(), &ServerManagerStorage::userUnsaved, core_.get(),
                     [] { TavuNet::LogExceptionIfFaulted(PreferencesPageDataSource::TellUnsavedAsync()); });
    FollowVisibility(window);
    QObject::connect(Toast::Current(), &Toast::clicked, core_.get(), &AppCore::BringToFront);
    OpenListener();
}

Application::~Application() {
    userInterface_->Close();
    // Whoever waits for a server at this moment finds them when it has answered.
    process_.KeepForCoroutines(*playQueues_);
    process_.KeepForCoroutines(*controlledPlayer_);
    process_.KeepForCoroutines(*remotePlayQueues_);
}

/// Adds what the application does by itself while it runs. Behaviours hear of each event in the order in which they are
/// added.
void Application::AddBehaviors(QWindow& window, IServerFinder& serverFinder) {
    Preferences& preferences = *process_.preferences;
    TavuNet::TavuServerManager& serverManager = *process_.serverManager;
    Async::Clock& clock = Async::Clock::Current();
    ApplicationBehaviors& behaviors = core_->Behaviors();
    behaviors.Add(std::make_shared<DisconnectControllersApplicationBehavior>(*core_, player_));
    behaviors.Add(std::make_shared<MusicPlayerApplicationBehavior>(music_, remoteMusic_));
    behaviors.Add(std::make_shared<ApplicationPubSubBehavior>(preferences, serverManager, pubSub_));
    behaviors.Add(std::make_shared<CompanionPubSubApplicationBehavior>(
        preferences, pubSub_, Async::Make<PubSubPlayerRequestHandler>(player_, pubSub_)));
    behaviors.Add(std::make_shared<KeepDisplayActiveAccordingToPreferenceApplicationBehavior>(preferences));
    behaviors.Add(std::make_shared<ManageBcnAnnouncementStatusApplicationBehavior>(preferences, serverFinder));
    behaviors.Add(std::make_shared<PublishDeviceToAccountServiceApplicationBehavior>(preferences, serverManager));
    behaviors.Add(
        std::make_shared<LockAccountWhenAppResumesAfterCoolOffPeriodApplicationBehavior>(serverManager, clock));
    behaviors.Add(Async::Make<AutoHideCursorApplicationBehavior>(window, preferences, clock));
    behaviors.Add(Async::Make<KeepWindowPlacementApplicationBehavior>(window, preferences, clock));
    behaviors.Add(Async::Make<GamePadApplicationBehavior>(window, gamePads_, clock));
    behaviors.Add(std::make_shared<ReinitializeSubsystemsWhenAccountChangesApplicationBehavior>(
        serverManager, *playQueues_, *process_.syncLists));
    behaviors.Add(std::make_shared<ReactToUserSignOutApplicationBehavior>(serverManager));
    behaviors.Add(std::make_shared<CameraUploadApplicationBehavior>(preferences, serverManager));
    behaviors.Add(Async::Make<LiveTileApplicationBehavior>(preferences, serverManager));
    behaviors.Add(Async::Make<VoiceCommandsApplicationBehavior>(preferences, serverManager));
    behaviors.Add(std::make_shared<ManageMemoryPressureApplicationBehavior>(memoryPressure_));
    behaviors.Add(
        std::make_shared<UpdateSentryWithActiveServerConnectionStatusApplicationBehavior>(preferences, serverManager));
    const bool isLink = LaunchArguments::IsLink(QGuiApplication::arguments().value(1));
    behaviors.Add(std::make_shared<MetricsSessionApplicationBehavior>(preferences, serverManager, marker_.Previous(),
                                                                      isLink, clock));
}

/// Closing the window only begins the end of the application: `AppCore` saves first and finishes work that must not be
/// cut off.
void Application::FollowVisibility(QWindow& window) {
    QGuiApplication::setQuitOnLastWindowClosed(false);
    QObject::connect(&window, &QWindow::visibleChanged, core_.get(), [core = core_.get()](bool isVisible) {
        core->SetIsAppInForeground(isVisible);
        if (!isVisible) TavuNet::LogExceptionIfFaulted(core->ExitAsync(SuspensionReason::WindowClosed));
    });
    QObject::connect(&window, &QWindow::visibilityChanged, core_.get(),
                     [core = core_.get(), &window](QWindow::Visibility visibility) {
                         core->SetIsAppInForeground(window.isVisible() && visibility != QWindow::Minimized);
                     });
    QObject::connect(&window, &QWindow::activeChanged, core_.get(), [core = core_.get(), &window] {
        core->Behaviors().Tell(&ApplicationBehavior::OnActivated, window.isActive());
    });
    QObject::connect(core_.get(), &AppCore::ended, qApp, &QGuiApplication::quit);
}

/// Opens the HTTP server through which other devices reach this one. When that fails, everything else still works.
void Application::OpenListener() {
    const auto logs = Async::Make<HttpLogsRequestHandler>();
    QObject::connect(core_.get(), &AppCore::failedToStartRepeatedly, core_.get(), [logs] { logs->Enable(); });
    const TavuNet::HttpRequestHandlers handlers{
        Async::Make<HttpTimelineRequestHandler>(),
        logs,
        Async::Make<HttpResourcesRequestHandler>(*process_.preferences),
        Async::Make<HttpProxyRequestHandler>(),
        Async::Make<HttpPlayerRequestHandler>(player_),
        Async::Make<HttpWebRequestHandler>(),
        // Takes every request that the others have left, so it comes last.
        Async::Make<HttpSecondaryServerRequestHandler>(*process_.preferences, *process_.syncStorage),
    };
    try {
        listener_.emplace(handlers);
        TavuNet::SetSelfServerPort(listener_->Port());
        process_.serverManager->UpdateSelfServer();
    } catch (const TavuNet::TavuException& failure) {
        TavuNet::Log("AppCore").Error("opening HttpListener: {0}", failure.what());
    }
}

}  // namespace Tavu
