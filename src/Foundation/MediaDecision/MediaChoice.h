#pragma once

#include "PartDecision.h"

namespace Tavu {

/// One version of an item, and how each of its parts is played.
struct MediaChoice {
    bool IsInaccessible() const { return media->IsAccessibilityKnown() && !media->IsAccessible(); }
    /// To be asked before it is played. Fails with a message for the user, which names `title`, else the item's.
    void ThrowIfInaccessible(const QString& title) const;
    /// For the log.
    QString ToString() const;

    std::shared_ptr<TavuNet::TavuItem> item;
    std::shared_ptr<TavuNet::TavuMedia> media;
    int mediaIndex = 0;  ///< among the candidates

    /// Those that can be played. The choice of the quality may still change them.
    std::vector<std::shared_ptr<PartDecision>> parts;
    std::shared_ptr<PartDecision> worstPart;  ///< null without parts
};

}  // namespace Tavu
