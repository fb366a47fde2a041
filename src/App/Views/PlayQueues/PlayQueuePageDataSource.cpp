#include "PlayQueuePageDataSource.h"

#include <App/Model/Items/LibraryItems.h>
#include <App/Model/Lists/SmartRefresh.h>
#include <App/Pages/PageBase.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/PlayQueueEdits.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

using Item = PlayQueue::Item;
using Queue = std::shared_ptr<PlayQueue>;

const QString queueOrigin = QStringLiteral("playqueue");

/// What a server says of a playlist that was changed: what is in it comes separately.
Async::Task<Queue> LoadChangedPlaylistAsync(PlayQueue::Container answer, std::stop_token token) {
    if (answer->Children().size() != 1) throw TavuException(QObject::tr("Unexpected response from server"));
    return LoadPlaylistAsync(answer->Children().front(), token);
}

Async::Task<bool> AskAsync(QString title, QString question) {
    co_return co_await Dialogs::AskAsync(SimpleYesNoDialog(title, question)) == SimpleYesNoDialogOutcome::Yes;
}

}  // namespace

QString PlayQueuePageDataSource::Title() const {
    const Item& playlist = IsPlaylist() ? queue_->GetOrigin().sourcePlaylist : announced_;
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

// The list as the server has it, once it has heard of all that was changed: maybe in a list that was closed since.

Async::Task<> PlayQueuePageDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    const ProgressBarScope busy(ProgressBar());
    const Item playlist = GetItem(parameter);
    if (!playlist) co_return co_await LoadActivePlayQueueAsync();
    co_await EditsOf(*playlist).Obtain(token);
    ShowLatest(co_await LoadPlaylistAsync(playlist, token));
}

Async::Task<> PlayQueuePageDataSource::RefreshStateAsync(std::stop_token token) {
    return LoadStateAsync(IsPlaylist() ? queue_->GetOrigin().sourcePlaylist : nullptr, token);
}

void PlayQueuePageDataSource::OnResumedState() {
    LogExceptionIfFaulted(TryRefreshStateAsync(PageAndSubPageScope().Token()));
}

Async::Task<> PlayQueuePageDataSource::LoadActivePlayQueueAsync() {
    const Queue queue = PlayQueueManager::Get()->GetPlayQueue(type_);
    if (queue && queue->IsLocal()) co_return Show(queue);
    if (queue) co_await EditsOf(*queue).Obtain(Token());
    ShowLatest(co_await PlayQueueManager::Get()->RefreshPlayQueueAsync(type_, PlayQueueManager::Related::Exclude));
}

void PlayQueuePageDataSource::Show(Queue queue) {
    queue_ = std::move(queue);
    const Item playlist = IsPlaylist() ? queue_->GetOrigin().sourcePlaylist : nullptr;
    const bool canEdit = queue_ && !queue_->IsSynthetic() && !(playlist && playlist->GetBoolean("smart"));
    const auto make = [canEdit](const Item& item) {
        const auto row = Async::Make<Row>(item, 0);
        row->canEdit = canEdit;
        return row;
    };
    // In another order, the others move around what plays, so that it stays in sight.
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
}

void PlayQueuePageDataSource::ShowLatest(Queue queue) {
    const auto selected = queue ? queue->SelectedItemId() : std::nullopt;
    const bool isThere = !selected || std::ranges::any_of(Items(), [&](const auto& row) {
        return row->PlayQueueOrPlaylistItemId() == selected;
    });
    if (!unsettled_ || !isThere || !queue_ || !queue || !queue->IsSameAs(*queue_)) return Show(std::move(queue));
    queue_ = std::move(queue);
    ShowSelected();
}

void PlayQueuePageDataSource::Renumber() {
    for (int i = 0; i < Items().Count(); ++i) Items()[i]->SetNumber(i);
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

// What the user wants.

void PlayQueuePageDataSource::Load(NavigationParameter parameter) {
    announced_ = GetItem(parameter);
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
    QString failure;
    try {
        const ProgressBarScope busy(ProgressBar());
        co_return co_await work();
    } catch (const TavuException& exception) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        failure = exception.what();
        TavuTrace::Error("[{0}] - {1} {2}: {3}", ClassName(), GetInnerExceptionChainText(std::current_exception()),
                         what, failure);
    }
    if (Page() && Page()->IsInPage()) co_await ShowSimpleDialogAsync(failureTitle, failure, UntilNextPlayWish());
}

/// Afterwards the list is as the server has it, also when that said no. Whoever closes the list at once, or leaves the
/// player, has changed it all the same, but not for the next user.
Async::Task<> PlayQueuePageDataSource::EditAsync(Edit edit) {
    ++unsettled_;
    const auto settle = qScopeGuard([this] {
        if (--unsettled_ == 0) Show(queue_);
    });
    const Queue meant = queue_;
    const auto user = [] { return TavuServerManager::Current()->MyTavuAccount().id; };
    const auto before = user();
    const auto end = PlayQueueManager::Get()->Token();
    const auto turn = co_await EditsOf(*meant).Obtain(end);
    Async::ThrowIfCanceled(end);
    if (user() != before) co_return;
    const Queue latest = queue_ && queue_->IsSameAs(*meant) ? queue_ : meant;
    const Queue edited = co_await edit(latest);
    if (edited && edited->IsSameAs(*meant)) queue_ = edited;
}

void PlayQueuePageDataSource::Move(Row* row, int place) {
    if (!CanMove()) return;
    if (!row->previousNumber) {
        row->previousNumber = row->Number();
        ++unsettled_;
    }
    Items().Move(row->Number(), std::clamp(place, 0, Items().Count() - 1));
    Renumber();
}

void PlayQueuePageDataSource::Drop(Row* row) {
    const auto before = std::exchange(row->previousNumber, {});
    if (!before) return;
    const int place = row->Number();
    if (place != before) {
        const int id = row->PlayQueueOrPlaylistItemId();
        const auto above = place ? std::optional(Items()[place - 1]->PlayQueueOrPlaylistItemId()) : std::nullopt;
        Begin("moving play queue item",
              IsPlaylist() ? tr("Unable to change the order") : tr("Error modifying Play Queue"),
              [=, this] { return EditAsync([=, this](Queue queue) { return MoveAsync(queue, id, above); }); });
    }
    if (--unsettled_ == 0) Show(queue_);
}

Async::Task<Queue> PlayQueuePageDataSource::MoveAsync(Queue queue, int id, std::optional<int> afterId) {
    auto* manager = PlayQueueManager::Get();
    if (!queue->IsPlaylist()) co_return co_await manager->MovePlayQueueItemAsync(queue, id, afterId);
    co_return co_await LoadChangedPlaylistAsync(co_await manager->MovePlaylistItemAsync(queue, id, afterId), Token());
}

void PlayQueuePageDataSource::Delete(Row* row) {
    if (!row->canEdit) return;
    const int id = row->PlayQueueOrPlaylistItemId();
    Items().Remove(row->Number());
    Renumber();
    Begin("deleting play queue item", tr("Unable to remove it"), [=, this] { return RemoveAsync(id); });
}

/// The keyboard has gone on to the next line. Who tries again after a failure means the same one as before.
Async::Task<> PlayQueuePageDataSource::RemoveAsync(int id) {
    try {
        co_await EditAsync([=, this](Queue queue) { return DeleteAsync(queue, id); });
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
    const Item song = row->Item();
    if (Page()) LogExceptionIfFaulted(PlayVideoAtAsync(*Page(), song, song->Get("primaryExtraKey"), "nowplaying"));
}

void PlayQueuePageDataSource::PlayRelatedNext(Row* row, int list) {
    const Item song = row->Item();
    const QString key = GetPlayableDirectories(*song).at(std::size_t(list)).Key();
    Begin("adding related music", tr("Unable to add it"),
          [=, this] { return EditAsync([=, this](Queue queue) { return AddNextAsync(queue, song, key); }); });
}

Async::Task<Queue> PlayQueuePageDataSource::AddNextAsync(Queue queue, Item song, QString directoryKey) {
    auto* manager = PlayQueueManager::Get();
    const Queue now = manager->GetPlayQueue(type_);
    if (!now || !now->IsSameAs(*queue)) co_return nullptr;  // it would not come after what he heard
    co_return co_await manager->AddToPlayQueueAsync(song, type_, false, PlayQueueManager::Place::Next, directoryKey);
}

void PlayQueuePageDataSource::Shuffle() {
    if (!queue_) return;
    Begin("shuffling play queue item", tr("Error shuffling Play Queue"), [this] {
        if (IsPlaylist()) return PlayPlaylistAsync(nullptr, true);
        // People see which of the two they have where they can go back.
        return EditAsync([this](Queue queue) {
            const bool shuffle = type_ == MediaType::Video || !queue->IsShuffled();
            return PlayQueueManager::Get()->ShufflePlayQueueAsync(queue, shuffle);
        });
    });
}

void PlayQueuePageDataSource::DeletePlaylist() {
    if (IsPlaylist())
        Begin("deleting playlist", tr("Unable to delete the playlist"), [this] { return DeletePlaylistAsync(); });
}

Async::Task<> PlayQueuePageDataSource::DeletePlaylistAsync() {
    if (!co_await PlayQueueManager::Get()->DeletePlaylistAsync(queue_->GetOrigin().sourcePlaylist, AskAsync)) co_return;
    emit EventManager::Current() -> playlistCreated();
    emit finished();
}

void PlayQueuePageDataSource::Play(Row* row) {
    NotePlayWish();
    const Item item = row->Item();
    Begin("playing play queue item", tr("Error"), [=, this] {
        return IsPlaylist() ? PlayPlaylistAsync(item, false) : PlayQueueAsync(item->Get<int>("playQueueItemID"));
    });
}

Async::Task<> PlayQueuePageDataSource::PlayQueueAsync(int playQueueItemId) {
    auto* manager = PlayQueueManager::Get();
    try {
        co_await manager->CenterPlayQueueAsync(type_, playQueueItemId, PlayQueueManager::Related::Include);
    } catch (const TavuHttpException& failure) {
        if (failure.statusCode != 404) throw;  // else the server has lost the queue, but not what is in it
    }
    const Queue queue = manager->SetSelectedItem(type_, playQueueItemId);
    if (!queue || !Page()) co_return;
    queue_ = queue;
    ShowSelected();
    emit finished();
    PlayQueuePageNavigationParams start{.queue = queue, .playbackOrigin = queueOrigin};
    // Who chooses a song in the list hears all of it. Another player is only told to go there.
    if (IsMusic() && manager == ApplicationPlayQueueManager::Current()) start.viewOffset = 0ms;
    co_await PlayPlayQueueAsync(*Page(), start, queue->SelectedItem());
}

/// The server makes a queue of it. The user may want to keep the one that he has.
Async::Task<> PlayQueuePageDataSource::PlayPlaylistAsync(Item first, bool shuffle) {
    const auto wish = UntilNextPlayWish();
    co_await EditsOf(*queue_).Obtain(Token());
    if (!Page() || wish.stop_requested()) co_return;
    const bool isPlaying = co_await PlayNewPlayQueueAsync(*Page(), {.container = queue_->GetContainer(),
                                                                    .selectedItem = first,
                                                                    .origin = queueOrigin,
                                                                    .queueType = queue_->Type(),
                                                                    .shuffle = shuffle,
                                                                    .playlist = queue_->GetOrigin().sourcePlaylist});
    if (isPlaying) emit finished();
}

}  // namespace Tavu
