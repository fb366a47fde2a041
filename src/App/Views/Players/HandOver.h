#pragma once

#include <Async/Completion.h>
#include <Foundation/Events/EventManager.h>

namespace Tavu {

class MusicPlayer;
class RemoteControlMusicPlayerFacet;

/// What plays moves with the user when he selects another player, and comes back when he leaves it: first the music,
/// then what the page shows. He is asked once. The deferral of a change is kept until all has its place, so that the
/// next change finds it there. Main thread only.
class HandOver : public QObject, public Async::Object {
public:
    /// The music of this device, and that of the player which the user controls.
    HandOver(std::shared_ptr<MusicPlayer> music, std::shared_ptr<RemoteControlMusicPlayerFacet> remoteMusic);

private:
    using Player = EventManager::Player;

    void OnSelectedPlayerChanged(const Player& oldPlayer, const Player& newPlayer, const Async::Deferral& deferral);
    void HandOverTo(const Player& player, const Async::Deferral& deferral);
    Async::Task<> ResumeIfLostAsync(Async::Task<> handOver, std::stop_token selection);

    const std::shared_ptr<MusicPlayer> music_;
    const std::shared_ptr<RemoteControlMusicPlayerFacet> remoteMusic_;
};

}  // namespace Tavu
