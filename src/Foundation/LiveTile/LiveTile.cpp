#include "LiveTile.h"

#include <Async/Together.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Requests/DownloadPicture.h>
#include <Foundation/Requests/Timeouts.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Http/PhotoTranscode.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>
#include <Platform/Desktop/Tile.h>

#include <QXmlStreamWriter>

#include <algorithm>
#include <random>
#include <set>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log tileLog{"LiveTileBackgroundTask"};
constexpr MediaResolution pictureSize{1024, 1024};
constexpr int mostFailures = 20;  // a server that hangs may have hundreds of items

using Servers = std::vector<std::shared_ptr<TavuServer>>;
using Item = std::shared_ptr<TavuItem>;

struct Tile {
    QByteArray document;
    QByteArray picture;

    bool operator==(const Tile&) const = default;
};

Servers GetCandidateServers() {
    Servers servers;
    for (const auto& server : TavuServerManager::Current()->NonSharedServers())
        if (!server->IsSecondary() && IsOwnedOrInHome(server->Ownership())) servers.push_back(server);
    return servers;
}

/// Empty when the server does not answer.
Async::Task<std::vector<Item>> GetItemsAsync(TavuClient::Pointer client, QString path, std::stop_token token) {
    try {
        const auto container = co_await client->GetContainerAsync(path, token);
        tileLog.Verbose("{0} items downloaded", container->Children().size());
        co_return container->Children();
    } catch (const std::exception&) {
        Async::ThrowIfCanceled(token);
        tileLog.Failed(TavuEventLevel::Warning, "generating items for live tile");
    }
    co_return {};
}

Async::Task<std::vector<Item>> GetCandidateItemsAsync(Servers servers, std::stop_token token) {
    std::vector<Async::Task<std::vector<Item>>> requests;
    for (const auto& server : servers) {
        const auto client = server->IsCloudServer() ? nullptr : TavuClient::FromDevice(server, Timeouts::LiveTile);
        if (!client) continue;
        tileLog.Debug("Connecting to {0} OnDeck and RecentlyAdded in quest for live tiles", client->Address());
        for (const char* path : {"/library/onDeck", "/library/recentlyAdded"})
            requests.push_back(GetItemsAsync(client, path, token));
    }
    if (const auto account = TavuClient::FromMyTavuAccessToken(Timeouts::QueueMyTavuItem)) {
        tileLog.Debug("Connecting to Watch Later for {0} in quest for live tiles",
                      TavuServerManager::Current()->MyTavuAccount().userName);
        requests.push_back(GetItemsAsync(account, "/tms/playlists/queue/unwatched", token));
    }
    std::vector<Item> items;
    for (const auto& request : requests) {
        const auto found = co_await request;
        items.insert(items.end(), found.begin(), found.end());
    }
    co_return items;
}

/// The title of an episode's show, of a season's show or of an album's artist; for other items their own.
QString GetTitleForItem(const TavuItem& item) {
    QString title;
    switch (item.Type()) {
        case TavuItemType::EpisodeItem: title = item.Get("grandparentTitle"); break;
        case TavuItemType::SeasonDirectory:
        case TavuItemType::AlbumDirectory: title = item.Get("parentTitle"); break;
        default: break;
    }
    return title.isEmpty() ? item.GetTitle() : title;
}

/// Empty when the item has no picture, or its server may not be contacted over the present connection.
QUrl GetPictureAddress(const TavuItem& item) {
    for (const char* name : {"art", "thumb", "banner"}) {
        if (item.Get(name).isEmpty()) continue;
        const auto client = TavuClient::FromItem(item);
        const auto device = TavuServerManager::Current()->FindDevice(client->DeviceId());
        if (device && !MayBeAsked(*device, client->Connection())) return {};
        return GetPhotoTranscodeUri(*client, pictureSize, PhotoFit::Within, item.GetFullPath(name));
    }
    return {};
}

/// Writes the same title and picture for each size of the tile.
QByteArray WriteDocument(const QString& title) {
    constexpr struct {
        const char *name, *fallback;
    } templates[] = {
        {"TileSquare150x150PeekImageAndText04", "TileSquarePeekImageAndText04"},
        {"TileWide310x150ImageAndText01", "TileWideImageAndText01"},
        {"TileSquare310x310ImageAndText01", nullptr},
    };
    QByteArray text;
    QXmlStreamWriter document(&text);
    document.setAutoFormatting(true);
    document.setAutoFormattingIndent(2);
    document.writeStartElement("tile");
    document.writeStartElement("visual");
    document.writeAttribute("version", "2");
    document.writeAttribute("addImageQuery", "true");
    for (const auto& [name, fallback] : templates) {
        document.writeStartElement("binding");
        document.writeAttribute("template", name);
        if (fallback) document.writeAttribute("fallback", fallback);
        document.writeEmptyElement("image");
        document.writeAttribute("id", "1");
        document.writeAttribute("src", Platform::TileUpdater::PictureName);
        document.writeAttribute("alt", title);
        document.writeStartElement("text");
        document.writeAttribute("id", "1");
        document.writeCharacters(title);
        document.writeEndElement();
        document.writeEndElement();
    }
    document.writeEndDocument();
    if (document.hasError()) throw TavuException("The title has characters that no document can have");
    return text.trimmed();
}

/// Instead of a photo, a server may send an error page, or an SVG, which could refer to files of this machine.
bool IsPhoto(const QByteArray& file) { return file.startsWith("\xff\xd8\xff") || file.startsWith("\x89PNG\r\n"); }

/// Downloads the picture, since the tile must not contain its address with the user's token. None when that fails.
Async::Task<std::optional<Tile>> MakeTileAsync(QString title, QUrl picture, std::stop_token token) {
    try {
        const QByteArray document = WriteDocument(title);
        const QByteArray photo = co_await DownloadPictureAsync(picture, token);
        if (!IsPhoto(photo)) throw TavuException("What the server sent is no picture");
        co_return Tile{document, photo};
    } catch (const std::exception&) {
        Async::ThrowIfCanceled(token);
        tileLog.Failed("creating a new TileNotification");
    }
    co_return std::nullopt;
}

/// Picks random items until the tile is full, each only once: an item may be both on deck and new, episodes share the
/// art of their show, and two servers may have the same film.
Async::Task<std::vector<Tile>> DrawTilesAsync(std::vector<Item> items, std::stop_token token) {
    std::ranges::shuffle(items, std::mt19937(std::random_device()()));
    std::vector<Tile> tiles;
    std::set<std::pair<QString, QUrl>> drawn;
    int failures = 0;
    for (const auto& item : items) {
        if (tiles.size() == Platform::TileUpdater::QueueLength || failures == mostFailures) break;
        const QString title = GetTitleForItem(*item);
        const QUrl picture = GetPictureAddress(*item);
        if (picture.isEmpty()) {
            tileLog.Error("Unable to generate an image transcode uri for item {0}", item->GetTitle());
            continue;
        }
        if (!drawn.emplace(title, picture).second) continue;
        tileLog.Debug("Creating notification: {0} at {1} for item of type {2}", title, picture, EnumName(item->Type()));
        const auto tile = co_await MakeTileAsync(title, picture, token);
        if (!tile) ++failures;
        else if (std::ranges::find(tiles, *tile) == tiles.end()) tiles.push_back(*tile);
    }
    co_return tiles;
}

}  // namespace

bool IsLiveTileWanted(const Preferences& preferences) {
    return preferences.LiveTileEnabled() && !(IsNetworkMetered() && preferences.LiveTileDisabledOnCellular());
}

Async::Task<> RefreshLiveTileAsync(std::stop_token token) {
    const Servers servers = GetCandidateServers();
    std::optional<Platform::TileUpdater> updater;
    try {
        updater = co_await Async::RunInBackground([] { return Platform::TileUpdater(); });
    } catch (const std::exception&) {
        tileLog.Failed("calling CreateTileUpdaterForApplication");
        co_return;
    }
    tileLog.Debug("Updating live tile");
    std::vector<Async::Task<bool>> tests;
    for (const auto& server : servers)
        tests.push_back(server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, token));
    co_await Async::All(std::move(tests));

    const auto items = co_await GetCandidateItemsAsync(servers, token);
    if (items.empty()) co_return;
    tileLog.Debug("Looking for {0} tiles among {1} items",
                  std::min<std::size_t>(Platform::TileUpdater::QueueLength, items.size()), items.size());
    const auto tiles = co_await DrawTilesAsync(items, token);
    tileLog.Debug("Updating live tile with {0} tiles", tiles.size());
    try {
        for (const Tile& tile : tiles) {
            Async::ThrowIfCanceled(token);
            co_await Async::RunInBackground([updater, tile] { updater->Update(tile.document, tile.picture); });
        }
    } catch (const std::runtime_error&) {
        tileLog.Failed("updating live tile");
    }
}

}  // namespace Tavu
