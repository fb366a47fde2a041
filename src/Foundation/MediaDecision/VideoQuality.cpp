#include "VideoQuality.h"

#include <algorithm>
#include <array>

namespace Tavu {

using TavuNet::MediaResolution;

namespace {

constexpr auto videoQualities = [] {
    using enum VideoQualitySetting;
    return std::to_array<VideoQuality>({
        {Original, QT_TRANSLATE_NOOP("QObject", "Original"), {}, 99, {}},
        {Q30Mbps4k, "30Mbps 4K", {4096, 2160}, 99, 30000},
        {Q20Mbps1080p, "20Mbps 1080p", {1920, 1080}, 99, 20000},
        {Q12Mbps1080p, "12Mbps 1080p", {1920, 1080}, 90, 12000},
        {Q10Mbps1080p, "10Mbps 1080p", {1920, 1080}, 75, 10000},
        {Q8Mbps1080p, "8Mbps 1080p", {1920, 1080}, 60, 8000},
        {Q4Mbps720p, "4Mbps 720p", {1280, 720}, 99, 4000},
        {Q3Mbps720p, "3Mbps 720p", {1280, 720}, 75, 3000},
        {Q2Mbps720p, "2Mbps 720p", {1280, 720}, 60, 2000},
        {Q1500Mbps720p, "1.5Mbps 720p", {1280, 720}, 60, 1500},
        {Q1Mbps480p, "1Mbps 480p", {854, 480}, 60, 1000},
        {Q720Kbps480p, "720kbps 480p", {854, 480}, 60, 720},
        {Q512Kbps320p, "512kbps", {576, 320}, 40, 512},
        {Q320Kbps240p, "320kbps", {420, 240}, 30, 320},
        {Q96kbps128p, "96Kbps", {220, 128}, 20, 96},
    });
}();

/// The best quality within all limits; if there is none, the lowest.
VideoQualitySetting Nearest(const MediaResolution& size, int quality, std::optional<int> bitrate) {
    const int lines = size.ToVideoResolution().value_or(0);
    const auto fits = [&](const VideoQuality& entry) {
        return entry.resolution.ToVideoResolution().value_or(0) <= lines && entry.quality <= quality &&
               (!bitrate || (entry.bitrate && *entry.bitrate <= *bitrate));
    };
    const auto found = std::ranges::find_if(videoQualities, fits);
    return found == videoQualities.end() ? videoQualities.back().id : found->id;
}

/// The smallest size in the table that still covers `original`; unset when none does.
MediaResolution Padded(const MediaResolution& original) {
    MediaResolution padded;
    for (const VideoQuality& entry : videoQualities)
        if (entry.resolution.HasValue() && !(entry.resolution < original)) padded = entry.resolution;
    return padded;
}

}  // namespace

std::span<const VideoQuality> VideoQuality::Qualities() { return videoQualities; }

const VideoQuality* VideoQuality::Find(VideoQualitySetting id) {
    const auto found = std::ranges::find(videoQualities, id, &VideoQuality::id);
    return found == videoQualities.end() ? nullptr : found;
}

VideoQualitySetting VideoQuality::GetNearestSettingToSizeAndQuality(const MediaResolution& size,
                                                                    std::optional<int> bitrate) {
    return bitrate || size.HasValue() ? Nearest(size, 100, bitrate) : VideoQualitySetting::Original;
}

VideoQualitySetting VideoQuality::GetNearestSettingToSizeAndQuality(const MediaResolution& size,
                                                                    std::optional<int> quality,
                                                                    std::optional<int> bitrate) {
    return quality && size.HasValue() ? Nearest(size, *quality, bitrate) : VideoQualitySetting::Original;
}

std::vector<VideoQuality> VideoQuality::GetAvailableQualitiesAtOrBelow(const MediaResolution& originalResolution,
                                                                       std::optional<int> originalBitrate,
                                                                       std::optional<int> maxVideoBitrate) {
    if (!originalResolution.HasValue()) {
        if (!maxVideoBitrate) return {videoQualities.front()};
        const auto isTooMuch = [&](const VideoQuality& entry) {
            return entry.bitrate.value_or(originalBitrate.value_or(*maxVideoBitrate)) > *maxVideoBitrate;
        };
        return {std::ranges::find_if_not(videoQualities, isTooMuch), videoQualities.end()};
    }

    const MediaResolution padded = Padded(originalResolution);
    const std::optional<int> limit = maxVideoBitrate ? maxVideoBitrate : originalBitrate;
    const auto isAvailable = [&](const VideoQuality& entry) {
        const MediaResolution& resolution = entry.resolution.HasValue() ? entry.resolution : originalResolution;
        const std::optional<int> bitrate = entry.bitrate ? entry.bitrate : originalBitrate;
        if (padded.HasValue() && resolution > padded) return false;
        if (!bitrate) return !limit;
        const bool isTheOriginalAgain =
            entry.id != VideoQualitySetting::Original && bitrate == originalBitrate && resolution == originalResolution;
        return !isTheOriginalAgain && *bitrate <= originalBitrate.value_or(*bitrate) &&
               *bitrate <= limit.value_or(*bitrate);
    };
    std::vector<VideoQuality> available;
    std::ranges::copy_if(videoQualities, std::back_inserter(available), isAvailable);
    return available;
}

}  // namespace Tavu
