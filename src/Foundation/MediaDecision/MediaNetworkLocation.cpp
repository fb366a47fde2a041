#include "MediaNetworkLocation.h"

#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

using namespace TavuNet;

MediaNetworkLocation GetMediaLocation(const TavuItem& item) {
    const auto client = TavuClient::FromItem(item);
    if (client->IsSelf())
        return IsLocallySyncedItem(item) ? MediaNetworkLocation::Synced : MediaNetworkLocation::Device;
    if (GetConnectionType(GetInternetConnectionProfile()) == NetworkType::Cellular)
        return MediaNetworkLocation::Cellular;
    if (!item.IsLibraryItem()) return MediaNetworkLocation::Online;
    return client->IsRemoteServer() ? MediaNetworkLocation::Remote : MediaNetworkLocation::Local;
}

}  // namespace Tavu
