#pragma once

#include <App/Pages/SyncableContent.h>
#include <Foundation/Sync/TavuSyncItem.h>

namespace Tavu {

/// A sync item for everything that a page offers, in the qualities that the user chose last. The account service does
/// not know the item yet. Main thread only.
TavuSyncItem CreateSyncItemFromDefaults(const SyncableContent& content);

}  // namespace Tavu
