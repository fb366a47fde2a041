#include "WatchedStatusDataSource.h"

#include <Async/Clock.h>
#include <Foundation/Library/ItemActions.h>
#include <Net/Http/TavuClient.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr std::chrono::milliseconds longestSecondClick{1'500};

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
    if (!item_->IsDirectory() || item_->Type() == TavuItemType::ShowDirectory) return CanSetWatched(*item_, isWatched);
    return directoryContainer_ && std::ranges::any_of(directoryContainer_->Children(), [&](const auto& child) {
               return !child->IsDirectory() && CanSetWatched(*child, isWatched);
           });
}

Async::Task<WatchedStatusDataSource::Items> WatchedStatusDataSource::GetLeafItemsAsync(std::stop_token token) {
    if (!item_->IsDirectory()) co_return {item_};
    if (!directoryContainer_) co_return {};
    const Items children = directoryContainer_->Children();
    if (item_->Type() != TavuItemType::ShowDirectory) co_return children;

    // The children of a show are seasons, so their episodes have to be loaded.
    const auto all = std::ranges::find_if(children, [](const auto& child) { return child->IsAllLeavesItem(); });
    const auto client = TavuClient::FromItem(*item_);
    if (all != children.end()) co_return (co_await client->GetContainerAsync((*all)->Address(), token))->Children();
    Items episodes;
    for (const auto& season : children) {
        const auto container = co_await client->GetContainerAsync(season->Address(), token);
        std::ranges::copy(container->Children(), std::back_inserter(episodes));
    }
    co_return episodes;
}

Async::Task<> WatchedStatusDataSource::MarkWatchedAsync(bool isWatched) {
    const auto now = [] { return Async::Clock::Current().Uptime(); };
    if (lastCommand_ && now() - *lastCommand_ < longestSecondClick) co_return;
    if (marking_) {  // the server would count each request as a viewing
        if (*marking_ != isWatched) run_.End();
        co_return;
    }
    marking_ = isWatched;
    const std::stop_token run = run_.Begin();
    const auto rememberTime = [this, now] {
        if (item_->IsDirectory()) lastCommand_ = now();
    };
    rememberTime();
    const auto end = qScopeGuard([this, rememberTime] {
        marking_.reset();
        rememberTime();
    });
    const UserSession user;
    co_await SetItemsWatchedAsync(co_await GetLeafItemsAsync(run), isWatched, user, run);
    OnPropertiesChanged();
}

}  // namespace Tavu
