#include "MainPage.h"

#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Pages/SelectedItem.h>
#include <Foundation/Pages/IPlaylistView.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/Paths.h>
#include <Net/Model/ItemTypes.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QKeyEvent>

namespace Tavu {

using TavuNet::TavuServerManager;

MainPage::MainPage() {
    using enum StandardAppBarButton;
    AddStandardAppBar(Default | Refresh | Servers);
    AddFacet(Async::Make<BackgroundArtFacet>());
}

void MainPage::Open(BindableBase* shown, const QRectF& place) {
    const auto* tile = dynamic_cast<HubDetailedItemDataSource*>(shown);
    if (!tile) return;
    const bool isPhoto = tile->Item()->Type() == TavuNet::TavuItemType::PhotoItem;
    const QString hub = TavuNet::ToTavuMetricsContext(tile->HubIdentifier()).value_or(QString());
    const QString origin = isPhoto ? "grid" : hub;
    ReportItemClick(*tile->Item(), hub);
    if (tile->Item()->Type() == TavuNet::TavuItemType::PlaylistDirectory) {
        SetSelectedItem(shown);
        return IPlaylistView::Current()->Open(*this, tile->Item(), place);
    }
    if (tile->Item()->IsMusicItem())
        return TavuNet::LogExceptionIfFaulted(PlayHubAsync(*this, tile->Item(), TavuNet::MediaType::Music, origin));
    const TavuItemPageNavigationParams parameter{tile->Item(), origin};
    TavuNet::LogExceptionIfFaulted(NavigateBySelectedItemAsync(*this, shown, parameter));
}

void MainPage::Play(BindableBase* shown) {
    const auto* tile = dynamic_cast<HubDetailedItemDataSource*>(shown);
    if (!tile) return;
    ReportClick("play", tile->HubIdentifier());
    const bool isNextOfShow = tile->Item()->IsEpisodeItem() && tile->ItemProgress()->isFromResumableHub;
    TavuNet::LogExceptionIfFaulted(isNextOfShow ? PlayNextOfShowAsync(tile->Item(), tile->HubIdentifier())
                                                : PlayOnDeckVideoAsync(*this, tile->Item(), tile->HubIdentifier()));
}

/// While its server is away, a row keeps the episode that the user has finished since. Then this plays the next one on
/// this device.
Async::Task<bool> MainPage::PlayNextOfShowAsync(std::shared_ptr<TavuNet::TavuItem> episode, QString origin) {
    const auto key = [](const auto& item) { return item->Get("ratingKey"); };
    const QString server = OriginalKeyOf(*episode).first;
    const auto finished = co_await FindFinishedWithoutServerAsync(server);
    const auto isFinished = [&](const auto& item) { return finished.contains(key(item)); };
    if (isFinished(episode)) {
        QString show = episode->Get("grandparentKey");
        if (!show.endsWith(QLatin1StringView("/children"))) show = TavuNet::CombinePaths(show, "children");
        if (const auto copies = co_await FindCopiesWithoutServerAsync(server, show, PageScope().Token())) {
            const auto& all = copies->Children();
            const auto next = std::find_if_not(std::ranges::find(all, key(episode), key), all.end(), isFinished);
            if (next != all.end()) episode = *next;
        }
    }
    co_return co_await PlayOnDeckVideoAsync(*this, episode, origin);
}

bool MainPage::OnAcceleratorKeyActivated(const QKeyEvent& event) {
    const bool isSearch = (event.key() == Qt::Key_F3 || event.key() == Qt::Key_Search) && !event.modifiers();
    const bool isNext = event.key() == Qt::Key_S && event.modifiers() == (Qt::ControlModifier | Qt::ShiftModifier);
    if (event.type() == QEvent::KeyPress && !event.isAutoRepeat()) {
        if (isSearch) emit Chrome().searchBoxRequested();
        if (isNext) CycleToNextAvailablePrimaryServer();
    }
    return isSearch || isNext;
}

void MainPage::CycleToNextAvailablePrimaryServer() {
    auto* manager = TavuServerManager::Current();
    const auto servers = manager->AllServers();
    const auto present = servers.indexOf(manager->PrimaryServer());  // -1 when it is not among them
    for (int step = 1; step <= servers.size(); ++step) {
        const auto& server = servers[(present + step) % servers.size()];
        if (!manager->CanBePrimaryServer(*server)) continue;
        manager->SetPrimaryServer(server, TavuNet::PrimaryServerChangeReason::Picker, "cycle server");
        return;
    }
}

}  // namespace Tavu
