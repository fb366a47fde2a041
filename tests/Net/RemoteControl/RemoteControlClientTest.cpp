#include <Net/Http/TavuHttpException.h>
#include <Net/Model/TavuContainer.h>
#include <Net/RemoteControl/RemoteControlClient.h>
#include <Net/Timelines/TimelineData.h>

#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/HttpServer.h>

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

struct RemoteControlClientTest : testing::Test {
    RemoteControlClientTest() {
        player->playerCapabilities = PlayerProtocolCapability::PlayQueues;
        player->AddOrReplaceConnection(std::make_shared<TavuConnection>(den.Url()));
        den.On("/player/**", HttpAnswer());
    }
    std::shared_ptr<RemoteControlClient> Client(std::optional<MediaType> type) const {
        return Async::Make<RemoteControlClient>(player, type, [this] { return ++commands; }, 5s);
    }
    /// What the player was asked last, without "/player/".
    QByteArray Asked() const { return den.Log().back().target.mid(8); }
    template <class T>
    QByteArray Sent(const Async::Task<T>& command) const {
        Await(command);
        return Asked();
    }

    HttpServer den;
    mutable qint64 commands = 100;
    const std::shared_ptr<TavuPlayer> player = std::make_shared<TavuPlayer>("den");
    const std::shared_ptr<RemoteControlClient> music = Client(MediaType::Music);
    const std::shared_ptr<RemoteControlClient> anything = Client({});
};

}  // namespace

TEST_F(RemoteControlClientTest, SaysWhatThePlayerIsToDo) {
    EXPECT_EQ(Sent(music->SendPlaybackCommandAsync("play", 1202)), "playback/play?commandID=1202&type=music");
    EXPECT_EQ(den.Log().back().Header("X-Tavu-Target-Client-Identifier"), "den");
    EXPECT_EQ(Sent(anything->SendPlaybackCommandAsync("stop", 7)), "playback/stop?commandID=7");

    const auto own = [&](const Async::Task<>& command) { return Sent(command).replace("&commandID=1&type=music", ""); };
    EXPECT_EQ(own(music->SeekToAsync(90s, 1)), "playback/seekTo?offset=90000");
    EXPECT_EQ(own(music->SeekToAsync(RemoteControlClient::Time(1.5), 1)), "playback/seekTo?offset=2");
    EXPECT_EQ(own(music->SeekToAsync(RemoteControlClient::Time(2.5), 1)), "playback/seekTo?offset=2");
    EXPECT_EQ(own(music->SkipToAsync("/library/metadata/7?a=1&b", 1)),
              "playback/skipTo?key=%2Flibrary%2Fmetadata%2F7%3Fa%3D1%26b");
    EXPECT_EQ(own(music->SetShuffleAsync(true, 1)), "playback/setParameters?shuffle=1");
    EXPECT_EQ(own(music->SetRepeatAsync(RepeatType::All, 1)), "playback/setParameters?repeat=2");
    EXPECT_EQ(own(music->SetVolumeAsync(0.29, 1)), "playback/setParameters?volume=29");
    EXPECT_EQ(own(music->SetVolumeAsync(0.125, 1)), "playback/setParameters?volume=12");
    EXPECT_EQ(own(music->RefreshPlayQueueAsync(5, 1)), "playback/refreshPlayQueue?playQueueID=5");

    EXPECT_EQ(Sent(music->SubscribeAsync(32468, 12)), "timeline/subscribe?protocol=http&port=32468&commandID=12");
    EXPECT_EQ(Sent(music->UnsubscribeAsync()), "timeline/unsubscribe?commandID=101");
}

TEST_F(RemoteControlClientTest, TellsWhyThePlayerDoesNotObey) {
    den.On("/player/playback/*", HttpAnswer::Xml("<Response code='10000' status='Not now'/>", 500));
    try {
        Await(music->SendPlaybackCommandAsync("play", 1));
        ADD_FAILURE();
    } catch (const TavuErrorException& failure) {
        EXPECT_EQ(failure.error.errorCode, 10000);
        EXPECT_STREQ(failure.what(), "Not now");
    }
    den.On("/player/playback/*", HttpAnswer{.status = 404});
    EXPECT_THROW(Await(music->SendPlaybackCommandAsync("play", 1)), TavuHttpException);

    den.ClearLog();
    const auto lost =
        Async::Make<RemoteControlClient>(std::make_shared<TavuPlayer>("lost"), std::nullopt, [] { return 1; }, 5s);
    EXPECT_THROW(Await(lost->UnsubscribeAsync()), TavuException);
    EXPECT_TRUE(den.Log().empty());
}

TEST_F(RemoteControlClientTest, AsksWhatThePlayerPlays) {
    den.On("/player/timeline/poll",
           HttpAnswer::Xml(
               "<MediaContainer commandID='12'><Timeline type='music' state='playing' key='/library/metadata/7'>"
               "<Track key='/library/metadata/7' title='Low Tide'/></Timeline></MediaContainer>"));
    const auto container =
        std::make_shared<TavuContainer>(Attic().Client(), TavuItemType::MediaContainer, "/playQueues/5");
    const auto timelines = Await(music->PollAsync(container, {{"includeMetadata", "1"}}, 12));
    EXPECT_EQ(Asked(), "timeline/poll?includeMetadata=1&commandID=12");
    ASSERT_TRUE(timelines.music && timelines.music->item);
    EXPECT_EQ(timelines.music->item->GetTitle(), "Low Tide");

    den.On("/player/timeline/poll", HttpAnswer::Html("Busy", 503));
    EXPECT_THROW(Await(music->PollAsync(nullptr, {}, 13)), TavuException);
    den.On("/player/timeline/poll", {.body = "<MediaContainer", .haltAfter = 3});
    EXPECT_THROW(Await(Async::Make<RemoteControlClient>(
                           player, std::nullopt, [] { return 1; }, 100ms)
                           ->PollAsync(nullptr, {}, 14)),
                 TavuException)
        << "an answer that does not end";
}

// What is played comes from a media server, which the player has to reach.

TEST_F(RemoteControlClientTest, TellsThePlayerWhereTheMediaAre) {
    HttpServer server({.address = "127.0.0.3"});
    server.On("/identity", HttpAnswer::Xml("<MediaContainer machineIdentifier='attic'/>"));
    server.On("/security/token", HttpAnswer::Xml("<MediaContainer token='transient-1'/>"));
    const auto attic = std::make_shared<TavuServer>("attic");
    const auto connection = std::make_shared<TavuConnection>(server.Url());
    connection->accessToken = "secret";
    attic->AddOrReplaceConnection(connection);
    const auto client = std::make_shared<TavuClient>(connection);
    const auto queue = ReadContainer(
        "<MediaContainer identifier='com.tavuapp.plugins.library' playQueueID='5'>"
        "<Track type='track' key='/library/metadata/7' playQueueItemID='71'><Media/><Media/></Track></MediaContainer>",
        "/playQueues/5", client);
    const auto track = queue->Children().front();
    const QByteArray place = "&machineIdentifier=attic&protocol=http&port=" + QByteArray::number(server.Url().port()) +
                             "&address=127.0.0.3&token=transient-1&commandID=1&type=music";

    EXPECT_EQ(
        Sent(music->PlayMediaAsync(
            Await(music->DescribeMediaAsync(queue, track, track->Media()[1], RemoteControlClient::Time(1999.9))), 1,
            {})),
        "playback/playMedia?key=%2Flibrary%2Fmetadata%2F7&mediaIndex=1&containerKey=%2FplayQueues%2F5&offset=1999" +
            place);
    EXPECT_EQ(server.Log().back().target,
              "/security/token?type=delegation&scope=all&duration=3600&X-Tavu-Token=secret");
    EXPECT_EQ(Sent(music->PlayMediaAsync(queue, nullptr, 1)),
              "playback/playMedia?containerKey=%2FplayQueues%2F5" + place);
    EXPECT_EQ(Sent(music->PlayMediaAsync(nullptr, track, 1)),
              "playback/playMedia?key=%2Flibrary%2Fmetadata%2F7&containerKey=%2FplayQueues%2F5" + place);
    EXPECT_THROW(Await(music->PlayMediaAsync(nullptr, nullptr, 1)), std::invalid_argument);

    player->playerCapabilities = {};
    EXPECT_EQ(
        Sent(music->PlayMediaAsync(queue, track, 1)),
        "playback/playMedia?key=%2Flibrary%2Fmetadata%2F7&containerKey=%2FplayQueues%2F5%3Fown%3D1%26owner%3Dden%26"
        "window%3D200%26center%3D71" +
            place);

    const auto show = ReadItem("<Directory type='show' key='/library/metadata/9/children'/>",
                               "identifier='com.tavuapp.plugins.library'", client);
    EXPECT_TRUE(Sent(music->MirrorDetailsAsync(show)).startsWith("mirror/details?key=%2Flibrary%2Fmetadata%2F9&"));
    EXPECT_FALSE(Asked().contains("type="));
    for (const HttpRequest& request : den.Log()) EXPECT_FALSE(request.head.contains("secret")) << "our own token";
}

TEST_F(RemoteControlClientTest, LeadsThePlayerToWhereItCanGo) {
    const auto attic = std::make_shared<TavuServer>("attic");
    for (const char* address : {"http://127.0.0.1:32400", "http://192.168.1.20:32400"}) {
        const auto connection = std::make_shared<TavuConnection>(QUrl(address));
        attic->AddOrReplaceConnection(connection);
        connection->SetConnectionState(ConnectionState::Available);
    }
    attic->TrySetActiveConnection(attic->Connections().front());
    const auto film = ReadItem("<Video type='movie' key='/library/metadata/7'/>", {}, TavuClient::FromDevice(attic));
    EXPECT_TRUE(Sent(anything->PlayMediaAsync(nullptr, film, 1)).contains("&address=192.168.1.20&commandID"))
        << Asked().constData();

    const auto found =
        ReadItem("<Video type='movie' key='http://films.example/7'/>", {},
                 std::make_shared<TavuClient>(std::make_shared<TavuConnection>(QUrl("http://10.0.0.9:80"))));
    EXPECT_TRUE(Sent(anything->PlayMediaAsync(nullptr, found, 1)).contains("&protocol=http&port=80&address=10.0.0.9"));
    EXPECT_FALSE(Asked().contains("machineIdentifier"));
}
