#pragma once

#include <Async/Completion.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/PlayQueues/CreatePlayQueueParameters.h>

namespace Tavu {

class MusicPlayer;
class RemoteControlMusicPlayerFacet;

/// Moves playback to another player when the user selects it, and back to this device when the user leaves it: first
/// the music, then what the page plays. The user is asked only once. The deferral of a selection is kept until playback
/// has moved, so that the next selection finds it there. What is still on its way when the application closes moves
/// no further. Main thread only.
class HandOver : public QObject, public Async::Object {
public:
    /// `music` plays on this device, `remoteMusic` on the player that the user controls.
    HandOver(std::shared_ptr<MusicPlayer> music, std::shared_ptr<RemoteControlMusicPlayerFacet> remoteMusic);

private:
    using Player = EventManager::Player;

    void OnSelectedPlayerChanged(const Player& oldPlayer, const Player& newPlayer, const Async::Deferral& deferral);
    void HandOverTo(const Player& player, const Async::Deferral& deferral);
    Async::Task<> ResumeUnlessTakenOverAsync(Async::Task<bool> handOver, PlayQueuePageNavigationParams music,
                                             TavuNet::MediaType last, std::stop_token selection);
    Async::Task<bool> HasMusicGivenWayAsync(TavuNet::MediaType last, std::stop_token selection);
    Async::Task<> ContinueMusicHereAsync(PlayQueuePageNavigationParams music, std::stop_token selection);

    const std::shared_ptr<MusicPlayer> music_;
    const std::shared_ptr<RemoteControlMusicPlayerFacet> remoteMusic_;
};

}  // namespace Tavu
