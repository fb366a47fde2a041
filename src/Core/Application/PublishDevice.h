#pragma once

#include "ApplicationBehavior.h"

#include <Net/Devices/TavuServerManager.h>

namespace Tavu {

class Preferences;

/// Keeps the account service informed of where this device is and what it does for others.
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
