#pragma once

#include "ServerReachability.h"

#include <Net/Http/TavuClient.h>

namespace Tavu {

/// Finds the tracks of a playlist: on its server, which sends long queues in parts, and among the downloaded copies.
/// Independent of the player, and without state. Main thread only.
class TrackFinder : public Async::Object {
public:
    using Definition = TavuAudioPlayerAgentPlaylistDefinition;
    using Playlist = std::shared_ptr<const TavuAudioPlayerAgentPlaylist>;
    using Track = TavuAudioPlayerAgentPlaylist::Track;
    enum class Step { Next, ForcedNext, Previous };

    explicit TrackFinder(std::shared_ptr<ServerReachability> reachability) : reachability_(std::move(reachability)) {}

    /// Selected tracks are taken from `before` if it has them; it may be null. Null when the playlist cannot be loaded,
    /// which is logged.
    Async::Task<Playlist> LoadAsync(Definition definition, Playlist before, std::stop_token token);
    /// The track after or before `start`, in whatever part of the queue. None when there is none. Fails with a
    /// `TavuException` when the server does not send the queue.
    Async::Task<Track> FindAsync(Playlist playlist, Track start, Step step, std::stop_token token);
    /// The part of a long queue around this track. Null when the server does not send it.
    Async::Task<Playlist> CenterAsync(Playlist playlist, TavuAudioTrack track, std::stop_token token);
    /// The same entry of the queue with the copy on this device. None when there is no whole copy.
    static Async::Task<Track> FindCopyAsync(TavuAudioTrack track);

private:
    using Client = TavuNet::TavuClient::Pointer;
    using Neighbour = TavuAudioPlayerAgentPlaylist::Neighbour;
    using Tracks = TavuAudioPlayerAgentPlaylist::Tracks;
    enum class Side { First, Last };

    Async::Task<Playlist> GetLocalPlaylistAsync(Definition definition, Playlist before, Client client,
                                                std::stop_token token);
    Async::Task<Playlist> GetWindowAsync(Definition definition, Client client, std::optional<int> center,
                                         QString knownEntries, std::stop_token token);
    Async::Task<Playlist> GetPartAsync(Playlist known, Track center, std::stop_token token);
    Async::Task<TavuAudioTrack> GetOuterTrackAsync(Playlist part, Side side, std::stop_token token);

    const std::shared_ptr<ServerReachability> reachability_;
};

}  // namespace Tavu
