#pragma once

#include "ApplicationBehavior.h"

#include <Async/Clock.h>

namespace TavuNet {
class TavuServerManager;
}

namespace Tavu {

class ApplicationPlayQueueManager;
class SyncListManager;

/// After a pause somebody else may sit there, so whoever has a PIN is asked for it.
class LockAccountWhenAppResumesAfterCoolOffPeriodApplicationBehavior : public ApplicationBehavior {
public:
    static constexpr std::chrono::seconds CoolOffPeriod{5};  ///< the longest pause after which nobody is asked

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

/// Whoever signs in finds again what he had. `ServerFinder` sees to his servers by itself.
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

/// Who signs out does not want to be signed in again by the next start.
class ReactToUserSignOutApplicationBehavior : public ApplicationBehavior {
public:
    explicit ReactToUserSignOutApplicationBehavior(TavuNet::TavuServerManager& manager) : manager_(manager) {}

    void OnCurrentUserChanged() override;

private:
    TavuNet::TavuServerManager& manager_;
};

}  // namespace Tavu
