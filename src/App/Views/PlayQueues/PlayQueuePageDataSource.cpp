#include "PlayQueuePageDataSource.h"

#include <App/Model/Items/LibraryItems.h>
#include <App/Model/Lists/SmartRefresh.h>
#include <App/Pages/PageBase.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <App/Popups/Toast.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/PlayQueueEdits.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Library/ItemDetails.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

using Item = PlayQueue::Item;
using Queue = std::shared_ptr<PlayQueue>;

const QString queueOrigin = QStringLiteral("playqueue");

/// Loads a playlist that was changed. The server's answer to the change contains the playlist, but not its items.
Async::Task<Queue> LoadChangedPlaylistAsync(PlayQueue::Container answer, std::stop_token token) {
    if (answer->Children().size() != 1) throw TavuException(QObject::tr("Unexpected response from server"));
    return LoadPlaylistAsync(answer->Children().front(), token);
}

bool HasEntry(const PlayQueue& queue, int id) {
    return std::ranges::any_of(queue.GetContainer()->Children(), [id](const Item& item) {
        return NumberedEpisodeDataSource::GetPlayQueueOrPlaylistItemId(*item) == id;
    });
}

qint64 UserId() { return TavuServerManager::Current()->MyTavuAccount().id; }

Async::Task<bool> AskAsync(QString title, QString question) {
    co_return co_await Dialogs::AskAsync(SimpleYesNoDialog(title, question)) == SimpleYesNoDialogOutcome::Yes;
}

}  // namespace

QString PlayQueuePageDataSource::Title() const {
    const Item& playlist = IsPlaylist() ? queue_->GetOrigin().sourcePlaylist : requestedPlaylist_;
    return playlist ? playlist->GetTitle() : tr("Play queue");
}

int PlayQueuePageDataSource::CurrentRow() const {
    const auto current = std::ranges::find_if(Items(), [](const auto& row) { return row->IsCurrentPlayQueueItem(); });
    return current == Items().end() ? -1 : int(current - Items().begin());
}

std::shared_ptr<ReferenceCountedProgressBar> PlayQueuePageDataSource::ProgressBar() const {
    return progressBar_ ? progressBar_ : Page() ? Page()->ProgressBar() : nullptr;
}

void PlayQueuePageDataSource::SetBreadcrumbs() { ShowTrail({NavigationItem(Title())}); }

// Loading the list. It waits until the server has got all edits, also those from a list that was closed since.

Async::Task<> PlayQueuePageDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    const ProgressBarScope busy(ProgressBar());
    const Item playlist = GetItem(parameter);
    if (!playlist) co_return co_await LoadActivePlayQueueAsync();
    co_await ObtainEditTurnAsync(*playlist, token);
    try {
        co_return ShowLatest(co_await LoadPlaylistAsync(playlist, token));
    } catch (const ItemGoneException& failure) {
        Toast::Show({.content = failure.what()});
    }
    LeavePlaylist();
    throw Async::OperationCanceled();
}

void PlayQueuePageDataSource::LeavePlaylist() {
    auto* events = EventManager::Current();
    emit events->playlistCreated();  // makes lists of playlists load again
    emit finished();
}

Async::Task<> PlayQueuePageDataSource::RefreshStateAsync(std::stop_token token) {
    return LoadStateAsync(IsPlaylist() ? queue_->GetOrigin().sourcePlaylist : nullptr, token);
}

void PlayQueuePageDataSource::OnResumedState() { RefreshLater(); }

Async::Task<> PlayQueuePageDataSource::LoadActivePlayQueueAsync() {
    using Related = PlayQueueManager::Related;
    const Queue queue = PlayQueueManager::Get()->GetPlayQueue(type_);
    if (!queue) co_return ShowLatest(co_await PlayQueueManager::Get()->RefreshPlayQueueAsync(type_, Related::Exclude));
    if (queue->IsLocal()) co_return Show(queue);
    co_await ObtainEditTurnAsync(*queue, Token());
    // The server may have lost the queue. The known items can still be played.
    ShowLatest(co_await PlayQueueManager::Get()->TryRefreshPlayQueueAsync(type_, Related::Exclude));
}

void PlayQueuePageDataSource::Show(Queue queue) {
    queue_ = std::move(queue);
    if (!pendingChanges_) misplaced_.clear();
    const Item playlist = IsPlaylist() ? queue_->GetOrigin().sourcePlaylist : nullptr;
    const bool canEdit = queue_ && !queue_->IsSynthetic() && !(playlist && playlist->GetBoolean("smart"));
    const auto make = [canEdit](const Item& item) {
        const auto row = Async::Make<Row>(item, 0);
        row->canEdit = canEdit;
        return row;
    };
    if (!isReordered_) emit refreshing();
    // When the order has changed, the other rows move around the playing item, so that it stays in view.
    SmarterRefreshPartial(Items(), queue_ ? queue_->GetContainer()->Children() : TavuContainer::Items(),
                          Merge{
                              .key = [](const Item& item) { return Row::GetPlayQueueOrPlaylistItemId(*item); },
                              .rowKey = [](const Row& row) { return row.PlayQueueOrPlaylistItemId(); },
                              .make = make,
                              .update = [](Row& row, const Item& item) { row.SetItem(item); },
                          },
                          queue_ ? queue_->SelectedItemId() : std::nullopt);
    Renumber();
    ShowSelected();
    OnPropertiesChanged();
    if (std::exchange(isReordered_, false)) emit reordered();
}

void PlayQueuePageDataSource::ShowLatest(Queue queue) {
    const auto selected = queue ? queue->SelectedItemId() : std::nullopt;
    const bool isThere = !selected || std::ranges::any_of(Items(), [&](const auto& row) {
        return row->PlayQueueOrPlaylistItemId() == selected;
    });
    const bool isSame = queue_ && queue && queue->IsSameAs(*queue_);
    if (!isThere || (isSame && queue->IsShuffled() != queue_->IsShuffled())) isReordered_ = true;
    if (!pendingChanges_ || !isThere || !isSame) return Show(std::move(queue));
    queue_ = std::move(queue);
    ShowSelected();
}

void PlayQueuePageDataSource::Renumber() {
    for (int i = 0; i < Items().Count(); ++i) Items()[i]->SetNumber(i);
}

bool PlayQueuePageDataSource::IsListed(const Row* row) const {
    return std::ranges::any_of(Items(), [&](const auto& each) { return each.get() == row; });
}

void PlayQueuePageDataSource::Follow(std::optional<int> playing) {
    playing_ = playing;
    if (!queue_ || IsPlaylist()) return;
    const Queue queue = PlayQueueManager::Get()->GetPlayQueue(type_);
    if (queue && queue != queue_) ShowLatest(queue);
    else ShowSelected();
}

void PlayQueuePageDataSource::ShowSelected() {
    const auto selected = playing_ ? playing_ : queue_ ? queue_->SelectedItemId() : std::nullopt;
    for (const auto& row : Items())
        row->SetCurrentPlayQueueItem(selected && row->PlayQueueOrPlaylistItemId() == selected);
}

// Commands of the user.

void PlayQueuePageDataSource::Load(NavigationParameter parameter) {
    requestedPlaylist_ = GetItem(parameter);
    Begin("loading active play queue", tr("Error"), [=, this] { return LoadOnceAsync(parameter); });
}

Async::Task<> PlayQueuePageDataSource::LoadOnceAsync(NavigationParameter parameter) {
    co_await LoadStateAsync(parameter, Token());
    SetDataLoaded(true);
}

void PlayQueuePageDataSource::Begin(const char* what, QString failureTitle, Work work) {
    LogExceptionIfFaulted(RunAsync(what, std::move(failureTitle), std::move(work)));
}

Async::Task<> PlayQueuePageDataSource::RunAsync(const char* what, QString failureTitle, Work work) {
    const qint64 user = UserId();
    QString failure;
    try {
        const ProgressBarScope busy(ProgressBar());
        co_return co_await work();
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        failure = FailureText();
        Trace().Failed("{0}", what);
    }
    if (user == UserId() && Page() && Page()->IsInPage())
        co_await ShowSimpleDialogAsync(failureTitle, failure, UntilNextPlayRequest());
}

/// Afterwards the list is as the server has it, also when the server has refused the edit. The edit is sent even if the
/// user closes the list, leaves the player or hands over to another user at once.
Async::Task<> PlayQueuePageDataSource::EditAsync(Edit edit, std::optional<int> entry) {
    ++pendingChanges_;
    const auto settle = qScopeGuard([this] {
        if (--pendingChanges_ == 0) Show(queue_);
    });
    const Queue target = queue_;
    const auto end = PlayQueueManager::Get()->Token();
    const auto turn = co_await ObtainEditTurnAsync(*target, end);
    Async::ThrowIfCanceled(end);
    Async::ThrowIfCanceled(turn.ListToken());
    const bool isOnShow = queue_ && queue_->IsSameAs(*target);
    Queue edited;
    std::exception_ptr refusal;
    try {
        edited = co_await edit(turn.Own(isOnShow ? *queue_ : *target));
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(turn.ListToken());
        refusal = std::current_exception();
        if (!entry || !IsNotFound(refusal)) throw;
    }
    if (refusal) {  // another device has removed items, unless the whole queue is lost: its number may be another's now
        if (!target->IsPlaylist() && co_await PlayQueueManager::IsLostAsync(target, end))
            std::rethrow_exception(refusal);
        edited = target->IsPlaylist() ? co_await LoadPlaylistAsync(target->GetOrigin().sourcePlaylist, end)
                                      : co_await PlayQueueManager::Get()->RefreshPlayQueueAsync(
                                            type_, PlayQueueManager::Related::Include);
        if (edited && edited->IsSameAs(*target) && HasEntry(*edited, *entry)) edited = co_await edit(turn.Own(*edited));
    }
    if (edited && edited->IsSameAs(*target)) queue_ = edited;
}

void PlayQueuePageDataSource::Move(Row* row, int place) {
    if (!CanEdit() || !IsListed(row)) return;
    if (!row->previousNumber) {
        row->previousNumber = row->Number();
        ++pendingChanges_;
    }
    Items().Move(row->Number(), std::clamp(place, 0, Items().Count() - 1));
    Renumber();
}

void PlayQueuePageDataSource::Drop(Row* row) {
    const auto before = std::exchange(row->previousNumber, {});
    if (!before) return;
    const int place = row->Number();
    if (place != before && IsListed(row)) {
        const int id = row->PlayQueueOrPlaylistItemId();
        QList<int> order;
        for (const auto& each : Items()) order << each->PlayQueueOrPlaylistItemId();
        Begin("moving play queue item",
              IsPlaylist() ? tr("Unable to change the order") : tr("Error modifying Play Queue"),
              [=, this] { return EditAsync([=, this](Queue queue) { return PlaceAsync(queue, id, order); }, id); });
    }
    if (--pendingChanges_ == 0) Show(queue_);
}

/// Moves an item to its place in `order`, the list as the user has left it: after the nearest item above that is in its
/// place on the server, too.
Async::Task<Queue> PlayQueuePageDataSource::PlaceAsync(Queue queue, int id, QList<int> order) {
    const auto place = order.begin() + order.indexOf(id);
    const bool isPart = !queue->IsPlaylist() && queue->ItemCount() > std::ssize(queue->GetContainer()->Children());
    const auto isThere = [&](int other) { return !misplaced_.contains(other) && (isPart || HasEntry(*queue, other)); };
    const auto above = std::find_if(std::reverse_iterator(place), order.rend(), isThere);
    const auto below = std::find_if(place + 1, order.end(), isThere);
    try {
        if (above != order.rend()) {
            queue = co_await MoveAsync(queue, id, *above);
        } else if (isPart && below != order.end()) {
            // The item before this part of a long queue is not known. So this one moves behind the next, and then the
            // next behind this one.
            co_await MoveAsync(queue, id, *below);
            queue = co_await MoveAsync(queue, *below, id);
        } else {
            queue = co_await MoveAsync(queue, id, {});
        }
    } catch (const TavuException&) {
        misplaced_.insert(id);
        throw;
    }
    misplaced_.remove(id);
    co_return queue;
}

Async::Task<Queue> PlayQueuePageDataSource::MoveAsync(Queue queue, int id, std::optional<int> afterId) {
    auto* manager = PlayQueueManager::Get();
    if (!queue->IsPlaylist()) co_return co_await manager->MovePlayQueueItemAsync(queue, id, afterId);
    co_return co_await LoadChangedPlaylistAsync(co_await manager->MovePlaylistItemAsync(queue, id, afterId), Token());
}

void PlayQueuePageDataSource::Delete(Row* row) {
    if (!IsListed(row) || !row->canEdit) return;
    if (std::exchange(row->previousNumber, {})) --pendingChanges_;  // the row is gone, so no `Drop` follows
    const int id = row->PlayQueueOrPlaylistItemId();
    Items().Remove(row->Number());
    Renumber();
    Begin("deleting play queue item", tr("Unable to remove this item"), [=, this] { return RemoveAsync(id); });
}

/// The keyboard focus has moved on to the next row. When the removal fails, `returned` brings it back, so that another
/// try removes the same item.
Async::Task<> PlayQueuePageDataSource::RemoveAsync(int id) {
    try {
        co_await EditAsync([=, this](Queue queue) { return DeleteAsync(queue, id); }, id);
    } catch (const TavuException&) {
        const auto row =
            std::ranges::find(Items(), id, [](const auto& each) { return each->PlayQueueOrPlaylistItemId(); });
        if (row != Items().end()) emit returned((*row)->Number());
        throw;
    }
}

Async::Task<Queue> PlayQueuePageDataSource::DeleteAsync(Queue queue, int id) {
    auto* manager = PlayQueueManager::Get();
    if (!queue->IsPlaylist()) co_return co_await manager->DeletePlayQueueItemAsync(queue, id);
    co_return co_await LoadChangedPlaylistAsync(co_await manager->DeletePlaylistItemAsync(queue, id), Token());
}

void PlayQueuePageDataSource::PlayMusicVideo(Row* row) {
    if (!IsListed(row)) return;
    const Item song = row->Item();
    if (Page()) LogExceptionIfFaulted(PlayVideoAtAsync(*Page(), song, song->Get("primaryExtraKey"), "nowplaying"));
}

void PlayQueuePageDataSource::PlayRelatedNext(Row* row, int list) {
    if (!IsListed(row)) return;
    const Item song = row->Item();
    const QString key = GetPlayableDirectories(*song).at(std::size_t(list)).Key();
    Begin("adding related music", tr("Unable to add this item"),
          [=, this] { return EditAsync([=, this](Queue queue) { return AddNextAsync(queue, song, key); }); });
}

Async::Task<Queue> PlayQueuePageDataSource::AddNextAsync(Queue queue, Item song, QString directoryKey) {
    auto* manager = PlayQueueManager::Get();
    const Queue now = manager->GetPlayQueue(type_);
    if (!now || !now->IsSameAs(*queue)) co_return nullptr;  // another queue plays now, so the songs would not come next
    co_return co_await manager->AddToPlayQueueAsync(queue, song, false, PlayQueueManager::Place::Next, directoryKey);
}

void PlayQueuePageDataSource::Shuffle() {
    if (!queue_) return;
    Begin("shuffling play queue item", tr("Error shuffling Play Queue"), [this] {
        if (IsPlaylist()) return PlayPlaylistAsync(nullptr, true);
        return EditAsync([this](Queue queue) { return ShuffleAsync(queue); });
    });
}

/// The music player shows whether its queue is shuffled, so there this switches between both orders. Videos are
/// shuffled again each time.
Async::Task<Queue> PlayQueuePageDataSource::ShuffleAsync(Queue queue) {
    const bool shuffle = type_ == MediaType::Video || !queue->IsShuffled();
    const Queue shuffled = co_await PlayQueueManager::Get()->ShufflePlayQueueAsync(queue, shuffle);
    isReordered_ = true;
    co_return shuffled;
}

void PlayQueuePageDataSource::DeletePlaylist() {
    if (IsPlaylist())
        Begin("deleting playlist", tr("Unable to delete the playlist"), [this] { return DeletePlaylistAsync(); });
}

Async::Task<> PlayQueuePageDataSource::DeletePlaylistAsync() {
    if (!co_await PlayQueueManager::Get()->DeletePlaylistAsync(queue_->GetOrigin().sourcePlaylist, AskAsync)) co_return;
    LeavePlaylist();
}

void PlayQueuePageDataSource::Play(Row* row) {
    if (!IsListed(row)) return;
    NotePlayRequest();
    const Item item = row->Item();
    Begin("playing play queue item", tr("Error"), [=, this] {
        return IsPlaylist() ? PlayPlaylistAsync(item, false) : PlayQueueAsync(item->Get<int>("playQueueItemID"));
    });
}

Async::Task<> PlayQueuePageDataSource::PlayQueueAsync(int playQueueItemId) {
    auto* manager = PlayQueueManager::Get();
    const auto replaced = UntilNextPlayRequest();
    try {
        co_await manager->CenterPlayQueueAsync(type_, playQueueItemId, PlayQueueManager::Related::Include);
    } catch (const TavuHttpException& failure) {
        if (failure.statusCode != 404) throw;  // the server has lost the queue, but not its items
    }
    Async::ThrowIfCanceled(replaced);
    const Queue queue = manager->SetSelectedItem(type_, playQueueItemId);
    if (!queue || !Page()) co_return;
    ShowLatest(queue);  // maybe another part of a long queue
    emit finished();
    PlayQueuePageNavigationParams start{.queue = queue, .playbackOrigin = queueOrigin};
    // A song that is chosen in the list plays from its beginning. Another player only gets a command to skip to it.
    if (IsMusic() && manager == ApplicationPlayQueueManager::Current()) start.viewOffset = 0ms;
    co_await PlayPlayQueueAsync(*Page(), start, queue->SelectedItem());
}

/// The server creates a queue from the playlist. The user may want to keep the present one.
Async::Task<> PlayQueuePageDataSource::PlayPlaylistAsync(Item first, bool shuffle) {
    const auto replaced = UntilNextPlayRequest();
    co_await ObtainEditTurnAsync(*queue_, Token());
    if (!Page() || replaced.stop_requested()) co_return;
    std::exception_ptr failure;
    try {
        const bool isPlaying =
            co_await PlayNewPlayQueueAsync(*Page(), {.container = queue_->GetContainer(),
                                                     .selectedItem = first,
                                                     .origin = queueOrigin,
                                                     .queueType = queue_->Type(),
                                                     .shuffle = shuffle,
                                                     .playlist = queue_->GetOrigin().sourcePlaylist});
        if (isPlaying) emit finished();
        co_return;
    } catch (const TavuException&) {
        failure = std::current_exception();
        if (!IsNotFound(failure)) throw;
    }
    co_await RefreshStateAsync(Token());  // ends here when the playlist itself was deleted
    std::rethrow_exception(failure);
}

}  // namespace Tavu
