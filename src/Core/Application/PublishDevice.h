#pragma once

#include "ApplicationBehavior.h"

#include <Net/Devices/TavuServerManager.h>

namespace Tavu {

class Preferences;

/// Tells the account service the address of this device and whether it acts as a player or a server.
class PublishDeviceToAccountServiceApplicationBehavior : public ApplicationBehavior {
public:
    PublishDeviceToAccountServiceApplicationBehavior(Preferences& preferences, TavuNet::TavuServerManager& manager);

    void OnInitializingProcess() override;
    void OnCurrentUserChanged() override { TryPublish(); }

private:
    void TryPublish();

    Preferences& preferences_;
    TavuNet::TavuServerManager& manager_;
};

}  // namespace Tavu
