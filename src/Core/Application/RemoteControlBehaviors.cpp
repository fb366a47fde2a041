#include "RemoteControlBehaviors.h"

#include "AppCore.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Foundation/ThisPlayer/PlayerRequestHandler.h>
#include <Foundation/ThisPlayer/PubSubPlayerRequestHandler.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/PubSub/MyTavuPubSubClient.h>
#include <Net/Tracing/Log.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

void ApplicationPubSubBehavior::OnInitializingProcess() {
    isInitialized_ = true;
    Platform::Listen(&manager_, &TavuServerManager::myTavuAccountChanged, this, &ApplicationPubSubBehavior::Update);
    Update();
}

void ApplicationPubSubBehavior::OnActivated(bool isActive) {
    isActive_ = isActive;
    Update();
}

void ApplicationPubSubBehavior::Update() {
    constexpr auto tag = "ApplicationPubSubBehavior";
    const auto& account = manager_.MyTavuAccount();
    const QString token = isInitialized_ && isActive_ ? account.accessToken : QString();
    if (std::exchange(accessToken_, token) == token) return;
    if (client_.IsConnected()) {
        Log(tag).Info("Application unfocused, disconnecting...");
        client_.Disconnect();
    }
    if (token.isEmpty()) return;
    Log(tag).Info("Application focused, connecting...");
    client_.Connect(preferences_.DeviceUuid(), account);
}

void CompanionPubSubApplicationBehavior::OnInitializingProcess() {
    const auto update = [this] {
        handler_->SetIsRunning(client_.IsConnected() && preferences_.ListenForRemoteControlCommands());
    };
    connect(&client_, &MyTavuPubSubClient::isConnectedChanged, this, update);
    preferences_.ListenForRemoteControlCommands.Follow(this, update);
}

void DisconnectControllersApplicationBehavior::OnSuspending() {
    const bool isMusicGoingOn = core_.Suspension() == SuspensionReason::WindowClosed;
    core_.RegisterInitializationTask(
        player_->DisconnectSubscriptionsAsync(isMusicGoingOn ? std::optional(MediaType::Music) : std::nullopt));
}

void ManageBcnAnnouncementStatusApplicationBehavior::OnInitializingProcess() {
    Log("ManageBcnAnnouncementStatusApplicationBehavior").Crumb(TavuEventLevel::Verbose, "Initializing BCN");
    preferences_.ListenForRemoteControlCommands.Follow(
        this, [this] { finder_.AdvertisePlayer(preferences_.ListenForRemoteControlCommands()); });
    preferences_.ActAsSecondaryServer.Follow(this,
                                             [this] { finder_.AdvertiseServer(preferences_.ActAsSecondaryServer()); });
}

void ManageBcnAnnouncementStatusApplicationBehavior::OnSuspending() { finder_.AdvertisePlayer(false); }

void ManageBcnAnnouncementStatusApplicationBehavior::OnResuming() {
    finder_.AdvertisePlayer(preferences_.ListenForRemoteControlCommands());
}

}  // namespace Tavu
