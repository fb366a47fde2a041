#include <App/Pages/PageBase.h>
#include <App/Pages/PageDataSource.h>
#include <App/Views/Players/PlayerSelection.h>
#include <App/WindowTest.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/OtherPlayers/TimelineMatching.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuHttpClient.h>
#include <StandIn/MediaServer.h>
#include <StandIn/Player.h>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

/// The user selects a player named "Den".
class PlayersTest : public WindowTest {
protected:
    void SetUp() override {
        Start();
        Await(OpenServerAsync(attic.Url().toString(), {}));
        LaunchShell();
        player->name = "Den";
        player->product = "Television";
        player->AddOrReplaceConnection(std::make_shared<TavuConnection>(den.Url()));
        Manager().AddPlayer(player);
    }

    static RemotePlayer Controlled() { return PlayerSubscriptionManager::Current()->Player(); }
    static bool IsPopupOpen() { return PopupHost::Current()->IsPopupOpen(); }
    /// Starts playback on the player as another device would.
    void PlayThere(const QString& items) {
        const auto container = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(items));
        const auto queue =
            Await(ApplicationPlayQueueManager::Current()->CreatePlayQueueAsync({.container = container}));
        const auto client = CreateRemoteControlClient(player, queue->Type());
        Await(client->PlayMediaAsync(queue->GetContainer(), queue->SelectedItem(), client->GetNextCommandId()));
    }

    StandIn::MediaServer attic;
    StandIn::Player den;
    const RemotePlayer player = std::make_shared<TavuPlayer>(den.Identifier());
};

TEST_F(PlayersTest, AreChosenAndShowWhatTheyPlay) {
    Press("Players");
    ASSERT_TRUE(Shows("Den"));
    EXPECT_TRUE(IsShown("Television"));
    TakeFinishedPicture("player-picker");
    Press("Den");
    ASSERT_TRUE(Eventually([] { return Controlled() && !IsPopupOpen(); }));
    EXPECT_TRUE(Shows("Controlling Den"));

    PlayThere("/library/sections/1/all?type=1");
    const auto films = ApplicationPlayQueueManager::Current()->GetPlayQueue(MediaType::Video);
    const auto title = [&](std::size_t index) { return films->GetContainer()->Children().at(index)->GetTitle(); };
    Press("Players");
    ASSERT_TRUE(Shows("Playing On: Den"));
    EXPECT_TRUE(Shows(title(0)));
    TakeFinishedPicture("selected-player");
    den.PlayNext();
    EXPECT_TRUE(Shows(title(1)));

    Press("Disconnect");
    EXPECT_TRUE(Eventually([] { return !Controlled() && !IsPopupOpen(); }));
}

/// A player goes on to name what it has stopped, since Play would start that again.
TEST_F(PlayersTest, ListWhatPlaysThereAndWhereItIsControlled) {
    const auto albums = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/4/all"));
    const auto album = *std::ranges::find(albums->Children(), "Summer at the lake", &TavuItem::GetTitle);
    const auto photos = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(album->Address()));
    const auto queue = Await(ApplicationPlayQueueManager::Current()->CreatePlayQueueAsync(
        {.container = photos, .selectedItem = photos->Children().back(), .queueType = MediaType::Photo}));
    ASSERT_EQ(queue->SelectedItem()->MediaType(), MediaType::Video) << "a clip among photos";
    den.On("/player/timeline/subscribe", HttpAnswer());  // the player sends no timelines of its own
    auto& players = *PlayerSubscriptionManager::Current();
    Await(players.SubscribeAsync(player));
    const auto tell = [&](TimelineState state) {
        TimelineDataContainer timelines{.commandId = players.SubscriptionCommandId(), .photo = TimelineData()};
        timelines.photo = TimelineData::FromItem(queue->SelectedItem());
        timelines.photo->type = MediaType::Photo;
        timelines.photo->playState = state;
        SetPlayQueueData(*timelines.photo, *queue);
        players.Receive(player->id, timelines);
    };
    tell(TimelineState::Playing);
    Press("Players");
    ASSERT_TRUE(Shows("Waves"));
    tell(TimelineState::Stopped);
    EXPECT_TRUE(Shows("Nothing is playing on this player yet. Whatever you play next will play on it."));
    tell(TimelineState::Paused);
    Press("Waves");
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->IsPhotoGalleryPage(); }));
}

TEST_F(PlayersTest, SayThatTheyPlayWhatNobodyHereKnows) {
    PlayThere("/library/sections/1/all?type=1");
    const StandIn::MediaServer cabin({.address = "127.0.0.4"}, {.name = "Cabin"});
    Await(OpenServerAsync(cabin.Url().toString(), {}));
    Manager().SetPrimaryServer(Manager().FindServer(QString::fromLatin1(cabin.Identifier())));
    Manager().RemoveServer(Manager().FindServer(QString::fromLatin1(attic.Identifier())));
    Await(PlayerSubscriptionManager::Current()->SubscribeAsync(player));
    Press("Players");
    EXPECT_TRUE(Shows("This player is already playing something."));
}

TEST_F(PlayersTest, AreToldWhenTheDeviceThatTheyControlGoes) {
    HttpServer phone{{.address = "127.0.0.1"}};
    phone.On("/:/timeline/", HttpAnswer());
    const auto& preferences = *program->process.preferences;
    program->process.preferences->ListenForRemoteControlCommands.Set(true);
    const QString address = QStringLiteral("http://127.0.0.1:%1/player/timeline/subscribe?commandID=1&port=%2");
    const auto answer = Await(TavuHttpClient().SendAsync(
        {.url = QUrl(address.arg(*SelfServerPort()).arg(phone.Url().port())),
         .headers = {{"X-Tavu-Client-Identifier", "phone"},
                     {"X-Tavu-Device-Name", "Phone"},
                     {"X-Tavu-Target-Client-Identifier", preferences.DeviceUuid().toUtf8()}}}));
    ASSERT_EQ(answer->StatusCode(), 200);
    Window().close();
    ASSERT_TRUE(Eventually([&] { return program->hasEnded; }));
    ASSERT_FALSE(phone.Log().empty());
    EXPECT_TRUE(phone.Log().back().body.contains(R"(disconnected="1")")) << phone.Log().back().body.constData();
}

TEST_F(PlayersTest, AreLostWithAWordOnAnyPage) {
    auto& players = *PlayerSubscriptionManager::Current();
    player->playerCapabilities = PlayerProtocolCapability::Mirror;
    const auto isShownThere = [&](std::size_t times) {
        return Eventually([&] { return den.Log("/player/mirror/details").size() == times; });
    };
    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all?type=1"));
    Await(NavigateByItemAsync(*PageNavigation::Current(), films->Children().front()));
    ASSERT_TRUE(Eventually([] {
        const auto* data = qobject_cast<PageDataSource*>(PageNavigation::Current()->UntypedDataSource());
        return data && data->IsDataLoaded();
    }));
    Await(players.SubscribeAsync(player));
    EXPECT_TRUE(isShownThere(1)) << "the user has chosen the player on the page of a film";
    Await(dynamic_cast<PageBase&>(*PageNavigation::Current()).RefreshAsync());
    EXPECT_TRUE(isShownThere(1)) << "a refresh changes no other screen";
    den.Disturb("/player/timeline/*", [](HttpAnswer& answer) { answer.status = 403; });
    program->clock.Advance(30s);
    EXPECT_TRUE(
        Shows("Disconnected from Den: The player is asking who’s watching. Choose a user there, then try "
              "again."));
    EXPECT_FALSE(Controlled());
}

TEST_F(PlayersTest, CanBeChosenAgainAfterOneDidNotAnswer) {
    den.Disturb("/player/timeline/subscribe", [](HttpAnswer& answer) { answer.status = 500; });
    Press("Players");
    Press("Den");
    ASSERT_TRUE(Shows("Unable to connect to Den"));
    Press("OK");
    EXPECT_TRUE(IsPopupOpen());
    EXPECT_FALSE(IsShown("Connecting…"));
    den.EndDisturbances();
    den.Disturb("/player/timeline/subscribe", [](HttpAnswer& answer) { answer.status = 403; });
    Press("Den");
    ASSERT_TRUE(Shows("The player is asking who’s watching. Choose a user there, then try again."));
    Press("OK");
    den.EndDisturbances();
    Press("Den");
    EXPECT_TRUE(Eventually([] { return Controlled() && !IsPopupOpen(); }));
}

/// `CheckIfRemotePlayerIsBusyAsync` is called here in the same way as before playback is handed over.
TEST_F(PlayersTest, KeepWhatTheyPlayWhenTheUserWantsThat) {
    std::optional<Async::Task<bool>> isBusy;
    const QObject context;
    QObject::connect(EventManager::Current(), &EventManager::selectedPlayerChanged, &context,
                     [&](const auto&, const auto& chosen, Async::Deferral deferral) {
                         const auto check = [](RemotePlayer chosen, Async::Deferral) -> Async::Task<bool> {
                             co_return co_await CheckIfRemotePlayerIsBusyAsync(chosen);
                         };
                         if (chosen) isBusy = check(chosen, deferral);
                     });
    auto& players = *PlayerSubscriptionManager::Current();
    const auto choose = [&] {
        Await(players.UnsubscribeAsync());
        isBusy.reset();
        auto choice = players.SubscribeAsync(player);
        EXPECT_TRUE(Eventually([&] { return isBusy.has_value(); }));
        return choice;
    };
    Await(choose());
    EXPECT_FALSE(Await(*isBusy)) << "the player plays nothing";

    PlayThere("/library/sections/1/all?type=1");
    for (const bool isKept : {false, true}) {
        const auto choice = choose();
        ASSERT_TRUE(Shows("Den is currently playing other media. Play this anyway?"));
        Press(isKept ? "Cancel" : "Play");
        Await(choice);
        EXPECT_EQ(Await(*isBusy), isKept);
    }
    // This page controls the player. When the player is left on it, the user is asked whether to continue here.
    ASSERT_EQ(PageNavigation::Current()->Kind(), NavigationPage::RemoteVideoPlayerPage);
    PageNavigation::Current()->GoBack();

    // The user disconnects the player instead of answering.
    const auto choice = choose();
    ASSERT_TRUE(Shows("Play"));
    Await(players.UnsubscribeAsync());
    EXPECT_THROW(Await(*isBusy), Async::OperationCanceled);
    EXPECT_TRUE(Eventually([&] { return !IsShown("Cancel"); }));

    // A player that sends no timelines is not waited for.
    den.On("/player/timeline/subscribe", HttpAnswer());
    const auto silent = choose();
    program->clock.Advance(10s);
    Await(silent);
    EXPECT_FALSE(Await(*isBusy));
}
