#include "AudioPlayerController.h"

#include <Foundation/Metrics/PlaybackReports.h>
#include <Foundation/PlayQueues/PlayQueueEntries.h>
#include <Foundation/Playback/PlayerError.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// The next track is prepared this long before the end of the current one.
constexpr auto Preparation = 20s;
constexpr auto SavingInterval = 30s;
/// When this many tracks fail in a row, it is more than some bad files.
constexpr int MostFailures = 10;
/// The same for tracks that do not start in time, since each of them takes long to fail.
constexpr int MostLateTracks = 2;
/// The player may wait this long for data before another source is looked for.
constexpr auto LongestStall = 3s;
/// When a server is away for longer, the user is told why there is no music.
constexpr auto LongestQuietWait = 10s;

PlayerState ToPlayerState(AudioPlayerStatus::State state) {
    switch (state) {
        case AudioPlayerStatus::State::Closed: return PlayerState::Closed;
        case AudioPlayerStatus::State::Opening: return PlayerState::Opening;
        case AudioPlayerStatus::State::Buffering: return PlayerState::Buffering;
        case AudioPlayerStatus::State::Playing: return PlayerState::Playing;
        case AudioPlayerStatus::State::Paused: return PlayerState::Paused;
        case AudioPlayerStatus::State::Stopped: break;
    }
    return PlayerState::Stopped;
}

/// Whether the user hears nothing, since data are missing.
bool IsWaiting(const AudioPlayerStatus& status) {
    return status.IsPlaying() && status.state != AudioPlayerStatus::State::Playing;
}

/// True when the server answers that the item does not exist.
Async::Task<bool> IsDeletedAsync(std::shared_ptr<TavuItem> item, std::stop_token token) {
    try {
        if (const auto client = TavuClient::FromItem(*item)) co_await client->GetContainerAsync(item->Address(), token);
    } catch (const TavuException& failure) {
        Async::ThrowIfCanceled(token);
        const auto* refusal = dynamic_cast<const TavuHttpException*>(&failure);
        co_return refusal && refusal->statusCode == 404;
    }
    co_return false;
}

/// Whether the playlist has the tracks that are wanted. Equal numbers do not prove it: the server may have lost the old
/// queue, and given its number to the new one.
bool HasTracksOf(const TavuAudioPlayerAgentPlaylist& playlist, const TavuAudioPlayerAgentPlaylistDefinition& wanted) {
    return playlist.Definition().HasSameTracks(wanted) &&
           (wanted.isLocalPlayQueue || IsSameQueue(wanted.knownEntries, playlist.ServerWindow()->Children()));
}

}  // namespace

AudioPlayerController::AudioPlayerController(Process& process, std::shared_ptr<AudioPlayer> player,
                                             std::shared_ptr<Platform::MediaControls> desktop, Async::Clock& clock)
    : process_(process),
      player_(std::move(player)),
      card_(Async::Make<DesktopCard>(std::move(desktop))),
      reachability_(Async::Make<ServerReachability>(process, clock)),
      finder_(Async::Make<TrackFinder>(reachability_)),
      qualities_(Async::Make<PartPlaybackQualityDecisionEngine>()) {
    connect(player_.get(), &AudioPlayer::statusChanged, this, &AudioPlayerController::OnStatusChanged);
    connect(player_.get(), &AudioPlayer::positionChanged, this, &AudioPlayerController::OnPositionChanged);
    connect(player_.get(), &AudioPlayer::leftStream, this, [this](Time position) {
        if (current_) LogExceptionIfFaulted(PlayTrackAsync(*current_, position));
    });
    connect(player_.get(), &AudioPlayer::volumeChanged, this, &AudioPlayerController::ShowOnDesktop);
    connect(player_.get(), &AudioPlayer::ended, this, [this] { LogExceptionIfFaulted(PlayNextTrackAsync(Force::No)); });
    connect(player_.get(), &AudioPlayer::foundNothing, this, &AudioPlayerController::OnNothingFound);
    connect(player_.get(), &AudioPlayer::failed, this,
            [this](const PlayerError& error) { LogExceptionIfFaulted(OnFailedAsync(error)); });
}

std::optional<AudioNews::CurrentTrack> AudioPlayerController::Current() const {
    if (!current_ || requested_) return {};  // it belongs to the playlist before
    return AudioNews::CurrentTrack{{current_->item->Get("playQueueItemID"), current_->tag}};
}

// The playlist.

Async::Task<bool> AudioPlayerController::ProcessNewPlaylistDefinitionAsync(Definition definition) {
    // The requested playlist was to be played, and still is.
    if (requested_ && player_->Status().IsOpen()) co_return co_await LoadAndPlayAsync(definition);
    // When the paused track was removed from the list, the window shows another one, which is played next.
    if (current_ && current_->tag != definition.currentTrackTag && !player_->Status().IsPlaying()) {
        play_.End();
        current_.reset();
        requested_ = definition;
        player_->Stop();
    }
    TryRedefine(definition);  // first, so that a changed repeat mode applies even if the server has lost the queue
    if (!co_await LoadAsync(definition, load_.Begin())) co_return false;
    if (std::exchange(requested_, {})) ShowOnDesktop();
    co_return true;
}

Async::Task<bool> AudioPlayerController::PlayPlaylistAsync(Definition definition) {
    failures_.inARow = 0;
    const bool isSame = TryRedefine(definition);
    // Another queue with this number may also have the same song elsewhere.
    const auto track = isSame ? playlist_->GetCurrentTrack() : CurrentTrack();
    if (!track || (!definition.isLocalPlayQueue && track->Id() != definition.currentTrackId)) {
        player_->Expect(definition.playProgress);
        player_->Play();
        co_return co_await LoadAndPlayAsync(definition);
    }
    // Otherwise this is a new version of the same queue, and a running load goes on.
    if (std::exchange(requested_, {})) load_.End();
    skipToken_ = skips_.Begin();
    if (current_ != track || !player_->Status().IsOpen()) {
        LogExceptionIfFaulted(StartTrackAsync(*track, definition.playProgress));
        co_return true;
    }
    player_->Play();
    // Another queue with the same number may also begin with this song, so the queue is loaded again.
    if (!definition.isLocalPlayQueue) LogExceptionIfFaulted(LoadAsync(definition, load_.Begin()));
    co_return true;
}

/// The caller has announced the playlist with `AudioPlayer::Expect`, so that the user can pause or seek while it loads.
Async::Task<bool> AudioPlayerController::LoadAndPlayAsync(Definition definition) {
    const std::stop_token token = load_.Begin();
    skipToken_ = skips_.Begin();
    requested_ = definition;
    play_.End();
    current_.reset();
    failures_ = {};
    patience_ = ServerReachability::Patience::Seconds;
    ShowOnDesktop();
    const auto turn = co_await steps_.Obtain();
    const bool isLoaded = co_await LoadAsync(definition, token);
    if (token.stop_requested()) co_return false;  // something else plays by now
    const auto track = isLoaded ? playlist_->GetCurrentTrack() : CurrentTrack();
    if (track) {
        requested_.reset();
        LogExceptionIfFaulted(PlayTrackAsync(*track, player_->Status().position));
        co_return true;
    }
    skipToken_ = skips_.Begin();
    if (isLoaded) Fail(Failure::ErrorTrackMissingFromPlaylist, tr("Unable to play track due to an invalid playlist"));
    else Fail(Failure::ErrorFailedGettingPlayQueue, tr("Failed fetching the PlayQueue from the server"));
    co_return isLoaded;
}

Async::Task<bool> AudioPlayerController::LoadAsync(Definition definition, std::stop_token token) {
    const auto playlist = co_await finder_->LoadAsync(definition, playlist_, token);
    if (!playlist || token.stop_requested()) co_return false;
    SetPlaylist(playlist);
    ShowOnDesktop();
    co_return true;
}

void AudioPlayerController::SetPlaylist(Playlist playlist) {
    playlist_ = std::move(playlist);
    ForgetNextTrack();
}

/// Whether the present tracks are those of the definition. If so, only the definition is replaced.
bool AudioPlayerController::TryRedefine(const Definition& definition) {
    const bool isSame = playlist_ && HasTracksOf(*playlist_, definition);
    if (isSame) SetPlaylist(std::make_shared<const TavuAudioPlayerAgentPlaylist>(playlist_->With(definition)));
    return isSame;
}

// Playing.

void AudioPlayerController::Play() {
    if (player_->Status().IsOpen()) return player_->Play();
    if (requested_) {
        player_->Expect(requested_->playProgress);
        player_->Play();
        return LogExceptionIfFaulted(LoadAndPlayAsync(*requested_));
    }
    if (!playlist_) return;
    const Time position = current_ ? player_->Status().position : playlist_->Definition().playProgress;
    if (const auto track = GetStart()) LogExceptionIfFaulted(StartTrackAsync(*track, position));
}

void AudioPlayerController::Pause() {
    playsAfterSkip_ = false;
    player_->Pause();
}

void AudioPlayerController::Stop() {
    if (requested_) load_.End();
    play_.End();
    skipToken_ = skips_.Begin();
    player_->Stop();
    process_.preferences->MusicPlayQueueSelectedItemProgress.Set(0ms);
}

/// None when there is no such track, and also after a failure, which is reported to the window.
Async::Task<AudioPlayerController::CurrentTrack> AudioPlayerController::TryFindTrackAsync(Step step,
                                                                                          std::stop_token token) {
    try {
        co_return co_await finder_->FindAsync(playlist_, GetStart(), step, token);
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(token);
        audioControllerLog.Failed("looking for another track");
        emit newsReady(AudioNews::Failure{Failure::ErrorFailedGettingPlayQueue,
                                          tr("Failed fetching the PlayQueue from the server")});
        co_return std::nullopt;
    }
}

/// The track to play instead of the current one, which cannot be played: the one after it or, when the user is going
/// back, the one before it. When there is none, the user is back where he came from.
Async::Task<AudioPlayerController::CurrentTrack> AudioPlayerController::TryFindReplacementAsync(std::stop_token token) {
    if (current_ && current_ == failures_.wentBackTo) {
        const auto previous = co_await TryFindTrackAsync(Step::Previous, token);
        failures_.wentBackTo = previous;
        if (previous || failures_.cameFrom) co_return previous ? previous : failures_.cameFrom;
    }
    co_return co_await TryFindTrackAsync(Step::Next, token);
}

Async::Task<> AudioPlayerController::PlayNextTrackAsync(Force force) {
    if (requested_ && !player_->Status().IsOpen()) Play();  // it could not be loaded before
    const std::stop_token token = skipToken_;
    const bool isForced = force == Force::Yes;
    if (isForced) playsAfterSkip_ = true;
    const auto turn = co_await steps_.Obtain(token);
    if (!playlist_) co_return;
    const auto next = !isForced && prepared_
                          ? prepared_->origin
                          : co_await TryFindTrackAsync(isForced ? Step::ForcedNext : Step::Next, token);
    if (isForced) {
        if (next) SkipTo(*next);
    } else if (!player_->Status().IsOpen()) {  // otherwise the user has started another track meanwhile
        if (next) LogExceptionIfFaulted(PlayTrackAsync(*next, 0ms));
        else player_->Stop();
    }
}

Async::Task<> AudioPlayerController::PlayPreviousTrackAsync() {
    if (requested_ && !player_->Status().IsOpen()) Play();  // it could not be loaded before
    const std::stop_token token = skipToken_;
    playsAfterSkip_ = true;
    const auto turn = co_await steps_.Obtain(token);
    if (!playlist_) co_return;
    const auto previous = co_await TryFindTrackAsync(Step::Previous, token);
    if (!failures_.wentBackTo) failures_.cameFrom = current_;
    failures_.wentBackTo = previous;
    if (previous) SkipTo(*previous);
    else player_->SetPosition(0ms);
}

void AudioPlayerController::SkipTo(const TavuAudioTrack& track) {
    LogExceptionIfFaulted(playsAfterSkip_ ? StartTrackAsync(track, 0ms) : PlayTrackAsync(track, 0ms));
}

Async::Task<> AudioPlayerController::RestartTrackAsync() {
    if (!current_ || requested_) co_return;
    audioControllerLog.Debug("Trying to restart playback of {0} after session was terminated by server.",
                             current_->Title());
    co_await PlayTrackAsync(*current_, player_->Status().position);
}

void AudioPlayerController::Fail(Failure kind, const QString& text) {
    audioControllerLog.Error("{0}: {1}", EnumName(kind), text);
    failures_.skipped.clear();
    emit newsReady(AudioNews::Failure{kind, text});  // first, so that the window knows why the music stops
    SavePosition();
    player_->GiveUp();
}

Async::Task<> AudioPlayerController::StartTrackAsync(TavuAudioTrack track, Time position) {
    failures_.triedAgain.reset();
    failures_.inARow = 0;
    if (!player_->Status().IsPlaying()) patience_ = ServerReachability::Patience::Seconds;
    const auto start = PlayTrackAsync(std::move(track), position);
    player_->Play();
    return start;
}

Async::Task<> AudioPlayerController::PlayTrackAsync(TavuAudioTrack track, Time position) {
    return PlayTrackAsync(std::move(track), position, play_.Begin());
}

Async::Task<> AudioPlayerController::PlayTrackAsync(TavuAudioTrack track, Time position, std::stop_token token) {
    current_ = track;
    auto playable = std::exchange(prepared_, {});
    // The prepared track begins at its start, which matters for one that repeats.
    if (playable && (playable->origin != track || position > 0ms)) playable.reset();
    // First, so that the window does not take the new position for that of the track before.
    if (const auto news = Current()) emit newsReady(*news);
    player_->Expect(position);
    if (!playable) ForgetNextTrack();
    isPreparing_ = false;
    ShowOnDesktop();

    QString reason = tr("Unable to create audio track");
    bool isOnlyThisLost = false;  // the other tracks of the list may still exist
    if (!playable) {
        const auto found = co_await WaitForPlayableAsync(track, token);
        if (!found)
            co_return Fail(Failure::ErrorCheckNetworkConnectionFailed,
                           PlayerError{PlayerError::Cause::ServerNotFound}.Reason(ServerName()));
        current_ = track = *found;
    }
    LogExceptionIfFaulted(WatchForStallsAsync(position, token));
    if (!playable) {
        audioControllerLog.Debug("Creating new track");
        try {
            playable = co_await Track::FromTavuAudioTrackAsync(track, position, qualities_, token);
        } catch (const CopyNotFoundException& failure) {
            reason = failure.what();
            isOnlyThisLost = !failure.isDiskMissing;
        } catch (const TavuHttpException&) {
            reason = tr("This song is no longer on the server");
            isOnlyThisLost = true;
        }
        Async::ThrowIfCanceled(token);
        // The server may have gone since its last test.
        if (!playable && !isOnlyThisLost && failures_.triedAgain != track) {
            failures_.triedAgain = track;
            reachability_->Doubt();
            co_return LogExceptionIfFaulted(PlayTrackAsync(track, position));
        }
    }
    if (isOnlyThisLost && ++failures_.inARow < std::ssize(playlist_->Playlist())) {
        if (const auto other = co_await TryFindReplacementAsync(token)) {
            failures_.skipped << track.Title();
            co_return LogExceptionIfFaulted(PlayTrackAsync(*other, 0ms));
        }
    }
    if (!playable) co_return Fail(Failure::ErrorCreateTrackFailed, reason);

    if (!track.item->Media().empty())
        ReportPlaybackItemStart(*track.item->Media().front(), {.offset = position, .origin = "nowplaying"});
    audioControllerLog.Debug("Playing track {0} / {1} at {2} from {3}", track.Artist(), track.Title(), position.count(),
                             playable->source);
    source_ = playable->source;
    player_->Open(source_, position, playable->conversion);
    // The window numbers the entries of a queue that exists only on this device.
    if (const auto id = track.Id()) process_.preferences->MusicPlayQueueSelectedItemId.Set(id);
    process_.preferences->MusicPlayQueueSelectedItemProgress.Set(position);
    LogExceptionIfFaulted(CenterWindowAsync(track, token));
}

Async::Task<AudioPlayerController::CurrentTrack> AudioPlayerController::FindPlayableAsync(TavuAudioTrack track,
                                                                                          std::stop_token token) {
    if (IsLocallySyncedItem(*track.item)) co_return track;
    const auto server = Server();
    if (!server) co_return std::nullopt;
    if (co_await reachability_->AnswersSoonAsync(server, token)) co_return track;
    if (const auto copy = co_await TrackFinder::FindCopyAsync(track)) co_return copy;
    const bool isThere = co_await reachability_->WaitForServerConnectionAsync(server, token, patience_);
    co_return isThere ? CurrentTrack(track) : std::nullopt;
}

Async::Task<AudioPlayerController::CurrentTrack> AudioPlayerController::WaitForPlayableAsync(TavuAudioTrack track,
                                                                                             std::stop_token token) {
    Async::Scope wait(token);
    // Somebody who has just asked for this song reads instead that it cannot be played.
    if (patience_ == ServerReachability::Patience::Minutes) LogExceptionIfFaulted(TellOfLongWaitAsync(wait.Token()));
    co_return co_await FindPlayableAsync(track, token);
}

Async::Task<> AudioPlayerController::TellOfLongWaitAsync(std::stop_token wait) {
    co_await Async::Clock::Current().DelayAsync(LongestQuietWait, wait);
    while (!player_->Status().IsPlaying()) co_await Async::Emitted(player_.get(), &AudioPlayer::statusChanged, wait);
    emit newsReady(AudioNews::ServerLost{PlayerError{PlayerError::Cause::ConnectionLost}.Reason(ServerName())});
}

Async::Task<> AudioPlayerController::WatchForStallsAsync(Time position, std::stop_token token) {
    stalls_ = Async::Make<StreamingBufferUnderflowDetectionLogic>(position, LongestStall);
    connect(stalls_.get(), &StreamingBufferUnderflowDetectionLogic::underflow, this,
            [this, token] { OnStalled(token); });
    co_await Async::Clock::Current().DelayAsync(LongestStall, token);
    OnStalled(token);  // the wait at the start does not count as an underflow, but the server may be away
}

void AudioPlayerController::OnStalled(std::stop_token token) {
    if (token.stop_requested() || !IsWaiting(player_->Status()) || (rescue_ && !rescue_->IsDone())) return;
    rescue_ = FindOtherSourceAsync(std::move(token));
    LogExceptionIfFaulted(*rescue_);
}

/// When the server has disappeared, goes on with the copy on this device. Without one, this waits for the server: the
/// player would not notice its return for a minute.
Async::Task<> AudioPlayerController::FindOtherSourceAsync(std::stop_token token) {
    const auto server = Server();
    if (!server || IsOnThisDevice(*current_->item)) co_return;
    reachability_->Doubt();  // also for the next song
    const auto copy = co_await TrackFinder::FindCopyAsync(*current_);
    if (co_await (copy ? reachability_->AnswersSoonAsync(server, token) : server->IsReachableAsync(token))) co_return;
    const AudioPlayerStatus status = player_->Status();
    if (IsWaiting(status)) LogExceptionIfFaulted(PlayTrackAsync(copy.value_or(*current_), status.position));
}

/// Loads the part of a long queue around the track, which may be the last one of the present part.
Async::Task<> AudioPlayerController::CenterWindowAsync(TavuAudioTrack track, std::stop_token token) {
    const Playlist before = playlist_;
    const Playlist around = co_await finder_->CenterAsync(before, track, token);
    if (!around || playlist_ != before) co_return;  // the playlist was replaced meanwhile
    playlist_ = around;
    process_.preferences->MusicPlayQueueKnownEntries.Set(ToEntries(around->ServerWindow()->Children()));
    ShowOnDesktop();
}

void AudioPlayerController::OnPositionChanged() {
    const AudioPlayerStatus status = player_->Status();
    // Saved regularly, so that an audio book continues at the right place even after a power failure.
    if (std::chrono::abs(status.position - savedPosition_) >= SavingInterval) SavePosition();
    if (isPreparing_ || status.duration == 0ms || status.position + Preparation < status.duration || !current_) return;
    isPreparing_ = true;
    LogExceptionIfFaulted(PrepareNextTrackAsync(preparation_.Begin()));
}

/// Prepares the next track, so that it follows without a gap. After a failure, it is tried again at the end of the
/// current track.
Async::Task<> AudioPlayerController::PrepareNextTrackAsync(std::stop_token token) {
    reachability_->Doubt();  // the server may have gone while the player had the whole track
    try {
        const auto track = co_await finder_->FindAsync(playlist_, GetStart(), Step::Next, token);
        const auto playable = track ? co_await FindPlayableAsync(*track, token) : std::nullopt;
        if (!playable) co_return;
        auto next = co_await Track::FromTavuAudioTrackAsync(*playable, 0ms, qualities_, token);
        Async::ThrowIfCanceled(token);
        prepared_ = std::move(next);
        if (prepared_) player_->SetNext(prepared_->source);
    } catch (const TavuException& failure) {
        audioControllerLog.Warning("No next track yet: {0}", failure.what());
    }
}

/// Called whenever the prepared track may no longer be the next one.
void AudioPlayerController::ForgetNextTrack() {
    preparation_.End();
    prepared_.reset();
    isPreparing_ = false;
    player_->SetNext({});
}

void AudioPlayerController::OnStatusChanged() {
    const AudioPlayerStatus status = player_->Status();
    if (stalls_) stalls_->OnStatus({ToPlayerState(status.state), status.position});
    if (status.state == AudioPlayerStatus::State::Paused) SavePosition();
    if (status.state == std::exchange(toldState_, status.state)) return ShowOnDesktop();  // the position has jumped
    if (status.state == AudioPlayerStatus::State::Playing) {
        patience_ = ServerReachability::Patience::Minutes;
        const QStringList skipped = std::exchange(failures_, {.triedAgain = failures_.triedAgain}).skipped;
        if (!skipped.isEmpty()) emit newsReady(AudioNews::SkippedTracks{skipped});
    }
    ShowOnDesktop();
}

void AudioPlayerController::SavePosition() {
    if (!player_->Status().IsOpen()) return;
    savedPosition_ = player_->Status().position;
    process_.preferences->MusicPlayQueueSelectedItemProgress.Set(savedPosition_);
}

/// The user may have sought past the end of a song whose length was only estimated. When the song was opened again and
/// the server is there, no lost connection explains the silence: this is the end of the song.
void AudioPlayerController::OnNothingFound() {
    if (!current_ || failures_.triedAgain != current_)
        return LogExceptionIfFaulted(OnFailedAsync({PlayerError::Cause::ConnectionLost}));
    failures_.triedAgain.reset();
    LogExceptionIfFaulted(PlayNextTrackAsync(Force::No));
}

/// Counts the failure of the current track. False when the other tracks of the list would probably fail, too.
Async::Task<bool> AudioPlayerController::MayOthersPlayAsync(PlayerError error, std::stop_token token) {
    if (++failures_.inARow >= std::ssize(playlist_->Playlist())) co_return false;
    if (failures_.inARow < (error.cause == PlayerError::Cause::Late ? MostLateTracks : MostFailures)) co_return true;
    // Even after many deleted tracks, the others may still exist.
    co_return current_&& co_await IsDeletedAsync(current_->item, token);
}

Async::Task<> AudioPlayerController::OnFailedAsync(PlayerError error) {
    const std::stop_token token = play_.Begin();
    const Time position = player_->Status().position;
    audioControllerLog.Error("Media failed ({0} in a row): {1}", failures_.inARow + 1, error.Reason({}));
    reachability_->Doubt();
    player_->Expect(position);
    if (!playlist_) co_return co_await ExplainFailureAsync(error, token);
    const bool isLate = current_ && error.cause == PlayerError::Cause::Late;
    auto playable = isLate ? co_await TrackFinder::FindCopyAsync(*current_) : std::nullopt;
    Async::ThrowIfCanceled(token);
    if (current_ && !playable) playable = co_await WaitForPlayableAsync(*current_, token);
    if (current_ && !playable)
        co_return Fail(Failure::ErrorCheckNetworkConnectionFailed,
                       PlayerError{PlayerError::Cause::ServerNotFound}.Reason(ServerName()));
    if (current_ && (playable->item != current_->item || failures_.triedAgain != current_)) {
        failures_.triedAgain = current_;  // it may only have been a lost connection
        co_return co_await PlayTrackAsync(*playable, position);
    }
    CurrentTrack other;
    if (co_await MayOthersPlayAsync(error, token)) other = co_await TryFindReplacementAsync(token);
    if (!other) co_return co_await ExplainFailureAsync(error, token);
    if (current_) failures_.skipped << current_->Title();
    co_await PlayTrackAsync(*other, 0ms);
}

std::shared_ptr<TavuServer> AudioPlayerController::Server() const {
    return playlist_ ? process_.serverManager->FindServer(playlist_->Definition().serverId) : nullptr;
}

QString AudioPlayerController::ServerName() const {
    const auto server = Server();
    return server ? server->name : QString();
}

/// `error` is the reason when the server does send the file.
Async::Task<> AudioPlayerController::ExplainFailureAsync(PlayerError error, std::stop_token token) {
    if (!source_.isLocalFile()) {
        const int status = co_await GetStatusOfFileAsync(source_, token);
        using enum PlayerError::Cause;
        if (status == 0) error = {ServerNotFound};
        else if (status == 404) error = {FileNotFound};
        else if (status == 416) error = {UnknownFormat};  // the file is empty
        else if (status >= 400) error = {Refused};
    }
    Fail(Failure::MediaFailed, tr("The song failed to play\n\n%1").arg(error.Reason(ServerName())));
}

void AudioPlayerController::ShowOnDesktop() {
    if (requested_) return card_->Show(*requested_, *player_);
    const auto track = playlist_ ? GetStart() : CurrentTrack();
    if (track) card_->Show(*playlist_, *track, *player_);
}

}  // namespace Tavu
