#include "AccountLists.h"

#include <algorithm>

namespace StandIn {

namespace {

pugi::xml_node AppendList(pugi::xml_document& document, const Attributes& attributes = {}) {
    pugi::xml_node root = AppendContainer(document, attributes);
    root.attribute("identifier").set_value("com.tavuapp.plugins.mytavu");
    return root;
}

QByteArray At(const QUrl& server, const QByteArray& path) {
    return server.resolved(QUrl::fromEncoded(path)).toEncoded();
}

}  // namespace

std::vector<AccountLists::Entry> AccountLists::MakeEntries() const {
    std::vector<Entry> entries;
    for (const auto& clip : library_.Root().select_nodes("//Extras/Video")) {
        const QByteArray key = Text(clip.node(), "ratingKey");  // media servers have the clip under the same key
        const auto number = entries.size() + 1;
        entries.push_back({.id = key.toInt(),
                           .list = number % 3 == 0 ? "recommendations" : "queue",
                           .link = "https://clips.example/" + key,
                           .clip = clip.node(),
                           .isWatched = number == 2});
    }
    return entries;
}

int AccountLists::Add(const QByteArray& link) {
    const int id = entries_.empty() ? 1 : entries_.back().id + 1;
    const QByteArray films = "https://films.example/";  // the pages of the films on a media server
    entries_.push_back({.id = id,
                        .list = "queue",
                        .link = link,
                        .clip = link.startsWith(films) ? library_.Find(link.mid(films.size())) : Item()});
    return id;
}

void AccountLists::Write(pugi::xml_node list, const Entry& entry) const {
    pugi::xml_node video =
        entry.clip ? ItemWriter(Address({}), ItemWriter::Whole).Write(list, entry.clip) : list.append_child("Video");
    for (const char* name :
         {"key", "ratingKey", "type", "librarySectionID", "librarySectionTitle", "librarySectionUUID", "extraType"})
        video.remove_attribute(name);
    StandIn::Add(video, {{"key", "/tms/playlists/items/" + Number(entry.id)},
                         {"id", Number(entry.id)},
                         {"ratingKey", entry.link},
                         {"url", entry.link},
                         {"type", "clip"},
                         {"sourceTitle", "clips.example"},
                         {"viewCount", entry.isWatched ? "1" : ""},
                         {"recommender", entry.list == "queue" ? "" : "Ada"}});
    if (!entry.clip) return StandIn::Add(video, {{"title", entry.link}});
    for (const char* name : {"thumb", "art"})
        if (auto picture = video.attribute(name)) picture.set_value(At(pictures, picture.value()).constData());
    for (const auto& part : video.select_nodes("Media/Part")) {
        auto key = part.node().attribute("key");
        key.set_value(At(files, key.value()).constData());
    }
}

HttpAnswer AccountLists::List(const HttpRequest& request, const QByteArray& name, const QByteArray& view) const {
    std::vector<const Entry*> wanted;
    for (const Entry& entry : entries_)
        if (entry.list == name && entry.HasVideo() && (view == "all" || entry.isWatched == (view == "watched")))
            wanted.push_back(&entry);
    const std::size_t begin = std::min<std::size_t>(request.Header("X-Tavu-Container-Start").toUInt(), wanted.size());
    const QByteArray size = request.Header("X-Tavu-Container-Size");
    const std::size_t end = size.isEmpty() ? wanted.size() : std::min(begin + size.toUInt(), wanted.size());
    pugi::xml_document document;
    pugi::xml_node root = AppendList(document, {{"totalSize", Number(qint64(wanted.size()))},
                                                {"offset", Number(qint64(begin))},
                                                {"size", Number(qint64(end - begin))}});
    for (std::size_t i = begin; i < end; ++i) Write(root, *wanted[i]);
    return Answer(document);
}

HttpAnswer AccountLists::Describe(int id) const {
    pugi::xml_document document;
    const pugi::xml_node root = AppendList(document);
    const auto entry = std::ranges::find(entries_, id, &Entry::id);
    if (entry != entries_.end() && entry->HasVideo()) Write(root, *entry);
    return Answer(document);
}

void AccountLists::SetWatched(const QByteArray& link, bool isWatched) {
    for (Entry& entry : entries_)
        if (entry.link == link) entry.isWatched = isWatched;
}

bool AccountLists::Remove(int id) {
    return std::erase_if(entries_, [id](const Entry& entry) { return entry.id == id; }) > 0;
}

}  // namespace StandIn
