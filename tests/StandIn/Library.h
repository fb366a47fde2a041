#pragma once

#include <QByteArray>
#include <QList>

#include <pugixml.hpp>

#include <map>
#include <vector>

namespace StandIn {

/// An element of the library: a section, a film, a season, a playlist … Its attributes have the names that servers use.
using Item = pugi::xml_node;
using Items = std::vector<Item>;

/// The path and query of an address on the server.
struct Address {
    explicit Address(const QByteArray& text);

    QByteArray Value(QByteArrayView name) const;  // empty when there is none
    bool IsSet(QByteArrayView name) const { return Value(name) == "1"; }

    QByteArray path;
    std::vector<std::pair<QByteArray, QByteArray>> query;  // decoded
};

/// What the media server holds: the tree of `library/library.xml`, with keys. What a user does to it (watching, rating,
/// deleting) lasts as long as the object. The server's thread alone uses it.
class Library {
public:
    explicit Library(int films, int photos = 0);  // the number of generated ones, each kind in a section of its own

    Item Root() const { return document_.document_element(); }
    Item Section(const QByteArray& key) const;
    Item AddSection(const QByteArray& title, const QByteArray& type, const QByteArray& agent);
    Item Find(const QByteArray& ratingKey) const;

    /// The items that an address lists: "/library/sections/1/all?type=1&genre=Drama&sort=year:desc",
    /// "/library/metadata/12/children", "/library/onDeck", "/playlists/all" …
    Items ItemsAt(const QByteArray& address);

    /// An empty value removes the attribute.
    void Set(Item item, const char* name, const QByteArray& value);
    void Remove(Item item);
    void Changed() { known_.clear(); }  // to be called after a change without `Set`
    /// Gives a new item and its descendants their keys, and replaces the short forms of library.xml by what servers
    /// send.
    void Complete(Item item);

private:
    static void SetKey(Item section, int number);
    void AddMany(const char* type, const char* title, int count);
    Items Find(const Address& address) const;

    pugi::xml_document document_;
    Items items_;                        // in the order of their keys, from 1
    std::map<QByteArray, Items> known_;  // a cache of lists by address, emptied by each change
};

/// What a section's lists can be filtered by.
struct FilterKind {
    const char* name;
    const char* title;
    const char* types;  // of the items that have it
    bool isBoolean = false;
};
extern const std::vector<FilterKind> filters;

/// "genre" gives "Drama" and "Mystery"; a boolean filter gives "1" or nothing.
QList<QByteArray> FilterValues(Item item, const QByteArray& filter);

/// Whether an element is an item, and no tag or section.
bool IsItem(Item element);
Item SectionOf(Item item);
/// The playable items inside `item`, or `item` itself.
Items Leaves(Item item);
QByteArray Text(Item item, const char* attribute);

}  // namespace StandIn
