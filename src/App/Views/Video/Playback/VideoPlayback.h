#pragma once

#include <Foundation/MediaDecision/MediaChoice.h>
#include <Foundation/MediaDecision/PartPlaybackQuality.h>
#include <Net/Services/Timeouts.h>
#include <Net/Tracing/Log.h>

#include <QUrl>

namespace Tavu {

/// As the log calls whoever plays videos.
inline constexpr TavuNet::Log videoLog{"VideoPlayerFacet"};

/// How long, and how often, a server is asked again that fails.
inline constexpr std::chrono::milliseconds Patience = TavuNet::Timeouts::ClientDefault;
inline constexpr std::chrono::milliseconds PauseBetweenTries{1000};

/// A place in one version of an item. It counts from the beginning of a part, since servers may be wrong about how long
/// the parts before it are.
struct VideoPlace {
    int mediaId = 0;
    int part = 0;
    std::chrono::milliseconds position{};
};

/// Whoever resumes at the very end of a part wants to see that again.
inline constexpr std::chrono::milliseconds ShortestRest{5000};
/// Where a part begins that is to go on at `position`. One behind its end may be right, and the duration wrong.
inline std::chrono::milliseconds GetStartPosition(std::chrono::milliseconds position,
                                                  std::chrono::milliseconds duration) {
    const bool isAtEnd = position < duration && position > duration - ShortestRest;
    return isAtEnd ? std::max(duration - ShortestRest, {}) : position;
}

/// How one part of a video is played, and from where.
struct PartPlaybackContext {
    using Time = std::chrono::milliseconds;

    const PartDecision& Decision() const { return *playback->decision; }

    std::shared_ptr<PartPlaybackQuality> playback;
    TavuNet::TavuClient::Pointer client;  ///< of the server that sends it
    QUrl source;
    QString sessionId;    ///< under which a server converts it; empty when it plays as it is
    Time duration{};      ///< as the player knows it, and before that as the server does
    Time streamOffset{};  ///< where in the part a stream begins that nobody can seek in
};

/// What plays from one start of the player to the next: a version of an item, part after part.
struct VideoPlayback {
    using Time = std::chrono::milliseconds;

    PartPlaybackContext& Current() { return parts.at(std::size_t(current)); }
    const PartPlaybackContext& Current() const { return parts.at(std::size_t(current)); }
    bool IsLastPart() const { return current + 1 >= std::ssize(parts); }

    /// Of all parts together.
    Time Duration() const {
        Time sum{};
        for (const auto& part : parts) sum += part.duration;
        return sum;
    }
    /// Only the credits are left, if anything.
    bool IsWatchedAt(Time inPart) const { return Duration() > Time() && ToPositionInItem(inPart) >= Duration() * 0.9; }
    Time ToPositionInItem(Time inPart) const {
        for (int i = 0; i < current; ++i) inPart += parts[std::size_t(i)].duration;
        return inPart;
    }

    MediaChoice choice;
    std::vector<PartPlaybackContext> parts;
    int current = 0;
    Time startPosition{};     ///< in that part
    bool isReported = false;  ///< the usage metrics know that it began
};

}  // namespace Tavu
