#include "ChannelStoreItemDataSource.h"

#include "ChannelPopup.h"

#include <App/Pages/PageBase.h>
#include <App/Pages/SelectedItem.h>
#include <App/Pictures/TranscodedImageSource.h>
#include <App/Popups/GenericProgressPopup.h>
#include <App/Popups/TryOrTell.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Net/Http/Paths.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// Loads the content of the channel. The last part of its address is its identifier.
Async::Task<std::any> GetRootAsync(std::shared_ptr<TavuItem> channel) {
    const QString plugin = ToPathSegment(channel->Address().section('/', -1));
    co_return co_await TavuClient::FromItem(*channel)->GetContainerAsync("/:/plugins/" + plugin + "/root");
}

Async::Task<> OpenAsync(PageBase& page, std::shared_ptr<ChannelStoreItemDataSource> tile, std::stop_token visit) {
    page.SetSelectedItem(tile.get());
    const auto channel = co_await Async::Make<ChannelPopup>(tile->Item())->ShowAsync(visit);
    if (!channel) co_return;
    const auto load = GetRootAsync(channel);
    const QString title = QObject::tr("Opening %1").arg(tile->Title());
    co_await Async::Make<GenericProgressPopup>(title, [load] { return load; })->ShowAsync(visit);
    const bool isGivenUp = !load.IsDone();
    if (isGivenUp || !co_await TryOrTellAsync(QObject::tr("Can’t open %1").arg(tile->Title()), load)) co_return;
    const auto container = std::any_cast<TavuClient::Container>(load.Get());
    co_await NavigateBySelectedItemAsync(page, tile.get(),
                                         TavuItemPageNavigationParams{.item = channel, .container = container});
}

}  // namespace

QString ChannelStoreItemDataSource::Image() const { return ToTranscodedImageSource(*Item()).Key(); }

void ChannelStoreItemDataSource::SetInstalled(bool isInstalled) {
    Item()->Set("installed", isInstalled);
    OnPropertiesChanged();
}

void OpenChannel(PageBase& page, ChannelStoreItemDataSource& tile) {
    const std::shared_ptr<ChannelStoreItemDataSource> kept(std::const_pointer_cast<void>(tile.KeepAlive()), &tile);
    if (page.CanShowPopup()) LogExceptionIfFaulted(OpenAsync(page, kept, page.PageScope().Token()));
}

void Show(ChannelStoreItems& tiles, const TavuContainer& container) {
    SmartRefresh(tiles, container.Children(),
                 MergeItems([](const auto& item) { return Async::Make<ChannelStoreItemDataSource>(item); }));
}

void FollowInstallations(Async::Scope& scope, std::function<std::vector<ChannelStoreItems*>()> lists) {
    const auto follow = [&](auto change, bool isInstalled) {
        Platform::Listen(EventManager::Current(), change, scope.Context(), [=](const EventManager::Item& channel) {
            for (ChannelStoreItems* tiles : lists())
                if (const auto tile = GetMatchingItem(*tiles, *channel)) tile->SetInstalled(isInstalled);
        });
    };
    follow(&EventManager::channelInstalled, true);
    follow(&EventManager::channelUninstalled, false);
}

}  // namespace Tavu
