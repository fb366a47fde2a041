#pragma once

#include <Foundation/Pages/IPageBase.h>
#include <Foundation/Pages/IRemoteControlTarget.h>
#include <Foundation/Pages/ITimelineDataGenerator.h>

namespace Tavu {

/// What every page does for those who control this device with another one or with a media key, and what it tells them.
/// Playback belongs to the music player, whatever the user looks at; a page that plays something itself overrides what
/// it can do, and is an `IMediaTimelineDataGenerator`. Main thread only.
class RemoteControlTarget : public IPageBase, public IRemoteControlTarget, public ITimelineDataGenerator {
public:
    using PlayerType = IRemoteControlTarget::Type;  // a page has a type of its own

    Async::Task<> PlayQueueAsync(Container container, Item current, std::optional<int> mediaIndex,
                                 std::optional<Time> offset) override;
    Async::Task<> PlayVideoAsync(Container container, Item item, std::optional<int> mediaIndex,
                                 std::optional<Time> offset) override;
    Async::Task<> PlayMusicAsync(Container container, Item current, std::optional<Time> offset) override;
    Async::Task<> DisplayPhotosAsync(Container container, Item current) override;
    Async::Task<> ShowDetailsAsync(Item item) override;

    Async::Task<> PlayAsync(PlayerType type, QString origin) override;
    Async::Task<> PauseAsync(PlayerType type) override;
    Async::Task<> TogglePlayPauseAsync() override;
    Async::Task<> StopAsync(PlayerType type) override;
    Async::Task<> SkipNextAsync(PlayerType type) override;
    Async::Task<> SkipPreviousAsync(PlayerType type) override;
    Async::Task<> SkipToAsync(QString key, PlayerType type) override;
    Async::Task<> StepForwardAsync(PlayerType type) override;
    Async::Task<> StepBackAsync(PlayerType type) override;
    Async::Task<> FastForwardAsync() override;
    Async::Task<> RewindAsync() override;
    Async::Task<> SeekToAsync(Time offset, PlayerType type) override;
    Async::Task<> SetVolumeAsync(double level, PlayerType type) override;
    Async::Task<> SetShuffleAsync(ShuffleType shuffle, PlayerType type) override;
    Async::Task<> SetRepeatAsync(TavuNet::RepeatType repeat, PlayerType type) override;
    Async::Task<> SetStreamIdsAsync(std::optional<int> videoStreamId, std::optional<int> audioStreamId,
                                    std::optional<int> subtitleStreamId, PlayerType type) override;

    Async::Task<> BackAsync() override;
    Async::Task<> HomeAsync() override;
    Async::Task<> MusicAsync() override;

    TavuNet::TimelineDataContainer GetTimelineData(TimelineDataTargets targets) override;
};

}  // namespace Tavu
