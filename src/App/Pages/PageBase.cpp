#include "PageBase.h"

#include "PageDataSource.h"

#include <App/Model/Items/ShareData.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/Navigation/PageFrame.h>
#include <App/Pictures/PictureStore.h>
#include <App/Popups/PlayResumePopup.h>
#include <App/Window/Desktop.h>
#include <App/Window/InputMode.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Pages/StaticFacet.h>
#include <Foundation/PlayQueues/CreatePlayQueueParameters.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Library/ItemDetails.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

using TavuNet::CrashReportHelper;
using TavuNet::LogExceptionIfFaulted;
using TavuNet::LogExceptionIfThrown;
using TavuNet::TavuEventLevel;
using TavuNet::TavuServerManager;

namespace Tavu {

PageBase::~PageBase() {
    for (const auto& facet : facets_) facet->SetPage(nullptr);
    for (StaticFacetBase* facet : StaticFacetBase::All())
        if (facet->Page() == this) facet->SetPage(nullptr);
    if (PageNavigation::Current() == this) PageNavigation::SetCurrentPage(nullptr, {});
}

PageFrame* PageBase::Frame() const { return frame_; }
LayoutAwareState PageBase::LayoutState() const { return frame_ ? frame_->LayoutState() : LayoutAwareState::None; }
std::optional<NavigationPage> PageBase::Kind() const { return type_->page; }

std::vector<std::shared_ptr<PageFacet>> PageBase::Facets() const {
    const IPageBase* shown = IsTavuShell() ? PageNavigation::Current() : nullptr;
    return shown ? shown->Facets() : facets_;
}

void PageBase::AddFacet(std::shared_ptr<PageFacet> facet) {
    facet->SetPage(this);
    facets_.push_back(std::move(facet));
}

Async::Scope& PageBase::PageScope() {
    if (!isInPage_) {
        std::stop_source visit;
        visit.request_stop();
        return endedScope_.emplace(visit.get_token());
    }
    if (!pageScope_) pageScope_.emplace(Token());
    return *pageScope_;
}

Async::Task<bool> PageBase::NavigateSafelyAsync(NavigationPage page, NavigationParameter parameter) {
    if (page != NavigationPage::Home)
        co_return co_await NavigationHelper::NavigateSafelyAsync(*this, NavigationHelper::ToPageType(page), parameter);
    GoHome();
    co_return true;
}

bool PageBase::CanShowPopup() const { return isInPage_ && !IsPopupOpen(); }

bool PageBase::IsPopupOpen() const {
    const auto* popups = PopupHost::Current();  // destroyed with the window, maybe before the last coroutine of a page
    return popups && popups->IsPopupOpen();
}

bool PageBase::IsCovered() const {
    const auto* popups = PopupHost::Current();
    return popups && popups->Cover();
}

QPointF PageBase::GetDialogLocation(const QRectF& button) {
    const double offset = Desktop::IsRightToLeft() ? -25 : 25;
    return {button.center().x() + offset, button.top() + 50};
}

void PageBase::OpenFlyout(TavuMenuFlyout::Commands commands, const QRectF& place) {
    const auto flyout = Async::Make<TavuMenuFlyout>(std::move(commands), place);
    const auto log = [this, name = flyout->ClassName()](const char* what) {
        Trace().Crumb(TavuEventLevel::Verbose, "{0} flyout {1}", name, what);
    };
    connect(flyout.get(), &TavuMenuFlyout::closed, this, [this, log, closed = flyout.get()] {
        log("closed");
        if (chrome_->Flyout().get() == closed) chrome_->SetFlyout(nullptr);
    });
    log("opened");
    chrome_->SetFlyout(flyout);
}

Async::Task<RestartResumeDecision> PageBase::ShowRestartResumeDialogAsync(std::shared_ptr<TavuNet::TavuItem> item,
                                                                          std::stop_token token) {
    const auto popup = Async::Make<PlayResumePopup>(item, ShareData(*item).title);
    const std::stop_callback givenUp(token, [&] { popup->Close(); });
    co_return co_await popup->ShowAsync(PageScope().Token());
}

void PageBase::GoBack() {
    if (frame_) frame_->GoBack();
}

Async::Task<> PageBase::ChannelUpAsync() {
    if (const auto& commands = chrome_->Commands()) emit commands->moreToggled();
    co_return;
}

bool PageBase::OnBackPress() {
    const auto commands = chrome_->Commands();  // a copy, since `leave` may exchange them
    if (!commands || !commands->leave) return frame_ && frame_->GoBack();
    commands->leave();
    return true;
}

bool PageBase::OnForwardPress() { return frame_ && frame_->GoForward(); }

void PageBase::OnRefreshPress() {
    OnUserRefresh();
    LogExceptionIfFaulted(RefreshAsync());
}

void PageBase::GoHome() {
    if (IsTavuShell()) {
        if (auto* page = dynamic_cast<PageBase*>(PageNavigation::Current())) page->GoHome();
        return;
    }
    if (!frame_ || (frame_->CanGoBack() && !frame_->PopToRoot())) return;
    PageBase& root = *frame_->CurrentPage();
    // This starts over at the home page, so the page forgets where the user was on it.
    root.lastPlace.reset();
    if (auto* dataSource = qobject_cast<PageDataSource*>(root.UntypedDataSource())) dataSource->backState.reset();
    const PageType* home = NavigationHelper::ToPageType(NavigationPage::Home);
    if (home && root.type_ != home) frame_->Navigate(*home);
}

Async::Task<bool> PageBase::LeaveIfGoneAsync(std::exception_ptr failure) {
    const auto life = KeepAlive();
    if (!IsInPage() || !TavuNet::IsNotFound(failure)) co_return false;
    co_await RefreshAsync();
    co_return !IsInPage();
}

Async::Task<> PageBase::RefreshAsync() {
    Trace().Crumb("Refreshing page");
    if (auto* pictures = PictureStore::Current()) pictures->TryAgain();
    co_return;
}

void PageBase::ReportPageNavigation() const {
    if (const auto properties = GetMetricsPageProperties(); !properties.isEmpty())
        Tavu::ReportPageNavigation(properties);
}

void PageBase::ReportClick(const QString& action, const QString& context) const {
    const auto properties = GetMetricsPageProperties();
    if (properties.isEmpty()) return;
    Tavu::ReportClick({.action = action, .context = context, .mode = InputMode::LastInteraction()}, properties);
}

void PageBase::ReportItemClick(const TavuNet::TavuItem& item, const QString& context) const {
    const auto properties = GetMetricsPageProperties();
    if (properties.isEmpty()) return;
    Tavu::ReportItemClick({.action = {},
                           .page = TavuNet::Find(properties, u"page").toString(),
                           .type = TavuNet::Find(properties, u"type").toString(),
                           .context = context.isNull() ? TavuNet::ToMetricsType(item) : context,
                           .mode = InputMode::LastInteraction()});
}

template <class... Parameters, class... Arguments>
void PageBase::TellFacets(void (PageFacet::*what)(Parameters...), Arguments&&... arguments) {
    for (const auto& facet : facets_) LogExceptionIfThrown([&] { (facet.get()->*what)(arguments...); });
}

template <class... Parameters, class... Arguments>
void PageBase::TellOfLoad(void (PageFacet::*what)(Parameters...), Arguments&&... arguments) {
    for (const auto& facet : facets_)
        if (isInPage_ || facet->FollowsHiddenPage()) LogExceptionIfThrown([&] { (facet.get()->*what)(arguments...); });
}

template <class... Parameters, class... Arguments>
void PageBase::TellAllFacets(void (PageFacet::*what)(Parameters...), Arguments&&... arguments) {
    TellFacets(what, arguments...);
    for (StaticFacetBase* facet : StaticFacetBase::All()) LogExceptionIfThrown([&] { (facet->*what)(arguments...); });
}

/// A step that fails does not stop the others.
void PageBase::Arrive(NavigationMode mode) {
    CrashReportHelper::LeaveBreadCrumb(TavuEventLevel::Debug, "Navigating to {0}", ClassName());
    isInPage_ = true;
    LogExceptionIfThrown([&] { LoadState(mode); });
    FollowServers();
    FollowSelectedPlayer();
    LogExceptionIfThrown([&] { RegisterPageScope(PageScope()); });
    LogExceptionIfThrown([&] { OnNavigatedTo(mode); });
    Trace().Crumb(TavuEventLevel::Debug, "Navigated to {0}", ClassName());
}

void PageBase::Leave(NavigationMode mode) {
    Trace().Crumb(TavuEventLevel::Debug, "Navigating from {0}", ClassName());
    isInPage_ = false;
    if (const auto flyout = chrome_->Flyout()) flyout->Close();
    pageScope_.reset();
    LogExceptionIfThrown([&] { OnNavigatedFrom(mode); });
    Trace().Crumb(TavuEventLevel::Debug, "Navigated from {0}", ClassName());
}

void PageBase::OnNavigatedTo(NavigationMode mode) { TellAllFacets(&PageFacet::OnNavigatedTo, mode, *this); }
void PageBase::OnNavigatedFrom(NavigationMode mode) { TellAllFacets(&PageFacet::OnNavigatedFrom, mode, *this); }

void PageBase::OnDropped() {
    isInPage_ = false;
    pageScope_.reset();
}

void PageBase::OnPageActivated() {
    if (!IsTavuShell()) TellAllFacets(&PageFacet::OnPageActivated);
    isPageLoaded_ = true;
}

void PageBase::OnPageDeactivated() {
    isPageLoaded_ = false;
    if (!IsTavuShell()) TellAllFacets(&PageFacet::OnPageDeactivated);
}

void PageBase::OnAppResumed() { TellAllFacets(&PageFacet::OnAppResumed); }

void PageBase::OnLoadingState() { TellOfLoad(&PageFacet::OnLoadingState); }
void PageBase::OnLoadedState() { TellOfLoad(&PageFacet::OnLoadedState); }
void PageBase::OnLoadedStateError() { TellOfLoad(&PageFacet::OnLoadedStateError); }
void PageBase::OnRefreshingState() { TellOfLoad(&PageFacet::OnRefreshingState); }
void PageBase::OnRefreshedState() { TellOfLoad(&PageFacet::OnRefreshedState); }
void PageBase::OnRefreshedStateError() { TellOfLoad(&PageFacet::OnRefreshedStateError); }
void PageBase::OnResumedState() { TellFacets(&PageFacet::OnResumedState); }
void PageBase::OnLoadingStateOutOfBand() { TellOfLoad(&PageFacet::OnLoadingStateOutOfBand); }
void PageBase::OnLoadedStateOutOfBand() { TellOfLoad(&PageFacet::OnLoadedStateOutOfBand); }
void PageBase::OnLoadedStateOutOfBandError(std::exception_ptr error) {
    TellOfLoad(&PageFacet::OnLoadedStateOutOfBandError, error);
}

void PageBase::FollowSelectedPlayer() {
    Platform::Listen(EventManager::Current(), &EventManager::selectedPlayerChanged, PageScope().Context(),
                     [this](const auto& oldPlayer, const auto& newPlayer) {
                         if (!AppLifetimeStatus::Current()->IsSuspending())
                             OnSelectedPlayerChanged(oldPlayer, newPlayer);
                     });
}

void PageBase::OnSelectedPlayerChanged(const EventManager::Player& oldPlayer, const EventManager::Player& newPlayer) {
    const auto nameOf = [](const EventManager::Player& player) { return player ? player->name : "none"; };
    Trace().Crumb(TavuEventLevel::Verbose, "Selected player changed from {0} to {1}", nameOf(oldPlayer),
                  nameOf(newPlayer));
}

PlayQueuePageNavigationParams PageBase::GetPlaying() const { return {}; }

/// Fetches the library sections, without which nothing can be synced, after each change of a server or its connection.
void PageBase::FollowServers() {
    auto* manager = TavuServerManager::Current();
    const auto fetch = [manager](const std::shared_ptr<TavuNet::TavuDevice>& device) {
        if (const auto server = std::dynamic_pointer_cast<TavuNet::TavuServer>(device))
            LogExceptionIfFaulted(server->FetchLibrarySectionsAsync(manager->AppLifetimeCancellationToken()));
    };
    QObject* context = PageScope().Context();
    Platform::Listen(manager, &TavuServerManager::primaryServerChanged, context,
                     [manager, fetch] { fetch(manager->PrimaryServer()); });
    Platform::Listen(manager, &TavuServerManager::activeConnectionChanged, context, fetch);
    Platform::Listen(manager, &TavuServerManager::activeConnectionStateChanged, context, fetch);
    // Servers may have been found before the first page was opened.
    for (const auto& server : manager->AllServers())
        if (server->librarySectionInfo.isEmpty()) fetch(server);
}

}  // namespace Tavu
