#include "WatchedStatusDataSource.h"

#include <Async/Together.h>
#include <Foundation/Library/ItemActions.h>
#include <Net/Devices/UserToken.h>
#include <Net/Http/TavuClient.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr std::size_t batchSize = 4;

bool CanMarkItem(const TavuItem& item, bool isWatched) {
    return isWatched ? item.CanMarkAsWatched() : item.CanMarkAsUnwatched();
}

}  // namespace

void WatchedStatusDataSource::SetItem(Item item) {
    item_ = std::move(item);
    OnPropertiesChanged();
}

void WatchedStatusDataSource::SetDirectoryContainer(Container container) {
    directoryContainer_ = std::move(container);
    OnPropertiesChanged();
}

bool WatchedStatusDataSource::CanMark(bool isWatched) const {
    if (!item_) return false;
    if (!item_->IsDirectory()) return CanMarkItem(*item_, isWatched);
    if (item_->Type() == TavuItemType::ShowDirectory) {
        const int watched = item_->Get<int>("viewedLeafCount");
        return item_->IsPersonalizableItem() && (isWatched ? watched < item_->Get<int>("leafCount") : watched > 0);
    }
    return directoryContainer_ && std::ranges::any_of(directoryContainer_->Children(), [&](const auto& child) {
               return CanMarkItem(*child, isWatched);
           });
}

Async::Task<WatchedStatusDataSource::Items> WatchedStatusDataSource::GetLeafItemsAsync() {
    if (!item_->IsDirectory()) co_return {item_};
    if (!directoryContainer_) co_return {};
    const Items children = directoryContainer_->Children();
    if (item_->Type() != TavuItemType::ShowDirectory) co_return children;

    // The children of a show are seasons, so their episodes have to be loaded.
    const auto all = std::ranges::find_if(children, [](const auto& child) { return child->IsAllLeavesItem(); });
    const auto client = TavuClient::FromItem(*item_);
    if (all != children.end()) co_return (co_await client->GetContainerAsync((*all)->Address()))->Children();
    Items episodes;
    for (const auto& season : children) {
        const auto container = co_await client->GetContainerAsync(season->Address());
        std::ranges::copy(container->Children(), std::back_inserter(episodes));
    }
    co_return episodes;
}

Async::Task<> WatchedStatusDataSource::MarkWatchedAsync(bool isWatched) {
    if (std::exchange(isMarking_, true)) co_return;  // the server would count each request as a viewing
    const auto end = qScopeGuard([this] { isMarking_ = false; });
    const UserSession user;
    Items items = co_await GetLeafItemsAsync();
    std::erase_if(items, [&](const Item& item) { return !CanMarkItem(*item, isWatched); });
    for (std::size_t begin = 0; begin < items.size(); begin += batchSize) {
        if (user.IsOver()) break;  // another user has signed in, who has not watched it
        std::vector<Async::Task<>> batch;
        for (std::size_t i = begin; i < std::min(begin + batchSize, items.size()); ++i)
            batch.push_back(SetItemWatchedAsync(items[i], isWatched));
        co_await Async::All(std::move(batch));
    }
    OnPropertiesChanged();
}

}  // namespace Tavu
