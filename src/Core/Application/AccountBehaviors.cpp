#include "AccountBehaviors.h"

#include <Foundation/Account/Credentials.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

void LockAccountWhenAppResumesAfterCoolOffPeriodApplicationBehavior::OnResuming() {
    const auto since = std::exchange(suspensionTimestamp_, std::nullopt);
    const auto now = clock_.Now();
    // Somebody may have set the time of day back meanwhile.
    const bool isLong = !since || now < *since || now - *since > CoolOffPeriod;
    // Who has no PIN may still have to say that it is he, and nothing answers that for him.
    if (isLong && manager_.MyTavuAccount().IsPinProtected()) manager_.LockMyTavuAccount();
}

void ReactToUserSignOutApplicationBehavior::OnCurrentUserChanged() {
    if (!manager_.MyTavuAccount().IsSignedIn()) TavuNet::LogExceptionIfFaulted(Credentials::RemoveAsync());
}

}  // namespace Tavu
