#include "Documents.h"

#include "Files.h"

#include <algorithm>
#include <cstring>

namespace StandIn {

namespace {

/// Attributes of the library's elements that only the server itself reads.
constexpr const char* ownAttributes[] = {"resolution", "files", "bitrate", "content", "file", "source"};

/// Attributes that an item repeats from its ancestors: the name there, then the name in a child and in a grandchild.
constexpr const char* inherited[][3] = {
    {"ratingKey", "parentRatingKey", "grandparentRatingKey"},
    {"title", "parentTitle", "grandparentTitle"},
    {"thumb", "parentThumb", "grandparentThumb"},
    {"theme", "parentTheme", "grandparentTheme"},
    {"art", "art", "grandparentArt"},
    {"index", "parentIndex", nullptr},
    {"year", "parentYear", nullptr},
    {"studio", nullptr, "grandparentStudio"},
    {"contentRating", nullptr, "grandparentContentRating"},
};

bool IsNamed(Item element, const char* name) { return std::strcmp(element.name(), name) == 0; }

struct Printer : pugi::xml_writer {
    void write(const void* data, std::size_t size) override {
        bytes.append(static_cast<const char*>(data), qsizetype(size));
    }
    QByteArray bytes;
};

void AddAncestor(Item element, Item ancestor, int generation) {
    for (const auto& names : inherited)
        if (const char* name = names[generation]; name && !element.attribute(name))
            Add(element, {{name, Text(ancestor, names[0])}});
    const char* key = generation == 1 ? "parentKey" : "grandparentKey";
    Add(element, {{key, "/library/metadata/" + Text(ancestor, "ratingKey")}});
}

/// The trailer of a film, or the music video of a track.
Item PrimaryExtraOf(Item item) {
    if (Text(item, "type") != "track") return item.child("Extras").find_child_by_attribute("extraType", "1");
    const Item artist = item.parent().parent();
    return artist.child("Extras").find_child_by_attribute("title", Text(item, "title").constData());
}

}  // namespace

QByteArray Number(qint64 number) { return QByteArray::number(number); }

void Add(pugi::xml_node element, const Attributes& attributes) {
    for (const auto& [name, value] : attributes)
        if (!value.isEmpty()) element.append_attribute(name).set_value(value.constData());
}

pugi::xml_node AppendContainer(pugi::xml_document& document, const Attributes& attributes) {
    pugi::xml_node root = document.append_child("MediaContainer");
    Add(root, {{"identifier", "com.tavuapp.plugins.library"},
               {"mediaTagPrefix", "/system/bundle/media/flags/"},
               {"mediaTagVersion", "1425059000"}});
    Add(root, attributes);
    return root;
}

ItemWriter::ItemWriter(const Address& address, Detail detail)
    : excluded_(address.Value("excludeFields").split(',')), detail_(detail) {}

pugi::xml_node ItemWriter::Write(pugi::xml_node parent, Item item) const {
    const bool isDirectory = IsNamed(item, "Directory"), isPlaylist = IsNamed(item, "Playlist");
    const QByteArray key = Text(item, "ratingKey");
    pugi::xml_node element = parent.append_child(item.name());
    Add(element, {{"key", isPlaylist    ? "/playlists/" + key + "/items"
                          : isDirectory ? "/library/metadata/" + key + "/children"
                                        : "/library/metadata/" + key}});
    for (const auto& attribute : item.attributes()) {
        const auto isThis = [&](const char* name) { return std::strcmp(name, attribute.name()) == 0; };
        if (!std::ranges::any_of(ownAttributes, isThis) && !excluded_.contains(attribute.name()))
            element.append_copy(attribute);
    }
    if (isPlaylist) {
        Add(element, {{"type", "playlist"}, {"smart", item.attribute("content") ? "1" : "0"}});
        return element;
    }

    const Item section = SectionOf(item), around = item.parent();
    Add(element, {{"librarySectionID", Text(section, "key")},
                  {"librarySectionTitle", Text(section, "title")},
                  {"librarySectionUUID", Text(section, "uuid")}});
    if (IsItem(around)) AddAncestor(element, around, 1);
    if (IsItem(around) && IsItem(around.parent())) AddAncestor(element, around.parent(), 2);
    if (!element.attribute("thumb")) Add(element, {{"thumb", Text(element, "parentThumb")}});
    if (Text(item, "type") == "season")
        Add(element, {{"grandparentStudio", Text(around, "studio")},
                      {"grandparentContentRating", Text(around, "contentRating")}});
    if (const Item video = PrimaryExtraOf(item))
        Add(element, {{"primaryExtraKey", "/library/metadata/" + Text(video, "ratingKey")}});

    if (isDirectory) {
        const Items leaves = Leaves(item);
        const auto watched = std::ranges::count_if(leaves, [](Item leaf) { return bool(leaf.attribute("viewCount")); });
        Add(element, {{"childCount", Number(std::ranges::count_if(item.children(), IsItem))},
                      {"leafCount", Number(qint64(leaves.size()))},
                      {"viewedLeafCount", Number(watched)}});
    } else {
        AddMedia(element, item, detail_);
    }
    int people = 0;
    for (Item tag : item.children()) {
        if (IsItem(tag) || tag.first_child() || IsNamed(tag, "Review") || IsNamed(tag, "Choice")) continue;
        if (IsNamed(tag, "Role") && ++people > 3 && detail_ == Listed) continue;
        element.append_copy(tag);
    }
    return element;
}

HttpAnswer Answer(const pugi::xml_document& document) {
    Printer text;
    document.save(text, "", pugi::format_raw);
    return HttpAnswer::Xml(std::move(text.bytes));
}

HttpAnswer Answer(const HttpRequest& request, const Items& items, const Attributes& container) {
    const std::size_t begin = std::min<std::size_t>(request.Header("X-Tavu-Container-Start").toUInt(), items.size());
    std::size_t size = items.size() - begin;
    pugi::xml_document document;
    pugi::xml_node root = AppendContainer(document);
    if (request.HasHeader("X-Tavu-Container-Size")) {
        size = std::min<std::size_t>(request.Header("X-Tavu-Container-Size").toUInt(), size);
        Add(root, {{"totalSize", Number(qint64(items.size()))}, {"offset", Number(qint64(begin))}});
    }
    Add(root, {{"size", Number(qint64(size))}});
    Add(root, container);

    // One tree of 50,000 items would take seconds and hundreds of megabytes.
    HttpAnswer answer = Answer(document);
    Printer text;
    text.bytes = answer.body.chopped(2) + '>';
    const ItemWriter writer{Address(request.target)};
    for (std::size_t i = begin; i < begin + size; ++i) {
        pugi::xml_document item;
        writer.Write(item, items[i]).print(text, "", pugi::format_raw);
    }
    answer.body = text.bytes + "</MediaContainer>";
    return answer;
}

}  // namespace StandIn
