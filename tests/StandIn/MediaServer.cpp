#include "MediaServer.h"

#include "Channels.h"
#include "Files.h"
#include "Hubs.h"
#include "Pictures.h"
#include "PlayQueues.h"
#include "SyncTree.h"
#include "Transcoder.h"
#include "Uploads.h"

#include <Async/Clock.h>

#include <QCryptographicHash>
#include <QVersionNumber>

#include <algorithm>
#include <cctype>
#include <set>

namespace StandIn {

namespace {

using Shared = std::shared_ptr<Library>;

/// Only Jane, who owns the server, may delete. Where nobody signs in, requests have no token.
bool IsFromOwner(const HttpRequest& request) {
    const QByteArray header = request.Header("X-Tavu-Token");
    const QByteArray token = header.isEmpty() ? Address(request.target).Value("X-Tavu-Token") : header;
    return token.isEmpty() || token.startsWith("jane");
}

void ServeIdentity(MediaServer& server, std::function<Attributes()> account) {
    const Attributes identity = {{"machineIdentifier", server.Identifier()}, {"version", server.Version()}};
    server.On("/identity", [=](const HttpRequest& request) { return Answer(request, {}, identity); });
    const auto isAtLeast = [version = QVersionNumber::fromString(server.Version())](const QVersionNumber& other) {
        return version >= other;
    };
    server.On("/", [=, name = server.Name()](const HttpRequest& request) {
        pugi::xml_document document;
        pugi::xml_node root = AppendContainer(document, identity);
        Add(root, {{"friendlyName", name}, {"multiuser", "1"}, {"allowChannelAccess", "1"}});
        if (IsFromOwner(request)) Add(root, {{"allowMediaDeletion", "1"}});
        if (isAtLeast({0, 9, 12, 5})) Add(root, {{"allowCameraUpload", "1"}});
        Add(root, account());
        if (isAtLeast({0, 9, 13, 0}))  // older versions do not have these attributes
            for (const char* kind : {"Photo", "Video", "Audio", "Subtitles"})
                Add(root, {{("transcoder" + QByteArray(kind)).constData(), "1"}});
        if (isAtLeast({0, 9, 17, 0})) Add(root, {{"streamingBrainVersion", "2"}, {"photoAutoTag", "1"}});
        if (isAtLeast({0, 9, 13, 0})) Add(root.append_child("Directory"), {{"key", "hubs"}, {"title", "hubs"}});
        for (const char* key : {"library", "playlists", "playQueues", "search"})
            Add(root.append_child("Directory"), {{"key", key}, {"title", key}});
        return Answer(document);
    });
    server.On("/security/token", [](const HttpRequest& request) {
        return Answer(request, {}, {{"token", "transient-0ddba11c-afe5-4ca1-ab1e-000000000001"}});
    });
}

/// The attributes with which a list describes the section or item that it belongs to.
Attributes Heading(Item around, const Items& items) {
    const Item section = SectionOf(around);
    Attributes heading = {{"librarySectionID", Text(section, "key")},
                          {"librarySectionTitle", Text(section, "title")},
                          {"librarySectionUUID", Text(section, "uuid")},
                          {"viewGroup", items.empty() ? "" : Text(items.front(), "type")},
                          {"allowSync", "1"}};
    for (const char* name : {"art", "thumb", "theme", "summary"}) heading.emplace_back(name, Text(around, name));
    if (around == section) {
        heading.emplace_back("title1", Text(section, "title"));
    } else {
        heading.insert(heading.end(), {{"title1", Text(around.parent(), "title")},
                                       {"title2", Text(around, "title")},
                                       {"key", Text(around, "ratingKey")},
                                       {"parentIndex", Text(around, "index")},
                                       {"parentTitle", Text(around, "title")},
                                       {"parentYear", Text(around, "year")}});
    }
    return heading;
}

/// A container of directories, each with its attributes.
HttpAnswer Directories(const std::vector<Attributes>& directories, const Attributes& container = {}) {
    pugi::xml_document document;
    pugi::xml_node root = AppendContainer(document, container);
    Add(root, {{"size", Number(qint64(directories.size()))}});
    for (const Attributes& directory : directories) Add(root.append_child("Directory"), directory);
    return Answer(document);
}

/// The content of a folder on the server's disk: films lie in a folder for each decade, episodes and tracks in folders
/// named after their parents.
HttpAnswer Folder(Library& library, const HttpRequest& request) {
    const QByteArray place = "/library/sections/" + request.wildcards[0];
    const QByteArray parent = Address(request.target).Value("parent");
    const Item section = library.Section(request.wildcards[0]);
    const bool hasFilms = Text(section, "type") == "movie";
    const Item around = hasFilms || parent.isEmpty() ? section : library.Find(parent);
    const Items items = library.ItemsAt(request.target);
    std::map<QByteArray, QByteArray> folders;  // values for "parent", by title
    for (Item item : items) {
        if (!hasFilms && item.name() == std::string_view("Directory"))
            folders[Text(item, "title")] = Text(item, "ratingKey");
        const QByteArray decade = hasFilms && parent.isEmpty() ? FilterValues(item, "decade").front() : QByteArray();
        if (!decade.isEmpty()) folders[decade + 's'] = decade;
    }
    if (folders.empty()) return Answer(request, items, Heading(around, items));
    std::vector<Attributes> directories;
    for (const auto& [title, key] : folders)
        directories.push_back({{"key", place + "/folder?parent=" + key}, {"title", title}});
    return Directories(directories, Heading(around, {}));
}

void ServeSections(HttpServer& server, Shared library) {
    const auto answer = [](const Items& sections) {
        pugi::xml_document document;
        pugi::xml_node root = AppendContainer(document, {{"size", Number(qint64(sections.size()))}});
        for (Item section : sections) {
            pugi::xml_node element = root.append_child("Directory");
            Add(element, {{"allowSync", "1"}, {"filters", "1"}, {"refreshing", "0"}, {"language", "en"}});
            for (const auto& attribute : section.attributes()) element.append_copy(attribute);
            Add(element.append_child("Location"), {{"id", Text(section, "key") + '1'}, {"path", "/media"}});
        }
        return Answer(document);
    };
    for (const char* route : {"/library/sections", "/library/sections/all"})
        server.On(route, [=](const HttpRequest&) {
            const auto sections = library->Root().children("Directory");
            return answer({sections.begin(), sections.end()});
        });
    server.On("POST /library/sections", [=](const HttpRequest& request) {
        const Address address(request.target);
        return answer({library->AddSection(address.Value("name"), address.Value("type"), address.Value("agent"))});
    });
    server.On("PUT /library/sections/*/prefs", HttpAnswer());
    const auto list = [=](const HttpRequest& request) {
        const Item section = library->Section(request.wildcards[0]);
        if (!section) return HttpAnswer{.status = 404};
        const Items items = library->ItemsAt(request.target);
        return Answer(request, items, Heading(section, items));
    };
    server.On("/library/sections/*/folder", [=](const HttpRequest& request) { return Folder(*library, request); });
    for (const char* name : {"all", "onDeck", "recentlyViewed", "recentlyViewedShows"})
        server.On(QString("/library/sections/*/%1").arg(name), list);
    for (const char* route : {"/library/onDeck", "/library/recentlyAdded"})
        server.On(route, [=](const HttpRequest& request) { return Answer(request, library->ItemsAt(request.target)); });

    // "…/firstCharacter?type=1" counts the letters of "…/all?type=1".
    server.On("/library/sections/*/firstCharacter", [=](const HttpRequest& request) {
        std::vector<std::pair<QByteArray, int>> letters;
        for (Item item : library->ItemsAt(QByteArray(request.target).replace("firstCharacter", "all"))) {
            const QByteArray title = Text(item, item.attribute("titleSort") ? "titleSort" : "title").toUpper();
            const QByteArray letter = title.isEmpty() || !std::isalpha(title[0]) ? "#" : title.left(1);
            if (letters.empty() || letters.back().first != letter) letters.emplace_back(letter, 0);
            ++letters.back().second;
        }
        std::vector<Attributes> directories;
        for (const auto& [letter, count] : letters)
            directories.push_back({{"key", letter.toPercentEncoding()}, {"title", letter}, {"size", Number(count)}});
        return Directories(directories);
    });
}

struct SortKind {
    const char *key, *title, *direction, *types;
};
constexpr SortKind sorts[] = {
    {"titleSort", "Title", "asc", "movie show episode artist album track photo"},
    {"addedAt", "Date added", "desc", "movie show episode artist album photo"},
    {"originallyAvailableAt", "Release date", "desc", "movie show episode album photo"},
    {"rating", "Rating", "desc", "movie show"},
    {"lastViewedAt", "Date viewed", "desc", "movie show episode artist album track"},
    {"duration", "Duration", "desc", "movie track"},
    {"mediaHeight", "Resolution", "desc", "movie"},
};

/// How a section's lists can be filtered and sorted.
void ServeChoices(HttpServer& server, Shared library) {
    const auto listed = [=](const HttpRequest& request) {
        const QByteArray type = Address(request.target).Value("type");
        return library->ItemsAt("/library/sections/" + request.wildcards[0] + "/all?type=" + type);
    };
    const auto isFor = [=](const char* types, const Items& items) {
        return !items.empty() && QByteArray(types).split(' ').contains(Text(items.front(), "type"));
    };
    server.On("/library/sections/*/filters", [=](const HttpRequest& request) {
        std::vector<Attributes> directories;
        const Items items = listed(request);
        for (const FilterKind& filter : filters)
            if (isFor(filter.types, items))
                directories.push_back({{"filter", filter.name},
                                       {"filterType", filter.isBoolean ? "boolean" : "string"},
                                       {"key", "/library/sections/" + request.wildcards[0] + '/' + filter.name},
                                       {"title", filter.title},
                                       {"type", "filter"}});
        return Directories(directories);
    });
    server.On("/library/sections/*/sorts", [=](const HttpRequest& request) {
        std::vector<Attributes> directories;
        const Items items = listed(request);
        for (const SortKind& sort : sorts)
            if (isFor(sort.types, items))
                directories.push_back({{"key", sort.key},
                                       {"descKey", QByteArray(sort.key) + ":desc"},
                                       {"defaultDirection", sort.direction},
                                       {"default", &sort == sorts ? "asc" : ""},
                                       {"title", sort.title}});
        return Directories(directories);
    });
    for (const FilterKind& filter : filters)
        server.On(QString("/library/sections/*/%1").arg(filter.name), [=](const HttpRequest& request) {
            std::set<QByteArray> values;
            for (Item item : listed(request))
                for (const QByteArray& value : FilterValues(item, filter.name)) values.insert(value);
            std::vector<Attributes> directories;
            for (const QByteArray& value : values)
                directories.push_back({{"key", value.toPercentEncoding()}, {"title", value}});
            return Directories(directories);
        });
}

/// The document of one item, with the extras, reviews and rows that are asked for.
HttpAnswer Details(Library& library, const HttpRequest& request) {
    const Address address(request.target);
    const Items items = library.ItemsAt(address.path);
    if (items.empty()) return {.status = 404};
    pugi::xml_document document;
    const Item section = SectionOf(items.front());
    pugi::xml_node root = AppendContainer(document, {{"size", Number(qint64(items.size()))},
                                                     {"librarySectionID", Text(section, "key")},
                                                     {"librarySectionTitle", Text(section, "title")},
                                                     {"librarySectionUUID", Text(section, "uuid")},
                                                     {"allowSync", "1"}});
    const ItemWriter writer(address, ItemWriter::Whole);
    for (Item item : items) {
        pugi::xml_node element = writer.Write(root, item);
        // The film's public web page, for people without access to this server.
        if (Text(item, "type") == "movie") Add(element, {{"url", "https://films.example/" + Text(item, "ratingKey")}});
        const auto add = [&](const char* name, const Items& children) {
            if (children.empty()) return;
            pugi::xml_node group = element.append_child(name);
            Add(group, {{"size", Number(qint64(children.size()))}});
            for (Item child : children) writer.Write(group, child);
        };
        if (address.IsSet("includeReviews"))
            for (Item review : item.children("Review")) element.append_copy(review);
        if (address.IsSet("includeExtras")) add("Extras", library.ItemsAt(address.path + "/extras"));
        if (address.IsSet("includeOnDeck") && Text(item, "type") == "show")
            add("OnDeck", library.ItemsAt(address.path + "/onDeck"));
        if (address.IsSet("includeRelated"))
            for (pugi::xml_node related = element.append_child("Related"); const Hub& hub : RelatedHubs(item))
                AddHub(library, related, hub, 10);
    }
    return Answer(document);
}

void ServeItems(HttpServer& server, Shared library) {
    server.On("GET /library/metadata/*", [=](const HttpRequest& request) { return Details(*library, request); });
    server.On("GET /library/metadata/*/*", [=](const HttpRequest& request) {
        const Item item = library->Find(request.wildcards[0]);
        if (!item) return HttpAnswer{.status = 404};
        const Items items = library->ItemsAt(request.target);
        return Answer(request, items, Heading(item, items));
    });
    server.On("DELETE /library/metadata/*", [=](const HttpRequest& request) {
        const Item item = library->Find(request.wildcards[0]);
        if (!item) return HttpAnswer{.status = 404};
        if (!IsFromOwner(request)) return HttpAnswer{.status = 403};
        library->Remove(item);
        return HttpAnswer();
    });
    server.On("/library/streams/*", [=](const HttpRequest& request) {
        pugi::xml_document document;
        AppendContainer(document, {{"size", "1"}}).append_copy(library->Find(request.wildcards[0]).child("Lyrics"));
        return Answer(document);
    });
}

/// The time by the clock that Tavu goes by, which a test may have set.
QByteArray Now() {
    const auto now = Async::Clock::Current().Now().time_since_epoch();
    return Number(std::chrono::floor<std::chrono::seconds>(now).count());
}

/// The attribute that has the position where an item was left. Tavu does not know that of songs: a server tells it only
/// in libraries whose owner wants that, as for audio books.
const char* PositionAttribute(Item item) { return Text(item, "type") == "track" ? "heardOffset" : "viewOffset"; }

/// Marking items as watched, rating them, and the progress that players report.
void ServeActions(HttpServer& server, Shared library, std::shared_ptr<PlayQueues> queues,
                  std::shared_ptr<Transcoder> transcoder) {
    const auto on = [&](const QString& route, const char* key, auto action) {
        server.On(route, [=](const HttpRequest& request) {
            const Address address(request.target);
            const Item item = library->Find(address.Value(key));
            if (!item) return HttpAnswer{.status = 404};
            action(item, address);
            return HttpAnswer();
        });
    };
    const auto setWatched = [=](Item item, bool isWatched) {
        const QByteArray now = Now();
        for (Item leaf : Leaves(item)) {
            library->Set(leaf, "viewCount", isWatched ? Number(leaf.attribute("viewCount").as_int() + 1) : "");
            library->Set(leaf, PositionAttribute(leaf), "");
            for (Item seen = leaf; isWatched && IsItem(seen); seen = seen.parent())
                library->Set(seen, "lastViewedAt", now);
        }
    };
    on("/:/scrobble", "key", [=](Item item, const Address&) { setWatched(item, true); });
    on("/:/unscrobble", "key", [=](Item item, const Address&) { setWatched(item, false); });
    on("/:/rate", "key", [=](Item item, const Address& address) {
        const QByteArray rating = address.Value("rating");
        library->Set(item, "userRating", rating.toDouble() > 0 ? rating : "");
    });
    server.On("/:/timeline", [=](const HttpRequest& request) {
        const Address address(request.target);
        const Item item = library->Find(address.Value("ratingKey"));
        if (!item) return HttpAnswer{.status = 404};
        queues->Follow(address);
        const int time = address.Value("time").toInt(), duration = item.attribute("duration").as_int();
        const bool isNews = item.attribute(PositionAttribute(item)) || !item.attribute("viewCount");
        if (duration && time > duration * 0.9) {
            if (isNews) setWatched(item, true);
        } else {
            library->Set(item, PositionAttribute(item), time ? Number(time) : "");
            library->Set(item, "lastViewedAt", Now());
        }
        return transcoder->AnswerTimeline(request);
    });
}

/// Executes "disturb?route=/library/parts/**&cutAfter=3000000": `HttpServer::Disturb` for people with curl.
void DisturbByHand(HttpServer& server, const Address& trouble) {
    if (trouble.query.empty()) return server.EndDisturbances();
    const auto number = [&](const char* name) {
        const QByteArray value = trouble.Value(name);
        return value.isEmpty() ? std::optional<qint64>() : value.toLongLong();
    };
    if (const auto after = number("cutBodyAfter")) return server.CutBodies(trouble.Value("route"), *after);
    server.Disturb(trouble.Value("route"), [=, status = number("status"), cutAfter = number("cutAfter"),
                                            late = number("late"), isDamaged = trouble.IsSet("damaged")](auto& answer) {
        if (status) answer = {.status = int(*status)};
        if (isDamaged) answer = {.body = QByteArray(1'000'000, '?')};
        answer.cutAfter = cutAfter;
        answer.late = std::chrono::milliseconds(late.value_or(0));
    });
}

}  // namespace

MediaServer::MediaServer(const Place& place, Traits traits)
    : HttpServer(place),
      traits_(std::move(traits)),
      studio_(std::make_shared<Studio>()),
      instructions_(std::make_shared<Instructions>()),
      syncLists_(std::make_shared<StandIn::SyncLists>()),
      uploads_(std::make_shared<StandIn::Uploads>()) {
    const auto library = std::make_shared<Library>(traits_.films, traits_.photos);
    const auto queues = std::make_shared<PlayQueues>(library, traits_.queueWindow);
    const auto transcoder = std::make_shared<Transcoder>(library, studio_, instructions_);
    const auto isClaimed = std::make_shared<std::atomic<bool>>(!traits_.registration);
    ServeIdentity(
        *this, [isClaimed] { return Attributes{{"myTavu", "1"}, {"myTavuSigninState", *isClaimed ? "ok" : "none"}}; });
    if (traits_.registration)
        On("POST /mytavu/claim", [this, isClaimed](const HttpRequest& request) {
            *isClaimed = traits_.registration(*this, Address(request.target).Value("token"));
            return *isClaimed ? HttpAnswer::Xml("<MediaContainer/>") : HttpAnswer{.status = 401};
        });
    ServeSections(*this, library);
    ServeChoices(*this, library);
    ServeItems(*this, library);
    ServeChannels(*this, library);
    ServeActions(*this, library, queues, transcoder);
    ServeFiles(*this, library, studio_);
    transcoder->Serve(*this);
    ServeHubs(*this, library);
    ServePlaylists(*this, library);
    if (QVersionNumber::fromString(Version()) >= QVersionNumber{0, 9, 9, 11}) queues->Serve(*this);
    ServePictures(*this, library);
    ServeSyncLists(*this, syncLists_, Identifier(),
                   ServeSyncTree(*this, Identifier(), library, syncLists_, instructions_, traits_.convertedFilm));
    ServeUploads(*this, library, uploads_);
    On("/instruct/**", [instructions = instructions_](const HttpRequest& request) {
        instructions->Give(request.target.mid(10));
        return HttpAnswer();
    });
    On("/instruct/lose-queues", [queues](const HttpRequest&) {
        queues->Lose();
        return HttpAnswer();
    });
    On("/instruct/disturb", [this](const HttpRequest& request) {
        DisturbByHand(*this, Address(request.target));
        return HttpAnswer();
    });
}

MediaServer::~MediaServer() { studio_->Close(); }

void MediaServer::Instruct(const QByteArray& instruction) { instructions_->Give(instruction); }

QByteArray MediaServer::Identifier() const {
    return QCryptographicHash::hash(Name(), QCryptographicHash::Sha1).toHex();
}

HttpHeaders MediaServer::Announcement() const {
    return {{"Content-Type", "tavu/media-server"},
            {"Name", Name()},
            {"Port", QByteArray::number(Url().port())},
            {"Resource-Identifier", Identifier()},
            {"Version", Version()}};
}

}  // namespace StandIn
