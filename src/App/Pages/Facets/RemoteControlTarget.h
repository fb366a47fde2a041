#pragma once

#include "OrderRules.h"

#include <Foundation/Pages/IPageBase.h>
#include <Foundation/Pages/IRemoteControlTarget.h>
#include <Foundation/Pages/ITimelineDataGenerator.h>

namespace Tavu {

/// What every page does for those who control this device with another one or with a media key, and what it tells them.
/// Playback belongs to the music player, whatever the user looks at; a page that plays something itself says what it
/// can do, and is an `IMediaTimelineDataGenerator`. Main thread only.
class RemoteControlTarget : public IPageBase, public IRemoteControlTarget, public ITimelineDataGenerator {
public:
    using PlayerType = IRemoteControlTarget::Type;  // a page has a type of its own

    Async::Task<> PlayQueueAsync(Container container, Item current, TavuNet::MediaType type,
                                 std::optional<int> mediaIndex, std::optional<Time> offset) override;
    Async::Task<> PlayVideoAsync(Container container, Item item, std::optional<int> mediaIndex,
                                 std::optional<Time> offset) override;
    Async::Task<> PlayMusicAsync(Container container, Item current, std::optional<Time> offset) override;
    Async::Task<> DisplayPhotosAsync(Container container, Item current) override;
    Async::Task<> ShowDetailsAsync(Item item) override;

    Async::Task<> ObeyAsync(PlayerOrder::Any order, PlayerType type) final;

    Async::Task<> BackAsync() override;
    Async::Task<> HomeAsync() override;
    Async::Task<> MusicAsync() override;

    TavuNet::TimelineDataContainer GetTimelineData(TimelineDataTargets targets) override;

    /// Which orders it takes, as things are now.
    virtual OrderRules Rules() const { return {}; }
    /// One of those.
    virtual Async::Task<> ObeyItselfAsync(PlayerOrder::Any order);
};

}  // namespace Tavu
