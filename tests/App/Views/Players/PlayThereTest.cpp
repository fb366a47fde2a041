#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Pages/Playback/IMusicPlayer.h>
#include <App/Pages/Playback/MediaWidget.h>
#include <App/Pages/Playback/RemotePlayback.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/Toast.h>
#include <App/Views/Details/Music/AlbumPage.h>
#include <App/Views/Details/Videos/MoviePage.h>
#include <App/Views/Music/MusicPlayerPage.h>
#include <App/Views/Music/PlayQueueUpNextPopup.h>
#include <App/Views/Photos/PhotoGalleryPage.h>
#include <App/Views/Photos/RemoteControlPhotoGalleryFacet.h>
#include <App/Views/Players/PlayerSelection.h>
#include <App/Views/Video/RemoteVideoPlayerPage.h>
#include <App/Views/Video/ScriptedPlayer.h>
#include <App/Views/Video/VideoPlayerPage.h>
#include <App/WindowTest.h>
#include <Foundation/OtherPlayers/PlayerActivity.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Tools/Cancellation.h>
#include <StandIn/MediaServer.h>
#include <StandIn/Player.h>
#include <Tasks/Audio/AudioPlayerBackgroundTask.h>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// Stands in for the program that plays the music of this device: it ends when the music goes elsewhere, and Tavu
/// starts it again when it is needed.
Async::Task<> PlayMusicHereAsync(Process* process, std::stop_token end) {
    while (!end.stop_requested())
        co_await Async::Make<AudioPlayerBackgroundTask>(Platform::Mpv::Options{{"ao", "null"}})->RunAsync(process, end);
}

/// Playback moves between this device and a player named "Den".
class PlayThereTest : public WindowTest {
protected:
    void SetUp() override {
        here = Async::Make<ScriptedPlayer>();
        // Before the application registers its own page: the first registration counts.
        NavigationHelper::RegisterPage({"VideoPlayerPage", QUrl("qrc:/qt/qml/Tavu/App/Views/Video/VideoPlayerPage.qml"),
                                        NavigationPage::VideoPlayerPage,
                                        [] { return Async::Make<VideoPlayerPage>([] { return here; }); }});
        Start();
        program->clock.Stop();  // on a busy machine, answers could come after their timeout
        Await(OpenServerAsync(attic.Url().toString(), {}));
        program->clock.Run();
        LaunchShell();
        ASSERT_TRUE(Eventually([] { return PageNavigation::Current() != nullptr; }));
        player = std::make_shared<TavuPlayer>(den->Identifier());
        player->name = "Den";
        player->playerCapabilities = PlayerProtocolCapability::Timeline | PlayerProtocolCapability::Playback |
                                     PlayerProtocolCapability::PlayQueues;
        player->AddOrReplaceConnection(std::make_shared<TavuConnection>(den->Url()));
        Manager().AddPlayer(player);
    }
    void TearDown() override {
        player.reset();
        WindowTest::TearDown();
        here.reset();
    }

    static PageBase& Page() { return dynamic_cast<PageBase&>(*PageNavigation::Current()); }
    template <class T>
    static T* PageAs() {
        return dynamic_cast<T*>(PageNavigation::Current());
    }
    static PlayerSubscriptionManager& Players() { return *PlayerSubscriptionManager::Current(); }

    /// Plays an item of a list as a press on Play does.
    void Play(const QString& list, std::size_t place, std::optional<MediaType> type = {}) {
        const auto items = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(list));
        Await(PlayNewPlayQueueAsync(
            Page(),
            {.container = items, .selectedItem = items->Children().at(place), .queueType = type, .offset = 0ms}));
    }
    /// Plays an album on the player, from this song on, and waits for the page that controls it.
    MusicPlayerPageDataSource& PlayAlbumThere(std::size_t song = 0) {
        Await(Players().SubscribeAsync(player));
        Play(AlbumOf("Night Bus"), song);
        EXPECT_TRUE(Eventually([] {
            const auto* page = PageAs<MusicPlayerPage>();
            return page && page->DataSource().IsPlaying() && page->DataSource().NowPlaying();
        }));
        return dynamic_cast<MusicPlayerPage&>(*PageNavigation::Current()).DataSource();
    }
    QString AlbumOf(const QString& title) {
        const auto albums = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/3/all?type=9"));
        return (*std::ranges::find(albums->Children(), title, &TavuItem::GetTitle))->Address();
    }
    /// Restarts the server, which then gives the number of `queue` to another queue.
    void GiveToSomebodyElse(const PlayQueue& queue, MediaType type = MediaType::Video) {
        Await(TavuHttpClient().SendAsync({.url = attic.Url("/instruct/lose-queues")}, {}));
        const bool isVideo = type == MediaType::Video;
        const auto list = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(
            isVideo ? "/library/sections/2/all" : "/library/sections/3/all?type=9"));
        const auto other = Await(
            PlayQueueClient(TavuClient::FromPrimaryServer())
                .CreatePlayQueueAsync({.mediaType = type,
                                       .content = {list->Get("librarySectionUUID"), list->Children().front()->Address(),
                                                   isVideo ? MetadataType::Episode : MetadataType::Track}}));
        EXPECT_EQ(other->Get<int>("playQueueID"), queue.Id()) << "otherwise the test would prove nothing";
    }
    static bool IsMusicPlayingThere() {
        const auto last = Players().LastTimeline();
        return last && last->music && last->music->playState == TimelineState::Playing;
    }
    /// Plays an album on the player, and disconnects from it without taking the music back.
    void LeaveMusicToThePlayer() {
        Await(Players().SubscribeAsync(player));
        Play(AlbumOf("Night Bus"), 0);
        EXPECT_TRUE(Eventually(IsMusicPlayingThere));
        LogExceptionIfFaulted(Players().UnsubscribeAsync());
        EXPECT_TRUE(Shows("Would you like to play the music on this device?"));
        EXPECT_TRUE(Eventually([&] { return Window().activeFocusItem()->property("text") == "Yes"; }));
        QTest::keyClick(&Window(), Qt::Key_Escape);
        EXPECT_TRUE(Eventually([] { return !PageAs<MusicPlayerPage>(); }));
    }
    /// Gives the player an order as somebody does who sits before it: "stop?type=video".
    void OrderThere(const QByteArray& order) {
        const QByteArray command = QByteArray::number(Players().SubscriptionCommandId() + 1000);
        Await(TavuHttpClient().SendAsync({.url = den->Url("/player/playback/" + order + "&commandID=" + command),
                                          .headers = {{"X-Tavu-Target-Client-Identifier", den->Identifier()}}}));
    }
    void HoldQueues() {
        attic.ClearLog();
        attic.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    }
    /// The answer arrives when the window's objects are gone.
    void CloseWindowBeforeTheServerAnswers() {
        ASSERT_TRUE(Eventually([&] { return !attic.Log("/playQueues/*").empty(); }));
        QObject::connect(&Window(), &QObject::destroyed, [this] { attic.Release(); });
        player.reset();
        program.reset();
    }
    /// How often the player got this command.
    std::size_t Count(const QString& command) { return den->Log("/player/playback/" + command).size(); }
    bool Got(const QString& command, std::size_t times = 1) {
        return Eventually([&] { return Count(command) >= times; });
    }
    bool IsIdle() {
        return Eventually([] { return !Page().Chrome().ProgressBar()->IsBusy(); });
    }

    StandIn::MediaServer attic{{}, {.photos = 30}};
    std::optional<StandIn::Player> den{std::in_place};
    std::shared_ptr<TavuPlayer> player;
    static inline std::shared_ptr<ScriptedPlayer> here;
};

}  // namespace

TEST_F(PlayThereTest, MusicTakesTheKeyboardToItsQueueAndBack) {
    program->clock.Stop();  // a player that answers late would be disconnected
    PlayAlbumThere();
    const auto isAtButton = [&](bool ofOpenQueue) {
        return Eventually([&] {
            const QQuickItem& focused = *Window().activeFocusItem();
            return focused.property("text") == "Play queue" && focused.property("checked") == ofOpenQueue &&
                   focused.isVisible();
        });
    };
    const auto resize = [&](int width) {
        Window().resize(width, 800);
        return Eventually([&] { return Window().contentItem()->width() == width; });
    };
    ASSERT_TRUE(resize(360));
    Press("Play queue");
    EXPECT_TRUE(isAtButton(true));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(isAtButton(false));
    ASSERT_TRUE(PageAs<MusicPlayerPage>()) << "only the queue is closed";

    ASSERT_TRUE(resize(1440));
    EXPECT_TRUE(isAtButton(true)) << "the queue opens beside the player";
    for (const bool isOpen : {false, true}) {
        QTest::keyClick(&Window(), Qt::Key_Return);
        EXPECT_TRUE(isAtButton(isOpen));
    }
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_FALSE(PageAs<MusicPlayerPage>());
}

TEST_F(PlayThereTest, MusicCanBeMadeSofterOnALaptopBelowItsTimeLine) {
    program->clock.Stop();
    PlayAlbumThere();
    const auto placeOfLine = [&](const char* property, int value) {
        for (const auto* item : FindItems<QQuickItem>(*Window().contentItem()))
            if (item->isVisible() && item->property(property) == value)
                return item->mapRectToScene(item->boundingRect());
        return QRectF();
    };
    for (const QSize size : {QSize(1200, 600), QSize(1280, 720), QSize(1366, 768), QSize(1440, 900)}) {
        Window().resize(size);
        EXPECT_TRUE(Eventually([&] {
            const QRectF volume = placeOfLine("to", 100), time = placeOfLine("stepSize", 10000);
            return Window().contentItem()->size() == size && volume.width() >= 48 && volume.right() <= time.right();
        })) << size.width();
        TakeFinishedPicture("music-" + QString::number(size.width()));
    }
}

/// Others would wait for their turn, while the clock stands still.
static void CloseToasts() {
    const auto& toasts = static_cast<const ModelessMessageDataSource::List&>(*Toast::Current()->Messages());
    while (toasts.Count() > 0) toasts[0]->Close();
}

TEST_F(PlayThereTest, MusicFollowsThePlayer) {
    program->clock.Stop();  // a player that answers late would be disconnected
    Await(Players().SubscribeAsync(player));
    Play(AlbumOf("Night Bus"), 0);
    ASSERT_TRUE(Got("playMedia"));
    ASSERT_TRUE(Eventually([] { return PageAs<MusicPlayerPage>(); }));
    EXPECT_TRUE(Page().IsRemoteControlPage());
    auto& data = PageAs<MusicPlayerPage>()->DataSource();
    ASSERT_TRUE(Eventually([&] { return data.IsPlaying() && data.NowPlaying(); }));
    EXPECT_TRUE(Shows("Controlling Den"));
    EXPECT_TRUE(IsIdle());
    TakePicture(Window(), "remote-music");
    CloseToasts();
    Toast::Show({.content = "News"});
    for (const QSize size : {QSize(1440, 900), QSize(360, 640)}) {
        Window().resize(size);
        ASSERT_TRUE(Eventually([&] { return Window().contentItem()->size() == size; }));
        Window().grabWindow();  // items get their positions when a frame is drawn
        const auto isFree = [&] {
            const auto *news = Find("News"), *title = Find("Night Bus");
            return news && title && news->mapToScene({0, news->height()}).y() < title->mapToScene({}).y();
        };
        EXPECT_TRUE(Eventually(isFree)) << "The toast covers the title in a window of width " << size.width();
        TakePicture(Window(), "remote-music-news-" + QString::number(size.width()));
    }

    const QString first = data.NowPlaying()->Title();
    den->PlayNext();
    EXPECT_TRUE(Eventually([&] { return data.NowPlaying()->Title() != first; }));
    EXPECT_EQ(Count("skip*"), 0) << "a change that the player reports is not sent back to it";
    Play(AlbumOf("Night Bus"), 0);
    EXPECT_TRUE(Got("playMedia", 2));
    EXPECT_TRUE(Eventually([&] { return data.IsPlaying() && data.NowPlaying()->Title() == first; }))
        << "the album starts with the chosen song, not with the one that the player was at";
    Await(Page().ObeyAsync(PlayerOrder::Play{"nowplaying"}, {}));
    EXPECT_TRUE(Got("play"));
    EXPECT_EQ(Count("pause"), 0) << "the player plays already";
    const auto albums = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/3/all?type=9"));
    Await(NavigateByItemAsync(Page(), albums->Children().front()));
    ASSERT_TRUE(PageAs<AlbumPage>());
    QTest::keyClick(&Window(), Qt::Key_PageDown);
    Await(Page().ObeyAsync(PlayerOrder::TogglePlayPause(), {}));
    EXPECT_TRUE(Got("pause")) << "the command is for the music on the player, not for the album on the screen";
    EXPECT_TRUE(Eventually([&] { return !data.IsPlaying(); }));
    EXPECT_EQ(Count("skip*"), 0) << "Page Down scrolls the album";
    Page().GoBack();

    Await(Page().ObeyAsync(PlayerOrder::Play{"nowplaying"}, {}));
    ASSERT_TRUE(Eventually([&] { return data.IsPlaying(); }));
    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all"));
    Await(NavigateByItemAsync(Page(), films->Children().front()));
    ASSERT_TRUE(PageAs<MoviePage>());
    QTest::keyClick(&Window(), Qt::Key_P, Qt::ControlModifier);
    EXPECT_TRUE(Got("pause", 2)) << "the film on the screen does not start over the music";
    EXPECT_TRUE(Eventually([&] { return !data.IsPlaying(); }));
    Page().GoBack();
    ASSERT_TRUE(PageAs<MusicPlayerPage>());
    QTest::keyClick(&Window(), Qt::Key_PageDown);
    EXPECT_TRUE(Got("skipNext"));

    PageAs<MusicPlayerPage>()->SetVolume(30);
    PageAs<MusicPlayerPage>()->ToggleMute();
    EXPECT_TRUE(Eventually([&] { return data.IsMuted(); }));
    PageAs<MusicPlayerPage>()->ToggleMute();
    EXPECT_TRUE(Eventually([&] { return data.Volume() == 30; }));
}

TEST_F(PlayThereTest, WhatPlaysStaysWhenTheUserDoesNotWantToCastAPart) {
    program->clock.Stop();  // a player that answers late would be disconnected
    Await(Players().SubscribeAsync(player));
    Play(AlbumOf("Night Bus"), 0);
    ASSERT_TRUE(Eventually([] { return PageAs<MusicPlayerPage>(); }));
    ASSERT_TRUE(Eventually([] { return PageAs<MusicPlayerPage>()->DataSource().IsPlaying(); }));
    const auto queue = [] { return PlayQueueManager::Get()->GetPlayQueue(MediaType::Music); };
    ASSERT_TRUE(Eventually([&] { return queue() != nullptr; }));
    const auto before = queue();

    const auto found = std::make_shared<TavuContainer>(TavuClient::FromPrimaryServer(), TavuItemType::SearchDirectory,
                                                       "/search?query=night");
    found->isArtificial = true;
    found->Children() = {before->GetContainer()->Children().at(2)};
    for (const char* answer : {"No", "Yes"}) {
        const auto start = PlayMediaAsync(Page(), {.container = found, .offset = 0ms});
        ASSERT_TRUE(Shows("Casting partial content"));
        EXPECT_TRUE(queue() && queue()->IsSameAs(*before)) << "the user has not answered yet";
        EXPECT_EQ(Count("playMedia"), 1);
        Press(answer);
        EXPECT_EQ(Await(start), answer == std::string_view("Yes"));
    }
    EXPECT_TRUE(Got("playMedia", 2));
}

TEST_F(PlayThereTest, AFilmEndsNoMusicThatTheUserHasChosenSongBySong) {
    program->clock.Stop();  // a player that answers late would be disconnected
    auto& data = PlayAlbumThere();
    ASSERT_TRUE(Eventually([&] { return data.Items().Count() > 3; }));
    const auto music = [] { return PlayQueueManager::Get()->GetPlayQueue(MediaType::Music); };
    TimelineDataContainer idle;  // as a player reports while it has yet to start what it was sent
    idle.music.emplace().type = MediaType::Music;
    const auto report = [&] {
        emit Players().timelineReceived(idle);
        return Eventually([&] { return !music(); });
    };
    attic.Disturb("DELETE /playQueues/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    data.Delete(data.Items()[2].get());
    ASSERT_TRUE(Eventually([&] { return !attic.Log("DELETE /playQueues/**").empty(); }));
    ASSERT_TRUE(report());
    attic.EndDisturbances();
    attic.Release();
    EXPECT_TRUE(Eventually([&] { return music() && music()->HasBeenEdited(); }));
    ASSERT_TRUE(report());
    den->PlayNext();
    ASSERT_TRUE(Eventually([&] { return music() != nullptr; }));

    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all?type=1"));
    for (const char* answer : {"No", "Yes"}) {
        const auto start = PlayMediaAsync(Page(), {.container = films, .offset = 0ms});
        ASSERT_TRUE(Shows("Music Play Queue"));
        EXPECT_EQ(Count("playMedia"), 1) << "the music plays until the user has answered";
        Press(answer);
        EXPECT_EQ(Await(start), answer == std::string_view("Yes"));
    }
    EXPECT_TRUE(Got("playMedia", 2));
}

TEST_F(PlayThereTest, WhatWasTakenOutStaysOutThoughThePlayerIsLeftAtOnce) {
    program->clock.Stop();  // a player that answers late would be disconnected
    auto& data = PlayAlbumThere();
    ASSERT_TRUE(Eventually([&] { return data.Items().Count() > 3; }));
    const QByteArray address = data.CurrentQueue()->OriginatingContainerAddress().toUtf8();
    attic.Disturb("DELETE /playQueues/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    for (int i = 0; i < 2; ++i) data.Delete(data.Items()[2].get());
    const auto requests = [&] { return attic.Log("DELETE " + address + "/items/*").size(); };
    ASSERT_TRUE(Eventually([&] { return requests() == 1; }));
    LogExceptionIfFaulted(Players().UnsubscribeAsync());
    ASSERT_TRUE(Shows("Disconnect from Den"));
    Press("No");
    ASSERT_TRUE(Eventually([] { return !PageAs<MusicPlayerPage>(); }));
    attic.EndDisturbances();
    attic.Release();
    EXPECT_TRUE(Eventually([&] { return requests() == 2; }));
}

TEST_F(PlayThereTest, TroubleIsForgottenWhenItIsOver) {
    PlayAlbumThere();
    const QString trouble = "Error: content unavailable: Attic has a problem (error 500). Try again later.";
    const auto getIntoTrouble = [&] {
        for (const char* route : {"/playQueues/*", "/library/metadata/*"})  // without its queue, the song is shown
            attic.Disturb(route, [](HttpAnswer& answer) { answer = {.status = 500}; });
        // A song that changes while the queue is still loading is found in that queue, without an error. So this may
        // need more than one.
        for (int songs = 0; songs < 3 && !IsShown(trouble); ++songs) {
            den->PlayNext();
            const QDeadlineTimer patience(5s);
            EXPECT_TRUE(Eventually([&] { return IsShown(trouble) || patience.hasExpired(); }));
        }
        return IsShown(trouble);
    };
    OrderThere("pause?type=music");
    ASSERT_TRUE(getIntoTrouble());
    attic.EndDisturbances();
    den->PlayNext();
    EXPECT_TRUE(Eventually([&] { return !IsShown(trouble); }));

    ASSERT_TRUE(getIntoTrouble());
    OrderThere("play?type=music");
    EXPECT_TRUE(Eventually([&] { return !IsShown(trouble); })) << "the song plays all the same";
}

TEST_F(PlayThereTest, AVideoMovesThereAndBack) {
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Eventually([&] { return here->sources.size() == 1; }));
    here->Begin(90min);
    ASSERT_TRUE(Eventually([] { return here->State() == PlayerState::Playing; }));
    here->PlayTo(12min);
    const QString title = PageAs<VideoPlayerPage>()->DataSource().Title();

    Await(Players().SubscribeAsync(player));
    ASSERT_TRUE(Got("playMedia"));
    EXPECT_TRUE(den->Log("/player/playback/playMedia").back().target.contains("offset=720000"));
    ASSERT_TRUE(Eventually([] { return PageAs<RemoteVideoPlayerPage>(); }));
    auto& data = PageAs<RemoteVideoPlayerPage>()->DataSource();
    EXPECT_EQ(data.Title(), title);
    ASSERT_TRUE(Shows("Pause"));
    EXPECT_TRUE(IsIdle());
    TakePicture(Window(), "remote-video");

    Await(Page().ObeyAsync(PlayerOrder::SeekTo{30min}, {}));
    EXPECT_TRUE(Got("seekTo"));
    EXPECT_TRUE(Eventually([&] { return data.initialPosition > 30min; }));
    LogExceptionIfFaulted(Players().UnsubscribeAsync());
    ASSERT_TRUE(Shows("Disconnect from Den"));
    OrderThere("seekTo?offset=2400000&type=video");
    Press("Yes");
    ASSERT_TRUE(Eventually([&] { return here->sources.size() == 2; }));
    EXPECT_GE(here->sources.back().startPosition, 40min) << "it has gone on behind the question";
    EXPECT_LT(here->sources.back().startPosition, 41min);
    EXPECT_TRUE(Got("stop"));
}

TEST_F(PlayThereTest, WhatIsOnItsWayGivesWayToWhatIsPressedMeanwhile) {
    const QString films = "/library/sections/1/all?type=1";
    const auto pressWhileItMoves = [&](std::size_t film) {
        ASSERT_TRUE(Eventually([&] { return !attic.Log("/playQueues/*").empty(); }));
        attic.EndDisturbances();
        try {
            Play(films, film);
        } catch (const Async::OperationCanceled&) {  // the film plays, and has closed the page on which it was pressed
        }
    };
    Play(films, 3);
    ASSERT_TRUE(Eventually([&] { return here->sources.size() == 1; }));
    here->Begin(90min);
    ASSERT_TRUE(Eventually([] { return here->State() == PlayerState::Playing; }));
    HoldQueues();
    const auto there = Players().SubscribeAsync(player);
    ASSERT_TRUE(Eventually([&] { return Players().Player() != nullptr; }));
    pressWhileItMoves(5);
    ASSERT_TRUE(Got("playMedia"));
    attic.Release();
    Await(there);
    EXPECT_EQ(Count("playMedia"), 1);

    ASSERT_TRUE(Eventually([] { return PageAs<RemoteVideoPlayerPage>(); }));
    ASSERT_TRUE(Shows("Pause"));
    ASSERT_TRUE(IsIdle());
    HoldQueues();
    const auto back = Players().UnsubscribeAsync();
    Press("Yes");
    ASSERT_TRUE(Got("stop"));
    pressWhileItMoves(7);
    ASSERT_TRUE(Eventually([&] { return here->sources.size() == 2; }));
    attic.Release();
    Await(back);
    EXPECT_EQ(here->sources.size(), 2u);
}

TEST_F(PlayThereTest, MusicThatIsOnItsWayArrivesThoughTheUserGoesHome) {
    std::stop_source end;
    const auto run = PlayMusicHereAsync(&program->process, end.get_token());
    Play(AlbumOf("Night Bus"), 0);
    ASSERT_TRUE(Eventually([] { return IMusicPlayer::Current()->IsPlaying(); }));
    HoldQueues();
    const auto there = Players().SubscribeAsync(player);
    ASSERT_TRUE(Eventually([&] { return !attic.Log("/playQueues/*").empty(); }));
    QTest::keyClick(&Window(), Qt::Key_F12);
    attic.EndDisturbances();
    attic.Release();
    Await(there);
    EXPECT_TRUE(Got("playMedia"));
    end.request_stop();
    Await(AwaitAndIgnoreCancellation(run));
}

TEST_F(PlayThereTest, AVideoStaysHereWhenTheWindowClosesOnItsWayThere) {
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Eventually([&] { return here->sources.size() == 1; }));
    here->Begin(90min);
    ASSERT_TRUE(Eventually([] { return here->State() == PlayerState::Playing; }));
    HoldQueues();
    LogExceptionIfFaulted(Players().SubscribeAsync(player));
    CloseWindowBeforeTheServerAnswers();
    EXPECT_EQ(Count("playMedia"), 0);
}

TEST_F(PlayThereTest, AVideoStaysThereWhenTheWindowClosesOnItsWayBack) {
    Await(Players().SubscribeAsync(player));
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Eventually([] { return PageAs<RemoteVideoPlayerPage>(); }));
    ASSERT_TRUE(Shows("Pause"));
    ASSERT_TRUE(IsIdle());
    HoldQueues();
    LogExceptionIfFaulted(Players().UnsubscribeAsync());
    Press("Yes");
    CloseWindowBeforeTheServerAnswers();
    EXPECT_TRUE(here->sources.empty());
}

TEST_F(PlayThereTest, AFilmInTwoFilesComesBackToItsPlace) {
    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all?type=1"));
    const auto film = *std::ranges::find(films->Children(), "Overwinter", &TavuItem::GetTitle);
    const auto parts = film->Media().front()->Parts();
    ASSERT_EQ(parts.size(), 2u);
    const auto place = parts[0]->Duration() + 5min;
    Await(Players().SubscribeAsync(player));
    Await(PlayNewPlayQueueAsync(Page(), {.container = films, .selectedItem = film, .offset = place}));
    ASSERT_TRUE(Eventually([] { return PageAs<RemoteVideoPlayerPage>(); }));
    auto& data = PageAs<RemoteVideoPlayerPage>()->DataSource();
    EXPECT_TRUE(Eventually([&] { return data.initialPosition > place && data.initialPosition < place + 1min; }));
    const auto* controls = PageAs<RemoteVideoPlayerPage>()->property("controls").value<VideoControls*>();
    EXPECT_EQ(controls->Position() / 1min, place / 1min) << "the time line is that of the film";
    EXPECT_EQ(controls->property("duration").toDouble(), double(film->Duration().count()));
    Await(Page().ObeyAsync(PlayerOrder::SeekTo{place + 10min}, {}));
    EXPECT_TRUE(den->Log("/player/playback/seekTo").back().target.contains("offset=900000&"));
    Await(Page().ObeyAsync(PlayerOrder::SeekTo{10min}, {}));
    ASSERT_TRUE(Got("playMedia", 2)) << "players seek only in the file that plays";
    EXPECT_TRUE(den->Log("/player/playback/playMedia").back().target.contains("offset=600000&"));
    EXPECT_TRUE(Eventually([&] { return data.initialPosition > 10min && data.initialPosition < 11min; }));
    Await(Page().ObeyAsync(PlayerOrder::SeekTo{place}, {}));
    ASSERT_TRUE(Got("playMedia", 3));
    EXPECT_TRUE(Eventually([&] { return data.initialPosition > place && data.initialPosition < place + 1min; }));

    std::chrono::milliseconds viewed{};
    const QObject context;
    QObject::connect(EventManager::Current(), &EventManager::itemViewed, &context,
                     [&](const auto&, std::chrono::milliseconds offset) { viewed = offset; });
    LogExceptionIfFaulted(Players().UnsubscribeAsync());
    ASSERT_TRUE(Shows("Disconnect from Den"));
    Press("Yes");
    ASSERT_TRUE(Eventually([&] { return here->sources.size() == 1; }));
    EXPECT_TRUE(here->sources.back().address.toString().contains(parts[1]->Get("key")));
    EXPECT_GE(here->sources.back().startPosition, 5min);
    EXPECT_LT(here->sources.back().startPosition, 6min);
    EXPECT_GT(viewed, place) << "other pages know it, too";
}

TEST_F(PlayThereTest, AVideoGoesOnBehindTheQuestionWhetherToReplaceMusic) {
    LeaveMusicToThePlayer();
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Eventually([&] { return here->sources.size() == 1; }));
    here->Begin(90min);
    ASSERT_TRUE(Eventually([] { return here->State() == PlayerState::Playing; }));
    here->PlayTo(12min);
    LogExceptionIfFaulted(Players().SubscribeAsync(player));
    ASSERT_TRUE(Shows("Den is currently playing other media. Play this anyway?"));
    Press("Cancel");
    ASSERT_TRUE(Eventually([&] { return !Players().Player(); })) << "each keeps what it plays";
    EXPECT_TRUE(PageNavigation::Current()->IsVideoPlayerPage());
    EXPECT_EQ(here->State(), PlayerState::Playing);

    LogExceptionIfFaulted(Players().SubscribeAsync(player));
    ASSERT_TRUE(Shows("Den is currently playing other media. Play this anyway?"));
    here->PlayTo(13min);
    Press("Play");
    ASSERT_TRUE(Got("playMedia", 2));
    EXPECT_TRUE(den->Log("/player/playback/playMedia").back().target.contains("offset=780000"));
}

TEST_F(PlayThereTest, AFilmThereIsEndedByNoPhotoAndNoSongWithoutAQuestion) {
    Await(Players().SubscribeAsync(player));
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Shows("Pause"));
    ASSERT_TRUE(IsIdle());
    Page().GoBack();
    const auto photos = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/5/all?type=13"));
    const auto songs = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(AlbumOf("Night Bus")));
    ASSERT_TRUE(Eventually([] { return PageNavigation::Current() && !PageAs<RemoteVideoPlayerPage>(); }));
    const auto kind = Page().Kind();
    const auto answer = [&](const char* button) {
        ASSERT_TRUE(Shows("Den is currently playing other media. Play this anyway?"));
        EXPECT_EQ(Count("playMedia"), 1);
        Press(button);
    };
    LogExceptionIfFaulted(NavigateByItemAsync(Page(), photos->Children()[3]));
    answer("Cancel");
    ASSERT_TRUE(Eventually([&] { return PageNavigation::Current() && Page().Kind() == kind; }));
    const auto song = PlayMediaAsync(Page(), {.container = songs, .offset = 0ms});
    answer("Cancel");
    EXPECT_FALSE(Await(song));
    const auto photo = PlayMediaAsync(Page(), {.container = photos, .selectedItem = photos->Children()[3]});
    answer("Play");
    EXPECT_TRUE(Await(photo));
    EXPECT_TRUE(Got("playMedia", 2));
    Page().GoBack();
    ASSERT_TRUE(Eventually([&] { return PageNavigation::Current() && Page().Kind() == kind; }));
    ASSERT_TRUE(Eventually([] { return IsOpenOnPlayer(MediaType::Photo); }));
    Play("/library/sections/5/all?type=13", 5, MediaType::Photo);
    EXPECT_TRUE(Got("playMedia", 3)) << "photos take the place of photos";
}

TEST_F(PlayThereTest, NowPlayingLeadsToWhereItIsControlled) {
    Await(Players().SubscribeAsync(player));
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Got("playMedia"));
    ASSERT_TRUE(Eventually([] { return PageAs<RemoteVideoPlayerPage>() != nullptr; }));
    ASSERT_TRUE(IsIdle());
    Page().GoBack();
    ASSERT_TRUE(Eventually([] { return PageNavigation::Current() && !PageAs<RemoteVideoPlayerPage>(); }));
    const auto panel = Async::Make<PlayQueueUpNextPopup>(Page());
    const auto outcome = panel->ShowAsync({});
    panel->OpenVideo();
    Await(outcome);
    EXPECT_TRUE(Eventually([] { return PageAs<RemoteVideoPlayerPage>() != nullptr; }));
    EXPECT_EQ(Count("playMedia"), 1) << "the player plays this video already";
}

TEST_F(PlayThereTest, NowPlayingListsTheSongThatSoundsAboveAStoppedFilm) {
    std::stop_source end;
    const auto run = PlayMusicHereAsync(&program->process, end.get_token());
    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all?type=1"));
    const auto film = films->Children()[3];
    Await(PlayQueueManager::Get()->CreatePlayQueueAsync({.container = films, .selectedItem = film}));
    Play(AlbumOf("Night Bus"), 2);
    ASSERT_TRUE(Eventually([] { return IMusicPlayer::Current()->IsPlaying(); }));
    Page().GoBack();
    const auto panel = Async::Make<PlayQueueUpNextPopup>(Page());
    const auto outcome = panel->ShowAsync({});
    ASSERT_TRUE(Shows("Stopped"));
    ASSERT_TRUE(Shows("Gold Dust Hour"));
    TakeFinishedPicture("now-playing");
    EXPECT_LT(Find("Gold Dust Hour")->mapToScene({}).y(), Find("Stopped")->mapToScene({}).y());
    panel->Close();
    Await(outcome);
    end.request_stop();
    Await(AwaitAndIgnoreCancellation(run));
}

TEST_F(PlayThereTest, AShowMovesThereThoughItsServerWasRestarted) {
    const auto shows = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/2/all"));
    const auto show = *std::ranges::find(shows->Children(), "The Varne Inquiry", &TavuItem::GetTitle);
    Play("/library/metadata/" + show->Get("ratingKey") + "/allLeaves", 3);
    ASSERT_TRUE(Eventually([&] { return here->sources.size() == 1; }));
    here->Begin(50min);
    ASSERT_TRUE(Eventually([] { return here->State() == PlayerState::Playing; }));
    const auto lost = PlayQueueManager::Get()->GetPlayQueue(MediaType::Video);
    GiveToSomebodyElse(*lost);

    Await(Players().SubscribeAsync(player));
    ASSERT_TRUE(Got("playMedia"));
    ASSERT_TRUE(Eventually([] { return PageAs<RemoteVideoPlayerPage>(); }));
    // The queue is null until the player reports that it plays something.
    std::shared_ptr<PlayQueue> queue;
    ASSERT_TRUE(Eventually([&] { return bool(queue = PlayQueueManager::Get()->GetPlayQueue(MediaType::Video)); }));
    EXPECT_TRUE(den->Log("/player/playback/playMedia").back().target.contains("playQueues%2F2"));
    EXPECT_EQ(queue->SelectedItem()->GetTitle(), lost->SelectedItem()->GetTitle());
    EXPECT_TRUE(std::ranges::equal(queue->GetContainer()->Children(), lost->GetContainer()->Children(), {},
                                   &TavuItem::GetTitle, &TavuItem::GetTitle))
        << "the new queue has all episodes of the lost one";
    EXPECT_FALSE(ApplicationPlayQueueManager::Current()->GetPlayQueue(MediaType::Video))
        << "this device does not keep the queue, too";
}

TEST_F(PlayThereTest, NothingIsTakenOutOfSomebodyElsesQueueAfterARestart) {
    program->clock.Stop();
    auto& data = PlayAlbumThere();
    ASSERT_TRUE(Eventually([&] { return data.Items().Count() > 3; }));
    GiveToSomebodyElse(*data.CurrentQueue(), MediaType::Music);
    program->clock.Advance(2s);
    data.Delete(data.Items()[2].get());
    EXPECT_TRUE(Shows("Unable to remove this item"));
    EXPECT_TRUE(attic.Log("DELETE /playQueues/**").empty());
}

TEST_F(PlayThereTest, AnAlbumComesBackThoughItsServerWasRestarted) {
    auto& data = PlayAlbumThere(3);
    const auto lost = data.CurrentQueue();
    GiveToSomebodyElse(*lost);

    LogExceptionIfFaulted(Players().UnsubscribeAsync());
    ASSERT_TRUE(Shows("Disconnect from Den"));
    Press("Yes");
    std::shared_ptr<PlayQueue> queue;
    ASSERT_TRUE(Eventually(
        [&] { return bool(queue = ApplicationPlayQueueManager::Current()->GetPlayQueue(MediaType::Music)); }));
    EXPECT_NE(queue->Id(), lost->Id());
    EXPECT_EQ(queue->SelectedItem()->GetTitle(), "Tin Roof");
    EXPECT_TRUE(std::ranges::equal(queue->GetContainer()->Children(), lost->GetContainer()->Children(), {},
                                   &TavuItem::GetTitle, &TavuItem::GetTitle));
}

TEST_F(PlayThereTest, MusicThatIsOnItsWayBackGoesThereAgain) {
    Await(Players().SubscribeAsync(player));
    Play(AlbumOf("Night Bus"), 3);
    ASSERT_TRUE(Eventually([] { return PageAs<MusicPlayerPage>(); }));
    const auto isPlaying = [] {
        const auto* page = PageAs<MusicPlayerPage>();
        const auto song = page && page->IsRemoteControlPage() ? page->DataSource().NowPlayingItem() : nullptr;
        return song && song->GetTitle() == "Tin Roof" && page->DataSource().IsPlaying();
    };
    ASSERT_TRUE(Eventually(isPlaying));
    LogExceptionIfFaulted(Players().UnsubscribeAsync());
    ASSERT_TRUE(Shows("Disconnect from Den"));
    attic.ClearLog();
    attic.Disturb("/playQueues/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Press("Yes");
    ASSERT_TRUE(Eventually([&] { return !attic.Log("/playQueues/**").empty(); }));
    const auto again = Players().SubscribeAsync(player);
    QTest::qWait(200);  // no event shows that it waits
    EXPECT_FALSE(again.IsDone());
    EXPECT_FALSE(IsShown("Nothing is playing"));
    attic.EndDisturbances();
    attic.Release();
    Await(again);
    EXPECT_TRUE(Got("playMedia", 2));
    EXPECT_TRUE(Eventually(isPlaying));
}

/// The player still reports the song that it was at when its music was taken here.
TEST_F(PlayThereTest, MusicGoesBackWithTheSongThatPlaysNow) {
    std::stop_source end;
    const auto run = PlayMusicHereAsync(&program->process, end.get_token());
    Await(Players().SubscribeAsync(player));
    Play(AlbumOf("Night Bus"), 0);
    ASSERT_TRUE(Eventually(IsMusicPlayingThere));
    auto before = *Players().LastTimeline();
    LogExceptionIfFaulted(Players().UnsubscribeAsync());
    Press("Yes");
    ASSERT_TRUE(Eventually([] {
        return IMusicPlayer::Current()->GetMediaTimelineData({}).playState == TimelineState::Playing;
    })) << "and not only opens";
    auto* queues = ApplicationPlayQueueManager::Current();
    const auto song = queues->GetPlayQueue(MediaType::Music)->GetContainer()->Children().at(3);
    queues->SetSelectedItem(MediaType::Music, *song->PlayQueueItemId());  // as the music player does after "Next"

    attic.Disturb("/playQueues/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto again = Players().SubscribeAsync(player);
    ASSERT_TRUE(Eventually([] { return Players().Player() != nullptr; }));
    before.commandId = Players().SubscriptionCommandId();
    before.music->playState = TimelineState::Paused;
    Players().Receive(player->id, before);
    attic.EndDisturbances();
    attic.Release();
    Await(again);
    ASSERT_TRUE(Got("playMedia", 2));
    EXPECT_TRUE(den->Log("/player/playback/playMedia").back().target.contains(song->Get("ratingKey").toUtf8()));
    end.request_stop();
    Await(AwaitAndIgnoreCancellation(run));
}

TEST_F(PlayThereTest, TheDesktopsButtonsAreForTheSongThatItShows) {
    Await(Players().SubscribeAsync(player));
    Play(AlbumOf("Night Bus"), 0);
    ASSERT_TRUE(
        Eventually([] { return PageAs<MusicPlayerPage>() && PageAs<MusicPlayerPage>()->DataSource().CanSkipNext(); }));
    const auto photos = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/5/all?type=13"));
    den->On("/player/playback/playMedia", HttpAnswer());  // the player accepts the photos, but goes on with the music
    LogExceptionIfFaulted(PlayMediaAsync(Page(), {.container = photos, .queueType = MediaType::Photo}));
    ASSERT_TRUE(Shows("Den is currently playing other media. Play this anyway?"));
    Press("Play");
    ASSERT_TRUE(Eventually(
        [] { return PageAs<PhotoGalleryPage>() && PageAs<PhotoGalleryPage>()->DataSource().IsDataLoaded(); }));
    emit Platform::MediaControls::Current() -> pressed(Platform::MediaControls::Button::Next);
    ASSERT_TRUE(Got("skipNext"));
    EXPECT_TRUE(den->Log("/player/playback/skipNext").back().target.contains("type=music"));
}

TEST_F(PlayThereTest, AFilmThatWasStartedThereObeysTheMediaKeysAndTheDesktop) {
    PlayAlbumThere();
    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all?type=1"));
    const auto film = films->Children()[3];
    Await(NavigateByItemAsync(Page(), film));
    const auto other = CreateRemoteControlClient(player, MediaType::Video);
    Await(other->PlayMediaAsync(nullptr, film, other->GetNextCommandId()));
    const auto isOnDesktop = [] { return MediaWidget::TypeOnDesktop() == MediaType::Video; };
    ASSERT_TRUE(Eventually(isOnDesktop));

    const auto isThere = [](TimelineState state) {
        return Eventually([&] { return Players().LastTimeline()->video->playState == state; });
    };
    ASSERT_TRUE(isThere(TimelineState::Playing));
    QTest::keyClick(&Window(), Qt::Key_MediaPlay);
    EXPECT_TRUE(isThere(TimelineState::Paused));
    QTest::keyClick(&Window(), Qt::Key_MediaPlay);
    EXPECT_TRUE(isThere(TimelineState::Playing));
    EXPECT_TRUE(PageAs<MoviePage>());
    emit Platform::MediaControls::Current() -> pressed(Platform::MediaControls::Button::Pause);
    EXPECT_TRUE(isThere(TimelineState::Paused));
    emit Platform::MediaControls::Current() -> seekRequested(5min);
    EXPECT_TRUE(Got("seekTo"));
    EXPECT_TRUE(den->Log("/player/playback/seekTo").back().target.contains("offset=300000"));
}

TEST_F(PlayThereTest, TheMediaKeysAreForTheMusicHereWhileThePlayerKeepsItsFilm) {
    std::stop_source end;
    const auto run = PlayMusicHereAsync(&program->process, end.get_token());
    const auto isMusicHere = [](bool isPlaying) {
        return Eventually([&] { return IMusicPlayer::Current()->IsPlaying() == isPlaying; });
    };
    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all?type=1"));
    const auto other = CreateRemoteControlClient(player, MediaType::Video);
    Await(other->PlayMediaAsync(nullptr, films->Children()[3], other->GetNextCommandId()));
    Play(AlbumOf("Night Bus"), 0);
    ASSERT_TRUE(isMusicHere(true));
    Await(NavigateByItemAsync(Page(), films->Children()[3]));
    LogExceptionIfFaulted(Players().SubscribeAsync(player));
    ASSERT_TRUE(Shows("Den is currently playing other media. Play this anyway?"));
    Press("Cancel");
    ASSERT_TRUE(Eventually([] { return PageAs<RemoteVideoPlayerPage>(); }));
    Page().GoBack();
    ASSERT_TRUE(Eventually([] { return PageAs<MoviePage>(); }));
    ASSERT_TRUE(isMusicHere(true));

    const auto pressTwice = [&] {
        den->ClearLog();
        for (const bool isPlaying : {false, true}) {
            QTest::keyClick(&Window(), Qt::Key_MediaPlay);
            EXPECT_TRUE(isMusicHere(isPlaying));
        }
    };
    pressTwice();
    for (const char* command : {"play", "pause"}) EXPECT_EQ(Count(command), 0) << command;
    OrderThere("pause?type=video");
    ASSERT_TRUE(Eventually([] { return Players().LastTimeline()->video->playState == TimelineState::Paused; }));
    pressTwice();
    QTest::keyClick(&Window(), Qt::Key_MediaStop);
    EXPECT_TRUE(isMusicHere(false));
    for (const char* command : {"play", "pause", "stop"}) EXPECT_EQ(Count(command), 0) << command;
    end.request_stop();
    Await(AwaitAndIgnoreCancellation(run));
}

TEST_F(PlayThereTest, PausedMusicEndsNoFilmThereWithoutAQuestion) {
    std::stop_source end;
    const auto run = PlayMusicHereAsync(&program->process, end.get_token());
    const auto isMusicHere = [] { return IMusicPlayer::Current()->IsPlaying(); };
    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all?type=1"));
    const auto other = CreateRemoteControlClient(player, MediaType::Video);
    Await(other->PlayMediaAsync(nullptr, films->Children()[3], other->GetNextCommandId()));
    Play(AlbumOf("Night Bus"), 0);
    ASSERT_TRUE(Eventually(isMusicHere));
    IMusicPlayer::Current()->Obey(PlayerOrder::Pause());
    ASSERT_TRUE(Eventually([&] { return !isMusicHere(); }));
    LogExceptionIfFaulted(Players().SubscribeAsync(player));
    ASSERT_TRUE(Shows("Den is currently playing other media. Play this anyway?"));
    Press("Cancel");
    EXPECT_TRUE(Eventually([] { return PageAs<RemoteVideoPlayerPage>(); }));
    EXPECT_EQ(Count("playMedia"), 1);
    end.request_stop();
    Await(AwaitAndIgnoreCancellation(run));
}

TEST_F(PlayThereTest, TheKeyThatHasPausedMusicPausesAFilmThatWasStartedSince) {
    std::stop_source end;
    const auto run = PlayMusicHereAsync(&program->process, end.get_token());
    const auto isMusicHere = [] { return IMusicPlayer::Current()->IsPlaying(); };
    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all?type=1"));
    Play(AlbumOf("Night Bus"), 0);
    ASSERT_TRUE(Eventually(isMusicHere));
    Await(NavigateByItemAsync(Page(), films->Children()[3]));
    QTest::keyClick(&Window(), Qt::Key_MediaPlay);
    ASSERT_TRUE(Eventually([&] { return !isMusicHere(); }));

    Await(Players().SubscribeAsync(player));
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Shows("Pause"));
    Page().GoBack();
    ASSERT_TRUE(Eventually([] { return PageAs<MoviePage>(); }));
    QTest::keyClick(&Window(), Qt::Key_MediaPlay);
    EXPECT_TRUE(Eventually([] { return Players().LastTimeline()->video->playState == TimelineState::Paused; }));
    EXPECT_FALSE(isMusicHere());
    end.request_stop();
    Await(AwaitAndIgnoreCancellation(run));
}

/// The player reports the video until it has carried out the command, which may be long after the page was closed.
TEST_F(PlayThereTest, AShowIsControlledWhileThePlayerCountsDownToTheNextEpisode) {
    Await(Players().SubscribeAsync(player));
    const auto shows = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/2/all"));
    Play("/library/metadata/" + shows->Children().front()->Get("ratingKey") + "/allLeaves", 0);
    ASSERT_TRUE(Shows("Pause"));
    OrderThere("stop?type=video");
    ASSERT_TRUE(Shows("Play"));
    program->clock.Advance(11s);
    QTest::qWait(200);  // no event shows that it stays
    EXPECT_TRUE(PageAs<RemoteVideoPlayerPage>());
    program->clock.Advance(3s);
    EXPECT_TRUE(Eventually([] { return !PageAs<RemoteVideoPlayerPage>(); })) << "nothing has followed";
}

TEST_F(PlayThereTest, AVideoIsStoppedOnASlowPlayer) {
    Await(Players().SubscribeAsync(player));
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Shows("Pause"));
    den->Disturb("/player/playback/stop", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Press("Stop");
    ASSERT_TRUE(Eventually([] { return !PageAs<RemoteVideoPlayerPage>(); }));
    Await(Async::Emitted(&Players(), &PlayerSubscriptionManager::timelineReceived));
    den->Release();
    EXPECT_TRUE(IsIdle());
}

TEST_F(PlayThereTest, APlayerThatRefusesIsGivenUp) {
    for (const auto& [status, reason] :
         {std::pair(500, "Your video could not start"),
          std::pair(403, "The player is asking who’s watching. Choose a user there, then try again.")}) {
        den->On("/player/playback/playMedia", HttpAnswer{.status = status});
        Await(Players().SubscribeAsync(player));
        Play("/library/sections/1/all?type=1", 3);
        ASSERT_TRUE(Shows(QStringLiteral("Disconnected from Den: %1").arg(reason)));
        EXPECT_TRUE(IsIdle());
        Press("No");
        EXPECT_TRUE(Eventually([] { return !PageAs<RemoteVideoPlayerPage>(); }));
        EXPECT_EQ(Players().Player(), nullptr);
    }
}

TEST_F(PlayThereTest, APlayerThatRefusesAVideoKeepsItsOwnMusic) {
    LeaveMusicToThePlayer();

    Await(Players().SubscribeAsync(player));
    ASSERT_TRUE(Eventually(IsMusicPlayingThere));
    den->On("/player/playback/playMedia", HttpAnswer{.status = 500});
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Shows("Disconnected from Den: Your video could not start"));
    Press("Yes");
    ASSERT_TRUE(Eventually([] { return here->sources.size() == 1; }));
    for (const auto& request : den->Log("/player/playback/stop"))
        EXPECT_FALSE(request.target.contains("type=music")) << request.target.constData();
}

TEST_F(PlayThereTest, MusicThatAPlayerRefusesCanGoOnHere) {
    den->On("/player/playback/playMedia", HttpAnswer{.status = 500});
    Await(Players().SubscribeAsync(player));
    Play(AlbumOf("Night Bus"), 3);
    ASSERT_TRUE(Shows("Disconnected from Den: Your music could not start"));
    Press("Yes");
    EXPECT_TRUE(Eventually([] {
        const auto* page = PageAs<MusicPlayerPage>();
        const auto song = page && !page->IsRemoteControlPage() ? page->DataSource().NowPlayingItem() : nullptr;
        return song && song->GetTitle() == "Tin Roof";
    }));
}

/// The player accepts connections, but never answers.
TEST_F(PlayThereTest, APlayerThatHangsIsGivenUp) {
    Await(Players().SubscribeAsync(player));
    den->ClearLog();
    den->Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    den->On("/player/playback/playMedia", HttpAnswer());
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Got("playMedia"));
    program->clock.Stop();
    program->clock.Advance(10s);
    ASSERT_TRUE(Eventually([&] { return !den->Log("/resources").empty(); })) << "is it still there?";
    program->clock.Advance(5s);
    ASSERT_TRUE(Eventually([&] { return player->IsUnavailable(); }));
    program->clock.Advance(1s);  // no longer: the player need not confirm that it is disconnected
    EXPECT_TRUE(Shows("Disconnected from Den: The player is no longer available"));
    // The test ends while the question is still open.
}

/// The server of the media has to wake a disk, and the player answers only when it has got them.
TEST_F(PlayThereTest, APlayerThatIsStillStartingIsWaitedFor) {
    Await(Players().SubscribeAsync(player));
    den->Disturb("/player/playback/playMedia", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Got("playMedia"));
    for (int second = 0; second < 12; ++second) {
        program->clock.Advance(1s);
        QTest::qWait(50);  // leaves the player time to answer whether it is still there
    }
    EXPECT_EQ(Players().Player(), player);
    EXPECT_FALSE(IsShown("Disconnected from Den"));
    den->EndDisturbances();
    den->Release();
    EXPECT_TRUE(Shows("Pause"));
}

/// Until the player has got the new film, it tells about the last one, also under the number of a later command.
TEST_F(PlayThereTest, TheLastFilmIsNotTakenForTheNextOne) {
    const QString list = "/library/sections/1/all?type=1";
    Manager().FindServer(attic.Identifier())->ActiveConnection()->accessToken = "jane";  // players get their own
    Await(Players().SubscribeAsync(player));
    Play(list, 3);
    ASSERT_TRUE(Shows("Pause"));
    ASSERT_TRUE(
        Eventually([] { return RemotePlayQueueManager::Current()->GetPlayQueue(MediaType::Video) != nullptr; }));
    den->On("/player/playback/playMedia", HttpAnswer());  // accepts the film, and reports nothing
    attic.Disturb("/security/token", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    attic.ClearLog();
    Play(list, 5);
    ASSERT_TRUE(Eventually([&] { return !attic.Log("/security/token").empty(); }));
    const auto& data = PageAs<RemoteVideoPlayerPage>()->DataSource();
    const auto film = data.GetItem();
    const QString title = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(list))->Children()[5]->GetTitle();
    const auto last = *Players().LastTimeline();
    const auto report = [&](TimelineDataContainer timelines) {
        timelines.commandId = Preferences::Current()->GetNextRemoteControlCommandId();
        Players().Receive(player->id, timelines);
        QTest::qWait(100);  // no event shows that nothing changes
        EXPECT_EQ(data.Title(), title);
    };
    report(last);  // the subscription was renewed
    EXPECT_EQ(data.VideoPlayerStatus(), "Connecting…");

    attic.EndDisturbances();
    attic.Release();
    ASSERT_TRUE(Got("playMedia", 2));
    attic.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    auto next = last;
    next.video->key = film->Get("key");
    next.video->playQueueId = data.GetPlayQueue()->Id();
    next.video->playQueueItemId = film->PlayQueueItemId();
    next.video->containerKey = data.GetPlayQueue()->OriginatingContainerAddress();
    report(next);  // its queue is still loading
    attic.EndDisturbances();
    attic.Release();
}

TEST_F(PlayThereTest, NobodyHereIsAskedWhenAnotherDeviceTakesControl) {
    Await(Players().SubscribeAsync(player));
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Shows("Pause"));
    emit EventManager::Current() -> hasRemoteControllerChanged(true);
    EXPECT_TRUE(Shows("Disconnected from Den"));
    EXPECT_TRUE(Eventually([] { return !PageAs<RemoteVideoPlayerPage>(); }));
    EXPECT_FALSE(IsShown("Would you like to play the video on this device?"));
    EXPECT_EQ(Count("stop"), 0);
}

TEST_F(PlayThereTest, APlayerThatHangsTakesNoOtherAlong) {
    const StandIn::Player porch({.address = "127.0.0.8"}, "Porch");
    const auto other = std::make_shared<TavuPlayer>(porch.Identifier());
    other->AddOrReplaceConnection(std::make_shared<TavuConnection>(porch.Url()));
    Await(Players().SubscribeAsync(player));
    den->Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Got("playMedia"));
    program->clock.Stop();
    Await(Players().SubscribeAsync(other));
    program->clock.Advance(30s);
    EXPECT_EQ(Players().Player(), other);
}

TEST_F(PlayThereTest, APlayerThatIsLostLeavesTheQuestionToGoOnHere) {
    Await(Players().SubscribeAsync(player));
    Play("/library/sections/1/all?type=1", 3);
    ASSERT_TRUE(Shows("Pause"));
    den.reset();
    LogExceptionIfFaulted(Page().ObeyAsync(PlayerOrder::Pause(), {}));
    ASSERT_TRUE(Shows("Disconnected from Den: The player is no longer available"));
    EXPECT_FALSE(PageAs<RemoteVideoPlayerPage>()->property("controls").value<VideoControls*>()->IsPlaying());
    Press("Yes");
    EXPECT_TRUE(Eventually([] { return here->sources.size() == 1; }));
}

TEST_F(PlayThereTest, MusicThatGoesOnThereIsNotPlayedHereToo) {
    program->clock.Stop();  // a player that answers late would be disconnected
    const auto sayGoodbye = [&](const QString& album, const char* music) {
        Await(Players().SubscribeAsync(player));
        Play(AlbumOf(album), 0);
        ASSERT_TRUE(Eventually([] { return PageAs<MusicPlayerPage>(); }));
        auto& data = PageAs<MusicPlayerPage>()->DataSource();
        ASSERT_TRUE(Eventually([&] {
            const auto last = Players().LastTimeline();
            const auto song = data.NowPlayingItem();
            return song && song->Get("parentTitle") == album && last && last->GetTimeline(MediaType::Music) &&
                   last->GetTimeline(MediaType::Music)->key == song->Address() && data.IsPlaying();
        }));
        CloseToasts();
        player->Connections().front()->SetConnectionState(ConnectionState::Unavailable);  // already reported
        const QByteArray text = QByteArray("<MediaContainer disconnected='1'>") + music + "</MediaContainer>";
        const QUrl url(QStringLiteral("http://127.0.0.1:%1/:/timeline/").arg(*SelfServerPort()));
        Await(TavuHttpClient{.sendTavuHeaders = false}.SendAsync(
            {.method = HttpVerb::Post,
             .url = url,
             .headers = {{"X-Tavu-Client-Identifier", player->id.toUtf8()}},
             .postData = ToDevice(text)}));
    };
    sayGoodbye("Night Bus", "");
    ASSERT_TRUE(Shows("Would you like to play the music on this device?"));
    Press("No");
    ASSERT_TRUE(Eventually([] { return !PageAs<MusicPlayerPage>(); }));
    sayGoodbye("Salt Hymns", "<Timeline type='music' state='playing' continuing='1'/>");
    EXPECT_TRUE(Shows("Disconnected from Den: The player is no longer available"));
    EXPECT_TRUE(Eventually([] { return !PageAs<MusicPlayerPage>(); }));
    EXPECT_FALSE(IsShown("Would you like to play the music on this device?"));
}

TEST_F(PlayThereTest, PausedMusicIsLeftWithAWordWhenThePlayerGoes) {
    for (const bool isRequested : {true, false}) {
        auto& data = PlayAlbumThere();
        ASSERT_TRUE(IsIdle());
        Press("Pause");
        ASSERT_TRUE(Eventually([&] { return !data.IsPlaying(); }));
        if (isRequested) den->Disturb("/player/timeline/unsubscribe", [](HttpAnswer& answer) { answer.status = 500; });
        Await(isRequested ? Players().UnsubscribeAsync() : Players().DisconnectAsync());
        EXPECT_TRUE(Eventually([] { return !PageAs<MusicPlayerPage>(); }));
        if (isRequested)
            EXPECT_FALSE(IsShown("Disconnected from Den")) << "the user has disconnected the player, and knows";
        else EXPECT_TRUE(Shows("Disconnected from Den: The player is no longer available"));
    }
}

TEST_F(PlayThereTest, PhotosAreFlippedInBothPlaces) {
    Await(Players().SubscribeAsync(player));
    Play("/library/sections/5/all?type=13", 3, MediaType::Photo);
    ASSERT_TRUE(Got("playMedia"));
    ASSERT_TRUE(Eventually(
        [] { return PageAs<PhotoGalleryPage>() && PageAs<PhotoGalleryPage>()->DataSource().IsDataLoaded(); }));
    auto& data = PageAs<PhotoGalleryPage>()->DataSource();
    const auto photos = data.GetPlayQueue()->GetContainer()->Children();
    const auto isAt = [&](std::size_t place) {
        return Eventually([&] { return data.GetSelectedItem()->GetTitle() == photos[place]->GetTitle(); });
    };
    ASSERT_TRUE(isAt(3));
    // The player accepts commands from its first timeline on.
    ASSERT_TRUE(
        Eventually([] { return RemotePlayQueueManager::Current()->GetPlayQueue(MediaType::Photo) != nullptr; }));
    ASSERT_TRUE(IsIdle());
    EXPECT_EQ(data.Status(), "Controlling Den");
    EXPECT_TRUE(data.CanStop() && data.CanSave());
    TakeFinishedPicture("remote-photos");
    data.MoveNext();
    EXPECT_TRUE(Got("skipNext"));
    EXPECT_TRUE(isAt(4));
    ASSERT_TRUE(IsIdle());
    den->PlayNext();
    EXPECT_TRUE(isAt(5));
    EXPECT_EQ(Count("skip*"), 1) << "a change that the player reports is not sent back to it";
    Await(Page().ObeyAsync(PlayerOrder::TogglePlayPause(), {}));
    EXPECT_TRUE(Got("pause")) << "the slide show was running";
    EXPECT_TRUE(Eventually([&] { return !data.IsPlaying(); }));

    LogExceptionIfFaulted(Players().UnsubscribeAsync());
    ASSERT_TRUE(Shows("Disconnect from Den"));
    Press("Yes");
    ASSERT_TRUE(Eventually([] { return PageAs<PhotoGalleryPage>() && !Page().IsRemoteControlPage(); }));
    EXPECT_TRUE(Eventually([&] {
        const auto photo = PageAs<PhotoGalleryPage>()->DataSource().GetSelectedItem();
        return photo && photo->GetTitle() == photos[5]->GetTitle();
    }));
}

/// The player plays one thing at a time, so it stops the music when it gets the photos.
TEST_F(PlayThereTest, MusicOfASlideShowGoesOnHereWhenThePlayerStopsIt) {
    std::stop_source end;
    const auto run = PlayMusicHereAsync(&program->process, end.get_token());
    const auto isMusicHere = [] { return IMusicPlayer::Current()->IsPlaying(); };
    Play(AlbumOf("Night Bus"), 0);
    ASSERT_TRUE(Eventually(isMusicHere));
    Play("/library/sections/5/all?type=13", 3, MediaType::Photo);
    ASSERT_TRUE(Eventually(
        [] { return PageAs<PhotoGalleryPage>() && PageAs<PhotoGalleryPage>()->DataSource().IsDataLoaded(); }));

    Await(Players().SubscribeAsync(player));
    ASSERT_TRUE(Got("playMedia", 2));
    EXPECT_TRUE(den->Log("/player/playback/playMedia").front().target.contains("type=music"));
    EXPECT_TRUE(Shows("Den can’t play music at the same time. The music continues on this device."));
    EXPECT_TRUE(Eventually(isMusicHere));
    EXPECT_TRUE(Page().IsRemoteControlPage()) << "the photos stay there";
    QTest::keyClick(&Window(), Qt::Key_F12);
    EXPECT_TRUE(Eventually([&] {
        const auto* button = Find("Now playing");
        return button && button->property("modelData").value<Command*>()->IsToggled();
    })) << "the music can be paused there";
    end.request_stop();
    Await(AwaitAndIgnoreCancellation(run));
}

TEST_F(PlayThereTest, MusicOfASlideShowGoesOnHereWhenThePlayerKeepsItsOwn) {
    std::stop_source end;
    const auto run = PlayMusicHereAsync(&program->process, end.get_token());
    const auto isMusicHere = [] { return IMusicPlayer::Current()->IsPlaying(); };
    const auto songs = Await(TavuClient::FromPrimaryServer()->GetContainerAsync(AlbumOf("Salt Hymns")));
    const auto other = CreateRemoteControlClient(player, MediaType::Music);
    Await(other->PlayMediaAsync(nullptr, songs->Children().front(), other->GetNextCommandId()));
    Play(AlbumOf("Night Bus"), 0);
    ASSERT_TRUE(Eventually(isMusicHere));
    Play("/library/sections/5/all?type=13", 3, MediaType::Photo);
    ASSERT_TRUE(Eventually(
        [] { return PageAs<PhotoGalleryPage>() && PageAs<PhotoGalleryPage>()->DataSource().IsDataLoaded(); }));

    LogExceptionIfFaulted(Players().SubscribeAsync(player));
    ASSERT_TRUE(Shows("Den is currently playing other media. Play this anyway?"));
    ASSERT_TRUE(Eventually([&] { return !isMusicHere(); }));
    Press("Cancel");
    EXPECT_TRUE(Eventually([] { return !Players().Player(); }));
    EXPECT_TRUE(Eventually(isMusicHere));
    EXPECT_TRUE(PageAs<PhotoGalleryPage>());
    EXPECT_EQ(Count("stop"), 0);
    end.request_stop();
    Await(AwaitAndIgnoreCancellation(run));
}

TEST_F(PlayThereTest, APhotoJoinsTheMusicOfAPlayerThatShowsPhotosMeanwhile) {
    const auto photos = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/5/all?type=13"));
    Await(Players().SubscribeAsync(player));
    Play(AlbumOf("Night Bus"), 0);
    ASSERT_TRUE(Eventually(IsMusicPlayingThere));
    auto timelines = *Players().LastTimeline();
    timelines.photo->controllable = PlayerControl::PlayPause;
    Players().Receive(player->id, timelines);
    auto& data = PageAs<MusicPlayerPage>()->DataSource();
    ASSERT_TRUE(Eventually([&] { return data.Items().Count() > 3; }));
    data.Delete(data.Items()[2].get());
    ASSERT_TRUE(Eventually([] {
        const auto music = PlayQueueManager::Get()->GetPlayQueue(MediaType::Music);
        return music && music->HasBeenEdited();
    }));
    Await(PlayNewPlayQueueAsync(
        Page(), {.container = photos, .selectedItem = photos->Children()[3], .queueType = MediaType::Photo}));
    EXPECT_TRUE(Got("playMedia", 2));
    EXPECT_TRUE(Page().IsRemoteControlPage());
}

TEST_F(PlayThereTest, PhotosEndWhereTheyAreControlledToo) {
    Await(Players().SubscribeAsync(player));
    Play("/library/sections/5/all?type=13", 3, MediaType::Photo);
    ASSERT_TRUE(Eventually([] {
        return PageAs<PhotoGalleryPage>() && PageAs<PhotoGalleryPage>()->DataSource().Status() == "Controlling Den";
    }));
    ASSERT_TRUE(Eventually([] { return PageAs<PhotoGalleryPage>()->DataSource().CanStop(); }));
    OrderThere("stop?type=photo");
    Await(Async::Emitted(&Players(), &PlayerSubscriptionManager::timelineReceived));
    program->clock.Advance(RemoteControlPhotoGalleryFacet::LongestPause);
    EXPECT_TRUE(Eventually([] { return !PageAs<PhotoGalleryPage>(); }));
}

TEST_F(PlayThereTest, PhotosThatOnlyThePlayerHasAreFlippedThere) {
    den->On("/player/timeline/subscribe", HttpAnswer());  // the player sends no timelines of its own
    Await(Players().SubscribeAsync(player));
    const QByteArray commandId = QByteArray::number(Players().SubscriptionCommandId() + 1000);
    const auto show = [&](const QByteArray& title) {
        const auto timelines = [&](const QByteArray& item) {
            return "<MediaContainer commandID='" + commandId + "'><Timeline type='photo' state='paused' key='/" +
                   title +
                   "' containerKey='/album' machineIdentifier='elsewhere' address='10.0.0.9' port='32400' "
                   "controllable='skipNext,stop'>" +
                   item + "</Timeline></MediaContainer>";
        };
        den->On("/player/timeline/poll", HttpAnswer::Xml(timelines("<Photo type='photo' ratingKey='" + title +
                                                                   "' key='/" + title + "' title='" + title + "'/>")));
        Players().Receive(player->id, TimelineDataContainer::FromXml(timelines({})));
    };
    show("Harbour");
    Await(OpenRemotePlayerPageAsync(Page(), MediaType::Photo, Players().LastTimeline()));
    ASSERT_TRUE(Shows("Harbour"));
    EXPECT_TRUE(Eventually([] { return !PageAs<PhotoGalleryPage>()->DataSource().CanSave(); }))
        << "this device cannot reach the server of the photos";
    Press("Next");
    EXPECT_TRUE(Got("skipNext"));
    show("Lighthouse");
    EXPECT_TRUE(Shows("Lighthouse"));
    Press("Stop");
    EXPECT_TRUE(Got("stop"));
    EXPECT_FALSE(PageAs<PhotoGalleryPage>());
}

TEST_F(PlayThereTest, MusicAndVideosComeBackAsLoudAsTheyWere) {
    den->On("/player/timeline/subscribe", HttpAnswer());
    Await(Players().SubscribeAsync(player));
    const auto music = Async::Make<RemotePlayback>(MediaType::Music);
    const auto video = Async::Make<RemotePlayback>(MediaType::Video);
    const auto playing = [](MediaType type, double volume) {
        TimelineData timeline;
        timeline.type = type;
        timeline.controllable = PlayerControl::Volume;
        timeline.volume = volume;
        return timeline;
    };
    Players().Receive(player->id, {.commandId = Players().SubscriptionCommandId(),
                                   .video = playing(MediaType::Video, 0.8),
                                   .music = playing(MediaType::Music, 0.3)});
    Await(music->SetMutedAsync(true));
    Await(video->SetMutedAsync(true));
    EXPECT_TRUE(music->IsMuted() && video->IsMuted());
    Await(video->SetMutedAsync(false));
    Await(music->SetMutedAsync(false));
    EXPECT_EQ(video->Volume(), 0.8);
    EXPECT_EQ(music->Volume(), 0.3);

    for (const double volume : {0.3, 0.5, 0.0}) {  // as somebody there changes it
        program->clock.Advance(2s);
        Players().Receive(player->id, {.commandId = Preferences::Current()->GetNextRemoteControlCommandId(),
                                       .music = playing(MediaType::Music, volume)});
    }
    EXPECT_TRUE(music->IsMuted());
    Await(music->SetMutedAsync(false));
    EXPECT_EQ(music->Volume(), 0.5);

    Await(music->ObeyAsync(PlayerOrder::SetVolume{0.7}));
    program->clock.Advance(2s);
    for (const double volume : {0.3, 0.1, 0.0}) Await(music->ObeyAsync(PlayerOrder::SetVolume{volume}));
    Players().Receive(player->id, {.commandId = Preferences::Current()->GetNextRemoteControlCommandId(),
                                   .music = playing(MediaType::Music, 0)});
    Await(music->SetMutedAsync(false));
    EXPECT_EQ(music->Volume(), 0.7) << "as before the slider was pulled down";
    Await(music->ObeyAsync(PlayerOrder::SetVolume{0.1}));
    Await(music->SetMutedAsync(true));
    Await(music->SetMutedAsync(false));
    EXPECT_EQ(music->Volume(), 0.1) << "the button restores exactly what it has silenced";
}

TEST_F(PlayThereTest, EachKindOfMediaHasItsWordsForTrouble) {
    den->On("/player/timeline/subscribe", HttpAnswer());
    den->On("/player/playback/setParameters", HttpAnswer{.status = 500});
    Await(Players().SubscribeAsync(player));
    TimelineData timeline;
    timeline.controllable = PlayerControl::Volume;
    for (const auto& [type, notSubscribed, notSet] : {
             std::tuple(MediaType::Music, "Error: failed to connect to player: gone",
                        "Error: failed to send SetVolume command: Den has a problem (error 500). Try again later."),
             std::tuple(MediaType::Video, "Error: failed to subscribe to player: gone",
                        "Error: failed to set volume: Den has a problem (error 500). Try again later."),
         }) {
        const auto playback = Async::Make<RemotePlayback>(type);
        emit Players().subscriptionFailed(std::make_exception_ptr(TavuException("gone")));
        EXPECT_EQ(playback->Failure(), notSubscribed);
        TimelineDataContainer timelines{.commandId = Players().SubscriptionCommandId()};
        timelines.GetTimeline(type) = timeline;
        Players().Receive(player->id, timelines);
        Await(playback->ObeyAsync(PlayerOrder::SetVolume{0.5}));
        EXPECT_EQ(playback->Failure(), notSet);
    }
}

TEST_F(PlayThereTest, WhatTheUserHasJustChosenIsNotTakenBack) {
    den->On("/player/timeline/subscribe", HttpAnswer());
    Await(Players().SubscribeAsync(player));
    const qint64 old = Players().SubscriptionCommandId();
    const qint64 fresh = old + 1000;
    const auto playback = Async::Make<RemotePlayback>(MediaType::Video);
    const auto tell = [&](qint64 commandId, std::chrono::seconds position, double volume) {
        TimelineData video;
        video.type = MediaType::Video;
        video.key = "/film";
        video.controllable = PlayerControl::Volume | PlayerControl::SeekTo;
        video.position = position;
        video.volume = volume;
        Players().Receive(player->id, {.commandId = commandId, .video = video});
        return std::pair(playback->Timeline().position.value(), playback->Volume());
    };
    using Told = std::pair<std::chrono::milliseconds, double>;
    EXPECT_EQ(tell(old, 5s, 1), Told(5s, 1));
    Await(playback->ObeyAsync(PlayerOrder::SetVolume{0.5}));
    EXPECT_EQ(tell(old, 6s, 1), Told(6s, 0.5)) << "the position is updated, the volume is not";
    EXPECT_EQ(tell(fresh, 7s, 1), Told(7s, 0.5)) << "the player may not have applied the new volume yet";
    EXPECT_EQ(tell(fresh, 8s, 0.4), Told(8s, 0.4));
    Await(playback->ObeyAsync(PlayerOrder::SeekTo{60s}));
    EXPECT_EQ(tell(old, 9s, 0.4), Told(60s, 0.4));
    EXPECT_EQ(tell(fresh, 10s, 0.4), Told(60s, 0.4));
    EXPECT_EQ(tell(fresh, 61s, 0.4), Told(61s, 0.4));
}
