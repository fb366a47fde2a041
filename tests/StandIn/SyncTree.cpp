#include "SyncTree.h"

#include <algorithm>
#include <set>

namespace StandIn {

namespace {

/// Their names in the tree, and where the library has them.
struct SectionList {
    const char *name, *title, *list;
};
constexpr SectionList sectionLists[] = {{"all", "All", "all"},
                                        {"recentlyAdded", "Recently Added", "all?sort=addedAt:desc"},
                                        {"newest", "Recently Released", "all?sort=originallyAvailableAt:desc"},
                                        {"albums", "By Album", "all?type=9"}};

/// What may be played of an item of the list, and how much of it the user wants.
Items Wanted(Library& library, const SyncLists::Item& wish) {
    // "library://<uuid>/directory/%2Flibrary%2Fmetadata%2F7%2Fchildren"
    const QByteArray uri = QByteArray::fromPercentEncoding(wish.Wish("Location/uri"));
    const QByteArray path = QByteArray::fromPercentEncoding(uri.mid(uri.indexOf('/', 10)));
    const Items around = library.ItemsAt(path.mid(path.indexOf("/library")));
    Items leaves;
    for (Item item : around) std::ranges::copy(Leaves(item), std::back_inserter(leaves));
    if (wish.Wish("Policy/unwatched") == "1")
        std::erase_if(leaves, [](Item item) { return item.attribute("viewCount").as_int() > 0; });
    const int count = wish.Wish("Policy/value").toInt();
    if (wish.Wish("Policy/scope") == "count" && count < int(leaves.size())) leaves.resize(std::size_t(count));
    return leaves;
}

/// For one device: which playable items it wants, and for which wish.
std::map<Item, int> WantedBy(Library& library, const SyncLists& lists, const QByteArray& device) {
    std::map<Item, int> wanted;
    for (const auto& wish : lists.Items(device))
        for (Item item : Wanted(library, wish)) wanted.emplace(item, wish.id);
    return wanted;
}

/// All addresses in the document lead into the device's tree; what stands for files says how far the server is.
void Adapt(pugi::xml_node element, const QByteArray& root, const std::map<QByteArray, int>& wishes,
           const std::set<QByteArray>& downloaded, qint64 convertedFilm) {
    for (auto attribute : element.attributes())
        if (attribute.value()[0] == '/') attribute.set_value((root + attribute.value()).constData());
    if (element.name() == std::string_view("Part")) {
        const QByteArray id = Text(element, "id");
        const auto wish = wishes.find(Text(element.parent().parent(), "ratingKey"));
        const bool isThere = downloaded.contains(id);
        if (element.parent().attribute("videoCodec"))
            element.attribute("size").set_value(std::min(element.attribute("size").as_llong(), convertedFilm));
        if (wish != wishes.end())
            Add(element, {{"syncId", id},
                          {"syncItemId", Number(wish->second)},
                          {"transcodeState", isThere ? "transcodedComplete" : "transcoded"}});
    }
    for (pugi::xml_node child : element.children()) Adapt(child, root, wishes, downloaded, convertedFilm);
}

class Beginning : public HttpContent, public Async::Object {
public:
    Beginning(std::shared_ptr<HttpContent> whole, qint64 size) : whole_(std::move(whole)), size_(size) {}

    Async::Task<std::optional<qint64>> SizeAsync(std::stop_token) override { co_return size_; }
    Async::Task<QByteArray> ReadAsync(qint64 position, qint64 limit, std::stop_token token) override {
        return whole_->ReadAsync(position, std::min(limit, size_ - position), token);
    }

private:
    const std::shared_ptr<HttpContent> whole_;
    const qint64 size_;
};

}  // namespace

void ServeSyncTree(HttpServer& server, std::shared_ptr<Library> library, std::shared_ptr<SyncLists> lists,
                   qint64 convertedFilm) {
    const auto downloaded = std::make_shared<std::map<QByteArray, std::set<QByteArray>>>();  // parts, by device
    server.On("GET /sync/*/*", [](const HttpRequest& request) {
        pugi::xml_document document;
        pugi::xml_node root = AppendContainer(document, {{"size", "1"}});
        Add(root.append_child("Directory"), {{"key", request.Path() + "/library/sections"}, {"title", "Library"}});
        return Answer(document);
    });
    server.On("GET /sync/*/*/**", [=, &server](const HttpRequest& request) {
        const QByteArray device = request.wildcards[0], root = "/sync/" + device + '/' + request.wildcards[1];
        HttpRequest inner = request;
        inner.target = request.target.mid(root.size());
        HttpAnswer answer = server.Ask(inner);
        pugi::xml_document document;
        if (answer.content && inner.Path().endsWith(".mkv"))
            answer.content = Async::Make<Beginning>(answer.content, convertedFilm);
        if (answer.content || !answer.file.isEmpty() || !document.load_string(answer.body.constData())) return answer;

        const auto wanted = WantedBy(*library, *lists, device);
        std::map<QByteArray, int> wishes;
        for (const auto& [item, wish] : wanted) wishes.emplace(Text(item, "ratingKey"), wish);
        const auto isWanted = [&](Item element) {
            const QByteArray key = Text(element, "ratingKey");
            const Items leaves = key.isEmpty() ? library->ItemsAt("/library/sections/" + Text(element, "key") + "/all")
                                               : Items{library->Find(key)};
            return std::ranges::any_of(wanted, [&](const auto& leaf) {
                return std::ranges::any_of(leaves, [&](Item item) {
                    for (Item above = leaf.first; above; above = above.parent())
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
        Adapt(container, root, wishes, (*downloaded)[device], convertedFilm);
        return Answer(document);
    });
    // Like a small server, the tree has a list for each order of a section.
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
        (*downloaded)[request.wildcards[0]].insert(request.wildcards[2]);
        return HttpAnswer();
    });
}

}  // namespace StandIn
