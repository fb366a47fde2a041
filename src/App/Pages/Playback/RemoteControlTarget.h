#pragma once

#include "OrderRules.h"

#include <Foundation/Pages/IPageBase.h>
#include <Foundation/Pages/IRemoteControlTarget.h>
#include <Foundation/Pages/ITimelineDataGenerator.h>

namespace Tavu {

class PageBase;

/// Lets other devices and media keys control this device, and reports what it plays. Every page derives from this
/// class. Playback orders go to the music player, whichever page is open; a page that plays something itself says in
/// `Rules` which orders it takes, and is an `IMediaTimelineDataGenerator`. Main thread only.
class RemoteControlTarget : public IPageBase, public IRemoteControlTarget, public ITimelineDataGenerator {
public:
    using PlayerType = IRemoteControlTarget::Type;  // pages have a function `Type`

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

    /// The orders that this page carries out itself at the moment.
    virtual OrderRules Rules() const { return {}; }
    /// Carries out one of the orders that `Rules` names.
    virtual Async::Task<> ObeyItselfAsync(PlayerOrder::Any order);

private:
    virtual PageBase& ThisPage() = 0;
};

}  // namespace Tavu
