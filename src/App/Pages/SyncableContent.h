#pragma once

#include <Foundation/Sync/TavuSyncItemMetadataType.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// What the command "Sync" of a page can copy to this device.
struct SyncableContent {
    std::shared_ptr<TavuNet::TavuItem> item;
    QString path;   ///< the list on its server, with its filter and sort order
    QString title;  ///< the suggested title, which the user may change
    TavuSyncItemMetadataType metadataType = TavuSyncItemMetadataType::Unknown;
    bool canChange = true;  ///< false while the page shows the synced copies

    bool operator==(const SyncableContent&) const = default;
};

}  // namespace Tavu
