#include "PlayerEndpointTest.h"

#include <Foundation/ThisPlayer/PubSubPlayerRequestHandler.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/PubSub/MyTavuPubSubClient.h>
#include <StandIn/AccountService.h>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// Controllers reach the device through the account service alone, and wait there for their answers.
struct RelayedCommandsTest : PlayerEndpointTest {
    RelayedCommandsTest() {
        MyTavuHosts::Initialize({.pubSubService = account.Url().toString()});
        account.On("POST /reply", HttpAnswer());
        client.Connect("den", {.accessToken = "jane-1", .id = 1001});
        relay->SetIsRunning(true);
        EXPECT_TRUE(Eventually([&] { return account.Log("/sub/**").size() == 1; }));
    }
    ~RelayedCommandsTest() override { MyTavuHosts::Initialize({}); }

    QByteArray Command(const QByteArray& command) const {
        return "<Command clientIdentifier=\"remote\" deviceName=\"Phone\" replyEndpoint=\"" +
               account.Url("/reply").toEncoded() + "\" " + command + "/>";
    }
    static QByteArray Event(const QByteArray& commands, const QByteArray& more = {}) {
        return more + "data: <Message command=\"processRemoteControlCommand\">\ndata: " + commands + "</Message>\n\n";
    }
    /// The next answer that a controller gets.
    QByteArray Reply() {
        if (!Eventually([&] { return !account.Log("POST /reply").empty(); })) throw std::runtime_error("No reply came");
        const QByteArray body = account.Log("POST /reply").back().body;
        account.ClearLog();
        return body;
    }

    StandIn::AccountService account;
    MyTavuPubSubClient client{clock};
    const std::shared_ptr<PubSubPlayerRequestHandler> relay = Async::Make<PubSubPlayerRequestHandler>(player, client);
};

}  // namespace

TEST_F(RelayedCommandsTest, ComeInPiecesAndAcrossADroppedLine) {
    EXPECT_EQ(account.Log("/sub/**").back().target, "/sub/eventsource/1001/den?X-Tavu-Token=jane-1");
    const QByteArray play =
        Event(Command("commandID=\"1\" path=\"/player/playback/seekTo\" queryOffset=\"1000\""), "id: 41\nretry: 50\n");
    account.Events().Write(play.left(60));
    account.ClearLog();
    Async::Home::Settle();
    EXPECT_EQ(page->commands, QStringList());
    account.Events().Write(play.mid(60) + "data: <Message command=\"proc");
    EXPECT_EQ(Reply(), "");
    EXPECT_EQ(page->commands, QStringList("seekTo 1000 All"));

    account.Events().HangUp();
    account.ClearLog();
    clock.Run();
    EXPECT_TRUE(Eventually([&] { return !account.Log("/sub/**").empty(); }));
    EXPECT_EQ(account.Log("/sub/**").front().Header("Last-Event-ID"), "41");
    account.Events().Write(Event(Command("commandID=\"2\" path=\"/player/navigation/home\"")));
    EXPECT_EQ(Reply(), "") << "the incomplete event from the dropped connection is discarded";
    EXPECT_EQ(page->commands, QStringList({"seekTo 1000 All", "home"}));

    account.ClearLog();
    EXPECT_TRUE(Eventually([&] {
        clock.Advance(1min);
        return !account.Log("/sub/**").empty();
    })) << "reconnects after silence, since routers drop idle connections without notice";
}

TEST_F(RelayedCommandsTest, GetTheirAnswers) {
    const auto ask = [&](const QByteArray& commands) {
        account.Events().Write(Event(commands));
        return Reply();
    };
    EXPECT_EQ(ask(Command("commandID=\"1\" path=\"/player/playback/dance\"")),
              "\xEF\xBB\xBF<Response code=\"400\" status=\"Bad%20Request\" />");
    EXPECT_TRUE(ask(Command("path=\"/player/navigation/home\"") + Command("path=\"/player/navigation/back\""))
                    .contains("code=\"400\""))
        << "only one command in a message";
    EXPECT_EQ(page->commands, QStringList());

    page->Play(ReadItem("<Video type='movie' key='/library/metadata/7'/>"));
    page->timelines.video->token = "transient-1";
    const QByteArray timeline = ask(Command("commandID=\"2\" path=\"/player/timeline/poll\""));
    EXPECT_TRUE(timeline.contains("key=\"/library/metadata/7\"")) << timeline.constData();
    EXPECT_FALSE(timeline.contains("transient-1")) << "the reply is not encrypted";
    EXPECT_EQ(Ask("/player/timeline/unsubscribe"), "404") << "a relayed poll is no subscription";

    // None of these messages gets an answer, but the command after them does.
    account.Events().Write("data: no XML\n\n" + Event("") +
                           Event(Command("path=\"/player/timeline/subscribe\" commandID=\"3\"")) +
                           Event("<Command path=\"/player/navigation/home\"/>"));
    preferences->ListenForRemoteControlCommands.Set(true);
    EXPECT_TRUE(Eventually([&] { return page->commands == QStringList("home"); }));
    preferences->ListenForRemoteControlCommands.Set(false);
    EXPECT_TRUE(ask(Command("path=\"/player/navigation/home\"")).contains("code=\"503\""));
}
