#include "WatchedStatusDataSource.h"

#include <Async/Clock.h>
#include <Foundation/Library/ItemActions.h>
#include <Net/Http/TavuClient.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr std::chrono::milliseconds longestSecondClick{1'500};
constexpr std::chrono::milliseconds timeToTakeBack{30'000};

}  // namespace

void WatchedStatusDataSource::SetItem(Item item) {
    if (!item || !item_ || item->Get("ratingKey") != item_->Get("ratingKey")) marked_.reset();
    item_ = std::move(item);
    OnPropertiesChanged();
}

void WatchedStatusDataSource::SetDirectoryContainer(Container container) {
    directoryContainer_ = std::move(container);
    OnPropertiesChanged();
}

bool WatchedStatusDataSource::CanMark(bool isWatched) const {
    if (!item_) return false;
    if (!item_->IsDirectory() || item_->Type() == TavuItemType::ShowDirectory) return CanSetWatched(*item_, isWatched);
    return directoryContainer_ && std::ranges::any_of(directoryContainer_->Children(), [&](const auto& child) {
               return !child->IsDirectory() && CanSetWatched(*child, isWatched);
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
    const auto now = [] { return Async::Clock::Current().Uptime(); };
    if (marked_ && now() - marked_->time < longestSecondClick) co_return;
    if (marking_) {  // the server would count each request as a viewing
        if (*marking_ != isWatched) run_.End();
        co_return;
    }
    marking_ = isWatched;
    const std::stop_token run = run_.Begin();
    auto marked = marked_ && now() - marked_->time < timeToTakeBack ? *marked_ : Marked();
    const auto end = qScopeGuard([&] {
        marking_.reset();
        marked.time = now();
        if (item_->IsDirectory()) marked_ = marked;
    });
    const UserSession user;
    Items items = co_await GetLeafItemsAsync();
    std::erase_if(items, [&](const auto& item) { return !CanSetWatched(*item, isWatched); });
    const auto isOther = [&](const auto& item) { return !marked.episodes.contains(item->Get("ratingKey")); };
    if (std::ranges::all_of(items, isOther)) marked.episodes.clear();
    if (isWatched || marked.episodes.isEmpty())  // "Mark watched" always marks them all
        for (const auto& item : items) marked.episodes << item->Get("ratingKey");
    std::erase_if(items, isOther);
    co_await SetItemsWatchedAsync(items, isWatched, user, run);
    OnPropertiesChanged();
}

}  // namespace Tavu
