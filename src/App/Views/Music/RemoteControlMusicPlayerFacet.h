#pragma once

#include "MusicPlayer.h"

#include <App/Pages/Playback/MediaWidget.h>
#include <App/Pages/Playback/RemotePlayback.h>

namespace Tavu {

class RemotePlayQueueManager;

/// The music of the player that the user controls, whatever page is open. Shows that player's state in `DataSource`,
/// and sends it the user's orders. Main thread only.
class RemoteControlMusicPlayerFacet : public MusicPlayer {
    Q_OBJECT
public:
    /// `queues` lives longer.
    explicit RemoteControlMusicPlayerFacet(RemotePlayQueueManager& queues);

    /// Follows the player that the last run has controlled, if any.
    Async::Task<> LoadStateAsync() override;

    Async::Task<> ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter) override;

    bool IsPlaying() const override { return playback_ && playback_->IsPlaying(); }
    /// The player plays, or was told to.
    bool IsWanted() const { return playback_ && (playback_->IsPlaying() || playback_->IsStarting()); }
    /// Whether this device has sent the player the music that it plays.
    bool HasSentMusic() const { return playback_ && playback_->HasSentMedia(); }
    void SetMuted(bool isMuted) override;

    TavuNet::TimelineData GetMediaTimelineData(TimelineDataTargets targets) const override;

    /// The user controls another player now, or none.
    void FollowPlayer();

private:
    /// `Play` starts the queue again when the player has stopped.
    void CarryOut(const PlayerOrder::Any& order) override;
    void ShowQueue();
    void ShowState();
    void ShowFailure();
    void ShowOnDesktop();

    RemotePlayQueueManager& queues_;
    std::shared_ptr<RemotePlayback> playback_;  ///< null while this device plays itself
    std::shared_ptr<MediaWidget> widget_;       ///< while the player has music or a video open
};

}  // namespace Tavu
