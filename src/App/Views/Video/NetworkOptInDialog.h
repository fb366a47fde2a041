#pragma once

#include <Foundation/MediaDecision/PartPlaybackQualityDecisionEngine.h>

namespace Tavu {

/// Asks how to play a video on a network where data cost money. Who closes the question does not play it.
/// It closes when `token` stops.
Async::Task<NetworkUsageOptIn> ShowNetworkOptInDialogAsync(TavuNet::NetworkBehavior behavior, std::stop_token token);

}  // namespace Tavu
