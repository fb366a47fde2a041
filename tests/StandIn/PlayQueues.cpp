#include "PlayQueues.h"

#include <algorithm>
#include <random>

namespace StandIn {

namespace {

Item Selected(Item queue) { return FindEntry(queue, Text(queue, "selected")); }

/// The last entry of those that were added to be played next; none when all have been.
Item UpNextEnd(Item queue) {
    Item entry = Selected(queue).next_sibling();
    while (entry && Text(entry, "id") != Text(queue, "lastAdded")) entry = entry.next_sibling();
    return entry;
}

void Set(Item queue, const char* name, Item entry) {
    queue.remove_attribute(name);
    Add(queue, {{name, Text(entry, "id")}});
}

}  // namespace

/// Inserts the item after `place`, or at the end.
Item PlayQueues::Insert(Item queue, Item item, Item place) {
    const Item entry = place ? queue.insert_child_after("Entry", place) : queue.append_child("Entry");
    Add(entry, {{"id", Number(++entryCount_)}, {"item", Text(item, "ratingKey")}});
    return entry;
}

HttpAnswer PlayQueues::Create(const Address& address) {
    Item queue = queues_.append_child("PlayQueue");
    Add(queue, {{"id", Number(++queueCount_)}, {"version", "1"}, {"shuffled", "0"}});
    QByteArray first = address.Value("key").split('/').value(3);

    if (const int trailers = address.Value("extrasPrefixCount").toInt()) {
        const auto all = library_->Root().select_nodes("//Extras/Video[@extraType='1']");
        for (int i = 0; i < trailers; ++i) Insert(queue, all[std::size_t(i) % all.size()].node());
    }
    if (const Item playlist = library_->Find(address.Value("playlistID"))) {
        for (Item entry : playlist.children("Entry"))
            if (const Item item = library_->Find(Text(entry, "item")))
                Add(Insert(queue, item), {{"playlistItem", Text(entry, "id")}});
        if (playlist.attribute("content"))
            for (Item item : library_->ItemsAt("/playlists/" + Text(playlist, "ratingKey"))) Insert(queue, item);
    } else {
        Items items = ItemsOf(*library_, address.Value("uri"));
        if (address.IsSet("continuous") && !items.empty() && Text(items[0], "type") == "episode") {
            if (first.isEmpty()) first = Text(items[0], "ratingKey");
            items = Leaves(items[0].parent().parent());  // the whole show
        }
        for (Item item : items) Insert(queue, item);
    }

    Set(queue, "selected", queue.find_child_by_attribute("Entry", "item", first.constData()));
    if (address.IsSet("shuffle")) Shuffle(queue, true);
    if (!Selected(queue)) Set(queue, "selected", queue.child("Entry"));
    return AnswerWindow(queue, Text(queue, "selected"), window_);
}

/// Answers with up to `window` entries around `center`, or with the first ones.
HttpAnswer PlayQueues::AnswerWindow(Item queue, const QByteArray& center, int window) const {
    std::vector<std::pair<Item, Item>> entries;
    std::ptrdiff_t middle = 0;
    for (Item entry : queue.children("Entry")) {
        if (Text(entry, "id") == center) middle = std::ssize(entries);
        if (const Item item = library_->Find(Text(entry, "item"))) entries.emplace_back(entry, item);  // not deleted
    }
    const std::ptrdiff_t size = std::min<std::ptrdiff_t>(window, std::ssize(entries));
    const std::ptrdiff_t begin = std::clamp<std::ptrdiff_t>(middle - size / 2, 0, std::ssize(entries) - size);

    pugi::xml_document document;
    const Item root = AppendContainer(document, {{"size", Number(size)},
                                                 {"playQueueID", Text(queue, "id")},
                                                 {"playQueueVersion", Text(queue, "version")},
                                                 {"playQueueSelectedItemID", Text(queue, "selected")},
                                                 {"playQueueShuffled", Text(queue, "shuffled")},
                                                 {"playQueueTotalCount", Number(std::ssize(entries))},
                                                 {"playQueueLastAddedItemID", Text(UpNextEnd(queue), "id")}});
    const ItemWriter writer{Address({})}, trackWriter(Address({}), ItemWriter::Whole);  // includes lyrics
    for (auto i = begin; i < begin + size; ++i) {
        const auto& [entry, item] = entries[std::size_t(i)];
        const bool isTrack = Text(item, "type") == "track";
        Item element = (isTrack ? trackWriter : writer).Write(root, item);
        Add(element, {{"playQueueItemID", Text(entry, "id")}, {"playlistItemID", Text(entry, "playlistItem")}});
        if (isTrack)
            Add(element.append_child("Related").append_child("Directory"),
                {{"key", Text(element, "grandparentKey") + "/allLeaves"},
                 {"title", "More by " + Text(element, "grandparentTitle")}});
    }
    return Answer(document);
}

/// Adds items: with "next=1" after the playing entry, else after those that were added before.
void PlayQueues::Extend(Item queue, const Address& address) {
    const Item end = UpNextEnd(queue);
    Item place = end && !address.IsSet("next") ? end : Selected(queue);
    for (Item item : ItemsOf(*library_, address.Value("uri"))) place = Insert(queue, item, place);
    if (!end || !address.IsSet("next")) Set(queue, "lastAdded", place);
}

/// A shuffled queue begins with the entry that was selected.
void PlayQueues::Shuffle(Item queue, bool isShuffled) {
    const auto children = queue.children("Entry");
    Items entries(children.begin(), children.end());
    std::ranges::sort(entries, {}, [](Item entry) { return entry.attribute("id").as_int(); });
    if (isShuffled) {
        std::ranges::shuffle(entries, std::mt19937(queue.attribute("id").as_uint()));
        std::ranges::partition(entries, [selected = Selected(queue)](Item entry) { return entry == selected; });
    }
    for (Item entry : entries) queue.append_move(entry);
    queue.attribute("shuffled").set_value(isShuffled ? "1" : "0");
}

bool PlayQueues::Remove(Item queue, Item entry) {
    if (entry == UpNextEnd(queue)) Set(queue, "lastAdded", entry.previous_sibling());
    if (entry == Selected(queue))
        Set(queue, "selected", entry.next_sibling() ? entry.next_sibling() : entry.previous_sibling());
    return queue.remove_child(entry);
}

void PlayQueues::Follow(const Address& timeline) {
    const auto container = Address(timeline.Value("containerKey")).path.split('/');  // "", "playQueues", "5"
    if (container.value(1) != "playQueues") return;
    Item queue = queues_.find_child_by_attribute("PlayQueue", "id", container.value(2).constData());
    const QByteArray item = timeline.Value("ratingKey");
    if (queue && Text(Selected(queue), "item") != item)
        if (const Item entry = queue.find_child_by_attribute("Entry", "item", item.constData()))
            Set(queue, "selected", entry);
}

void PlayQueues::Lose() {
    queues_.reset();
    queueCount_ = 0;
    entryCount_ = FirstEntry;
}

void PlayQueues::Serve(HttpServer& server) {
    const auto self = shared_from_this();
    server.On("POST /playQueues", [self](const HttpRequest& request) { return self->Create(Address(request.target)); });
    server.On("GET /playQueues/*", [self](const HttpRequest& request) {
        const Item queue = self->queues_.find_child_by_attribute("PlayQueue", "id", request.wildcards[0].constData());
        if (!queue) return HttpAnswer{.status = 404};
        const Address address(request.target);
        const int window = address.Value("window").toInt();
        return self->AnswerWindow(queue, address.Value("center"), window ? window : self->window_);
    });

    const auto onChange = [&](const QString& route, auto change) {  // `change` returns whether it succeeded
        server.On(route, [self, change](const HttpRequest& request) {
            Item queue = self->queues_.find_child_by_attribute("PlayQueue", "id", request.wildcards[0].constData());
            if (!queue || !change(*self, queue, request)) return HttpAnswer{.status = 404};
            queue.attribute("version").set_value(queue.attribute("version").as_int() + 1);
            return self->AnswerWindow(queue, Text(queue, "selected"), self->window_);
        });
    };
    onChange("PUT /playQueues/*", [](PlayQueues& self, Item queue, const HttpRequest& request) {
        self.Extend(queue, Address(request.target));
        return true;
    });
    onChange("PUT /playQueues/*/shuffle", [](PlayQueues& self, Item queue, const HttpRequest&) {
        self.Shuffle(queue, true);
        return true;
    });
    onChange("PUT /playQueues/*/unshuffle", [](PlayQueues& self, Item queue, const HttpRequest&) {
        self.Shuffle(queue, false);
        return true;
    });
    onChange("PUT /playQueues/*/items/*/move",
             [](PlayQueues&, Item queue, const HttpRequest& request) { return Move(queue, request); });
    onChange("DELETE /playQueues/*/items/*", [](PlayQueues& self, Item queue, const HttpRequest& request) {
        return self.Remove(queue, FindEntry(queue, request.wildcards[1]));
    });
}

}  // namespace StandIn
