#include "MusicPlayerFacet.h"

#include "QueueChange.h"

#include <App/Pages/PageBase.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Pages/Playback/BackgroundAudioElement.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/Toast.h>
#include <App/Views/Rating/RateReminder.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/PlayQueueEdits.h>
#include <Foundation/PlayQueues/PlayQueueEntries.h>
#include <Foundation/Playback/MediaPlayback.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Model/SavedItems.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr auto ProgressInterval = 250ms;
/// The wait before the server is asked again for the part of the queue that plays; it doubles with each failure.
constexpr auto FirstPause = 2s;

std::optional<int> IdOf(const PlayQueue::Item& track) { return track ? track->PlayQueueItemId() : std::nullopt; }

}  // namespace

MusicPlayerFacet::MusicPlayerFacet(std::shared_ptr<Communicator> link, ApplicationPlayQueueManager& queues,
                                   Preferences& preferences)
    : MusicPlayer(Place::ThisDevice),
      link_(std::move(link)),
      queues_(queues),
      preferences_(preferences),
      heard_(preferences.MusicPlayerVolume() / 100) {
    // The desktop's media widget changes the volume in the player process, which stores it.
    preferences.MusicPlayerVolume.Follow(this, [this] {
        heard_.Follow(preferences_.MusicPlayerVolume() / 100);
        ShowVolume();
    });
    connect(dataSource_.get(), &MusicPlayerPageDataSource::nowPlayingChanged, this,
            &MusicPlayerFacet::OnNowPlayingChanged);
    connect(&queues, &PlayQueueManager::playQueueChanged, this, [this](MediaType type) {
        if (type == MediaType::Music) OnQueueChanged();
    });
    connect(link_.get(), &Communicator::messageReceived, this,
            [this](const AudioNews::Any& news) { std::visit([this](const auto& each) { Handle(each); }, news); });
    connect(&Player(), &BackgroundMediaPlayer::statusChanged, this, &MusicPlayerFacet::OnStatusChanged);
    connect(session_.get(), &MusicSession::terminated, this, [this] { Do(PlayerOrder::Stop()); });
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::myTavuAccountChanged, this,
                     [this](AccountChange change) {
                         if (change == AccountChange::Locked || change == AccountChange::Unlocked) SendLockState();
                     });
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::activeConnectionStateChanged, this,
                     [this](const auto& server) {
                         if (!server->IsAvailable()) return;
                         if (isQueueMissing_) LogExceptionIfFaulted(ReloadQueueAsync());
                         else if (dataSource_->IsPartMissing()) OnActivated();
                         ForgetDeleted();
                     });
    Platform::Listen(EventManager::Current(), &EventManager::itemDeleted, this, [this](const EventManager::Item& item) {
        if (IsLocallySyncedItem(*item)) return;  // only the copy on this device: the song plays on from its server
        deleted_->Add(item);
        ForgetDeleted();
    });
}

// Start, end and sleep of the application.

Async::Task<> MusicPlayerFacet::LoadStateAsync() {
    co_await AudioLink::EndOtherVersionsAsync(Token());  // first, since at their end they store the position
    const auto before = queues_.GetPlayQueue(MediaType::Music);
    if (!before || isQueueMissing_)
        isQueueMissing_ =
            before == co_await queues_.TryRefreshPlayQueueAsync(MediaType::Music, PlayQueueManager::Related::Include);
    // When Tavu has ended meanwhile, the music goes on without it.
    if (Token().stop_requested() || !co_await link_->EnsureBackgroundMediaPlayerIsSetupAsync()) co_return;
    SendLockState();
    if (!queues_.GetPlayQueue(MediaType::Music)) co_await link_->TrySendMessageAsync(AudioRequest::GetPlayQueue{});
    OnActivated();
}

/// The desktop's media controls reach the player process directly, so it has to know whether the account is locked.
void MusicPlayerFacet::SendLockState() {
    const bool isLocked = TavuServerManager::Current()->MyTavuAccount().isLocked;
    if (Player().IsConnected())
        LogExceptionIfFaulted(link_->TrySendMessageAsync(AudioRequest::AccountLocked{isLocked}));
}

/// Shows the queue as the player process has kept it: the server is away or has lost it, but the user wants to see and
/// stop what plays.
Async::Task<> MusicPlayerFacet::RestoreQueueAsync(TavuContainerState state) {
    const auto queue = co_await Async::RunInBackground([state] { return ToContainer(state); });
    if (!queue || queue->Children().empty()) co_return;
    queues_.RestorePlayQueue(MediaType::Music, queue);
    OnActivated();
    session_->Report();
}

/// Loads the queue whose server was away when the window opened. The music may have gone on since.
Async::Task<> MusicPlayerFacet::ReloadQueueAsync() {
    co_await LoadStateAsync();
    session_->Report();
}

/// The player process answers with what it plays.
void MusicPlayerFacet::OnActivated() {
    LogExceptionIfFaulted(link_->TrySendMessageAsync(AudioRequest::AppStateChanged{true}));
}

void MusicPlayerFacet::OnSuspending() {
    session_->OnSuspending();
    link_->OnSuspending();
    sent_.reset();
}

void MusicPlayerFacet::Shutdown() {
    Player().Shutdown();
    sent_.reset();
}

void MusicPlayerApplicationBehavior::OnInitializingProcess() {
    user_ = TavuServerManager::Current()->MyTavuAccount().id;
    LogExceptionIfFaulted(player_->LoadStateAsync());
    LogExceptionIfFaulted(remote_->LoadStateAsync());
}

void MusicPlayerApplicationBehavior::OnActivated(bool isActive) {
    if (user_ && isActive) player_->OnActivated();
}

void MusicPlayerApplicationBehavior::OnCurrentUserChanged() {
    // Each start reports a change of the user. When it is the same as in the last run, the music may go on.
    const qint64 user = TavuServerManager::Current()->MyTavuAccount().id;
    if (std::exchange(user_, user) != user) player_->Shutdown();
    LogExceptionIfFaulted(remote_->LoadStateAsync());  // its data was loaded for the former user
}

void MusicPlayerApplicationBehavior::OnResuming() { LogExceptionIfFaulted(player_->LoadStateAsync()); }

// The queue.

/// Shows another queue, or an edit of the present one. The current song plays on; if it was removed, the one after it
/// follows.
void MusicPlayerFacet::OnQueueChanged() {
    const auto queue = queues_.GetPlayQueue(MediaType::Music);
    const auto before = dataSource_->CurrentQueue();
    const auto song = IdOf(dataSource_->NowPlayingItem());
    const bool isSame = queue && before && queue->IsSameAs(*before);
    const QueueChange change = isSame && song ? FollowSong(*song, *before, *queue) : QueueChange();
    if (change.song == QueueChange::Song::InOtherPart) return;  // the code that asked for it selects the song
    if (change.selection) queues_.SetSelectedItem(MediaType::Music, *change.selection);
    const bool isGone = change.song == QueueChange::Song::Removed;
    // The music moves to the player that the user controls. End it here, since the desktop's media controls could start
    // it again, and the window has no buttons to stop it.
    const auto* players = PlayerSubscriptionManager::Current();
    const bool isElsewhere = before && !queue && players && players->Player();
    const bool isEmptied = isGone && !queue->SelectedItem();
    if (isElsewhere || isEmptied) {
        session_->OnQueueEnding();
        Shutdown();
    } else if (before && queue && queue->ServerId() != before->ServerId()) {
        session_->OnServerChanging();
    }
    dataSource_->ShowQueue(queue);
    dataSource_->SetRepeat(preferences_.MusicPlayQueueRepeatState());
    if (!isSame) {
        dataSource_->SetPartMissing(false);
        dataSource_->SetProgress(preferences_.MusicPlayQueueSelectedItemProgress(),
                                 queue && queue->SelectedItem() ? queue->SelectedItem()->Duration() : 0ms);
        return;  // a new queue is started by `ChangeCurrentItemAsync`
    }
    if (isEmptied) return;
    if (isGone && (IsPlaying() || session_->LastTrouble() == Trouble::Deletion))
        return LogExceptionIfFaulted(PlayFromAsync(0ms));
    // When the removed song was paused, `Play` begins with the start of the next one.
    const Time position = isGone ? 0ms : Position();
    if (isGone) dataSource_->SetProgress(position, dataSource_->NowPlayingItem()->Duration());
    const auto definition = CreateDefinition(position);
    // A deletion from the library does not change the queue's version, so compare the tracks, too.
    const bool isKnown =
        !isGone && sent_ && definition && sent_->HasSameTracks(*definition) && sentVersion_ == queue->Version();
    if (!isKnown && link_->IsPlaylistWrittenToBackgroundTask())
        LogExceptionIfFaulted(WritePlaylistAsync<AudioRequest::PlaylistChange>(position));
}

void MusicPlayerFacet::ForgetDeleted() {
    const bool isHeard = IsPlaying() && Player().State() != AudioPlayerStatus::State::Opening;
    deleted_->Forget(isHeard ? dataSource_->NowPlayingItem() : nullptr);
}

bool MusicPlayerFacet::Select(int playQueueItemId) {
    const auto queue = queues_.SetSelectedItem(MediaType::Music, playQueueItemId);
    dataSource_->ShowQueue(queue);
    return queue && queue->SelectedItemId() == playQueueItemId;
}

Async::Task<> MusicPlayerFacet::ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter) {
    if (!parameter.queue) co_return;
    dataSource_->ShowQueue(parameter.queue);
    const auto track = dataSource_->NowPlayingItem();
    if (!track) co_return;
    // An audio book goes on where the server says that its listener stopped.
    co_await PlayFromAsync(parameter.viewOffset.value_or(GetActualViewOffset(*track).value_or(0ms)));
}

Async::Task<> MusicPlayerFacet::PlayFromAsync(Time position) {
    const auto track = dataSource_->NowPlayingItem();
    if (!track) co_return;
    dataSource_->SetProgress(position, track->Duration());
    const bool isHeard = co_await WritePlaylistAsync<AudioRequest::PlaylistPlay>(position, Start::IfNeeded);
    // It is no failure when the queue was emptied meanwhile, or when a slow server is still sending the song.
    if (!isHeard && dataSource_->NowPlaying() && !Player().IsOpen())
        co_await ShowSimpleDialogAsync(tr("Error"), tr("Could not start music playback"), UntilNextPlayRequest());
}

template <class Request>
Async::Task<bool> MusicPlayerFacet::WritePlaylistAsync(Time position, Start start) {
    const auto definition = CreateDefinition(position);
    const Request request{definition.value_or(Definition())};
    musicLog.Debug("{0} BMP. Code: {1}", definition ? "Writing playlist for" : "No playlist to send to",
                   NameOf(request));
    if (!definition) co_return false;
    sent_ = definition;
    sentVersion_ = dataSource_->CurrentQueue()->Version();
    co_return co_await link_->TrySendMessageAsync(request, start);
}

std::optional<MusicPlayerFacet::Definition> MusicPlayerFacet::CreateDefinition(Time position) const {
    const auto queue = dataSource_->CurrentQueue();
    const auto track = dataSource_->NowPlayingItem();
    const auto client = track ? TavuClient::FromItem(*track) : nullptr;
    if (!queue || !client) return {};
    Definition definition{.mostRecentActiveConnectionUri = client->Connection().address,
                          .insecureConnections = allowInsecureConnections,
                          .serverId = client->ConnectionDeviceId(),
                          .flags = ToFlags(dataSource_->RepeatState()),
                          .currentTrackTag = GetAudioTag(*track),
                          .currentTrackId = IdOf(track),
                          .playProgress = position,
                          .playQueueId = queue->Id().value_or(0),
                          .knownEntries = ToEntries(queue->GetContainer()->Children()),
                          .isLocalPlayQueue = queue->IsLocal(),
                          .originatingContainerAddress = queue->OriginatingContainerAddress()};
    if (!queue->IsLocal()) return definition;
    // The player process cannot ask a server for this queue. Send it what the user selected, removed or shuffled.
    const TavuContainer& container = *queue->GetContainer();
    const bool isSelection = container.isArtificial || !queue->GetOrigin().selectedAddresses.isEmpty();
    const auto seed = queue->IsShuffled() ? container.Get<std::optional<int>>("playQueueShuffleSeed") : std::nullopt;
    if (queue->HasBeenEdited() || isSelection || (queue->IsShuffled() && !seed)) {
        for (const auto& entry : container.Children()) definition.multiSelectedItems << entry->Address();
        if (isSelection) definition.originatingContainerAddress.clear();  // the container may have far more songs
    } else if (seed) {
        definition.mustShuffle = true;
        definition.shuffleSeed = *seed;
    }
    return definition;
}

// The user's orders.

void MusicPlayerFacet::Do(const PlayerOrder::Play&) {
    if (!dataSource_->NowPlaying()) return musicLog.Error("No valid NowPlaying value, aborting playback");
    // The paused song may just have been removed from the queue, which the player process does not know yet.
    if (Player().State() == AudioPlayerStatus::State::Paused && link_->IsPlaylistWrittenToBackgroundTask() &&
        (session_->IsHeard() || dataSource_->IsPartMissing()))
        return Player().Play();
    if (!IsPlaying()) LogExceptionIfFaulted(PlayFromAsync(Position()));
}

void MusicPlayerFacet::Do(const PlayerOrder::Stop&) {
    if (IsOpen()) {
        const Time position = Position();
        session_->OnStopping(position);
        auto* events = EventManager::Current();
        const auto track = dataSource_->NowPlayingItem();
        if (track && dataSource_->CanStep()) emit events->itemViewed(track, position);
    }
    Player().Stop();
    // The player process does this only if it runs, not for a song that is left from an earlier run.
    preferences_.MusicPlayQueueSelectedItemProgress.Set(0ms);
    SeekTo(0ms);
    if (auto* page = Page(); page && page->IsMusicPlayerPage() && page->IsInPage()) page->GoBack();
}

void MusicPlayerFacet::Do(const PlayerOrder::SkipNext&) {
    Skip([](auto& place) { return place.MoveNext(); }, AudioRequest::SkipNext{});
}

void MusicPlayerFacet::Do(const PlayerOrder::SkipPrevious&) {
    const auto goBack = [this](auto& place) {
        return place.MovePrev(Position(), MediaPlayback::RestartTrackOnSkipPrevPosition);
    };
    Skip(goBack, AudioRequest::SkipPrevious{});
}

/// `move` finds the song in the loaded part of the queue, and returns false when that ends there.
void MusicPlayerFacet::Skip(auto move, AudioRequest::Any request) {
    MusicPlayerPlaylistEnumerator place(dataSource_->CurrentRow(), dataSource_->Items().Count(),
                                        dataSource_->RepeatState());
    const int before = place.Current();
    if (move(place)) {
        if (place.Current() == before) return SeekTo(0ms);
        if (!Player().IsConnected()) return PlayLine(*dataSource_->Items()[place.Current()]);
    } else if (!dataSource_->IsPartMissing()) {
        return;
    }
    LogExceptionIfFaulted(link_->TrySendMessageAsync(std::move(request)));
}

void MusicPlayerFacet::Do(const PlayerOrder::SkipTo& order) {
    NotePlayRequest();
    for (const auto& line : dataSource_->Items()) {
        if (line->Item()->Get("key") == order.key) return PlayLine(*line);
    }
    const auto queue = dataSource_->CurrentQueue();
    if (!queue || !queue->IsOnServer() || queue->ItemCount() <= dataSource_->Items().Count()) return;
    LogExceptionIfFaulted(SkipToOtherPartAsync(queue, order.key, UntilNextPlayRequest()));
}

/// Remote controls can choose songs of a long queue outside the part that is loaded here.
Async::Task<> MusicPlayerFacet::SkipToOtherPartAsync(std::shared_ptr<PlayQueue> queue, QString key,
                                                     std::stop_token token) {
    const QString address =
        ToFullUrl(queue->OriginatingContainerAddress(),
                  {{"window", "200"}, {"center", QString::number(queue->SelectedItemId().value_or(0))}});
    const auto list = co_await TavuClient::FromItem(*queue->GetContainer())->GetContainerAsync(address, token);
    const auto& tracks = list->Children();
    const auto track = std::ranges::find(tracks, key, [](const auto& each) { return each->Get("key"); });
    const auto id = track == tracks.end() ? std::nullopt : IdOf(*track);
    if (!id) co_return;
    co_await queues_.CenterPlayQueueAsync(MediaType::Music, *id, PlayQueueManager::Related::Include, token);
    if (Select(*id)) co_await PlayFromAsync(0ms);
}

void MusicPlayerFacet::PlayLine(const NumberedEpisodeDataSource& line) {
    Select(line.PlayQueueOrPlaylistItemId());
    LogExceptionIfFaulted(PlayFromAsync(0ms));
}

void MusicPlayerFacet::Do(const PlayerOrder::StepForward&) { SeekTo(Position() + MediaPlayback::StepForwardInterval); }
void MusicPlayerFacet::Do(const PlayerOrder::StepBack&) { SeekTo(Position() - MediaPlayback::StepBackInterval); }

void MusicPlayerFacet::SeekTo(Time position) {
    Player().SetPosition(position);
    const auto track = dataSource_->NowPlayingItem();
    const Time duration = track ? track->Duration() : 0ms;
    dataSource_->SetProgress(std::clamp(position, 0ms, std::max(duration, position)), duration);
}

void MusicPlayerFacet::Do(const PlayerOrder::SetVolume& order) {
    const int percent = std::clamp(qRound(order.level * 100), 0, 100);
    if (percent > 0) Player().SetVolume(percent / 100.0);
    Player().SetMuted(percent == 0);
    dataSource_->SetVolume(percent, percent == 0);
    preferences_.MusicPlayerVolume.Set(std::round(heard_.Follow(percent / 100.0) * 100));
}

void MusicPlayerFacet::SetMuted(bool isMuted) {
    // The setting is 0 when the user has chosen that on the desktop.
    if (!isMuted) return Do(PlayerOrder::SetVolume{heard_.Follow(preferences_.MusicPlayerVolume() / 100)});
    Player().SetMuted(true);
    ShowVolume();
}

/// After a volume of 0, the setting has the one to which the music returns.
void MusicPlayerFacet::ShowVolume() {
    const bool isMuted = Player().IsMuted(), isAtZero = isMuted && dataSource_->Volume() == 0;
    dataSource_->SetVolume(isAtZero ? 0 : qRound(preferences_.MusicPlayerVolume()), isMuted);
}

void MusicPlayerFacet::Do(const PlayerOrder::SetShuffle& order) {
    const bool isWanted =
        order.shuffle == ShuffleType::Toggle ? !dataSource_->IsShuffled() : order.shuffle == ShuffleType::On;
    if (isWanted != dataSource_->IsShuffled()) dataSource_->Shuffle();
}

void MusicPlayerFacet::Do(const PlayerOrder::SetRepeat& order) {
    const RepeatType repeat = order.repeat == RepeatType::Next ? dataSource_->NextRepeatState() : order.repeat;
    preferences_.MusicPlayQueueRepeatState.Set(repeat);
    dataSource_->SetRepeat(repeat);
    if (link_->IsPlaylistWrittenToBackgroundTask())
        LogExceptionIfFaulted(WritePlaylistAsync<AudioRequest::PlaylistChange>(Position()));
}

// Messages from the player process.

void MusicPlayerFacet::Handle(const AudioNews::CurrentTrack& track) {
    session_->OnTrackChanged(track);
    LogExceptionIfFaulted(CheckCurrentTrackAsync(track, trackCheck_.Begin()));
}

void MusicPlayerFacet::Handle(const AudioNews::PlayQueue& queue) { LogExceptionIfFaulted(RestoreQueueAsync(queue)); }

void MusicPlayerFacet::Handle(const AudioNews::PingResponse& response) {
    if (!response.hasPlaylist)
        LogExceptionIfFaulted(WritePlaylistAsync<AudioRequest::InitialPlaylistSetup>(Position()));
}

void MusicPlayerFacet::Handle(const AudioNews::SkippedTracks& skipped) const {
    if (!deleted_->IsEmpty()) return;  // the user has just deleted songs, and expects this
    const auto count = skipped.titles.size();
    Toast::Show({.content = count == 1 ? tr("“%1” can’t be played and was skipped").arg(skipped.titles.front())
                                       : tr("%1 songs can’t be played and were skipped").arg(count)});
}

void MusicPlayerFacet::Handle(const AudioNews::ServerLost& lost) const { Toast::Show({.content = lost.text}); }

void MusicPlayerFacet::Handle(const AudioNews::Failure& failure) {
    const bool isDeleted = deleted_->Contains(dataSource_->NowPlayingItem());
    session_->OnFailed(isDeleted ? Trouble::Deletion : Trouble::Failure);
    if (isDeleted) return;  // the user has deleted it, and expects this
    LogExceptionIfFaulted(ShowSimpleDialogAsync(tr("Error"), failure.text, UntilNextPlayRequest()));
}

void MusicPlayerFacet::Handle(const AudioNews::ButtonPressed& pressed) {
    using enum Platform::MediaControls::Button;
    switch (pressed.button) {
        case Play: return Do(PlayerOrder::Play());
        case Pause: return Do(PlayerOrder::Pause());
        case PlayPause: return Obey(PlayerOrder::TogglePlayPause());
        case Stop: return Do(PlayerOrder::Stop());
        case Next: return Do(PlayerOrder::SkipNext());
        case Previous: return Do(PlayerOrder::SkipPrevious());
    }
}

/// A server that fails is asked again, less and less often.
Async::Task<> MusicPlayerFacet::CheckCurrentTrackAsync(TrackIdentifier track, std::stop_token token) {
    const auto queue = queues_.GetPlayQueue(MediaType::Music);
    for (auto pause = FirstPause; !co_await TryShowTrackAsync(track, token); pause *= 2) {
        co_await Async::Clock::Current().DelayAsync(pause, token);
        const auto latest = queues_.GetPlayQueue(MediaType::Music);
        if (!latest || !latest->IsSameAs(*queue)) co_return;
    }
}

/// Shows the track that the player process plays, and loads the part of the queue around it where necessary. False when
/// the server did not send that part, but may do so later.
Async::Task<bool> MusicPlayerFacet::TryShowTrackAsync(TrackIdentifier track, std::stop_token token) {
    const auto queue = queues_.GetPlayQueue(MediaType::Music);
    if (!queue) co_return true;  // once loaded, it has the right selection, which was stored
    bool hasNumber = false;
    const int id = track.playQueueItemId.toInt(&hasNumber);
    // Searches the queue instead of the lines on the page: a song that was just removed from those may still play.
    const auto find = [&]() -> PlayQueue::Item {
        const auto latest = queues_.GetPlayQueue(MediaType::Music);
        if (!latest) return nullptr;
        const auto& items = latest->GetContainer()->Children();
        const auto found = std::ranges::find_if(items, [&](const auto& item) { return track.IsOf(*item); });
        return found == items.end() ? nullptr : *found;
    };
    bool isPartMissing = false, mayComeLater = false;
    const auto select = [this](const PlayQueue::Item& item) {
        Select(NumberedEpisodeDataSource::GetPlayQueueOrPlaylistItemId(*item));
        ShowProgress();
    };
    PlayQueue::Item item = find();
    // Before the first and after the last song here, the server may have more.
    const auto& items = queue->GetContainer()->Children();
    const bool isAtEdge =
        item && (item == items.front() || item == items.back()) && queue->ItemCount() > std::ssize(items);
    const bool isPartWanted = !item || isAtEdge;
    // Load the part anew for each new track: songs after it may have been deleted from the library.
    const bool isNext = item && IdOf(item) != IdOf(dataSource_->NowPlayingItem());
    if (isAtEdge || isNext) select(item);
    if ((isPartWanted || isNext) && hasNumber && queue->IsOnServer()) {
        musicLog.Debug("Shifting PlayQueue window to the current track.");
        dataSource_->SetPartMissing(isPartWanted);  // so that the user can skip before the server has answered
        try {
            co_await ObtainEditTurnAsync(*queue, token);
            co_await queues_.CenterPlayQueueAsync(MediaType::Music, id, PlayQueueManager::Related::Include, token);
        } catch (const TavuException& failure) {
            musicLog.Failed("centering PQ");
            isPartMissing = isPartWanted;
            const auto* refusal = dynamic_cast<const TavuHttpException*>(&failure);
            mayComeLater = isPartWanted && (!refusal || refusal->statusCode != 404);  // 404: the queue is lost
        }
        item = find();
        if (!item && !dataSource_->NowPlaying() && deleted_->IsEmpty())
            Toast::Show({.content = tr("These songs are no longer on the server")});
    }
    dataSource_->SetPartMissing(isPartMissing);
    if (!item) co_return !mayComeLater;
    select(item);
    ForgetDeleted();
    co_return !mayComeLater;
}

void MusicPlayerFacet::OnStatusChanged() {
    using enum AudioPlayerStatus::State;
    const auto state = Player().State();
    if (state == Stopped) dataSource_->SetProgress(0ms, session_->Duration());  // the last track has ended
    else if (state != Closed) ShowProgress();
    const bool wasPlaying = dataSource_->IsPlaying();
    dataSource_->SetState(IsPlaying(), state == Playing || state == Paused || state == Buffering);
    dataSource_->SetSounding(state == Playing);
    ShowVolume();
    if (wasPlaying != IsPlaying()) OnPlayingChanged();
    if (state == Stopped) ForgetDeleted();
    session_->OnStatusChanged();
    const bool isSeen = Page() && Page()->IsMusicPlayerPage() && Page()->IsInPage();
    if (isSeen && state == Playing) LogExceptionIfFaulted(FollowProgressAsync(progress_.Begin()));
    else progress_.End();
}

void MusicPlayerFacet::OnPlayingChanged() {
    if (IsPlaying()) {
        // A remote control can start music here during a film. Pause the film then.
        if (auto* page = dynamic_cast<PageBase*>(PageNavigation::Current()); page && page->IsVideoPlayerPage())
            LogExceptionIfFaulted(page->ObeyAsync(PlayerOrder::Pause(), MediaType::Video));
        if (auto* theme = BackgroundAudioElement::Current()) theme->FadeOut();
    } else if (session_->LastTrouble() == Trouble::None && Player().IsConnected()) {
        preferences_.RateReminderSuccessfulPlaybackCount.Set(preferences_.RateReminderSuccessfulPlaybackCount() + 1);
        RateReminderHelper::ShowReminder();
    }
}

void MusicPlayerFacet::OnNavigatedTo(NavigationMode mode, IPageBase& page) {
    StaticFacet::OnNavigatedTo(mode, page);
    OnStatusChanged();
}

void MusicPlayerFacet::ShowProgress() { dataSource_->SetProgress(Position(), session_->Duration()); }

Async::Task<> MusicPlayerFacet::FollowProgressAsync(std::stop_token token) {
    while (true) {
        co_await Async::Clock::Current().DelayAsync(ProgressInterval, token);
        ShowProgress();
    }
}

void MusicPlayerFacet::OnNowPlayingChanged() {
    const auto track = dataSource_->NowPlayingItem();
    if (track) LogExceptionIfFaulted(DetermineTrackOffsetsAvailableAsync(track, offsets_.Begin()));
    else offsets_.End();
}

/// Long tracks have buttons for a few seconds back and forth where the server's owner wants that.
Async::Task<> MusicPlayerFacet::DetermineTrackOffsetsAvailableAsync(PlayQueue::Item track, std::stop_token token) {
    const QString section = track->Get("librarySectionID");
    bool isAvailable = GetActualViewOffset(*track).value_or(0ms) > 0ms;
    const auto client = TavuClient::FromItem(*track);
    if (!isAvailable && client && !section.isEmpty()) {
        try {
            const auto settings =
                co_await client->GetContainerAsync(QStringLiteral("/library/sections/%1/prefs").arg(section), token);
            isAvailable = settings->GetBoolean("enableTrackOffsets");
        } catch (const TavuException&) {
            if (IsOperationCanceledException(std::current_exception())) throw;
            musicLog.Warning("DetermineTrackOffsetsAvailableAsync threw {0}", GetTypesAndMessage());
        }
    }
    dataSource_->SetStepping(isAvailable);
}

}  // namespace Tavu
