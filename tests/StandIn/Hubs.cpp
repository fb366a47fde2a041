#include "Hubs.h"

#include "Documents.h"

#include <QDate>
#include <QLocale>

#include <algorithm>
#include <cstring>

namespace StandIn {

namespace {

HttpAnswer AnswerHubs(Library& library, const std::vector<Hub>& hubs, int count) {
    pugi::xml_document document;
    pugi::xml_node root = AppendContainer(document);
    for (const Hub& hub : hubs) AddHub(library, root, hub, count);
    Add(root, {{"size", Number(std::distance(root.begin(), root.end()))}});
    return Answer(document);
}

/// The hubs that the library defines in `around`, which is its root or a section.
std::vector<Hub> HubsIn(Item around) {
    std::vector<Hub> hubs;
    for (Item hub : around.children("Hub"))
        hubs.push_back({Text(hub, "hubIdentifier"), Text(hub, "title"), Text(hub, "type"), Text(hub, "content")});
    return hubs;
}

/// What a search finds, by type: items whose title, and people and genres whose name, has a word that begins like
/// `text`.
std::map<QByteArray, Items> Search(const Library& library, const QByteArray& text) {
    std::map<QByteArray, Items> found;
    const auto matches = [query = ' ' + text.toLower()](const QByteArray& name) {
        return (' ' + name.toLower()).contains(query);
    };
    const auto isKnown = [](const Items& tags, Item tag) {
        return std::ranges::any_of(tags, [&](Item other) { return Text(other, "tag") == Text(tag, "tag"); });
    };
    for (const auto& match : library.Root().select_nodes("Directory//*")) {
        const Item element = match.node();
        if (IsItem(element)) {
            if (matches(Text(element, "title"))) found[Text(element, "type")].push_back(element);
        } else if (element.attribute("tag") && matches(Text(element, "tag"))) {
            Items& tags = found[element.name()];
            if (!isKnown(tags, element)) tags.push_back(element);
        }
    }
    return found;
}

HttpAnswer AnswerSearch(const Library& library, const Address& address) {
    struct Kind {
        const char *name, *title, *source;
    };
    static constexpr Kind kinds[] = {
        {"movie", "Movies", "movie"},    {"show", "Shows", "show"},    {"episode", "Episodes", "episode"},
        {"artist", "Artists", "artist"}, {"album", "Albums", "album"}, {"track", "Tracks", "track"},
        {"photo", "Photos", "photo"},    {"actor", "Actors", "Role"},  {"director", "Directors", "Director"},
        {"genre", "Genres", "Genre"},
    };
    auto found = Search(library, address.Value("query"));
    pugi::xml_document document;
    pugi::xml_node root = AppendContainer(document, {{"size", Number(std::size(kinds))}});
    const ItemWriter writer(address);
    for (const auto& [name, title, source] : kinds) {
        Items& items = found[source];
        items.resize(std::min<std::size_t>(items.size(), address.Value("limit").toUInt()));
        pugi::xml_node hub = root.append_child("Hub");
        Add(hub, {{"hubIdentifier", name}, {"type", name}, {"title", title}, {"size", Number(qint64(items.size()))}});
        for (Item item : items) {
            if (IsItem(item)) {
                writer.Write(hub, item);
                continue;
            }
            const Item section = SectionOf(item);
            const QByteArray tag = Text(item, "tag"), list = "/library/sections/" + Text(section, "key") + "/all?";
            Add(hub.append_child("Directory"), {{"key", list + name + '=' + tag.toPercentEncoding()},
                                                {"id", tag.toPercentEncoding()},
                                                {"tag", tag},
                                                {"thumb", Text(item, "thumb")},
                                                {"librarySectionTitle", Text(section, "title")}});
        }
    }
    return Answer(document);
}

}  // namespace

void AddHub(Library& library, pugi::xml_node parent, const Hub& hub, int count) {
    const Items items = library.ItemsAt(hub.content);
    if (items.empty()) return;
    const std::size_t size = std::min<std::size_t>(items.size(), std::size_t(count));
    pugi::xml_node element = parent.append_child("Hub");
    Add(element, {{"hubIdentifier", hub.identifier},
                  {"hubKey", hub.content},
                  {"key", hub.content},
                  {"title", hub.title},
                  {"type", hub.type},
                  {"size", Number(qint64(size))},
                  {"more", items.size() > size ? "1" : "0"}});
    if (hub.identifier.startsWith("photo."))
        Add(element, {{"summary", hub.title},
                      {"totalSize", Number(qint64(items.size()))},
                      {"thumb", Text(items.front(), "thumb")}});
    const ItemWriter writer{Address(hub.content)};
    for (std::size_t i = 0; i < size; ++i) writer.Write(element, items[i]);
}

/// Hubs with the photos of the same day, of the same month, and with the same tags.
std::vector<Hub> RelatedPhotos(Item photo) {
    constexpr int largestGroup = 100;  // since the address of a hub lists the keys of all its photos
    std::map<QByteArray, QByteArrayList> groups;
    const auto add = [&](const QByteArray& group, const QByteArray& key) {
        if (QByteArrayList& keys = groups[group]; keys.size() < largestGroup) keys << key;
    };
    const QByteArray date = Text(photo, "originallyAvailableAt");
    for (Item other : Leaves(SectionOf(photo))) {
        const QByteArray key = Text(other, "ratingKey"), otherDate = Text(other, "originallyAvailableAt");
        if (otherDate == date) add("photo.same.day", key);
        if (otherDate.left(7) == date.left(7)) add("photo.same.month", key);
        for (Item tag : photo.children("Tag"))
            if (other.find_child_by_attribute("Tag", "tag", tag.attribute("tag").value())) add(Text(tag, "tag"), key);
    }
    const QDate day = QDate::fromString(date, Qt::ISODate);
    const QByteArray list = "/library/sections/" + Text(SectionOf(photo), "key") + "/all?type=13&id=";
    std::vector<Hub> hubs;
    for (const auto& [name, keys] : groups) {
        const bool isDay = name == "photo.same.day", isMonth = name == "photo.same.month";
        const QByteArray title = isDay     ? QLocale::c().toString(day, "d MMMM yyyy").toUtf8()
                                 : isMonth ? QLocale::c().toString(day, "MMMM yyyy").toUtf8()
                                           : name;
        hubs.push_back({isDay || isMonth ? name : "photo.tag." + name, title, "photo", list + keys.join(',')});
    }
    std::ranges::sort(
        hubs, {}, [](const Hub& hub) { return std::pair(!hub.identifier.startsWith("photo.same"), hub.identifier); });
    return hubs;
}

std::vector<Hub> RelatedHubs(Item item) {
    const QByteArray type = Text(item, "type"),
                     list = "/library/sections/" + Text(SectionOf(item), "key") + "/all?type=";
    if (type == "photo") return RelatedPhotos(item);
    const QByteArray number = type == "movie" ? "1" : type == "show" ? "2" : type == "album" ? "9" : "";
    if (number.isEmpty()) return {};
    const QByteArray genre = Text(item.child("Genre"), "tag"), director = Text(item.child("Director"), "tag");
    std::vector<Hub> hubs = {
        {type + ".genre", "More " + genre.toLower(), type, list + number + "&genre=" + genre.toPercentEncoding()}};
    if (!director.isEmpty())
        hubs.push_back({type + ".director", "More by " + director, type,
                        list + number + "&director=" + director.toPercentEncoding()});
    return hubs;
}

void ServeHubs(HttpServer& server, std::shared_ptr<Library> library) {
    const auto count = [](const HttpRequest& request) {
        const QByteArray count = Address(request.target).Value("count");
        return count.isEmpty() ? 10 : count.toInt();
    };
    server.On("/hubs", [=](const HttpRequest& request) {
        return AnswerHubs(*library, HubsIn(library->Root()), count(request));
    });
    server.On("/hubs/sections/*", [=](const HttpRequest& request) {
        return AnswerHubs(*library, HubsIn(library->Section(request.wildcards[0])), count(request));
    });
    server.On("/hubs/metadata/*/related", [=](const HttpRequest& request) {
        return AnswerHubs(*library, RelatedHubs(library->Find(request.wildcards[0])), count(request));
    });
    server.On("/hubs/metadata/*/postplay", [=](const HttpRequest& request) {  // shown at the end
        const Item item = library->Find(request.wildcards[0]);
        const bool isEpisode = Text(item, "type") == "episode";
        const QByteArray content = "/library/sections/" + Text(SectionOf(item), "key") +
                                   (isEpisode ? "/all?type=4&sort=season.index%2Cindex" : "/all?type=1");
        return AnswerHubs(*library, {{"postplay", "More to watch", isEpisode ? "episode" : "movie", content}}, 4);
    });
    server.On("/hubs/search/",
              [=](const HttpRequest& request) { return AnswerSearch(*library, Address(request.target)); });
    server.On("/search", [=](const HttpRequest& request) {
        Items items;
        for (const auto& [type, found] : Search(*library, Address(request.target).Value("query")))
            std::ranges::copy_if(found, std::back_inserter(items), IsItem);
        return Answer(request, items);
    });
}

}  // namespace StandIn
