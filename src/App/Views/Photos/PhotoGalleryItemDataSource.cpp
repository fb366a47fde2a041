#include "PhotoGalleryItemDataSource.h"

#include <App/Pictures/TranscodedImageSource.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

Async::Task<> PhotoGalleryItemDataSource::FindCopyAsync() {
    if (!Preferences::Current()->SyncPreferSyncedContentForPlayback()) co_return;
    isLooking_ = true;
    const auto copy = co_await GetLocallySyncedItemAsync(Item());
    isLooking_ = false;
    if (copy && copy->IsAccessible()) copy_ = copy;
    else if (copy)
        Log("PhotoGalleryItemDataSource")
            .Warning("Not using locally synced media because not all parts have been transferred");
    OnPropertiesChanged();
    emit isReadyChanged();
}

QString PhotoGalleryItemDataSource::Image() const {
    const TavuItem& item = copy_ ? *copy_ : *Item();
    const auto& media = item.Media();
    if (isLooking_ || media.empty() || media.front()->Parts().empty()) return {};
    if (IsVideo()) return ToTranscodedImageSource(item).Key();
    const auto client = TavuClient::FromItem(item);
    return client ? ToTranscodedImageSource(*client, media.front()->Parts().front()->Address()).Key() : QString();
}

bool PhotoGalleryItemDataSource::IsOutOfReach() const {
    if (!hasFailed_ || !Item()->Client()) return false;
    const auto server = TavuServerManager::Current()->FindServer(TavuClient::FromItem(*Item())->DeviceId());
    return server && !server->IsAvailable();
}

}  // namespace Tavu
