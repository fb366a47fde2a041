#include "AudioPlayerController.h"

#include <Foundation/Metrics/PlaybackReports.h>
#include <Foundation/PlayQueues/LocalPlayQueues.h>
#include <Foundation/PlayQueues/PlayQueueEntries.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Http/HttpStatus.h>
#include <Net/Http/PhotoTranscode.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Http/TavuHttpResponse.h>
#include <Net/Library/LeafItemResolver.h>
#include <Net/Library/PlayQueueClient.h>
#include <Net/Model/SavedItems.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Storage/Folders.h>

#include <QDir>
#include <QUuid>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr MediaResolution ThumbnailResolution{256, 256};
/// The next track is looked for that long before the end of the present one.
constexpr auto Preparation = 20s;
/// Two tracks in a row that fail are no accident.
constexpr int MostFailures = 2;
constexpr qint64 LargestPicture = 10'000'000;
constexpr int RequestsAtOnce = 4;

/// Null when the server has it no more.
Async::Task<TavuClient::Container> GetInTurnAsync(std::shared_ptr<Async::Lock> few, TavuClient::Pointer client,
                                                  QString address, std::stop_token token) {
    const auto turn = co_await few->Obtain(token);
    try {
        co_return co_await client->GetContainerAsync(address, token);
    } catch (const TavuHttpException& failure) {
        if (failure.statusCode != 404) throw;
        co_return nullptr;
    }
}

/// Its server says so.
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

/// What is left at these addresses, in their order. `list`, which may be null, has most of it already.
Async::Task<TavuClient::Container> GetItemsAsync(TavuClient::Container list, QStringList addresses,
                                                 TavuClient::Pointer client, std::stop_token token) {
    std::map<QString, std::shared_ptr<TavuItem>> known;
    if (list)
        for (const auto& item : list->Children()) known.emplace(item->Address(), item);
    const auto few = std::make_shared<Async::Lock>(RequestsAtOnce);
    std::vector<Async::Task<TavuClient::Container>> requests;
    for (const QString& address : addresses)
        if (!known.contains(address)) requests.push_back(GetInTurnAsync(few, client, address, token));
    TavuContainer::Items items;
    auto request = requests.begin();
    for (const QString& address : addresses) {
        if (const auto item = known.find(address); item != known.end()) {
            items.push_back(item->second);
        } else if (const auto part = co_await *request++) {
            items.insert(items.end(), part->Children().begin(), part->Children().end());
            if (!list) list = part;
        }
    }
    if (!list) throw TavuException("Nothing is left of the chosen items");
    co_return std::make_shared<TavuContainer>(*list, std::move(items));
}

/// The chosen tracks. Empty when `before` does not have all of them. Those that a server has queued have a number each.
TavuAudioPlayerAgentPlaylist::Tracks ChooseTracks(const TavuAudioPlayerAgentPlaylist& before,
                                                  const TavuAudioPlayerAgentPlaylistDefinition& wanted) {
    std::map<std::pair<QString, std::optional<int>>, TavuAudioTrack> known;
    for (const auto& track : before.Playlist()) known.emplace(std::pair(track.item->Address(), track.Id()), track);
    TavuAudioPlayerAgentPlaylist::Tracks tracks;
    const QStringList entries = wanted.knownEntries.split(',');
    for (qsizetype i = 0; i < wanted.multiSelectedItems.size(); ++i) {
        const QString& address = wanted.multiSelectedItems[i];
        auto track = known.find({address, entries.value(i).section(' ', 0, 0).toInt()});
        if (track == known.end()) track = known.find({address, std::nullopt});
        if (track == known.end()) return {};
        tracks.push_back(track->second);
    }
    return tracks;
}

/// Empty when there is none.
Async::Task<QByteArray> GetArtAsync(QString address, TavuClient::Pointer client, std::stop_token token) {
    if (client->IsSelf()) {  // a copy; our own server ends with the window
        const QByteArray copy = co_await Async::RunInBackground([address] {
            const auto path = SyncStorage::Current()->TryGetFile(address);
            QFile file(path.value_or(QString()));
            return path && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        });
        const auto original = copy.isEmpty() ? ExtractOriginalPath(address) : std::nullopt;  // it was deleted
        client = original ? TavuClient::FromServer(original->serverId) : nullptr;
        if (!client) co_return copy;
        address = original->path;
    }
    const QUrl source = GetPhotoTranscodeUri(*client, ThumbnailResolution, PhotoFit::Within, address);
    if (!source.isValid()) co_return {};
    const TavuHttpClient http{.sendTavuHeaders = false};
    const auto response = co_await http.SendAsync({.url = source}, token);
    if (!response->IsSuccessStatusCode()) co_return {};
    co_return co_await response->ReadShortContentAsync(LargestPicture);
}

/// For other programs, whom the address would tell the user's token. They keep pictures by their names, so each has
/// another; the one before goes. Empty when that fails.
QString WriteArt(const QByteArray& picture) {
    QDir folder(Platform::CacheFolder() + "/NowPlayingMusic");
    folder.removeRecursively();
    if (picture.isEmpty() || !folder.mkpath(".")) return {};
    QFile file(folder.filePath(QUuid::createUuid().toString(QUuid::WithoutBraces)));
    return file.open(QIODevice::WriteOnly) && file.write(picture) == picture.size() ? file.fileName() : QString();
}

/// Those of `part`, and `track`, which may be from another part of the same queue.
QString GetKnownEntries(const TavuAudioPlayerAgentPlaylist& part, const TavuAudioTrack& track) {
    auto items = part.ServerWindow()->Children();
    items.push_back(track.item);
    return ToEntries(items);
}

/// The server may have lost that queue since, and given its number to the one that is wanted now.
bool HasTracksOf(const TavuAudioPlayerAgentPlaylist& playlist, const TavuAudioPlayerAgentPlaylistDefinition& wanted) {
    return playlist.Definition().HasSameTracks(wanted) &&
           (wanted.isLocalPlayQueue || IsSameQueue(wanted.knownEntries, playlist.ServerWindow()->Children()));
}

}  // namespace

AudioPlayerController::AudioPlayerController(Process& process, AudioPlayer& player, Platform::MediaControls& desktop,
                                             Async::Clock& clock)
    : process_(process),
      player_(player),
      desktop_(desktop),
      clock_(clock),
      reachability_(Async::Make<ServerReachability>(process, clock)),
      qualities_(Async::Make<PartPlaybackQualityDecisionEngine>()) {
    connect(&player, &AudioPlayer::statusChanged, this, &AudioPlayerController::OnStatusChanged);
    connect(&player, &AudioPlayer::positionChanged, this, &AudioPlayerController::OnPositionChanged);
    connect(&player, &AudioPlayer::ended, this, [this] { LogExceptionIfFaulted(PlayNextTrackAsync(Force::No)); });
    connect(&player, &AudioPlayer::failed, this,
            [this](const QString& message) { LogExceptionIfFaulted(OnFailedAsync(message)); });
}

/// The next user need not see what the last one heard.
AudioPlayerController::~AudioPlayerController() { WriteArt({}); }

std::optional<AudioNews::CurrentTrack> AudioPlayerController::Current() const {
    if (!current_ || wanted_) return {};  // it belongs to the playlist before
    return AudioNews::CurrentTrack{{current_->item->Get("playQueueItemID"), current_->tag}};
}

// The playlist.

Async::Task<bool> AudioPlayerController::ProcessNewPlaylistDefinitionAsync(Definition definition) {
    if (wanted_ && player_.Status().IsOpen()) co_return co_await LoadAndPlayAsync(definition);  // it still is to play
    // When what paused was taken out of the list, the window shows another one, which is to be heard next.
    if (current_ && current_->tag != definition.currentTrackTag && !player_.Status().IsPlaying()) {
        play_.End();
        current_.reset();
        wanted_ = definition;
        player_.Stop();
    }
    TryRedefine(definition);  // its server may have lost it, and the user still wants it to repeat
    if (!co_await LoadAsync(definition, load_.Begin())) co_return false;
    if (std::exchange(wanted_, {})) ShowOnDesktop();
    co_return true;
}

Async::Task<bool> AudioPlayerController::PlayPlaylistAsync(Definition definition) {
    timesFailed_ = 0;
    const bool isSame = TryRedefine(definition);
    // Another queue with this number may also have the same song elsewhere.
    const auto track = isSame ? playlist_->GetCurrentTrack() : CurrentTrack();
    if (!track || (!definition.isLocalPlayQueue && track->Id() != definition.currentTrackId)) {
        player_.Expect(definition.playProgress);
        player_.Play();
        co_return co_await LoadAndPlayAsync(definition);
    }
    if (std::exchange(wanted_, {})) load_.End();  // else it is another version of this queue
    skipToken_ = skips_.Begin();
    if (current_ != track || !player_.Status().IsOpen()) {
        LogExceptionIfFaulted(StartTrackAsync(*track, definition.playProgress));
        co_return true;
    }
    player_.Play();
    // It may also begin with the same song.
    if (!definition.isLocalPlayQueue) LogExceptionIfFaulted(LoadAsync(definition, load_.Begin()));
    co_return true;
}

/// The player expects it already, so that whoever pauses or seeks meanwhile is heard.
Async::Task<bool> AudioPlayerController::LoadAndPlayAsync(Definition definition) {
    const std::stop_token token = load_.Begin();
    skipToken_ = skips_.Begin();
    wanted_ = definition;
    play_.End();
    current_.reset();
    triedAgain_.reset();
    ShowOnDesktop();
    const auto turn = co_await steps_.Obtain();
    const bool isLoaded = co_await LoadAsync(definition, token);
    if (token.stop_requested()) co_return false;  // something else plays by now
    const auto track = isLoaded ? playlist_->GetCurrentTrack() : CurrentTrack();
    if (track) {
        wanted_.reset();
        LogExceptionIfFaulted(PlayTrackAsync(*track, player_.Status().position));
        co_return true;
    }
    skipToken_ = skips_.Begin();
    if (isLoaded) Fail(Failure::ErrorTrackMissingFromPlaylist, tr("Unable to play track due to an invalid playlist"));
    else Fail(Failure::ErrorFailedGettingPlayQueue, tr("Failed fetching the PlayQueue from the server"));
    co_return isLoaded;
}

void AudioPlayerController::SetPlaylist(Playlist playlist) {
    playlist_ = std::move(playlist);
    ForgetNextTrack();
}

/// Whether the tracks that are here are the wanted ones. Then only what is wanted of them changes.
bool AudioPlayerController::TryRedefine(const Definition& definition) {
    const bool isSame = playlist_ && HasTracksOf(*playlist_, definition);
    if (isSame) SetPlaylist(std::make_shared<const TavuAudioPlayerAgentPlaylist>(playlist_->With(definition)));
    return isSame;
}

Async::Task<bool> AudioPlayerController::LoadAsync(Definition definition, std::stop_token token) {
    try {
        const Server server = co_await reachability_->EnsureActiveServerConnectionAsync(definition, token);
        if (!server) co_return false;
        TavuTrace::Verbose(
            "[{0}] - Read new playlist definition. Current track: {1}, starting at {2} - from server {3}",
            audioControllerTag, definition.currentTrackTag, definition.playProgress.count(), server->name);
        const auto client = TavuClient::FromDevice(server);
        if (!client) co_return false;
        const Playlist playlist = definition.isLocalPlayQueue
                                      ? co_await GetLocalPlaylistAsync(definition, client, token)
                                      : co_await GetWindowAsync(definition, client, definition.currentTrackId,
                                                                definition.knownEntries, token);
        Async::ThrowIfCanceled(token);
        if (playlist->Playlist().empty()) {
            TavuTrace::Error("[{0}] - The PlayQueue contained no items", audioControllerTag);
            co_return false;
        }
        SetPlaylist(playlist);
        ShowOnDesktop();
        co_return true;
    } catch (const std::exception& failure) {
        const auto exception = std::current_exception();
        if (!IsOperationCanceledException(exception))
            TavuTrace::Error("[{0}] - {1} updating PlayQueue: {2}", audioControllerTag,
                             GetInnerExceptionChainText(exception), failure.what());
        co_return false;
    }
}

/// Of a queue that no server keeps, in the order that the window shows.
Async::Task<AudioPlayerController::Playlist> AudioPlayerController::GetLocalPlaylistAsync(Definition definition,
                                                                                          TavuClient::Pointer client,
                                                                                          std::stop_token token) {
    // Who takes songs out of a list, or moves them, leaves those that are here.
    if (definition.IsMultiSelectedPQ() && playlist_ && playlist_->Definition().serverId == definition.serverId)
        if (Tracks tracks = ChooseTracks(*playlist_, definition); !tracks.empty())
            co_return std::make_shared<const TavuAudioPlayerAgentPlaylist>(std::move(definition), std::move(tracks));
    TavuClient::Container container;
    if (!definition.originatingContainerAddress.isEmpty()) {
        container = co_await client->GetContainerAsync(definition.originatingContainerAddress, token);
        container = co_await LeafItemResolver::ResolveAsync(container, token);
    }
    if (definition.IsMultiSelectedPQ()) {
        container = co_await GetItemsAsync(container, definition.multiSelectedItems, client, token);
        container = co_await LeafItemResolver::ResolveAsync(container, token);
    }
    Tracks tracks;
    if (!container) {
        TavuTrace::Error("[{0}] - The local PlayQueue contained no container path", audioControllerTag);
    } else {
        if (definition.mustShuffle) ShuffleLocalPlayQueueChildren(*container, definition.shuffleSeed);
        for (const auto& item : container->Children()) tracks.push_back({item, GetAudioTag(*item)});
    }
    co_return std::make_shared<const TavuAudioPlayerAgentPlaylist>(std::move(definition), std::move(tracks));
}

/// Servers send a long queue in part: what is around `center`, or the beginning. Fails when that is no part of the
/// queue with the `knownEntries`.
Async::Task<AudioPlayerController::Playlist> AudioPlayerController::GetWindowAsync(Definition definition,
                                                                                   TavuClient::Pointer client,
                                                                                   std::optional<int> center,
                                                                                   QString knownEntries,
                                                                                   std::stop_token token) {
    const auto window = co_await PlayQueueClient(client).GetPlayQueueAsync(definition.playQueueId, center,
                                                                           PlayQueueClient::Related::Exclude, token);
    TavuTrace::Info("[{0}] - Scrolled PQ window. Received queue with {1} items", audioControllerTag,
                    window->Children().size());
    if (!IsSameQueue(knownEntries, window->Children())) throw TavuException("The number is that of another queue now");
    const bool prefersCopies = process_.preferences->SyncPreferSyncedContentForPlayback();
    Tracks tracks;
    for (const auto& item : window->Children()) {
        const auto copy = prefersCopies ? co_await GetLocallySyncedItemAsync(item) : nullptr;
        Async::ThrowIfCanceled(token);
        const bool isWhole = copy && copy->IsAccessible();
        if (copy && !isWhole)
            TavuTrace::Warning(
                "[{0}] - Not using locally synced media for {1} because not all parts have been "
                "transferred",
                audioControllerTag, item->GetTitle());
        if (isWhole) copy->Set("playQueueItemID", item->Get("playQueueItemID"));  // it is still this entry
        tracks.push_back({isWhole ? copy : item, GetAudioTag(*item)});
    }
    co_return std::make_shared<const TavuAudioPlayerAgentPlaylist>(std::move(definition), std::move(tracks), window,
                                                                   center);
}

/// The same for the queue of `known`, which is here in part. A server that fails once is asked again.
Async::Task<AudioPlayerController::Playlist> AudioPlayerController::GetPartAsync(Playlist known, CurrentTrack center,
                                                                                 std::stop_token token) {
    const Definition& definition = known->Definition();
    for (bool isLast : {false, true}) {
        const auto server = process_.serverManager->FindServer(definition.serverId);
        if (!server || !co_await reachability_->WaitForServerConnectionAsync(server, token)) break;
        const auto client = TavuClient::FromDevice(server);
        if (!client) break;
        try {
            const Playlist part = co_await GetWindowAsync(definition, client, center ? center->Id() : std::nullopt,
                                                          center ? GetKnownEntries(*known, *center) : QString(), token);
            if (!part->Playlist().empty()) co_return part;
        } catch (const TavuException& failure) {
            Async::ThrowIfCanceled(token);
            if (isLast) throw;
            TavuTrace::Warning("[{0}] - Asking again for the PQ window: {1}", audioControllerTag, failure.what());
        }
        reachability_->Doubt();
    }
    throw TavuException(tr("Failed fetching the PlayQueue from the server"));
}

/// The first track of the same queue, or the last one. Servers have no word for them, so this goes there from part to
/// part.
Async::Task<TavuAudioTrack> AudioPlayerController::GetOuterTrackAsync(Playlist part, Side side, std::stop_token token) {
    while (true) {
        const TavuAudioTrack outer = side == Side::First ? part->Playlist().front() : part->Playlist().back();
        part = co_await GetPartAsync(part, outer, token);
        if (outer == (side == Side::First ? part->Playlist().front() : part->Playlist().back())) co_return outer;
    }
}

Async::Task<> AudioPlayerController::CenterWindowAsync(Playlist playlist, TavuAudioTrack track, std::stop_token token) {
    const auto center = track.item->PlayQueueItemId();
    const Definition& definition = playlist->Definition();
    if (!center || definition.isLocalPlayQueue) co_return;
    try {
        const auto server = process_.serverManager->FindServer(definition.serverId);
        const auto client = server ? TavuClient::FromDevice(server) : nullptr;
        if (!client) co_return;
        const Playlist around =
            co_await GetWindowAsync(definition, client, center, GetKnownEntries(*playlist, track), token);
        if (playlist_ != playlist) co_return;  // another list has come, and knows better
        // Of a track that was deleted only the list before knows what follows.
        if (std::ranges::find(around->Playlist(), track) == around->Playlist().end()) co_return;
        playlist_ = around;
        process_.preferences->MusicPlayQueueKnownEntries.Set(ToEntries(around->ServerWindow()->Children()));
        ShowOnDesktop();
    } catch (const TavuException& failure) {
        TavuTrace::Error("[{0}] - {1} scrolling PQ window: {2}", audioControllerTag,
                         GetInnerExceptionChainText(std::current_exception()), failure.what());
    }
}

// Playing.

void AudioPlayerController::Play() {
    if (player_.Status().IsOpen()) return player_.Play();
    if (wanted_) {
        player_.Expect(wanted_->playProgress);
        player_.Play();
        return LogExceptionIfFaulted(LoadAndPlayAsync(*wanted_));
    }
    if (!playlist_) return;
    const Time position = current_ ? player_.Status().position : playlist_->Definition().playProgress;
    if (const auto track = GetStart()) LogExceptionIfFaulted(StartTrackAsync(*track, position));
}

void AudioPlayerController::Pause() {
    ++pauses_;
    player_.Pause();
}

/// None when there is none. Fails with a `TavuException` when its server does not give it.
Async::Task<AudioPlayerController::CurrentTrack> AudioPlayerController::FindTrackAsync(Step step,
                                                                                       std::stop_token token) {
    const CurrentTrack start = GetStart();
    const auto find = [&](const Playlist& playlist) {
        return step == Step::Previous ? playlist->GetPreviousTrack(start)
                                      : playlist->GetNextTrack(start, step == Step::ForcedNext);
    };
    Playlist part = playlist_;
    Neighbour found = find(part);
    if (found.place != Neighbour::Place::Here && start) {  // also to know that the server has the queue still
        part = co_await GetPartAsync(part, start, token);
        found = find(part);
    }
    if (found.place == Neighbour::Place::Here) co_return found.track;
    if (step == Step::Previous) co_return co_await GetOuterTrackAsync(part, Side::Last, token);
    part = co_await GetPartAsync(part, {}, token);
    co_return co_await GetOuterTrackAsync(part, Side::First, token);
}

/// None also when that fails: the user is told.
Async::Task<AudioPlayerController::CurrentTrack> AudioPlayerController::TryFindTrackAsync(Step step,
                                                                                          std::stop_token token) {
    try {
        co_return co_await FindTrackAsync(step, token);
    } catch (const TavuException& failure) {
        Async::ThrowIfCanceled(token);
        TavuTrace::Error("[{0}] - {1} looking for another track: {2}", audioControllerTag,
                         GetInnerExceptionChainText(std::current_exception()), failure.what());
        emit told(AudioNews::Failure{Failure::ErrorFailedGettingPlayQueue,
                                     tr("Failed fetching the PlayQueue from the server")});
        co_return std::nullopt;
    }
}

Async::Task<> AudioPlayerController::PlayNextTrackAsync(Force force) {
    if (wanted_ && !player_.Status().IsOpen()) Play();  // it could not be loaded before
    const std::stop_token token = skipToken_;
    const int pauses = pauses_;
    const auto turn = co_await steps_.Obtain(token);
    if (!playlist_) co_return;
    const bool isForced = force == Force::Yes;
    const auto next = !isForced && prepared_
                          ? prepared_->origin
                          : co_await TryFindTrackAsync(isForced ? Step::ForcedNext : Step::Next, token);
    if (isForced) {
        if (next) SkipTo(*next, pauses);
    } else if (!player_.Status().IsOpen()) {  // else the user was faster than the end of the track
        if (next) LogExceptionIfFaulted(PlayTrackAsync(*next, 0ms));
        else player_.Stop();
    }
}

Async::Task<> AudioPlayerController::PlayPreviousTrackAsync() {
    if (wanted_ && !player_.Status().IsOpen()) Play();  // it could not be loaded before
    const std::stop_token token = skipToken_;
    const int pauses = pauses_;
    const auto turn = co_await steps_.Obtain(token);
    if (!playlist_) co_return;
    const auto previous = co_await TryFindTrackAsync(Step::Previous, token);
    if (previous) SkipTo(*previous, pauses);
    else player_.SetPosition(0ms);
}

/// `pauses` is how many there were when the user skipped. Who has paused since wants to hear nothing yet.
void AudioPlayerController::SkipTo(const TavuAudioTrack& track, int pauses) {
    LogExceptionIfFaulted(pauses == pauses_ ? StartTrackAsync(track, 0ms) : PlayTrackAsync(track, 0ms));
}

Async::Task<> AudioPlayerController::RestartTrackAsync() {
    if (!current_ || wanted_) co_return;
    TavuTrace::Debug("[{0}] - Trying to restart playback of {1} after session was terminated by server.",
                     audioControllerTag, current_->Title());
    co_await PlayTrackAsync(*current_, player_.Status().position);
}

void AudioPlayerController::Fail(Failure kind, const QString& text) {
    TavuTrace::Error("[{0}] - {1}: {2}", audioControllerTag, EnumName(kind), text);
    emit told(AudioNews::Failure{kind, text});  // first, so that the window knows why the music stops
    SavePosition();
    player_.GiveUp();
}

Async::Task<> AudioPlayerController::StartTrackAsync(TavuAudioTrack track, Time position) {
    triedAgain_.reset();
    const auto start = PlayTrackAsync(std::move(track), position);
    player_.Play();
    return start;
}

Async::Task<> AudioPlayerController::PlayTrackAsync(TavuAudioTrack track, Time position) {
    return PlayTrackAsync(std::move(track), position, play_.Begin());
}

Async::Task<> AudioPlayerController::PlayTrackAsync(TavuAudioTrack track, Time position, std::stop_token token) {
    current_ = track;
    auto playable = std::exchange(prepared_, {});
    if (playable && playable->origin != track) playable.reset();
    // First, so that nobody takes its position for that of the track before.
    if (const auto news = Current()) emit told(*news);
    player_.Expect(position);
    if (!playable) ForgetNextTrack();
    isPreparing_ = false;
    ShowOnDesktop();

    bool isDeleted = false;
    if (!playable) {
        const auto server = process_.serverManager->FindServer(playlist_->Definition().serverId);
        if (!IsLocallySyncedItem(*track.item) &&
            (!server || !co_await reachability_->WaitForServerConnectionAsync(server, token)))
            co_return Fail(Failure::ErrorCheckNetworkConnectionFailed, tr("Unable to connect to the server"));
        TavuTrace::Debug("[{0}] - Creating new track", audioControllerTag);
        try {
            playable = co_await Track::FromTavuAudioTrackAsync(track, qualities_, token);
        } catch (const TavuHttpException&) {
            isDeleted = true;
        }
        Async::ThrowIfCanceled(token);
    }
    // The rest of the list may still be there.
    if (isDeleted && ++timesFailed_ < std::ssize(playlist_->Playlist()))
        if (const auto next = co_await TryFindTrackAsync(Step::Next, token))
            co_return LogExceptionIfFaulted(PlayTrackAsync(*next, 0ms));
    if (!playable) co_return Fail(Failure::ErrorCreateTrackFailed, tr("Unable to create audio track"));

    if (!track.item->Media().empty())
        ReportPlaybackItemStart(*track.item->Media().front(), {.offset = position, .origin = "nowplaying"});
    TavuTrace::Debug("[{0}] - Playing track {1} / {2} at {3} from {4}", audioControllerTag, track.Artist(),
                     track.Title(), position.count(), playable->source);
    source_ = playable->source;
    player_.Open(source_, position);
    // The entries of a queue that only this device has are numbered by the window.
    if (const auto id = track.Id()) process_.preferences->MusicPlayQueueSelectedItemId.Set(id);
    process_.preferences->MusicPlayQueueSelectedItemProgress.Set(position);
    LogExceptionIfFaulted(CenterWindowAsync(playlist_, track, window_.Begin()));
}

void AudioPlayerController::OnPositionChanged() {
    const AudioPlayerStatus status = player_.Status();
    if (isPreparing_ || status.duration == 0ms || status.position + Preparation < status.duration || !current_) return;
    isPreparing_ = true;
    LogExceptionIfFaulted(PrepareNextTrackAsync(preparation_.Begin()));
}

/// So that there is no silence in between. What fails is tried again at the end of the present track.
Async::Task<> AudioPlayerController::PrepareNextTrackAsync(std::stop_token token) {
    try {
        const auto track = co_await FindTrackAsync(Step::Next, token);
        if (!track) co_return;
        auto next = co_await Track::FromTavuAudioTrackAsync(*track, qualities_, token);
        Async::ThrowIfCanceled(token);
        prepared_ = std::move(next);
        if (prepared_) player_.Follow(prepared_->source);
    } catch (const TavuException& failure) {
        TavuTrace::Warning("[{0}] - No next track yet: {1}", audioControllerTag, failure.what());
    }
}

/// Another may be the next by now.
void AudioPlayerController::ForgetNextTrack() {
    preparation_.End();
    prepared_.reset();
    isPreparing_ = false;
    player_.Follow({});
}

void AudioPlayerController::OnStatusChanged() {
    const AudioPlayerStatus status = player_.Status();
    if (status.state == AudioPlayerStatus::State::Paused) SavePosition();
    if (status.state == std::exchange(toldState_, status.state)) return;
    if (status.state == AudioPlayerStatus::State::Playing) timesFailed_ = 0;
    ShowOnDesktop();
}

void AudioPlayerController::SavePosition() const {
    if (player_.Status().IsOpen())
        process_.preferences->MusicPlayQueueSelectedItemProgress.Set(player_.Status().position);
}

Async::Task<> AudioPlayerController::OnFailedAsync(QString message) {
    const std::stop_token token = play_.Begin();
    const Time position = player_.Status().position;
    ++timesFailed_;
    TavuTrace::Error("[{0}] - Media failed ({1} in a row): {2}", audioControllerTag, timesFailed_, message);
    reachability_->Doubt();
    player_.Expect(position);
    // Of any number of deleted tracks, the rest of the list may still be there.
    const bool isDeleted = playlist_ && current_ && timesFailed_ >= MostFailures &&
                           timesFailed_ < std::ssize(playlist_->Playlist()) &&
                           co_await IsDeletedAsync(current_->item, token);
    if (!playlist_ || (timesFailed_ >= MostFailures && !isDeleted))
        co_return co_await ExplainFailureAsync(message, token);
    const auto server = process_.serverManager->FindServer(playlist_->Definition().serverId);
    if (!server || !co_await reachability_->WaitForServerConnectionAsync(server, token))
        co_return Fail(Failure::ErrorCheckNetworkConnectionFailed, tr("Unable to connect to the server"));
    if (current_ && triedAgain_ != current_) {
        --timesFailed_;  // maybe only the connection was lost
        triedAgain_ = current_;
        co_return co_await PlayTrackAsync(*current_, position);
    }
    if (const auto next = co_await TryFindTrackAsync(Step::Next, token)) co_await PlayTrackAsync(*next, 0ms);
    else co_await ExplainFailureAsync(message, token);
}

Async::Task<> AudioPlayerController::ExplainFailureAsync(QString message, std::stop_token token) {
    if (co_await GetStatusOfFileAsync(source_, token) == 404) message = tr("Its file isn’t there any more");
    Fail(Failure::MediaFailed, tr("The song failed to play\n\n%1").arg(message));
}

// The desktop.

void AudioPlayerController::ShowOnDesktop() {
    if (!playlist_ && !wanted_) return;
    using Playing = Platform::MediaControls::Playing;
    const AudioPlayerStatus status = player_.Status();
    const PlaylistFlags flags = (wanted_ ? *wanted_ : playlist_->Definition()).flags;
    Playing playing{.status = status.IsPlaying() ? Playing::Status::Playing
                              : status.IsOpen()  ? Playing::Status::Paused
                                                 : Playing::Status::Stopped,
                    .repeat = flags.testFlag(PlaylistFlag::Repeat)      ? Playing::Repeat::Playlist
                              : flags.testFlag(PlaylistFlag::RepeatOne) ? Playing::Repeat::Track
                                                                        : Playing::Repeat::None,
                    .canSkipNext = true,
                    .canSkipPrevious = true};
    if (wanted_) return desktop_.Show(playing);  // its songs are not known yet
    const auto track = GetStart();
    if (!track) return;
    const auto client = TavuClient::FromItem(*track->item);
    const QString address = track->item->MakeFullPath(track->item->GetFirstOf({"thumb", "art", "banner"}));
    if (client && std::exchange(artAddress_, address) != address) {
        artFile_.clear();
        LogExceptionIfFaulted(BringArtAsync(address, client, art_.Begin()));
    }
    playing.title = track->Title();
    playing.subtitle = track->Artist();
    playing.artFile = artFile_;
    playing.canSkipNext = playlist_->GetNextTrack(track, false).Exists();
    playing.canSkipPrevious = playlist_->GetPreviousTrack(track).Exists();
    desktop_.Show(playing);
}

Async::Task<> AudioPlayerController::BringArtAsync(QString address, TavuClient::Pointer client, std::stop_token token) {
    QByteArray picture;
    try {
        if (!address.isEmpty()) picture = co_await GetArtAsync(address, client, token);
    } catch (const TavuException& failure) {
        TavuTrace::Warning("[{0}] - No picture: {1}", audioControllerTag, failure.what());
    }
    const QString file = co_await Async::RunInBackground([picture] { return WriteArt(picture); });
    Async::ThrowIfCanceled(token);
    artFile_ = file;
    ShowOnDesktop();
}

}  // namespace Tavu
