#include <Foundation/MediaDecision/PhotoQuality.h>
#include <Foundation/MediaDecision/VideoQuality.h>

#include <gtest/gtest.h>

using namespace Tavu;
using TavuNet::MediaResolution;

namespace {

using enum VideoQualitySetting;
constexpr std::nullopt_t none = std::nullopt;

std::vector<VideoQualitySetting> Available(MediaResolution resolution, std::optional<int> bitrate,
                                           std::optional<int> limit) {
    std::vector<VideoQualitySetting> ids;
    for (const auto& quality : VideoQuality::GetAvailableQualitiesAtOrBelow(resolution, bitrate, limit))
        ids.push_back(quality.id);
    return ids;
}

/// All qualities from `first` on.
std::vector<VideoQualitySetting> From(VideoQualitySetting first) {
    std::vector<VideoQualitySetting> ids;
    for (const VideoQuality& quality : VideoQuality::Qualities())
        if (!ids.empty() || quality.id == first) ids.push_back(quality.id);
    return ids;
}

std::vector<VideoQualitySetting> OriginalAnd(std::vector<VideoQualitySetting> others) {
    others.insert(others.begin(), Original);
    return others;
}

}  // namespace

TEST(VideoQuality, IsNearestToWhatAServerChose) {
    const auto nearest = [](MediaResolution size, std::optional<int> bitrate) {
        return VideoQuality::GetNearestSettingToSizeAndQuality(size, bitrate);
    };
    EXPECT_EQ(nearest({}, none), Original);
    EXPECT_EQ(nearest({1920, 1080}, none), Original);
    EXPECT_EQ(nearest({1920, 1080}, 5000), Q4Mbps720p);
    EXPECT_EQ(nearest({}, 5000), Q96kbps128p);
}

TEST(VideoQuality, IsNearestToStoredSettings) {
    const auto nearest = [](MediaResolution size, std::optional<int> quality, std::optional<int> bitrate) {
        return VideoQuality::GetNearestSettingToSizeAndQuality(size, quality, bitrate);
    };
    EXPECT_EQ(nearest({1280, 720}, 75, none), Q3Mbps720p);
    EXPECT_EQ(nearest({1920, 1080}, 99, 12000), Q12Mbps1080p);
    EXPECT_EQ(nearest({1920, 1080}, 60, 20000), Q8Mbps1080p);
    EXPECT_EQ(nearest({1920, 1080}, none, 20000), Original);
    EXPECT_EQ(nearest({}, 60, 20000), Original);
    EXPECT_EQ(nearest({1920, 1080}, 1, 1), Q96kbps128p);
}

TEST(VideoQuality, IsOfferedWhereItSavesSomething) {
    EXPECT_EQ(Available({1920, 1080}, 10000, none), OriginalAnd(From(Q8Mbps1080p)));
    EXPECT_EQ(Available({1920, 1080}, 10000, 4000), From(Q4Mbps720p));
    EXPECT_EQ(Available({1920, 800}, 10000, none), OriginalAnd(From(Q10Mbps1080p)));
    EXPECT_EQ(Available({1280, 720}, none, none), OriginalAnd(From(Q4Mbps720p)));
    EXPECT_EQ(Available({1280, 720}, none, 3000), From(Q3Mbps720p));
    EXPECT_EQ(Available({7680, 4320}, 90000, none), From(Original)) << "larger than all that a server converts to";

    EXPECT_EQ(Available({}, none, none), std::vector{Original});
    EXPECT_EQ(Available({}, 3000, 8000), From(Original));
    EXPECT_EQ(Available({}, 9000, 8000), From(Q8Mbps1080p));
}

TEST(PhotoQuality, FillsTheScreen) {
    const auto nearest = &PhotoQuality::GetNearestSettingToSizeAndQuality;
    EXPECT_EQ(nearest({1920, 1080}, 49), PhotoQualitySetting::Q1080p);
    EXPECT_EQ(nearest({3840, 2160}, 49), PhotoQualitySetting::Q2160p);
    EXPECT_EQ(nearest({800, 480}, 0), PhotoQualitySetting::Q480p);
    EXPECT_EQ(nearest({800, 480}, 49), PhotoQualitySetting::Q720p);
    EXPECT_EQ(nearest({}, 49), PhotoQualitySetting::Q2160p);
}
