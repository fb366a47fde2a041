#include "SyncedContentContainer.h"

#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Http/Paths.h>
#include <Net/TavuException.h>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

namespace {

/// A copied music library has a single "recentlyAdded" list, which contains either artists or albums. For that list,
/// this is the path of the complete list of the other type; empty for any other list.
QString GetWholeListBeside(const QString& path, MetadataType type) {
    const QString list = StripQueryString(path);
    const bool isMusic = type == MetadataType::Artist || type == MetadataType::Album;
    if (!isMusic || !list.endsWith("/recentlyAdded")) return {};
    return list.section('/', 0, -2) + (type == MetadataType::Album ? "/albums" : "/all");
}

std::shared_ptr<TavuContainer> SortByAddition(const TavuContainer& list) {
    TavuContainer::Items items = list.Children();
    const auto addedAt = [](const auto& item) { return item->Get("addedAt").toLongLong(); };
    std::ranges::sort(items, std::greater(), addedAt);
    return std::make_shared<TavuContainer>(list, std::move(items));
}

}  // namespace

SyncedContentContainer::SyncedContentContainer(QString serverId, QString originalPath, MetadataType type)
    : Listing(false), path_(OriginalServerPathToServerPath(serverId, originalPath)), type_(type) {}

Async::Task<Listing::Container> SyncedContentContainer::ReadAsync(int, std::stop_token) {
    isComplete_ = true;
    try {
        const Container list = co_await GetSyncedContainerAsync(path_);
        const QString wholeList = GetWholeListBeside(path_, type_);
        const bool isWanted = list->Children().empty() || ToMetadataType(list->Children().front()->Type()) == type_;
        if (isWanted || wholeList.isEmpty()) co_return list;
        co_return SortByAddition(*co_await GetSyncedContainerAsync(wholeList));
    } catch (const TavuException&) {
        auto empty = std::make_shared<TavuContainer>(TavuClient::FromSelf(), TavuItemType::None, path_);
        empty->Set("size", 0);
        co_return empty;
    }
}

}  // namespace Tavu
