#include <Foundation/MediaDecision/StreamingTranscodeProtocol.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Model/TavuContainer.h>

#include <gtest/gtest.h>

using namespace Tavu;

TEST(DisplayTexts, ShowSizesAndRates) {
    const std::pair<qint64, const char*> sizes[] = {
        {0, "0 bytes"},   {1024, "1024 bytes"},    {1025, "1.0 KB"},
        {1280, "1.3 KB"}, {1 << 20, "1,024.0 KB"}, {5'368'709'120, "5.0 GB"},
    };
    for (const auto& [bytes, text] : sizes) EXPECT_EQ(ToFriendlyFileSize(bytes), text);

    const std::pair<std::optional<int>, const char*> bitrates[] = {
        {std::nullopt, ""}, {-5, "-5 kbps"}, {999, "999 kbps"}, {1000, "1.0 Mbps"}, {20'000, "20.0 Mbps"}};
    for (const auto& [bitrate, text] : bitrates) EXPECT_EQ(ToFriendlyBitrate(bitrate), text);
}

TEST(DisplayTexts, NameWhatServersAbbreviate) {
    EXPECT_EQ(ToFriendlyCodecName("h264"), "H.264");
    EXPECT_EQ(ToFriendlyCodecName("hevc"), "HEVC");
    EXPECT_EQ(ToFriendlyContainerName("mpegts"), "MPEG-2 TS");
    EXPECT_EQ(ToFriendlyContainerName("mkv"), "MKV");
    EXPECT_EQ(ToDirectPlayProtocol("hls"), StreamingTranscodeProtocol::HttpLiveStreaming);
    EXPECT_EQ(ToDirectPlayProtocol("HLS"), StreamingTranscodeProtocol::None);
}

TEST(DisplayTexts, CountItemsInWords) {
    using enum TavuSyncItemMetadataType;
    for (const auto& [type, name] : {std::pair(Photo, "Photo"), std::pair(Track, "Track"), std::pair(Clip, "Clip"),
                                     std::pair(Episode, "Episode"), std::pair(Movie, "Movie")}) {
        EXPECT_EQ(ToUnitString(type, 1), name);
        EXPECT_EQ(ToUnitString(type, 0), QString(name) + "s");
        EXPECT_EQ(ToUnitString(type, -1), QString(name) + "(s)");
    }
    EXPECT_EQ(ToUnitString(Unknown, 1), "");
}

TEST(DisplayTexts, MarkTracksByTheirAddress) {
    const TavuNet::TavuContainer album(nullptr, TavuNet::TavuItemType::AlbumDirectory, {});
    TavuNet::TavuItem track(album, TavuNet::TavuItemType::TrackItem);
    const QString address = '/' + QString(127, 'a');
    track.Set("key", address);
    EXPECT_EQ(GetAudioTag(track), "2245699cbc0e::" + address);
    track.Set("key", address + 'a');
    EXPECT_EQ(GetAudioTag(track).size(), 14 + 40) << "long ones by their SHA-1";
}

TEST(DisplayTexts, ListValuesForTheLog) {
    EXPECT_EQ(ToTraceString({{"a", "1"}, {"b", {}}}), "(a = 1, b)");
    EXPECT_EQ(ToTraceString({}), "()");
}
