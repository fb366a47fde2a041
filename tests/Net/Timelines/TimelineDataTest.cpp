#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/TavuException.h>
#include <Net/Timelines/TimelineData.h>
#include <Net/Tools/LenientNumber.h>

#include <gtest/gtest.h>

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

TimelineData Of(MediaType type, const QString& key, TimelineState state = TimelineState::Playing) {
    TimelineData timeline;
    timeline.type = type;
    timeline.key = key;
    timeline.playState = state;
    return timeline;
}

/// The only timeline in the answer, which is a video's.
TimelineData ReadVideo(const QByteArray& attributes) {
    const auto read =
        TimelineDataContainer::FromXml("<MediaContainer><Timeline type='video' " + attributes + "/></MediaContainer>");
    return read.video.value();
}

}  // namespace

TEST(LenientInteger, TakesWhatOtherPlayersWrite) {
    for (const char* twelve : {"12", " 12 ", "+12", "12+", "1,2", "12.", "12.00", "1.2e1", "120E-1", "¤12"})
        EXPECT_EQ(ParseLenientInteger(twelve), 12) << twelve;
    for (const char* minusTwelve : {"-12", "12-", "(12)", "- 12"})
        EXPECT_EQ(ParseLenientInteger(minusTwelve), -12) << minusTwelve;
    EXPECT_EQ(ParseLenientInteger("-9223372036854775808"), std::numeric_limits<long long>::min());
    EXPECT_EQ(ParseLenientInteger("0e999"), 0);
    for (const char* nothing : {"", " ", "-", ".", "()", "(12", "-12-", "(-12)", "12.5", "12e-1", "1 2", "0x12", "1e19",
                                "9223372036854775808", "twelve"})
        EXPECT_EQ(ParseLenientInteger(nothing), std::nullopt) << nothing;
    EXPECT_EQ(ParseLenient<int>("3000000000"), std::nullopt);
}

TEST(TimelineData, IsWrittenAsOthersExpectIt) {
    TimelineDataContainer timelines{.location = PlayerLocation::FullScreenVideo, .commandId = 42};
    auto& video = timelines.video.emplace(Of(MediaType::Video, "/library/metadata/7"));
    video.containerKey = "/playQueues/3?own=1";
    video.playQueueId = 3;
    video.playQueueItemId = 31;
    video.position = 1500ms;
    video.machineIdentifier = "attic";
    video.port = 32400;
    video.token = "transient-1";
    video.continuing = false;
    video.controllable = PlayerControl::Volume | PlayerControl::SeekTo;
    video.seekRange = {0ms, 1h};
    video.volume = 0.125;
    video.shuffle = false;
    video.repeat = RepeatType::All;
    timelines.photo = TimelineData{.controllable = PlayerControllable()};

    const auto expected = [](const QByteArray& token) {
        return "<MediaContainer location=\"fullScreenVideo\" commandID=\"42\">\n"
               "  <Timeline key=\"/library/metadata/7\" containerKey=\"/playQueues/3?window=200&amp;center=31\""
               " playQueueID=\"3\" playQueueItemID=\"31\" state=\"playing\" time=\"1500\" machineIdentifier=\"attic\""
               " port=\"32400\"" +
               token +
               " type=\"video\" controllable=\"volume,seekTo\" seekRange=\"0-3600000\" volume=\"12\" shuffle=\"0\""
               " repeat=\"2\" />\n"
               "  <Timeline controllable=\"none\" />\n"
               "</MediaContainer>";
    };
    EXPECT_EQ(timelines.ToXml({}), expected("")) << "anybody can read it on its way";
    EXPECT_EQ(timelines.ToXml({.isSecure = true}), expected(" token=\"transient-1\""));
    EXPECT_EQ(TimelineDataContainer{.commandId = 5}.ToXml({}), "<MediaContainer commandID=\"5\" />");
}

TEST(TimelineData, ReadsWhatItCanAndRefusesTheRest) {
    const auto read = ReadVideo(
        "state='PAUSED' time='1,500' commandID='1' port='3000000000' volume='50' repeat='7'"
        " controllable='Volume, seekTo,teleport' seekRange='0-3600000' itemType='2'");
    EXPECT_EQ(read.playState, TimelineState::Paused);
    EXPECT_EQ(read.position, 1500ms);
    EXPECT_EQ(read.port, std::nullopt);
    EXPECT_EQ(read.volume, 0.5);
    EXPECT_EQ(read.repeat, RepeatType(7));
    EXPECT_EQ(read.controllable, PlayerControl::Volume | PlayerControl::SeekTo);
    EXPECT_EQ(read.seekRange, (TimelineData::Range{0ms, 1h}));
    EXPECT_EQ(read.itemType, MediaType::Music);
    EXPECT_EQ(read.shuffle, false) << "a missing boolean is a false one";
    EXPECT_EQ(ReadVideo("controllable='none'").controllable, PlayerControllable());
    for (const char* range : {"5", "1-2-3", "-5-10", "1--2", "a-b"})
        EXPECT_EQ(ReadVideo("seekRange='" + QByteArray(range) + "'").seekRange, std::nullopt) << range;

    const auto several = TimelineDataContainer::FromXml(
        "<MediaContainer location='Navigation' disconnected='1'><Timeline key='/lost'/><Later><Timeline/></Later>"
        "<Timeline type='VIDEO' key='/1'/><Timeline type='video' key='/2'><Video/></Timeline></MediaContainer>");
    EXPECT_EQ(several.location, PlayerLocation::Navigation);
    EXPECT_EQ(several.disconnected, true);
    EXPECT_EQ(several.video.value().key, "/2") << "the last one counts";
    EXPECT_FALSE(several.music || several.photo);

    for (const char* wrong : {"", "<Response code='500'/>", "<MediaContainer disconnected='true'/>",
                              "<MediaContainer><Timeline shuffle='yes'/></MediaContainer>",
                              "<MediaContainer><Timeline type='all'/></MediaContainer>"})
        EXPECT_THROW(TimelineDataContainer::FromXml(wrong), XmlException) << wrong;
}

TEST(TimelineData, BringsItsItemAlong) {
    const TavuContainer container({}, TavuItemType::Unknown, "/playQueues/3");
    const auto read = [&](const QByteArray& items) {
        return TimelineDataContainer::FromXml(
            "<MediaContainer><Timeline type='music'>" + items + "</Timeline></MediaContainer>", &container);
    };
    const auto timelines = read("<Track type='track' title='Low Tide'><Media><Part/></Media></Track>");
    const auto& item = timelines.music.value().item;
    ASSERT_TRUE(item);
    EXPECT_EQ(item->GetTitle(), "Low Tide");
    EXPECT_EQ(item->Media().size(), 1u);
    EXPECT_EQ(item->containerAddress, "/playQueues/3");

    const QByteArray written = timelines.ToXml({.includeMetadata = true});
    EXPECT_EQ(TimelineDataContainer::FromXml(written, &container).music->item->GetTitle(), "Low Tide");
    EXPECT_FALSE(TimelineDataContainer::FromXml(written).music->item) << "nobody wants it";

    EXPECT_THROW(read("<Track type='track'/><Track type='track'/>"), XmlException);
    EXPECT_THROW(read("<Saga type='saga'/>"), TavuException);
}

TEST(TimelineData, TellsServersWhatPlaysAndHowFar) {
    auto timeline = Of(MediaType::Video, "/library/metadata/7", TimelineState::Paused);
    timeline.ratingKey = "7";
    timeline.containerKey = "/playQueues/3?own=1";
    timeline.position = 90s;
    timeline.duration = 2h;
    QueryStringBuilder parameters;
    timeline.ToTimelineParameters(parameters);
    EXPECT_EQ(parameters.ToString(),
              "?key=%2Flibrary%2Fmetadata%2F7&ratingKey=7&containerKey=%2FplayQueues%2F3%3Fown%3D1"
              "&state=paused&time=90000&duration=7200000");
    const auto read = TimelineData::FromTimelineParameters(ParseQueryString(parameters.ToString())).value();
    EXPECT_EQ(read.containerKey, timeline.containerKey);
    EXPECT_EQ(read.playState, timeline.playState);
    EXPECT_EQ(read.position, timeline.position);

    const auto parse = [](const char* query) { return TimelineData::FromTimelineParameters(ParseQueryString(query)); };
    EXPECT_EQ(parse("?state=PLAYING&duration=-1").value().duration, std::nullopt);
    for (const char* wrong : {"?time=-1", "?time=soon", "?state=dreaming", "?updatedAt=now", "?duration=x"})
        EXPECT_FALSE(parse(wrong)) << wrong;
}

TEST(TimelineData, OneOfThemIsTheServersBusiness) {
    using enum MediaType;
    using enum TimelineState;
    const auto key = [](const TimelineDataContainer& timelines) {
        const auto timeline = timelines.ToServerTimelineData();
        return timeline ? timeline->key : QString();
    };
    TimelineDataContainer timelines;
    EXPECT_EQ(key(timelines), "");
    timelines.video = Of(Video, "/film", Stopped);
    EXPECT_EQ(key(timelines), "/film");
    timelines.photo = Of(Photo, "/photo", Paused);
    EXPECT_EQ(key(timelines), "/photo");
    timelines.music = Of(Music, "/song", Paused);
    EXPECT_EQ(key(timelines), "/song");
    timelines.photo->playState = TimelineState::Playing;
    EXPECT_EQ(key(timelines), "/photo");
    timelines.photo->port = 1;
    EXPECT_FALSE(timelines.ToServerTimelineData()->port);
    timelines.location = PlayerLocation::FullScreenVideo;
    EXPECT_EQ(key(timelines), "/film") << "whatever else there is";
}

TEST(TimelineData, ChangesWhenSomethingElseHappens) {
    TimelineDataContainer before{.video = Of(MediaType::Video, "/1")};
    TimelineDataContainer now = before;
    now.video->position = 5s;
    EXPECT_FALSE(now.HasStateChanged(before));
    now.video->playState = TimelineState::Paused;
    EXPECT_TRUE(now.HasStateChanged(before));
    now = before;
    now.video->key = "/2";
    EXPECT_TRUE(now.HasStateChanged(before));
    now = before;
    now.music.emplace();
    EXPECT_TRUE(now.HasStateChanged(before));
    EXPECT_TRUE(before.HasStateChanged(now));
}

TEST(TimelineData, TakesAnItemWithoutTheUsersToken) {
    TavuServerManager manager;
    const auto fromItemAt = [](const char* address, const char* token) {
        const auto connection = std::make_shared<TavuConnection>(QUrl(address));
        connection->accessToken = QString(token);
        const auto container = TavuContainer::FromXml(
            std::make_shared<TavuClient>(connection), "/library/sections/1/all?checkFiles=1&type=1",
            "<MediaContainer identifier='com.tavuapp.plugins.library'>"
            "<Video type='movie' key='/library/metadata/7' ratingKey='7' guid='film://7' viewOffset='2486400' "
            "duration='6720000'/></MediaContainer>");
        return TimelineData::FromItem(container->Children().front());
    };
    const auto timeline = fromItemAt("https://attic.example", "transient-1");
    EXPECT_EQ(timeline.key, "/library/metadata/7");
    EXPECT_EQ(timeline.ratingKey, "7");
    EXPECT_EQ(timeline.position, 2486400ms) << "a server would take a missing position for the beginning";
    EXPECT_EQ(timeline.duration, 112min);
    EXPECT_EQ(timeline.containerKey, "/library/sections/1/all?type=1");
    EXPECT_EQ(timeline.protocol, "https");
    EXPECT_EQ(timeline.address, "attic.example");
    EXPECT_EQ(timeline.port, 443);
    EXPECT_EQ(timeline.token, "transient-1");
    EXPECT_TRUE(timeline.IsAccessible());

    EXPECT_EQ(fromItemAt("http://attic.example", "transient-1").token, "") << "anybody can listen in";
    const auto own = fromItemAt("https://attic.example", "the user's own");
    EXPECT_EQ(own.token, "");
    EXPECT_FALSE(own.IsAccessible());
    EXPECT_FALSE(TimelineData::FromItem(nullptr).item);
}
