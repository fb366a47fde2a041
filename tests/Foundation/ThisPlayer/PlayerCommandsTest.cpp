#include "PlayerEndpointTest.h"

#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/ThisPlayer/HttpPlayerRequestHandler.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Listener/HttpListener.h>
#include <Net/RemoteControl/RemoteControlError.h>
#include <StandIn/MediaServer.h>
#include <Support/FakeNetwork.h>
#include <Support/OtherHost.h>

#include <QScopeGuard>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

const HttpAnswer identity = HttpAnswer::Xml("<MediaContainer machineIdentifier='attic'/>");

}  // namespace

TEST_F(PlayerEndpointTest, RefusesInTheOrderThatControllersKnow) {
    PlayerCommand command = Command("/player");
    command.headers = {};
    const MyTavuAccount tom{.accessToken = "tom-1", .id = 1002, .isLocked = true};
    const auto shown = std::exchange(page, nullptr);
    PageNavigation::SetCurrentPage(nullptr, {});

    preferences->ListenForRemoteControlCommands.Set(false);
    EXPECT_EQ(Ask(command), "503");
    preferences->ListenForRemoteControlCommands.Set(true);
    EXPECT_EQ(Ask(command), "400") << "no section";
    command.path = "/player/playback/play";
    manager.SetMyTavuAccount(tom, AccountChange::SignedIn);
    EXPECT_EQ(Ask(command), "403");
    manager.SetMyTavuAccount({}, AccountChange::SignedOut);
    EXPECT_EQ(Ask(command), "503") << "no page";
    PageNavigation::SetCurrentPage(shown.get(), {});
    EXPECT_EQ(Ask(command), "400") << "no target identifier";
    command.headers.Set("X-Tavu-Target-Client-Identifier", preferences->DeviceUuid().toUtf8() + "A");
    EXPECT_EQ(Ask(command), "404") << "the identifier of another device";
    command.headers.Set("X-Tavu-Target-Client-Identifier", preferences->DeviceUuid().toUtf8());
    EXPECT_EQ(Ask(command), "400") << "no controller identifier";
    command.headers.Set("X-Tavu-Client-Identifier", "remote");
    EXPECT_EQ(shown->commands, QStringList());
    EXPECT_EQ(Ask(command), "200");
    EXPECT_EQ(shown->commands, QStringList("play fallback All"));
}

TEST_F(PlayerEndpointTest, HandsCommandsToThePage) {
    const struct {
        const char* address;
        const char* answer;
        QStringList commands;
    } cases[] = {
        {"playback/pause?type=MUSIC", "200", {"pause Music"}},
        {"playback/stop?type=2", "200", {"stop Music"}},
        {"playback/pause?type=sound", "400", {}},
        {"playback/dance", "400", {}},
        {"playback/seekTo?offset=1500&type=video", "200", {"seekTo 1500 Video"}},
        {"playback/seekTo?offset=-1", "400", {}},
        {"playback/skipTo?key=%2FplayQueues%2F3%2Fitems%2F7", "200", {"skipTo /playQueues/3/items/7 All"}},
        {"playback/skipTo", "400", {}},
        {"playback/setParameters?volume=57&repeat=2&commandID=3", "200", {"setVolume 0.57 All", "setRepeat All All"}},
        {"playback/setParameters?shuffle=1&volume=900&repeat=1", "400", {"setShuffle On All"}},
        {"playback/setParameters?volume=loud", "400", {}},
        {"playback/setStreams?subtitleStreamID=&type=video", "200", {"setStreamIds -1 -1 0 Video"}},
        {"playback/setStreams?audioStreamID=x", "400", {}},
        {"playback/setStreams", "400", {}},
        {"navigation/home", "200", {"home"}},
        {"navigation/select", "405", {}},
        {"navigation/away", "400", {}},
        {"application/sendString?text=x", "405", {}},
        {"mirror/queue", "400", {}},
        {"weather/rain", "400", {}},
    };
    for (const auto& [address, answer, commands] : cases) {
        EXPECT_EQ(Ask(QString("/player/") + address), answer) << address;
        EXPECT_EQ(std::exchange(page->commands, {}), commands) << address;
    }
    EXPECT_THROW(Ask("/player/playback/seekTo?offset=soon"), std::invalid_argument);

    page->failure = std::make_exception_ptr(TavuErrorException(ToError(RemoteControlError::StreamNotFound)));
    EXPECT_TRUE(Ask("/player/playback/setStreams?videoStreamID=1").startsWith("500 <Response code=\"10003\""));
    page->failure = std::make_exception_ptr(Async::OperationCanceled());
    EXPECT_EQ(Ask("/player/playback/play"), "503") << "cancelled, as when the application is suspended";
}

TEST_F(PlayerEndpointTest, DoesNoCommandTwice) {
    EXPECT_EQ(Ask("/player/playback/play?commandID=7"), "200");
    EXPECT_EQ(Ask("/player/playback/play?commandID=7"), "200");
    EXPECT_EQ(std::exchange(page->commands, {}).size(), 2)
        << "repetitions are recognised only for subscribed controllers";

    Ask("/player/timeline/subscribe?port=1&commandID=1");
    for (const char* repeated : {"playback/play?commandID=8", "playback/play?type=x&commandID=9"}) {
        const QByteArray answer = Ask(QString("/player/") + repeated);
        EXPECT_EQ(Ask(QString("/player/") + repeated), answer) << "the first answer is repeated";
    }
    EXPECT_EQ(Ask("/player/playback/play?commandID=8"), "200") << "only the last command counts as repeated";
    EXPECT_EQ(page->commands.size(), 2);
}

TEST_F(PlayerEndpointTest, DoesOneCommandAfterTheOther) {
    Ask("/player/timeline/subscribe?port=1&commandID=1");
    const Async::Completion<> end;
    page->obstacle = end.Awaited();
    const auto first = player->HandleRequestAsync(Command("/player/playback/play?commandID=2"));
    const auto second = player->HandleRequestAsync(Command("/player/playback/pause", "tablet"));
    EXPECT_EQ(Ask("/player/timeline/poll?commandID=3"), "200 <MediaContainer commandID=\"1\" />")
        << "a poll does not wait for commands, and has the id of the last completed one";
    EXPECT_EQ(page->commands, QStringList("play fallback All"));

    // The first command has opened another page.
    const auto next = Async::Make<PlayingPage>();
    end.Set();
    Await(first);
    Await(second);
    Async::Home::Settle();
    EXPECT_EQ(Ask("/player/timeline/poll?commandID=3"), "200 <MediaContainer commandID=\"3\" />");
    EXPECT_EQ(next->commands, QStringList("pause All"));
}

TEST_F(PlayerEndpointTest, WaitsForNobodyWhoIsAskedSomething) {
    const Async::Completion<> answer;
    page->obstacle = answer.Awaited();
    const auto first = player->HandleRequestAsync(Command("/player/playback/play"));
    const auto second = player->HandleRequestAsync(Command("/player/playback/pause", "tablet"));
    Async::Home::Settle();
    EXPECT_FALSE(first.IsDone());
    emit events.userAsked();
    EXPECT_EQ(ToText(Await(first)), "200");
    EXPECT_TRUE(Eventually([&] { return page->commands == QStringList({"play fallback All", "pause All"}); }));
    answer.Set();
    EXPECT_EQ(ToText(Await(second)), "200");
}

TEST_F(PlayerEndpointTest, PlaysWhatAControllerNames) {
    HttpServer server;
    server.On("/library/metadata/7",
              HttpAnswer::Xml("<MediaContainer><Video type='movie' title='Low Tide'/></MediaContainer>"));
    server.On("/library/metadata/8/children",
              HttpAnswer::Xml("<MediaContainer><Video type='episode'/><Video type='episode'/></MediaContainer>"));
    server.On("/identity", identity);
    server.On("/playQueues/3", HttpAnswer::Xml("<MediaContainer><Track type='track' key='/1' title='One'/>"
                                               "<Track type='track' key='/2' title='Two'/></MediaContainer>"));
    server.On("/library/metadata/9", HttpAnswer::Xml("<MediaContainer/>"));
    const QString from = "&address=127.0.0.2&token=transient-1&port=" + QString::number(server.Url().port());
    const auto play = [&](const QString& what) { return Ask("/player/playback/playMedia?" + what + from); };

    EXPECT_EQ(play("key=/library/metadata/7&offset=1500&mediaIndex=1"), "200");
    EXPECT_EQ(server.Log().back().target, "/library/metadata/7?X-Tavu-Token=transient-1");
    EXPECT_EQ(play("containerKey=/playQueues/3%3Fown%3D0&key=/2"), "200");
    EXPECT_EQ(server.Log().back().target,
              "/playQueues/3?own=1&owner=" + preferences->DeviceUuid().toUtf8() + "&X-Tavu-Token=transient-1");
    EXPECT_EQ(Ask("/player/mirror/details?key=/library/metadata/7/children" + from), "200");
    EXPECT_EQ(play("key=/library/metadata/7&type=photo"), "200");
    EXPECT_EQ(page->commands, QStringList({"playVideo Low Tide 1 1500", "playQueue Two Music -1 0",
                                           "showDetails Low Tide", "displayPhotos Low Tide"}))
        << "the last one is a clip among photos";
    for (const char* wrong : {"offset=1", "key=/library/metadata/8/children", "key=/library/metadata/9", "key=/nothing",
                              "containerKey=/playQueues/3&key=/4", "key=/library/metadata/7&protocol=ftp",
                              "key=/library/metadata/7&offset=-1"})
        EXPECT_EQ(play(wrong), "400") << wrong;
    EXPECT_EQ(Ask("/player/playback/playMedia?key=/1&machineIdentifier=nobody"), "400")
        << "the command names no address";
    EXPECT_EQ(page->commands.size(), 4);
}

TEST_F(PlayerEndpointTest, FindsAnItemAnywhereInALongQueue) {
    const StandIn::MediaServer server({}, {.films = 20, .queueWindow = 5});
    const auto client = Attic{.address = server.Url().toString()}.Client();
    const auto films = Await(client->GetContainerAsync("/library/sections/5/all"))->Children();
    Await(client->PostContainerAsync("/playQueues?uri=library://x/directory/%252Flibrary%252Fsections%252F5%252Fall"));
    for (const std::size_t place : {0, 11, 19}) {
        EXPECT_EQ(Ask("/player/playback/playMedia?containerKey=/playQueues/1&address=127.0.0.2&port=" +
                      QString::number(server.Url().port()) + "&key=" + films.at(place)->Get("key")),
                  "200");
        EXPECT_EQ(page->commands.back(), "playQueue " + films.at(place)->Get("title") + " Video -1 0");
    }
}

TEST_F(PlayerEndpointTest, PlaysHereThoughTheUserHasChosenAnotherPlayer) {
    HttpServer server, den({.address = "127.0.0.8"});
    server.On("/identity", identity);
    server.On("/library/metadata/7",
              HttpAnswer::Xml("<MediaContainer><Video type='movie' title='Low Tide'/></MediaContainer>"));
    den.On("/player/timeline/subscribe", HttpAnswer());
    den.On("/player/timeline/unsubscribe", HttpAnswer());
    SetSelfServerPort(1);
    const auto reset = qScopeGuard([] { SetSelfServerPort(std::nullopt); });
    const auto chosen = std::make_shared<TavuPlayer>("den");
    chosen->AddOrReplaceConnection(std::make_shared<TavuConnection>(den.Url()));
    const auto players = Async::Make<PlayerSubscriptionManager>(events, clock);
    Await(players->SubscribeAsync(chosen));

    Async::Deferral question;  // whether to continue here, which nobody answers
    const QObject context;
    QObject::connect(&events, &EventManager::selectedPlayerChanged, &context,
                     [&](const auto&, const auto&, const Async::Deferral& deferral) { question = deferral; });
    bool isPlayedHere = false;
    page->onCommand = [&] { isPlayedHere = !players->Player(); };
    const QString film = "/player/playback/playMedia?key=/library/metadata/7&address=127.0.0.2&port=";
    EXPECT_EQ(Ask(film + QString::number(server.Url().port())), "200");
    EXPECT_EQ(page->commands, QStringList("playVideo Low Tide -1 0"));
    EXPECT_TRUE(isPlayedHere);
    EXPECT_EQ(den.Log("/player/timeline/unsubscribe").size(), 1);
}

TEST_F(PlayerEndpointTest, FollowsAQueueThatTheControllerHasChanged) {
    HttpServer server;
    server.On("/playQueues/3", HttpAnswer::Xml("<MediaContainer playQueueID='3' playQueueSelectedItemID='7'>"
                                               "<Track type='track' playQueueItemID='7'/></MediaContainer>"));
    const auto queues = Async::Make<ApplicationPlayQueueManager>(*preferences, manager);
    const auto before = ReadContainer(
        "<MediaContainer playQueueID='3' playQueueSelectedItemID='7'>"
        "<Track type='track' playQueueItemID='7'/>"
        "<Track type='track' playQueueItemID='8'/></MediaContainer>",
        "/playQueues/3", Attic{.address = server.Url().toString()}.Client());
    queues->SetCurrentPlayQueue(std::make_shared<PlayQueue>(before, MediaType::Music, PlayQueue::Origin()));
    EXPECT_EQ(Ask("/player/playback/refreshPlayQueue?playQueueID=4&type=music"), "200");
    EXPECT_EQ(Ask("/player/playback/refreshPlayQueue?playQueueID=3&type=music"), "200");
    EXPECT_TRUE(
        Eventually([&] { return queues->GetPlayQueue(MediaType::Music)->GetContainer()->Children().size() == 1; }));
    EXPECT_EQ(server.Log().size(), 1);
}

TEST_F(PlayerEndpointTest, PlaysNothingThatAnotherUserAskedFor) {
    HttpServer server;
    server.On("/identity", identity);
    server.On("/library/metadata/7",
              HttpAnswer::Xml("<MediaContainer><Video type='movie' title='Low Tide'/></MediaContainer>"));
    server.Disturb("/library/metadata/7", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    manager.SetMyTavuAccount({.accessToken = "jane-1", .id = 1001}, AccountChange::SignedIn);
    const QString film = "/player/playback/playMedia?key=/library/metadata/7&address=127.0.0.2&port=";
    const auto answer = player->HandleRequestAsync(Command(film + QString::number(server.Url().port())));
    ASSERT_TRUE(Eventually([&] { return !server.Log("/library/metadata/7").empty(); }));

    manager.SetMyTavuAccount({.accessToken = "mia-1", .id = 1003}, AccountChange::Switched);
    server.Release();
    EXPECT_NE(ToText(Await(answer)), "200");
    EXPECT_EQ(page->commands, QStringList());
    manager.SetMyTavuAccount({}, AccountChange::SignedOut);
}

TEST_F(PlayerEndpointTest, GivesNoTokenToAnAddressThatAControllerNames) {
    const auto attic = std::make_shared<TavuServer>("attic");
    const auto connection = std::make_shared<TavuConnection>(QUrl("https://attic.example"));
    connection->accessToken = QString("the user's own");
    attic->AddOrReplaceConnection(connection);
    manager.AddServer(attic);
    attic->TrySetActiveConnection(nullptr);  // it cannot be reached just now

    allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
    HttpServer liar;
    liar.On("/identity", identity);
    Ask("/player/playback/playMedia?key=/1&machineIdentifier=attic&address=127.0.0.2&port=" +
        QString::number(liar.Url().port()));
    EXPECT_EQ(liar.Log("/1").size(), 1u);
    EXPECT_EQ(liar.Tokens(), std::set<QByteArray>());
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Invalid;
}

TEST_F(PlayerEndpointTest, SendsTokensOverPlainHttpOnlyAsTheUserAllows) {
    using enum AutoDowngradeToInsecureConnection;
    HttpServer attic;
    const HttpServer pace({.address = "127.0.0.9"});
    const OtherHost address("10.0.0.5", attic);
    SetSecureDirectHostSuffix(".direct.example");
    FakeNetwork network;
    const struct {
        AutoDowngradeToInsecureConnection setting;
        const char* subnet;
        bool isAsked;
    } cases[] = {{Never, "10.0.0.0/24", false},
                 {OnSameNetwork, "192.168.1.0/24", false},
                 {OnSameNetwork, "10.0.0.0/24", true},
                 {Always, "192.168.1.0/24", true}};
    for (const auto& [setting, subnet, isAsked] : cases) {
        allowInsecureConnections = setting;
        network.state.subnets = {QHostAddress::parseSubnet(subnet)};
        attic.ClearLog();
        const auto answer = player->HandleRequestAsync(
            Command("/player/playback/"
                    "playMedia?key=/1&protocol=https&address=10-0-0-5.attic.direct.example&port=32400&token=t"));
        EXPECT_TRUE(Eventually([&] {
            if (attic.Log().empty()) clock.Advance(1s);  // it does not answer over https
            // The clock goes on no faster than requests do, or the one over http would come too late, too.
            Await(TavuHttpClient{}.SendAsync({.url = pace.Url("/")}));
            return answer.IsDone();
        }));
        EXPECT_EQ(!attic.Log().empty(), isAsked) << int(setting) << subnet;
    }
    SetSecureDirectHostSuffix({});
    allowInsecureConnections = Invalid;
}

TEST_F(PlayerEndpointTest, KnowsAServerByItsAddress) {
    HttpServer server;
    server.On("/library/metadata/7",
              HttpAnswer::Xml("<MediaContainer><Track type='track' title='One'/></MediaContainer>"));
    const auto attic = std::make_shared<TavuServer>("attic");
    const auto connection = std::make_shared<TavuConnection>(server.Url());
    connection->accessToken = QString("own");
    attic->AddOrReplaceConnection(connection);
    manager.AddServer(attic);
    attic->TrySetActiveConnection(connection);
    connection->SetConnectionState(ConnectionState::Available);
    connection->SetIdentified(true);
    EXPECT_EQ(Ask("/player/playback/playMedia?key=/library/metadata/7&address=127.0.0.2&port=" +
                  QString::number(server.Url().port())),
              "200");
    EXPECT_EQ(server.Tokens(), std::set<QByteArray>{"own"}) << "the known server is asked, with its own token";

    const HttpServer printer({.address = "127.0.0.1"});
    const QString jobs = QUrl::toPercentEncoding(printer.Url("/clean").toString());
    for (const QString command : {"mirror/details?key=", "playback/playMedia?key=/x&containerKey="})
        EXPECT_EQ(Ask("/player/" + command + jobs + "&machineIdentifier=attic"), "400");
    EXPECT_TRUE(printer.Log().empty()) << "other programs on this machine are not reached through us";
}

TEST_F(PlayerEndpointTest, AsksNothingOfOtherProgramsOnThisMachine) {
    HttpServer printer({.address = "127.0.0.1"});
    const QString port = QString::number(printer.Url().port());
    for (const QString host : {"127.0.0.1", "localhost", "0.0.0.0", "[::ffff:127.0.0.1]"}) {
        EXPECT_EQ(Ask("/player/playback/playMedia?key=/clean?heads=1&address=" + host + "&port=" + port), "400");
        EXPECT_EQ(Ask("/player/mirror/details?key=/clean&address=" + host + "&port=" + port), "400");
    }
    EXPECT_GE(printer.Log().size(), 4u);
    for (const auto& request : printer.Log()) EXPECT_EQ(request.target, "/identity");
}

TEST_F(PlayerEndpointTest, AnswersThroughTheListener) {
    const HttpListener listener({Async::Make<HttpPlayerRequestHandler>(player)}, 0);
    const auto ask = [&](const QString& path) {
        const QUrl url(QStringLiteral("http://127.0.0.1:%1").arg(listener.Port()) + path);
        const auto response = Await(TavuHttpClient().SendAsync({.url = url, .headers = Command("").headers}));
        return QByteArray::number(response->StatusCode()) + ' ' + Await(response->ReadContentAsync(1 << 20));
    };
    EXPECT_EQ(ask("/player/navigation/home?commandID=1"), "200 ");
    EXPECT_EQ(page->commands, QStringList("home"));
    EXPECT_TRUE(ask("/player/timeline/poll?commandID=2").startsWith("200 <MediaContainer commandID=\"2\""));
    EXPECT_THROW(ask("/player/playback/seekTo?offset=soon"), TavuException) << "the listener closes the connection";
}
