#include "SyncedContentContainer.h"

#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/TavuException.h>

namespace Tavu {

using namespace TavuNet;

SyncedContentContainer::SyncedContentContainer(QString serverId, QString originalPath)
    : Listing(false), path_(OriginalServerPathToServerPath(serverId, originalPath)) {}

Async::Task<Listing::Container> SyncedContentContainer::ReadAsync(int, std::stop_token) {
    isComplete_ = true;
    try {
        co_return co_await GetSyncedContainerAsync(path_);
    } catch (const TavuException&) {
        auto empty = std::make_shared<TavuContainer>(TavuClient::FromSelf(), TavuItemType::None, path_);
        empty->Set("size", 0);
        co_return empty;
    }
}

}  // namespace Tavu
