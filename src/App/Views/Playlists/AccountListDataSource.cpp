#include "AccountListDataSource.h"

#include <App/Pages/PageBase.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// In their order.
constexpr std::array options{ItemWatchedStatusFilter::All, ItemWatchedStatusFilter::Unwatched,
                             ItemWatchedStatusFilter::Watched};

/// The first for a filter that this version does not know.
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
    // What is shown belongs to another view, so nobody waits for the new one with it.
    LogExceptionIfFaulted(LoadStateAsync({}, PageAndSubPageScope().Token()));
}

void AccountListDataSource::OnNavigatedTo(NavigationMode mode) {
    OnlinePageDataSource::OnNavigatedTo(mode);
    if (mode == NavigationMode::Back && Items() && Items()->IsEmpty() && !IsFiltered())
        QMetaObject::invokeMethod(Page(), [page = Page()] { page->GoBack(); }, Qt::QueuedConnection);
}

/// It may have left this view, or come into it.
void AccountListDataSource::OnItemWatched(const EventManager::Item&, int) { RefreshLater(); }

/// Only the next try can tell. When the service has ended the session, the user is asked to sign in again.
Async::Task<> AccountListDataSource::ReturnOfServerAsync(std::stop_token visit) {
    LogExceptionIfFaulted(TavuServerManager::Current()->Session().TryRefreshMyTavuAccountAsync());
    return Async::Clock::Current().DelayAsync(std::chrono::seconds(30), visit);
}

WatchLaterPageDataSource::WatchLaterPageDataSource()
    : AccountListDataSource(NavigationPage::WatchLaterPage, "WatchLaterPageDataSource_Information_NoVideosAvailable",
                            "/tms/playlists/queue", Preferences::Current()->QueueDefaultFilter) {}

/// From here one comes to films that are not on the list yet.
void WatchLaterPageDataSource::RegisterPageAndSubPageScope(Async::Scope& scope) {
    AccountListDataSource::RegisterPageAndSubPageScope(scope);
    connect(EventManager::Current(), &EventManager::itemQueued, scope.Context(), [this] { RefreshLater(); });
}

RecommendedPageDataSource::RecommendedPageDataSource()
    : AccountListDataSource(NavigationPage::RecommendedPage, "RecommendedPageDataSource_Information_NoVideosAvailable",
                            "/tms/playlists/recommendations", Preferences::Current()->RecommendedDefaultFilter) {}

}  // namespace Tavu
