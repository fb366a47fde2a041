#pragma once

#include <Foundation/Sync/TavuSyncItemMetadataType.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// What a page offers to take along.
struct SyncableContent {
    std::shared_ptr<TavuNet::TavuItem> item;
    QString path;   ///< where its server lists it, as it is filtered and sorted
    QString title;  ///< the user may change it
    TavuSyncItemMetadataType metadataType = TavuSyncItemMetadataType::Unknown;
    bool canChange = true;  ///< false while the page shows the copies

    bool operator==(const SyncableContent&) const = default;
};

}  // namespace Tavu
