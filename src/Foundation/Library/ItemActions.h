#pragma once

#include <Async/Task.h>
#include <Net/Model/TavuItem.h>

/// What pages and players do with an item of a library, wherever it is kept. Main thread only.
namespace Tavu {

/// Tells everybody who needs to know: the server, the copy on this device, and at last the pages that show the item
/// (`EventManager::itemWatched`). Fails, and tells nobody here, when the server refuses; one that cannot be reached is
/// told later, if there is a copy.
Async::Task<> SetItemWatchedAsync(std::shared_ptr<TavuNet::TavuItem> item, bool isWatched, std::stop_token token = {});

/// The next season or episode with an offset of 1, the one before with -1. Behind the last comes the first.
Async::Task<std::shared_ptr<TavuNet::TavuItem>> GetSiblingAsync(std::shared_ptr<TavuNet::TavuItem> item, int offset,
                                                                std::stop_token token = {});

}  // namespace Tavu
