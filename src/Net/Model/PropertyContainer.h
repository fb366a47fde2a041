#pragma once

#include "Document.h"

#include <Net/Tools/EnumNames.h>
#include <Net/Tools/ProtocolText.h>

#include <QList>
#include <QString>

namespace TavuNet {

/// The attributes of an element. Values are stored as text and converted when they are read. Belongs to one thread at a
/// time, and has no change signal.
///
/// Attributes that a server sent are read directly from the `Document`, so copies cost next to nothing. The first
/// change copies them to a list in this container.
class PropertyContainer {
public:
    PropertyContainer() = default;
    PropertyContainer(std::shared_ptr<const Document> document, Document::Element element)
        : document_(std::move(document)), element_(element) {}

    /// In UTF-8, valid until the next change; none when there is no such name.
    std::optional<std::string_view> Find(std::string_view name) const;
    bool Has(std::string_view name) const { return Find(name).has_value(); }
    /// Empty when there is no such name.
    QString Get(std::string_view name) const;
    /// The first value that is not empty.
    QString GetFirstOf(std::initializer_list<std::string_view> names) const;

    /// A number, 0 for any other text; or a `std::optional` of one, which is empty then.
    template <class T>
    T Get(std::string_view name) const;
    /// True only for "1". Any other text means false, so that code which shows an item needs no error handling; where
    /// the text has to be valid, it is checked when the document is read.
    bool GetBoolean(std::string_view name) const { return Find(name) == "1"; }
    /// Finds an enumerator by its name in the code, ignoring case, or by its number. Any other text gives the one
    /// numbered 0.
    template <class Enum>
    Enum GetEnum(std::string_view name) const {
        return ParseEnum<Enum>(Find(name).value_or(std::string_view())).value_or(Enum());
    }

    void Set(std::string_view name, std::string_view value);
    void Set(std::string_view name, const char* value) { Set(name, std::string_view(value)); }
    void Set(std::string_view name, const QString& value);
    void Set(std::string_view name, bool value) { Set(name, value ? "1" : "0"); }
    void Set(std::string_view name, double value);
    template <std::integral Integer>
    void Set(std::string_view name, Integer value) {
        Set(name, std::string_view(std::to_string(value)));
    }

    /// False when there is no such name.
    bool Delete(std::string_view name);

    void CopyProperties(const PropertyContainer& other);
    /// Copies only the properties whose names do not exist here yet.
    void CopyNewProperties(const PropertyContainer& other);

    /// In the order in which they came; valid until the next change.
    std::vector<Property> Properties() const;

    /// The document that the attributes come from; null when no server sent them.
    const std::shared_ptr<const Document>& SourceDocument() const { return document_; }
    Document::Element SourceElement() const { return element_; }

private:
    using Pair = std::pair<QByteArray, QByteArray>;

    QList<Pair>& Own();

    std::shared_ptr<const Document> document_;
    Document::Element element_ = Document::Root;
    bool isOwn_ = false;
    QList<Pair> own_;
};

template <class T>
T PropertyContainer::Get(std::string_view name) const {
    const std::string_view text = Find(name).value_or(std::string_view());
    if constexpr (std::is_arithmetic_v<T>) return ParseNumber<T>(text).value_or(T());
    else return ParseNumber<typename T::value_type>(text);
}

}  // namespace TavuNet
