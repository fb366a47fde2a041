#include "LinkedMedia.h"

#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/Paths.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// Links come from anywhere, and the request is made in the name of the user: none may do more than read his library.
bool IsMedia(const QString& key) {
    const QString path = UnescapeDataString(StripQueryString(key));
    return (path.startsWith("/library/") || path.startsWith("/playlists/")) && !path.contains("..") && !IsCommand(key);
}

/// Null for a stranger. Whoever has just said who he is has servers that are only on their way.
Async::Task<std::shared_ptr<TavuServer>> FindServerAsync(QUrl address, std::stop_token token) {
    auto* manager = TavuServerManager::Current();
    while (!manager->GetServerForAddress(address) && manager->IsDiscoveringServers())
        co_await Async::Emitted(manager, &TavuServerManager::serverDiscoveryStopped, token);
    co_return manager->GetServerForAddress(address);
}

/// Null, and a line in the log, when no server that we know has it. Fails when that cannot be reached.
Async::Task<TavuClient::Pointer> ConnectAsync(LaunchArguments link, std::stop_token token) {
    const auto server =
        IsMedia(link.key) ? co_await FindServerAsync(ParseAddress(link.primaryServerAddress), token) : nullptr;
    if (!server) {
        Log("LinkedMedia").Info("There was a problem loading a server for a link");
        co_return nullptr;
    }
    const auto client = co_await TavuClient::FromServerAsync(server->id, Timeouts::ClientDefault, token);
    if (!client) throw TavuException(QObject::tr("Cannot connect to %1").arg(server->name));
    co_return client;
}

/// The playlist whose items are at `address`. Null when they are in none.
Async::Task<PlayQueue::Item> FindPlaylistAsync(TavuClient::Pointer client, QString address, std::stop_token token) {
    if (!address.startsWith("/playlists/")) co_return nullptr;
    const auto playlists = (co_await client->GetContainerAsync("/playlists/all", token))->Children();
    const auto found = std::ranges::find(playlists, address, &TavuItem::Address);
    co_return found == playlists.end() ? nullptr : *found;
}

/// With which the queue begins. Null where it has none of them: shows and artists list seasons and albums.
PlayQueue::Item GetFirstItem(const CreatePlayQueueParameters& wish) {
    const auto& items = wish.container->Children();
    const auto first = std::ranges::find_if(items, [&](const PlayQueue::Item& item) {
        return item->IsMediaItem() && !(wish.unwatched && GetItemWatchedStatus(*item) == ItemWatchedStatus::Watched);
    });
    return first == items.end() ? nullptr : *first;
}

/// What there is to play in what the link names.
CreatePlayQueueParameters ToPlayQueue(const std::shared_ptr<TavuContainer>& container, const LaunchArguments& link) {
    CreatePlayQueueParameters wish{.container = container,
                                   .origin = "search",
                                   .queueType = container->LeafMediaType(),
                                   .offset = link.offset,
                                   .shuffle = link.shuffle};
    // Songs are there to be heard again.
    wish.unwatched = !link.shuffle && wish.QueueType() == MediaType::Video;
    if (link.shuffle) wish.offset.reset();
    switch (container->type) {
        case TavuItemType::ShowDirectory:
            if (wish.offset == std::chrono::milliseconds(0)) wish.offset.reset();
            break;
        case TavuItemType::ArtistDirectory:
        case TavuItemType::AlbumDirectory:
            wish.queueType = MediaType::Music;
            wish.offset.reset();
            break;
        case TavuItemType::MovieSection:
        case TavuItemType::ShowSection:
        case TavuItemType::MusicSection:
            wish.unwatched = false;
            wish.offset.reset();
            break;
        default: break;
    }
    if (!link.shuffle) wish.selectedItem = GetFirstItem(wish);
    return wish;
}

}  // namespace

Async::Task<std::optional<CreatePlayQueueParameters>> LoadLinkedMediaAsync(LaunchArguments link,
                                                                           std::stop_token token) {
    const auto client = co_await ConnectAsync(link, token);
    if (!client) co_return std::nullopt;
    if (const auto playlist = co_await FindPlaylistAsync(client, link.key, token))
        co_return CreatePlayQueueParameters{.origin = "search",
                                            .queueType = ToMediaType(playlist->GetEnum<PlaylistType>("playlistType")),
                                            .offset = link.shuffle ? std::nullopt : std::optional(link.offset),
                                            .shuffle = link.shuffle,
                                            .playlist = playlist};
    co_return ToPlayQueue(co_await client->GetContainerAsync(link.key, token), link);
}

}  // namespace Tavu
