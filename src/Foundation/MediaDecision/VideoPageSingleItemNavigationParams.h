#pragma once

#include "PartDecision.h"

namespace Tavu {

/// Opens the page of the video player for a single video, without a queue.
struct VideoPageSingleItemNavigationParams {
    std::shared_ptr<TavuNet::TavuItem> item;
    QString playbackOrigin;  ///< for the usage metrics: "preplay"
    std::optional<int> mediaIndex = {};
    std::optional<std::chrono::milliseconds> viewOffset = {};
    ForceMediaDecisions forceMediaDecision = {};
};

}  // namespace Tavu
