#include "PlayerEndpointTest.h"

#include <Net/Devices/Addresses.h>
#include <Support/HttpServer.h>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// The page plays a film of `attic`. Controllers have the address of `phone`.
struct TimelineSenderTest : PlayerEndpointTest {
    TimelineSenderTest() {
        attic.On("/:/timeline", HttpAnswer());
        phone.On("/:/timeline/", HttpAnswer());
    }

    std::shared_ptr<TavuItem> Film(const Attic& server) const {
        return ReadItem("<Video type='movie' key='/library/metadata/7' ratingKey='7'/>", {}, server.Client());
    }
    std::shared_ptr<TimelineSendContext> Play(ConnectionOwnership ownership = ConnectionOwnership::Owned,
                                              const char* version = "1.0") {
        const auto film = Film({.type = TavuConnectionType::Local,
                                .ownership = ownership,
                                .address = attic.Url().toString(),
                                .version = version});
        page->Play(film);
        return player->Timelines().AddContext(film);
    }
    void Subscribe(const QByteArray& controller = "remote") {
        const QString port = QString::number(phone.Url().port());
        EXPECT_EQ(Ask("/player/timeline/subscribe?commandID=5&port=" + port, controller), "200");
    }
    /// Waits until the server has received `count` timelines since the last call, and returns them.
    std::vector<HttpRequest> Heard(HttpServer& server, std::size_t count) {
        if (!Eventually([&] { return server.Log().size() >= count; })) throw std::runtime_error("It heard nothing");
        const auto log = server.Log();
        EXPECT_EQ(log.size(), count);
        server.ClearLog();
        return log;
    }
    void Turn(std::chrono::milliseconds time) {
        clock.Advance(time);
        Async::Home::Settle();
    }

    HttpServer attic;
    HttpServer phone{{.address = "127.0.0.5"}};
};

}  // namespace

TEST_F(TimelineSenderTest, TellsTheServerWhatPlays) {
    using enum TimelineSenderManager::Force;
    // Completes when the server has answered. Forced timelines wait for those before them.
    const auto send = [&](auto force) { Await(player->Timelines().TrySendTimelineAsync(force, {})); };
    auto context = Play();
    EXPECT_EQ(Heard(attic, 1).front().target,
              "/:/timeline?key=%2Flibrary%2Fmetadata%2F7&ratingKey=7&containerKey=%2Flibrary%2Fmetadata%2F12&"
              "state=playing&time=0");
    send(Yes);
    Heard(attic, 1);
    Turn(2s);
    page->timelines.video->position = 2s;
    send(No);
    EXPECT_EQ(attic.Log().size(), 0u) << "the server can calculate this position";
    page->timelines.video->position = 10min;
    send(No);
    EXPECT_TRUE(Heard(attic, 1).front().target.endsWith("&time=600000")) << "the user has jumped ahead";

    page->timelines.video->playState = TimelineState::Paused;
    context->SetIsPaused(true);
    Heard(attic, 1);
    send(Yes);
    Heard(attic, 1);
    Turn(70s);
    EXPECT_EQ(attic.Log().size(), 0u);
    Turn(5s);
    Heard(attic, 1);  // otherwise the server would end the session
    context.reset();
    Turn(1h);
    EXPECT_EQ(attic.Log().size(), 0u);
}

TEST_F(TimelineSenderTest, TellsAServerOnlyOfWhatIsItsOwn) {
    const auto send = [&] { Await(player->Timelines().TrySendTimelineAsync(TimelineSenderManager::Force::Yes, {})); };
    const auto context = Play();
    Heard(attic, 1);
    const auto music = page->timelines.video;
    page->timelines.video->machineIdentifier = "cellar";
    page->timelines.video->key = "/library/metadata/8";
    send();
    EXPECT_EQ(attic.Log().size(), 0u) << "`attic` has another item with this key";
    page->timelines.music = music;
    send();
    EXPECT_TRUE(Heard(attic, 1).front().target.contains("key=%2Flibrary%2Fmetadata%2F7&"))
        << "the music in the background";
}

TEST_F(TimelineSenderTest, MusicThatEndsLeavesTheFilmBeforeItAlone) {
    const Attic server{.ownership = ConnectionOwnership::Owned, .address = attic.Url().toString()};
    page->Play(Film(server));
    page->timelines.location = PlayerLocation::Navigation;
    page->timelines.video->playState = TimelineState::Stopped;
    const auto song = ReadItem("<Track type='track' key='/library/metadata/9' ratingKey='9'/>", {}, server.Client());
    page->timelines.music = TimelineData::FromItem(song);
    page->timelines.music->type = MediaType::Music;
    page->timelines.music->playState = TimelineState::Playing;
    const auto context = player->Timelines().AddContext(song);
    Heard(attic, 1);
    page->timelines.music->playState = TimelineState::Stopped;
    Await(player->Timelines().TrySendTimelineAsync(TimelineSenderManager::Force::No, {}));
    const QByteArray last = Heard(attic, 1).front().target;
    EXPECT_TRUE(last.contains("ratingKey=9&") && last.contains("state=stopped")) << last.constData();
}

TEST_F(TimelineSenderTest, TellsTheServerInTheNameOfTheUserThatWhatHePlaysEndsWithHim) {
    manager.SetMyTavuAccount({.accessToken = "jane-1", .id = 1001}, AccountChange::SignedIn);
    const auto server = std::make_shared<TavuServer>("attic");
    const auto connection = std::make_shared<TavuConnection>(attic.Url());
    connection->type = TavuConnectionType::Local;
    connection->ownership = ConnectionOwnership::Owned;
    connection->accessToken = "jane-2";
    server->AddOrReplaceConnection(connection);
    connection->SetIdentified(true);
    const auto film =
        ReadItem("<Video type='movie' key='/library/metadata/7'/>", {}, std::make_shared<TavuClient>(connection));
    page->Play(film);
    const auto context = player->Timelines().AddContext(film);
    Heard(attic, 1);
    page->timelines.video->position = 3s;
    manager.SetMyTavuAccount({}, AccountChange::SignedOut);
    const QString last = Heard(attic, 1).front().target;
    EXPECT_TRUE(last.contains("key=%2Flibrary%2Fmetadata%2F7&") && last.contains("state=stopped&time=3000") &&
                last.contains("jane-2"))
        << last.toStdString();
    page->Play(nullptr);
    Await(player->Timelines().TrySendTimelineAsync(TimelineSenderManager::Force::Yes, {}));
    Turn(1h);
    EXPECT_EQ(attic.Log().size(), 0u) << "no user is signed in any more";
}

TEST_F(TimelineSenderTest, AsksServersAsOftenAsTheyLike) {
    const auto interval = [&](const Attic& server, bool isPaused = false) {
        const auto context = player->Timelines().AddContext(Film(server));
        context->SetIsPaused(isPaused);
        return context->GetServerTimelineInterval();
    };
    using enum TavuConnectionType;
    using enum ConnectionOwnership;
    EXPECT_EQ(interval({.type = Local, .ownership = Owned}), 5s);
    EXPECT_EQ(interval({.type = Remote, .ownership = Home}), 15s);
    EXPECT_EQ(interval({.type = Remote, .ownership = Owned, .version = "0.9.16.9"}, true), 0s);
    EXPECT_EQ(interval({.type = Remote, .ownership = Owned, .version = "0.9.17.0"}, true), 75s);
    EXPECT_EQ(interval({.type = Local, .ownership = Shared}), 0s) << "a friend's server would ascribe it to the friend";
    EXPECT_EQ(interval({.ownership = Shared, .capabilities = ConnectionCapability::Multiuser}), 15s);
}

TEST_F(TimelineSenderTest, TellsAControllerEverySecond) {
    const auto context = Play();
    page->timelines.video->token = "transient-1";
    Subscribe();
    Turn(100ms);  // the first ones come at once
    const auto heardAt = [&](std::chrono::seconds time) {
        const QByteArray position = "time=\"" + QByteArray::number(std::chrono::milliseconds(time).count()) + '"';
        return std::ranges::count_if(phone.Log(), [&](const auto& request) { return request.body.contains(position); });
    };
    for (auto time = 1s; time <= 3s; ++time) {
        page->timelines.video->position = time;
        Turn(1s);
        EXPECT_TRUE(Eventually([&] { return heardAt(time) > 0; }));
    }
    EXPECT_EQ(heardAt(1s) + heardAt(2s) + heardAt(3s), 3);
    const HttpRequest request = phone.Log().back();
    EXPECT_EQ(request.Line(), "POST /:/timeline/ HTTP/1.1");
    EXPECT_TRUE(request.body.contains("commandID=\"5\"")) << request.body.constData();
    EXPECT_TRUE(request.body.contains("state=\"playing\""));
    EXPECT_FALSE(request.body.contains("transient-1")) << "the connection is not encrypted";
    phone.ClearLog();
    lifetime.OnSuspending(ExtendedExecution::Denied);
    Turn(3s);
    EXPECT_EQ(phone.Log().size(), 0u);
}

TEST_F(TimelineSenderTest, AServerKeepsThePositionInTheFilmWhileAControllerFollowsTheFile) {
    const auto context = Play();
    Subscribe();
    page->timelines.video->position = 78min;
    page->positionInFile = 20min;
    Await(player->Timelines().TrySendTimelineAsync(TimelineSenderManager::Force::Yes, {}));
    EXPECT_TRUE(attic.Log().back().target.endsWith("&time=4680000")) << attic.Log().back().target.constData();
    const auto isFollowing = [](const auto& request) { return request.body.contains(R"(time="1200000")"); };
    EXPECT_TRUE(Eventually([&] { return std::ranges::any_of(phone.Log(), isFollowing); }));
}

TEST_F(TimelineSenderTest, ASlowServerHoldsUpNoController) {
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto context = Play();
    Subscribe();
    Turn(1s);
    EXPECT_TRUE(Eventually([&] { return !phone.Log().empty(); }));
    EXPECT_TRUE(Ask("/player/timeline/poll?commandID=6").startsWith("200 <MediaContainer"));

    page->timelines.video->playState = TimelineState::Paused;
    const auto sent = player->Timelines().TrySendTimelineAsync(TimelineSenderManager::Force::No, {});
    attic.Release();
    Await(sent);
    EXPECT_TRUE(attic.Log().back().target.contains("state=paused")) << "the server gets the latest state";
}

TEST_F(TimelineSenderTest, ASlowServerLearnsWhereAFilmWasLeftThoughAnotherPlays) {
    using enum TimelineSenderManager::Force;
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    auto& timelines = player->Timelines();
    auto& video = page->timelines.video;
    auto context = Play();
    Heard(attic, 1);
    std::vector<Async::Task<>> told;
    const auto tell = [&](TimelineState state, std::chrono::minutes position) {
        video->playState = state;
        video->position = position;
        told.push_back(timelines.TrySendTimelineAsync(Yes, {}));
    };
    tell(TimelineState::Playing, 41min);
    tell(TimelineState::Stopped, 42min);
    context.reset();
    const auto next =
        ReadItem("<Video type='movie' key='/library/metadata/8' ratingKey='8'/>", {},
                 Attic{.ownership = ConnectionOwnership::Owned, .address = attic.Url().toString()}.Client());
    page->Play(next);
    context = timelines.AddContext(next);
    tell(TimelineState::Buffering, 0min);
    tell(TimelineState::Playing, 1min);

    attic.EndDisturbances();
    attic.Release();
    for (const auto& task : told) Await(task);
    const auto heard = Heard(attic, 2);
    EXPECT_TRUE(heard[0].target.contains("ratingKey=7&") && heard[0].target.contains("state=stopped&time=2520000"))
        << heard[0].target.constData();
    EXPECT_TRUE(heard[1].target.contains("ratingKey=8&") && heard[1].target.contains("state=playing&time=60000"))
        << heard[1].target.constData();
}

TEST_F(TimelineSenderTest, ASlowServerLearnsWhereAFilmWasLeftThoughNothingPlays) {
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    auto& video = page->timelines.video;
    auto context = Play();
    Heard(attic, 1);
    video->playState = TimelineState::Stopped;
    video->position = 42min;
    const auto last = player->Timelines().TrySendTimelineAsync(TimelineSenderManager::Force::Yes, {});
    context.reset();
    video->position = 10min;  // the next page has only the position from before playback
    Turn(10s);
    const auto isHeard = TimelineSenderManager::WaitForReportsAsync("attic", {});
    EXPECT_FALSE(isHeard.IsDone()) << "the server would still answer with the old position";
    attic.EndDisturbances();
    attic.Release();
    Await(last);
    Await(isHeard);
    EXPECT_TRUE(Heard(attic, 1).front().target.endsWith("state=stopped&time=2520000"));
}

TEST_F(TimelineSenderTest, ASlowServerLearnsWhereAFilmWasLeftThoughTheProgramEnds) {
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto context = Play();
    Heard(attic, 1);
    page->timelines.video->playState = TimelineState::Stopped;
    page->timelines.video->position = 42min;
    const auto last = player->Timelines().TrySendTimelineAsync(TimelineSenderManager::Force::Yes, {});
    lifetime.OnSuspending(ExtendedExecution::Denied);
    EXPECT_TRUE(Heard(attic, 1).front().target.endsWith("state=stopped&time=2520000"));
    attic.EndDisturbances();
    attic.Release();
    Await(last);
}

TEST_F(TimelineSenderTest, AControllerThatHangsGetsTheLatestWhenItIsBack) {
    phone.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto context = Play();
    Subscribe();
    for (auto time = 1s; time <= 2s; ++time) {
        page->timelines.video->position = time;
        Turn(1s);
    }
    EXPECT_EQ(Heard(phone, 1).size(), 1u) << "only one request at a time";
    phone.Release();
    EXPECT_TRUE(Heard(phone, 1).front().body.contains(R"(time="2000")"));
}

TEST_F(TimelineSenderTest, TellsAControllerWhereItSaysThatItIsNow) {
    SetSecureDirectHostSuffix(".direct.example");
    const auto known = std::make_shared<TavuConnection>(QUrl("https://10-0-0-7.phone.direct.example:32433"));
    const auto phone = std::make_shared<TavuPlayer>("remote");
    phone->AddOrReplaceConnection(known);
    manager.AddPlayer(phone);
    known->SetConnectionState(ConnectionState::Available);
    manager.Publish();
    const auto way = [](const char* address) {
        return ControllerSubscription{.id = "remote", .address = QUrl(address)}.GetClient(1s)->Address().toString();
    };
    EXPECT_EQ(way("http://10.0.0.7:32433"), known->address.toString()) << "the known connection is encrypted";
    EXPECT_EQ(way("http://10.0.0.7:40001"), "http://10.0.0.7:40001") << "the controller was restarted";
    EXPECT_EQ(way("http://10.0.0.8:32433"), "http://10.0.0.8:32433") << "the controller is in another network";
    SetSecureDirectHostSuffix({});
}

TEST_F(TimelineSenderTest, TellsControllersThatWhatAUserPlaysEndsWithHim) {
    manager.SetMyTavuAccount({.accessToken = "jane-1", .id = 1001}, AccountChange::SignedIn);
    const auto context = Play();
    Subscribe();
    const auto says = [&](const char* state) {
        return Eventually([&] { return !phone.Log().empty() && phone.Log().back().body.contains(state); });
    };
    EXPECT_TRUE(says(R"(state="playing")"));
    manager.SetMyTavuAccount({}, AccountChange::SignedOut);
    EXPECT_TRUE(says(R"(state="stopped")"));
}

TEST_F(TimelineSenderTest, SaysGoodbyeButWaitsForNobodyWhoIsSilent) {
    const auto context = Play();
    Subscribe();
    Async::Home::Settle();
    lifetime.OnSuspending(ExtendedExecution::Denied);
    Await(player->DisconnectSubscriptionsAsync(MediaType::Music));
    EXPECT_TRUE(phone.Log().back().body.contains(R"(disconnected="1")")) << phone.Log().back().body.constData();
    EXPECT_FALSE(phone.Log().back().body.contains("Timeline")) << "the video does not continue";
    Subscribe();
    Await(player->DisconnectSubscriptionsAsync(MediaType::All));
    EXPECT_TRUE(phone.Log().back().body.contains(R"(<Timeline state="playing" type="video" continuing="1")"))
        << phone.Log().back().body.constData();

    phone.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Subscribe();
    const auto farewell = player->DisconnectSubscriptionsAsync({});
    Async::Home::Settle();
    EXPECT_FALSE(farewell.IsDone());
    Turn(1s);
    EXPECT_TRUE(farewell.IsDone());
}

TEST_F(TimelineSenderTest, AControllerMayWaitForTheNextTimeline) {
    const auto context = Play();
    const auto poll = [&](const char* controller) {
        return player->HandleRequestAsync(Command("/player/timeline/poll?wait=1&commandID=9", controller));
    };
    Async::Home::Settle();
    const auto next = poll("remote");
    EXPECT_EQ(Ask("/player/playback/pause"), "200") << "a waiting poll does not delay commands";
    Async::Home::Settle();
    page->timelines.video->playState = TimelineState::Paused;
    Await(player->Timelines().TrySendTimelineAsync(TimelineSenderManager::Force::No, {}));
    const auto answer = Await(next);
    EXPECT_EQ(answer.headers.Get("X-Tavu-Client-Identifier"), preferences->DeviceUuid().toUtf8());
    EXPECT_TRUE(ToText(answer).startsWith("200 <MediaContainer location=\"fullScreenVideo\" commandID=\"9\""));

    const auto last = poll("remote");
    EXPECT_EQ(Ask("/player/timeline/unsubscribe"), "200");
    EXPECT_EQ(ToText(Await(last)), "200 <MediaContainer commandID=\"9\" disconnected=\"1\" />");
    EXPECT_EQ(Ask("/player/timeline/unsubscribe"), "404");

    // Without a page that has timelines, a waiting poll ends with an error.
    const auto hopeless = poll("remote");
    page.reset();
    Turn(60s);
    EXPECT_EQ(ToText(Await(hopeless)), "503");
}

TEST_F(TimelineSenderTest, ControllersComeAndGo) {
    QStringList heard;
    const QObject context;
    QObject::connect(&events, &EventManager::remoteControllerAdded, &context,
                     [&](const QString& name) { heard << "+" + name; });
    QObject::connect(&events, &EventManager::remoteControllerRemoved, &context,
                     [&](const QString& name) { heard << "-" + name; });
    QObject::connect(&events, &EventManager::allRemoteControllersRemoved, &context, [&] { heard << "-all"; });
    QObject::connect(&events, &EventManager::hasRemoteControllerChanged, &context,
                     [&](bool has) { heard << (has ? "some" : "none"); });

    Subscribe("ann");
    Turn(60s);
    Subscribe("tom");
    Turn(40s);
    EXPECT_EQ(std::exchange(heard, {}), QStringList({"+Phone of ann", "some", "+Phone of tom", "-Phone of ann"}));
    const auto poll = player->HandleRequestAsync(Command("/player/timeline/poll?wait=1&commandID=6", "tom"));
    Await(events.NotifySelectedPlayerChangedAsync(nullptr, std::make_shared<TavuPlayer>("den")));
    EXPECT_EQ(heard, QStringList({"-all", "none"}));
    EXPECT_EQ(ToText(Await(poll)), "200 <MediaContainer commandID=\"6\" disconnected=\"1\" />")
        << "the selected player reports its own playback";

    PlayerCommand nameless = Command("/player/timeline/subscribe?port=1&commandID=1", "ann");
    nameless.headers.Set("X-Tavu-Device-Name", "\r\n");
    Ask(nameless);
    EXPECT_EQ(std::exchange(heard, {}).value(2), "+127.0.0.5");
    preferences->ListenForRemoteControlCommands.Set(false);
    EXPECT_TRUE(Eventually([&] { return heard == QStringList({"-all", "none"}); }))
        << "the user has switched remote control off";
    preferences->ListenForRemoteControlCommands.Set(true);

    for (const char* wrong : {"port=1", "port=70000&commandID=1", "port=1&protocol=ftp&commandID=1"})
        EXPECT_EQ(Ask(QString("/player/timeline/subscribe?") + wrong), "400") << wrong;

    heard.clear();
    for (int i = 0; i < 200; ++i) Ask("/player/timeline/subscribe?port=1&commandID=1", QByteArray::number(i));
    EXPECT_EQ(Ask("/player/timeline/subscribe?port=1&commandID=1", "tom"), "200")
        << "invented controllers do not keep real ones out";
    EXPECT_EQ(heard.filter("+Phone").size() - heard.filter("-Phone").size(), 50)
        << "the number of controllers is limited";
}
