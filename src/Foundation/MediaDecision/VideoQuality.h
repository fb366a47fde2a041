#pragma once

#include <Net/Model/MediaResolution.h>

#include <span>

namespace Tavu {

/// The numbers are stored in the preferences.
enum class VideoQualitySetting {
    Q96kbps128p = 1,
    Q320Kbps240p = 3,
    Q2Mbps720p = 6,
    Q3Mbps720p = 7,
    Q4Mbps720p = 8,
    Q8Mbps1080p = 9,
    Q10Mbps1080p = 10,
    Q12Mbps1080p = 11,
    Q20Mbps1080p = 12,
    Original = 13,
    Q512Kbps320p = 14,
    Q720Kbps480p = 15,
    Q1Mbps480p = 16,
    Q1500Mbps720p = 17,  ///< 1.5 Mbit/s
    Q30Mbps4k = 18,
};

/// A quality to which a server can convert videos, or the original quality.
struct VideoQuality {
    VideoQualitySetting id;
    const char* name;                     ///< for users, who see `QObject::tr(name)`
    TavuNet::MediaResolution resolution;  ///< unset for the original
    int quality;                          ///< as the server counts it, in percent
    std::optional<int> bitrate;           ///< kbit/s at most; none for the original

    bool operator==(const VideoQuality& other) const { return id == other.id; }

    /// All of them, the best first.
    static std::span<const VideoQuality> Qualities();
    /// Null for an unknown number.
    static const VideoQuality* Find(VideoQualitySetting id);

    /// The quality nearest to a server's decision.
    static VideoQualitySetting GetNearestSettingToSizeAndQuality(const TavuNet::MediaResolution& size,
                                                                 std::optional<int> bitrate);
    /// The quality nearest to stored media settings.
    static VideoQualitySetting GetNearestSettingToSizeAndQuality(const TavuNet::MediaResolution& size,
                                                                 std::optional<int> quality,
                                                                 std::optional<int> bitrate);

    /// The qualities to offer for a video: none that is larger or needs a higher bitrate than the original, or more
    /// than `maxVideoBitrate`.
    static std::vector<VideoQuality> GetAvailableQualitiesAtOrBelow(const TavuNet::MediaResolution& originalResolution,
                                                                    std::optional<int> originalBitrate,
                                                                    std::optional<int> maxVideoBitrate);
};

}  // namespace Tavu
