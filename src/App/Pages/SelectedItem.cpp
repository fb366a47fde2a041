#include "SelectedItem.h"

#include "PageBase.h"
#include "ServerConsent.h"

#include <App/Model/Items/ITavuItemDataSource.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/FailureText.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tools/Cancellation.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;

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

Async::Task<> PlayHubAsync(PageBase& page, PlayQueue::Item item, MediaType type, QString origin) {
    const PlayRequest press(page, {.selectedItem = item});
    if (!press) co_return;
    PlayQueue::Container container;
    QString failure;
    try {
        const ProgressBarScope busy(&page);
        container = co_await TavuClient::FromItem(*item)->GetContainerAsync(item->containerAddress, press.Token());
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        failure = FailureText();
    }
    if (!container) {
        if (!co_await TellOfFailureAsync(QObject::tr("Error"), failure, TavuClient::FromItem(*item)->DeviceId(),
                                         UntilNextPlayRequest()))
            co_return;
        PlayRequest::EndCurrent();
        co_return co_await PlayHubAsync(page, item, type, origin);
    }
    co_await PlayNewPlayQueueAsync(
        page,
        {.container = container, .selectedItem = item, .origin = origin, .queueType = type, .end = press.Token()});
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
