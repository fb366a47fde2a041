#include "PageDataSource.h"

#include "PageBase.h"
#include "ServerReturn.h"

#include <App/Model/Lists/ItemRows.h>
#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/Navigation/PageFrame.h>
#include <App/Pages/PlayCommands/IPlayQueueableDataSource.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

using TavuNet::LogExceptionIfFaulted;
using TavuNet::TavuItem;

namespace Tavu {

namespace {

using Shown = ITavuItemDataSource;

/// All data sources that show an item for which `isWanted` holds: the page itself, and rows of its lists.
std::vector<Shown*> Find(PageDataSource& source, const std::function<bool(const TavuItem&)>& isWanted) {
    std::vector<Shown*> found;
    const auto look = [&](BindableBase* object) {
        auto* shown = dynamic_cast<Shown*>(object);
        if (shown && shown->Item() && isWanted(*shown->Item())) found.push_back(shown);
    };
    look(&source);
    for (const ListModel* list : source.ItemLists())
        for (int row = 0; row < list->Count(); ++row) look(list->ExistingObjectAt(row));
    return found;
}

/// Compares keys: the page may know the same item in more detail than the list where the user did something with it,
/// and without a network the copy of an item plays in its place.
std::vector<Shown*> Find(PageDataSource& source, const TavuItem& item) {
    return Find(source, [key = OriginalKeyOf(item)](const TavuItem& shown) { return OriginalKeyOf(shown) == key; });
}

/// Adds to the number of episodes, and of watched ones, in the seasons and shows that `episode` belongs to.
void ChangeCounts(PageDataSource& source, const TavuItem& episode, int episodes, int seen) {
    const auto counts = [&](const TavuItem& shown) { return shown.Has("leafCount") && IsPartOf(episode, shown); };
    for (Shown* whole : Find(source, counts)) {
        TavuItem& item = *whole->Item();
        const int count = std::max(0, item.Get<int>("leafCount") + episodes);
        item.Set("leafCount", count);
        item.Set("viewedLeafCount", std::clamp(item.Get<int>("viewedLeafCount") + seen, 0, count));
        whole->OnPropertiesChanged();
    }
}

void SetWatched(TavuItem& item, int viewCount) {
    item.SetViewCount(viewCount);
    item.SetViewOffset({});
    if (item.IsDirectory()) item.Set("viewedLeafCount", viewCount > 0 ? item.Get<int>("leafCount") : 0);
}

/// Returns false for an offset that the item cannot have.
bool SetViewed(TavuItem& item, std::chrono::milliseconds offset) {
    if (item.Media().empty()) return false;
    const auto duration = item.Media().front()->Duration();
    if (duration.count() && offset > duration) return false;
    item.SetViewOffset(offset);
    return true;
}

void LogNotification(const PageDataSource& source, const char* event, bool isFound) {
    source.Trace().Verbose("Processing notification that item has been {0}{1}", event, isFound ? "" : " (not found)");
}

}  // namespace

void PageDataSource::OnNavigatedTo(NavigationMode mode) {
    if (mode != NavigationMode::New) SetBreadcrumbs();
    PageAndSubPageScope();
    isFromLastRun_ = isFromLastRun_ && isDataLoaded_;  // a page that was saved too early loads now
    if (isFromLastRun_) RefreshOnReturn();
}

void PageDataSource::OnNavigatedFrom(NavigationMode mode) {
    if (mode == NavigationMode::Back) EndPageAndSubPageScope();
    pageScope_.reset();
}

bool PageDataSource::IsAbout(const TavuItem& item) const {
    const auto subject = Subject();
    return subject && IsGoneWith(*subject, item);
}

std::shared_ptr<TavuItem> PageDataSource::Subject() const {
    const auto* self = dynamic_cast<const IPlayQueueableDataSource*>(this);
    return self ? self->Item() : nullptr;
}

void PageDataSource::RefreshLater() { LogExceptionIfFaulted(TryRefreshStateAsync(PageAndSubPageScope().Token())); }

void PageDataSource::LeaveGone() {
    const auto gone = Subject();
    if (!gone) return;
    auto* events = EventManager::Current();
    emit events->itemDeleted(gone);
    if (page_ && page_->Frame()) page_->Frame()->Forget(*gone);
}

Async::Task<> PageDataSource::LeaveDeletedCopyAsync(std::stop_token) {
    const auto copy = Subject();
    if (!copy || !IsLocallySyncedItem(*copy)) co_return;
    // While the disk with the copies is not mounted, nobody knows whether the copy still exists.
    const auto hasStorage = [storage = SyncStorage::Current()] { return storage->Initialized(); };
    if (!co_await Async::RunInBackground(hasStorage)) co_return;
    try {
        co_await GetSyncedContainerAsync(copy->Address());
        co_return;
    } catch (const CopyNotFoundException&) {
        Trace().Info("{0} is not on this device any more", copy->Address());
    }
    LeaveGone();
}

std::vector<ListModel*> PageDataSource::ItemLists() const {
    return ItemList() ? std::vector{ItemList()} : std::vector<ListModel*>();
}

void PageDataSource::ShowTrail(const std::vector<NavigationItem>& places) {
    if (page_) page_->Chrome().Trail().Show(places);
}

Async::Scope& PageDataSource::PageScope() {
    if (!pageScope_) pageScope_.emplace(Token());
    return *pageScope_;
}

Async::Scope& PageDataSource::PageAndSubPageScope() {
    if (!pageAndSubPageScope_) RegisterPageAndSubPageScope(pageAndSubPageScope_.emplace(Token()));
    return *pageAndSubPageScope_;
}

void PageDataSource::RegisterPageAndSubPageScope(Async::Scope& scope) {
    const auto follow = [&](auto signal, auto handler) {
        Platform::Listen(EventManager::Current(), signal, scope.Context(), std::bind_front(handler, this));
    };
    follow(&EventManager::itemWatched, &PageDataSource::OnItemWatched);
    follow(&EventManager::itemViewed, &PageDataSource::OnItemViewed);
    follow(&EventManager::itemRated, &PageDataSource::OnItemRated);
    follow(&EventManager::itemDeleted, &PageDataSource::OnItemDeleted);

    const auto look = [this, token = scope.Token()] { LogExceptionIfFaulted(LeaveDeletedCopyAsync(token)); };
    if (const auto* storage = SyncStorage::Current())
        Platform::Listen(storage, &SyncStorage::changeEnded, scope.Context(), look);
    if (const auto* runs = SyncOperationManager::Current())  // a sync operation also deletes copies
        Platform::Listen(runs, &SyncOperationManager::idle, scope.Context(), look);
}

void PageDataSource::OnItemWatched(const EventManager::Item& item, int viewCount) {
    // Only the first time that an item is watched counts, not watching it again.
    const int change = viewCount == 1 ? 1 : viewCount == 0 && item->ViewCount() > 0 ? -1 : 0;
    if (change) ChangeCounts(*this, *item, 0, change);
    const auto found = Find(*this, *item);
    for (Shown* shown : found) {
        SetWatched(*shown->Item(), viewCount);
        shown->OnPropertiesChanged();
    }
    LogNotification(*this, "watched", !found.empty());
}

void PageDataSource::OnItemViewed(const EventManager::Item& item, std::chrono::milliseconds offset) {
    const auto found = Find(*this, *item);
    for (Shown* shown : found)
        if (SetViewed(*shown->Item(), offset)) shown->OnPropertiesChanged();
    LogNotification(*this, "viewed", !found.empty());
}

void PageDataSource::OnItemRated(const EventManager::Item& item, std::optional<double> newRating) {
    for (Shown* shown : Find(*this, *item)) {
        shown->Item()->SetRating(newRating);
        shown->OnPropertiesChanged();
    }
}

/// The rows are removed at once: a user who deleted an item on its own page comes back here now, and must not find it.
void PageDataSource::OnItemDeleted(const EventManager::Item& item) {
    if (IsAbout(*item)) return;  // the page will be removed from the history
    const bool wasListed = RemoveFromLists(*item);
    if (wasListed) RefreshLater();
    LogNotification(*this, "deleted", wasListed);
}

bool PageDataSource::RemoveFromLists(const TavuItem& item) {
    if (!item.IsDirectory()) ChangeCounts(*this, item, -1, item.ViewCount() > 0 ? -1 : 0);
    bool wasListed = false;
    for (ListModel* list : ItemLists()) {
        for (int row = list->Count() - 1; row >= 0; --row) {
            const auto* shown = dynamic_cast<Shown*>(list->ExistingObjectAt(row));
            if (!shown || !shown->Item()) continue;
            // A season without episodes does not exist any more, either.
            const bool isEmpty = shown->Item()->Get("leafCount") == "0" && IsPartOf(item, *shown->Item());
            if (!isEmpty && !IsGoneWith(*shown->Item(), item)) continue;
            list->RemoveItem(row);
            wasListed = true;
        }
    }
    return wasListed;
}

void PageDataSource::RefreshOnReturn() {
    if (!page_ || !page_->IsInPage()) return;
    absence_.emplace(PageScope().Token());  // replaces an older wait, maybe for another server
    LogExceptionIfFaulted(RefreshOnReturnAsync(absence_->Token()));
}

Async::Task<> PageDataSource::RefreshOnReturnAsync(std::stop_token absence) {
    co_await ReturnOfServerAsync(absence);
    isFromLastRun_ = false;
    RefreshLater();
}

Async::Task<> PageDataSource::ReturnOfServerAsync(std::stop_token visit) {
    const auto server = ServerBehind(Subject());
    // No request has failed on a page from the last run, so its server may never have been away.
    if (isFromLastRun_ && (!server || co_await server->IsReachableAsync(visit))) co_return;
    co_await ServerReturn::WaitAsync(server, visit);
}

void PageDataSource::SetBackgroundArt(const std::shared_ptr<const TavuNet::TavuAddressableObject>& object,
                                      ImageAttributes attributes) const {
    const auto background = page_ ? page_->GetFacet<BackgroundArtFacet>() : nullptr;
    if (background) background->SetBackgroundArt(object, attributes);
}

Async::Task<> PageDataSource::TryMirrorDetailsAsync(std::shared_ptr<TavuItem> item) {
    const RemotePlayer player = PlayerSubscriptionManager::Current()->Player();
    if (!player || !player->playerCapabilities.testFlag(TavuNet::PlayerProtocolCapability::Mirror)) co_return;
    try {
        co_await CreateRemoteControlClient(player)->MirrorDetailsAsync(item);
    } catch (const TavuNet::TavuException&) {
        Trace().Failed("mirroring details to {0} for {1}", player->name, item->Address());
    }
}

}  // namespace Tavu
