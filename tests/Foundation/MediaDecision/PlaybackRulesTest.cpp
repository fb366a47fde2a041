#include "MediaDecisionTest.h"

using namespace Tavu;
using namespace TavuNet;

namespace {

struct PlaybackRulesTest : MediaDecisionTest {
    /// How the single part is played: "direct", or why not; then what the server has to convert of it.
    std::string How(const std::shared_ptr<TavuItem>& item) {
        const auto engine = Async::Make<MediaDecisionEngine>(item);
        if (item->IsVideoItem()) engine->videoQuality = *VideoQuality::Find(quality);
        engine->forceMediaDecision = force;
        const PartDecision decision = *Choose(engine).parts.at(0);
        if (decision.directPlay) return "direct, subtitles " + decision.subtitles.toStdString();
        const auto& info = decision.transcodeInfo.value();
        const QString video = info.remuxVideoGuess ? "copied" : info.transcodeVideoReason;
        const QString audio = info.remuxAudioGuess ? "copied" : info.transcodeAudioReason;
        return QStringList{info.transcodeReason, video, audio}.join(" | ").toStdString();
    }

    /// The same for a film in one part, from the attributes of its elements: "codec='h264'".
    std::string How(const QByteArray& container, const QByteArray& video, const QByteArray& audio,
                    const QByteArray& more = {}, const QByteArray& media = {}) {
        return How(Film("<Media id='1' " + media + "><Part id='2' container='" + container +
                        "' key='/library/parts/2/film'><Stream streamType='1' " + video + "/><Stream streamType='2' " +
                        audio + "/>" + more + "</Part></Media>"));
    }

    std::string HowTrack(const QByteArray& container, const QByteArray& audio) {
        return How(Item("<Track type='track' key='/library/metadata/9'><Media><Part container='" + container +
                        "'><Stream streamType='2' " + audio + "/></Part></Media></Track>"));
    }

    VideoQualitySetting quality = VideoQualitySetting::Original;
    ForceMediaDecisions force;
};

/// Only the reason against direct play.
std::string Why(const std::string& how) { return how.substr(0, how.find(" | ")); }

constexpr auto direct = "direct, subtitles none";
constexpr auto aac = "codec='aac' profile='lc'";

}  // namespace

TEST_F(PlaybackRulesTest, KnowWhatOurPlayerTakes) {
    EXPECT_EQ(How("mkv", "codec='hevc' width='3840' height='2160'", "codec='eac3'"), direct);
    EXPECT_EQ(How("mkv", "codec='h264' bitDepth='10'", aac),
              "H.264 video with a bit depth of 10 is not supported | H.264 video with a bit depth of 10 is not "
              "supported | copied");
    EXPECT_EQ(How("mkv", "codec='hevc' profile='rext'", "codec='dca'"),
              "The DTS audio codec cannot be Direct Played | The HEVC video codec cannot be Direct Streamed | The DTS "
              "audio codec cannot be Direct Streamed");
    EXPECT_EQ(How("webm", "codec='h264'", "codec='ac3'"),
              "The WEBM video container cannot be Direct Played | copied | copied");
    EXPECT_EQ(Why(How("mpegts", "codec='hevc'", aac)),
              "The MPEG-2 TS / HEVC / AAC video format cannot be Direct Played")
        << "each is known, but not together";
    EXPECT_EQ(Why(How("mkv", "codec='h264' headerCompression='1'", aac)),
              "The MKV container cannot be Direct Played when header compression is enabled");
    EXPECT_EQ(
        How("mp4", "codec='h264'", "codec='aac' samplingRate='96000'"),
        "The AAC codec cannot be Direct Played at sampling rates above 48kHz | copied | The AAC audio codec cannot "
        "be Direct Streamed at sampling rates above 48 kHz");
    EXPECT_EQ(Why(How("mp4", "codec='h264'", "codec='aac' profile='HE-AAC / LC'")),
              "The AAC codec with ‘HE-AAC / LC’ profile cannot be Direct Played");
    EXPECT_EQ(How("", "codec='h264'", aac), "The media has no container |  | ");
    EXPECT_EQ(Why(How("mp4", "codec='h264'", aac, {}, "protocol='rtmp'")), "The rtmp protocol cannot be Direct Played");
    EXPECT_EQ(Why(How("mp4", "codec='h264'", aac, {}, "protocol='dash'")), "The dash protocol cannot be Direct Played");
    EXPECT_EQ(HowTrack("mp4", "codec='alac'"), direct);
    for (const char* codec : {"vorbis", "opus"})
        EXPECT_EQ(HowTrack("ogg", QByteArray("codec='") + codec + "'"), direct) << codec;
    EXPECT_EQ(HowTrack("aiff", "codec='pcm'"), direct);
    EXPECT_EQ(HowTrack("mp4", "codec='vorbis'"), "The MP4 / VORBIS music format cannot be Direct Played |  | ");
}

TEST_F(PlaybackRulesTest, KeepToTheQualityThatTheUserWants) {
    quality = VideoQualitySetting::Q10Mbps1080p;
    EXPECT_EQ(How("mkv", "codec='h264' width='1920' height='1080' bitrate='10500'", aac), direct) << "a little more";
    EXPECT_EQ(How("mkv", "codec='h264' width='1920' height='1080' bitrate='11000'", aac),
              "The video’s bitrate (11.0 Mbps) is higher than the preferred bitrate (10.0 Mbps) | The video’s bitrate "
              "(11.0 Mbps) is higher than the preferred bitrate (10.0 Mbps) | copied");
    EXPECT_EQ(How("webm", "codec='h264' width='1920' height='1080' bitrate='10500'", aac),
              "The WEBM video container cannot be Direct Played | The video’s bitrate (10.5 Mbps) is higher than the "
              "preferred bitrate (10.0 Mbps) | copied")
        << "a copy needs it all";
    quality = VideoQualitySetting::Q4Mbps720p;
    EXPECT_EQ(Why(How("mkv", "codec='h264' width='1920' height='800'", aac)),
              "The video’s resolution (1920x800) is higher than the preferred resolution (1280x720)");
    EXPECT_EQ(How("mkv", "codec='h264' width='1900' height='700'", aac), direct) << "heights count";
    EXPECT_EQ(Why(How("mkv", "codec='h264'", aac)), "The video’s resolution is unknown");

    preferences->MusicTranscodeBitrate.Set(192);
    EXPECT_EQ(Why(HowTrack("mp3", "codec='mp3' bitrate='320'")),
              "The music’s bitrate (320 kbps) is higher than the preferred bitrate (192 kbps)");
    preferences->MusicTranscodeBitrate.Set(256);
    EXPECT_EQ(HowTrack("mp3", "codec='mp3' bitrate='320'"), direct);

    attic->ActiveConnection()->maxUploadBitrate = 4000;
    attic->ActiveConnection()->maxUploadBitrateReasonMessage = "The attic is slow";
    manager.Publish();
    quality = VideoQualitySetting::Original;
    EXPECT_EQ(How("mkv", "codec='h264' bitrate='3000'", aac, {}, "bitrate='5000'"),
              "The attic is slow | The attic is slow | The attic is slow");
}

TEST_F(PlaybackRulesTest, DecideAboutSubtitles) {
    const auto with = [this](const QByteArray& codec) {
        return How("mkv", "codec='h264'", aac, "<Stream streamType='3' selected='1' codec='" + codec + "'/>");
    };
    const std::string bitmap = "The selected (bitmap) subtitles will be burned into the video stream";
    EXPECT_EQ(with("pgs"), bitmap + " | " + bitmap + " | copied");
    EXPECT_EQ(with("srt"), "direct, subtitles sidecar");
    EXPECT_EQ(Why(with("ass")), "The selected (complex) subtitles will be burned into the video stream");
    preferences->SubtitleBurnLevel.Set(SubtitleBurnLevel::ImageFormatsOnly);
    EXPECT_EQ(with("ass"), "direct, subtitles sidecar");
    preferences->SubtitleBurnLevel.Set(SubtitleBurnLevel::Always);
    EXPECT_EQ(Why(with("srt")),
              "The selected subtitles will be burned (according to preference) into the video stream");

    preferences->SubtitleBurnLevel.Set(SubtitleBurnLevel::Automatic);
    attic->capabilities = Capability::VideoTranscoder;
    manager.Publish();
    EXPECT_EQ(Why(with("srt")),
              "The selected subtitles will be burned into the video stream: server does not support "
              "subtitle transcoding");
}

TEST_F(PlaybackRulesTest, LetTheUserInsist) {
    force = ForceMediaDecision::NoDirectPlay;
    EXPECT_EQ(How("mkv", "codec='h264'", aac), "Direct Play is disabled | copied | copied");
    force |= ForceMediaDecision::NoDirectStream;
    EXPECT_EQ(How("mkv", "codec='h264'", aac),
              "Direct Play is disabled | Direct Stream is disabled | Direct Stream is disabled");
    force = ForceMediaDecision::DirectPlay;
    EXPECT_EQ(How("webm", "codec='vp9'", "codec='opus'"), direct);
}

TEST_F(PlaybackRulesTest, ConvertWhatACopyWouldLose) {
    for (const auto& [orientation, video] :
         {std::pair("", "copied"), std::pair("0", "copied"), std::pair("1", "The video is rotated"),
          std::pair("6", "The video is rotated")})
        EXPECT_EQ(How("mp4", "codec='h264' orientation='" + QByteArray(orientation) + "'", "codec='opus'"),
                  "The OPUS audio codec cannot be Direct Played | " + std::string(video) +
                      " | The OPUS audio codec cannot be Direct Streamed");

    const auto copies = [this](StreamingTranscodeProtocol protocol, const QByteArray& audio) {
        preferences->VideoTranscodeProtocol.Set(protocol);
        return How("webm", "codec='h264'", audio).ends_with("copied");
    };
    EXPECT_TRUE(copies(StreamingTranscodeProtocol::HttpLiveStreaming, "codec='ac3'"));
    EXPECT_FALSE(copies(StreamingTranscodeProtocol::Mpeg2Ts, "codec='ac3'"));
    EXPECT_TRUE(copies(StreamingTranscodeProtocol::Matroska, "codec='aac' samplingRate='96000' profile='main'"));
    EXPECT_FALSE(copies(StreamingTranscodeProtocol::Mpeg2Ts, "codec='aac' profile='main'"));
}
