#include "QuickSearchFlyoutDataSource.h"

#include "SearchResultsPage.h"

#include <App/Pages/ServerReturn.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <App/Popups/FlyoutContainer.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Http/Paths.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QPointer>

namespace Tavu {

using namespace TavuNet;

namespace {

using namespace std::chrono_literals;

constexpr Log logLog{"QuickSearchFlyoutDataSource"};
constexpr auto channelHub = "channel";

/// The number of hubs (kinds of results) that are shown. A server may send any number.
constexpr int mostHubs = 100;
/// The number of results from each channel. All channels share one hub, and this leaves room for every one of them.
constexpr std::ptrdiff_t mostOfAChannel = 20;

/// Moves the focus from the search box to the panel. When the panel closes, the opened page gets it.
void LeaveSearchBox() {
    if (auto* panel = FlyoutContainer::Shown()) panel->TakeFocus();
}

/// Null when the request fails, which is logged.
Async::Task<std::shared_ptr<TavuContainer>> TryGetAsync(TavuClient::Pointer client, QString address,
                                                        std::stop_token run) {
    try {
        co_return co_await client->GetContainerAsync(address, run);
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        logLog.Failed("executing search request");
    }
    co_return nullptr;
}

/// Finds the page of a result: for a track its album, for a genre its section with that filter, for anything else, such
/// as a folder of a channel, the item's own page. The photos of the same album follow a photo. The returned `item` is
/// null when the album of a track no longer exists.
Async::Task<TavuItemPageNavigationParams> FindPageAsync(std::shared_ptr<TavuItem> result, QString hubIdentifier,
                                                        std::stop_token token) {
    TavuItemPageNavigationParams page{.item = result, .origin = "search"};
    const auto client = TavuClient::FromItem(*result);
    const QString album = result->Get("parentKey");
    if (result->IsPhotoItem() && !album.isEmpty()) {  // a photo may be in no album
        page.container = co_await client->GetContainerAsync(CombinePaths(album, "children"), 0, 1, token);
    } else if (result->IsMusicItem() && !album.isEmpty()) {
        const auto albums = co_await client->GetContainerAsync(album, token);
        page.item = albums->Children().empty() ? nullptr : albums->Children().front();
        page.additionalContext = result;  // the album page scrolls to it
    } else if (result->Type() == TavuItemType::Directory && hubIdentifier != channelHub) {
        const auto list = co_await client->GetContainerAsync(result->Address(), 0, 1, token);
        page.item = GetItem(co_await NavigationItem::ForSectionOf(*list).GetNavigationItemAsync());
        page.additionalContext =
            NavigationParamsFilterContext{hubIdentifier.toLower(), result->Get("id"), result->Get("tag")};
    }
    co_return page;
}

}  // namespace

QString QuickSearchFlyoutDataSource::GetHeader() const {
    return header_.isEmpty() ? Resources::GetString("QuickSearch_Control_Title") : header_;
}

void QuickSearchFlyoutDataSource::SetHeader(const QString& header) {
    header_ = header;
    OnPropertiesChanged();
}

QString QuickSearchFlyoutDataSource::ViewMoreResultsButtonText() {
    return Resources::GetString("QuickSearch_ViewMoreResultsButton_Title");
}

QString QuickSearchFlyoutDataSource::NoResultsText() const {
    if (outcome_ == Outcome::Failure) return tr("%1 isn’t responding").arg(server_ ? server_->name : tr("The server"));
    if (!server_) return tr("No results");
    return server_->IsSelf() ? tr("No results on this device") : tr("No results on %1").arg(server_->name);
}

/// "View more results" searches all servers, so their connections are tested while the panel is open.
void QuickSearchFlyoutDataSource::OnFlyoutLoaded() {
    LogExceptionIfFaulted(IServerFinder::Current()->TryTestServerConnectionsAsync(Token()));
}

void QuickSearchFlyoutDataSource::OnFlyoutUnloaded() {
    opening_.End();
    if (outcome_ != Outcome::Unknown) run_.End();  // stops waiting for the server to come back
}

// Searching.

Async::Task<> QuickSearchFlyoutDataSource::ResolveSearchResultsAsync(QString query) {
    if (!query.isEmpty()) query_ = query;
    logLog.Debug("Canceling existing search token and creating new token source.");
    return SearchAsync(run_.Begin());
}

void QuickSearchFlyoutDataSource::Clear() {
    run_.End();
    query_.clear();
    hubs_->Clear();
    SetProperty(outcome_, Outcome::Unknown, &QuickSearchFlyoutDataSource::outcomeChanged);
    SetProperty(includeChannels_, false, &QuickSearchFlyoutDataSource::includeChannelsChanged);
    OnPropertiesChanged();
}

bool QuickSearchFlyoutDataSource::CanSearchChannels() {
    return TavuServerManager::Current()->MyTavuAccount().MaySeeOnlineContent();
}

void QuickSearchFlyoutDataSource::SetIncludeChannels(bool include) {
    if (SetProperty(includeChannels_, include, &QuickSearchFlyoutDataSource::includeChannelsChanged))
        LogExceptionIfFaulted(ResolveSearchResultsAsync());
}

/// A cancelled search leaves outcome and results to the newer one.
Async::Task<> QuickSearchFlyoutDataSource::SearchAsync(std::stop_token run) {
    const ProgressBarScope busy(progressBar_);
    hubs_->Clear();
    SetProperty(outcome_, Outcome::Unknown, &QuickSearchFlyoutDataSource::outcomeChanged);
    logLog.Info("Searching currently selected primary server...");
    server_ = TavuServerManager::Current()->PrimaryServer();
    const auto client = TavuClient::FromPrimaryServer();
    const bool isAnswered = client && co_await SearchServerAsync(client, run);
    if (!isAnswered && hubs_->IsEmpty()) co_await SearchThisDeviceAsync(run);
    const Outcome outcome = !hubs_->IsEmpty() ? Outcome::Results : isAnswered ? Outcome::NoResults : Outcome::Failure;
    SetProperty(outcome_, outcome, &QuickSearchFlyoutDataSource::outcomeChanged);
    if (!isAnswered) LogExceptionIfFaulted(SearchOnReturnAsync(run));
}

Async::Task<> QuickSearchFlyoutDataSource::SearchOnReturnAsync(std::stop_token run) {
    // A new search removes the results on show, so they stay when the server answers and only its search fails.
    const auto patience = hubs_->IsEmpty() ? std::optional(10s) : std::nullopt;
    co_await ServerReturn::WaitAsync(TavuServerManager::Current()->PrimaryServer(), run, patience);
    co_await ResolveSearchResultsAsync();
}

Async::Task<bool> QuickSearchFlyoutDataSource::SearchServerAsync(Client client, std::stop_token run) {
    const QString address = ToFullUrl("/hubs/search/", {{"query", query_}, {"limit", "10"}});
    const auto answer = co_await TryGetAsync(client, address, run);
    for (const auto& hub : answer ? answer->Children() : TavuContainer::Items()) {
        std::vector<Item> items;
        for (const TavuHubItem& entry : hub->HubItems()) items.push_back(entry.item);
        AddResults(hub->Get("hubIdentifier"), hub->Get("title"), items);
    }
    if (includeChannels_ && CanSearchChannels()) co_await SearchChannelsAsync(client, run);
    co_return answer != nullptr;
}

Async::Task<> QuickSearchFlyoutDataSource::SearchChannelsAsync(Client client, std::stop_token run) {
    const QueryStringBuilder query{{"query", query_}};
    const auto providers = co_await TryGetAsync(client, ToFullUrl("/system/search", query), run);
    if (!providers) co_return;
    for (const auto& provider : providers->Children()) {
        const auto answer = co_await TryGetAsync(client, ToFullUrl(provider->Address(), query), run);
        if (!answer) continue;
        const auto& found = answer->Children();
        AddResults(channelHub, {}, {found.begin(), found.begin() + std::min(std::ssize(found), mostOfAChannel)});
    }
}

/// Each kind of result has its own hub, as on a server. The first one has the name of this device.
Async::Task<> QuickSearchFlyoutDataSource::SearchThisDeviceAsync(std::stop_token run) {
    const auto client = TavuClient::FromDevice(TavuServerManager::Current()->SelfServer());
    if (!client) co_return;
    const auto answer = co_await TryGetAsync(client, ToFullUrl("/search", {{"query", query_}}), run);
    if (!answer) co_return;
    QString title = Resources::GetString("TavuServerViewModel_Name_ThisDevice");
    for (const Item& item : answer->Children()) AddResults(item->Get("type"), std::exchange(title, {}), {item});
}

void QuickSearchFlyoutDataSource::AddResults(const QString& hubIdentifier, const QString& title,
                                             const std::vector<Item>& items) {
    if (items.empty()) return;
    for (const auto& hub : *hubs_)
        if (hub->HubIdentifier() == hubIdentifier) return hub->MergeItems(items);
    if (hubs_->Count() == mostHubs) return;
    const auto hub = Async::Make<QuickSearchHubDataSource>(hubIdentifier, title);
    hub->MergeItems(items);
    hubs_->Append(hub);
}

// Opening what was found.

void QuickSearchFlyoutDataSource::ViewMoreResults() const {
    LeaveSearchBox();
    SearchResultsPage::Show(query_);
    FlyoutContainer::CloseFlyouts();  // needed when the page is open already
}

void QuickSearchFlyoutDataSource::Open(QuickSearchHubItemDataSource* result, BindableBase* location) {
    logLog.Info("Tapped on {0} from {1} hub", result->Title(), result->HubIdentifier());
    LeaveSearchBox();
    const auto* place = dynamic_cast<QuickSearchLocationItemDataSource*>(location);
    LogExceptionIfFaulted(OpenResultAsync(place ? place->Item() : result->Item(), result->HubIdentifier(), progressBar_,
                                          opening_.Begin()));
}

Async::Task<> QuickSearchFlyoutDataSource::OpenResultAsync(Item result, QString hubIdentifier,
                                                           std::shared_ptr<ReferenceCountedProgressBar> progressBar,
                                                           std::stop_token token) {
    QString failure;
    const QPointer panel = FlyoutContainer::Shown();
    try {
        const ProgressBarScope busy(progressBar);
        const auto page = co_await FindPageAsync(result, hubIdentifier, token);
        if (page.item && PageNavigation::Current())
            co_await NavigateByItemAsync(*PageNavigation::Current(), page.item, page);
        // Needed when the page is open already. The user may have opened another panel by now, with the next search.
        if (panel && panel == FlyoutContainer::Shown()) FlyoutContainer::CloseFlyouts();
        co_return;
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        failure = FailureText();
    }
    co_await ShowSimpleDialogAsync(tr("Error"), failure);
}

}  // namespace Tavu
