#include <Foundation/OtherPlayers/HttpTimelineRequestHandler.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Process.h>
#include <Foundation/Servers/OpenServer.h>
#include <Net/Devices/Addresses.h>
#include <Net/Listener/HttpListener.h>
#include <Net/Storage/SavedAny.h>

#include <Foundation/Pages/ShownPage.h>
#include <StandIn/MediaServer.h>
#include <StandIn/Player.h>
#include <Support/Await.h>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// This device controls the player in the den, which plays what is in the attic.
class RemotePlayerTest : public testing::Test {
protected:
    RemotePlayerTest() {
        SetSelfServerPort(listener.Port());
        PageNavigation::SetCurrentPage(page.get(), {});
        QObject::connect(&process.events, &EventManager::selectedPlayerChanged, &context,
                         [this](const auto& before, const auto& after) {
                             changes << (before ? before->name : "none") + " -> " + (after ? after->name : "none");
                         });
        Await(OpenServerAsync(attic.Url().toString(), {}));
    }
    ~RemotePlayerTest() override {
        PageNavigation::SetCurrentPage(nullptr, {});
        SetSelfServerPort(std::nullopt);
    }

    static RemotePlayer Known(const StandIn::Player& player) {
        const auto known = std::make_shared<TavuPlayer>(player.Identifier());
        known->name = QString::fromLatin1(player.Announcement()[1].second);
        known->playerCapabilities = PlayerProtocolCapability::Timeline | PlayerProtocolCapability::Playback |
                                    PlayerProtocolCapability::PlayQueues;
        known->AddOrReplaceConnection(std::make_shared<TavuConnection>(player.Url()));
        TavuServerManager::Current()->AddPlayer(known);
        return known;
    }

    /// Plays a section from this item on.
    void Play(const QString& section, std::size_t index) {
        const auto items = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(section));
        const auto queue =
            Await(playQueues->CreatePlayQueueAsync({.container = items, .selectedItem = items->Children().at(index)}));
        const auto client = CreateRemoteControlClient(players->Player(), queue->Type());
        Await(client->PlayMediaAsync(queue->GetContainer(), queue->SelectedItem(), client->GetNextCommandId()));
    }
    QString Selected(MediaType type) const {
        const auto queue = PlayQueueManager::Get()->GetPlayQueue(type);
        return queue ? queue->SelectedItem()->GetTitle() : QString("none");
    }
    /// Sends timelines as a player does, and returns the HTTP status.
    int Tell(const QByteArray& timelines, const QByteArray& playerId) const {
        const TavuHttpClient client{.sendTavuHeaders = false};
        const QUrl url(QStringLiteral("http://127.0.0.1:%1/:/timeline/").arg(listener.Port()));
        HeaderTable headers;
        if (!playerId.isEmpty()) headers.Add("X-Tavu-Client-Identifier", playerId);
        return Await(client.SendAsync(
                         {.method = HttpVerb::Post, .url = url, .headers = headers, .postData = ToDevice(timelines)}))
            ->StatusCode();
    }

    Async::ManualClock clock;
    Process process{ProcessRole::Window, LogIdentifier::Tavu};
    StandIn::MediaServer attic;
    std::optional<StandIn::Player> den{std::in_place};
    const std::shared_ptr<PlayerSubscriptionManager> players =
        Async::Make<PlayerSubscriptionManager>(process.events, clock);
    const std::shared_ptr<ApplicationPlayQueueManager> playQueues =
        Async::Make<ApplicationPlayQueueManager>(*process.preferences, *process.serverManager);
    const std::shared_ptr<RemotePlayQueueManager> mirror =
        Async::Make<RemotePlayQueueManager>(*players, process.events);
    const HttpListener listener{{Async::Make<HttpTimelineRequestHandler>()}, 0};
    const std::shared_ptr<ShownPage> page = Async::Make<ShownPage>();
    QObject context;
    QStringList changes;
};

}  // namespace

TEST_F(RemotePlayerTest, MirrorsWhatThePlayerPlays) {
    Await(players->SubscribeAsync(Known(*den)));
    EXPECT_EQ(changes, QStringList{"none -> Den"});
    Play("/library/sections/1/all?type=1", 3);
    const QString fourth = playQueues->GetPlayQueue(MediaType::Video)->SelectedItem()->GetTitle();
    EXPECT_TRUE(Eventually([&] { return Selected(MediaType::Video) == fourth; }));
    EXPECT_EQ(PlayQueueManager::Get(), mirror.get());
    EXPECT_EQ(Selected(MediaType::Music), "none");

    den->PlayNext();
    EXPECT_TRUE(Eventually([&] { return Selected(MediaType::Video) != fourth; }));
    const auto queue = mirror->GetPlayQueue(MediaType::Video);
    const int next = *queue->SelectedItemId();
    EXPECT_EQ(queue->GetIndexOfItem(*queue->SelectedItem()), 4);

    // Edits here reach the player.
    const auto isTold = [&](std::size_t times) {
        return Eventually([&] { return den->Log("/player/playback/refreshPlayQueue").size() == times; });
    };
    Await(mirror->DeletePlayQueueItemAsync(queue, next + 1));
    EXPECT_TRUE(isTold(1));
    Await(mirror->AddToPlayQueueAsync(queue, queue->SelectedItem(), false, PlayQueueClient::Place::Next));
    EXPECT_TRUE(isTold(2));

    Await(players->UnsubscribeAsync());
    EXPECT_EQ(mirror->GetPlayQueue(MediaType::Video), nullptr);
    EXPECT_EQ(PlayQueueManager::Get(), playQueues.get());
    EXPECT_EQ(den->Log("/player/timeline/unsubscribe").size(), 1);
    EXPECT_EQ(changes.back(), "Den -> none");
}

TEST_F(RemotePlayerTest, NamesWhatPlaysThoughTheServerHasLostItsQueue) {
    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all?type=1"));
    const auto isShown = [&](std::size_t place) {
        return Eventually([&] { return Selected(MediaType::Video) == films->Children()[place]->GetTitle(); });
    };
    Await(players->SubscribeAsync(Known(*den)));
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(isShown(3));
    const auto lost = mirror->GetPlayQueue(MediaType::Video);
    Await(TavuHttpClient().SendAsync({.url = attic.Url("/instruct/lose-queues")}, {}));
    const auto other = Await(playQueues->CreatePlayQueueAsync(
        {.container = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/2/all?type=4"))}));
    ASSERT_EQ(other->Id(), lost->Id()) << "the number belongs to somebody else's queue now";

    QStringList shown;
    QObject::connect(mirror.get(), &PlayQueueManager::playQueueChanged, &context, [&](MediaType type) {
        if (type == MediaType::Video) shown << Selected(type);
    });
    den->PlayNext();
    EXPECT_TRUE(isShown(4));
    EXPECT_EQ(shown.size(), 1) << shown.join(", ").toStdString();
    EXPECT_EQ(mirror->GetPlayQueue(MediaType::Video)->ItemCount(), 1);

    Await(players->UnsubscribeAsync());
    Await(players->SubscribeAsync(Known(*den)));
    EXPECT_TRUE(isShown(4)) << "also for a device that did not know the queue before";
}

TEST_F(RemotePlayerTest, ShowsTheNextUserOnlyWhatTheServerShowsHim) {
    process.serverManager->SetMyTavuAccount({.accessToken = "jane-1", .id = 1001});
    const auto listed = Known(*den);
    listed->Connections().front()->origin = ConnectionOrigin::MyTavu;  // its address leaves with the user
    Await(players->SubscribeAsync(listed));
    Play("/library/sections/1/all?type=1", 3);
    EXPECT_TRUE(Eventually([&] { return mirror->GetPlayQueue(MediaType::Video) != nullptr; }));
    attic.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer = {.status = 403}; });
    process.serverManager->SetMyTavuAccount({.accessToken = "mia-1", .id = 1003}, AccountChange::Switched);
    EXPECT_EQ(mirror->GetPlayQueue(MediaType::Video), nullptr);
    EXPECT_TRUE(Eventually([&] { return !players->Player(); })) << "the next user has not chosen this player";
    EXPECT_TRUE(Eventually([&] { return den->Log("/player/timeline/unsubscribe").size() == 1; }));
    Await(players->SubscribeAsync(Known(*den)));
    Await(Async::Emitted(mirror.get(), &RemotePlayQueueManager::mirroringFailed));
    EXPECT_EQ(mirror->GetPlayQueue(MediaType::Video), nullptr);
}

TEST_F(RemotePlayerTest, LeavesAPlayerThatDoesNotAnswerAnyMore) {
    Await(players->SubscribeAsync(Known(*den)));
    const auto isRenewed = [&](std::size_t times) {
        return Eventually([&] { return den->Log("/player/timeline/subscribe").size() == times; });
    };
    clock.Advance(30s);
    EXPECT_TRUE(isRenewed(2));
    den.reset();
    clock.Advance(30s);
    EXPECT_TRUE(Eventually([&] { return !players->Player(); }));
    EXPECT_EQ(changes, (QStringList{"none -> Den", "Den -> none"}));
    EXPECT_EQ(players->ReasonOfLoss(), "The player is no longer available");
}

TEST_F(RemotePlayerTest, FollowsAPlayerToAnotherAddress) {
    const auto player = Known(*den);
    player->Connections().front()->origin = ConnectionOrigin::Discovered;
    Await(players->SubscribeAsync(player));
    const StandIn::Player moved({.address = "127.0.0.8"});
    const auto connection = std::make_shared<TavuConnection>(moved.Url());
    connection->origin = ConnectionOrigin::Discovered;
    process.serverManager->MergeConnection(std::make_shared<TavuPlayer>(moved.Identifier()), connection);
    Await(players->SubscribeAsync(player));  // waits for any change that is under way
    EXPECT_EQ(changes, QStringList{"none -> Den"});
    Await(TrySendPlaybackCommandAsync(players->Player(), MediaType::Video, "pause"));
    EXPECT_EQ(moved.Log("/player/playback/pause").size(), 1);
}

TEST_F(RemotePlayerTest, KeepsThePlayerWhenAnotherDoesNotAnswer) {
    const StandIn::Player attend({.address = "127.0.0.8"}, "Porch");
    const auto porch = Known(attend);
    Await(players->SubscribeAsync(Known(*den)));
    const qint64 command = players->SubscriptionCommandId();
    HttpServer broken({.address = "127.0.0.9"});
    const auto lost = std::make_shared<TavuPlayer>("lost");
    lost->AddOrReplaceConnection(std::make_shared<TavuConnection>(broken.Url()));
    EXPECT_THROW(Await(players->SubscribeAsync(lost)), TavuException);
    EXPECT_EQ(players->Player()->name, "Den");
    EXPECT_EQ(players->SubscriptionCommandId(), command);

    Await(players->SubscribeAsync(porch));
    EXPECT_TRUE(Eventually([&] { return !den->Log("/player/timeline/unsubscribe").empty(); }))
        << "otherwise the old player would go on sending timelines";
    Await(players->SubscribeAsync(porch));
    EXPECT_EQ(attend.Log("/player/timeline/subscribe").size(), 1) << "the player is selected already";
    EXPECT_EQ(changes, (QStringList{"none -> Den", "Den -> Porch"}));
}

TEST_F(RemotePlayerTest, GoesWhenThePlayerGoesOrAnotherDeviceControlsThisOne) {
    const auto player = Known(*den);
    Await(players->SubscribeAsync(player));
    den->Disconnect();
    EXPECT_TRUE(Eventually([&] { return !players->Player(); }));
    EXPECT_TRUE(den->Log("/player/timeline/unsubscribe").empty());

    den.emplace();
    Await(players->SubscribeAsync(Known(*den)));
    emit process.events.hasRemoteControllerChanged(true);
    EXPECT_TRUE(Eventually([&] { return !players->Player(); }));

    // The player disconnects while the user selects another one.
    const StandIn::Player porch({.address = "127.0.0.8"}, "Porch");
    Await(players->SubscribeAsync(Known(*den)));
    den->Disturb("/player/timeline/unsubscribe", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const Async::Task<> steps[] = {players->UnsubscribeAsync(), players->SubscribeAsync(Known(porch)),
                                   players->DisconnectAsync()};
    den->Release();
    for (const auto& step : steps) Await(step);
    ASSERT_TRUE(players->Player());
    EXPECT_EQ(players->Player()->name, "Porch");
}

TEST_F(RemotePlayerTest, GoesOnAfterARestart) {
    Await(players->SubscribeAsync(Known(*den)));
    players->SavedVolumes()->music = 0.5;
    auto saved = players->SaveState();
    ASSERT_TRUE(saved);
    QBuffer file;
    file.open(QIODevice::ReadWrite);
    Saved::Write(file, *saved);
    file.seek(0);
    PlayerSubscriptionState state;
    Saved::Read(file, state);

    den->ClearLog();
    const auto next = Async::Make<PlayerSubscriptionManager>(process.events, clock);
    next->Restore(state);
    EXPECT_EQ(next->Player()->name, "Den");
    EXPECT_EQ(next->SavedVolumes()->music, 0.5);
    emit process.events.applicationLaunched();
    EXPECT_TRUE(Eventually([&] { return !den->Log("/player/timeline/subscribe").empty(); }));
}

TEST_F(RemotePlayerTest, ListensToNobodyElse) {
    den->On("/player/timeline/subscribe",
            HttpAnswer{.late = HttpAnswer::untilReleased});  // keeps the player from sending timelines by itself
    const auto subscription = players->SubscribeAsync(Known(*den));
    const QByteArray id = den->Identifier();
    const auto timelines = [](const QByteArray& video, const QByteArray& attributes = {}) {
        return "<MediaContainer " + attributes + "><Timeline type='video' " + video +
               "/><Timeline type='music'/><Timeline type='photo'/></MediaContainer>";
    };
    EXPECT_EQ(Tell(timelines("state='paused'"), id), 200) << "accepted before the player answers the subscription";
    EXPECT_EQ(players->Player(), nullptr) << "selected only after it has answered";
    den->Release();
    Await(subscription);
    EXPECT_EQ(players->LastTimeline()->video->playState, TimelineState::Paused);
    EXPECT_EQ(Tell(timelines("state='playing'"), "stranger"), 404);
    EXPECT_EQ(Tell("<MediaContainer disconnected='1'/>", "stranger"), 404);
    EXPECT_EQ(Tell(timelines("state='playing'"), {}), 400);
    EXPECT_EQ(Tell("<MediaContainer><Timeline type='video'/></MediaContainer>", id), 400);
    EXPECT_EQ(Tell(timelines("time='2' duration='1'"), "stranger"), 400);
    EXPECT_EQ(Tell("<MediaContainer", id), 400);
    EXPECT_EQ(Tell(timelines("key='" + QByteArray(20000, 'x') + "'"), id), 400);
    EXPECT_EQ(Tell({}, id), 400);
    EXPECT_EQ(players->LastTimeline()->video->playState, TimelineState::Paused);
    PageNavigation::SetCurrentPage(nullptr, {});
    EXPECT_EQ(Tell(timelines("state='playing'"), id), 503);
}

TEST_F(RemotePlayerTest, MirrorsAQueueThatThePlayerTakesForAList) {
    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all?type=1"));
    Await(playQueues->CreatePlayQueueAsync({.container = films}));
    den->On("/player/timeline/subscribe", HttpAnswer());
    Await(players->SubscribeAsync(Known(*den)));
    const auto timeline = [&](const char* type, std::size_t film = 0) {
        return "<Timeline type='" + QByteArray(type) + "' state='playing' key='" +
               films->Children().at(film)->Get("key").toUtf8() +
               "' containerKey='/playQueues/1?own=1&amp;window=200' machineIdentifier='" +
               TavuServerManager::Current()->PrimaryServerId().toUtf8() + "'/>";
    };
    const auto tell = [&](const QByteArray& music, std::size_t film = 0) {
        return Tell("<MediaContainer>" + timeline("video", film) + music + "<Timeline type='photo'/></MediaContainer>",
                    den->Identifier());
    };
    EXPECT_EQ(tell("<Timeline type='music'/>"), 200);
    ASSERT_TRUE(Eventually([&] { return mirror->GetPlayQueue(MediaType::Video) != nullptr; }));
    const auto queue = mirror->GetPlayQueue(MediaType::Video);
    clock.Advance(30s);
    EXPECT_EQ(tell(timeline("music")), 200);
    EXPECT_TRUE(Eventually([&] { return mirror->GetPlayQueue(MediaType::Music) != nullptr; }));
    EXPECT_EQ(mirror->GetPlayQueue(MediaType::Video), queue) << "the queue of the video has not changed";
    EXPECT_EQ(tell(timeline("music"), 2), 200);
    EXPECT_TRUE(Eventually([&] { return Selected(MediaType::Video) == films->Children()[2]->GetTitle(); }));
}

TEST_F(RemotePlayerTest, IsLedByThePlayerToNoOtherProgramOnThisMachine) {
    den->On("/player/timeline/subscribe", HttpAnswer());
    Await(players->SubscribeAsync(Known(*den)));
    const HttpServer printer;
    const QByteArray server = TavuServerManager::Current()->PrimaryServerId().toUtf8();
    int failures = 0;
    QObject::connect(mirror.get(), &RemotePlayQueueManager::mirroringFailed, mirror.get(), [&] { ++failures; });
    const auto tell = [&](const QByteArray& place) {
        return Tell("<MediaContainer><Timeline type='music' state='playing' key='/1' " + place +
                        "/><Timeline type='video'/><Timeline type='photo'/></MediaContainer>",
                    den->Identifier());
    };
    EXPECT_EQ(tell("containerKey='" + printer.Url("/clean").toEncoded() + "' machineIdentifier='" + server + "'"), 200);
    EXPECT_TRUE(Eventually([&] { return failures == 1; }));
    clock.Advance(30s);
    const QByteArray port = QByteArray::number(printer.Url().port());
    EXPECT_EQ(tell("containerKey='/clean' token='t' address='127.0.0.2' port='" + port + "'"), 200);
    EXPECT_TRUE(Eventually([&] { return failures == 2; }));
    EXPECT_TRUE(printer.Log().empty());
}

TEST_F(RemotePlayerTest, MirrorsWhatOnlyThePlayerCanReach) {
    den->On("/player/timeline/subscribe", HttpAnswer());
    Await(players->SubscribeAsync(Known(*den)));
    den->On("/player/timeline/poll",
            HttpAnswer::Xml("<MediaContainer><Timeline type='music' key='/t/1' containerKey='/playQueues/9'>"
                            "<Track type='track' key='/t/1' title='Low Tide'/></Timeline></MediaContainer>"));
    const QByteArray music =
        "<Timeline type='music' state='playing' key='/t/1' containerKey='/playQueues/9' playQueueID='9' "
        "machineIdentifier='elsewhere' address='10.0.0.9' port='32400'/>";
    const QByteArray timelines =
        "<MediaContainer><Timeline type='video'/>" + music + "<Timeline type='photo'/></MediaContainer>";
    EXPECT_EQ(Tell(timelines, den->Identifier()), 200);
    ASSERT_TRUE(Eventually([&] { return Selected(MediaType::Music) == "Low Tide"; }));
    EXPECT_TRUE(mirror->GetPlayQueue(MediaType::Music)->IsSynthetic());
    EXPECT_EQ(Tell(timelines, den->Identifier()), 200);
    EXPECT_EQ(den->Log("/player/timeline/poll").size(), 1) << "the same timeline needs no second poll";
}
