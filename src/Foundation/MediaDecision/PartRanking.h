#pragma once

#include "PartDecision.h"

#include <compare>

namespace TavuNet {
class TavuConnection;
}

namespace Tavu {

/// Compares two parts by what the user would rather see or hear. The versions of an item are sorted by it, so it has to
/// be a strict weak order for all parts of one type.
struct PartRanking {
    const TavuNet::TavuConnection& connection;  ///< to the server that has the item
    std::optional<VideoQuality> videoQuality;   ///< the quality that the user has chosen
    bool isSyncedItemPreferred;

    /// Less when `a` is better.
    std::partial_ordering ComparePartDecisions(const PartDecision& a, const PartDecision& b) const;

private:
    TavuNet::MediaResolution GetEffectiveResolution(const PartDecision& decision) const;
    std::partial_ordering CompareVideos(const PartDecision& a, const PartDecision& b) const;
};

}  // namespace Tavu
