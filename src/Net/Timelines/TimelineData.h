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

/// What a player says of one kind of media: what it plays, where it is in it, from which server it comes, and which
/// commands it takes. Plain data; whoever does not know something leaves it out.
struct TimelineData {
    using Time = std::chrono::milliseconds;

    struct Range {
        Time begin{};
        Time end{};

        bool operator==(const Range&) const = default;
    };

    /// The beginning of the timeline for an item that plays here: what it is, and the server that it comes from. Null
    /// gives an empty timeline. For the item's thread.
    static TimelineData FromItem(const std::shared_ptr<TavuItem>& item);

    bool isOffline = false;           ///< it was played without a network, and is reported later
    std::optional<qint64> updatedAt;  ///< when, for such a one
    std::shared_ptr<TavuItem> item;   ///< null when only its key is known

    // The item.
    QString key;
    QString identifier;  ///< of the library that it belongs to
    QString guid;
    QString ratingKey;
    QString url;

    // What it is played from.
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
    QString token;  ///< with which others may fetch the item, too

    // What the player has to say.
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

    /// The user can get at the item himself, because he has a token or knows the server. Any thread.
    bool IsAccessible() const;

    // For media servers, as the parameters of a request.

    void ToTimelineParameters(QueryStringBuilder& parameters) const;
    /// None when one of them makes no sense.
    static std::optional<TimelineData> FromTimelineParameters(const QueryStringBuilder& parameters);
};

/// All that one player says of itself at one moment.
struct TimelineDataContainer {
    static constexpr std::array SupportedMediaTypes{MediaType::Video, MediaType::Music, MediaType::Photo};

    std::optional<PlayerLocation> location;
    std::optional<qint64> commandId;   ///< of the last command that the player carried out
    std::optional<bool> disconnected;  ///< whoever reads this is no longer told
    std::optional<TimelineData> video;
    std::optional<TimelineData> music;
    std::optional<TimelineData> photo;

    /// Fails with a `std::out_of_range` for what has no timeline.
    std::optional<TimelineData>& GetTimeline(MediaType mediaType);
    const std::optional<TimelineData>& GetTimeline(MediaType mediaType) const;

    /// Something else plays, or it has begun or ceased to play. Positions change all the time and do not count.
    bool HasStateChanged(const TimelineDataContainer& previous) const;
    /// The one timeline that media servers hear of; none without any.
    std::optional<TimelineData> ToServerTimelineData() const;

    // For other players and controllers, as XML.

    struct XmlOptions {
        bool isSecure = false;  ///< nobody else can read it, so tokens may be in it
        bool includeMetadata = false;
    };
    /// Fails with an `XmlException` for a text that XML cannot hold.
    QByteArray ToXml(XmlOptions options) const;
    /// Fails with an `XmlException`, or a `TavuException` for an unknown kind of item. The items belong to `container`;
    /// without one they are left out.
    static TimelineDataContainer FromXml(QByteArray text, const TavuContainer* container = nullptr);
};

}  // namespace TavuNet
