#pragma once

#include <Async/Task.h>
#include <Net/Model/MediaType.h>

#include <chrono>
#include <optional>

class QString;

namespace TavuNet {
class TavuContainer;
class TavuItem;
enum class RepeatType;
}  // namespace TavuNet

namespace Tavu {

enum class ShuffleType { Toggle = -1, Off = 0, On = 1 };

/// Takes the commands that do not come from the controls of a page: those of other devices, media keys and game pads.
/// The page that the user is on is one, if it wants any:
/// `dynamic_cast<IRemoteControlTarget*>(PageNavigation::Current())`.
///
/// A task ends when the command has been carried out. It fails with a `TavuErrorException` when that is impossible now;
/// `RemoteControlError` has the reasons. Main thread only.
class IRemoteControlTarget {
public:
    using Container = std::shared_ptr<TavuNet::TavuContainer>;
    using Item = std::shared_ptr<TavuNet::TavuItem>;
    using Time = std::chrono::milliseconds;
    /// Which player is meant; none for the one that comes first here, `All` for every one.
    using Type = std::optional<TavuNet::MediaType>;

    virtual ~IRemoteControlTarget() = default;

    // Something else is to be played or shown. `current` is the item of the container to begin with.

    virtual Async::Task<> PlayQueueAsync(Container container, Item current, std::optional<int> mediaIndex,
                                         std::optional<Time> offset) = 0;
    virtual Async::Task<> PlayVideoAsync(Container container, Item item, std::optional<int> mediaIndex,
                                         std::optional<Time> offset) = 0;
    virtual Async::Task<> PlayMusicAsync(Container container, Item current, std::optional<Time> offset) = 0;
    virtual Async::Task<> DisplayPhotosAsync(Container container, Item current) = 0;
    virtual Async::Task<> ShowDetailsAsync(Item item) = 0;

    // What plays.

    /// `origin` is for the usage metrics.
    virtual Async::Task<> PlayAsync(Type type, QString origin) = 0;
    virtual Async::Task<> PauseAsync(Type type) = 0;
    virtual Async::Task<> TogglePlayPauseAsync() = 0;
    virtual Async::Task<> StopAsync(Type type) = 0;
    virtual Async::Task<> SkipNextAsync(Type type) = 0;
    virtual Async::Task<> SkipPreviousAsync(Type type) = 0;
    /// To the entry of the play queue with this key.
    virtual Async::Task<> SkipToAsync(QString key, Type type) = 0;
    virtual Async::Task<> StepForwardAsync(Type type) = 0;
    virtual Async::Task<> StepBackAsync(Type type) = 0;
    virtual Async::Task<> FastForwardAsync() = 0;
    virtual Async::Task<> RewindAsync() = 0;
    virtual Async::Task<> SeekToAsync(Time offset, Type type) = 0;
    /// `level` is between 0 and 1.
    virtual Async::Task<> SetVolumeAsync(double level, Type type) = 0;
    virtual Async::Task<> SetShuffleAsync(ShuffleType shuffle, Type type) = 0;
    virtual Async::Task<> SetRepeatAsync(TavuNet::RepeatType repeat, Type type) = 0;
    /// Those that are none stay as they are.
    virtual Async::Task<> SetStreamIdsAsync(std::optional<int> videoStreamId, std::optional<int> audioStreamId,
                                            std::optional<int> subtitleStreamId, Type type) = 0;

    // Pages.

    virtual Async::Task<> BackAsync() = 0;
    virtual Async::Task<> HomeAsync() = 0;
    virtual Async::Task<> MusicAsync() = 0;
    virtual Async::Task<> ChannelUpAsync() = 0;
    virtual Async::Task<> ChannelDownAsync() = 0;
};

}  // namespace Tavu
