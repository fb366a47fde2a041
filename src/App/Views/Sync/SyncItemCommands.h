#pragma once

#include <App/Controls/Command.h>
#include <Foundation/Sync/TavuSyncItem.h>

/// Commands for a sync item, for all pages that show one.
namespace Tavu {

class PageBase;

/// Opens the form of the item. `SyncListManager` emits a signal when the item has changed.
void EditSyncItem(PageBase& page, const TavuSyncItem& item);
/// Asks for confirmation first, and shows failures. True when the item was deleted.
Async::Task<bool> TryDeleteSyncItemAsync(PageBase* page, TavuSyncItem item);

}  // namespace Tavu
