#pragma once

#include "ServerReachability.h"

#include <Net/Http/TavuClient.h>

namespace Tavu {

/// Finds the tracks of a playlist: on its server, which sends long queues in part, and among the copies on this device.
/// Knows no player, and keeps nothing. Main thread only.
class TrackFinder : public Async::Object {
public:
    using Definition = TavuAudioPlayerAgentPlaylistDefinition;
    using Playlist = std::shared_ptr<const TavuAudioPlayerAgentPlaylist>;
    using Track = TavuAudioPlayerAgentPlaylist::Track;
    enum class Step { Next, ForcedNext, Previous };

    explicit TrackFinder(std::shared_ptr<ServerReachability> reachability) : reachability_(std::move(reachability)) {}

    /// What was chosen of `before`, which may be null, is taken from there. Null when it cannot be loaded: the log says
    /// why.
    Async::Task<Playlist> LoadAsync(Definition definition, Playlist before, std::stop_token token);
    /// What comes after or before `start`, in whichever part of the queue. None when there is none. Fails with a
    /// `TavuException` when its server does not give it.
    Async::Task<Track> FindAsync(Playlist playlist, Track start, Step step, std::stop_token token);
    /// The part of a long queue around this track. Null when its server does not give it.
    Async::Task<Playlist> CenterAsync(Playlist playlist, TavuAudioTrack track, std::stop_token token);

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
