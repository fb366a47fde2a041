#include "PlayQueueableDataSource.h"

#include "IPlaylistEditor.h"
#include "PlayQueueMenus.h"

#include <App/Model/Items/ITavuItemDataSource.h>
#include <App/Pages/PageBase.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Pages/ServerConsent.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <App/Window/InputMode.h>
#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/PlayQueues/PlayQueueCreation.h>
#include <Foundation/PlayQueues/PlayQueueEdits.h>
#include <Net/Library/LeafItemResolver.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;

namespace {

using Container = PlayQueue::Container;
using Item = PlayQueue::Item;

Item ItemOf(const std::shared_ptr<BindableBase>& tile) {
    const auto* shown = dynamic_cast<const ITavuItemDataSource*>(tile.get());
    return shown ? shown->Item() : nullptr;
}

constexpr Log menuLog{"PlayQueueCommandFacet"};  // the tag of all lines about the menus

/// Notes for crash reports what the user chose in a menu.
void LeaveBreadcrumb(const char* button) { menuLog.Crumb("{0} button clicked", button); }

QString NothingToPlay() { return QObject::tr("There is no media available for playback"); }
QString NothingSelected() { return QObject::tr("Please select one or more items"); }
QString CannotPlay() { return QObject::tr("Unable to play media"); }
QString CannotAdd() { return QObject::tr("Unable to add media to up next"); }

bool CanHoldPlayQueues(const Container& container) {
    const auto server = container && container->Client() ? TavuClient::FromItem(*container)->Server() : nullptr;
    return server && MeetsRequirementsForPlayQueues(*server);
}

bool IsVideoOrMusic(std::optional<MediaType> type) { return type == MediaType::Video || type == MediaType::Music; }

/// Replaces containers such as albums by the items in them, for a queue that this device makes.
Async::Task<Container> ResolveAsync(Container container, std::stop_token token) {
    const auto leaves = co_await LeafItemResolver::ResolveAsync(container, token);
    leaves->SetLibraryContainer(false);
    co_return leaves;
}

}  // namespace

PlayQueueableDataSource::PlayQueueableDataSource(PageDataSource& page, const IPlayQueueableDataSource& source,
                                                 QString origin)
    : page_(page), source_(source), origin_(std::move(origin)) {
    connect(selection_.get(), &ListModel::countChanged, this, &PlayQueueableDataSource::OnSelectionChanged);
}

void PlayQueueableDataSource::OnSelectionChanged() {
    PageBase* page = page_.Page();
    if (page && HasSelectedItems() && !pageCommands_) {
        pageCommands_ = page->Chrome().Commands();
        page->Chrome().SetCommands(MakeSelectionCommands(*this));
        connect(page->PageScope().Context(), &QObject::destroyed, selection_.get(), &SelectedItems::Clear);
    }
    if (page && !HasSelectedItems() && pageCommands_) page->Chrome().SetCommands(std::exchange(pageCommands_, nullptr));
    OnPropertiesChanged();
}

Async::Task<PlayQueueableDataSource::Items> PlayQueueableDataSource::GetSelectedItemsAsync() const {
    co_await selection_->WaitUntilCompleteAsync();
    Items items;
    for (const auto& tile : *selection_)
        if (auto item = ItemOf(tile)) items.push_back(std::move(item));
    co_return items;
}

std::optional<MediaType> PlayQueueableDataSource::GetLeafMediaType(const Container& fallback) const {
    const Container shown = source_.Container();
    const Container& container = shown ? shown : fallback;
    if (!container) return {};
    const auto type = container->LeafMediaType();
    return type ? type : GetQueueType(container->Children());
}

QString PlayQueueableDataSource::CountOfSelection() const {
    const Container container = source_.Container();
    const int count = selection_->Count();
    // Only a section has all its items in one list.
    const int total = container && IsLibrarySectionPage() ? container->Get<int>("totalSize") : 0;
    return total < count ? QObject::tr("%1 selected").arg(count)
                         : QObject::tr("%1 of %2 selected").arg(count).arg(total);
}

// Which commands are available.

bool PlayQueueableDataSource::IsPlayQueueButtonVisible() const {
    const Container container = source_.Container();
    if (!container || container->Children().empty()) return false;
    if (IsLibrarySectionPage())
        return IsVideoOrMusic(ToMediaType(ToLeafType(source_.LibraryType()))) && CanHoldPlayQueues(container);
    if (container->IsLibraryContainer()) return IsVideoOrMusic(container->LeafMediaType());
    return std::ranges::any_of(container->Children(),
                               [](const Item& item) { return item->IsVideoItem() || item->IsMusicItem(); });
}

bool PlayQueueableDataSource::IsPlayUnwatchedVisible() const {
    const Container container = source_.Container();
    if (!container || IsLibrarySectionPage() || HasSelectedItems()) return false;
    if (!CanUseServerPlayQueue(*container) || container->LeafMediaType() == MediaType::Music) return false;
    const auto isLeft = [](const Item& item) {
        const auto status = GetItemWatchedStatus(*item);
        return status == ItemWatchedStatus::Unwatched || status == ItemWatchedStatus::PartiallyWatched;
    };
    return source_.OnDeck() || std::ranges::any_of(container->Children(), isLeft);
}

bool PlayQueueableDataSource::IsAddToUpNextVisible() const { return CanHoldPlayQueues(source_.Container()); }

bool PlayQueueableDataSource::IsAddToUpNextEnabled() const {
    return source_.Item() && PlayQueueManager::Get()->CanAddToUpNext(source_.Container(), GetLeafMediaType());
}

bool PlayQueueableDataSource::CanChildrenBeAddedToPlaylist() const {
    const Container container = source_.Container();
    // Playlists of photos are listed nowhere.
    return container && GetLeafMediaType() != MediaType::Photo &&
           std::ranges::none_of(container->Children(), [](const Item& item) { return item->IsChannelItem(); });
}

// Commands.

void PlayQueueableDataSource::Play(What what) {
    Begin(CannotPlay(), [this, what] { return PlayAsync(what, {}); });
}

void PlayQueueableDataSource::PlayItem(Item item) {
    Begin(CannotPlay(), [this, item] { return PlayAsync(What::Everything, item); });
}

void PlayQueueableDataSource::PlaySelectedItems() {
    Begin(CannotPlay(), [this] { return PlaySelectionAsync(); });
}

void PlayQueueableDataSource::AddToUpNext(Place place) {
    Begin(CannotAdd(), [this, place] { return AddPageAsync(place); });
}

void PlayQueueableDataSource::AddItemToUpNext(Item item, Place place) {
    Begin(CannotAdd(), [this, item, place] { return AddItemAsync(item, place); });
}

void PlayQueueableDataSource::AddSelectedItemsToUpNext(Place place) {
    Begin(CannotAdd(), [this, place] { return AddSelectionAsync(place); });
}

void PlayQueueableDataSource::PlayDirectory(Container parent, QString key) {
    LogExceptionIfFaulted(
        PlayQueueOfAsync({.container = parent, .queueType = GetLeafMediaType(), .directoryAddressToCreateFrom = key}));
}

void PlayQueueableDataSource::Begin(QString failureTitle, Work work) {
    LogExceptionIfFaulted(RunAsync(std::move(failureTitle), std::move(work)));
}

Async::Task<> PlayQueueableDataSource::RunAsync(QString failureTitle, Work work) {
    const auto life = page_.KeepAlive();  // `source_` is the same object, and needed until the end
    QString failure;
    try {
        const ProgressBarScope busy(page_.Page());
        co_await work();
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        failure = FailureText();
        Trace().Failed("getting all items");
    }
    OnPropertiesChanged();
    const PageBase* page = page_.Page();
    if (failure.isNull() || !page || !page->IsInPage()) co_return;
    const auto list = source_.Container();
    const auto client = list ? list->Client() : nullptr;
    if (co_await TellOfFailureAsync(failureTitle, failure, client ? client->DeviceId() : QString(),
                                    UntilNextPlayRequest()))
        co_await RunAsync(failureTitle, work);
}

/// Null when the press is to be ignored.
std::shared_ptr<const PlayRequest> PlayQueueableDataSource::BeginPlayRequest(CreatePlayQueueParameters choice) const {
    PageBase* page = page_.Page();
    choice.container = source_.Container();
    auto press = page ? std::make_shared<const PlayRequest>(*page, std::move(choice)) : nullptr;
    return press && *press ? press : nullptr;
}

/// Plays this item of the page. Without one: the selected items, or else the whole page.
Async::Task<> PlayQueueableDataSource::PlayAsync(What what, Item item) {
    Items items{item};
    if (!item) items = co_await GetSelectedItemsAsync();
    const auto press = BeginPlayRequest(
        {.shuffle = what == What::Shuffled, .unwatched = what == What::Unwatched, .multiSelectedItems = items});
    if (!press) co_return;
    Container container = source_.Container();
    if (container) container = co_await GetContainerForPlayQueueAsync(container, items, press->Token());
    else if (!items.empty())
        container =
            co_await TavuClient::FromItem(*items.front())->GetContainerAsync(items.front()->Address(), press->Token());
    if (!container || container->Children().empty() || !source_.Item()) throw TavuException(NothingToPlay());

    ReportClick(what == What::Shuffled ? "shuffle"
                : items.empty()        ? "play"
                                       : "playSelected",
                items.empty() ? source_.Item() : items.front(), what == What::Unwatched ? "unwatched" : QString());
    LogExceptionIfFaulted(PlayQueueOfAsync({.container = container,
                                            .queueType = GetLeafMediaType(container),
                                            .shuffle = what == What::Shuffled,
                                            .unwatched = what == What::Unwatched,
                                            .createFromChildren = !items.empty()},
                                           press));
}

Async::Task<> PlayQueueableDataSource::PlaySelectionAsync() {
    const Items items = co_await GetSelectedItemsAsync();
    if (items.empty()) throw TavuException(NothingSelected());
    const auto press = BeginPlayRequest({.multiSelectedItems = items});
    if (!press) co_return;
    ReportClick("playSelected", items.front());
    const Container page = source_.Container();
    const Container container = page ? co_await GetContainerForPlayQueueAsync(page, items, press->Token()) : nullptr;
    if (!container || container->Children().empty()) throw TavuException(NothingToPlay());
    LogExceptionIfFaulted(PlayQueueOfAsync({.container = container,
                                            .queueType = GetLeafMediaType(),
                                            .unwatched = source_.IsUnwatchedFilterEnabled(),
                                            .createFromChildren = true,
                                            .multiSelectedItems = items},
                                           press));
}

/// Not a part of `RunAsync`: this shows its own progress, questions and errors.
Async::Task<> PlayQueueableDataSource::PlayQueueOfAsync(CreatePlayQueueParameters request,
                                                        std::shared_ptr<const PlayRequest> press) {
    const auto life = page_.KeepAlive();
    request.origin = origin_;
    if (press) request.end = press->Token();
    if (PageBase* page = page_.Page()) co_await PlayNewPlayQueueAsync(*page, request);
    OnPropertiesChanged();
}

/// What a queue is made of: the container itself, or only the selected items if there are any. When the server cannot
/// make such a queue, this device finds out what is in the containers.
Async::Task<Container> PlayQueueableDataSource::GetContainerForPlayQueueAsync(Container container, Items selection,
                                                                              std::stop_token press) {
    const bool hasSelection = !selection.empty();
    if (hasSelection) container = std::make_shared<TavuContainer>(*container, selection);

    if (CanUseServerPlayQueue(*container)) {
        if (source_.ViewType() != LibraryViewType::Folder) co_return container;
        if (hasSelection) co_return co_await ResolveAsync(container, press);
        // Servers cannot make a queue of folders, but of all items in them.
        const auto all = std::make_shared<TavuContainer>(*container, container->Children());
        all->address = QStringLiteral("/library/sections/%1/all").arg(container->Get("librarySectionID"));
        all->type = source_.LibraryType();
        co_return all;
    }

    const QString address = container->address;
    if (const Item all = source_.AllItems(); all && !hasSelection)
        container = co_await TavuClient::FromItem(*container)->GetContainerAsync(all->Address(), press);
    else if (std::ranges::none_of(container->Children(), [](const Item& item) { return item->IsMediaItem(); }))
        container = co_await ResolveAsync(container, press);
    container->address = address;
    co_return container;
}

// Up Next.

namespace {

/// The play queue that is about to be changed. Its server gets one change after the other, even when the window closes
/// or another user signs in meanwhile.
struct UpNext {
    EditTurn turn;
    std::shared_ptr<PlayQueue> queue;
};
Async::Task<UpNext> ObtainUpNextAsync(MediaType type) {
    const auto queue = PlayQueueManager::Get()->GetPlayQueue(type);
    if (!queue) co_return UpNext();
    auto turn = co_await ObtainEditTurnAsync(*queue, PlayQueueManager::Get()->Token());
    const auto latest = PlayQueueManager::Get()->GetPlayQueue(type);
    const auto own = turn.Own(latest && latest->IsSameAs(*queue) ? *latest : *queue);
    co_return UpNext{std::move(turn), own};
}

}  // namespace

Async::Task<> PlayQueueableDataSource::AddPageAsync(Place place) {
    const Container container = source_.Container();
    const auto type = GetLeafMediaType();
    if (!container || container->Children().empty() || !type) throw TavuException(NothingToPlay());
    ReportClick(place == Place::Next ? "playNext" : "addToQueue", source_.Item());
    const auto upNext = co_await ObtainUpNextAsync(*type);
    co_await PlayQueueManager::Get()->AddToPlayQueueAsync(upNext.queue, container, source_.IsUnwatchedFilterEnabled(),
                                                          place);
    OpenPlayer();
}

Async::Task<> PlayQueueableDataSource::AddItemAsync(Item item, Place place) {
    const auto type = GetLeafMediaType();
    if (!type) throw TavuException(NothingToPlay());
    ReportClick(place == Place::Next ? "playNext" : "addItemToUpNext", item);
    const auto upNext = co_await ObtainUpNextAsync(*type);
    co_await PlayQueueManager::Get()->AddToPlayQueueAsync(upNext.queue, item, source_.IsUnwatchedFilterEnabled(),
                                                          place);
    OpenPlayer();
}

Async::Task<> PlayQueueableDataSource::AddSelectionAsync(Place place) {
    const Items items = co_await GetSelectedItemsAsync();
    const auto type = GetLeafMediaType();
    if (items.empty() || !type) throw TavuException(NothingSelected());
    if (std::exchange(isAdding_, true)) co_return;  // the items stay selected until the end, and would be added again
    const auto end = qScopeGuard([this] { isAdding_ = false; });
    ReportClick(place == Place::Next ? "playSelectedNext" : "addSelectedToUpNext", items.front());
    std::vector tiles(selection_->begin(), selection_->end());
    // Each item is inserted right after the one that plays, so the last one comes first.
    if (place == Place::Next) std::ranges::reverse(tiles);
    // Items that were added are deselected, so that a second attempt after a failure adds nothing twice. Until then,
    // other commands find the whole selection.
    std::vector<BindableBase*> added;
    const auto deselection = qScopeGuard([&] { selection_->Deselect(added); });
    const auto upNext = co_await ObtainUpNextAsync(*type);
    for (const auto& tile : tiles) {
        if (const Item item = ItemOf(tile))
            co_await PlayQueueManager::Get()->AddToPlayQueueAsync(upNext.queue, item,
                                                                  source_.IsUnwatchedFilterEnabled(), place);
        added.push_back(tile.get());
    }
    OpenPlayer();
}

/// Opens the page that shows the queue, unless the user has left this page meanwhile.
void PlayQueueableDataSource::OpenPlayer() {
    PageBase* page = page_.Page();
    if (!page || !page->IsInPage()) return;
    const auto open = [page](NavigationPage kind) { LogExceptionIfFaulted(page->NavigateSafelyAsync(kind, {})); };
    switch (GetLeafMediaType().value_or(MediaType::Invalid)) {
        case MediaType::Video: return open(NavigationPage::VideoPlayQueuePage);
        case MediaType::Music: return open(NavigationPage::MusicPlayerPage);
        case MediaType::Photo: return open(NavigationPage::PhotoGalleryPage);
        default: return;
    }
}

// Playlists.

void PlayQueueableDataSource::AddToPlaylist(const QRectF& place) {
    Begin(QObject::tr("Unable to add this item"), [this, place] { return AddToPlaylistAsync(place); });
}

Async::Task<> PlayQueueableDataSource::AddToPlaylistAsync(QRectF place) {
    const Items selected = co_await GetSelectedItemsAsync();
    LeaveBreadcrumb(selected.empty() ? "AddToPlaylist" : "AddSelectedToPlaylist");
    ReportClick(selected.empty() ? "addToPlaylist" : "addSelectedToPlaylist",
                selected.empty() ? source_.Item() : selected.front());
    AddToPlaylist(selected.empty() ? nullptr : selection_, PlaylistKind::Usual, place);
}

void PlayQueueableDataSource::AddItemToPlaylist(BindableBase& tile, const QRectF& place) {
    LeaveBreadcrumb("AddItemToPlaylist");
    ReportClick("addToPlaylist", dynamic_cast<const ITavuItemDataSource&>(tile).Item());
    const auto onlyThis = Async::Make<SelectedItems>();
    onlyThis->Select(&tile);
    AddToPlaylist(onlyThis, PlaylistKind::Usual, place);
}

void PlayQueueableDataSource::CreateSmartPlaylist(const QRectF& place) {
    LeaveBreadcrumb("CreateSmartPlaylist");
    ReportClick("createSmartPlaylist", source_.Item());
    AddToPlaylist(nullptr, PlaylistKind::Smart, place);
}

void PlayQueueableDataSource::AddToPlaylist(std::shared_ptr<SelectedItems> selection, PlaylistKind kind,
                                            const QRectF& place) {
    if (PageBase* page = page_.Page(); page && source_.Container())
        IPlaylistEditor::Current()->AddToPlaylist(*page,
                                                  {.container = source_.Container(),
                                                   .mediaType = GetLeafMediaType(),
                                                   .selection = std::move(selection),
                                                   .isSmart = kind == PlaylistKind::Smart},
                                                  place);
}

void PlayQueueableDataSource::ReportClick(const QString& action, const Item& item, const QString& context) const {
    const PageBase* page = page_.Page();
    const MetricsRecord properties = page ? page->GetMetricsPageProperties() : MetricsRecord();
    if (properties.isEmpty()) return;
    Tavu::ReportClick({.action = action,
                       .type = item ? ToMetricsType(*item) : QString(),
                       .context = context,
                       .mode = InputMode::LastInteraction()},
                      properties);
}

// The menus.

void PlayQueueableDataSource::OpenMenu(const QRectF& button) {
    menuLog.Crumb("Button tapped");
    ReportClick("playqueue", source_.Item());
    if (PageBase* page = page_.Page()) page->OpenFlyout(MakePlayQueueMenu(*this), button);
}

void PlayQueueableDataSource::OpenItemMenu(BindableBase* tile, QPointF place, bool canSelect) {
    auto commands = tile ? MakeItemMenu(*this, *tile, canSelect) : TavuMenuFlyout::Commands();
    PageBase* page = page_.Page();
    if (commands.empty() || !page) return;
    const Item item = dynamic_cast<const ITavuItemDataSource&>(*tile).Item();
    ReportPageNavigation({{"page", "contextMenu"}, {"type", ToMetricsType(*item)}});
    page->OpenFlyout(std::move(commands), {place, QSizeF()});
}

}  // namespace Tavu
