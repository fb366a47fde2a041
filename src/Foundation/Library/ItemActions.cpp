#include "ItemActions.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Http/Paths.h>
#include <Net/Library/ItemOperationClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/Cancellation.h>

namespace Tavu {

using namespace TavuNet;

Async::Task<> SetItemWatchedAsync(std::shared_ptr<TavuItem> item, bool isWatched, std::stop_token token) {
    using enum LocalViewStateManager::ServerKnows;
    const auto copy = co_await GetLocallySyncedItemAsync(item);
    auto serverKnows = No;
    try {
        const auto client = TavuClient::FromItem(*item);
        if (!client->IsSecondaryServer() || (client->IsSelf() && !copy)) {
            co_await ItemOperationClient(item).MarkWatchedAsync(isWatched, token);
            serverKnows = Yes;
        }
    } catch (const TavuException& failure) {
        if (!copy || IsRefusal(failure) || IsOperationCanceledException(std::current_exception())) throw;
    }
    const bool isKept =
        !copy || co_await LocalViewStateManager::Current()->SetItemWatchedAsync(copy, isWatched, serverKnows);
    if (!isKept && serverKnows == No)
        throw TavuException(QObject::tr("“%1” couldn’t be marked. This device’s disk may be full: free up some space, "
                                        "then try again.")
                                .arg(item->GetTitle()));
    auto* events = EventManager::Current();
    emit events->itemWatched(item, isWatched ? item->ViewCount() + 1 : 0);
}

Async::Task<std::shared_ptr<TavuItem>> GetSiblingAsync(std::shared_ptr<TavuItem> item, int offset,
                                                       std::stop_token token) {
    QString address = item->Get("parentKey");
    if (!address.endsWith("/children")) address = CombinePaths(address, "children");
    const auto container = co_await TavuClient::FromItem(*item)->GetContainerAsync(address, token);
    auto siblings = container->Children();
    std::erase_if(siblings, [](const auto& sibling) { return sibling->IsAllLeavesItem(); });  // "All episodes"
    if (siblings.empty()) throw TavuException("There is nothing at " + address);
    const auto isIt = [&](const auto& sibling) { return sibling->Get("ratingKey") == item->Get("ratingKey"); };
    const auto found = std::ranges::find_if(siblings, isIt);
    const auto place = (found == siblings.end() ? -1 : found - siblings.begin()) + offset;
    if (place < 0) co_return siblings.back();
    co_return place < std::ssize(siblings) ? siblings[std::size_t(place)] : siblings.front();
}

}  // namespace Tavu
