#include "PublishDevice.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Requests/DefaultHttpHeaders.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

PublishDeviceToAccountServiceApplicationBehavior::PublishDeviceToAccountServiceApplicationBehavior(
    Preferences& preferences, TavuServerManager& manager)
    : preferences_(preferences), manager_(manager) {}

void PublishDeviceToAccountServiceApplicationBehavior::OnInitializingProcess() {
    const auto follow = [this] {
        auto headers = TavuDefaultHttpHeaders::Current();
        if (std::exchange(headers.provides, GetXTavuProvidesHeader(preferences_)) == headers.provides) return;
        TavuDefaultHttpHeaders::SetCurrent(headers);
        TryPublish();
    };
    preferences_.ListenForRemoteControlCommands.Follow(this, follow);
    preferences_.ActAsSecondaryServer.Follow(this, follow);
}

void PublishDeviceToAccountServiceApplicationBehavior::TryPublish() {
    if (!manager_.MyTavuAccount().IsSignedIn() || !HasInternetConnectivity()) return;
    Log("PublishDeviceToAccountServiceApplicationBehavior")
        .Crumb(TavuEventLevel::Verbose, "Publishing this device to the account service");
    LogExceptionIfFaulted(manager_.Session().TryPublishToMyTavuAsync());
}

}  // namespace Tavu
