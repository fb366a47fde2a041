#include "SavedText.h"

namespace TavuNet {

namespace {

constexpr std::pair<char, std::string_view> spaces[] = {
    {'t', "http://schemas.datacontract.org/2004/07/Tavu"},
    {'n', "http://schemas.datacontract.org/2004/07/TavuNet"},
    {'s', "http://schemas.datacontract.org/2004/07/System"},
    {'a', "http://schemas.microsoft.com/2003/10/Serialization/Arrays"},
    {'i', "http://www.w3.org/2001/XMLSchema-instance"},
};

bool IsNoCharacter(std::string_view text) {
    return text.starts_with("\xEF\xBF\xBE") || text.starts_with("\xEF\xBF\xBF");
}

/// How many bytes at the beginning have to be escaped or removed in XML, and what replaces them.
std::pair<std::size_t, std::string_view> Escape(std::string_view text) {
    switch (text.front()) {
        case '&': return {1, "&amp;"};
        case '<': return {1, "&lt;"};
        case '>': return {1, "&gt;"};
        case '\r': return {1, "&#xD;"};  // parsers would read a line feed
        case '\t':
        case '\n': return {};
        default: break;
    }
    if (static_cast<unsigned char>(text.front()) < ' ') return {1, ""};
    if (IsNoCharacter(text)) return {3, ""};
    return {};
}

}  // namespace

SavedText::SavedText(QIODevice& file, SavedTag root) : file_(file), root_(root) {
    text_.append("<").append(root.name);
    for (const auto& [letter, address] : spaces) {
        text_.append(" xmlns");
        if (letter != root.space) text_.append(":").append(1, letter);
        text_.append("=\"").append(address).append("\"");
    }
    text_ += '>';
}

SavedText::~SavedText() {
    Close(root_);
    file_.write(text_.data(), static_cast<qint64>(text_.size()));
}

void SavedText::Open(SavedTag tag) {
    text_ += '<';
    AppendName(tag);
    text_ += '>';
}

void SavedText::Open(SavedTag tag, SavedTag type) {
    text_ += '<';
    AppendName(tag);
    text_ += " i:type=\"";
    AppendName(type);
    text_ += "\">";
}

void SavedText::Close(SavedTag tag) {
    text_ += "</";
    AppendName(tag);
    text_ += '>';
    if (text_.size() < 1 << 16) return;
    file_.write(text_.data(), static_cast<qint64>(text_.size()));
    text_.clear();
}

void SavedText::Nil(SavedTag tag) {
    text_ += '<';
    AppendName(tag);
    text_ += " i:nil=\"true\"/>";
}

void SavedText::Append(std::string_view text) {
    std::size_t written = 0;
    for (std::size_t at = 0; at < text.size();) {
        const auto [length, escaped] = Escape(text.substr(at));
        if (length > 0) {
            text_.append(text, written, at - written).append(escaped);
            written = at + length;
        }
        at += std::max<std::size_t>(length, 1);
    }
    text_.append(text, written);
}

void SavedText::AppendName(SavedTag tag) {
    if (tag.space != root_.space) text_.append(1, tag.space).append(":");
    text_.append(tag.name);
}

}  // namespace TavuNet
