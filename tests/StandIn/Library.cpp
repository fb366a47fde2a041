#include "Library.h"

#include <Async/Clock.h>
#include <Support/Places.h>

#include <algorithm>
#include <cstring>
#include <ranges>

namespace StandIn {

namespace {

/// Requests name a type by its index in this list.
const QList<QByteArray> typeNames = {"",       "movie", "show",  "season",  "episode", "trailer", "comic",     "person",
                                     "artist", "album", "track", "picture", "clip",    "photo",   "photoalbum"};

void SetAttribute(Item item, const char* name, const QByteArray& value) {
    auto attribute = item.attribute(name);
    if (value.isEmpty()) return static_cast<void>(item.remove_attribute(attribute));
    if (!attribute) attribute = item.append_attribute(name);
    attribute.set_value(value.constData());
}

bool Is(Item item, const QByteArray& type) { return item.attribute("type").value() == type; }

/// `item` or its nearest ancestor of `type`; `item` when there is none.
Item SelfOrAncestor(Item item, const QByteArray& type) {
    for (Item around = item; around && !type.isEmpty(); around = around.parent())
        if (Is(around, type)) return around;
    return item;
}

void Collect(Item around, const QByteArray& type, Items& found) {
    for (Item item : around.children()) {
        if (!IsItem(item)) continue;
        if (Is(item, type)) found.push_back(item);
        else Collect(item, type, found);
    }
}

/// Sorts by "titleSort", "year:desc", "show.titleSort,season.index,episode.index" …
void Sort(Items& items, const QByteArray& order) {
    struct Keyed {
        Item item;
        double number;
        const char* text;
        std::size_t place;  // equal items keep their order
    };
    const auto criteria = order.split(',');
    for (const QByteArray& criterion : std::views::reverse(criteria)) {
        const auto path = criterion.split(':').first().split('.');
        const QByteArray name = path.last() == "mediaHeight" ? "resolution" : path.last();
        const bool isText = name.startsWith("title") || name == "originallyAvailableAt";
        const int direction = criterion.endsWith(":desc") ? -1 : 1;
        std::vector<Keyed> keyed;
        keyed.reserve(items.size());
        for (Item item : items) {
            const Item owner = path.size() > 1 ? SelfOrAncestor(item, path.first()) : item;
            auto attribute = owner.attribute(name.constData());
            if (!attribute && name == "titleSort") attribute = owner.attribute("title");
            keyed.push_back(
                {item, isText ? 0 : attribute.as_double() * direction, isText ? attribute.value() : "", keyed.size()});
        }
        std::ranges::sort(keyed, [&](const Keyed& a, const Keyed& b) {
            const int texts = qstricmp(a.text, b.text) * direction;
            return a.number != b.number ? a.number < b.number : texts != 0 ? texts < 0 : a.place < b.place;
        });
        std::ranges::transform(keyed, items.begin(), &Keyed::item);
    }
}

/// What to continue of each film and show: the item that was begun, or the episode after the last one seen. The most
/// recently viewed comes first.
Items OnDeck(const Items& items) {
    std::vector<std::pair<qint64, Item>> next;
    for (Item item : items) {
        if (!Is(item, "movie") && !Is(item, "show")) continue;
        const Items leaves = Leaves(item);
        const auto isBegun = [](Item leaf) { return bool(leaf.attribute("viewOffset")); };
        const auto isKnown = [&](Item leaf) { return isBegun(leaf) || leaf.attribute("viewCount"); };
        const auto last = std::find_if(leaves.rbegin(), leaves.rend(), isKnown);
        if (last == leaves.rend()) continue;
        const auto candidate = isBegun(*last) ? last.base() - 1 : last.base();
        if (candidate != leaves.end()) next.emplace_back(last->attribute("lastViewedAt").as_llong(), *candidate);
    }
    std::ranges::sort(next, std::greater(), &std::pair<qint64, Item>::first);
    Items result;
    std::ranges::copy(next | std::views::values, std::back_inserter(result));
    return result;
}

void Filter(Items& items, const Address& address) {
    const QByteArray source = typeNames.value(address.Value("sourceType").toInt());
    for (const auto& [key, text] : address.query) {
        const auto path = key.split('.');  // "episode.unwatched"
        const QByteArray name = path.last(), owner = path.size() > 1 ? path.first() : source;
        const auto isNamed = [&](const FilterKind& filter) { return name == filter.name; };
        if (name != "id" && std::ranges::none_of(filters, isNamed)) continue;
        std::erase_if(items, [&, wanted = text.split(',')](Item item) {
            const auto values = FilterValues(SelfOrAncestor(item, owner), name);
            return std::ranges::none_of(values, [&](const QByteArray& value) { return wanted.contains(value); });
        });
    }
}

}  // namespace

Address::Address(const QByteArray& text) : path(text.split('?').first()) {
    for (QByteArray pair : text.mid(path.size() + 1).split('&')) {
        if (pair.isEmpty()) continue;
        pair.replace('+', ' ');
        const QByteArray name = pair.split('=').first();
        query.emplace_back(name.percentDecoded(), pair.mid(name.size() + 1).percentDecoded());
    }
}

QByteArray Address::Value(QByteArrayView name) const {
    const auto pair = std::ranges::find_if(query, [&](const auto& pair) { return pair.first == name; });
    return pair == query.end() ? QByteArray() : pair->second;
}

const std::vector<FilterKind> filters = {
    {"genre", "Genre", "movie show artist album"},
    {"year", "Year", "movie show episode album photo"},
    {"decade", "Decade", "movie album"},
    {"contentRating", "Content rating", "movie show"},
    {"director", "Director", "movie"},
    {"actor", "Actor", "movie show"},
    {"country", "Country", "movie"},
    {"studio", "Studio", "movie show album"},
    {"resolution", "Resolution", "movie"},
    {"unwatched", "Unwatched", "movie episode", true},
    {"unwatchedLeaves", "With unwatched episodes", "show", true},
};

QList<QByteArray> FilterValues(Item item, const QByteArray& filter) {
    const auto isUnwatched = [](Item leaf) { return !leaf.attribute("viewCount"); };
    if (filter.startsWith("unwatched"))
        return std::ranges::any_of(Leaves(item), isUnwatched) ? QList<QByteArray>{"1"} : QList<QByteArray>();
    if (filter == "decade") return {QByteArray::number(item.attribute("year").as_int() / 10 * 10)};
    if (filter == "id") return {Text(item, "ratingKey")};
    if (item.attribute(filter.constData())) return Text(item, filter.constData()).split(',');

    const char* tag = filter == "genre"      ? "Genre"
                      : filter == "director" ? "Director"
                      : filter == "actor"    ? "Role"
                                             : "Country";
    QList<QByteArray> values;
    for (Item value : item.children(tag)) values << Text(value, "tag");
    return values;
}

bool IsItem(Item element) {
    for (const char* name : {"Video", "Track", "Photo", "Playlist"})
        if (std::strcmp(element.name(), name) == 0) return true;
    return std::strcmp(element.name(), "Directory") == 0 && !element.attribute("agent");
}

Item SectionOf(Item item) {
    while (item && !item.attribute("agent")) item = item.parent();
    return item;
}

Items Leaves(Item item) {
    if (std::strcmp(item.name(), "Directory") != 0) return {item};
    Items leaves;
    for (Item child : item.children())
        if (IsItem(child)) std::ranges::copy(Leaves(child), std::back_inserter(leaves));
    return leaves;
}

QByteArray Text(Item item, const char* attribute) { return item.attribute(attribute).value(); }

Library::Library(int films, int photos) {
    const auto result = document_.load_file(qUtf8Printable(SourceFile("tests/StandIn/library/library.xml")));
    if (!result) qFatal("library.xml: %s at byte %td", result.description(), result.offset);
    if (films > 0) AddMany("movie", "Archive", films);
    if (photos > 0) AddMany("photo", "Camera roll", photos);

    int sections = 0;
    for (Item section : Root().children("Directory")) SetKey(section, ++sections);
    Complete(Root());
    for (const auto& match : Root().select_nodes("Playlist/Entry")) {
        const Item entry = match.node();
        const auto isMeant = [&](Item item) {
            return Text(item, "title") == Text(entry, "title") && Leaves(item) == Items{item};
        };
        SetAttribute(entry, "item", Text(*std::ranges::find_if(items_, isMeant), "ratingKey"));
        SetAttribute(entry, "id", QByteArray::number(entry.previous_sibling().attribute("id").as_int() + 1));
    }
}

void Library::SetKey(Item section, int number) {
    SetAttribute(section, "key", QByteArray::number(number));
    SetAttribute(section, "uuid", "5d0b3c3e-1f2a-4b6c-8d7e-" + QByteArray::number(number).rightJustified(12, '0'));
}

Item Library::AddSection(const QByteArray& title, const QByteArray& type, const QByteArray& agent) {
    const auto before = Root().children("Directory");
    const auto count = int(std::distance(before.begin(), before.end()));
    Item section = Root().append_child("Directory");
    SetAttribute(section, "type", type);
    SetAttribute(section, "title", title);
    SetAttribute(section, "agent", agent);
    SetKey(section, count + 1);
    return section;
}

/// Adds a section with `count` copies of the items in the first section of this type.
void Library::AddMany(const char* type, const char* title, int count) {
    const Item model = Root().find_child_by_attribute("Directory", "type", type);
    Item section = Root().append_child("Directory");
    for (const auto& attribute : model.attributes()) section.append_copy(attribute);
    SetAttribute(section, "title", title);
    Items items;
    Collect(model, type, items);
    for (int i = 0; i < count; ++i) {
        const Item item = items[i % items.size()];
        Item copy = section.append_child(item.name());
        for (const auto& attribute : item.attributes()) copy.append_copy(attribute);
        for (const char* tag : {"Genre", "Tag"})
            if (item.child(tag)) copy.append_copy(item.child(tag));
        const QByteArray number = QByteArray::number(1 + i / items.size());
        SetAttribute(copy, "title", Text(item, "title") + ' ' + number);
    }
}

void Library::Complete(Item item) {
    if (IsItem(item)) {
        items_.push_back(item);
        SetAttribute(item, "ratingKey", QByteArray::number(items_.size()));
    }
    for (const char* name : {"thumb", "art", "composite"})
        if (const QByteArray picture = Text(item, name); !picture.isEmpty() && !picture.startsWith('/'))
            SetAttribute(item, name, "/library/pictures/" + picture + ".jpg");
    for (const QByteArray article : {"The ", "A "})
        if (const QByteArray title = Text(item, "title"); title.startsWith(article))
            SetAttribute(item, "titleSort", title.mid(article.size()));

    if (const auto length = Text(item, "duration").split(':'); length.size() == 2)
        SetAttribute(item, "duration", QByteArray::number((length[0].toInt() * 60 + length[1].toInt()) * 1000));
    if (const auto part = item.attribute("watched"))
        SetAttribute(item, "viewOffset",
                     QByteArray::number(qint64(part.as_double() * item.attribute("duration").as_int())));
    const auto now = std::chrono::floor<std::chrono::seconds>(Async::Clock::Current().Now().time_since_epoch());
    const auto setTime = [&](const char* name, const char* daysAgo) {
        if (const auto days = item.attribute(daysAgo))
            SetAttribute(item, name, QByteArray::number(now.count() - qint64(days.as_double() * 86400)));
    };
    setTime("addedAt", "added");
    if (item.attribute("viewCount")) setTime("lastViewedAt", "added");
    setTime("lastViewedAt", "viewed");
    for (const char* name : {"added", "viewed", "watched"}) item.remove_attribute(name);

    for (Item child : item.children()) {
        Complete(child);
        const auto viewed = child.attribute("lastViewedAt");  // a show was viewed when an episode was
        if (IsItem(item) && viewed.as_llong() > item.attribute("lastViewedAt").as_llong())
            SetAttribute(item, "lastViewedAt", viewed.value());
    }
}

Item Library::Section(const QByteArray& key) const {
    return Root().find_child_by_attribute("Directory", "key", key.constData());
}

Item Library::Find(const QByteArray& ratingKey) const {
    const std::size_t key = ratingKey.toUInt();
    return key > 0 && key <= items_.size() ? items_[key - 1] : Item();
}

void Library::Set(Item item, const char* name, const QByteArray& value) {
    SetAttribute(item, name, value);
    Changed();
}

void Library::Remove(Item item) {
    for (const auto& gone : item.select_nodes("descendant-or-self::*[@ratingKey]"))
        items_[gone.node().attribute("ratingKey").as_uint() - 1] = Item();
    item.parent().remove_child(item);
    Changed();
}

Items Library::Find(const Address& address) const {
    const auto parts = address.path.split('/');  // "", "library", "metadata", "12", "children"
    const QByteArray key = parts.value(3), list = parts.value(4);
    Items items;
    const auto add = [&](auto elements) { std::ranges::copy_if(elements, std::back_inserter(items), IsItem); };

    if (parts.value(1) == "playlists") {
        const Item playlist = Find(parts.value(2));
        if (playlist.attribute("content"))  // a list of artists or shows stands for their songs or episodes
            for (Item item : Find(Address(Text(playlist, "content")))) add(Leaves(item));
        for (Item entry : playlist.children("Entry")) add(Items{Find(Text(entry, "item"))});
        if (playlist) return items;
        add(Root().children("Playlist"));
        Sort(items, "titleSort");
        return items;
    }
    if (address.path == "/library/onDeck") {
        for (Item section : Root().children("Directory")) add(section.children());
        return OnDeck(items);
    }
    if (address.path == "/library/recentlyAdded") {
        for (Item section : Root().children("Directory")) add(section.children());
        Sort(items, "addedAt:desc");
        items.resize(std::min<std::size_t>(items.size(), 50));
        return items;
    }
    const bool isSection = parts.value(2) == "sections";
    if (const QByteArray folder = address.Value("parent"); list == "folder" && !folder.isEmpty())
        return Find(Address(Text(Section(key), "type") == "movie" ? "/library/sections/" + key + "/all?decade=" + folder
                                                                  : "/library/metadata/" + folder + "/children"));
    if (!isSection && list.isEmpty()) {
        for (const QByteArray& one : key.split(',')) add(Items{Find(one)});
        return items;
    }

    const Item around = isSection ? Section(key) : Find(key);
    qsizetype type = list == "recentlyViewedShows" ? 2 : address.Value("type").toInt();
    if (!type && isSection)  // "…/all?season.id=12" lists a season
        for (const auto& [name, value] : address.query)
            if (name.endsWith(".id")) type = typeNames.indexOf(name.chopped(3));
    if (type > 0 && list != "onDeck") Collect(around, typeNames.value(type), items);
    else if (list == "extras") add(around.child("Extras").children());
    else if (list == "allLeaves") items = Leaves(around);
    else if (list == "onDeck" && !isSection) items = {around};
    else add(around.children());
    if (list == "onDeck") return OnDeck(items);

    Filter(items, address);
    const bool isHistory = list.startsWith("recentlyViewed");
    if (isHistory) std::erase_if(items, [](Item item) { return !item.attribute("lastViewedAt"); });
    const QByteArray order = address.Value("sort");
    if (!order.isEmpty() && list != "recentlyViewedShows") Sort(items, order);
    else if (isHistory) Sort(items, "lastViewedAt:desc");
    else if (isSection && type != 4 && type != 10) Sort(items, "titleSort");  // episodes and tracks are sorted
    return items;
}

Items Library::ItemsAt(const QByteArray& address) {
    if (known_.size() > 100) known_.clear();
    const auto [known, isNew] = known_.try_emplace(address);
    if (isNew) known->second = Find(Address(address));
    return known->second;
}

}  // namespace StandIn
