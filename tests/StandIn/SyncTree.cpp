#include "SyncTree.h"

#include "Files.h"

#include <algorithm>

namespace StandIn {

namespace {

/// A list of a section: its name in the sync tree, and its address in the library.
struct SectionList {
    const char *name, *title, *list;
};
constexpr SectionList sectionLists[] = {{"all", "All", "all"},
                                        {"recentlyAdded", "Recently Added", "all?sort=addedAt:desc"},
                                        {"newest", "Recently Released", "all?sort=originallyAvailableAt:desc"},
                                        {"albums", "By Album", "all?type=9"}};

/// The playable items that belong to a sync item, filtered and limited by its policy.
Items Wanted(Library& library, const SyncLists::Item& syncItem) {
    // "library://<uuid>/directory/%2Flibrary%2Fmetadata%2F7%2Fchildren"
    const QByteArray uri = QByteArray::fromPercentEncoding(syncItem.Option("Location/uri"));
    const QByteArray path = QByteArray::fromPercentEncoding(uri.mid(uri.indexOf('/', 10)));
    const Items around = library.ItemsAt(path.mid(path.indexOf("/library")));
    Items leaves;
    for (Item item : around) std::ranges::copy(Leaves(item), std::back_inserter(leaves));
    if (syncItem.Option("Policy/unwatched") == "1")
        std::erase_if(leaves, [](Item item) { return item.attribute("viewCount").as_int() > 0; });
    const int count = syncItem.Option("Policy/value").toInt();
    if (syncItem.Option("Policy/scope") == "count" && count < int(leaves.size())) leaves.resize(std::size_t(count));
    return leaves;
}

/// The progress of the server with one playable item.
struct Preparation {
    Item item;
    int syncItemId = 0;
    QByteArray quality;   // as the user has chosen it
    double progress = 1;  // from 0 to 1
    bool hasFailed = false;
    bool isDownloaded = false;

    const char* State() const {
        return isDownloaded    ? "transcodedComplete"
               : hasFailed     ? "failed"
               : progress >= 1 ? "transcoded"
               : progress > 0  ? "transcoding"
                               : "pending";
    }
};
using Preparations = std::vector<Preparation>;

/// Prepares the files of all sync items, in simulated time, and knows which of them devices have downloaded.
struct SyncServer {
    std::shared_ptr<Library> library;
    std::shared_ptr<SyncLists> lists;
    std::shared_ptr<Instructions> instructions;
    QByteArray identifier;
    qint64 convertedFilm = 0;
    std::map<QByteArray, std::map<QByteArray, QByteArray>> downloaded = {};  // qualities by item, by device

    Preparations Prepare(const SyncLists::Item& syncItem) const {
        const Address pace = instructions->Take("conversion");
        const double seconds = pace.Value("seconds").toDouble();
        const std::chrono::duration<double> age = std::chrono::steady_clock::now() - syncItem.addedAt;
        const auto there = downloaded.find(syncItem.device);
        const QByteArray quality = syncItem.Option("MediaSettings/videoQuality");
        const auto isThere = [&](const QByteArray& key) {
            if (there == downloaded.end()) return false;
            const auto file = there->second.find(key);
            return file != there->second.end() && file->second == quality;
        };
        Preparations preparations;
        for (Item leaf : Wanted(*library, syncItem)) {
            const QByteArray key = Text(leaf, "ratingKey");
            const double done = seconds > 0 ? age.count() / seconds - double(preparations.size()) : 1;
            preparations.push_back({.item = leaf,
                                    .syncItemId = syncItem.id,
                                    .quality = quality,
                                    .progress = std::clamp(done, 0.0, 1.0),
                                    .hasFailed = done >= 1 && key == pace.Value("fails"),
                                    .isDownloaded = isThere(key)});
        }
        return preparations;
    }

    /// The items that this device syncs, by their keys.
    std::map<QByteArray, Preparation> WantedBy(const QByteArray& device) const {
        std::map<QByteArray, Preparation> wanted;
        for (const auto& syncItem : lists->Items(device))
            for (const auto& preparation : Prepare(syncItem))
                wanted.emplace(Text(preparation.item, "ratingKey"), preparation);
        return wanted;
    }

    void UpdateStatus() {
        for (auto& [device, files] : downloaded) {  // a file that is wanted again later is converted again
            const auto wanted = WantedBy(device);
            std::erase_if(files, [&](const auto& file) { return !wanted.contains(file.first); });
        }
        for (const auto& syncItem : lists->Items()) {
            const Preparations preparations = Prepare(syncItem);
            const auto count = [&](const auto& is) { return qint64(std::ranges::count_if(preparations, is)); };
            const qint64 all = qint64(preparations.size());
            const qint64 complete = count([](const Preparation& each) { return each.progress >= 1; });
            const qint64 failed = count([](const Preparation& each) { return each.hasFailed; });
            const qint64 downloads = count([](const Preparation& each) { return each.isDownloaded; });
            lists->Change(syncItem.id, [&](auto& item) {
                item.found = {{"state", complete == all ? "complete" : "processing"},
                              {"itemsCount", Number(all)},
                              {"itemsCompleteCount", Number(complete)},
                              {"itemsSuccessfulCount", Number(complete - failed)},
                              {"itemsReadyCount", Number(complete - failed - downloads)},
                              {"itemsDownloadedCount", Number(downloads)}};
            });
        }
    }
};

/// Describes the small files that the server makes of a film for devices.
void DescribeConverted(pugi::xml_node media, const Library& library) {
    for (pugi::xml_node element : media.children("Part")) {
        const MediaPart part(library, Text(element, "id"));
        const Footage footage = part.AsConverted();
        element.attribute("size").set_value(FilmSize(footage, part.Duration()));
        const auto describe = [&](pugi::xml_node described, const char* codec) {
            described.attribute(codec).set_value(footage.codec.constData());
            described.attribute("width").set_value(footage.size.width());
            described.attribute("height").set_value(footage.size.height());
            described.attribute("bitrate").set_value(footage.bitrate);
        };
        describe(media, "videoCodec");
        describe(element.find_child_by_attribute("Stream", "streamType", "1"), "codec");
        media.attribute("videoResolution").set_value("240");
    }
}

/// Adapts a document for the sync tree of a device: all addresses lead into that tree, and the parts tell how far their
/// conversion is.
void Adapt(pugi::xml_node element, const QByteArray& root, const std::map<QByteArray, Preparation>& wanted,
           const SyncServer& sync) {
    if (element.name() == std::string_view("Media") && element.attribute("videoCodec") && !sync.convertedFilm)
        DescribeConverted(element, *sync.library);
    if (element.name() == std::string_view("Media"))  // a device gets one version
        while (pugi::xml_node other = element.next_sibling("Media")) element.parent().remove_child(other);
    for (auto attribute : element.attributes())
        if (attribute.value()[0] == '/') attribute.set_value((root + attribute.value()).constData());
    if (element.name() == std::string_view("Part")) {
        const QByteArray key = Text(element.parent().parent(), "ratingKey");
        if (element.parent().attribute("videoCodec") && sync.convertedFilm)
            element.attribute("size").set_value(std::min(element.attribute("size").as_llong(), sync.convertedFilm));
        if (const auto preparation = wanted.find(key); preparation != wanted.end())
            Add(element, {{"syncId", key},
                          {"syncItemId", Number(preparation->second.syncItemId)},
                          {"transcodeState", preparation->second.State()},
                          {"transcodeStateContext", preparation->second.hasFailed ? "transcoderError" : ""}});
    }
    for (pugi::xml_node child : element.children()) Adapt(child, root, wanted, sync);
}

class TruncatedContent : public HttpContent, public Async::Object {
public:
    TruncatedContent(std::shared_ptr<HttpContent> whole, qint64 size) : whole_(std::move(whole)), size_(size) {}

    Async::Task<std::optional<qint64>> SizeAsync(std::stop_token token) override {
        co_return std::min(size_, (co_await whole_->SizeAsync(token)).value_or(size_));
    }
    Async::Task<QByteArray> ReadAsync(qint64 position, qint64 limit, std::stop_token token) override {
        return whole_->ReadAsync(position, std::min(limit, size_ - position), token);
    }

private:
    const std::shared_ptr<HttpContent> whole_;
    const qint64 size_;
};

/// The library's answer, reduced to the items that the device syncs.
HttpAnswer ServeTree(HttpServer& server, const SyncServer& sync, const HttpRequest& request) {
    const QByteArray root = "/sync/" + request.wildcards[0] + '/' + request.wildcards[1];
    HttpRequest inner = request;
    inner.target = request.target.mid(root.size());
    const bool isFilm = inner.Path().endsWith(".mkv");
    if (isFilm && !sync.convertedFilm) inner.target = inner.Path() + "?converted=1";
    HttpAnswer answer = server.Ask(inner);
    pugi::xml_document document;
    if (answer.content && isFilm && sync.convertedFilm)
        answer.content = Async::Make<TruncatedContent>(answer.content, sync.convertedFilm);
    if (answer.content || !answer.file.isEmpty() || !document.load_string(answer.body.constData())) return answer;

    const auto wanted = sync.WantedBy(request.wildcards[0]);
    const auto isWanted = [&](Item element) {
        const QByteArray key = Text(element, "ratingKey");
        const Items leaves = key.isEmpty() ? sync.library->ItemsAt("/library/sections/" + Text(element, "key") + "/all")
                                           : Items{sync.library->Find(key)};
        return std::ranges::any_of(wanted, [&](const auto& leaf) {
            return std::ranges::any_of(leaves, [&](Item item) {
                for (Item above = leaf.second.item; above; above = above.parent())
                    if (above == item) return true;
                return false;
            });
        });
    };
    pugi::xml_node container = document.document_element();
    for (pugi::xml_node child = container.first_child(); child;) {
        pugi::xml_node next = child.next_sibling();
        if (!isWanted(child)) container.remove_child(child);
        else if (inner.Path() == "/library/sections")
            child.attribute("key").set_value(("/library/sections/" + Text(child, "key")).constData());
        child = next;
    }
    container.remove_attribute("size");
    Add(container, {{"size", Number(std::distance(container.begin(), container.end()))}});
    Adapt(container, root, wanted, sync);
    return Answer(document);
}

}  // namespace

std::function<void()> ServeSyncTree(HttpServer& server, const QByteArray& identifier, std::shared_ptr<Library> library,
                                    std::shared_ptr<SyncLists> lists, std::shared_ptr<Instructions> instructions,
                                    qint64 convertedFilm) {
    const auto sync = std::make_shared<SyncServer>(SyncServer{library, lists, instructions, identifier, convertedFilm});
    server.On("GET /sync/*/*", [](const HttpRequest& request) {
        pugi::xml_document document;
        pugi::xml_node root = AppendContainer(document, {{"size", "1"}});
        Add(root.append_child("Directory"), {{"key", request.Path() + "/library/sections"}, {"title", "Library"}});
        return Answer(document);
    });
    server.On("GET /sync/*/*/**",
              [=, &server](const HttpRequest& request) { return ServeTree(server, *sync, request); });
    // A section of the sync tree has no filters and sorts, but one list for each order.
    server.On("GET /sync/*/*/library/sections/*", [=](const HttpRequest& request) {
        const bool isMusic = Text(library->Section(request.wildcards[2]), "type") == "artist";
        pugi::xml_document document;
        pugi::xml_node root = AppendContainer(document, {{"content", "secondary"}});
        for (const auto& [name, title, list] : sectionLists)
            if (isMusic || name != std::string_view("albums"))
                Add(root.append_child("Directory"), {{"key", request.Path() + '/' + name}, {"title", title}});
        return Answer(document);
    });
    for (const auto& [name, title, list] : sectionLists)
        if (name != std::string_view(list))
            server.On(QString("GET /sync/*/*/library/sections/*/%1").arg(name),
                      [list = QByteArray(list), &server](HttpRequest request) {
                          request.target = request.Path().left(request.Path().lastIndexOf('/') + 1) + list;
                          return server.Ask(request);
                      });
    server.On("PUT /sync/*/*/files/*/downloaded", [=](const HttpRequest& request) {
        const auto& [device, key] = std::pair(request.wildcards[0], request.wildcards[2]);
        const auto wanted = sync->WantedBy(device);
        const auto file = wanted.find(key);
        if (file == wanted.end()) return HttpAnswer{.status = 404};
        sync->downloaded[device][key] = file->second.quality;
        return HttpAnswer();
    });
    server.On("GET /sync/items/*", [=](const HttpRequest& request) {
        const auto syncItems = lists->Items();
        const auto syncItem = std::ranges::find(syncItems, request.wildcards[0].toInt(), &SyncLists::Item::id);
        if (syncItem == syncItems.end()) return HttpAnswer{.status = 404};
        pugi::xml_document document;
        pugi::xml_node root = AppendContainer(document);
        std::map<QByteArray, Preparation> wanted;
        for (const auto& preparation : sync->Prepare(*syncItem)) {
            ItemWriter{Address(request.target)}.Write(root, preparation.item);
            wanted.emplace(Text(preparation.item, "ratingKey"), preparation);
        }
        Adapt(root, "/sync/" + syncItem->device + '/' + identifier, wanted, *sync);
        return Answer(document);
    });
    server.On("GET /sync/transcodeQueue", [=](const HttpRequest&) {
        pugi::xml_document document;
        pugi::xml_node root = AppendContainer(document);
        for (const auto& syncItem : lists->Items())
            for (const auto& preparation : sync->Prepare(syncItem))
                if (preparation.progress < 1)
                    Add(root.append_child("TranscodeJob"), {{"type", "transcode"},
                                                            {"syncItemId", Number(syncItem.id)},
                                                            {"ratingKey", Text(preparation.item, "ratingKey")},
                                                            {"title", Text(preparation.item, "title")},
                                                            {"progress", Number(qint64(preparation.progress * 100))},
                                                            {"partIndex", "0"},
                                                            {"partCount", "1"}});
        return Answer(document);
    });
    return [sync] { sync->UpdateStatus(); };
}

}  // namespace StandIn
