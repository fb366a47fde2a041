#include "AccountListDataSource.h"

#include <App/Pages/PageBase.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// The filters, in the order of the menu.
constexpr std::array options{ItemWatchedStatusFilter::All, ItemWatchedStatusFilter::Unwatched,
                             ItemWatchedStatusFilter::Watched};

/// The index of a saved filter; 0 for a value that this version does not know.
int IndexOf(ItemWatchedStatusFilter filter) {
    const auto found = std::ranges::find(options, filter);
    return found == options.end() ? 0 : int(found - options.begin());
}

}  // namespace

AccountListDataSource::AccountListDataSource(NavigationPage page, const char* emptyText, const QString& address,
                                             DefaultFilter& defaultFilter)
    : OnlinePageDataSource(page, emptyText),
      defaultFilter_(defaultFilter),
      filters_(Async::Make<FiltersDataSource>(
          std::vector<FiltersDataSource::Filter>{{tr("All"), address + "/all"},
                                                 {tr("Unwatched"), address + "/unwatched"},
                                                 {tr("Watched"), address + "/watched"}},
          IndexOf(defaultFilter()))) {
    SetClient(TavuClient::FromMyTavuAccessToken());
    connect(filters_.get(), &FiltersDataSource::currentChanged, this, &AccountListDataSource::ApplyFilter);
}

void AccountListDataSource::ApplyFilter() {
    defaultFilter_.Set(options.at(std::size_t(filters_->Current())));
    // The visible items belong to the former filter, so the list is loaded from scratch instead of being refreshed.
    LogExceptionIfFaulted(LoadStateAsync({}, PageAndSubPageScope().Token()));
}

void AccountListDataSource::OnNavigatedTo(NavigationMode mode) {
    OnlinePageDataSource::OnNavigatedTo(mode);
    if (mode == NavigationMode::Back && Items() && Items()->IsEmpty() && !IsFiltered())
        QMetaObject::invokeMethod(Page(), [page = Page()] { page->GoBack(); }, Qt::QueuedConnection);
}

/// Watching an item can remove it from the filtered list, or add it.
void AccountListDataSource::OnItemWatched(const EventManager::Item&, int) { RefreshLater(); }

/// Nothing signals that the account service is available again, so a list that has failed is loaded again after 30
/// seconds, and one from the last run at once. Refreshing the account finds out whether the session has expired; the
/// user is asked to sign in again then.
Async::Task<> AccountListDataSource::ReturnOfServerAsync(std::stop_token visit) {
    if (!Items()->HasGivenUp()) co_return;
    LogExceptionIfFaulted(TavuServerManager::Current()->Session().TryRefreshMyTavuAccountAsync());
    co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(30), visit);
}

WatchLaterPageDataSource::WatchLaterPageDataSource()
    : AccountListDataSource(NavigationPage::WatchLaterPage, "WatchLaterPageDataSource_Information_NoVideosAvailable",
                            "/tms/playlists/queue", Preferences::Current()->QueueDefaultFilter) {}

/// The user can add items on pages that were opened from this one.
void WatchLaterPageDataSource::RegisterPageAndSubPageScope(Async::Scope& scope) {
    AccountListDataSource::RegisterPageAndSubPageScope(scope);
    Platform::Listen(EventManager::Current(), &EventManager::itemQueued, scope.Context(), [this] { RefreshLater(); });
}

RecommendedPageDataSource::RecommendedPageDataSource()
    : AccountListDataSource(NavigationPage::RecommendedPage, "RecommendedPageDataSource_Information_NoVideosAvailable",
                            "/tms/playlists/recommendations", Preferences::Current()->RecommendedDefaultFilter) {}

}  // namespace Tavu
