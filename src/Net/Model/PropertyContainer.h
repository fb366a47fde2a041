#pragma once

#include "Document.h"

#include <Net/Tools/EnumNames.h>
#include <Net/Tools/ProtocolText.h>

#include <QList>
#include <QString>

namespace TavuNet {

/// The attributes of an element: names with texts, which are converted when somebody reads them. Belongs to one thread
/// at a time, and tells nobody of a change.
///
/// What a server sent is a look into the `Document`, so copies cost next to nothing. The first change gives a container
/// a list of its own.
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
    /// The first of them that is not empty.
    QString GetFirstOf(std::initializer_list<std::string_view> names) const;

    /// A number, 0 for any other text; or a `std::optional` of one, which is empty then.
    template <class T>
    T Get(std::string_view name) const;
    /// True for "1" alone. Nobody who shows an item has to be ready for an odd text in it; documents that need the
    /// right one are checked when they are read.
    bool GetBoolean(std::string_view name) const { return Find(name) == "1"; }
    /// By its name in the code, in whichever case, or by its number; the one numbered 0 for any other text.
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
    void Clear();

    void CopyProperties(const PropertyContainer& other);
    /// Leaves out the names that are here already.
    void CopyNewProperties(const PropertyContainer& other);

    /// In the order in which they came; valid until the next change.
    std::vector<Property> Properties() const;

    /// Where it was read; null when no server sent it.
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
