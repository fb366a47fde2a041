#include "Lists.h"

#include "Documents.h"

#include <algorithm>
#include <random>

namespace StandIn {

namespace {

// A playlist or play queue is an element with an <Entry> for each of its items.

/// Play queues are forgotten with the server.
struct ListState {
    std::shared_ptr<Library> library;
    pugi::xml_document queues;
    int queueCount = 0;
};

Item FindEntry(Item list, const QByteArray& id) { return list.find_child_by_attribute("Entry", "id", id.constData()); }

/// The playable items that "library://<section>/directory/<address>" names.
Items ItemsOf(Library& library, const QByteArray& uri) {
    Items leaves;
    for (Item item : library.ItemsAt(uri.mid(uri.indexOf("/directory/") + 11).percentDecoded()))
        std::ranges::copy(Leaves(item), std::back_inserter(leaves));
    return leaves;
}

/// Behind `place`, or at the end.
void Insert(Item list, const Items& items, Item place = {}) {
    int id = 0;
    for (Item entry : list.children("Entry")) id = std::max(id, entry.attribute("id").as_int());
    for (Item item : items) {
        const Item entry = place ? list.insert_child_after("Entry", place) : list.append_child("Entry");
        Add(entry, {{"id", Number(++id)}, {"item", Text(item, "ratingKey")}});
        if (place) place = entry;
    }
}

/// "…/items/7/move?after=3", or to the front.
void Move(Item list, const HttpRequest& request) {
    const Item entry = FindEntry(list, request.wildcards.value(1));
    const Item place = FindEntry(list, Address(request.target).Value("after"));
    if (place) list.insert_move_after(entry, place);
    else list.prepend_move(entry);
}

/// A shuffled queue begins with the item that was selected.
void Shuffle(Item queue, bool isShuffled) {
    const auto children = queue.children("Entry");
    Items entries(children.begin(), children.end());
    const auto id = [](Item entry) { return entry.attribute("id").as_int(); };
    std::ranges::sort(entries, {}, id);
    if (isShuffled) {
        std::ranges::shuffle(entries, std::mt19937(queue.attribute("id").as_uint()));
        const int selected = queue.attribute("selected").as_int();
        std::ranges::partition(entries, [&](Item entry) { return id(entry) == selected; });
    }
    for (Item entry : entries) queue.append_move(entry);
    queue.attribute("shuffled").set_value(isShuffled);
}

HttpAnswer AnswerEntries(Library& library, Item list, const char* idName, const Attributes& container) {
    pugi::xml_document document;
    const Item root = AppendContainer(document, container);
    const ItemWriter writer{Address({})};
    int size = 0;
    for (Item entry : list.children("Entry")) {
        const Item item = library.Find(Text(entry, "item"));
        if (!item) continue;  // deleted since
        Add(writer.Write(root, item), {{idName, Text(entry, "id")}});
        ++size;
    }
    Add(root, {{"size", Number(size)}});
    return Answer(document);
}

HttpAnswer AnswerQueue(Library& library, Item queue) {
    const auto entries = queue.children("Entry");
    return AnswerEntries(library, queue, "playQueueItemID",
                         {{"playQueueID", Text(queue, "id")},
                          {"playQueueVersion", Text(queue, "version")},
                          {"playQueueSelectedItemID", Text(queue, "selected")},
                          {"playQueueShuffled", Text(queue, "shuffled")},
                          {"playQueueTotalCount", Number(std::distance(entries.begin(), entries.end()))}});
}

HttpAnswer CreateQueue(ListState& state, const HttpRequest& request) {
    const Address address(request.target);
    const QByteArray playlist = address.Value("playlistID");
    Items items = playlist.isEmpty() ? ItemsOf(*state.library, address.Value("uri"))
                                     : state.library->ItemsAt("/playlists/" + playlist + "/items");
    QByteArray first = address.Value("key").split('/').value(3);
    if (address.IsSet("continuous") && items.size() == 1 && Text(items[0], "type") == "episode") {
        first = Text(items[0], "ratingKey");
        items = Leaves(items[0].parent().parent());  // the whole show
    }
    Item queue = state.queues.append_child("PlayQueue");
    Insert(queue, items);
    const Item selected = queue.find_child_by_attribute("Entry", "item", first.constData());
    Add(queue,
        {{"id", Number(++state.queueCount)}, {"version", "1"}, {"shuffled", "0"}, {"selected", Text(selected, "id")}});
    if (address.IsSet("shuffle")) Shuffle(queue, true);
    if (!selected) Add(queue, {{"selected", Text(queue.child("Entry"), "id")}});
    return AnswerQueue(*state.library, queue);
}

HttpAnswer AnswerPlaylist(Library& library, Item playlist, const HttpRequest& request) {
    const Attributes heading = {{"title", Text(playlist, "title")}, {"playlistType", Text(playlist, "playlistType")}};
    if (playlist.attribute("content")) return Answer(request, library.ItemsAt(Address(request.target).path), heading);
    return AnswerEntries(library, playlist, "playlistItemID", heading);
}

HttpAnswer CreatePlaylist(Library& library, const HttpRequest& request) {
    const Address address(request.target);
    const bool isSmart = address.IsSet("smart");
    Item playlist = library.Root().append_child("Playlist");
    const QByteArray uri = address.Value("uri");
    Add(playlist, {{"title", address.Value("title")}, {"playlistType", address.Value("type")}});
    if (isSmart) Add(playlist, {{"content", uri.mid(uri.indexOf("/directory/") + 11).percentDecoded()}});
    else Insert(playlist, ItemsOf(library, uri));
    library.Complete(playlist);
    library.Changed();
    return Answer(request, {playlist});
}

}  // namespace

void ServeLists(HttpServer& server, std::shared_ptr<Library> library) {
    const auto state = std::make_shared<ListState>();
    state->library = library;

    server.On("POST /playQueues", [state](const HttpRequest& request) { return CreateQueue(*state, request); });
    const auto onQueue = [&](const QString& route, auto change) {
        server.On(route, [state, change](const HttpRequest& request) {
            Item queue = state->queues.find_child_by_attribute("PlayQueue", "id", request.wildcards[0].constData());
            if (!queue) return HttpAnswer{.status = 404};
            change(*state->library, queue, request);
            if (request.method != "GET") queue.attribute("version").set_value(queue.attribute("version").as_int() + 1);
            return AnswerQueue(*state->library, queue);
        });
    };
    onQueue("GET /playQueues/*", [](Library&, Item, const HttpRequest&) {});
    onQueue("PUT /playQueues/*", [](Library& library, Item queue, const HttpRequest& request) {
        const Address address(request.target);
        const Item place = address.IsSet("next") ? FindEntry(queue, Text(queue, "selected")) : Item();
        Insert(queue, ItemsOf(library, address.Value("uri")), place);
    });
    onQueue("PUT /playQueues/*/shuffle", [](Library&, Item queue, const HttpRequest&) { Shuffle(queue, true); });
    onQueue("PUT /playQueues/*/unshuffle", [](Library&, Item queue, const HttpRequest&) { Shuffle(queue, false); });
    onQueue("PUT /playQueues/*/items/*/move",
            [](Library&, Item queue, const HttpRequest& request) { Move(queue, request); });
    onQueue("DELETE /playQueues/*/items/*", [](Library&, Item queue, const HttpRequest& request) {
        queue.remove_child(FindEntry(queue, request.wildcards[1]));
    });

    for (const char* route : {"GET /playlists", "GET /playlists/all"})
        server.On(route,
                  [library](const HttpRequest& request) { return Answer(request, library->ItemsAt(request.target)); });
    server.On("POST /playlists", [library](const HttpRequest& request) { return CreatePlaylist(*library, request); });
    const auto onPlaylist = [&](const QString& route, auto change) {
        server.On(route, [library, change](const HttpRequest& request) {
            const Item playlist = library->Find(request.wildcards[0]);
            if (!playlist) return HttpAnswer{.status = 404};
            change(*library, playlist, request);
            library->Changed();
            return AnswerPlaylist(*library, playlist, request);
        });
    };
    onPlaylist("GET /playlists/*/items", [](Library&, Item, const HttpRequest&) {});
    onPlaylist("PUT /playlists/*/items", [](Library& library, Item playlist, const HttpRequest& request) {
        Insert(playlist, ItemsOf(library, Address(request.target).Value("uri")));
    });
    onPlaylist("PUT /playlists/*/items/*/move",
               [](Library&, Item playlist, const HttpRequest& request) { Move(playlist, request); });
    onPlaylist("DELETE /playlists/*/items/*", [](Library&, Item playlist, const HttpRequest& request) {
        playlist.remove_child(FindEntry(playlist, request.wildcards[1]));
    });
    server.On("DELETE /playlists/*", [library](const HttpRequest& request) {
        const Item playlist = library->Find(request.wildcards[0]);
        if (!playlist) return HttpAnswer{.status = 404};
        library->Remove(playlist);
        return HttpAnswer();
    });
}

}  // namespace StandIn
