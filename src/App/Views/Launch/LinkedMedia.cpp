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

/// Links come from anywhere, and the request has the user's access token: a link may do no more than read the library.
bool IsMedia(const QString& key) {
    const QString path = UnescapeDataString(StripQueryString(key));
    return (path.startsWith("/library/") || path.startsWith("/playlists/")) && !path.contains("..") && !IsCommand(key);
}

/// Null for an unknown server. Right after a sign-in, the user's servers may still have to be discovered.
Async::Task<std::shared_ptr<TavuServer>> FindServerAsync(QUrl address, std::stop_token token) {
    auto* manager = TavuServerManager::Current();
    while (!manager->GetServerForAddress(address) && manager->IsDiscoveringServers())
        co_await Async::Emitted(manager, &TavuServerManager::serverDiscoveryStopped, token);
    co_return manager->GetServerForAddress(address);
}

/// Logs and returns null when the link names no media. Fails when its server is unknown or cannot be reached.
Async::Task<TavuClient::Pointer> ConnectAsync(LaunchArguments link, std::stop_token token) {
    if (!IsMedia(link.key)) {
        Log("LinkedMedia").Info("A link names no media");
        co_return nullptr;
    }
    const auto server = co_await FindServerAsync(ParseAddress(link.primaryServerAddress), token);
    if (!server) throw TavuException(QObject::tr("You don’t have access to the server of this link."));
    const auto client = co_await TavuClient::FromServerAsync(server->id, Timeouts::ClientDefault, token);
    if (!client) throw TavuException(QObject::tr("Can’t reach %1").arg(server->name));
    co_return client;
}

/// The playlist whose items are at `address`. Null when that is no address of a playlist.
Async::Task<PlayQueue::Item> FindPlaylistAsync(TavuClient::Pointer client, QString address, std::stop_token token) {
    if (!address.startsWith("/playlists/")) co_return nullptr;
    const auto playlists = (co_await client->GetContainerAsync("/playlists/all", token))->Children();
    const auto found = std::ranges::find(playlists, address, &TavuItem::Address);
    co_return found == playlists.end() ? nullptr : *found;
}

/// The item with which the queue begins. Null for a container without playable items: shows and artists list seasons
/// and albums.
PlayQueue::Item GetFirstItem(const CreatePlayQueueParameters& request) {
    const auto& items = request.container->Children();
    const auto first = std::ranges::find_if(items, [&](const PlayQueue::Item& item) {
        return item->IsMediaItem() && !(request.unwatched && GetItemWatchedStatus(*item) == ItemWatchedStatus::Watched);
    });
    return first == items.end() ? nullptr : *first;
}

/// The queue for the container that the link names.
CreatePlayQueueParameters ToPlayQueue(const std::shared_ptr<TavuContainer>& container, const LaunchArguments& link) {
    CreatePlayQueueParameters request{.container = container,
                                      .origin = "search",
                                      .queueType = container->LeafMediaType(),
                                      .offset = link.offset,
                                      .shuffle = link.shuffle};
    // Songs are played again, whether they were heard before or not.
    request.unwatched = !link.shuffle && request.QueueType() == MediaType::Video;
    if (link.shuffle) request.offset.reset();
    switch (container->type) {
        case TavuItemType::ShowDirectory:
            if (request.offset == std::chrono::milliseconds(0)) request.offset.reset();
            break;
        case TavuItemType::ArtistDirectory:
        case TavuItemType::AlbumDirectory:
            request.queueType = MediaType::Music;
            request.offset.reset();
            break;
        case TavuItemType::MovieSection:
        case TavuItemType::ShowSection:
        case TavuItemType::MusicSection:
            request.unwatched = false;
            request.offset.reset();
            break;
        default: break;
    }
    if (!link.shuffle) request.selectedItem = GetFirstItem(request);
    return request;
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
