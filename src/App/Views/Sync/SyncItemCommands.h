#pragma once

#include <App/Controls/Command.h>
#include <Foundation/Sync/TavuSyncItem.h>

/// What the user can do with something that he wants to have on this device, wherever he sees it.
namespace Tavu {

class PageBase;

/// Opens the form of the item. Whoever shows the item hears from `SyncListManager` when it has changed.
void EditSyncItem(PageBase& page, const TavuSyncItem& item);
/// Whether it has gone. Asks first, and tells what went wrong.
Async::Task<bool> TryDeleteSyncItemAsync(PageBase* page, TavuSyncItem item);

}  // namespace Tavu
