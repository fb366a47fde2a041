#pragma once

#include "PlayerOrder.h"

#include <Async/Task.h>
#include <Net/Model/MediaType.h>

namespace TavuNet {
class TavuContainer;
class TavuItem;
}  // namespace TavuNet

namespace Tavu {

/// Handles commands that do not come from the controls of a page: those of other devices, media keys and game pads. The
/// page that the user is on may be such a target: `dynamic_cast<IRemoteControlTarget*>(PageNavigation::Current())`.
///
/// A task ends when the command has been carried out. It fails with a `TavuErrorException` when that is impossible now;
/// `RemoteControlError` has the reasons. Main thread only.
class IRemoteControlTarget {
public:
    using Container = std::shared_ptr<TavuNet::TavuContainer>;
    using Item = std::shared_ptr<TavuNet::TavuItem>;
    using Time = std::chrono::milliseconds;
    /// The player that a command is meant for; none for the first one here, `All` for every one.
    using Type = std::optional<TavuNet::MediaType>;

    virtual ~IRemoteControlTarget() = default;

    // These play or show something else. `current` is the item of the container to begin with.

    /// `type` is that of the queue: a queue of photos may contain clips.
    virtual Async::Task<> PlayQueueAsync(Container container, Item current, TavuNet::MediaType type,
                                         std::optional<int> mediaIndex, std::optional<Time> offset) = 0;
    virtual Async::Task<> PlayVideoAsync(Container container, Item item, std::optional<int> mediaIndex,
                                         std::optional<Time> offset) = 0;
    virtual Async::Task<> PlayMusicAsync(Container container, Item current, std::optional<Time> offset) = 0;
    virtual Async::Task<> DisplayPhotosAsync(Container container, Item current) = 0;
    virtual Async::Task<> ShowDetailsAsync(Item item) = 0;

    /// `type` is the player that the command is meant for.
    virtual Async::Task<> ObeyAsync(PlayerOrder::Any order, Type type) = 0;

    // Navigation.

    virtual Async::Task<> BackAsync() = 0;
    virtual Async::Task<> HomeAsync() = 0;
    virtual Async::Task<> MusicAsync() = 0;
    virtual Async::Task<> ChannelUpAsync() = 0;
    virtual Async::Task<> ChannelDownAsync() = 0;
};

}  // namespace Tavu
