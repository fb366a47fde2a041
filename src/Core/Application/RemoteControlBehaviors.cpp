#include "RemoteControlBehaviors.h"

#include <Foundation/Player/PubSubPlayerRequestHandler.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Net/PubSub/MyTavuPubSubClient.h>
#include <Net/Tracing/CrashReportHelper.h>

namespace Tavu {

using namespace TavuNet;

void ApplicationPubSubBehavior::OnInitializingProcess() {
    isInitialized_ = true;
    Update();
}

void ApplicationPubSubBehavior::OnActivated(bool isActive) {
    isActive_ = isActive;
    Update();
}

void ApplicationPubSubBehavior::OnCurrentUserChanged() {
    client_.Disconnect();  // it is the channel of the user before
    Update();
}

void ApplicationPubSubBehavior::Update() {
    constexpr auto tag = "ApplicationPubSubBehavior";
    const auto& account = manager_.MyTavuAccount();
    const bool isWanted = isInitialized_ && isActive_ && account.IsSignedIn();
    if (isWanted == client_.IsConnected()) return;
    if (isWanted) {
        TavuTrace::Info("[{0}] - Application focused, connecting...", tag);
        client_.Connect(preferences_.DeviceUuid(), account);
    } else {
        TavuTrace::Info("[{0}] - Application unfocused, disconnecting...", tag);
        client_.Disconnect();
    }
}

void CompanionPubSubApplicationBehavior::OnInitializingProcess() {
    const auto update = [this] {
        handler_->SetIsRunning(client_.IsConnected() && preferences_.ListenForRemoteControlCommands());
    };
    connect(&client_, &MyTavuPubSubClient::isConnectedChanged, this, update);
    preferences_.ListenForRemoteControlCommands.Follow(this, update);
}

void ManageBcnAnnouncementStatusApplicationBehavior::OnInitializingProcess() {
    CrashReportHelper::LeaveBreadCrumb(TavuEventLevel::Verbose, "[{0}] - Initializing BCN",
                                       "ManageBcnAnnouncementStatusApplicationBehavior");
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
