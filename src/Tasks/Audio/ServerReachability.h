#pragma once

#include <Foundation/Audio/TavuAudioPlaylist.h>
#include <Foundation/Process.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

/// As in the log.
inline constexpr TavuNet::Log audioControllerLog{"AudioPlayerController"};

/// Knows the servers of the music, and whether they can be reached. On an unchanged network with a healthy connection
/// that takes no request. Main thread only.
class ServerReachability : public QObject, public Async::Object {
public:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    ServerReachability(Process& process, Async::Clock& clock);

    /// The server of a playlist, over the connection that the window had last; null when nobody knows it.
    Async::Task<Server> EnsureActiveServerConnectionAsync(TavuAudioPlayerAgentPlaylistDefinition definition,
                                                          std::stop_token token);
    /// Whether it can be reached. Gives it some seconds.
    Async::Task<bool> WaitForServerConnectionAsync(Server server, std::stop_token token);
    /// Something went wrong with it: the next question is asked anew.
    void Doubt() { lastNetworkType_.reset(); }

private:
    Async::Task<bool> CheckServerConnectionAsync(Server server, std::stop_token token);

    Process& process_;
    Async::Clock& clock_;
    std::optional<TavuNet::NetworkType> lastNetworkType_;  ///< at the last check
};

}  // namespace Tavu
