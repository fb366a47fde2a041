#pragma once

#include <Net/Devices/TavuPlayer.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/MediaType.h>
#include <Net/Model/TavuMedia.h>

namespace TavuNet {

enum class RepeatType;
struct TimelineDataContainer;

/// Commands another player, and asks what it plays. Every command is one request, and nothing is sent twice: it ends
/// when the player has taken the command, and fails with a `TavuException` when the player refuses or cannot be
/// reached.
///
/// Commands are numbered, and what a player tells of itself names the last one that it carried out. Who wants to know
/// when his own has its effect takes the number first:
///
///     const qint64 command = client->GetNextCommandId();
///     co_await client->SeekToAsync(90s, command);
///
/// Main thread only.
class RemoteControlClient : public Async::Object {
public:
    using Player = std::shared_ptr<TavuPlayer>;
    using Item = std::shared_ptr<TavuItem>;
    using Container = std::shared_ptr<TavuContainer>;
    using Time = std::chrono::duration<double, std::milli>;

    /// `nextCommandId` counts for the whole application. Without a media type a command goes to whatever the player
    /// plays.
    RemoteControlClient(Player player, std::optional<MediaType> mediaType, std::function<qint64()> nextCommandId,
                        std::chrono::milliseconds timeout)
        : player_(std::move(player)),
          mediaType_(mediaType),
          nextCommandId_(std::move(nextCommandId)),
          timeout_(timeout) {}

    const Player& GetPlayer() const { return player_; }
    qint64 GetNextCommandId() const { return nextCommandId_(); }

    // What plays.

    /// "play", "pause", "stop", "skipNext", "skipPrevious", "stepForward" or "stepBack".
    Async::Task<> SendPlaybackCommandAsync(const QString& command, qint64 commandId,
                                           const QueryStringBuilder& parameters = {});
    Async::Task<> SeekToAsync(Time offset, qint64 commandId);
    /// To the entry of the play queue with this key.
    Async::Task<> SkipToAsync(const QString& key, qint64 commandId);
    Async::Task<> SetShuffleAsync(bool isShuffled, qint64 commandId);
    Async::Task<> SetRepeatAsync(RepeatType repeat, qint64 commandId);
    /// `volume` is between 0 and 1.
    Async::Task<> SetVolumeAsync(double volume, qint64 commandId);
    /// For when somebody else has changed the queue that the player plays.
    Async::Task<> RefreshPlayQueueAsync(int playQueueId, qint64 commandId);

    // Something else. The player fetches it from its server, for which it gets a token that ends within the hour.

    /// Plays a container, mostly a play queue, from `item` on, or an item alone; each of the two may be null. `media`
    /// is the version of the item; null for whichever the player takes.
    Async::Task<> PlayMediaAsync(Container container, Item item, std::shared_ptr<TavuMedia> media, Time offset,
                                 qint64 commandId);
    Async::Task<> PlayMediaAsync(Container container, Item item, qint64 commandId) {
        return PlayMediaAsync(std::move(container), std::move(item), nullptr, {}, commandId);
    }

    // These number themselves, and answer with the number.

    /// Shows what there is to say about the item.
    Async::Task<qint64> MirrorDetailsAsync(Item item);

    // Timelines.

    /// For a while the player tells what it plays to our listener, which is at `port`.
    Async::Task<> SubscribeAsync(quint16 port, qint64 commandId);
    Async::Task<qint64> UnsubscribeAsync();
    /// What the player plays just now. With `includeMetadata` it describes its items, too, which then belong to
    /// `container`; null when nobody wants them.
    Async::Task<TimelineDataContainer> PollAsync(Container container, QueryStringBuilder parameters, qint64 commandId);

private:
    /// `command` is a section and a name: "playback/seekTo".
    Async::Task<TavuClient::Response> PerformRequestAsync(QString command, QueryStringBuilder parameters,
                                                          qint64 commandId, std::optional<MediaType> type);
    Async::Task<> SendCommandAsync(QString command, QueryStringBuilder parameters, qint64 commandId,
                                   std::optional<MediaType> type);
    Async::Task<qint64> SendCommandAsync(QString command, QueryStringBuilder parameters);

    const Player player_;
    const std::optional<MediaType> mediaType_;
    const std::function<qint64()> nextCommandId_;
    const std::chrono::milliseconds timeout_;
};

}  // namespace TavuNet
