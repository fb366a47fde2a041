#include "TavuLyricLine.h"

namespace TavuNet {

TavuLyricLine::TavuLyricLine(const std::shared_ptr<const Document>& document, Document::Element element)
    : PropertyContainer(document, element) {
    for (const auto child : document->Children(element))
        if (document->Name(child) == "Span") spans.emplace_back(document, child);
}

void TavuLyricLine::ToXml(XmlWriter& writer) const {
    writer.Start("Line");
    writer.Attributes(*this);
    for (const TavuLyricSpan& span : spans) writer.Element("Span", span);
    writer.End();
}

}  // namespace TavuNet
