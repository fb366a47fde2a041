#include "PhotoQuality.h"

#include <ranges>

namespace Tavu {

namespace {

constexpr PhotoQuality photoQualities[] = {
    {PhotoQualitySetting::Q2160p, QT_TRANSLATE_NOOP("QObject", "Highest"), {3840, 2160}, 99},
    {PhotoQualitySetting::Q1080p, QT_TRANSLATE_NOOP("QObject", "High"), {1920, 1080}, 74},
    {PhotoQualitySetting::Q720p, QT_TRANSLATE_NOOP("QObject", "Medium"), {1280, 720}, 49},
    {PhotoQualitySetting::Q480p, QT_TRANSLATE_NOOP("QObject", "Low"), {720, 480}, 24},
};

}  // namespace

std::span<const PhotoQuality> PhotoQuality::Qualities() { return photoQualities; }

PhotoQualitySetting PhotoQuality::GetNearestSettingToSizeAndQuality(const TavuNet::MediaResolution& size,
                                                                    std::optional<int> quality) {
    if (!size.HasValue()) return PhotoQualitySetting::Q2160p;
    for (const PhotoQuality& entry : std::views::reverse(photoQualities))
        if (entry.quality >= quality.value_or(0) && entry.resolution.ToVideoResolution() >= size.ToVideoResolution())
            return entry.id;
    return PhotoQualitySetting::Q2160p;
}

}  // namespace Tavu
