#include "Lists.h"

#include <algorithm>

namespace StandIn {

namespace {

void Append(Item playlist, const Items& items) {
    int id = 0;
    for (Item entry : playlist.children("Entry")) id = std::max(id, entry.attribute("id").as_int());
    for (Item item : items)
        Add(playlist.append_child("Entry"), {{"id", Number(++id)}, {"item", Text(item, "ratingKey")}});
}

HttpAnswer AnswerPlaylist(Library& library, Item playlist, const HttpRequest& request) {
    const Attributes heading = {{"title", Text(playlist, "title")}, {"playlistType", Text(playlist, "playlistType")}};
    if (playlist.attribute("content")) return Answer(request, library.ItemsAt(Address(request.target).path), heading);

    pugi::xml_document document;
    const Item root = AppendContainer(document, heading);
    const ItemWriter writer{Address({})};
    for (Item entry : playlist.children("Entry"))
        if (const Item item = library.Find(Text(entry, "item")))  // not deleted since
            Add(writer.Write(root, item), {{"playlistItemID", Text(entry, "id")}});
    Add(root, {{"size", Number(std::distance(root.begin(), root.end()))}});
    return Answer(document);
}

HttpAnswer CreatePlaylist(Library& library, const HttpRequest& request) {
    const Address address(request.target);
    const bool isSmart = address.IsSet("smart");
    Item playlist = library.Root().append_child("Playlist");
    const QByteArray uri = address.Value("uri");
    Add(playlist, {{"title", address.Value("title")}, {"playlistType", address.Value("type")}});
    if (isSmart) Add(playlist, {{"content", uri.mid(uri.indexOf("/directory/") + 11).percentDecoded()}});
    else Append(playlist, ItemsOf(library, uri));
    library.Complete(playlist);
    library.Changed();
    return Answer(request, {playlist});
}

}  // namespace

Item FindEntry(Item list, const QByteArray& id) { return list.find_child_by_attribute("Entry", "id", id.constData()); }

Items ItemsOf(Library& library, const QByteArray& uri) {
    Items leaves;
    for (Item item : library.ItemsAt(uri.mid(uri.indexOf("/directory/") + 11).percentDecoded()))
        std::ranges::copy(Leaves(item), std::back_inserter(leaves));
    return leaves;
}

bool Move(Item list, const HttpRequest& request) {
    const Item entry = FindEntry(list, request.wildcards.value(1));
    const QByteArray after = Address(request.target).Value("after");
    if (after.toInt() == 0) return bool(list.prepend_move(entry));
    return bool(list.insert_move_after(entry, FindEntry(list, after)));
}

void ServePlaylists(HttpServer& server, std::shared_ptr<Library> library) {
    for (const char* route : {"GET /playlists", "GET /playlists/all"})
        server.On(route,
                  [library](const HttpRequest& request) { return Answer(request, library->ItemsAt(request.target)); });
    server.On("POST /playlists", [library](const HttpRequest& request) { return CreatePlaylist(*library, request); });
    server.On("GET /playlists/*/items", [library](const HttpRequest& request) {
        const Item playlist = library->Find(request.wildcards[0]);
        return playlist ? AnswerPlaylist(*library, playlist, request) : HttpAnswer{.status = 404};
    });
    const auto onPlaylist = [&](const QString& route, auto change) {  // `change` returns whether it succeeded
        server.On(route, [library, change](const HttpRequest& request) {
            const Item playlist = library->Find(request.wildcards[0]);
            if (!playlist || !change(*library, playlist, request)) return HttpAnswer{.status = 404};
            library->Changed();
            return Answer(request, {playlist});
        });
    };
    onPlaylist("PUT /playlists/*/items", [](Library& library, Item playlist, const HttpRequest& request) {
        Append(playlist, ItemsOf(library, Address(request.target).Value("uri")));
        return true;
    });
    onPlaylist("PUT /playlists/*/items/*/move",
               [](Library&, Item playlist, const HttpRequest& request) { return Move(playlist, request); });
    onPlaylist("DELETE /playlists/*/items/*", [](Library&, Item playlist, const HttpRequest& request) {
        return playlist.remove_child(FindEntry(playlist, request.wildcards[1]));
    });
    server.On("DELETE /playlists/*", [library](const HttpRequest& request) {
        const Item playlist = library->Find(request.wildcards[0]);
        if (!playlist) return HttpAnswer{.status = 404};
        library->Remove(playlist);
        return HttpAnswer();
    });
}

}  // namespace StandIn
