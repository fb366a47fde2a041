#pragma once

#include <Net/Devices/UserToken.h>

#include <QByteArray>

#include <memory>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace TavuNet {

/// A text that is no XML, or not the XML that was expected; or a value that XML cannot hold.
struct XmlException : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// The name and value of an attribute, in UTF-8. Both are views into the object that returned them.
struct Property {
    std::string_view name;
    std::string_view value;
};

/// The actual sender of a document, after all redirects. Only the account service is believed when a document says
/// where the user's servers are, whatever a document says about its own origin.
enum class DocumentSender { Anybody, AccountService };

/// An XML document as a server sent it. Nobody changes it, so any thread may read it.
///
/// A library of 50,000 films has 800,000 elements with 4 million attributes. None of them is an object: elements are
/// numbers, the attributes stand in one array, and a name or value that comes again is stored once. All that is kept is
/// smaller than the text that was read.
class Document {
public:
    /// Numbered as they stand in the document: what is below an element follows it.
    using Element = std::uint32_t;
    static constexpr Element Root = 0;

    // Strangers write documents, so there are bounds. A section of 50,000 films takes about half of them.
    static constexpr qsizetype MaximumSize = 256 << 20;
    /// Tags and attributes, each of which takes up to 128 bytes during the reading.
    static constexpr qsizetype MaximumParts = 10'000'000;
    static constexpr qsizetype MaximumTags = 4'000'000;
    static constexpr std::size_t MaximumAttributes = 1000;  ///< of one element
    /// Of one value or text, in bytes. What is longer is cut: nobody reads it, and laying it out would take minutes.
    static constexpr std::size_t MaximumText = 0xFFFF;
    static constexpr std::size_t MaximumDepth = 100;

    /// Fails with an `XmlException`. Slow for large texts: a function for the thread pool.
    static std::shared_ptr<const Document> Read(QByteArray text, DocumentSender sender = DocumentSender::Anybody);

    DocumentSender Sender() const { return sender_; }
    /// Whether the user has changed since the document was read. It may contain servers and tokens of the former user
    /// alone.
    bool IsOfFormerUser() const { return session_.IsOver(); }

    std::string_view Name(Element element) const { return names_[elements_[element].name]; }
    /// The text directly within the element, outside of its children; empty when there is only white space.
    std::string_view Text(Element element) const;

    std::optional<std::string_view> Find(Element element, std::string_view attribute) const;
    std::vector<Property> Attributes(Element element) const;

    /// The elements directly below: `for (const auto child : document.Children(Document::Root))`.
    auto Children(Element element) const;
    /// The next element that is not below this one.
    Element End(Element element) const { return elements_[element].end; }

private:
    class Reader;

    struct Attribute {
        std::uint32_t value;  ///< where in `text_`
        std::uint16_t length;
        std::uint16_t name;
    };

    struct ElementEntry {
        std::uint32_t firstAttribute;  ///< the last one ends where those of the next element begin
        Element end;
        std::uint16_t name;
        bool hasText;  ///< the text is stored behind the attributes, as one more of them
    };

    struct Hash : std::hash<std::string_view> {
        using is_transparent = void;
    };

    std::string_view Value(const Attribute& attribute) const;
    std::span<const Attribute> AttributesOf(Element element) const;

    DocumentSender sender_ = DocumentSender::Anybody;
    const UserSession session_;
    std::vector<ElementEntry> elements_;  ///< with one more at the end, where the last element's attributes end
    std::vector<Attribute> attributes_;
    QByteArray text_;  ///< the values, each with a null character behind it
    std::unordered_map<std::string, std::uint16_t, Hash, std::equal_to<>> nameIds_;
    std::vector<std::string_view> names_;  ///< the keys of `nameIds_`
};

inline auto Document::Children(Element element) const {
    struct Iterator {
        const Document* document;
        Element element;

        Element operator*() const { return element; }
        Iterator& operator++() {
            element = document->End(element);
            return *this;
        }
        bool operator==(const Iterator& other) const { return element == other.element; }
    };
    struct Range {
        Iterator first, last;

        Iterator begin() const { return first; }
        Iterator end() const { return last; }
    };
    return Range{{this, element + 1}, {this, End(element)}};
}

}  // namespace TavuNet
