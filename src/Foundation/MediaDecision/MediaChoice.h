#pragma once

#include "PartDecision.h"

namespace Tavu {

/// One version of an item, and how each of its parts is played.
struct MediaChoice {
    bool IsInaccessible() const { return media->IsAccessibilityKnown() && !media->IsAccessible(); }
    /// To be called before playback. Fails with a message for the user that names `title`, or the item's own title.
    void ThrowIfInaccessible(const QString& title) const;
    /// For the log.
    QString ToString() const;

    std::shared_ptr<TavuNet::TavuItem> item;
    std::shared_ptr<TavuNet::TavuMedia> media;
    int mediaIndex = 0;  ///< index among the candidates

    /// The parts that can be played. These decisions may still change when the quality is chosen.
    std::vector<std::shared_ptr<PartDecision>> parts;
    std::shared_ptr<PartDecision> worstPart;  ///< null without parts
};

}  // namespace Tavu
