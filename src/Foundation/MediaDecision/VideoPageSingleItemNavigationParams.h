#pragma once

#include "PartDecision.h"

namespace Tavu {

/// What the page of the video player is opened with for one video, without a queue.
struct VideoPageSingleItemNavigationParams {
    std::shared_ptr<TavuNet::TavuItem> item;
    QString playbackOrigin;  ///< a word of the usage metrics: "preplay"
    std::optional<int> mediaIndex = {};
    std::optional<std::chrono::milliseconds> viewOffset = {};
    ForceMediaDecisions forceMediaDecision = {};
};

}  // namespace Tavu
