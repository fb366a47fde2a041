#include "ChannelsPage.h"

#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/Facets/ProgressBarFacet.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

ChannelsPageDataSource::ChannelsPageDataSource()
    : OnlinePageDataSource(NavigationPage::ChannelsPage, "ChannelsPageDataSource_Information_NoChannelsInstalled") {
    SetClient(TavuNet::TavuClient::FromPrimaryServer());
}

/// The list changes when a channel is opened, too: the server sorts it by last use.
void ChannelsPageDataSource::RegisterPageAndSubPageScope(Async::Scope& scope) {
    auto* events = EventManager::Current();
    for (const auto change :
         {&EventManager::channelAccessed, &EventManager::channelInstalled, &EventManager::channelUninstalled})
        Platform::Listen(events, change, scope.Context(), [this] { RefreshLater(); });
}

ChannelsPage::ChannelsPage() {
    using enum StandardAppBarButton;
    AddStandardAppBar(Default | ChannelStore);
    AddFacet(Async::Make<ProgressBarFacet>());
    AddFacet(Async::Make<BackgroundArtFacet>());
}

}  // namespace Tavu
