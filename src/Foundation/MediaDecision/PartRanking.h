#pragma once

#include "PartDecision.h"

#include <compare>

namespace TavuNet {
class TavuConnection;
}

namespace Tavu {

/// Which of two parts the user would rather see or hear. It orders the versions of an item, so it stays a strict weak
/// order for all parts of one type.
struct PartRanking {
    const TavuNet::TavuConnection& connection;  ///< to the server that has the item
    std::optional<VideoQuality> videoQuality;   ///< which the user wants
    bool isSyncedItemPreferred;

    /// Less when `a` is the better one.
    std::partial_ordering ComparePartDecisions(const PartDecision& a, const PartDecision& b) const;

private:
    TavuNet::MediaResolution GetEffectiveResolution(const PartDecision& decision) const;
    std::partial_ordering CompareVideos(const PartDecision& a, const PartDecision& b) const;
};

}  // namespace Tavu
