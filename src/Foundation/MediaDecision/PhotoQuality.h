#pragma once

#include <Net/Model/MediaResolution.h>

#include <span>

namespace Tavu {

/// The numbers are stored in the preferences.
enum class PhotoQualitySetting { Unknown = 0, Q480p = 1, Q720p = 2, Q1080p = 3, Q2160p = 4 };

/// A quality that a server can convert photos to.
struct PhotoQuality {
    PhotoQualitySetting id;
    const char* name;  ///< for users, who see `QObject::tr(name)`
    TavuNet::MediaResolution resolution;
    int quality;  ///< in percent

    bool operator==(const PhotoQuality& other) const { return id == other.id; }

    /// All of them, the best first.
    static std::span<const PhotoQuality> Qualities();

    /// The lowest quality that fills a screen of this size.
    static PhotoQualitySetting GetNearestSettingToSizeAndQuality(const TavuNet::MediaResolution& size,
                                                                 std::optional<int> quality);
};

}  // namespace Tavu
