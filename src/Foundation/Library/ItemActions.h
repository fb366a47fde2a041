#pragma once

#include <Async/Task.h>
#include <Net/Model/TavuItem.h>

/// Actions of pages and players on an item of a library, wherever the item is stored. Main thread only.
namespace Tavu {

/// Marks an item as watched or unwatched on its server and in the copy on this device, and then raises
/// `EventManager::itemWatched` for the pages that show it. Fails, and changes nothing here, when the server refuses; a
/// server that cannot be reached is told later. `userId` is who has watched it; by default the present user.
Async::Task<> SetItemWatchedAsync(std::shared_ptr<TavuNet::TavuItem> item, bool isWatched,
                                  std::optional<qint64> userId = {}, std::stop_token token = {});

/// The season or episode after `item` for an offset of 1, the one before for -1. The first follows the last.
Async::Task<std::shared_ptr<TavuNet::TavuItem>> GetSiblingAsync(std::shared_ptr<TavuNet::TavuItem> item, int offset,
                                                                std::stop_token token = {});

}  // namespace Tavu
