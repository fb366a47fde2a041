#pragma once

#include <Foundation/MediaDecision/PartPlaybackQualityDecisionEngine.h>

namespace Tavu {

/// Asks the user how to play a video on a metered network. Closing the dialog means `Stop`. The dialog closes by itself
/// when `token` stops.
Async::Task<NetworkUsageOptIn> ShowNetworkOptInDialogAsync(TavuNet::NetworkBehavior behavior, std::stop_token token);

}  // namespace Tavu
