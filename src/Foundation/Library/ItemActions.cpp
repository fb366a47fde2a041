#include "ItemActions.h"

#include <Async/Together.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/ThisPlayer/TimelineSenderManager.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/Paths.h>
#include <Net/Library/ItemOperationClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// The item as its server has it now; without that server, the copy on this device. Null when it is in neither place.
Async::Task<std::shared_ptr<TavuItem>> LoadPresentAsync(std::shared_ptr<TavuItem> item, std::stop_token token) {
    const auto [serverId, address] = OriginalKeyOf(*item);
    const auto server = TavuServerManager::Current()->FindServer(serverId);
    std::shared_ptr<TavuContainer> container;
    if (server && !server->IsUnavailable()) {
        co_await TimelineSenderManager::WaitForReportsAsync(serverId, token);
        const auto client = co_await TavuClient::FromServerAsync(serverId, Timeouts::ClientDefault, token);
        if (!client) co_return nullptr;
        container = co_await client->GetContainerAsync(address, token);
        co_await ApplyDirtyViewStateAsync(container);
    } else {
        container = co_await GetSyncedContainerAsync(item);
    }
    co_return container->Children().empty() ? nullptr : container->Children().front();
}

}  // namespace

Async::Task<> SetItemWatchedAsync(std::shared_ptr<TavuItem> item, bool isWatched, std::optional<qint64> userId,
                                  std::stop_token token) {
    using enum LocalViewStateManager::ServerKnows;
    const qint64 user = userId.value_or(TavuServerManager::Current()->MyTavuAccount().id);
    const auto copy = co_await GetLocallySyncedItemAsync(item);
    auto serverKnows = No;
    std::exception_ptr loss;
    try {
        const auto client = TavuClient::FromItem(*item);
        if (!client->IsSecondaryServer() || (client->IsSelf() && !copy)) {
            co_await ItemOperationClient(item).MarkWatchedAsync(isWatched, token);
            serverKnows = Yes;
        }
    } catch (const TavuException& failure) {
        loss = std::current_exception();
        if (IsRefusal(failure) || IsOperationCanceledException(loss)) throw;
    }
    auto* states = LocalViewStateManager::Current();  // null when the process ends
    const bool isKept =
        states && co_await states->SetItemWatchedAsync(copy ? copy : item, isWatched, serverKnows, user);
    if (loss && !isKept) std::rethrow_exception(loss);
    if (copy && !isKept && serverKnows == No)
        throw TavuException(QObject::tr("“%1” couldn’t be marked. This device’s disk may be full: free up some space, "
                                        "then try again.")
                                .arg(item->GetTitle()));
    auto* events = EventManager::Current();
    emit events->itemWatched(item, isWatched ? item->ViewCount() + 1 : 0);
}

Async::Task<> UpdateViewStateAsync(std::shared_ptr<TavuItem> item, std::stop_token token) {
    if (!item->IsLibraryItem() || item->IsDirectory() || item->IsPhotoItem()) co_return;
    std::shared_ptr<TavuItem> present;
    try {
        present = co_await LoadPresentAsync(item, token);
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        Log("ItemActions").Failed(TavuEventLevel::Warning, "asking how far {0} was watched", item->Address());
    }
    Async::ThrowIfCanceled(token);
    if (!present) co_return;
    const int views = present->ViewCount();
    const auto offset = present->ViewOffset();
    const bool isMarked = item->IsVideoItem() && views != item->ViewCount();
    auto* events = EventManager::Current();
    if (isMarked) emit events->itemWatched(item, views);  // the pages then forget the offset
    if (isMarked || offset != item->ViewOffset()) emit events->itemViewed(item, offset);
    item->SetViewCount(views);
    item->SetViewOffset(offset);
}

bool CanSetWatched(const TavuItem& item, bool isWatched) {
    if (!item.IsDirectory()) return isWatched ? item.CanMarkAsWatched() : item.CanMarkAsUnwatched();
    const int watched = item.Get<int>("viewedLeafCount");
    return item.IsPersonalizableItem() && (isWatched ? watched < item.Get<int>("leafCount") : watched > 0);
}

Async::Task<> SetItemsWatchedAsync(std::vector<std::shared_ptr<TavuItem>> items, bool isWatched, UserSession user,
                                   std::stop_token) {
    constexpr std::size_t batchSize = 4;
    std::erase_if(items, [&](const auto& item) { return item->IsDirectory() || !CanSetWatched(*item, isWatched); });
    for (std::size_t begin = 0; begin < items.size(); begin += batchSize) {
        if (user.IsOver()) break;  // another user has signed in, who has not watched it
        std::vector<Async::Task<>> batch;
        for (std::size_t i = begin; i < std::min(begin + batchSize, items.size()); ++i)
            batch.push_back(SetItemWatchedAsync(items[i], isWatched));
        co_await Async::All(std::move(batch));
    }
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
