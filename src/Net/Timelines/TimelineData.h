#pragma once

#include "RepeatType.h"

#include <Net/Http/QueryString.h>
#include <Net/Model/MediaType.h>

#include <QFlags>

#include <array>
#include <chrono>
#include <memory>
#include <optional>

namespace TavuNet {

class TavuContainer;
class TavuItem;

enum class TimelineState { Playing = 0, Paused = 1, Buffering = 2, Stopped = 3, Error = 4 };

/// What a player shows.
enum class PlayerLocation { Navigation = 0, FullScreenVideo = 1, FullScreenPhoto = 2, FullScreenMusic = 3 };

/// What a player lets others control at the moment.
enum class PlayerControl {
    Volume = 1,
    Shuffle = 2,
    Repeat = 4,
    AudioStream = 8,
    VideoStream = 16,
    SubtitleStream = 32,
    SkipPrevious = 64,
    SkipNext = 128,
    SeekTo = 256,
    StepBack = 512,
    StepForward = 1024,
    Stop = 2048,
    PlayPause = 4096,
};
Q_DECLARE_FLAGS(PlayerControllable, PlayerControl)
Q_DECLARE_OPERATORS_FOR_FLAGS(PlayerControllable)

/// A player's report about one kind of media: what it plays, the position, the server, and which commands it accepts.
/// Plain data; a player leaves out what it does not know.
struct TimelineData {
    using Time = std::chrono::milliseconds;

    struct Range {
        Time begin{};
        Time end{};

        bool operator==(const Range&) const = default;
    };

    /// A new timeline with the properties of `item` and its server, at the place where a video would go on. Null gives
    /// an empty timeline. Call it on the item's thread.
    static TimelineData FromItem(const std::shared_ptr<TavuItem>& item);

    bool isOffline = false;           ///< played without a network, and reported later
    std::optional<qint64> updatedAt;  ///< when an offline timeline was recorded
    std::shared_ptr<TavuItem> item;   ///< null when only its key is known

    // The item.
    QString key;
    QString identifier;  ///< of the library that the item belongs to
    QString guid;
    QString ratingKey;
    QString url;

    // The container that it is played from.
    QString containerKey;
    std::optional<int> playQueueId;
    std::optional<int> playQueueItemId;
    std::optional<int> playQueueVersion;

    std::optional<TimelineState> playState;
    std::optional<Time> position;
    std::optional<Time> duration;

    // The server.
    QString machineIdentifier;
    QString protocol;  ///< "http" when empty
    QString address;
    std::optional<int> port;
    QString token;  ///< a transient token, with which others may fetch the item

    // The player's state.
    QString status;
    std::optional<int> code;

    std::optional<int> videoStreamId;
    std::optional<int> audioStreamId;
    std::optional<int> subtitleStreamId;
    std::optional<MediaType> type;
    std::optional<MediaType> itemType;
    std::optional<int> mediaIndex;
    std::optional<int> partIndex;
    std::optional<int> partCount;
    std::optional<bool> continuing;  ///< another item follows
    std::optional<PlayerControllable> controllable;
    std::optional<Range> seekRange;
    std::optional<double> volume;  ///< from 0 to 1
    std::optional<bool> shuffle;
    std::optional<RepeatType> repeat;

    /// Whether this device can fetch the item: the timeline has a token for it, or the server is known. Any thread.
    bool IsAccessible() const;

    // For media servers, as the parameters of a request.

    void ToTimelineParameters(QueryStringBuilder& parameters) const;
    /// None when a parameter has an invalid value.
    static std::optional<TimelineData> FromTimelineParameters(const QueryStringBuilder& parameters);
};

/// All that a player reports at one moment.
struct TimelineDataContainer {
    static constexpr std::array SupportedMediaTypes{MediaType::Video, MediaType::Music, MediaType::Photo};

    std::optional<PlayerLocation> location;
    std::optional<qint64> commandId;   ///< of the last command that the player carried out
    std::optional<bool> disconnected;  ///< the receiver is no longer subscribed
    std::optional<TimelineData> video;
    std::optional<TimelineData> music;
    std::optional<TimelineData> photo;

    /// Fails with a `std::out_of_range` for a media type without a timeline.
    std::optional<TimelineData>& GetTimeline(MediaType mediaType);
    const std::optional<TimelineData>& GetTimeline(MediaType mediaType) const;

    /// Another item plays, or playback has begun, paused or ended. Positions change all the time and do not count.
    bool HasStateChanged(const TimelineDataContainer& previous) const;
    /// The one timeline that is reported to media servers; none when there is no timeline at all.
    std::optional<TimelineData> ToServerTimelineData() const;

    // For other players and controllers, as XML.

    struct XmlOptions {
        bool isSecure = false;  ///< the connection is encrypted, so tokens may be included
        bool includeMetadata = false;
    };
    /// Fails with an `XmlException` for a text that XML cannot hold.
    QByteArray ToXml(XmlOptions options) const;
    /// Fails with an `XmlException`, or with a `TavuException` for an unknown kind of item. The items belong to
    /// `container`; without one they are left out.
    static TimelineDataContainer FromXml(QByteArray text, const TavuContainer* container = nullptr);
};

}  // namespace TavuNet
