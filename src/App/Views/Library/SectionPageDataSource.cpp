#include "SectionPageDataSource.h"

#include "SectionMemory.h"
#include "SyncedContentContainer.h"

#include <App/Model/Items/LibraryItems.h>
#include <App/Model/Lists/WindowedItems.h>
#include <App/Pages/Navigation/PageFrame.h>
#include <App/Pages/PageBase.h>
#include <Async/Together.h>
#include <Foundation/Metrics/PlaybackReports.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Sync/TavuSyncItem.h>
#include <Foundation/ThisPlayer/TimelineSenderManager.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/Paths.h>
#include <Net/Library/TavuHubClient.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;

namespace {

template <class Enum>
QString NameOf(Enum value) {
    return QString::fromLatin1(EnumName(value));
}

int TotalOf(const TavuContainer& container) {
    return container.Get<std::optional<int>>("totalSize").value_or(int(container.Children().size()));
}

/// The filter value that led to this page, such as a genre in the search results; null for none.
const NavigationParamsFilterContext* GetFilterContext(const NavigationParameter& parameter) {
    const auto* more = std::any_cast<TavuItemPageNavigationParams>(&parameter);
    const auto* context = more ? std::any_cast<NavigationParamsFilterContext>(&more->additionalContext) : nullptr;
    return context && !context->filterName.isEmpty() && !context->filterId.isEmpty() ? context : nullptr;
}

}  // namespace

void SectionPageState::Members(Saved& saved) {
    PageDataSourceState::Members(saved);
    saved("ActivePivot", activePivot);
    saved("Hubs", hubs);
    saved("Items", items);
    saved("Letters", letters);
    saved("MediaFilters", mediaFilters);
    saved("Section", section);
    saved("TotalLibraryItems", totalLibraryItems);
    saved("ViewType", viewType);
}

SectionPageDataSource::SectionPageDataSource() {
    connect(mediaFilters_.get(), &MediaFiltersDataSource::filtersChosen, this, [this] {
        SectionMemory(*section_).Set({{SectionMemory::EnabledFilterFields, mediaFilters_->EnabledFilterFields()}});
        LoadNewList();
    });
    connect(mediaFilters_.get(), &MediaFiltersDataSource::sortFieldChosen, this, [this] {
        SectionMemory(*section_).Set({{SectionMemory::SortField, mediaFilters_->SortFieldText()}});
        LoadNewList();
    });
    // Nothing else tells of a video that is left within its first minute.
    Platform::Listen(EventManager::Current(), &EventManager::playRequested, this, &SectionPageDataSource::OnPlayed);
    // A run changes which copies this device has, and how many episodes of a show.
    if (const auto* runs = SyncOperationManager::Current())
        Platform::Listen(runs, &SyncOperationManager::idle, this,
                         [this] { isListStale_ = isListStale_ || ListsCopies(); });
}

void SectionPageDataSource::OnPropertiesChanged() {
    IncrementalLoadingDataSource::OnPropertiesChanged();
    playQueue_->OnPropertiesChanged();
}

// The state that is restored after a restart.

SectionPageState SectionPageDataSource::SaveState() const {
    constexpr int mostSavedItems = 200;
    State state;
    if (!section_) return state;
    state.section = ToState(*section_);
    state.activePivot = activePivot_;
    state.viewType = view_;
    state.mediaFilters = mediaFilters_->SaveState();
    if (hubContainer_) {
        TavuContainer::Items hubs;
        for (const auto& hub : *hubs_) hubs.push_back(hub->Parent());
        state.hubs = ToState(TavuContainer(*hubContainer_, std::move(hubs)));
    }
    if (const auto container = List() ? List()->LastContainer() : nullptr) {
        TavuContainer::Items items;
        for (int row = 0; row < std::min(List()->Count(), mostSavedItems); ++row) {
            const auto* shown = dynamic_cast<const ITavuItemDataSource*>(List()->ExistingObjectAt(row));
            if (!shown || !shown->Item()) break;
            items.push_back(shown->Item());
        }
        TavuContainer first(*container, std::move(items));
        first.Set("totalSize", totalLibraryItems_);  // or the list would seem to end after the saved items
        state.items = ToState(first);
        state.totalLibraryItems = totalLibraryItems_;
        state.letters = jumpList_.letters;
    }
    return state;
}

bool SectionPageDataSource::RestoreState(const State& state) {
    auto section = ToItem(state.section);
    if (!section) return false;
    RefreshWhenShown();
    SetSection(std::move(section));
    if (state.viewType >= 0 && state.viewType < std::ssize(Kind().viewTypes)) view_ = state.viewType;
    mediaFilters_->RestoreState(state.mediaFilters);
    // While only copies were listed, the server may have been unavailable and its filters not loaded.
    filteredView_ = mediaFilters_->IsSyncFilterEnabled() ? -1 : view_;
    activePivot_ = state.activePivot;
    hubContainer_ = TavuHubClient::Restore(state.hubs);
    if (hubContainer_) SmartRefresh(*hubs_, *hubContainer_);
    const QString address = WantedAddress();
    if (mediaFilters_->IsSyncFilterEnabled()) {
        ShowList(address, MakeList(address));  // the list loads its items as soon as it is visible
    } else if (const auto items = ToContainer(state.items)) {
        const auto list = MakeWindowedList(address);
        list->Restore(state.totalLibraryItems, items);
        ShowList(address, list);
        SetLetters({state.letters});
    }
    return true;
}

void SectionPageDataSource::OnNavigatedTo(NavigationMode mode) {
    IncrementalLoadingDataSource::OnNavigatedTo(mode);
    if (LibraryType() == TavuItemType::PhotoSection) photoTime_.Start();
    if (mode != NavigationMode::Back || !IsDataLoaded()) return;
    if (IsInBrowseMode()) LogExceptionIfFaulted(LoadChosenAsync());
    else if (areHubsStale_) LogExceptionIfFaulted(RetrieveSectionHubsAsync(PageAndSubPageScope().Token()));
}

void SectionPageDataSource::OnNavigatedFrom(NavigationMode mode) {
    IncrementalLoadingDataSource::OnNavigatedFrom(mode);
    photoTime_.Stop();
    if (LibraryType() == TavuItemType::PhotoSection && mode == NavigationMode::Back) EndPlaybackSession(section_.get());
}

// The section, and how its items are shown.

void SectionPageDataSource::SetSection(std::shared_ptr<TavuItem> section) {
    section_ = std::move(section);
    mediaFilters_->SetItem(section_);
}

std::shared_ptr<TavuContainer> SectionPageDataSource::Container() const {
    if (!IsInBrowseMode()) return hubContainer_;
    return List() ? List()->LastContainer() : nullptr;
}

void SectionPageDataSource::SetBreadcrumbs() {
    if (!section_ || !Page()) return;
    ShowTrail({NavigationItem(ToLibrarySectionTitle(*section_), section_)});
    Page()->Chrome().SetSection(section_);
}

bool SectionPageDataSource::AreHubsSupported() const {
    const auto client = section_ ? TavuClient::FromItem(*section_) : nullptr;
    return !client || IsSupported(client->Connection(), ConnectionCapability::Hubs);
}

bool SectionPageDataSource::HasNoHubs() const {
    return hubContainer_ && std::ranges::none_of(*hubs_, [](const auto& hub) { return hub->HasItems(); });
}

bool SectionPageDataSource::IsLibraryEmpty() const {
    return IsEmpty() && HasNoItems() && ViewType() == LibraryViewType::All && !mediaFilters_->HasEnabledFilters();
}

QString SectionPageDataSource::Subtitle() const {
    const bool isCounted = List() && List()->LastContainer();
    return Kind().GetSubtitle(View(), isCounted ? std::optional(totalLibraryItems_) : std::nullopt);
}

std::optional<SyncableContent> SectionPageDataSource::Syncable() const {
    if (!section_ || !IsInBrowseMode()) return std::nullopt;
    const QString address = WantedAddress();
    QueryStringBuilder query = ParseQueryString(address);
    query.Delete("excludeFields");  // copies have all fields
    const QString filters = mediaFilters_->EnabledFilterTitles();
    return SyncableContent{.item = section_,
                           .path = StripQueryString(address) + query.ToString(),
                           .title = section_->GetTitle() + ": " + (filters.isEmpty() ? ViewTypeTitle() : filters),
                           .metadataType = ToTavuSyncItemMetadataType(LibraryType()),
                           .canChange = !mediaFilters_->IsSyncFilterEnabled()};
}

SectionPageDataSource::TileShape SectionPageDataSource::ShapeOfView() const {
    switch (View().tile) {
        case SectionTile::Music:
        case SectionTile::Photo: return TileShape::Cover;
        case SectionTile::Video: {
            const bool isPoster =
                LibraryType() == TavuItemType::MovieSection && !(section_ && IsHomeVideoSection(*section_));
            return isPoster ? TileShape::Poster : TileShape::Scene;
        }
        default: return TileShape::Poster;
    }
}

/// The number of text lines under each picture.
int SectionPageDataSource::LinesOfView() const {
    const auto field = mediaFilters_->SortField();
    const bool isSortedByTitle = !field || field->Key() == "titleSort";
    const bool hasOwnLine = View().tile == SectionTile::Show || View().tile == SectionTile::Episode ||
                            MetadataType() == MetadataType::Album || MetadataType() == MetadataType::Track;
    return hasOwnLine || !isSortedByTitle ? 2 : 1;
}

bool SectionPageDataSource::CanSort() const {
    switch (ViewType()) {
        case LibraryViewType::RecentlyAdded:
        case LibraryViewType::RecentlyReleased:
        case LibraryViewType::OnDeck: return false;
        case LibraryViewType::RecentlyViewed: return MetadataType() != MetadataType::Show;
        default: return true;
    }
}

QString SectionPageDataSource::EmptyText() const {
    switch (ViewType()) {
        case LibraryViewType::OnDeck: return tr("Items you’ve started appear here.");
        case LibraryViewType::RecentlyViewed: return tr("Items you’ve watched appear here.");
        default: return Kind().GetEmptyText();
    }
}

QString SectionPageDataSource::Glyph() const { return ToLibrarySectionIconGlyph(LibraryType()); }

// The two tabs.

void SectionPageDataSource::SetActivePivot(LibraryPivot pivot) {
    if (!AreHubsSupported()) pivot = LibraryPivot::Browse;
    if (!section_ || !SetProperty(activePivot_, pivot, &SectionPageDataSource::activePivotChanged)) return;
    SectionMemory(*section_).Set({{SectionMemory::ActivePivotName, IsInBrowseMode() ? NameOf(pivot) : QString()}});
    playQueue_->Selection().Clear();
    OnPropertiesChanged();
    if (IsInBrowseMode()) LogExceptionIfFaulted(LoadChosenAsync());
    else if (hubs_->IsEmpty() || areHubsStale_)
        LogExceptionIfFaulted(RetrieveSectionHubsAsync(PageAndSubPageScope().Token()));
}

Async::Task<> SectionPageDataSource::RetrieveSectionHubsAsync(std::stop_token token) {
    if (IsInBrowseMode() || !AreHubsSupported()) co_return;
    areHubsStale_ = false;
    const ProgressBarScope busy(Page());
    try {
        const auto client = TavuClient::FromItem(*section_);
        if (!hubs_->IsEmpty()) co_await TimelineSenderManager::WaitForReportsAsync(client->DeviceId(), token);
        hubContainer_ = co_await TavuHubClient::DownloadSectionAsync(client, section_->Get("key"), token);
        SmartRefresh(*hubs_, *hubContainer_);
        haveHubsFailed_ = false;
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        haveHubsFailed_ = hubs_->IsEmpty();
        if (haveHubsFailed_) RefreshOnReturn();
        Trace().Failed("getting Section hubs");
    }
    OnPropertiesChanged();
}

// View types.

bool SectionPageDataSource::ListsCopies() const {
    return mediaFilters_->IsSyncFilterEnabled() || (section_ && TavuClient::FromItem(*section_)->IsSecondaryServer());
}

bool SectionPageDataSource::IsAvailable(const Tavu::ViewType& viewType) const {
    return !ListsCopies() || viewType.IsOnSecondaryServers();
}

QStringList SectionPageDataSource::AvailableViewTypes() const {
    QStringList titles;
    for (const auto& viewType : Kind().viewTypes)
        if (IsAvailable(viewType)) titles << Kind().GetTitle(viewType);
    return titles;
}

void SectionPageDataSource::SelectViewType(const QString& title) {
    const auto& viewTypes = Kind().viewTypes;
    const auto chosen = std::ranges::find(viewTypes, title, [this](const auto& type) { return Kind().GetTitle(type); });
    const int place = int(chosen - viewTypes.begin());
    if (chosen == viewTypes.end() || !section_ || !IsAvailable(*chosen)) return;
    if (place == view_) return LogExceptionIfFaulted(LoadChosenAsync());  // loads it again if it failed before
    Trace().Crumb("Setting view type ({0})", chosen->ToString());
    view_ = place;
    // A new view type starts with its default order, so the saved sort field is deleted.
    SectionMemory(*section_).Set({{SectionMemory::SortField, {}},
                                  {SectionMemory::ViewType, NameOf(ViewType())},
                                  {SectionMemory::MetadataType, NameOf(MetadataType())}});
    LogExceptionIfFaulted(TryLoadViewTypeAsync(run_.Begin()));
    emit viewTypeChanged();
}

// Loading. A new run cancels the one before.

void SectionPageDataSource::OnPageLoading(const NavigationParameter& parameter) {
    SetSection(GetItem(parameter));
    SetBreadcrumbs();
    RestoreChoice();
    if (!GetFilterContext(parameter)) return;
    // Only the first view type, which lists everything, has filters.
    view_ = 0;
    SetProperty(activePivot_, LibraryPivot::Browse, &SectionPageDataSource::activePivotChanged);
}

Async::Task<> SectionPageDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    return LoadSectionAsync(parameter, token);
}

/// Loads the visible tab again, and the other one when the user comes to it. After a failure, the page shows an error
/// and keeps the items that it has.
Async::Task<> SectionPageDataSource::RefreshStateAsync(std::stop_token token) {
    areHubsStale_ = isListStale_ = true;
    const auto hubs = RetrieveSectionHubsAsync(token);
    co_await TryLoadViewTypeAsync(run_.Begin());
    co_await hubs;
}

/// Also waits until nothing is selected, since the refresh that follows would clear what the user has selected
/// meanwhile.
Async::Task<> SectionPageDataSource::ReturnOfServerAsync(std::stop_token visit) {
    co_await IncrementalLoadingDataSource::ReturnOfServerAsync(visit);
    while (playQueue_->HasSelectedItems())
        co_await Async::Emitted(&playQueue_->Selection(), &ListModel::countChanged, visit);
}

/// Restores view type and tab of the last visit.
void SectionPageDataSource::RestoreChoice() {
    const SectionMemory memory(*section_);
    const auto viewType = ParseEnum<LibraryViewType>(memory.Get(SectionMemory::ViewType).toStdString());
    const auto metadataType = ParseEnum<TavuNet::MetadataType>(memory.Get(SectionMemory::MetadataType).toStdString());
    const auto& viewTypes = Kind().viewTypes;
    const auto saved = std::ranges::find_if(viewTypes, [&](const Tavu::ViewType& type) {
        return type.viewType == viewType && type.metadataType == metadataType && IsAvailable(type);
    });
    view_ = saved == viewTypes.end() ? 0 : int(saved - viewTypes.begin());

    const bool isBrowsing = memory.Get(SectionMemory::ActivePivotName) == NameOf(LibraryPivot::Browse);
    activePivot_ = isBrowsing || !AreHubsSupported() ? LibraryPivot::Browse : LibraryPivot::Discover;
    emit activePivotChanged();
    OnPropertiesChanged();
}

/// Hubs and list are requested at the same time.
Async::Task<> SectionPageDataSource::LoadSectionAsync(NavigationParameter parameter, std::stop_token token) {
    const auto hubs = RetrieveSectionHubsAsync(token);
    // Choosing another view type cancels this load. The page goes on with the new one.
    co_await AwaitAndIgnoreCancellation(LoadViewTypeAsync(parameter, run_.Begin()));
    co_await hubs;
}

Async::Task<> SectionPageDataSource::TryLoadViewTypeAsync(std::stop_token run) {
    emit loadingOutOfBand();
    try {
        co_await LoadViewTypeAsync({}, run);
    } catch (const std::exception&) {
        const auto exception = std::current_exception();
        if (!IsOperationCanceledException(exception)) {
            Trace().Failed(exception, "applying filters during TrySetViewType");
            emit errorLoadingOutOfBand(exception);
            co_return;
        }
    }
    emit loadedOutOfBand();
}

/// Loads the filters and sort fields of the view type, restores the present choice or that of the last visit, and loads
/// the list.
Async::Task<> SectionPageDataSource::LoadViewTypeAsync(NavigationParameter parameter, std::stop_token run) {
    OnPropertiesChanged();
    const SectionMemory memory(*section_);
    const QString lastChoice = memory.Get(SectionMemory::EnabledFilterFields);
    const QString filterFields = filteredView_ == view_ ? mediaFilters_->EnabledFilterFields() : lastChoice;
    const bool isSynced = View().IsOnSecondaryServers() && MediaFiltersDataSource::HasSyncedFilter(filterFields) &&
                          !GetFilterContext(parameter);
    {
        ++filterLoads_;
        const auto end = qScopeGuard([this] { --filterLoads_; });
        // When the page closes, these requests have to be cancelled: this coroutine waits for them and keeps the page's
        // data alive meanwhile.
        const std::stop_callback giveUp(Token(), [this] { mediaFilters_->GiveUp(); });
        co_await LoadFiltersAsync(isSynced, run);
        if (isSynced) mediaFilters_->OfferSyncedFilter();
        mediaFilters_->SetSortFieldText(memory.Get(SectionMemory::SortField));
        const QString choice = memory.Get(SectionMemory::EnabledFilterFields);  // may have changed meanwhile
        co_await mediaFilters_->SetEnabledFilterFieldsAsync(choice == lastChoice ? filterFields : choice);
        co_await ApplySelectedFiltersFromParameterAsync(parameter);
    }
    co_await LoadListAsync(run);
}

/// Loads the filters. While only the copies on this device are listed, the server is not necessary, so an unavailable
/// one delays the list by a few seconds at most.
Async::Task<> SectionPageDataSource::LoadFiltersAsync(bool isSynced, std::stop_token run) {
    constexpr std::chrono::seconds patience{5};
    const auto filters = mediaFilters_->LoadFiltersAndSortsAsync(ViewType(), MetadataType());
    if (isSynced) {
        Async::Scope wait(run);
        co_await Async::First(filters, Async::Clock::Current().DelayAsync(patience, wait.Token()));
        if (!filters.IsDone()) mediaFilters_->StopLoading();
    }
    try {
        co_await filters;
        filteredView_ = view_;
    } catch (const std::exception&) {
        if (!isSynced || run.stop_requested()) throw;
        filteredView_ = -1;  // switching "Synced" off loads the filters again
    }
}

/// Filters from a search result replace the user's own choice for this visit, without being saved.
Async::Task<> SectionPageDataSource::ApplySelectedFiltersFromParameterAsync(NavigationParameter parameter) {
    const auto* context = GetFilterContext(parameter);
    const auto filter = context ? mediaFilters_->FindFilter(context->filterName) : nullptr;
    if (!filter) co_return;
    co_await filter->LoadValuesAsync();
    mediaFilters_->RemoveFilters();
    filter->GetOrAddValue(context->filterId, context->filterTitle)->SetEnabled(true);
}

void SectionPageDataSource::LoadNewList() {
    shownAddress_.clear();
    LogExceptionIfFaulted(LoadChosenAsync());
}

/// Loads the list for the present choice.
Async::Task<> SectionPageDataSource::LoadChosenAsync() {
    if (filterLoads_ > 0) co_return;  // the list is loaded after the filters
    if (filteredView_ != view_) co_return co_await TryLoadViewTypeAsync(run_.Begin());
    if (IsListCurrent() && !isListStale_) co_return OnPropertiesChanged();  // a new run would cancel its letters
    co_await AwaitAndIgnoreCancellation(LoadListAsync(run_.Begin()));
}

bool SectionPageDataSource::IsListCurrent() const {
    return List() && List()->Count() > 0 && shownAddress_ == WantedAddress();
}

/// The old list stays visible until the new one is loaded.
Async::Task<> SectionPageDataSource::LoadListAsync(std::stop_token run) {
    OnPropertiesChanged();
    if (!IsInBrowseMode()) co_return;
    const QString address = WantedAddress();
    const ProgressBarScope busy(Page());
    const bool isStale = std::exchange(isListStale_, false);
    if (IsListCurrent()) {
        if (isStale) co_await RefreshListAsync(run);
        co_return;
    }
    Trace().Verbose("Applying filters...");
    const auto list = MakeList(address);
    RegisterIncrementalLoadingCollection(*list);
    const auto forget = qScopeGuard([&] {
        if (list.get() != List()) UnregisterIncrementalLoadingCollection(*list);
    });
    const auto letters = LoadJumpListAsync(section_, *mediaFilters_, View(), run);
    co_await list->LoadMoreItemsAsync(run);
    ShowList(address, list);
    Trace().Crumb(TavuEventLevel::Verbose, "View type ({0}) contains {1} items", View().ToString(), totalLibraryItems_);
    SetLetters(co_await letters);
    Trace().Verbose("Finished applying filters...");
}

/// Loads the visible list again and keeps the scroll position. The selection is cleared, because its items may have
/// moved to other rows.
Async::Task<> SectionPageDataSource::RefreshListAsync(std::stop_token run) {
    playQueue_->Selection().Clear();
    co_await TimelineSenderManager::WaitForReportsAsync(section_->ServerId(), run);
    const auto letters = LoadJumpListAsync(section_, *mediaFilters_, View(), run);
    if (auto* windowed = dynamic_cast<WindowedItems*>(List())) {
        co_await windowed->RefreshAsync(run);
    } else if (auto* list = dynamic_cast<IncrementalLoadingList*>(List())) {
        list->Refresh(MakeListing(shownAddress_));
        co_await list->LoadMoreItemsAsync(run);
    }
    SetLetters(co_await letters);
}

/// Whether the list is the intersection of several lists. A secondary server has a separate list for each filter value,
/// and these have to be loaded completely.
bool SectionPageDataSource::IsIntersection(const QString& address) const {
    const auto client = TavuClient::FromItem(*section_);
    return client && client->IsSecondaryServer() &&
           mediaFilters_->GetFilterAddresses(address) != IntersectingContainer::Addresses{{address}};
}

std::shared_ptr<Listing> SectionPageDataSource::MakeListing(const QString& address) const {
    if (mediaFilters_->IsSyncFilterEnabled())
        return Async::Make<SyncedContentContainer>(section_->ServerId(), address, MetadataType());
    const auto client = TavuClient::FromItem(*section_);
    if (!IsIntersection(address)) return Async::Make<IncrementalLoadingContainer>(client, address);
    return Async::Make<IntersectingContainer>(client, mediaFilters_->GetFilterAddresses(address));
}

std::shared_ptr<FetchedList> SectionPageDataSource::MakeList(const QString& address) {
    const bool isWhole = mediaFilters_->IsSyncFilterEnabled() || IsIntersection(address);
    if (!isWhole && !unwindowedAddresses_.contains(address)) return MakeWindowedList(address);
    const auto list = Async::Make<IncrementalLoadingCollection<SectionItemDataSource>>(MakeRowFactory());
    list->Show(MakeListing(address));
    return list;
}

std::shared_ptr<WindowedItems> SectionPageDataSource::MakeWindowedList(const QString& address) {
    const auto list = Async::Make<WindowedItems>(TavuClient::FromItem(*section_), address, MakeRowFactory());
    connect(list.get(), &WindowedItems::windowsRefuted, this, [this, address] {
        unwindowedAddresses_.insert(address);
        LoadNewList();
    });
    return list;
}

SectionPageDataSource::RowFactory SectionPageDataSource::MakeRowFactory() const {
    const auto field = mediaFilters_->SortField();
    return [tile = View().tile, sortKey = field ? field->Key() : QString()](const std::shared_ptr<TavuItem>& item) {
        return Async::Make<SectionItemDataSource>(item, tile, sortKey);
    };
}

void SectionPageDataSource::ShowList(const QString& address, std::shared_ptr<FetchedList> list) {
    shownAddress_ = address;
    listLayout_ = {.shape = ShapeOfView(), .lines = LinesOfView()};
    jumpList_ = {};
    connect(list.get(), &FetchedList::containerAvailable, this, &SectionPageDataSource::OnContainerAvailable);
    SetItemList(list);
    OnContainerAvailable();
}

void SectionPageDataSource::OnContainerAvailable() {
    const auto container = List()->LastContainer();
    if (container) totalLibraryItems_ = TotalOf(*container);
    SetLetters(std::move(jumpList_));
}

void SectionPageDataSource::SetLetters(JumpList letters) {
    jumpList_ = std::move(letters);
    if (const int expected = jumpList_.Total(); expected > 0 && expected != totalLibraryItems_) {
        Trace().Error("Disabling Semantic Zoom because we were expecting {0} items and it turns out there are {1}",
                      expected, totalLibraryItems_);
        jumpList_ = {};
    }
    const auto* frame = Page() ? Page()->Frame() : nullptr;
    const bool isLong = jumpList_.IsWorthwhile(*section_, frame ? frame->WindowSize().width() : 0);
    SetProperty(letters_, isLong ? jumpList_.Letters() : QStringList(), &SectionPageDataSource::lettersChanged);
    OnPropertiesChanged();
}

Async::Task<> SectionPageDataSource::RetryLastIncrementalLoad(std::stop_token token) {
    if (!IsInBrowseMode()) return RefreshStateAsync(token);
    if (isListStale_ || filteredView_ != view_ || !List() || !List()->Count()) return LoadChosenAsync();
    return IncrementalLoadingDataSource::RetryLastIncrementalLoad(token);
}

// Changes to items, on this page or elsewhere in the application.

std::vector<ListModel*> SectionPageDataSource::ItemLists() const {
    auto lists = TileLists(*hubs_);
    if (List()) lists.push_back(List());
    return lists;
}

/// What depends on it is loaded again when the user comes back: nothing moves on a page that is on show.
void SectionPageDataSource::OnPlayed() {
    areHubsStale_ = true;
    isListStale_ = isListStale_ || View().DependsOnPlayback() || mediaFilters_->DependsOnPlayback();
}

void SectionPageDataSource::OnItemWatched(const EventManager::Item& item, int viewCount) {
    OnPlayed();
    IncrementalLoadingDataSource::OnItemWatched(item, viewCount);
}

void SectionPageDataSource::OnItemViewed(const EventManager::Item& item, std::chrono::milliseconds offset) {
    OnPlayed();
    IncrementalLoadingDataSource::OnItemViewed(item, offset);
}

void SectionPageDataSource::OnItemDeleted(const EventManager::Item& item) {
    if (IsAbout(*item)) return;  // the section itself was deleted, and this page is closed
    const int row = List() ? GetMatchingRow(*List(), *item) : -1;
    if (row >= 0) {
        jumpList_.RemoveRow(row);
        --totalLibraryItems_;
    }
    const int rest = List() ? List()->Count() - int(row >= 0) : 0;
    RemoveFromLists(*item);
    // Deleting a folder deletes its items, and deleting the last episode deletes the show: other rows may be gone, too.
    if (item->IsDirectory() || (List() && List()->Count() != rest)) RefreshLater();
    OnPropertiesChanged();
}

}  // namespace Tavu
