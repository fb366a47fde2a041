#include "SyncedItems.h"

#include <Net/Http/TavuClient.h>

namespace Tavu {

using namespace TavuNet;

namespace {

bool IsAtSelf(const TavuItem& item, QLatin1StringView path) {
    return item.Address().startsWith(path) && TavuClient::FromItem(item)->IsSelf();
}

}  // namespace

bool IsLocallySyncedItem(const TavuItem& item) { return IsAtSelf(item, QLatin1StringView("/sync")); }
bool IsItemFromLocalLibrary(const TavuItem& item) { return IsAtSelf(item, QLatin1StringView("/library")); }
bool IsOnThisDevice(const TavuItem& item) { return IsLocallySyncedItem(item) || IsItemFromLocalLibrary(item); }

Async::Task<std::shared_ptr<TavuItem>> GetLocallySyncedItemAsync(std::shared_ptr<TavuItem> item) {
    // TODO(sync): find the copy of another server's item.
    co_return IsLocallySyncedItem(*item) ? item : nullptr;
}

}  // namespace Tavu
