#pragma once

#include <Async/Task.h>
#include <Net/Devices/UserToken.h>
#include <Net/Model/TavuItem.h>

#include <vector>

/// Actions of pages and players on an item of a library, wherever the item is stored. Main thread only.
namespace Tavu {

/// Marks an item as watched or unwatched on its server and in the copy on this device, and then raises
/// `EventManager::itemWatched` for the pages that show it. Fails, and changes nothing here, when the server refuses; a
/// server that cannot be reached is told later. `userId` is who has watched it; by default the present user.
Async::Task<> SetItemWatchedAsync(std::shared_ptr<TavuNet::TavuItem> item, bool isWatched,
                                  std::optional<qint64> userId = {}, std::stop_token token = {});

/// Asks the server how far the user has watched the item by now, maybe on another device. Then `item` says so, and
/// pages that show something else are told by the events of `EventManager`. What this device has yet to send to the
/// server counts as well. Without an answer, `item` stays as it is. Fails only by cancellation.
Async::Task<> UpdateViewStateAsync(std::shared_ptr<TavuNet::TavuItem> item, std::stop_token token);

/// Whether anything is left to mark of a film or an episode, or of the episodes in a show or season. Some items can be
/// marked either way.
bool CanSetWatched(const TavuNet::TavuItem& item, bool isWatched);
/// Marks the films and episodes among these items, except those that are marked already. Ends with the first failure,
/// with the session of `user`, or when `token` stops; what was marked before stays marked.
Async::Task<> SetItemsWatchedAsync(std::vector<std::shared_ptr<TavuNet::TavuItem>> items, bool isWatched,
                                   TavuNet::UserSession user, std::stop_token token = {});

/// The season or episode after `item` for an offset of 1, the one before for -1. The first follows the last.
Async::Task<std::shared_ptr<TavuNet::TavuItem>> GetSiblingAsync(std::shared_ptr<TavuNet::TavuItem> item, int offset,
                                                                std::stop_token token = {});

}  // namespace Tavu
