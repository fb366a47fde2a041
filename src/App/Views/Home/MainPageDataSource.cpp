#include "MainPageDataSource.h"

#include <App/Model/Lists/ItemRows.h>
#include <App/Pages/Navigation/PageFocus.h>
#include <App/Pages/PageBase.h>
#include <App/Window/StartMarks.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/ThisPlayer/TimelineSenderManager.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Library/TavuHubClient.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

MainPageState MainPageDataSource::SaveState() const {
    State state;
    if (!container_) return state;
    TavuContainer::Items hubs;
    for (const auto& hub : *hubs_) hubs.push_back(hub->Parent());
    state.hubs = ToState(TavuContainer(*container_, std::move(hubs)));
    return state;
}

/// Succeeds without saved rows, too: the home page has to be at the bottom of the history.
bool MainPageDataSource::RestoreState(const State& state) {
    const auto container = TavuHubClient::Restore(state.hubs);
    if (!container) return true;
    Show(container);
    TavuNet::LogExceptionIfFaulted(ShowUnsentStatesAsync(container));
    return true;
}

/// The saved rows do not have what was watched since without their server.
Async::Task<> MainPageDataSource::ShowUnsentStatesAsync(Container saved) {
    co_await ApplyDirtyViewStateAsync(saved);
    if (container_ == saved) SmartRefresh(*hubs_, *saved);
}

bool MainPageDataSource::IsEmpty() const {
    return std::ranges::none_of(*hubs_, [](const auto& hub) { return hub->HasItems(); });
}

void MainPageDataSource::Clear() {
    run_.End();
    hubs_->Clear();
    container_.reset();
    emit isLoadingChanged();
}

Async::Task<> MainPageDataSource::RefreshStateAsync(PageRefreshReason reason) {
    Trace().Debug("RefreshStateAsync({0})", EnumName(reason));
    const ProgressBarScope busy(Page());
    using enum PageRefreshReason;
    const bool isSupported = CheckIfHubsAreSupported();
    const bool isOther = reason == AccountSwitch || reason == PrimaryServerSwitch;
    // The content of another user or server must not stay visible.
    if (!isSupported || isOther) Clear();
    const auto run = run_.Begin();
    const auto client = TavuClient::FromPrimaryServer();
    if (isSupported && client)
        co_return co_await RefreshAsync(client, reason == FullRefresh || reason == AccountSwitch, run);
    if (!isOther) co_return;
    // No request for rows would tell that the new server has just gone off. Then it has no libraries to select, either.
    SetModelessMessage(nullptr);
    const auto server = TavuServerManager::Current()->PrimaryServer();
    if (server && co_await server->IsReachableAsync(run)) CheckIfHubsAreSupported();
    else RefreshOnReturn();
}

Async::Task<> MainPageDataSource::RefreshAsync(TavuClient::Pointer client, bool onlyTransient, std::stop_token run) {
    try {
        if (!hubs_->IsEmpty()) co_await TimelineSenderManager::WaitForReportsAsync(client->DeviceId(), run);
        isStale_ = false;
        Show(co_await TavuHubClient::DownloadHomeAsync(client, onlyTransient, run));
        if (isStale_ && Page() && Page()->IsInPage()) RefreshLater();
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        Trace().Failed("getting MainPage hubs");
        isStale_ = true;
        if (hubs_->IsEmpty())
            SetModelessMessage(Async::Make<ModelessMessageDataSource>(MessageType::Error,
                                                                      tr("Error encountered while retrieving hubs")));
        RefreshOnReturn();
    }
}

void MainPageDataSource::Show(const Container& container) {
    container_ = container;
    SmartRefresh(*hubs_, *container);
    emit isLoadingChanged();
    if (!hubs_->IsEmpty()) LogWhenShown("home rows");
}

bool MainPageDataSource::CheckIfHubsAreSupported() {
    const auto server = TavuServerManager::Current()->PrimaryServer();
    const bool isSupported = server && IsSupported(*server, ConnectionCapability::Hubs);
    SetModelessMessage(
        server && !isSupported
            ? Async::Make<ModelessMessageDataSource>(
                  MessageType::Information, tr("Select a library entry from the navigation menu to view content"))
            : nullptr);
    return isSupported;
}

void MainPageDataSource::SetModelessMessage(std::shared_ptr<ModelessMessageDataSource> message) {
    if (!modelessMessage_ && !message) return;
    modelessMessage_ = std::move(message);
    emit modelessMessageChanged();
    emit isLoadingChanged();
}

void MainPageDataSource::OnNavigatedTo(NavigationMode mode) {
    PageDataSource::OnNavigatedTo(mode);
    CheckIfHubsAreSupported();
    SetBreadcrumbs();
    // The connection to the server is otherwise tested only now and then, while the shell says on this page that the
    // server is away.
    const auto* manager = TavuServerManager::Current();
    const auto look = [this, manager] {
        const auto server = manager->PrimaryServer();
        if (server && server->IsUnavailable()) RefreshOnReturn();
    };
    Platform::Listen(manager, &TavuServerManager::activeConnectionStateChanged, PageScope().Context(), look);
    look();
    if (mode == NavigationMode::Back && isStale_) RefreshLater();
}

void MainPageDataSource::SetBreadcrumbs() { ShowTrail({NavigationItem(NavigationPage::Home, tr("Home"))}); }

// Changes of items, here or elsewhere in the application.

void MainPageDataSource::RegisterPageAndSubPageScope(Async::Scope& scope) {
    PageDataSource::RegisterPageAndSubPageScope(scope);
    const auto* events = EventManager::Current();
    Platform::Listen(events, &EventManager::playlistCreated, scope.Context(), [this] { RefreshLater(); });
    // Nothing is signaled when a video is left within its first minute, but its server continues it all the same.
    Platform::Listen(events, &EventManager::playRequested, scope.Context(), [this] { isStale_ = true; });
    // The rows were loaded as soon as the server was back, maybe before it learned what was watched without it.
    if (const auto* states = LocalViewStateManager::Current())
        Platform::Listen(states, &LocalViewStateManager::uploaded, scope.Context(), [this](const QString& serverId) {
            if (serverId == TavuServerManager::Current()->PrimaryServerId()) RefreshLater();
        });
}

void MainPageDataSource::OnItemWatched(const EventManager::Item& item, int viewCount) {
    isStale_ = true;
    PageDataSource::OnItemWatched(item, viewCount);
    // Behind another page, the rows are refreshed when the user returns.
    if (Page() && Page()->IsInPage() && IsInRow(*item, &TavuHubDataSource::IsWatchedStateDependentHub)) RefreshLater();
}

void MainPageDataSource::OnItemViewed(const EventManager::Item& item, std::chrono::milliseconds offset) {
    isStale_ = true;
    PageDataSource::OnItemViewed(item, offset);
    // What was watched last comes first in its row, so the user finds it there when he returns.
    const bool isFilm = item->IsEpisodeItem() || item->Type() == TavuItemType::MovieItem;
    const bool comesFirst = isFilm && OriginalKeyOf(*item).first == TavuServerManager::Current()->PrimaryServerId();
    for (const auto& hub : *hubs_)
        if (Page() && comesFirst && hub->IsContinueWatching())
            PageFocus::ComeBackTo(Page()->lastPlace, hub->Tiles(), GetMatchingRow(hub->Tiles(), *item));
    if (IsInRow(*item, &TavuHubDataSource::IsContinueWatching)) RefreshLater();
}

bool MainPageDataSource::IsInRow(const TavuItem& item, bool (TavuHubDataSource::*kind)() const) const {
    return std::ranges::any_of(
        *hubs_, [&](const auto& hub) { return ((*hub).*kind)() && GetMatchingRow(hub->Tiles(), item) >= 0; });
}

}  // namespace Tavu
