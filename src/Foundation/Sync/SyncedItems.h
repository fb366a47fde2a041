#pragma once

#include <Async/Task.h>
#include <Net/Model/TavuItem.h>

/// What this application's own server has: copies of other servers' items that the user took along, and the films,
/// music and pictures of this device. For items with a client. Any thread.
namespace Tavu {

/// The item is such a copy.
bool IsLocallySyncedItem(const TavuNet::TavuItem& item);
/// The item is in the library of this device.
bool IsItemFromLocalLibrary(const TavuNet::TavuItem& item);
/// One or the other: its files need no server.
bool IsOnThisDevice(const TavuNet::TavuItem& item);

/// The copy of an item, which may be the item itself; null when there is none.
Async::Task<std::shared_ptr<TavuNet::TavuItem>> GetLocallySyncedItemAsync(std::shared_ptr<TavuNet::TavuItem> item);

}  // namespace Tavu
