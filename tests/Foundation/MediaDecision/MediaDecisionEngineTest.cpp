#include "MediaDecisionTest.h"

#include <Net/Devices/Addresses.h>
#include <Support/HttpServer.h>

using namespace Tavu;
using namespace TavuNet;

namespace {

struct MediaDecisionEngineTest : MediaDecisionTest {
    /// One version of a film. Our player plays "mkv" and "mp4" directly; a server has to remux "webm".
    static QByteArray Version(int id, const QByteArray& container, int width, int height, int bitrate,
                              const QByteArray& codec = "h264") {
        const QByteArray size = "width='" + QByteArray::number(width) + "' height='" + QByteArray::number(height) + "'";
        return "<Media id='" + QByteArray::number(id) + "' " + size + " bitrate='" + QByteArray::number(bitrate) +
               "'><Part container='" + container + "' key='/library/parts/" + QByteArray::number(id) +
               "/film'><Stream streamType='1' codec='" + codec + "' " + size +
               "/><Stream streamType='2' codec='aac'/></Part></Media>";
    }

    static int ChosenId(const std::shared_ptr<MediaDecisionEngine>& engine) { return Choose(engine).media->Id(); }
    static int ChosenId(const QByteArray& media) { return Choose(Film(media)).media->Id(); }

    static std::vector<VideoQualitySetting> IdsOf(const std::vector<VideoQuality>& qualities) {
        std::vector<VideoQualitySetting> ids;
        for (const VideoQuality& quality : qualities) ids.push_back(quality.id);
        return ids;
    }

    /// A server's decision how to play the media with id 1.
    static ServerMediaDecision Answer(const QByteArray& codes, const QByteArray& children = {}) {
        return ServerMediaDecision(ReadContainer("<MediaContainer " + codes + ">" + children + "</MediaContainer>", "/",
                                                 TavuClient::FromServer("attic")));
    }
};

}  // namespace

TEST_F(MediaDecisionEngineTest, ChoosesTheBestVersion) {
    const auto small = Version(1, "mkv", 1280, 720, 4000), large = Version(2, "mkv", 1920, 1080, 9000);
    EXPECT_EQ(ChosenId(small + large), 2);
    EXPECT_EQ(ChosenId(large + small), 2);
    EXPECT_EQ(ChosenId(small + Version(3, "webm", 1920, 1080, 9000)), 3) << "a copy keeps the picture";
    EXPECT_EQ(ChosenId(small + Version(4, "webm", 1920, 1080, 9000, "vp9")), 1) << "converting does not";
    EXPECT_EQ(ChosenId(Version(5, "mkv", 1920, 1080, 9000) + large), 5) << "equally good ones stay in their order";

    preferences->VideoQuality.Set(VideoQualitySetting::Q2Mbps720p);
    EXPECT_EQ(ChosenId(large + Version(6, "mkv", 1280, 720, 1000)), 6) << "more than the user wants is no gain";

    const auto engine = Async::Make<MediaDecisionEngine>(Film(small + large));
    const auto film = Film(small + large);
    EXPECT_EQ(ChosenId(Async::Make<MediaDecisionEngine>(film, MediaDecisionEngine::Media{film->Media()[0]})), 1)
        << "the user's own choice";
}

TEST_F(MediaDecisionEngineTest, RanksAVersionByItsWorstPart) {
    const QByteArray good =
        "<Part container='mkv'><Stream streamType='1' codec='h264' height='720' width='1280'/></Part>";
    const QByteArray bad =
        "<Part container='webm'><Stream streamType='1' codec='vp9' height='720' width='1280'/></Part>";
    const auto film = Film("<Media id='1'>" + good + bad + "</Media><Media id='2'>" + good + good + "</Media>");
    EXPECT_EQ(Choose(film).media->Id(), 2);
    const MediaChoice choice = Choose(Film("<Media id='1'>" + good + bad + good + "</Media>"));
    EXPECT_EQ(choice.worstPart, choice.parts.at(1));
    EXPECT_EQ(choice.parts.at(2)->partIndex, 2);
    EXPECT_EQ(choice.ToString(), "[M1 (#1) - 3 part(s), 1 part(s) needing transcode,  - (h264), (vp9), (h264)]");
}

TEST_F(MediaDecisionEngineTest, PrefersASyncedCopyWhereTheUserDoes) {
    SetSelfServerPort(32500);
    manager.UpdateSelfServer();
    const auto film = Film(Version(1, "mkv", 1920, 1080, 9000));
    const auto copy = ReadItem("<Video type='movie' key='/sync/1/7'>" + Version(2, "webm", 640, 360, 900) + "</Video>",
                               library, TavuClient::FromSelf());
    const auto engine = Async::Make<MediaDecisionEngine>(
        film, MediaDecisionEngine::Media{film->Media().front(), copy->Media().front()});
    EXPECT_EQ(ChosenId(engine), 2);
    engine->isSyncedItemPreferred = false;
    EXPECT_EQ(ChosenId(engine), 1);
    EXPECT_TRUE(Choose(copy).parts.at(0)->directPlay) << "whatever its format";
}

TEST_F(MediaDecisionEngineTest, SaysWhenNothingCanBePlayed) {
    const auto failure = [](const std::shared_ptr<TavuItem>& item) -> std::string {
        try {
            return "chose " + Choose(item).ToString().toStdString();
        } catch (const TavuException& exception) {
            return exception.what();
        }
    };
    EXPECT_EQ(failure(Film("")), "Media is inaccessible");
    EXPECT_EQ(failure(Film("<Media><Part accessible='0' container='mkv'/></Media>")), "Media is inaccessible");
    EXPECT_EQ(failure(Film("<Media/>")), "Unable to choose a valid media item") << "without parts";

    // No server can convert the clip of this channel.
    attic->capabilities = Capability::AllowMediaDeletion;
    manager.Publish();
    const QByteArray odd = "<Video type='clip' key='/x'>" + Version(1, "webm", 640, 360, 900, "vp9") + "</Video>";
    EXPECT_EQ(failure(Item(odd, "attic", "identifier='com.tavuapp.channels.films'")),
              "Unable to choose a valid media item");

    MediaChoice choice = Choose(Film(Version(1, "mkv", 1280, 720, 4000)));
    EXPECT_NO_THROW(choice.ThrowIfInaccessible(""));
    choice.media->Parts()[0]->Set("accessible", "0");
    try {
        choice.ThrowIfInaccessible("");
        ADD_FAILURE();
    } catch (const TavuException& exception) {
        EXPECT_TRUE(std::string(exception.what()).starts_with("Low Tide is unavailable on the server. Please check"));
    }
}

TEST_F(MediaDecisionEngineTest, OffersTheQualitiesThatMakeSense) {
    using enum VideoQualitySetting;
    const auto versions = Version(1, "mkv", 1920, 1080, 10000) + Version(2, "mkv", 1280, 720, 4000);
    const auto direct = Choose(Film(versions)).parts.at(0);
    EXPECT_EQ(direct->resolution.ToString(), "1920x1080");
    EXPECT_EQ(direct->availableVideoQualities.size(), 11u);
    EXPECT_EQ(IdsOf(direct->availableVideoQualities)[1], Q8Mbps1080p);

    // Converted for a server with little bandwidth: the lower of what fits and what the user wants.
    attic->ActiveConnection()->maxUploadBitrate = 4000;
    manager.Publish();
    for (const auto& [wanted, chosen] : {std::pair(Q20Mbps1080p, Q4Mbps720p), std::pair(Q2Mbps720p, Q2Mbps720p)}) {
        preferences->VideoQuality.Set(wanted);
        const auto part = Choose(Film(Version(1, "mkv", 1920, 1080, 10000))).parts.at(0);
        EXPECT_EQ(part->videoQuality->id, chosen);
        EXPECT_EQ(part->resolution.ToString(), "1280x720");
        EXPECT_EQ(part->availableVideoQualities.front().id, Q4Mbps720p);
    }

    const auto track = Item(
        "<Track type='track' key='/library/metadata/9'><Media bitrate='320'><Part container='mpc'/></Media></Track>");
    attic->ActiveConnection()->maxUploadBitrate = 256;
    manager.Publish();
    EXPECT_EQ(Choose(track).parts.at(0)->musicBitrate, 256);
    preferences->MusicTranscodeBitrate.Set(192);
    EXPECT_EQ(Choose(track).parts.at(0)->musicBitrate, 192);
}

TEST_F(MediaDecisionEngineTest, HasOurProxyFetchWhatAChannelAsksFor) {
    MediaDecisionEngine::sitesRequiringForceAcceptByteRanges = {"films.example"};
    const QByteArray clip =
        "<Video type='clip' key='/x' url='http://Films.example/7'>" + Version(1, "mp4", 640, 360, 900) + "</Video>";
    const auto part = Choose(Item(clip, "attic", "identifier='com.tavuapp.channels.films' userAgent=''")).parts.at(0);
    ASSERT_TRUE(part->UseLocalProxy());
    EXPECT_EQ(part->localProxyInfo->setUserAgent, "");
    EXPECT_TRUE(part->localProxyInfo->forceAcceptByteRanges);
    EXPECT_FALSE(Choose(Film(Version(1, "mp4", 640, 360, 900))).parts.at(0)->UseLocalProxy());
}

TEST_F(MediaDecisionEngineTest, LeavesOutPartsOfLiveChannelsThatWouldNeverEnd) {
    preferences->VideoQualityRemote.Set(VideoQualitySetting::Original);
    const QByteArray video = "<Stream streamType='1' codec='h264'/>";
    const auto live = Item("<Video type='clip' key='/x'><Media><Part container='webm'>" + video +
                               "</Part><Part container='mp4'>" + video + "</Part></Media></Video>",
                           "attic", "identifier='com.tavuapp.plugins.twitchtv'");
    const MediaChoice choice = Choose(live);
    ASSERT_EQ(choice.parts.size(), 1u);
    EXPECT_EQ(choice.parts[0]->partIndex, 0);
    EXPECT_EQ(choice.parts[0]->part->PartIndex(), 1);
}

TEST_F(MediaDecisionEngineTest, FollowsAChannelToTheRealMedia) {
    preferences->VideoQualityRemote.Set(VideoQualitySetting::Original);
    HttpServer server;
    AddServer("channel", server.Url().toString(), "0.9.16.0", {});
    const QByteArray indirect =
        "<Video type='clip' key='/x'><Media id='1' indirect='1' width='1280' height='720'><Part key='/real' "
        "container='mp4'>"
        "<Stream streamType='1' codec='h264'/></Part></Media>" +
        Version(2, "mp4", 640, 360, 900) + "</Video>";
    const auto choose = [&](const QByteArray& container) {
        server.On("/real",
                  HttpAnswer::Xml("<MediaContainer><Video type='clip'><Media><Part key='http://films.example/7' "
                                  "container='" +
                                  container +
                                  "'><Stream streamType='1' codec='h264'/></Part></Media>"
                                  "</Video></MediaContainer>"));
        return Choose(Item(indirect, "channel", "identifier='com.tavuapp.channels.films'"));
    };
    const MediaChoice real = choose("mp4");
    EXPECT_EQ(real.media->Id(), 1);
    EXPECT_EQ(real.parts.at(0)->part->GetAbsolute("key"), "http://films.example/7");
    manager.RemoveServer(attic);
    EXPECT_EQ(choose("webm").media->Id(), 2) << "nobody can convert the better one";
}

TEST_F(MediaDecisionEngineTest, KeepsTheItemOfItsParts) {
    std::shared_ptr<PartDecision> part = Choose(Film(Version(1, "mkv", 1920, 1080, 9000))).parts.at(0);
    EXPECT_EQ(part->part->GetAbsolute("key"), "http://10.0.0.5:32400/library/parts/1/film");
}

TEST_F(MediaDecisionEngineTest, TakesTheServersWordForIt) {
    const auto film = Film(Version(1, "mkv", 1920, 1080, 9000) + Version(2, "mkv", 3840, 2160, 30000));
    const QByteArray codes =
        "generalDecisionCode='1001' directPlayDecisionCode='3000' directPlayDecisionText='Too much' "
        "availableBandwidth='2500'";
    const auto media = [](const QByteArray& part, const QByteArray& subtitles = {}) {
        return "<Video type='movie'><Media id='1'><Part " + part + "><Stream streamType='1' decision='copy'/>" +
               "<Stream streamType='2' decision='transcode'/>" + subtitles + "</Part></Media></Video>";
    };
    const auto decide = [&](const ServerMediaDecision& answer) {
        return Choose(Async::Make<MediaDecisionEngine>(film), answer);
    };

    const auto part =
        decide(Answer(codes, media("decision='transcode' width='1280' height='720'",
                                   "<Stream streamType='3' selected='1' decision='transcode' location='sidecar'/>")))
            .parts.at(0);
    EXPECT_EQ(part->media->Id(), 1) << "it did not speak of the other one";
    EXPECT_FALSE(part->directPlay);
    EXPECT_EQ(part->transcodeInfo->transcodeReason, "Too much");
    EXPECT_TRUE(part->CanRemuxVideo());
    EXPECT_FALSE(part->CanRemuxAudio());
    EXPECT_EQ(part->subtitles, "sidecar");
    EXPECT_EQ(part->videoQuality->id, VideoQualitySetting::Q2Mbps720p);
    EXPECT_EQ(part->resolution.ToString(), "1280x720");

    const auto unsized = decide(Answer(codes, media("decision='transcode'"))).parts.at(0);
    EXPECT_EQ(unsized->resolution.ToString(), "1920x1080") << "the picture keeps its size";
    EXPECT_EQ(unsized->videoQuality->id, VideoQualitySetting::Q2Mbps720p);

    const auto direct =
        decide(Answer("generalDecisionCode='1000'", media("decision='directplay' container='mkv'"))).parts.at(0);
    EXPECT_TRUE(direct->directPlay);
    EXPECT_THROW(decide(Answer("generalDecisionCode='1000'", "<Video type='movie'><Media id='9'/></Video>")),
                 TavuException);

    const auto converted = decide(Answer("generalDecisionCode='1001'")).parts.at(0);
    EXPECT_EQ(converted->transcodeInfo->transcodeReason, "Direct Play is disabled");
    EXPECT_FALSE(converted->CanRemuxVideo());

    const auto dash = Async::Make<MediaDecisionEngine>(Film("<Media id='1' protocol='dash'><Part/></Media>"));
    EXPECT_EQ(Choose(dash, Answer("generalDecisionCode='1001'")).parts.at(0)->transcodeProtocol,
              StreamingTranscodeProtocol::HttpLiveStreaming)
        << "our player plays no DASH";
}

TEST_F(MediaDecisionEngineTest, LetsAServerOnlyLowerTheQuality) {
    preferences->VideoQuality.Set(VideoQualitySetting::Q1500Mbps720p);
    preferences->MusicTranscodeBitrate.Set(192);
    const QByteArray media = "<Media id='1'><Part decision='transcode' width='1920' height='1080'/></Media>";
    const auto film = Film(Version(1, "mkv", 1920, 1080, 9000));
    const auto track = Item(
        "<Track type='track' key='/library/metadata/9'><Media id='1' bitrate='320'>"
        "<Part container='mpc'/></Media></Track>");
    struct Case {
        QByteArray bandwidth;
        VideoQualitySetting quality;
        int musicBitrate;
    };
    for (const auto& [bandwidth, quality, musicBitrate] : {
             Case{"", VideoQualitySetting::Q1500Mbps720p, 192},
             Case{" availableBandwidth='20000'", VideoQualitySetting::Q1500Mbps720p, 192},
             Case{" availableBandwidth='128'", VideoQualitySetting::Q96kbps128p, 128},
         }) {
        const auto decide = [&](const auto& item, const QByteArray& element) {
            const auto answer = Answer("generalDecisionCode='1001' directPlayDecisionCode='3000'" + bandwidth, element);
            return Choose(Async::Make<MediaDecisionEngine>(item), answer).parts.at(0);
        };
        const auto part = decide(film, "<Video type='movie'>" + media + "</Video>");
        EXPECT_EQ(part->videoQuality->id, quality);
        EXPECT_EQ(part->resolution.ToString(), "1280x720");
        EXPECT_EQ(decide(track, "<Track type='track'>" + media + "</Track>")->musicBitrate, musicBitrate);
    }
}

TEST_F(MediaDecisionEngineTest, TakesTheServersWordForEachPart) {
    const auto film = Film("<Media id='1'><Part container='mkv'/><Part container='mkv'/></Media>");
    const MediaChoice choice = Choose(Async::Make<MediaDecisionEngine>(film),
                                      Answer("generalDecisionCode='1001'",
                                             "<Video type='movie'><Media id='1'><Part decision='directplay' "
                                             "container='mkv'/><Part decision='transcode' width='1280' height='720'/>"
                                             "</Media></Video>"));
    ASSERT_EQ(choice.parts.size(), 2u);
    EXPECT_TRUE(choice.parts[0]->directPlay);
    EXPECT_FALSE(choice.parts[1]->directPlay);
    EXPECT_EQ(choice.parts[1]->resolution.ToString(), "1280x720");
}

TEST_F(MediaDecisionEngineTest, TellsRefusalsApart) {
    struct Case {
        QByteArray codes;
        bool isFatal;
        const char* message;
    };
    const QByteArray texts =
        " generalDecisionText='no' mdeDecisionText='' directPlayDecisionText='slow' transcodeDecisionText='busy'";
    for (const auto& [codes, isFatal, message] : {
             Case{"generalDecisionCode='2000'" + texts, true,
                  "Could not direct play because: slow\nCould not transcode because: busy"},
             Case{"generalDecisionCode='2500' mdeDecisionText='mde' generalDecisionText='no'", true, "no"},
             Case{"generalDecisionCode='1000' mdeDecisionCode='3001' mdeDecisionText='slow'", false, "slow"},
             Case{"generalDecisionCode='1000' mdeDecisionCode='4004'" + texts, false, "no"},
             Case{"mdeDecisionCode='3002'", true, ""},
             Case{"transcodeDecisionCode='4001'", true, ""},
             Case{"generalDecisionCode='1001'", false, ""},
         }) {
        const ServerMediaDecision answer = Answer(codes);
        EXPECT_EQ(answer.IsFatal(), isFatal) << codes.toStdString();
        EXPECT_EQ(answer.GetErrorMessage(), message) << codes.toStdString();
        EXPECT_FALSE(answer.HasDecisionPart());
    }
}
