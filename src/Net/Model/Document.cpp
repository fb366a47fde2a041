#include "Document.h"

#include <Platform/Process/Format.h>
#include <Platform/Process/MemoryPressure.h>

#include <QScopeGuard>

#include <pugixml.hpp>

#include <algorithm>

namespace TavuNet {

namespace {

/// Like `std::count_if`, six times as fast: the compiler vectorises the inner loop, since its count fits into one byte.
template <class Predicate>
qsizetype Count(QByteArrayView text, Predicate predicate) {
    qsizetype count = 0;
    for (; !text.isEmpty(); text = text.sliced(std::min<qsizetype>(text.size(), 255))) {
        std::uint8_t countHere = 0;
        for (const char c : text.first(std::min<qsizetype>(text.size(), 255))) countHere += predicate(c);
        count += countHere;
    }
    return count;
}

/// Shortens a text to `MaximumText` without cutting a character in two.
std::string_view Limit(std::string_view text) {
    if (text.size() <= Document::MaximumText) return text;
    std::size_t size = Document::MaximumText;
    while (size > 0 && (text[size] & 0xC0) == 0x80) --size;  // not at the beginning of a character
    return text.substr(0, size);
}

/// Fails for characters that XML does not allow, except null characters, which separate the texts.
void CheckCharacters(QByteArrayView text) {
    const auto isForbidden = [](char c) {
        return (static_cast<unsigned char>(c) < ' ') & (c != 0) & (c != '\t') & (c != '\n') & (c != '\r');
    };
    if (Count(text, isForbidden) || !text.isValidUtf8())
        throw XmlException("The document has characters that XML does not allow");
}

}  // namespace

/// Makes the flat document from pugixml's tree, which takes several times the memory and is gone afterwards.
class Document::Reader {
public:
    Reader(Document& document, std::size_t elements, std::size_t attributes, qsizetype text)
        : document_(document), seen_(std::clamp<std::size_t>(attributes, 1, 1 << 14)) {
        // On a large document, growing takes as long as reading.
        document_.elements_.reserve(elements);
        document_.attributes_.reserve(attributes);
        document_.text_.reserve(text);
    }

    void Read(pugi::xml_node node) {
        std::vector<Element> open;
        for (;;) {
            if (open.size() == MaximumDepth) throw XmlException("The document is nested too deeply");
            open.push_back(Add(node));
            pugi::xml_node next = FirstElement(node.first_child());
            while (!next) {
                document_.elements_[open.back()].end = static_cast<Element>(document_.elements_.size());
                open.pop_back();
                if (open.empty()) return Finish();
                next = FirstElement(node.next_sibling());
                node = node.parent();
            }
            node = next;
        }
    }

private:
    static pugi::xml_node FirstElement(pugi::xml_node node) {
        while (node && node.type() != pugi::node_element) node = node.next_sibling();
        return node;
    }

    Element Add(const pugi::xml_node& node) {
        const auto element = static_cast<Element>(document_.elements_.size());
        const auto firstAttribute = static_cast<std::uint32_t>(document_.attributes_.size());
        for (const pugi::xml_attribute attribute : node.attributes()) {
            const std::uint16_t name = NameId(attribute.name());
            if (std::exchange(lastUses_[name], element + 1) == element + 1)
                throw XmlException(fmt::format("An element has {0} twice", attribute.name()));
            AddAttribute(name, attribute.value());
        }
        if (document_.attributes_.size() - firstAttribute > MaximumAttributes)
            throw XmlException("An element has too many attributes");

        std::string text;
        for (const pugi::xml_node child : node.children()) text += child.value();  // empty for elements
        if (!text.empty()) AddAttribute(0, text);
        document_.elements_.push_back({firstAttribute, 0, NameId(node.name()), !text.empty()});
        return element;
    }

    void AddAttribute(std::uint16_t name, std::string_view whole) {
        const std::string_view value = Limit(whole);
        document_.attributes_.push_back({Store(value), static_cast<std::uint16_t>(value.size()), name});
    }

    std::uint16_t NameId(std::string_view name) {
        if (const auto known = document_.nameIds_.find(name); known != document_.nameIds_.end()) return known->second;
        auto& names = document_.names_;
        if (names.size() > std::numeric_limits<std::uint16_t>::max())
            throw XmlException("The document has too many names");
        CheckCharacters(name);
        const auto id = static_cast<std::uint16_t>(names.size());
        names.push_back(document_.nameIds_.emplace(name, id).first->first);
        lastUses_.push_back(0);
        return id;
    }

    /// Stores a value, or finds the same value where it was stored before. Most values are short and soon repeated:
    /// codecs, languages, the year, the duration of film and file.
    std::uint32_t Store(std::string_view value) {
        QByteArray& text = document_.text_;
        const qsizetype size = static_cast<qsizetype>(value.size()) + 1;  // with its null character
        const auto append = [&] {
            text.append(value.data(), size - 1).append('\0');
            return static_cast<std::uint32_t>(text.size() - size);
        };
        if (size > 64) return append();
        std::uint32_t& at = seen_[std::hash<std::string_view>()(value) % seen_.size()];
        if (at + size > text.size() || std::memcmp(text.constData() + at, value.data(), value.size() + 1) != 0)
            at = append();
        return at;
    }

    void Finish() {
        document_.elements_.push_back({.firstAttribute = static_cast<std::uint32_t>(document_.attributes_.size())});
        document_.elements_.shrink_to_fit();  // the reserved size counted end tags, too
        document_.text_.squeeze();
    }

    Document& document_;
    std::vector<Element> lastUses_;    ///< for each attribute name: 1 + the last element that has it
    std::vector<std::uint32_t> seen_;  ///< positions of stored values, by their hash
};

std::shared_ptr<const Document> Document::Read(QByteArray text, DocumentSender sender) {
    if (text.size() > MaximumSize) throw XmlException("The document is too large");
    const auto tags = Count(text, [](char c) { return c == '<'; });
    const auto attributes = Count(text, [](char c) { return c == '='; });
    if (tags > MaximumTags || tags + attributes > MaximumParts) throw XmlException("The document has too many parts");

    // The tree of a large document leaves hundreds of megabytes of freed memory in small pieces, which the allocator
    // would keep for this thread.
    constexpr qsizetype largeTree = 500'000;
    const auto end = qScopeGuard([isLarge = tags + attributes > largeTree] {
        if (isLarge) Platform::ReleaseFreeMemory();
    });
    pugi::xml_document tree;
    constexpr unsigned flags = pugi::parse_cdata | pugi::parse_escapes | pugi::parse_wconv_attribute;
    const auto result = tree.load_buffer_inplace(text.data(), static_cast<std::size_t>(text.size()), flags);
    if (!result) throw XmlException(fmt::format("{0} at byte {1}", result.description(), result.offset));

    const auto document = std::make_shared<Document>();
    document->sender_ = sender;
    Reader(*document, tags, attributes, text.size() / 2).Read(tree.document_element());

    CheckCharacters(document->text_);
    return document;
}

std::string_view Document::Value(const Attribute& attribute) const {
    return {text_.constData() + attribute.value, attribute.length};
}

std::span<const Document::Attribute> Document::AttributesOf(Element element) const {
    const ElementEntry& entry = elements_[element];
    const std::size_t count = elements_[element + 1].firstAttribute - entry.firstAttribute;
    return std::span(attributes_).subspan(entry.firstAttribute, count - entry.hasText);
}

std::string_view Document::Text(Element element) const {
    return elements_[element].hasText ? Value(attributes_[elements_[element + 1].firstAttribute - 1])
                                      : std::string_view();
}

std::optional<std::string_view> Document::Find(Element element, std::string_view attribute) const {
    const auto name = nameIds_.find(attribute);
    if (name == nameIds_.end()) return std::nullopt;
    const auto attributes = AttributesOf(element);
    const auto found = std::ranges::find(attributes, name->second, &Attribute::name);
    return found == attributes.end() ? std::nullopt : std::optional(Value(*found));
}

std::vector<Property> Document::Attributes(Element element) const {
    std::vector<Property> properties;
    for (const Attribute& attribute : AttributesOf(element))
        properties.push_back({names_[attribute.name], Value(attribute)});
    return properties;
}

}  // namespace TavuNet
