#include "LinkedMedia.h"

#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/Paths.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// Links come from anywhere, and the request is made in the name of the user: none may do more than read his library.
bool IsMedia(const QString& key) {
    const QString path = UnescapeDataString(StripQueryString(key));
    return (path.startsWith("/library/") || path.startsWith("/playlists/")) && !path.contains("..") && !IsOrder(key);
}

/// Null for a stranger. Whoever has just said who he is has servers that are only on their way.
Async::Task<std::shared_ptr<TavuServer>> FindServerAsync(QUrl address, std::stop_token token) {
    auto* manager = TavuServerManager::Current();
    while (!manager->GetServerForAddress(address) && manager->IsDiscoveringServers())
        co_await Async::Emitted(manager, &TavuServerManager::serverDiscoveryStopped, token);
    co_return manager->GetServerForAddress(address);
}

/// Null, and a line in the log, when no server that we know has it. Fails when that cannot be reached.
Async::Task<std::shared_ptr<TavuContainer>> LoadContainerAsync(LaunchArguments link, std::stop_token token) {
    const auto server =
        IsMedia(link.key) ? co_await FindServerAsync(ParseAddress(link.primaryServerAddress), token) : nullptr;
    if (!server) {
        TavuTrace::Info("[{0}] - There was a problem loading a server for a link", "LinkedMedia");
        co_return nullptr;
    }
    const auto client = co_await TavuClient::FromServerAsync(server->id, Timeouts::ClientDefault, token);
    if (!client) throw TavuException(QObject::tr("Cannot connect to %1").arg(server->name));
    co_return co_await client->GetContainerAsync(link.key, token);
}

/// What there is to play in what the link names.
CreatePlayQueueParameters ToPlayQueue(const std::shared_ptr<TavuContainer>& container, const LaunchArguments& link) {
    const auto& children = container->Children();
    CreatePlayQueueParameters wish{.container = container,
                                   .selectedItem = children.empty() ? nullptr : children.front(),
                                   .origin = "search",
                                   .queueType = container->LeafMediaType(),
                                   .offset = link.offset,
                                   .shuffle = link.shuffle,
                                   .unwatched = !link.shuffle};
    if (link.shuffle) {
        wish.selectedItem = nullptr;
        wish.offset.reset();
    }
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
    return wish;
}

}  // namespace

Async::Task<std::optional<CreatePlayQueueParameters>> LoadLinkedMediaAsync(LaunchArguments link,
                                                                           std::stop_token token) {
    const auto container = co_await LoadContainerAsync(link, token);
    co_return container ? std::optional(ToPlayQueue(container, link)) : std::nullopt;
}

}  // namespace Tavu
