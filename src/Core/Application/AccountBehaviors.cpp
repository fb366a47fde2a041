#include "AccountBehaviors.h"

#include <Foundation/Account/Credentials.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

void LockAccountWhenAppResumesAfterCoolOffPeriodApplicationBehavior::OnResuming() {
    const auto since = std::exchange(suspensionTimestamp_, std::nullopt);
    const auto now = clock_.Now();
    // The system clock may have been set back during the pause.
    const bool isLong = !since || now < *since || now - *since > CoolOffPeriod;
    // Only an account with a PIN: one without could not be unlocked automatically, so the user would have to choose a
    // name.
    if (isLong && manager_.MyTavuAccount().IsPinProtected()) manager_.LockMyTavuAccount();
}

void ReinitializeSubsystemsWhenAccountChangesApplicationBehavior::OnInitializingProcess() {
    currentAccountId_ = manager_.MyTavuAccount().id;
}

void ReinitializeSubsystemsWhenAccountChangesApplicationBehavior::OnCurrentUserChanged() {
    const auto& account = manager_.MyTavuAccount();
    const bool isOther = std::exchange(currentAccountId_, account.id) != account.id;
    if (!account.IsSignedIn()) return;
    TavuNet::Log("ReinitializeSubsystemsWhenAccountChangesApplicationBehavior")
        .Debug("Reinitializing subsystems. {0}={1}", "accountChanged", isOther ? "True" : "False");
    if (isOther) TavuNet::LogExceptionIfFaulted(syncLists_.TryRefreshAsync());
    TavuNet::LogExceptionIfFaulted(playQueues_.InitializeAsync());
}

void ReactToUserSignOutApplicationBehavior::OnCurrentUserChanged() {
    if (!manager_.MyTavuAccount().IsSignedIn()) TavuNet::LogExceptionIfFaulted(Credentials::RemoveAsync());
}

}  // namespace Tavu
