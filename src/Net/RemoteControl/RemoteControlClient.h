#pragma once

#include <Net/Devices/TavuPlayer.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/MediaType.h>
#include <Net/Model/TavuMedia.h>

namespace TavuNet {

enum class RepeatType;
struct TimelineDataContainer;

/// Controls another player, and asks what it plays. Every command is one request and is never repeated: it ends when
/// the player has accepted the command, and fails with a `TavuException` when the player refuses or cannot be reached.
///
/// Commands are numbered, and a player's timelines name the last one that it carried out. To recognise when a command
/// has taken effect, take its number first:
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

    /// `nextCommandId` counts for the whole application. Without a media type, commands apply to whatever is playing.
    RemoteControlClient(Player player, std::optional<MediaType> mediaType, std::function<qint64()> nextCommandId,
                        std::chrono::milliseconds timeout)
        : player_(std::move(player)),
          mediaType_(mediaType),
          nextCommandId_(std::move(nextCommandId)),
          timeout_(timeout) {}

    const Player& GetPlayer() const { return player_; }
    qint64 GetNextCommandId() const { return nextCommandId_(); }

    // Commands for what is playing.

    /// "play", "pause", "stop", "skipNext", "skipPrevious", "stepForward" or "stepBack".
    Async::Task<> SendPlaybackCommandAsync(const QString& command, qint64 commandId,
                                           const QueryStringBuilder& parameters = {});
    Async::Task<> SeekToAsync(Time offset, qint64 commandId);
    /// Skips to the entry of the play queue with this key.
    Async::Task<> SkipToAsync(const QString& key, qint64 commandId);
    Async::Task<> SetShuffleAsync(bool isShuffled, qint64 commandId);
    Async::Task<> SetRepeatAsync(RepeatType repeat, qint64 commandId);
    /// `volume` is between 0 and 1.
    Async::Task<> SetVolumeAsync(double volume, qint64 commandId);
    /// Makes the player reload its play queue, which has been changed elsewhere.
    Async::Task<> RefreshPlayQueueAsync(int playQueueId, qint64 commandId);

    // Playing something else. The player fetches it from its server, with a token that expires within the hour.

    /// How long a player may take to start. It answers only when it has got the media from its server, where a disk may
    /// have to wake up first.
    static constexpr std::chrono::seconds LongestStart{30};

    /// Says what to play: a container, mostly a play queue, from `item` on, or an item alone; each of the two may be
    /// null. `media` is the version of the item; null lets the player choose. Gets a token from the server of the
    /// media, which may take a while.
    Async::Task<QueryStringBuilder> DescribeMediaAsync(Container container, Item item, std::shared_ptr<TavuMedia> media,
                                                       Time offset);
    /// Plays what was described. Take the command's number only now: the player may have got others meanwhile.
    Async::Task<> PlayMediaAsync(QueryStringBuilder media, qint64 commandId, std::stop_token token);
    Async::Task<> PlayMediaAsync(Container container, Item item, qint64 commandId);

    // Commands that return a `qint64` take the next number themselves, and return it.

    /// Makes the player show the item's details.
    Async::Task<qint64> MirrorDetailsAsync(Item item);

    // Timelines.

    /// Makes the player send its timelines to our HTTP server at `port`, for a limited time.
    Async::Task<> SubscribeAsync(quint16 port, qint64 commandId);
    Async::Task<qint64> UnsubscribeAsync();
    /// The player's present timelines. With the parameter `includeMetadata` they contain their items, too, which then
    /// belong to `container`; null leaves the items out.
    Async::Task<TimelineDataContainer> PollAsync(Container container, QueryStringBuilder parameters, qint64 commandId);

private:
    /// `command` is a section and a name: "playback/seekTo".
    Async::Task<TavuClient::Response> PerformRequestAsync(QString command, QueryStringBuilder parameters,
                                                          qint64 commandId, std::optional<MediaType> type,
                                                          std::chrono::milliseconds timeout,
                                                          std::stop_token token = {});
    Async::Task<> SendCommandAsync(QString command, QueryStringBuilder parameters, qint64 commandId,
                                   std::optional<MediaType> type);
    Async::Task<qint64> SendCommandAsync(QString command, QueryStringBuilder parameters);

    const Player player_;
    const std::optional<MediaType> mediaType_;
    const std::function<qint64()> nextCommandId_;
    const std::chrono::milliseconds timeout_;
};

}  // namespace TavuNet
