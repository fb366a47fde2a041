#pragma once

#include "PartPlaybackQuality.h"

#include <Net/Devices/NetworkBehavior.h>

namespace Tavu {

/// The user's answer when data cost money on the present network.
enum class NetworkUsageOptIn { Stop = 0, ProceedWithLimitedQuality = 1, ProceedWithFullQuality = 2 };

/// Makes the plan for playing a part from the decision, the preferences and the cost of the network. Made anew for each
/// playback, so that the user is asked again next time; belongs to one thread.
class PartPlaybackQualityDecisionEngine : public Async::Object {
public:
    /// Asks the user. The argument says why the network is a concern.
    using OptIn = std::function<Async::Task<NetworkUsageOptIn>(TavuNet::NetworkBehavior)>;

    /// Without `optIn`, as in a process without a window, the quality is limited where the user would be asked. The
    /// question is then asked the next time a window needs the answer.
    explicit PartPlaybackQualityDecisionEngine(OptIn optIn = nullptr) : optIn_(std::move(optIn)) {}

    ForceMediaDecisions forceMediaDecision;

    /// Changes `decision` when the quality has to be limited.
    Async::Task<std::shared_ptr<PartPlaybackQuality>> ChooseQualityAsync(std::shared_ptr<PartDecision> decision);

private:
    using Plan = std::shared_ptr<PartPlaybackQuality>;

    Async::Task<NetworkUsageOptIn> GetPolicyFromUserAsync(TavuNet::NetworkBehavior behavior);
    Plan GetQualityFromUserPolicy(std::shared_ptr<PartDecision> decision, NetworkUsageOptIn policy) const;
    TavuNet::MediaSettings MediaSettingsFromPreferences() const;

    const OptIn optIn_;
    std::optional<NetworkUsageOptIn> optInOutcome_;  ///< what the user answered
};

}  // namespace Tavu
