#include "PhotoGalleryPageDataSource.h"

#include <App/Model/Lists/SmartRefresh.h>
#include <App/Pages/PageBase.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/Players/PlayerSelection.h>
#include <App/Views/Rating/RateReminder.h>
#include <App/Window/StartMarks.h>
#include <Foundation/Metrics/PlaybackReports.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/RelativeClock.h>

#include <QScopedValueRollback>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log galleryLog{"PhotoGalleryPageDataSource"};

using Related = PlayQueueManager::Related;

/// -1 when the queue has no entry with this number.
int FindEntry(const PlayQueue& queue, std::optional<int> id) {
    const auto& items = queue.GetContainer()->Children();
    const auto entry = std::ranges::find(items, id, &TavuItem::PlayQueueItemId);
    return id && entry != items.end() ? int(entry - items.begin()) : -1;
}

int FindSelected(const PlayQueue& queue) {
    const auto item = queue.SelectedItem();
    return item ? queue.GetIndexOfItem(*item) : -1;
}

/// Players name their photo only by its address. That is enough within one queue. -1 without such a photo.
int FindAddress(const PlayQueue& queue, const QString& address) {
    const auto& items = queue.GetContainer()->Children();
    const auto found = std::ranges::find(items, address, &TavuItem::Address);
    return found == items.end() ? -1 : int(found - items.begin());
}

/// A photo may be in the queue twice.
std::pair<QString, QString> KeyOfEntry(const PlayQueue::Item& item) {
    return {item->Get("playQueueItemID"), item->Address()};
}

}  // namespace

// The queue.

PhotoGalleryItemDataSource* PhotoGalleryPageDataSource::SelectedItem() const {
    return index_ < 0 ? nullptr : (*nearby_)[SelectedPlace()].get();
}

PhotoGalleryPageDataSource::Item PhotoGalleryPageDataSource::GetSelectedItem() const {
    return index_ < 0 ? nullptr : SelectedItem()->Item();
}

bool PhotoGalleryPageDataSource::IsVideoSelected() const { return index_ >= 0 && SelectedItem()->IsVideo(); }

std::optional<int> PhotoGalleryPageDataSource::SelectedId() const {
    return index_ < 0 ? std::nullopt : GetSelectedItem()->PlayQueueItemId();
}

Async::Task<> PhotoGalleryPageDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    const Queue queue = co_await FindQueueAsync(parameter, token);
    if (!queue) co_return;
    PlayQueueManager::Get()->SetCurrentPlayQueue(queue);
    Show(queue, FindSelected(*queue));
}

Async::Task<PhotoGalleryPageDataSource::Queue> PhotoGalleryPageDataSource::FindQueueAsync(NavigationParameter parameter,
                                                                                          std::stop_token token) {
    if (const auto* start = std::any_cast<PlayQueuePageNavigationParams>(&parameter)) {
        playbackOrigin_ = start->playbackOrigin;
        // A slideshow begins, unless the user has chosen one photo.
        const auto& request = start->queue->GetOrigin().request;
        if (!isToPlay) isToPlay = request && !request->selectedItem && start->queue->ItemCount() > 1;
        co_return start->queue;
    }
    if (const auto* timelines = std::any_cast<RemoteTimelines>(&parameter))
        co_return co_await JoinPlayerAsync(*timelines);
    if (GetItem(parameter)) co_return co_await CreateQueueAsync(parameter, token);
    co_return co_await GetCurrentQueueAsync();
}

/// The queue that another player shows already.
Async::Task<PhotoGalleryPageDataSource::Queue> PhotoGalleryPageDataSource::JoinPlayerAsync(RemoteTimelines timelines) {
    if (!timelines || !timelines->photo) throw TavuException(tr("Invalid timeline"));
    isAttaching = true;
    playbackOrigin_ = QStringLiteral("companion");
    auto* queues = RemotePlayQueueManager::Current();
    const Queue queue = queues->GetPlayQueue(MediaType::Photo);
    co_return queue ? queue : co_await queues->TryGetOrCreatePlayQueueFromTimelineAsync(*timelines->photo);
}

/// Creates a queue for a photo that was opened like a page of its own. The photos that were listed with it follow.
Async::Task<PhotoGalleryPageDataSource::Queue> PhotoGalleryPageDataSource::CreateQueueAsync(
    NavigationParameter parameter, std::stop_token token) {
    NotePlayRequest();
    const Item item = GetItem(parameter);
    const auto* more = std::any_cast<TavuItemPageNavigationParams>(&parameter);
    PlayQueue::Container list = more ? more->container : nullptr;
    playbackOrigin_ = GetOrigin(parameter);
    if (list && list->Has("playQueueID"))
        co_return std::make_shared<PlayQueue>(list, MediaType::Photo, PlayQueue::Origin());
    const auto client = TavuClient::FromItem(*item);
    // One photo is enough to identify the list, which may have 50,000.
    if (!list) list = co_await client->GetContainerAsync(item->containerAddress, 0, 1, token);
    // A search lists groups of all kinds of items, so the queue has this photo alone.
    const bool isSearch = !list->Children().empty() && list->Children().front()->Type() == TavuItemType::Hub;
    if (isSearch) list = co_await client->GetContainerAsync(item->Address(), token);
    const Queue queue = co_await CreateNewPlayQueueAsync(
        *Page(), {.container = list, .selectedItem = item, .origin = "grid", .queueType = MediaType::Photo});
    if (!queue && Page()->IsInPage()) Page()->GoBack();  // the user kept the old queue, or was told what failed
    co_return queue;
}

Async::Task<PhotoGalleryPageDataSource::Queue> PhotoGalleryPageDataSource::GetCurrentQueueAsync() {
    auto* manager = PlayQueueManager::Get();
    const Queue queue = manager->GetPlayQueue(MediaType::Photo);
    if (queue) co_return queue;
    co_return co_await manager->TryRefreshPlayQueueAsync(MediaType::Photo, Related::Exclude);
}

void PhotoGalleryPageDataSource::OnLoadedState() {
    PageDataSource::OnLoadedState();
    if (!Page()->IsRemoteControlPage()) ShowPlaying(std::exchange(isToPlay, {}).value_or(isPlaying_));
    if (index_ >= 0) OnPhotoChanged();
}

bool PhotoGalleryPageDataSource::RestoreState(const State& state) {
    playbackOrigin_ = state.playbackOrigin;
    return true;
}

void PhotoGalleryPageDataSource::OnResumedState() { LogExceptionIfFaulted(ResumeAsync(PageScope().Token())); }

/// Another gallery may have shown other photos meanwhile.
Async::Task<> PhotoGalleryPageDataSource::ResumeAsync(std::stop_token token) {
    co_await Async::Enter{Async::Home::Current()};  // once the navigation has ended
    const Queue queue = queue_ ? queue_ : co_await GetCurrentQueueAsync();
    Async::ThrowIfCanceled(token);
    if (!queue) co_return Page()->GoBack();
    PlayQueueManager::Get()->SetCurrentPlayQueue(queue);
    if (!queue_) Show(queue, FindSelected(*queue));
    if (index_ >= 0) OnPhotoChanged();
}

void PhotoGalleryPageDataSource::OnNavigatedTo(NavigationMode mode) {
    PageDataSource::OnNavigatedTo(mode);
    time_.Start();
}

void PhotoGalleryPageDataSource::OnNavigatedFrom(NavigationMode mode) {
    PageDataSource::OnNavigatedFrom(mode);
    PauseSlideshow();
    related_.End();
    time_.Stop();
    auto& successes = Preferences::Current()->RateReminderSuccessfulPlaybackCount;
    successes.Set(successes() + 1);
    RateReminderHelper::ShowReminder();
}

// The shown photo.

void PhotoGalleryPageDataSource::Show(Queue queue, int index) {
    queue_ = std::move(queue);
    index_ = index;
    const auto& items = queue_->GetContainer()->Children();
    // Another player that takes over this queue begins at the selected photo. The manager may have another copy of the
    // queue, so select it in ours, too.
    if (index >= 0) queue_->SetSelectedItemId(items[std::size_t(index)]->PlayQueueItemId());
    const auto begin = items.begin() + std::max(index - 1, 0);
    const auto end = index < 0 ? begin : items.begin() + std::min(index + 2, Count());
    SmartRefresh(*nearby_, std::vector(begin, end),
                 Merge{.key = KeyOfEntry,
                       .rowKey = [](const PhotoGalleryItemDataSource& row) { return KeyOfEntry(row.Item()); },
                       .make =
                           [this](const Item& item) {
                               const auto row = Async::Make<PhotoGalleryItemDataSource>(item);
                               connect(row.get(), &PhotoGalleryItemDataSource::isReadyChanged, this,
                                       &PhotoGalleryPageDataSource::picturesChanged);
                               LogExceptionIfFaulted(row->FindCopyAsync());
                               return row;
                           },
                       .update = [](PhotoGalleryItemDataSource& row, const Item& item) { row.SetItem(item); }});
    emit selectionChanged();
    emit picturesChanged();
}

void PhotoGalleryPageDataSource::Select(int index) {
    if (index < 0 || index == index_) return;
    const auto begin = RelativeClock::ElapsedTime();
    distance_ += index - index_;
    Show(queue_, index);
    LogExceptionIfFaulted(LogWaitAsync(begin, wait_.Begin()));
    if (const auto id = SelectedId()) PlayQueueManager::Get()->SetSelectedItem(MediaType::Photo, *id);
    OnPhotoChanged();
}

/// Logs how long the user has waited for the photo.
Async::Task<> PhotoGalleryPageDataSource::LogWaitAsync(std::chrono::nanoseconds begin, std::stop_token token) {
    co_await WaitForPictureAsync(0, token);
    WhenShown([begin, token, id = SelectedId().value_or(0)] {
        if (token.stop_requested()) return;  // no frame came while the window was out of sight
        const std::chrono::duration<double, std::milli> wait = RelativeClock::ElapsedTime() - begin;
        galleryLog.Verbose("Photo {0} shown after {1:.1f} ms", id, wait.count());
    });
}

bool PhotoGalleryPageDataSource::CanSkipNext() const {
    return IsOnlyThere() ? Allows(PlayerControl::SkipNext) : index_ >= 0 && index_ + 1 < Count();
}
bool PhotoGalleryPageDataSource::CanSkipPrevious() const {
    return IsOnlyThere() ? Allows(PlayerControl::SkipPrevious) : index_ > 0;
}

void PhotoGalleryPageDataSource::MovePrev() {
    if (IsOnlyThere()) return emit skipRequested(-1);
    Select(index_ - 1);
}

void PhotoGalleryPageDataSource::MoveTo(const QString& key) {
    if (const int index = queue_ ? FindAddress(*queue_, key) : -1; index >= 0) Select(index);
}

void PhotoGalleryPageDataSource::ShowPlayQueue(Queue queue, const QString& address) {
    const int index = FindAddress(*queue, address);
    if (index < 0) return;
    Show(std::move(queue), index);
    OnPhotoChanged();
}

void PhotoGalleryPageDataSource::SetRemote(Remote remote) {
    if (remote_ == remote) return;
    remote_ = std::move(remote);
    emit remoteChanged();
    emit selectionChanged();  // for `CanSkipNext` and `CanSkipPrevious`
}

void PhotoGalleryPageDataSource::SetFailure(const QString& text) {
    failure_ = text.isEmpty() ? nullptr : Async::Make<ModelessMessageDataSource>(MessageType::Error, text);
    emit failureChanged();
}

bool PhotoGalleryPageDataSource::IsAtEnd() const {
    if (IsOnlyThere() || index_ < 0 || CanSkipNext() || isCentering_) return false;
    // Only a window that was requested around this photo ends where the queue ends.
    return !queue_->IsOnServer() || centeredId_ == SelectedId();
}

void PhotoGalleryPageDataSource::MoveNext() {
    if (IsOnlyThere()) return emit skipRequested(1);
    if (CanSkipNext()) return Select(index_ + 1);
    if (index_ < 0 || isCentering_) return;
    const std::stop_token visit = PageScope().Token();
    LogExceptionIfFaulted(IsAtEnd() ? GoToFirstItemAsync(visit) : CenterWindowAsync(visit));
}

Async::Task<> PhotoGalleryPageDataSource::GoToFirstItemAsync(std::stop_token token) {
    if (Count() < 2) co_return;
    const auto last = SelectedId();
    try {
        const Queue queue =
            co_await PlayQueueManager::Get()->ResetPlayQueueToBeginningAsync(MediaType::Photo, Related::Exclude);
        if (token.stop_requested() || !queue || !queue->IsSameAs(*queue_) || SelectedId() != last) co_return;
        index_ = -1;
        queue_ = queue;
        Select(0);
    } catch (const TavuException&) {
        galleryLog.Failed("Resetting PQ to first item");
        centeredId_.reset();
        LogExceptionIfFaulted(CenterWindowAsync(token));  // finds out whether the server has lost the queue
    }
}

/// Does all that is due for each photo shown: metrics, related photos, the window around it, the slideshow.
void PhotoGalleryPageDataSource::OnPhotoChanged() {
    auto* preferences = Preferences::Current();
    for (auto* count :
         {&preferences->MetricsGlobalSessionPlaybackCount, &preferences->MetricsEphemeralSessionPlaybackCount})
        count->Set((*count)() + 1);
    if (const auto& media = GetSelectedItem()->Media(); !media.empty())
        ReportPlaybackItemStart(*media.front(),
                                {.origin = Page()->IsRemoteControlPage() ? "companion" : playbackOrigin_});
    LogExceptionIfFaulted(LookForRelatedPhotosAsync(related_.Begin()));
    LogExceptionIfFaulted(CenterWindowAsync(PageScope().Token()));
    if (isPlaying_ && !isAttaching) StartSlideshow();
    emit photoChanged();
}

/// Requests the window of the queue around the shown photo, one at a time. When the user has moved on meanwhile, the
/// next request is for the photo shown then.
Async::Task<> PhotoGalleryPageDataSource::CenterWindowAsync(std::stop_token token) {
    if (isCentering_) co_return;
    const QScopedValueRollback centering(isCentering_, true);
    const auto kept = PlayQueueManager::Get()->KeepAlive();  // at Tavu's end it would be deleted before the pages
    const auto hasMore = [this] {
        return queue_->IsOnServer() || (queue_->IsLocal() && queue_->ItemCount() > Count());
    };
    while (hasMore() && SelectedId() && centeredId_ != SelectedId()) {
        const int id = *SelectedId();
        galleryLog.Verbose("Shifting the PQ window to center on {0}...", id);
        const Queue window = co_await TryGetWindowAsync(id, token);
        // When another player shows the queue, that player replaces a lost one.
        if (!window && !Page()->IsRemoteControlPage()) co_await TryReplaceLostQueueAsync(token);
        if (!window || !window->IsSameAs(*queue_)) co_return;
        galleryLog.Verbose("Shifted the PQ window to center on {0}", id);
        centeredId_ = id;
        // The window may not have the shown photo: the user has moved on out of it, or the photo was removed from the
        // queue.
        if (const int index = FindEntry(*window, SelectedId()); index >= 0) Show(window, index);
    }
}

/// Creates the queue again when the server has lost it, but not its photos.
Async::Task<> PhotoGalleryPageDataSource::TryReplaceLostQueueAsync(std::stop_token token) {
    try {
        if (!co_await PlayQueueManager::IsLostAsync(queue_, token)) co_return;
        auto request = GetRequestToRecreate(*queue_);
        request.end = token;
        const Queue queue = co_await PlayQueueManager::Get()->CreatePlayQueueAsync(request);
        centeredId_ = queue->SelectedItemId();
        const Item shown = queue->GetItem(KeyOf(GetSelectedItem()));  // the user may have moved on
        Show(queue, shown ? queue->GetIndexOfItem(*shown) : FindSelected(*queue));
    } catch (const TavuException&) {
        galleryLog.Failed("replacing a lost PQ");
    }
}

/// Null when the server does not send the window.
Async::Task<PhotoGalleryPageDataSource::Queue> PhotoGalleryPageDataSource::TryGetWindowAsync(int playQueueItemId,
                                                                                             std::stop_token token) {
    for (const char* consequence : {"retrying", "not retrying"}) {
        try {
            co_return co_await PlayQueueManager::Get()->CenterPlayQueueAsync(MediaType::Photo, playQueueItemId,
                                                                             Related::Exclude, token);
        } catch (const TavuException&) {
            const auto exception = std::current_exception();
            if (IsOperationCanceledException(exception)) throw;
            if (!IsTimeoutException(exception)) {
                galleryLog.Failed(exception, "centering PQ");
                break;
            }
            galleryLog.Error("Timeout while centering PQ, {0}", consequence);
        }
    }
    co_return nullptr;
}

Async::Task<> PhotoGalleryPageDataSource::LookForRelatedPhotosAsync(std::stop_token token) {
    const Item item = GetSelectedItem();
    co_await Async::Clock::Current().DelayAsync(ShortestLook, token);
    const auto client = TavuClient::FromItem(*item);
    bool hasSome = false;
    try {
        if (client && IsSupported(client->Connection(), ConnectionCapability::PhotoAutoTag)) {
            const QString address = "/hubs/metadata/%1/related?excludeFields=summary&hubCount=1";
            hasSome =
                !(co_await client->GetContainerAsync(address.arg(item->Get("ratingKey")), token))->Children().empty();
        }
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(token);
    }
    SetProperty(hasRelatedPhotos_, hasSome, &PhotoGalleryPageDataSource::hasRelatedPhotosChanged);
}

// The slideshow.

void PhotoGalleryPageDataSource::StartSlideshow() {
    SetProperty(isPlaying_, true, &PhotoGalleryPageDataSource::isPlayingChanged);
    slideshow_.End();
    if (index_ >= 0 && !IsVideoSelected()) LogExceptionIfFaulted(RunSlideshowAsync(slideshow_.Begin()));
}

void PhotoGalleryPageDataSource::PauseSlideshow() {
    SetProperty(isPlaying_, false, &PhotoGalleryPageDataSource::isPlayingChanged);
    slideshow_.End();
}

Async::Task<> PhotoGalleryPageDataSource::WaitForPictureAsync(int ahead, std::stop_token token) {
    const auto isReady = [this, ahead] {
        const int place = SelectedPlace() + ahead;
        return index_ < 0 || place >= nearby_->Count() || (*nearby_)[place]->IsReady();
    };
    while (!isReady()) co_await Async::Emitted(this, &PhotoGalleryPageDataSource::picturesChanged, token);
}

bool PhotoGalleryPageDataSource::IsNextOutOfReach() const {
    const int next = SelectedPlace() + 1;
    return next < nearby_->Count() && (*nearby_)[next]->IsOutOfReach();
}

/// `MoveNext` begins another run for the next photo, which ends this one. While the next photos are still loading it
/// does nothing, and this run tries again, as it does while their server is away.
Async::Task<> PhotoGalleryPageDataSource::RunSlideshowAsync(std::stop_token token) {
    co_await WaitForPictureAsync(0, token);
    while (true) {
        co_await Async::Clock::Current().DelayAsync(SlideshowInterval, token);
        co_await WaitForPictureAsync(1, token);
        if (IsUserBusy()) continue;
        if (!IsNextOutOfReach()) MoveNext();
    }
}

void PhotoGalleryPageDataSource::SkipNextIfPlayingSlideshow() {
    if (isPlaying_) LogExceptionIfFaulted(SkipNextAsync(slideshow_.Begin()));
}

Async::Task<> PhotoGalleryPageDataSource::SkipNextAsync(std::stop_token token) {
    while (IsUserBusy()) co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(1), token);
    MoveNext();
}

bool PhotoGalleryPageDataSource::IsUserBusy() const {
    const auto* dialogs = Dialogs::Current();
    return Page()->Chrome().Flyout() || Page()->IsPopupOpen() || isChoosingFile_ || (dialogs && dialogs->Shown());
}

}  // namespace Tavu
