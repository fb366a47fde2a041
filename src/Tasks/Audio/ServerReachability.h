#pragma once

#include <Foundation/Audio/TavuAudioPlaylist.h>
#include <Foundation/Process.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

/// Shared by the helpers of `AudioPlayerController`, whose lines have its tag.
inline constexpr TavuNet::Log audioControllerLog{"AudioPlayerController"};

/// Finds the servers of the music and checks whether they can be reached. Needs no request while the network has not
/// changed and the connection works. Main thread only.
class ServerReachability : public QObject, public Async::Object {
public:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    ServerReachability(Process& process, Async::Clock& clock);

    /// The server of a playlist, with the connection that the window used last; null when the server is not known.
    Async::Task<Server> EnsureActiveServerConnectionAsync(TavuAudioPlayerAgentPlaylistDefinition definition,
                                                          std::stop_token token);
    /// How long a server may be away: some seconds while the user waits for the music that he has asked for, and some
    /// minutes when music was playing by itself, since nobody may be there to start it again.
    enum class Patience { Seconds, Minutes };
    /// Whether the server can be reached. Keeps trying for this long.
    Async::Task<bool> WaitForServerConnectionAsync(Server server, std::stop_token token,
                                                   Patience patience = Patience::Seconds);
    /// The same for somebody who may have a copy: waits only some seconds for a silent server, and not for one that was
    /// away. The test goes on, so that the next call knows more.
    Async::Task<bool> AnswersSoonAsync(Server server, std::stop_token token);
    /// To be called after a failure: the next check then tests the connections again.
    void Doubt() { lastNetworkType_.reset(); }

private:
    Async::Task<bool> CheckServerConnectionAsync(Server server, std::stop_token token);

    Process& process_;
    Async::Clock& clock_;
    /// At the last check that has passed; none when the next check has to test the connections.
    std::optional<TavuNet::NetworkType> lastNetworkType_;
};

}  // namespace Tavu
