#pragma once

#include "UserInterface.h"
#include "Views/Players/RemoteControlToastNotifier.h"

#include <Core/Application/AppCore.h>
#include <Foundation/ThisPlayer/PlayerRequestHandler.h>
#include <Net/Listener/HttpListener.h>
#include <Net/PubSub/MyTavuPubSubClient.h>
#include <Platform/Desktop/GamePads.h>
#include <Platform/Process/MemoryPressure.h>

namespace Tavu {

class ApplicationPlayQueueManager;
class HandOver;
class MusicPlayerFacet;
class PlayerSubscriptionManager;
class RemoteControlMusicPlayerFacet;
class RemotePlayQueueManager;

/// The application with its window, made when the user starts Tavu. The window is on the screen at once;
/// `Core().LaunchAsync` opens the pages in it. Main thread only.
class Application {
public:
    /// `process` and `serverFinder`, which fills its server manager, outlive the application.
    Application(Process& process, IServerFinder& serverFinder, WindowFiles files = {});
    ~Application();

    UserInterface& Interface() { return *userInterface_; }
    AppCore& Core() { return *core_; }

private:
    void AddBehaviors(QWindow& window, IServerFinder& serverFinder);
    void FollowVisibility(QWindow& window);
    void OpenListener();

    Process& process_;
    const Platform::RunMarker marker_;
    const Platform::MemoryPressure memoryPressure_;
    const std::shared_ptr<Platform::SleepWatch> sleep_ = Async::Make<Platform::SleepWatch>();
    Platform::GamePads gamePads_;
    const std::shared_ptr<ApplicationPlayQueueManager> playQueues_;
    const std::shared_ptr<PlayerSubscriptionManager> controlledPlayer_;
    const std::shared_ptr<RemotePlayQueueManager> remotePlayQueues_;
    const std::shared_ptr<PlayerRequestHandler> player_;
    const std::shared_ptr<MusicPlayerFacet> music_;
    const std::shared_ptr<RemoteControlMusicPlayerFacet> remoteMusic_;
    const std::shared_ptr<HandOver> handOver_;
    TavuNet::MyTavuPubSubClient pubSub_{Async::Clock::Current()};
    const std::shared_ptr<UserInterface> userInterface_;
    const RemoteControlToastNotifier remoteControlToasts_;
    const std::shared_ptr<AppCore> core_;
    std::optional<TavuNet::HttpListener> listener_;  ///< last: destroyed before the objects that its handlers use
};

}  // namespace Tavu
