#include "TrackFinder.h"

#include <Async/Together.h>
#include <Foundation/PlayQueues/LocalPlayQueues.h>
#include <Foundation/PlayQueues/PlayQueueEntries.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Library/LeafItemResolver.h>
#include <Net/Library/PlayQueueClient.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>

#include <QCoreApplication>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr int RequestsAtOnce = 4;

/// Null when the item was deleted on the server.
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

/// The items that still exist at these addresses, in their order. `list` may be null; items that it contains are not
/// loaded again.
Async::Task<TavuClient::Container> GetItemsAsync(TavuClient::Container list, QStringList addresses,
                                                 TavuClient::Pointer client, std::stop_token token) {
    std::map<QString, std::shared_ptr<TavuItem>> known;
    if (list)
        for (const auto& item : list->Children()) known.emplace(item->Address(), item);
    const auto few = std::make_shared<Async::Lock>(RequestsAtOnce);
    std::vector<Async::Task<TavuClient::Container>> requests;
    for (const QString& address : addresses)
        if (!known.contains(address)) requests.push_back(GetInTurnAsync(few, client, address, token));
    co_await Async::All(requests);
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

/// The selected tracks, or none when `before` does not have all of them. Entries of a server's queue are told apart by
/// their numbers, too.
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

/// Describes the entries of `part` and `track`, which may be from another part of the same queue.
QString GetKnownEntries(const TavuAudioPlayerAgentPlaylist& part, const TavuAudioTrack& track) {
    auto items = part.ServerWindow()->Children();
    items.push_back(track.item);
    return ToEntries(items);
}

}  // namespace

Async::Task<TrackFinder::Playlist> TrackFinder::LoadAsync(Definition definition, Playlist before,
                                                          std::stop_token token) {
    try {
        const auto server = co_await reachability_->EnsureActiveServerConnectionAsync(definition, token);
        if (!server) co_return nullptr;
        audioControllerLog.Verbose(
            "Read new playlist definition. Current track: {0}, starting at {1} - from server {2}",
            definition.currentTrackTag, definition.playProgress.count(), server->name);
        const auto client = TavuClient::FromDevice(server);
        if (!client) co_return nullptr;
        const Playlist playlist = definition.isLocalPlayQueue
                                      ? co_await GetLocalPlaylistAsync(definition, before, client, token)
                                      : co_await GetWindowAsync(definition, client, definition.currentTrackId,
                                                                definition.knownEntries, token);
        Async::ThrowIfCanceled(token);
        if (!playlist->Playlist().empty()) co_return playlist;
        audioControllerLog.Error("The PlayQueue contained no items");
    } catch (const std::exception&) {
        const auto exception = std::current_exception();
        if (!IsOperationCanceledException(exception)) audioControllerLog.Failed(exception, "updating PlayQueue");
    }
    co_return nullptr;
}

Async::Task<TrackFinder::Track> TrackFinder::FindAsync(Playlist playlist, Track start, Step step,
                                                       std::stop_token token) {
    const auto find = [&](const Playlist& part) {
        return step == Step::Previous ? part->GetPreviousTrack(start)
                                      : part->GetNextTrack(start, step == Step::ForcedNext);
    };
    Playlist part = playlist;
    Neighbour found = find(part);
    if (found.place != Neighbour::Place::Here && start) {  // also to check that the server still has the queue
        part = co_await GetPartAsync(part, start, token);
        found = find(part);
    }
    if (found.place == Neighbour::Place::Here) co_return found.track;
    if (step == Step::Previous) co_return co_await GetOuterTrackAsync(part, Side::Last, token);
    part = co_await GetPartAsync(part, {}, token);
    co_return co_await GetOuterTrackAsync(part, Side::First, token);
}

Async::Task<TrackFinder::Playlist> TrackFinder::CenterAsync(Playlist playlist, TavuAudioTrack track,
                                                            std::stop_token token) {
    const Definition& definition = playlist->Definition();
    if (!track.Id() || definition.isLocalPlayQueue) co_return nullptr;
    try {
        const auto server = TavuServerManager::Current()->FindServer(definition.serverId);
        const auto client = server ? TavuClient::FromDevice(server) : nullptr;
        if (!client) co_return nullptr;
        const Playlist around =
            co_await GetWindowAsync(definition, client, track.Id(), GetKnownEntries(*playlist, track), token);
        // The new part does not contain a deleted track, so only the old one knows which track follows it.
        co_return std::ranges::find(around->Playlist(), track) == around->Playlist().end() ? nullptr : around;
    } catch (const TavuException&) {
        audioControllerLog.Failed("scrolling PQ window");
        co_return nullptr;
    }
}

Async::Task<TrackFinder::Track> TrackFinder::FindCopyAsync(TavuAudioTrack track) {
    const auto copy = co_await GetLocallySyncedItemAsync(track.item);
    if (!copy) co_return std::nullopt;
    if (!copy->IsAccessible()) {
        audioControllerLog.Warning("Not using locally synced media for {0} because not all parts have been transferred",
                                   track.Title());
        co_return std::nullopt;
    }
    if (track.Id()) copy->Set("playQueueItemID", track.item->Get("playQueueItemID"));
    co_return TavuAudioTrack{copy, track.tag};
}

/// Loads a queue that no server keeps, in the order that the window shows.
Async::Task<TrackFinder::Playlist> TrackFinder::GetLocalPlaylistAsync(Definition definition, Playlist before,
                                                                      TavuClient::Pointer client,
                                                                      std::stop_token token) {
    // When the user has only removed or moved tracks, the present ones are used again.
    if (definition.IsMultiSelectedPQ() && before && before->Definition().serverId == definition.serverId)
        if (Tracks tracks = ChooseTracks(*before, definition); !tracks.empty())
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
        audioControllerLog.Error("The local PlayQueue contained no container path");
    } else {
        if (definition.mustShuffle) ShuffleLocalPlayQueueChildren(*container, definition.shuffleSeed);
        for (const auto& item : container->Children()) tracks.push_back({item, GetAudioTag(*item)});
    }
    co_return std::make_shared<const TavuAudioPlayerAgentPlaylist>(std::move(definition), std::move(tracks));
}

/// Loads the part of a server's queue around `center`, or its beginning. Fails when that does not belong to the queue
/// with the `knownEntries`.
Async::Task<TrackFinder::Playlist> TrackFinder::GetWindowAsync(Definition definition, TavuClient::Pointer client,
                                                               std::optional<int> center, QString knownEntries,
                                                               std::stop_token token) {
    const auto window = co_await PlayQueueClient(client).GetPlayQueueAsync(definition.playQueueId, center,
                                                                           PlayQueueClient::Related::Exclude, token);
    audioControllerLog.Info("Scrolled PQ window. Received queue with {0} items", window->Children().size());
    if (!IsSameQueue(knownEntries, window->Children())) throw TavuException("The number is that of another queue now");
    const bool prefersCopies = Preferences::Current()->SyncPreferSyncedContentForPlayback();
    Tracks tracks;
    for (const auto& item : window->Children()) {
        const TavuAudioTrack track{item, GetAudioTag(*item)};
        const Track copy = prefersCopies ? co_await FindCopyAsync(track) : std::nullopt;
        Async::ThrowIfCanceled(token);
        tracks.push_back(copy.value_or(track));
    }
    co_return std::make_shared<const TavuAudioPlayerAgentPlaylist>(std::move(definition), std::move(tracks), window,
                                                                   center);
}

/// Loads another part of the queue of `known`. A request that fails is repeated once.
Async::Task<TrackFinder::Playlist> TrackFinder::GetPartAsync(Playlist known, Track center, std::stop_token token) {
    const Definition& definition = known->Definition();
    for (bool isLast : {false, true}) {
        const auto server = TavuServerManager::Current()->FindServer(definition.serverId);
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
            audioControllerLog.Warning("Asking again for the PQ window: {0}", failure.what());
        }
        reachability_->Doubt();
    }
    throw TavuException(
        QCoreApplication::translate("AudioPlayerController", "Failed fetching the PlayQueue from the server"));
}

/// The first or the last track of the queue. Servers cannot be asked for these, so part after part is loaded until the
/// end.
Async::Task<TavuAudioTrack> TrackFinder::GetOuterTrackAsync(Playlist part, Side side, std::stop_token token) {
    while (true) {
        const TavuAudioTrack outer = side == Side::First ? part->Playlist().front() : part->Playlist().back();
        part = co_await GetPartAsync(part, outer, token);
        if (outer == (side == Side::First ? part->Playlist().front() : part->Playlist().back())) co_return outer;
    }
}

}  // namespace Tavu
