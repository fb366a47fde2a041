#include "Channels.h"

#include <algorithm>

namespace StandIn {

namespace {

struct Channel {
    QByteArray name;  // "harbour" is com.tavuapp.plugins.harbour
    QByteArray title, summary, picture;
    QByteArray shelves;  // the store's categories that list the channel
    bool isInstalled = false;
    QByteArray refusal = {};  // why the channel cannot be installed; empty when it can

    QByteArray Identifier() const { return "com.tavuapp.plugins." + name; }
    QByteArray Picture() const { return "/library/pictures/backdrops/" + picture + ".jpg"; }
    bool StandsOn(const QByteArray& shelf) const { return shelves.split(' ').contains(shelf); }
};
using Channels = std::vector<Channel>;

const Channels offered = {
    {"harbour", "Harbour TV", "Boats that leave, boats that arrive, and what their crews have to say.", "sail",
     "featured popular Video", true},
    {"tidal", "Tidal Radio", "Slow music for long crossings.", "deep", "new Music"},
    {"lantern", "Lantern Shorts", "A new short film each evening.", "salt-lantern", "featured new Video"},
    {"darkroom", "Darkroom", "Photos of the week, chosen by people who develop their own.", "auroral",
     "popular Photos"},
    {"nightwatch", "Night Watch", "What the cameras of the observatory see.", "orbit", "featured updated Video", false,
     "Night Watch needs a newer server."},
    {"archive", "Film Archive", "Finds out what a film is about.", "dunes", "agents"},
};

enum class MediaAre { Elsewhere, Here };

/// The channel's list of `items`, with addresses inside the channel. Media that are elsewhere are marked as indirect:
/// the player has to request their real address first.
HttpAnswer Contents(const Channel& channel, const Items& items, MediaAre where = MediaAre::Elsewhere) {
    pugi::xml_document document;
    pugi::xml_node root = AppendContainer(document, {{"title1", channel.title}, {"art", channel.Picture()}});
    root.attribute("identifier").set_value(channel.Identifier().constData());
    if (where == MediaAre::Here) Add(root, {{"httpCookies", "pass=" + channel.name}});
    const QByteArray address = "/channels/" + channel.name;
    for (Item item : items) {
        const QByteArray key = address + "/videos/" + Text(item, "ratingKey");
        pugi::xml_node video = ItemWriter(Address({}), ItemWriter::Whole).Write(root, item);
        for (const char* name : {"ratingKey", "librarySectionID", "librarySectionTitle", "librarySectionUUID"})
            video.remove_attribute(name);
        video.attribute("key").set_value(key.constData());
        if (where == MediaAre::Here) continue;
        Add(video.child("Media"), {{"indirect", "1"}});
        video.child("Media").child("Part").attribute("key").set_value((key + "/media").constData());
    }
    return Answer(document);
}

HttpAnswer Root(const Channel& channel, const Items& items) {
    HttpAnswer answer = Contents(channel, items);
    const QByteArray search = "<Directory search=\"1\" key=\"/channels/" + channel.name + "/search\" title=\"Search " +
                              channel.title + "\" prompt=\"Title\"/>";
    answer.body.replace("</MediaContainer>", search + "</MediaContainer>");
    return answer;
}

HttpAnswer Shelf(const Channels& channels, const auto& isThere) {
    pugi::xml_document document;
    pugi::xml_node root = AppendContainer(document, {{"art", "/library/pictures/backdrops/meadow.jpg"}});
    root.attribute("identifier").set_value("com.tavuapp.system");
    for (const Channel& channel : channels)
        if (isThere(channel))
            Add(root.append_child("Directory"), {{"key", "/system/appstore/apps/" + channel.Identifier()},
                                                 {"name", channel.title},
                                                 {"title", channel.title},
                                                 {"summary", channel.summary},
                                                 {"thumb", channel.Picture()},
                                                 {"installed", channel.isInstalled ? "1" : "0"}});
    return Answer(document);
}

HttpAnswer Installed(const Channels& channels) {
    pugi::xml_document document;
    pugi::xml_node root = AppendContainer(document);
    root.attribute("identifier").set_value("com.tavuapp.system");
    for (const Channel& channel : channels)
        if (channel.isInstalled)
            Add(root.append_child("Directory"), {{"key", "/channels/" + channel.name},
                                                 {"type", "channel"},
                                                 {"identifier", channel.Identifier()},
                                                 {"title", channel.title},
                                                 {"thumb", channel.Picture()}});
    return Answer(document);
}

HttpAnswer Perform(Channel& channel, const QByteArray& action) {
    const QByteArray refusal = action == "install" ? channel.refusal : QByteArray();
    const QByteArray news = action == "update" ? channel.title + " is up to date." : refusal;
    if (refusal.isEmpty() && action != "update") channel.isInstalled = action == "install";
    pugi::xml_document document;
    AppendContainer(document, {{"code", refusal.isEmpty() ? "0" : "1"}, {"message", news}});
    return Answer(document);
}

}  // namespace

void ServeChannels(HttpServer& server, std::shared_ptr<Library> library) {
    const auto channels = std::make_shared<Channels>(offered);
    Items clips;
    for (const auto& clip : library->Root().select_nodes("//Extras/Video")) clips.push_back(clip.node());
    const auto onChannel = [&](const QString& route, auto answer) {
        server.On(route, [=](const HttpRequest& request) {
            const QByteArray name = request.wildcards[0].split('.').last();
            const auto channel = std::ranges::find(*channels, name, &Channel::name);
            return channel == channels->end() ? HttpAnswer{.status = 404} : answer(*channel, request);
        });
    };
    const auto root = [clips](const Channel& channel, const HttpRequest&) { return Root(channel, clips); };
    onChannel("/channels/*", root);
    onChannel("/:/plugins/*/root", root);
    onChannel("/channels/*/search", [clips](const Channel& channel, const HttpRequest& request) {
        const QByteArray query = Address(request.target).Value("query").toLower();
        Items found;
        std::ranges::copy_if(clips, std::back_inserter(found),
                             [&](Item clip) { return Text(clip, "title").toLower().contains(query); });
        return Contents(channel, found);
    });
    onChannel("/channels/*/videos/*", [library](const Channel& channel, const HttpRequest& request) {
        return Contents(channel, {library->Find(request.wildcards[1])});
    });
    onChannel("/channels/*/videos/*/media", [library](const Channel& channel, const HttpRequest& request) {
        return Contents(channel, {library->Find(request.wildcards[1])}, MediaAre::Here);
    });
    server.On("/system/search", [channels](const HttpRequest&) {
        pugi::xml_document document;
        pugi::xml_node root = AppendContainer(document);
        for (const Channel& channel : *channels)
            if (channel.isInstalled)
                Add(root.append_child("Provider"), {{"key", "/channels/" + channel.name + "/search"}});
        return Answer(document);
    });
    server.On("/channels/all", [channels](const HttpRequest&) { return Installed(*channels); });

    const auto onShelf = [&](const QString& route, auto isThere) {
        server.On(route, [=](const HttpRequest&) { return Shelf(*channels, isThere); });
    };
    for (const char* shelf : {"featured", "new", "popular", "updated"})
        onShelf(QString("/system/appstore/%1").arg(shelf),
                [shelf](const auto& channel) { return channel.StandsOn(shelf); });
    for (const char* kind : {"Photos", "Video", "Music"})
        onShelf(QString("/system/appstore/types/%1").arg(kind),
                [kind](const auto& channel) { return channel.StandsOn(kind); });
    onShelf("/system/appstore/apps", [](const auto& channel) { return !channel.StandsOn("agents"); });
    onShelf("/system/appstore/installed", [](const auto& channel) { return channel.isInstalled; });
    onShelf("/system/appstore/international", [](const auto&) { return false; });
    onShelf("/system/tavuonline/agents", [](const auto& channel) { return channel.StandsOn("agents"); });
    onChannel("/system/appstore/apps/*/*",
              [](Channel& channel, const HttpRequest& request) { return Perform(channel, request.wildcards[1]); });
}

}  // namespace StandIn
