#include <App/Pages/PageBase.h>
#include <App/Popups/Toast.h>
#include <App/Views/Music/MusicPlayer.h>
#include <App/WindowTest.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Http/TavuHttpException.h>
#include <StandIn/MediaServer.h>
#include <StandIn/Player.h>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// Music that plays on this device.
struct FakeMusic : MusicPlayer {
    FakeMusic() : MusicPlayer(Place::ThisDevice) {}
    bool IsAvailable() const override { return true; }
    bool IsPlaying() const override { return isPlaying; }
    void SetMuted(bool) override {}
    TimelineData GetMediaTimelineData(TimelineDataTargets) const override { return {}; }
    Async::Task<> LoadStateAsync() override { co_return; }
    Async::Task<> ChangeCurrentItemAsync(PlayQueuePageNavigationParams) override { co_return; }
    void CarryOut(const PlayerOrder::Any&) override {}

    bool isPlaying = true;
};

}  // namespace

/// Others control this device, or it controls another player.
class RemoteControlTargetTest : public WindowTest {
protected:
    void SetUp() override {
        Start();
        Await(OpenServerAsync(attic.Url().toString(), {}));
        LaunchShell();
        ASSERT_TRUE(Eventually([] { return PageNavigation::Current() != nullptr; }));
    }
    static IRemoteControlTarget& Target() { return dynamic_cast<IRemoteControlTarget&>(*PageNavigation::Current()); }
    static bool IsRefused(const Async::Task<>& command) {
        try {
            Await(command);
            return false;
        } catch (const TavuErrorException& failure) {
            return failure.error.errorCode == 10000 && !failure.error.status.isEmpty();
        }
    }

    StandIn::MediaServer attic{{}, {.photos = 10}};
};

TEST_F(RemoteControlTargetTest, APageDoesWhatItCanForOthers) {
    EXPECT_TRUE(IsRefused(Target().ObeyAsync(PlayerOrder::Play(), MediaType::Video))) << "it plays no video";
    EXPECT_FALSE(IsRefused(Target().ObeyAsync(PlayerOrder::Pause(), {}))) << "without music there is nothing to do";
    auto& volume = program->process.preferences->VideoPlayerVolume;
    EXPECT_FALSE(IsRefused(Target().ObeyAsync(PlayerOrder::SetVolume{0.29}, MediaType::Video)));
    EXPECT_EQ(volume(), 29);
    EXPECT_FALSE(IsRefused(Target().ObeyAsync(PlayerOrder::SetVolume{0.5}, {})));
    EXPECT_EQ(volume(), 29) << "without a type, only the volume of music changes";
    EXPECT_TRUE(IsRefused(Target().ObeyAsync(PlayerOrder::SetVolume{0.5}, MediaType::Photo)));
    EXPECT_TRUE(IsRefused(Target().ObeyAsync(PlayerOrder::SetStreams{1, 2, 3}, {})));

    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all?type=1"));
    Await(ApplicationPlayQueueManager::Current()->CreatePlayQueueAsync({.container = films}));
    auto& page = dynamic_cast<ITimelineDataGenerator&>(*PageNavigation::Current());
    const auto timelines = page.GetTimelineData(TimelineDataTarget::Controller);
    EXPECT_EQ(timelines.location, PlayerLocation::Navigation);
    EXPECT_EQ(timelines.video->key, films->Children().front()->Get("key"));
    EXPECT_EQ(timelines.video->containerKey, "/playQueues/1");
    EXPECT_EQ(timelines.video->controllable, PlayerControl::Volume | PlayerControl::PlayPause);
    EXPECT_EQ(timelines.video->volume, 0.29);
    for (const MediaType type : TimelineDataContainer::SupportedMediaTypes)
        EXPECT_EQ(timelines.GetTimeline(type)->playState, TimelineState::Stopped);
}

TEST_F(RemoteControlTargetTest, ObeysOthersWhileAQuestionIsOpen) {
    auto& preferences = *program->process.preferences;
    preferences.ListenForRemoteControlCommands.Set(true);
    const auto send = [&](const QString& command) {
        const QUrl address(QStringLiteral("http://127.0.0.1:%1/player/playback/").arg(*SelfServerPort()) + command);
        return Await(TavuHttpClient().SendAsync(
                         {.url = address,
                          .headers = {{"X-Tavu-Client-Identifier", "phone"},
                                      {"X-Tavu-Target-Client-Identifier", preferences.DeviceUuid().toUtf8()}}}))
            ->StatusCode();
    };
    auto* queues = ApplicationPlayQueueManager::Current();
    const auto photos = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/5/all?type=13"));
    const auto queue = Await(queues->CreatePlayQueueAsync({.container = photos, .queueType = MediaType::Photo}));
    Await(queues->DeletePlayQueueItemAsync(queue, *queue->GetContainer()->Children().back()->PlayQueueItemId()));

    const QString photo = photos->Children().front()->Address();
    EXPECT_EQ(send("playMedia?key=" + photo + "&machineIdentifier=" + attic.Identifier()), 200);
    EXPECT_TRUE(Shows("Photo Play Queue")) << "whether to replace the queue that the user has edited";
    EXPECT_EQ(send("pause?type=music"), 200);
    Press("Yes");
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->IsPhotoGalleryPage(); }));
}

TEST_F(RemoteControlTargetTest, ShowsWhatAControllerLooksAtOnlyWhileNobodyIsHere) {
    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all?type=1"));
    const auto isShown = [&](const auto& film) {
        Await(Target().ShowDetailsAsync(film));
        return PageNavigation::Current()->Kind() == NavigationPage::MoviePage;
    };
    const auto rest = [&] { program->clock.Advance(31s); };

    QTest::keyClick(&Window(), Qt::Key_Down);
    EXPECT_FALSE(isShown(films->Children()[0])) << "somebody has just pressed a key";

    Interface().ShowPreferences(PreferencesPageSection::General);
    ASSERT_TRUE(Shows("Allow remote control"));
    rest();
    EXPECT_FALSE(isShown(films->Children()[0])) << "the settings are open";
    EXPECT_TRUE(IsShown("Allow remote control"));

    QTest::keyClick(&Window(), Qt::Key_Escape);
    rest();
    const auto music = Async::Make<FakeMusic>();
    Await(Target().MusicAsync());
    EXPECT_FALSE(isShown(films->Children()[0])) << "the screen shows the music that plays";
    EXPECT_TRUE(PageNavigation::Current()->IsMusicPlayerPage());
    music->isPlaying = false;
    EXPECT_TRUE(isShown(films->Children()[0]));
}

TEST_F(RemoteControlTargetTest, GoesOnWithThePlayerAfterARestart) {
    const StandIn::Player den;
    const auto player = std::make_shared<TavuPlayer>(den.Identifier());
    player->name = "Den";
    player->AddOrReplaceConnection(std::make_shared<TavuConnection>(den.Url()));
    Manager().AddPlayer(player);
    Await(PlayerSubscriptionManager::Current()->SubscribeAsync(player));
    const auto isTold = [] { return PlayerSubscriptionManager::Current()->LastTimeline() != nullptr; };
    EXPECT_TRUE(Eventually(isTold)) << "our listener hears the player";

    Start();
    EXPECT_EQ(PlayerSubscriptionManager::Current()->Player(), nullptr);
    Launch();
    ASSERT_TRUE(PlayerSubscriptionManager::Current()->Player());
    EXPECT_EQ(PlayerSubscriptionManager::Current()->Player()->name, "Den");
    EXPECT_TRUE(Eventually([&] { return den.Log("/player/timeline/subscribe").size() >= 2; }));
}
