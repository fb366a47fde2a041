#include "XmlWriter.h"

#include <Platform/Process/Format.h>

namespace TavuNet {

void XmlWriter::Start(std::string_view element) {
    CloseTag();
    BeginLine();
    text_.append('<').append(element);
    open_.emplace_back(element);
    isTagOpen_ = true;
}

void XmlWriter::Attribute(std::string_view name, std::string_view value) {
    if (!QByteArrayView(value).isValidUtf8()) throw XmlException(fmt::format("{0} is not UTF-8", name));
    text_.append(' ').append(name).append("=\"");
    for (const char c : value) {
        switch (c) {
            case '&': text_.append("&amp;"); break;
            case '<': text_.append("&lt;"); break;
            case '>': text_.append("&gt;"); break;
            case '"': text_.append("&quot;"); break;
            // Without escapes, parsers would replace these characters by blanks.
            case '\t': text_.append("&#x9;"); break;
            case '\n': text_.append("&#xA;"); break;
            case '\r': text_.append("&#xD;"); break;
            default:
                if (static_cast<unsigned char>(c) < ' ')
                    throw XmlException(fmt::format("{0} has a character that XML does not allow", name));
                text_.append(c);
        }
    }
    text_.append('"');
}

void XmlWriter::Attributes(const PropertyContainer& properties) {
    for (const auto& [name, value] : properties.Properties())
        if (name != "libraryType" && name != "accessToken") Attribute(name, value);
}

void XmlWriter::End() {
    const std::string element = std::move(open_.back());
    open_.pop_back();
    if (std::exchange(isTagOpen_, false)) {
        text_.append(" />");
    } else {
        BeginLine();
        text_.append("</").append(element).append('>');
    }
}

void XmlWriter::Element(std::string_view name, const PropertyContainer& properties) {
    Start(name);
    Attributes(properties);
    End();
}

void XmlWriter::DiscardAfter(const Position& position) {
    text_.truncate(position.length);
    open_.resize(position.depth);
    isTagOpen_ = position.isTagOpen;
}

void XmlWriter::CloseTag() {
    if (std::exchange(isTagOpen_, false)) text_.append('>');
}

void XmlWriter::BeginLine() {
    if (!text_.isEmpty()) text_.append('\n').append(static_cast<qsizetype>(2 * open_.size()), ' ');
}

}  // namespace TavuNet
