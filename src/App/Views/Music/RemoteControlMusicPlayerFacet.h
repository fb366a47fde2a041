#pragma once

#include "MusicPlayer.h"

#include <App/Pages/Facets/MediaWidget.h>
#include <App/Views/Players/RemotePlayback.h>
#include <Foundation/Events/EventManager.h>

namespace Tavu {

class RemotePlayQueueManager;

/// The music of the player that the user controls, on whatever page he is. Shows what it tells in `DataSource`, and
/// sends it what he wants. Main thread only.
class RemoteControlMusicPlayerFacet : public MusicPlayer {
    Q_OBJECT
public:
    /// `queues` lives longer.
    explicit RemoteControlMusicPlayerFacet(RemotePlayQueueManager& queues);

    /// Follows the player that the last run has controlled, if any.
    Async::Task<> LoadStateAsync() override;

    Async::Task<> ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter) override;

    bool IsPlaying() const override { return playback_ && playback_->IsPlaying(); }
    /// Begins anew when the player has stopped.
    void Play() override;
    void Pause() override;
    void Stop() override;
    void SkipNext() override;
    void SkipPrevious() override;
    void SkipTo(const QString& key) override;
    void StepForward() override;
    void StepBack() override;
    void SeekTo(Time position) override;
    void SetVolume(double volume) override;
    void SetMuted(bool isMuted) override;
    void SetShuffle(ShuffleType shuffle) override;
    void SetRepeat(TavuNet::RepeatType repeat) override;

    TavuNet::TimelineData GetMediaTimelineData(TimelineDataTargets targets) const override;

private:
    void FollowPlayer();
    void OnSelectedPlayerChanged(const EventManager::Player& oldPlayer, const EventManager::Player& newPlayer,
                                 const Async::Deferral& deferral);
    void ShowQueue();
    void ShowState();
    void ShowFailure();
    void ShowOnDesktop();

    RemotePlayQueueManager& queues_;
    std::shared_ptr<RemotePlayback> playback_;  ///< null while this device plays itself
    std::shared_ptr<MediaWidget> widget_;       ///< while there is music
};

}  // namespace Tavu
