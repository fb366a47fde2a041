#include "PageDataSource.h"

#include "PageBase.h"

#include <App/Model/Lists/ItemRows.h>
#include <Foundation/RemoteControl/PlayerSubscriptionManager.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/TavuTrace.h>

using TavuNet::TavuItem;

namespace Tavu {

namespace {

/// What the page itself is about may be known in more detail than on the list where the user did something with it.
ITavuItemDataSource* FindItem(PageDataSource& source, const TavuItem& item) {
    if (source.IsAbout(item)) return dynamic_cast<ITavuItemDataSource*>(&source);
    const ListModel* list = source.ItemList();
    const int row = list ? GetMatchingRow(*list, item) : -1;
    return row < 0 ? nullptr : dynamic_cast<ITavuItemDataSource*>(list->ObjectAt(row));
}

void LogNotification(const PageDataSource& source, const char* event, bool isFound) {
    TavuNet::TavuTrace::Verbose("[{0}] - Processing notification that item has been {1}{2}", source.ClassName(), event,
                                isFound ? "" : " (not found)");
}

}  // namespace

void PageDataSource::OnNavigatedTo(NavigationMode mode) {
    if (mode != NavigationMode::New) SetBreadcrumbs();
    PageAndSubPageScope();
}

void PageDataSource::OnNavigatedFrom(NavigationMode mode) {
    if (mode == NavigationMode::Back) EndPageAndSubPageScope();
    pageScope_.reset();
}

bool PageDataSource::IsAbout(const TavuItem& item) const {
    const auto* self = dynamic_cast<const ITavuItemDataSource*>(this);
    return self && self->Item() && KeyOf(*self->Item()) == KeyOf(item);
}

bool PageDataSource::IsAboutPartOf(const TavuItem& item) const {
    const auto* self = dynamic_cast<const ITavuItemDataSource*>(this);
    const QString key = item.Get("ratingKey");
    // Copies on this device are of many servers, which their addresses name.
    const auto placeOf = [](const TavuItem& any) {
        const auto [server, address] = KeyOf(any);
        return std::pair(server, address.section("/library/metadata/", 0, 0));
    };
    if (key.isEmpty() || !self || !self->Item() || placeOf(*self->Item()) != placeOf(item)) return false;
    return self->Item()->Get("parentRatingKey") == key || self->Item()->Get("grandparentRatingKey") == key;
}

void PageDataSource::ShowTrail(const std::vector<NavigationItem>& places) {
    if (page_) page_->Wishes().Trail().Show(places);
}

Async::Scope& PageDataSource::PageScope() {
    if (!pageScope_) pageScope_.emplace(Token());
    return *pageScope_;
}

Async::Scope& PageDataSource::PageAndSubPageScope() {
    if (!pageAndSubPageScope_) RegisterPageAndSubPageScope(pageAndSubPageScope_.emplace(Token()));
    return *pageAndSubPageScope_;
}

void PageDataSource::FollowItems(Async::Scope& scope) {
    const auto follow = [&](auto signal, auto handler) {
        connect(EventManager::Current(), signal, scope.Context(),
                [this, handler](const auto&... event) { (this->*handler)(event...); });
    };
    follow(&EventManager::itemWatched, &PageDataSource::OnItemWatched);
    follow(&EventManager::itemViewed, &PageDataSource::OnItemViewed);
    follow(&EventManager::itemRated, &PageDataSource::OnItemRated);
    follow(&EventManager::itemDeleted, &PageDataSource::OnItemDeleted);
}

void PageDataSource::SetWatched(TavuItem& item, int viewCount) {
    item.SetViewCount(viewCount);
    item.SetViewOffset({});
    if (item.IsDirectory()) item.Set("viewedLeafCount", viewCount > 0 ? item.Get<int>("leafCount") : 0);
}

bool PageDataSource::SetViewed(TavuItem& item, std::chrono::milliseconds offset) {
    if (item.Media().empty()) return false;
    const auto duration = item.Media().front()->Duration();
    if (duration.count() && offset > duration) return false;
    item.SetViewOffset(offset);
    return true;
}

void PageDataSource::OnItemWatched(const EventManager::Item& item, int viewCount) {
    auto* shown = FindItem(*this, *item);
    if (shown) {
        SetWatched(*shown->Item(), viewCount);
        shown->OnPropertiesChanged();
    }
    LogNotification(*this, "watched", shown);
}

void PageDataSource::OnItemViewed(const EventManager::Item& item, std::chrono::milliseconds offset) {
    auto* shown = FindItem(*this, *item);
    if (shown && SetViewed(*shown->Item(), offset)) shown->OnPropertiesChanged();
    LogNotification(*this, "viewed", shown && !shown->Item()->Media().empty());
}

void PageDataSource::OnItemRated(const EventManager::Item& item, std::optional<double> newRating) {
    auto* shown = FindItem(*this, *item);
    if (!shown) return;
    shown->Item()->SetRating(newRating);
    shown->OnPropertiesChanged();
}

void PageDataSource::OnItemDeleted(const EventManager::Item& item) {
    const bool isListed = ItemList() && GetMatchingRow(*ItemList(), *item) >= 0;
    if (isListed) TavuNet::LogExceptionIfFaulted(TryRefreshStateAsync(PageAndSubPageScope().Token()));
    LogNotification(*this, "deleted", isListed);
}

Async::Task<> PageDataSource::TryMirrorDetailsAsync(std::shared_ptr<TavuItem> item) {
    const RemotePlayer player = PlayerSubscriptionManager::Current()->Player();
    if (!player || !player->playerCapabilities.testFlag(TavuNet::PlayerProtocolCapability::Mirror)) co_return;
    try {
        co_await CreateRemoteControlClient(player)->MirrorDetailsAsync(item);
    } catch (const TavuNet::TavuException& failure) {
        TavuNet::TavuTrace::Error("[{0}] - {1} mirroring details to {2} for {3}: {4}", ClassName(),
                                  TavuNet::GetInnerExceptionChainText(std::current_exception()), player->name,
                                  item->Address(), failure.what());
    }
}

}  // namespace Tavu
