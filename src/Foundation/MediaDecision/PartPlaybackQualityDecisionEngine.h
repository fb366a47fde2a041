#pragma once

#include "PartPlaybackQuality.h"

#include <Net/Devices/NetworkBehavior.h>

namespace Tavu {

/// What the user wants on a network where data cost money.
enum class NetworkUsageOptIn { Stop = 0, ProceedWithLimitedQuality = 1, ProceedWithFullQuality = 2 };

/// Makes the plan for a part out of how it can be played, the settings, and what the network costs. Made anew for each
/// playback, so the user is asked again next time; belongs to one thread.
class PartPlaybackQualityDecisionEngine : public Async::Object {
public:
    /// Asks the user, who is told what is the matter with the network.
    using OptIn = std::function<Async::Task<NetworkUsageOptIn>(TavuNet::NetworkBehavior)>;

    /// Without `optIn`, as in a process that has no window, the quality is limited where the user would be asked. He is
    /// asked the next time that a window needs to know.
    explicit PartPlaybackQualityDecisionEngine(OptIn optIn = nullptr) : optIn_(std::move(optIn)) {}

    ForceMediaDecisions forceMediaDecision;

    /// Changes `decision` when the quality has to be low.
    Async::Task<std::shared_ptr<PartPlaybackQuality>> ChooseQualityAsync(std::shared_ptr<PartDecision> decision);

private:
    using Plan = std::shared_ptr<PartPlaybackQuality>;

    Async::Task<NetworkUsageOptIn> GetPolicyFromUserAsync(TavuNet::NetworkBehavior behavior);
    Plan GetQualityFromUserPolicy(std::shared_ptr<PartDecision> decision, NetworkUsageOptIn policy) const;
    TavuNet::MediaSettings MediaSettingsFromPreferences(const PartDecision& decision) const;

    const OptIn optIn_;
    std::optional<NetworkUsageOptIn> optInOutcome_;  ///< what the user answered
};

}  // namespace Tavu
