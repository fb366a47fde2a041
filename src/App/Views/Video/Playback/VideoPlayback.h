#pragma once

#include <Foundation/MediaDecision/MediaChoice.h>
#include <Foundation/MediaDecision/PartPlaybackQuality.h>
#include <Net/Services/Timeouts.h>
#include <Net/Tracing/Log.h>

#include <QUrl>

namespace Tavu {

/// The name under which all code that plays videos writes to the log.
inline constexpr TavuNet::Log videoLog{"VideoPlayerFacet"};

/// How long, and at which interval, a failing server is asked again.
inline constexpr std::chrono::milliseconds RetryPeriod = TavuNet::Timeouts::ClientDefault;
inline constexpr std::chrono::milliseconds RetryInterval{1000};

/// A position in one version of an item. It counts from the beginning of a part, since the durations of the parts
/// before it may be wrong on the server.
struct VideoPlace {
    int mediaId = 0;
    int part = 0;
    std::chrono::milliseconds position{};
};

/// How much of a part is played at least when it is resumed at its very end.
inline constexpr std::chrono::milliseconds ShortestRemainder{5000};
/// Where to start a part that is resumed at `position`. A position behind the end is kept, because the duration may be
/// wrong.
inline std::chrono::milliseconds GetStartPosition(std::chrono::milliseconds position,
                                                  std::chrono::milliseconds duration) {
    const bool isAtEnd = position < duration && position > duration - ShortestRemainder;
    return isAtEnd ? std::max(duration - ShortestRemainder, {}) : position;
}

/// How long an item has to be watched until the other pages show its new place.
inline constexpr std::chrono::seconds ShortestView{60};
/// Whether only the credits are left, if anything.
inline bool IsWatchedAt(std::chrono::milliseconds position, std::chrono::milliseconds duration) {
    return duration.count() > 0 && position >= duration * 0.9;
}

/// How one part of a video is played, and from where.
struct PartPlaybackContext {
    using Time = std::chrono::milliseconds;

    const PartDecision& Decision() const { return *playback->decision; }

    std::shared_ptr<PartPlaybackQuality> playback;
    TavuNet::TavuClient::Pointer client;  ///< of the server that sends the part
    QUrl source;
    QString sessionId;    ///< of the server's conversion; empty for direct play
    Time duration{};      ///< as the server says, until the player knows it better
    Time streamOffset{};  ///< where in the part the stream begins, if it does not allow seeking
};

/// What plays after one start of the player: a version of an item, part after part.
struct VideoPlayback {
    using Time = std::chrono::milliseconds;

    PartPlaybackContext& Current() { return parts.at(std::size_t(current)); }
    const PartPlaybackContext& Current() const { return parts.at(std::size_t(current)); }
    bool IsLastPart() const { return current + 1 >= std::ssize(parts); }

    /// The duration of all parts together.
    Time Duration() const {
        Time sum{};
        for (const auto& part : parts) sum += part.duration;
        return sum;
    }
    bool IsWatchedAt(Time inPart) const { return Tavu::IsWatchedAt(ToPositionInItem(inPart), Duration()); }
    Time ToPositionInItem(Time inPart) const {
        for (int i = 0; i < current; ++i) inPart += parts[std::size_t(i)].duration;
        return inPart;
    }
    /// The part at a position in the item; none behind the end.
    std::optional<VideoPlace> Find(Time inItem) const {
        for (int part = 0; part < std::ssize(parts); ++part) {
            const Time duration = parts[std::size_t(part)].duration;
            if (inItem < duration) return VideoPlace{choice.media->Id(), part, inItem};
            inItem -= duration;
        }
        return {};
    }

    MediaChoice choice;
    std::vector<PartPlaybackContext> parts;
    int current = 0;
    Time startPosition{};     ///< in the current part
    bool isReported = false;  ///< the usage metrics know that it began
};

}  // namespace Tavu
