#include "CheckContainer.h"

#include "ItemTypes.h"

#include <Net/TavuException.h>
#include <Net/Tools/ProtocolText.h>
#include <Net/Tracing/Invariant.h>
#include <Platform/Process/Format.h>

namespace TavuNet {

namespace {

/// The limit for the items of a container, and for the elements of an item. All of them become objects at once, on the
/// main thread. The largest known library stays below the limit; a small answer with millions of elements would block
/// the window for half a minute.
constexpr Document::Element maximumObjects = 200'000;
/// The limit for the entries of all rows on a page together. Each entry gets a tile, even when it is scrolled out of
/// sight. We ask servers for 40 entries in a row.
constexpr int maximumTiles = 20'000;

/// How an element is interpreted. This depends on its name and on the role of its parent.
enum class Role {
    Container,
    Item,
    HubItem,  ///< an item of the type `Hub`
    Media,
    Part,
    Line,
    Related,
    Row,  ///< a hub within a `Related` element
    Extras,
    OnDeck,
    Video,      ///< the video within an `OnDeck` element
    Directory,  ///< within a `Row` or `Related` element
    Connection,
    Leaf,     ///< has attributes only
    Ignored,  ///< together with everything in it
};

/// The grammar of containers. `TavuItem` and the classes of its parts read the elements by the same names, so an
/// element that one of them begins to read needs a role here, too.
Role GetRole(Role parent, std::string_view name) {
    switch (parent) {
        case Role::Container: return name == "Hub" ? Role::HubItem : Role::Item;
        case Role::Item:
        case Role::HubItem:
            if (name == "Media") return Role::Media;
            if (name == "Thumb" || name == "Location") return Role::Leaf;
            if (name == "Line") return Role::Line;
            if (name == "Related") return Role::Related;
            if (name == "Extras") return Role::Extras;
            if (name == "OnDeck") return Role::OnDeck;
            if (name == "Connection") return Role::Connection;
            if (name == "Hub") return Role::HubItem;
            for (const std::string_view item : {"Video", "Photo", "Directory", "Playlist", "Track"})
                if (name == item) return Role::Item;
            return parent == Role::Item ? Role::Leaf : Role::Ignored;
        case Role::Media: return name == "Part" ? Role::Part : Role::Ignored;
        case Role::Part: return name == "Stream" ? Role::Leaf : Role::Ignored;
        case Role::Line: return name == "Span" ? Role::Leaf : Role::Ignored;
        case Role::Related:
            if (name == "Hub") return Role::Row;
            return name == "Directory" ? Role::Directory : Role::Ignored;
        case Role::Row:
            if (name == "Directory") return Role::Directory;
            return name == "Video" || name == "Photo" ? Role::Item : Role::Ignored;
        case Role::Extras: return name == "Video" ? Role::Item : Role::Ignored;
        case Role::OnDeck: return name == "Video" ? Role::Video : Role::Ignored;
        case Role::Video: return name == "Media" ? Role::Media : Role::Leaf;
        case Role::Directory: return Role::Leaf;
        default: throw XmlException("Element is not an end element");
    }
}

std::string_view Get(const Document& document, Document::Element element, std::string_view attribute) {
    return document.Find(element, attribute).value_or(std::string_view());
}

template <class... Arguments>
TavuException Failure(fmt::format_string<const Arguments&...> format, const Arguments&... arguments) {
    return TavuException(QString::fromStdString(fmt::format(format, arguments...)));
}

void CheckRoot(const Document& document) {
    constexpr auto root = Document::Root;
    const std::string_view name = document.Name(root);
    const TavuItemType type = GetItemType(document, root);
    if (type == TavuItemType::Unknown)
        throw Failure("Unknown container type: {0}, {1}", name, Get(document, root, "type"));
    if (type == TavuItemType::ErrorResponse)
        throw Failure("Server error: {0}, {1}", Get(document, root, "code"), Get(document, root, "status"));
    if (name != "MediaContainer" && name != "ASContainer" && name != "MyTavu")
        throw XmlException("Element name does not match");
    const std::string_view size = Get(document, root, "size");
    if (!size.empty() && ParseNumber<int>(size).value_or(-1) < 0)
        throw XmlException(fmt::format("{0} is no number of items", size));
}

void CheckNumberOfObjects(const Document& document) {
    Document::Element items = 0;
    for (const auto item : document.Children(Document::Root))
        if (++items > maximumObjects || document.End(item) - item > maximumObjects)
            throw XmlException("The container has too many items");
}

void CheckElement(const Document& document, Document::Element element, Role role) {
    if (!document.Text(element).empty()) throw XmlException("Text is not an end element");
    if (role == Role::Connection)
        for (const std::string_view name : {"local", "relay"}) FromTavuBoolean(Get(document, element, name));
    const bool isItem = role == Role::Item || role == Role::HubItem;
    if (isItem && GetItemType(document, element) == TavuItemType::Unknown)
        throw Failure("Unknown item type: {0}, {1}", document.Name(element), Get(document, element, "type"));
}

/// Checks `top` and all elements below it.
void CheckElements(const Document& document, Document::Element top, Role topRole) {
    CheckElement(document, top, topRole);

    struct Parent {
        Document::Element end;
        Role role;
    };
    std::vector<Parent> parents{{document.End(top), topRole}};
    bool isReported = false;
    int tiles = 0;
    for (Document::Element element = top + 1; element < document.End(top);) {
        while (parents.back().end == element) parents.pop_back();
        const Role parent = parents.back().role;
        const Role role = GetRole(parent, document.Name(element));
        if (role == Role::Ignored) {
            if (parent == Role::HubItem && !std::exchange(isReported, true))
                Invariant::Assert(false, fmt::format("Unknown hub element: {0}.", document.Name(element)));
            element = document.End(element);
        } else {
            CheckElement(document, element, role);
            if (parent == Role::Container && role == Role::Item) tiles = 0;  // its rows are on a page of their own
            const bool isTile = parent == Role::HubItem || parent == Role::Row || parent == Role::Extras;
            if (isTile && ++tiles > maximumTiles) throw XmlException("The rows have too many items");
            parents.push_back({document.End(element), role});
            ++element;
        }
    }
}

}  // namespace

void CheckContainer(const Document& document) try {
    CheckRoot(document);
    CheckNumberOfObjects(document);
    CheckElements(document, Document::Root, Role::Container);
} catch (const std::out_of_range& error) {  // a wrong boolean
    throw XmlException(error.what());
}

void CheckItem(const Document& document, Document::Element item) try {
    if (document.End(item) - item > maximumObjects) throw XmlException("The item has too many parts");
    CheckElements(document, item, GetRole(Role::Container, document.Name(item)));
} catch (const std::out_of_range& error) {
    throw XmlException(error.what());
}

}  // namespace TavuNet
