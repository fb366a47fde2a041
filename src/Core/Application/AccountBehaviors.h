#pragma once

#include "ApplicationBehavior.h"

#include <Async/Clock.h>

namespace TavuNet {
class TavuServerManager;
}

namespace Tavu {

class ApplicationPlayQueueManager;
class SyncListManager;

/// Locks a PIN-protected account when the application resumes after a pause: another person may be using the device.
class LockAccountWhenAppResumesAfterCoolOffPeriodApplicationBehavior : public ApplicationBehavior {
public:
    /// The longest pause after which the account stays unlocked.
    static constexpr std::chrono::seconds CoolOffPeriod{5};

    LockAccountWhenAppResumesAfterCoolOffPeriodApplicationBehavior(TavuNet::TavuServerManager& manager,
                                                                   Async::Clock& clock)
        : manager_(manager), clock_(clock) {}

    void OnSuspending() override { suspensionTimestamp_ = clock_.Now(); }
    void OnResuming() override;

private:
    TavuNet::TavuServerManager& manager_;
    Async::Clock& clock_;
    std::optional<Async::Clock::Time> suspensionTimestamp_;
};

/// Restores the play queues when somebody signs in, and refreshes the sync lists when it is another user than before.
/// `ServerFinder` looks for the user's servers by itself.
class ReinitializeSubsystemsWhenAccountChangesApplicationBehavior : public ApplicationBehavior {
public:
    ReinitializeSubsystemsWhenAccountChangesApplicationBehavior(TavuNet::TavuServerManager& manager,
                                                                ApplicationPlayQueueManager& playQueues,
                                                                SyncListManager& syncLists)
        : manager_(manager), playQueues_(playQueues), syncLists_(syncLists) {}

    void OnInitializingProcess() override;
    void OnCurrentUserChanged() override;

private:
    TavuNet::TavuServerManager& manager_;
    ApplicationPlayQueueManager& playQueues_;
    SyncListManager& syncLists_;
    std::optional<qint64> currentAccountId_;
};

/// Removes the stored password at a sign-out, so that the next start does not sign the user in again.
class ReactToUserSignOutApplicationBehavior : public ApplicationBehavior {
public:
    explicit ReactToUserSignOutApplicationBehavior(TavuNet::TavuServerManager& manager) : manager_(manager) {}

    void OnCurrentUserChanged() override;

private:
    TavuNet::TavuServerManager& manager_;
};

}  // namespace Tavu
