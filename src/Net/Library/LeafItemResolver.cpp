#include "LeafItemResolver.h"

#include <Net/Http/TavuClient.h>

namespace TavuNet {

namespace {

/// The type of a list in which such leaves are usually found.
TavuItemType TypeOfListWith(const TavuContainer::Items& leaves) {
    if (leaves.empty()) return TavuItemType::Directory;
    switch (leaves.front()->Type()) {
        case TavuItemType::MovieItem: return TavuItemType::MovieSection;
        case TavuItemType::EpisodeItem: return TavuItemType::SeasonDirectory;
        case TavuItemType::TrackItem: return TavuItemType::AlbumDirectory;
        case TavuItemType::PhotoItem: return TavuItemType::PhotoDirectory;
        default: return TavuItemType::Directory;
    }
}

/// The children to visit. Besides the directories, servers may list an "all leaves" entry with everything in them; then
/// that entry is enough.
TavuContainer::Items GetDistinctChildren(const TavuContainer& container) {
    const auto& children = container.Children();
    const auto all = std::ranges::find_if(children, [](const auto& child) { return child->IsAllLeavesItem(); });
    return all == children.end() ? children : TavuContainer::Items{*all};
}

/// A directory on the way from the container to a leaf.
struct Level {
    std::shared_ptr<TavuContainer> container;
    QString address;
    TavuContainer::Items children = GetDistinctChildren(*container);
    std::size_t next = 0;  ///< index of the child to visit next
};

}  // namespace

Async::Task<std::shared_ptr<TavuContainer>> LeafItemResolver::ResolveAsync(std::shared_ptr<TavuContainer> container,
                                                                           std::stop_token token) {
    TavuContainer::Items leaves;
    std::vector<Level> way{{container, container->address}};
    while (!way.empty()) {
        Level& level = way.back();
        if (level.next == level.children.size()) {
            way.pop_back();
            continue;
        }
        const auto child = level.children[level.next++];
        if (!child->IsDirectory()) {
            leaves.push_back(child);
            continue;
        }
        const QString address = child->Address();
        if (std::ranges::find(way, address, &Level::address) != way.end()) continue;  // the directory contains itself
        const auto client = TavuClient::FromItem(*level.container);
        way.push_back({co_await client->GetContainerAsync(address, token), address});
    }

    const auto resolved =
        std::make_shared<TavuContainer>(TavuClient::FromItem(*container), TypeOfListWith(leaves), QString());
    resolved->isArtificial = true;
    resolved->Set("size", leaves.size());
    if (!leaves.empty() && leaves.front()->IsLibraryItem()) resolved->SetLibraryContainer(true);
    resolved->Children() = std::move(leaves);
    co_return resolved;
}

}  // namespace TavuNet
