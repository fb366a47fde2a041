#pragma once

#include "XmlWriter.h"

namespace TavuNet {

class TavuClient;

/// A child element with one property of its parent: `<Genre tag="Drama"/>`.
struct TavuTag : PropertyContainer {
    explicit TavuTag(std::string name) : name(std::move(name)) {}
    TavuTag(const std::shared_ptr<const Document>& document, Document::Element element)
        : PropertyContainer(document, element), name(document->Name(element)) {}

    QString Value() const { return Get("tag"); }

    std::string name;  ///< "Genre", "Director", "Role"
};

/// Picture addresses of an item, and its folders on the server: nothing but attributes.
using TavuThumb = PropertyContainer;
using TavuLocation = PropertyContainer;

/// An element that may have tags.
class TavuObject : public PropertyContainer {
public:
    using PropertyContainer::PropertyContainer;
    virtual ~TavuObject() = default;

    virtual const std::vector<TavuTag>& Tags() const { return tags_; }
    std::vector<TavuTag> GetTagsOfClass(std::string_view className) const;
    /// The value of the first tag of this class; empty when there is none.
    QString GetFirstTag(std::string_view className) const;

protected:
    mutable std::vector<TavuTag> tags_;
};

/// An element with a title and an address of its own, which knows the server that it came from.
class TavuAddressableObject : public TavuObject {
public:
    using TavuObject::TavuObject;

    /// Null when no server sent it.
    virtual std::shared_ptr<const TavuClient> Client() const = 0;
    virtual QString GetAddress() const = 0;
    /// The address in an attribute, resolved relative to its document; empty when there is none.
    virtual QString GetFullPath(std::string_view attribute) const = 0;
    virtual QString GetTitle() const;

    /// `Anybody` for an object that no server sent.
    DocumentSender Sender() const { return SourceDocument() ? SourceDocument()->Sender() : DocumentSender::Anybody; }
};

}  // namespace TavuNet
