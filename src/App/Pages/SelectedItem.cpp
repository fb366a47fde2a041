#include "SelectedItem.h"

#include "PageBase.h"

#include <App/Model/Items/ITavuItemDataSource.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <Foundation/Pages/NavigateByItem.h>

#include <QScopeGuard>

namespace Tavu {

namespace {

PlayQueue::Item ItemOf(BindableBase* tile) {
    const auto* shown = dynamic_cast<ITavuItemDataSource*>(tile);
    return shown ? shown->Item() : nullptr;
}

}  // namespace

Async::Task<bool> PlaySelectedMediaAsync(PageBase& page, PlayQueue::Container list, BindableBase* tile,
                                         QString origin) {
    const auto item = ItemOf(tile);
    if (!item) co_return false;
    page.SetSelectedItem(tile);
    co_return co_await PlayMediaAsync(page, {.container = list, .selectedItem = item, .origin = origin});
}

Async::Task<> NavigateBySelectedItemAsync(PageBase& page, BindableBase* tile, NavigationParameter parameter) {
    static bool isNavigating = false;
    const auto item = ItemOf(tile);
    if (!item || isNavigating) co_return;
    isNavigating = true;
    const auto end = qScopeGuard([] { isNavigating = false; });
    page.SetSelectedItem(tile);
    co_await NavigateByItemAsync(page, item, parameter);
}

}  // namespace Tavu
