#include "MediaDecisionTest.h"

#include <Foundation/MediaDecision/UniversalTranscode.h>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;
using UniversalTranscode::SubtitlesCommand;

namespace {

constexpr auto videoIdentification =
    "&X-Tavu-Client-Capabilities=videoDecoders%3Dh264&X-Tavu-Platform=Windows&X-Tavu-Client-Identifier=desk-1"
    "&X-Tavu-Client-Platform=Windows&X-Tavu-Platform-Version=12.5.0.0&X-Tavu-Device=x64"
    "&X-Tavu-Device-Name=Desk%20%26%20Lamp&X-Tavu-Product=Tavu%20for%20Windows&X-Tavu-Version=4.0.0.0";

struct UniversalTranscodeTest : MediaDecisionTest {
    /// Adds a server that knows our client profile, and a network whose speed is known.
    UniversalTranscodeTest() {
        network.state.internetConnection = {.inboundBitsPerSecond = 100 << 20};
        AddServer("new", "http://10.0.0.6:32400", "0.9.17.0", Capability::VideoTranscoder);
    }

    /// The second part of the second version of a film, at "2Mbps 720p".
    static std::shared_ptr<PartDecision> FilmPart(const char* server) {
        const auto film = Item(
            "<Video type='movie' key='/library/metadata/7'><Media/><Media><Part/><Part id='3' "
            "key='/library/parts/3/b.mkv'/>"
            "</Media></Video>",
            server);
        const auto decision = std::make_shared<PartDecision>(film->Media()[1]->Parts()[1], 0);
        decision->subtitles = "burn";
        decision->videoQuality = *VideoQuality::Find(VideoQualitySetting::Q2Mbps720p);
        decision->resolution = decision->videoQuality->resolution;
        decision->transcodeProtocol = StreamingTranscodeProtocol::HttpLiveStreaming;
        return decision;
    }

    static std::shared_ptr<PartDecision> TrackPart() {
        const auto track = Item("<Track type='track' key='/library/metadata/9'><Media><Part/></Media></Track>");
        const auto decision = std::make_shared<PartDecision>(track->Media()[0]->Parts()[0], 0);
        decision->musicBitrate = 192;
        decision->transcodeProtocol = StreamingTranscodeProtocol::HttpLiveStreaming;
        return decision;
    }

    const MediaSettings settings{.subtitleSize = 120, .audioBoost = 100};
};

}  // namespace

TEST_F(UniversalTranscodeTest, BeginsAVideo) {
    const auto film = FilmPart("new");
    EXPECT_EQ(
        UniversalTranscode::GetVideoTranscodeAddress(
            {.decision = *film, .session = "s-1", .offset = 90s, .settings = settings}),
        "/video/:/transcode/universal/start.m3u8?session=s-1&path=%2Flibrary%2Fmetadata%2F7&mediaIndex=1&partIndex=1"
        "&subtitles=burn&videoQuality=60&maxVideoBitrate=2000&videoResolution=1280x720&subtitleSize=120"
        "&audioBoost=100&directPlay=0&directStream=1&protocol=hls&fastSeek=1&location=lan&bandwidth=102400&hasMDE=1" +
            QString(videoIdentification) +
            "&X-Tavu-Client-Profile-Name=Windows%2010%20Desktop&X-Tavu-Supported-Commands=abort%2CchangeQuality");

    film->transcodeProtocol = StreamingTranscodeProtocol::Dash;
    const QString dash = UniversalTranscode::GetVideoTranscodeAddress({.decision = *film, .offset = 1500ms});
    EXPECT_TRUE(dash.startsWith("/video/:/transcode/universal/start.mpd?path=%2Flibrary")) << dash.toStdString();
    EXPECT_TRUE(dash.contains("&protocol=dash&fastSeek=1&offset=1.5&location=lan")) << dash.toStdString();
    EXPECT_TRUE(
        dash.contains("&X-Tavu-Client-Profile-Extra=add-transcode-target%28type%3DvideoProfile%26context%3D"
                      "streaming%26protocol%3Ddash%26container%3Dmp4%26videoCodec%3Dh264%2Caac%29&X-Tavu-Sup"))
        << dash.toStdString();
}

TEST_F(UniversalTranscodeTest, TellsOldServersWhatWePlay) {
    const auto film = FilmPart("attic");
    const auto extra = [&](StreamingTranscodeProtocol protocol) {
        film->transcodeProtocol = protocol;
        const QString address = UniversalTranscode::GetVideoTranscodeAddress({.decision = *film});
        return ParseQueryString(address).Get("X-Tavu-Client-Profile-Extra").toStdString();
    };
    const std::string subtitles =
        "add-transcode-target(type=subtitleProfile&protocol=http&context=all&container=webvtt&subtitleCodec=webvtt)";
    EXPECT_EQ(extra(StreamingTranscodeProtocol::HttpLiveStreaming),
              "append-transcode-target-audio-codec(type=videoProfile&context=streaming&protocol=hls&audioCodec=ac3,"
              "eac3,mp3)+" +
                  subtitles);
    EXPECT_EQ(
        extra(StreamingTranscodeProtocol::Mpeg2Ts),
        "add-transcode-target(type=videoProfile&context=streaming&protocol=http&container=mpegts&videoCodec=mpeg4,"
        "hevc,h264,vc1&audioCodec=ac3,eac3,mp3,mp2,pcm)+" +
            subtitles);
    EXPECT_EQ(extra(StreamingTranscodeProtocol::Matroska),
              "add-transcode-target(type=videoProfile&context=streaming&protocol=http&container=mkv&videoCodec=h264"
              "&audioCodec=ac3,eac3,mp3,flac,pcm)+" +
                  subtitles);
}

TEST_F(UniversalTranscodeTest, BeginsATrack) {
    EXPECT_EQ(
        UniversalTranscode::GetMusicTranscodeAddress({.decision = *TrackPart(), .settings = settings}),
        "/music/:/transcode/universal/start?path=%2Flibrary%2Fmetadata%2F9&session=&musicBitrate=192&audioBoost=100"
        "&mediaIndex=0&partIndex=0&directPlay=0&directStream=1" +
            QString(videoIdentification));
    EXPECT_TRUE(UniversalTranscode::GetMusicTranscodeAddress({.decision = *TrackPart(), .offset = 90500ms})
                    .contains("&offset=90.5&"));
}

TEST_F(UniversalTranscodeTest, AsksWhatTheServerThinks) {
    const auto film = FilmPart("new");
    const auto ask = [&](MediaSelection selection) {
        return UniversalTranscode::GetTranscodeDecisionAddress({.decision = *film, .session = "s-1"}, selection);
    };
    EXPECT_TRUE(ask(MediaSelection::Automatic)
                    .startsWith("/video/:/transcode/universal/decision?session=s-1&path="
                                "%2Flibrary%2Fmetadata%2F7&subtitles=burn&"));
    EXPECT_TRUE(ask(MediaSelection::ByUser).contains("%2F7&mediaIndex=1&partIndex=1&subtitles=burn&"));
    EXPECT_TRUE(ask(MediaSelection::ByUser).contains("&hasMDE=1&X-Tavu-Client-Cap"));
    film->directPlay = true;
    film->transcodeProtocol = StreamingTranscodeProtocol::None;
    EXPECT_TRUE(ask(MediaSelection::Automatic).contains("%2F7&mediaIndex=1&partIndex=1&"));
    EXPECT_TRUE(ask(MediaSelection::Automatic).contains("&directPlay=1&directStream=1&protocol=%2A&location=lan"));
    EXPECT_TRUE(UniversalTranscode::GetTranscodeDecisionAddress({.decision = *TrackPart()}, MediaSelection::ByUser)
                    .startsWith("/music/:/transcode/universal/decision?path="));
    film->subtitles = "auto";
    EXPECT_THROW(ask(MediaSelection::ByUser), std::invalid_argument);
}

TEST_F(UniversalTranscodeTest, FetchesSubtitlesByThemselves) {
    const auto film = FilmPart("attic");
    film->subtitles = "sidecar";
    const auto alone = [&](SubtitlesCommand command) {
        return UniversalTranscode::GetStandaloneSubtitlesTranscodeAddress(
            {.decision = *film, .session = "s-2", .offset = 30s, .settings = settings}, command);
    };
    EXPECT_TRUE(
        alone(SubtitlesCommand::Stop)
            .startsWith("/subtitles/:/transcode/universal/stop?mediaIndex=1&copyts=1&session=s-2&path=%2Flibrary%2F"
                        "metadata%2F7&partIndex=1&subtitles=sidecar&videoQuality=60&maxVideoBitrate=2000"
                        "&videoResolution=1280x720&subtitleSize=120&audioBoost=100&X-Tavu-Client-Cap"))
        << "an HLS player asks for the time that it shows";
    film->directPlay = true;
    EXPECT_TRUE(alone(SubtitlesCommand::Start).contains("&audioBoost=100&offset=30&X-Tavu-Client-Cap"));

    film->directPlay = false;
    film->transcodeProtocol = StreamingTranscodeProtocol::Dash;
    const QString inStream =
        UniversalTranscode::GetSubtitlesTranscodeAddress({.decision = *film, .session = "s-1", .offset = 3h});
    EXPECT_TRUE(inStream.startsWith("/video/:/transcode/universal/subtitles?session=s-1&path="))
        << inStream.toStdString();
    EXPECT_TRUE(inStream.contains("&protocol=dash&fastSeek=1&offset=10800&X-Tavu")) << inStream.toStdString();
}

TEST_F(UniversalTranscodeTest, KeepsASession) {
    EXPECT_EQ(UniversalTranscode::GetVideoStopTranscodeAddress("s-1"), "/video/:/transcode/universal/stop?session=s-1");
    EXPECT_EQ(UniversalTranscode::GetVideoPingTranscodeAddress(""), "/video/:/transcode/universal/ping?session=");
    EXPECT_EQ(UniversalTranscode::GetSubtitlesPingTranscodeAddress("s"),
              "/subtitles/:/transcode/universal/ping?session=s");
    EXPECT_EQ(UniversalTranscode::CreateNewSessionId().size(), 36);
}

TEST_F(UniversalTranscodeTest, SaysToAnotherServerWhereTheItemIs) {
    attic->ActiveConnection()->accessToken = "secret";
    manager.Publish();
    const auto path = [](const PartDecision& decision) {
        return ParseQueryString(
                   UniversalTranscode::GetVideoTranscodeAddress({.decision = decision, .useAbsolutePath = true}))
            .Get("path");
    };
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
    EXPECT_EQ(path(*FilmPart("attic")), "http://10.0.0.5:32400/library/metadata/7?X-Tavu-Token=secret");

    AddServer("here", "http://127.0.0.1:32400", "0.9.16.0", {});
    EXPECT_EQ(path(*FilmPart("here")), "http://127.0.0.1:32400/library/metadata/7");
    network.state.hostNames = {"fd00::2", "192.168.1.20"};
    EXPECT_EQ(path(*FilmPart("here")), "http://192.168.1.20:32400/library/metadata/7");
}
