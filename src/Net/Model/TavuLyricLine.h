#pragma once

#include "XmlWriter.h"

namespace TavuNet {

/// A part of a line with its own time: "startOffset", "endOffset", "text".
using TavuLyricSpan = PropertyContainer;

/// One line of a song.
struct TavuLyricLine : PropertyContainer {
    TavuLyricLine() = default;
    TavuLyricLine(const std::shared_ptr<const Document>& document, Document::Element element);
    void ToXml(XmlWriter& writer) const;

    std::vector<TavuLyricSpan> spans;
};

}  // namespace TavuNet
