#include <App/Pages/Navigation/PageFrame.h>
#include <App/Pages/PageBase.h>
#include <App/Pages/Playback/BackgroundAudioElement.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/Toast.h>
#include <App/Views/Launch/LaunchHandler.h>
#include <App/Views/Music/MusicPlayerFacet.h>
#include <App/Views/Music/PlayQueueUpNextPopup.h>
#include <App/Views/Music/PlayingMusic.h>
#include <App/Views/Music/RemoteControlMusicPlayerFacet.h>
#include <App/Views/Players/HandOver.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/ThisPlayer/PlayerRequestHandler.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Library/ItemOperationClient.h>
#include <StandIn/MediaServer.h>
#include <StandIn/Player.h>
#include <Support/Await.h>
#include <Tasks/Audio/AudioPlayerBackgroundTask.h>

#include <QTest>
#include <QUrlQuery>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

namespace {

struct AnyPage : PageBase {
    std::optional<NavigationPage> Kind() const override { return kind; }
    bool IsInPage() const override { return isInPage; }
    std::vector<std::shared_ptr<PageFacet>> Facets() const override {
        const auto facet = player.lock();
        return facet ? std::vector{facet} : std::vector<std::shared_ptr<PageFacet>>();
    }
    Async::Task<bool> NavigateSafelyAsync(NavigationPage page, NavigationParameter) override {
        opened = page;
        co_return true;
    }

    NavigationPage kind = NavigationPage::Home;
    bool isInPage = false;
    std::weak_ptr<PageFacet> player;
    std::optional<NavigationPage> opened;
};

/// The player in the window, and the player process.
struct MusicPlayerFacetTest : testing::Test {
    explicit MusicPlayerFacetTest(StandIn::Traits traits = {}) : server({}, std::move(traits)) {
        Find(server);
        PageNavigation::SetCurrentPage(page.get(), {});
        process.preferences->RateReminderSuccessfulPlaybackCount.Set(0);
        OpenWindow();
    }
    ~MusicPlayerFacetTest() override {
        PageNavigation::SetCurrentPage(nullptr, {});
        CloseWindow();
        end.request_stop();
        Await(run);
        task.reset();
        dialogs->CloseAll();
        for (const auto& coroutine : process.End()) ADD_FAILURE() << coroutine << " still waits";
    }

    void Find(const StandIn::MediaServer& found) {
        const auto attic = std::make_shared<TavuServer>(found.Identifier());
        attic->isOnOurNetwork = true;
        const auto connection = std::make_shared<TavuConnection>(found.Url());
        connection->ownership = ConnectionOwnership::Owned;
        attic->AddOrReplaceConnection(connection);
        process.serverManager->AddServer(attic);
        Await(connection->TestConnectionAsync(TestForce::Always, {}));
        process.serverManager->Publish();
    }

    void OpenWindow() {
        queues = Async::Make<ApplicationPlayQueueManager>(*process.preferences, *process.serverManager);
        const auto link = Async::Make<AudioPlayerBackgroundTaskCommunicator>(Async::Make<BackgroundMediaPlayer>(""));
        player = Async::Make<MusicPlayerFacet>(link, *queues, *process.preferences);
    }
    void CloseWindow() {
        player->OnSuspending();
        player.reset();
        queues.reset();
    }

    void OpenPlayer() {
        page->kind = NavigationPage::MusicPlayerPage;
        page->isInPage = true;
        page->player = player;
        player->DataSource()->SetPage(page.get());
    }

    std::shared_ptr<PlayerRequestHandler> MakeEndpoint() {
        return Async::Make<PlayerRequestHandler>(PlayerRequestHandler::Dependencies{
            *process.preferences, *process.serverManager, process.events, process.lifetime, Async::Clock::Current()});
    }

    std::shared_ptr<TavuContainer> GetAlbum(const QString& title = "Night Bus") const {
        return GetAlbum(server, title);
    }
    static std::shared_ptr<TavuContainer> GetAlbum(const StandIn::MediaServer& server, const QString& title) {
        const auto client = TavuClient::FromServer(server.Identifier());
        const auto albums = Await(client->GetContainerAsync("/library/sections/3/all?type=9"));
        const auto album = std::ranges::find(albums->Children(), title, &TavuItem::GetTitle);
        return Await(client->GetContainerAsync((*album)->Address()));
    }
    void Play(int track) { Play(GetAlbum(), track); }
    void Play(std::shared_ptr<TavuContainer> tracks, int track) {
        const auto queue = Await(queues->CreatePlayQueueAsync(
            {.container = tracks, .selectedItem = tracks->Children().at(std::size_t(track)), .origin = "album"}));
        Await(player->ChangeCurrentItemAsync({.queue = queue, .playbackOrigin = "album"}));
    }
    /// Plays all songs of a singer, beginning with this one. Returns the albums of the library.
    TavuContainer::Items PlaySinger(int track) {
        const auto client = TavuClient::FromServer(server.Identifier());
        const auto albums = Await(client->GetContainerAsync("/library/sections/3/all?type=9"))->Children();
        const auto album = *std::ranges::find(albums, QString("Low Tide Letters"), &TavuItem::GetTitle);
        Play(Await(client->GetContainerAsync(album->Get("parentKey") + "/allLeaves")), track);
        return albums;
    }
    /// Deletes an album as a page does.
    void Delete(const TavuContainer::Items& albums, const char* title) {
        const auto album = *std::ranges::find(albums, QString(title), &TavuItem::GetTitle);
        Await(ItemOperationClient(album).DeleteAsync());
        emit process.events.itemDeleted(album);
    }
    bool Plays(const QString& title) {
        return Eventually([&] {
            const auto* track = player->DataSource()->NowPlaying();
            return track && track->Title() == title && player->DataSource()->IsPlaying() &&
                   player->GetMediaTimelineData(TimelineDataTarget::Server).playState == TimelineState::Playing;
        });
    }

    /// Shuffles an album while its fourth song plays.
    void ShuffleDuringASong() {
        Play(3);
        ASSERT_TRUE(Plays("Tin Roof"));
        player->Obey(PlayerOrder::SetShuffle{ShuffleType::On});
        EXPECT_TRUE(Eventually([&] { return player->DataSource()->IsShuffled(); }));
        EXPECT_TRUE(Plays("Tin Roof"));
    }

    bool WasTold(const char* state) { return WasTold(server, state); }
    static bool WasTold(StandIn::MediaServer& server, const char* state, std::chrono::milliseconds position = 0ms) {
        return std::ranges::any_of(server.Log("/:/timeline"), [&](const HttpRequest& request) {
            const QUrlQuery told(QUrl::fromEncoded(request.target));
            return told.queryItemValue("state") == state && told.queryItemValue("time").toInt() >= position.count();
        });
    }

    Process process{ProcessRole::Window, LogIdentifier::Tavu};
    StandIn::MediaServer server;
    const std::shared_ptr<Dialogs> dialogs = Async::Make<Dialogs>();
    std::shared_ptr<PlayerRequestHandler> endpoint = MakeEndpoint();
    std::stop_source end;
    std::shared_ptr<AudioPlayerBackgroundTask> task =
        Async::Make<AudioPlayerBackgroundTask>(Platform::Mpv::Options{{"ao", "null"}});
    const Async::Task<> run = task->RunAsync(&process, end.get_token());
    const std::shared_ptr<AnyPage> page = Async::Make<AnyPage>();
    std::shared_ptr<ApplicationPlayQueueManager> queues;
    std::shared_ptr<MusicPlayerFacet> player;
};

TEST(MusicPlayerPlaylistEnumerator, LeadsOnFromASongThatRepeats) {
    MusicPlayerPlaylistEnumerator place(1, 3, TavuNet::RepeatType::One);
    EXPECT_TRUE(place.MoveNext());
    EXPECT_EQ(place.Current(), 2);
    EXPECT_TRUE(place.MoveNext());
    EXPECT_EQ(place.Current(), 0);
    EXPECT_TRUE(place.MovePrev(0ms, 10s));
    EXPECT_EQ(place.Current(), 0) << "it begins anew";
}

TEST_F(MusicPlayerFacetTest, PlaysAQueueThatChanges) {
    Play(1);
    ASSERT_TRUE(Plays("Last Stop, Sea Road"));
    MusicPlayerPageDataSource& data = *player->DataSource();
    EXPECT_EQ(data.CurrentRow(), 1);
    EXPECT_TRUE(Eventually([&] { return !server.Log("/:/timeline").empty(); })) << "the server knows";
    player->Obey(PlayerOrder::SetVolume{0.3});
    EXPECT_EQ(player->GetMediaTimelineData(TimelineDataTarget::Controller).volume, 0.3);
    player->SetMuted(true);
    EXPECT_EQ(player->GetMediaTimelineData(TimelineDataTarget::Controller).volume, 0);

    data.SetLyricShown(true);
    player->Obey(PlayerOrder::SkipNext());
    ASSERT_TRUE(Plays("Gold Dust Hour"));
    EXPECT_FALSE(data.IsLyricShown()) << "a new song shows its cover, not its lyrics";
    player->Obey(PlayerOrder::SeekTo{60s});
    data.Delete(data.Items()[data.CurrentRow()].get());
    EXPECT_TRUE(Plays("Tin Roof")) << "the song behind a deleted one follows";
    EXPECT_TRUE(Eventually([&] {
        const auto timeline = player->GetMediaTimelineData(TimelineDataTarget::Server);
        return timeline.playState == TimelineState::Playing && timeline.position < 60s;
    })) << "from its beginning";

    player->Obey(PlayerOrder::SetRepeat{RepeatType::Next});
    EXPECT_EQ(data.RepeatState(), RepeatType::All);
    data.Delete(data.Items()[0].get());
    EXPECT_TRUE(Eventually([&] { return data.Items().Count() == 5 && data.CanSkipPrevious(); }));
    EXPECT_EQ(data.RepeatState(), RepeatType::All) << "an edit changes nothing else";
    EXPECT_TRUE(Plays("Tin Roof"));

    const auto& song = data.Items()[data.CurrentRow()];
    ASSERT_EQ(song->Related().size(), 1);
    data.PlayRelatedNext(song.get(), 0);
    EXPECT_TRUE(Eventually([&] { return data.Items().Count() > 5; }));
    EXPECT_TRUE(Plays("Tin Roof")) << "what was added waits for its turn";

    while (!data.Items().IsEmpty()) data.Delete(data.Items()[0].get());
    Await(run);
    EXPECT_TRUE(Eventually([&] { return WasTold("stopped"); }));
}

TEST_F(MusicPlayerFacetTest, EndsTheThemeOfAShow) {
    Play(1);
    ASSERT_TRUE(Plays("Last Stop, Sea Road"));
    player->Obey(PlayerOrder::Pause());
    ASSERT_TRUE(Eventually([&] { return !player->DataSource()->IsPlaying(); }));
    const auto theme = Async::Make<BackgroundAudioElement>();
    const QByteArray file = GetAlbum()->Children().front()->Media().front()->Parts().front()->Get("key").toUtf8();
    theme->Play(server.Url(file), 0.2);
    ASSERT_TRUE(Eventually([&] { return !server.Log(file).empty(); }));
    ASSERT_TRUE(theme->IsPlaying());
    player->Obey(PlayerOrder::Play());
    EXPECT_TRUE(Eventually([&] { return !theme->IsPlaying(); }));
}

TEST_F(MusicPlayerFacetTest, IsFollowedByThePanelThatNamesTheSong) {
    const auto popups = Async::Make<PopupHost>();
    const auto panel = Async::Make<PlayQueueUpNextPopup>(*page);
    const auto outcome = panel->ShowAsync({});
    int changes = 0;
    const QObject test;  // the player ends after it
    QObject::connect(player->DataSource().get(), &MusicPlayerPageDataSource::nowPlayingChanged, &test,
                     [&] { ++changes; });
    Await(queues->TryRefreshPlayQueueAsync(MediaType::Music, PlayQueueManager::Related::Exclude));
    EXPECT_EQ(changes, 0) << "the panel loads again at each, though there is still no song";

    Play(0);
    const auto names = [&](const QString& title) {
        return Eventually([&] {
            const auto* song = panel->property("music").value<MusicPlayerItemDataSource*>();
            return song && song->Title() == title;
        });
    };
    EXPECT_TRUE(names("Night Bus"));
    player->Obey(PlayerOrder::SkipNext());
    EXPECT_TRUE(names("Last Stop, Sea Road"));
    panel->Close();
    Await(outcome);
}

TEST_F(MusicPlayerFacetTest, IsMarkedWhereItsSongAndAlbumAreListed) {
    const PlayingMusic music;
    const auto albums = PlaySinger(0);
    const auto is = [&](bool isOpen, bool isPlaying) {
        return Eventually([&] { return music.IsOpen() == isOpen && music.IsPlaying() == isPlaying; });
    };
    const auto marked = [&](const TavuContainer::Items& items) {
        return std::ranges::count_if(
            items, [&](const auto& item) { return music.IsFrom(Async::Make<TavuItemDataSource>(item).get()); });
    };
    ASSERT_TRUE(is(true, true));
    EXPECT_EQ(marked(albums), 1);
    EXPECT_EQ(marked(player->DataSource()->CurrentQueue()->GetContainer()->Children()), 1);
    player->Obey(PlayerOrder::SeekTo{20s});
    player->Obey(PlayerOrder::Pause());
    EXPECT_TRUE(is(true, false));
    player->Obey(PlayerOrder::Stop());
    EXPECT_TRUE(is(false, false));
    EXPECT_EQ(marked(albums), 0);
}

TEST_F(MusicPlayerFacetTest, ShowsTheCoverThatAStepBackLeadsTo) {
    const auto previous = [&] { return player->DataSource()->property("previousImage").toString(); };
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    EXPECT_EQ(previous(), "");
    player->Obey(PlayerOrder::SeekTo{60s});
    EXPECT_TRUE(Eventually([&] { return previous() == player->DataSource()->NowPlaying()->Image(); }))
        << "the song begins again";
}

TEST_F(MusicPlayerFacetTest, TellsServersNoPositionOfAnotherSong) {
    const auto told = [&](const TavuItem& song) {
        std::vector<int> times;
        for (const HttpRequest& request : server.Log("/:/timeline")) {
            const QUrlQuery query(QUrl::fromEncoded(request.target));
            if (query.queryItemValue("ratingKey") == song.Get("ratingKey"))
                times.push_back(query.queryItemValue("time").toInt());
        }
        return times;
    };
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    const auto first = player->DataSource()->NowPlayingItem();
    player->Obey(PlayerOrder::SeekTo{60s});
    ASSERT_TRUE(Eventually([&] { return std::ranges::max(told(*first)) >= 60'000; }));
    server.ClearLog();
    player->Obey(PlayerOrder::SkipNext());
    ASSERT_TRUE(Plays("Last Stop, Sea Road"));
    EXPECT_EQ(std::ranges::count(told(*first), 0), 0) << "the first song was at 60 s, not at 0";

    player->Obey(PlayerOrder::SeekTo{60s});
    const auto songs = GetAlbum();
    const auto queue = Await(
        queues->CreatePlayQueueAsync({.container = songs, .selectedItem = songs->Children()[3], .origin = "album"}));
    const auto timeline = player->GetMediaTimelineData(TimelineDataTarget::Server);
    EXPECT_EQ(timeline.key, songs->Children()[3]->Address());
    EXPECT_EQ(timeline.playState, TimelineState::Buffering);
    EXPECT_EQ(timeline.position, 0s);
    EXPECT_EQ(timeline.duration, songs->Children()[3]->Duration());
    Await(player->ChangeCurrentItemAsync({.queue = queue, .playbackOrigin = "album"}));
    ASSERT_TRUE(Plays("Tin Roof"));
    EXPECT_LT(std::ranges::max(told(*songs->Children()[3])), 30'000);
}

TEST_F(MusicPlayerFacetTest, GoesOnBehindASongThatWasTakenOutWhileItPaused) {
    Play(2);
    ASSERT_TRUE(Plays("Gold Dust Hour"));
    player->Obey(PlayerOrder::SeekTo{60s});
    player->Obey(PlayerOrder::Pause());
    ASSERT_TRUE(Eventually([&] { return !player->IsPlaying(); }));
    MusicPlayerPageDataSource& data = *player->DataSource();
    data.Delete(data.Items()[2].get());
    ASSERT_TRUE(Eventually([&] { return data.NowPlaying()->Title() == "Tin Roof" && !data.CanSeek(); }));
    EXPECT_EQ(data.NowPlayingProgress(), 0s);
    EXPECT_FALSE(player->IsPlaying());
    player->Obey(PlayerOrder::Play());
    EXPECT_TRUE(Plays("Tin Roof"));
    EXPECT_LT(player->GetMediaTimelineData(TimelineDataTarget::Server).position, 60s);
}

TEST_F(MusicPlayerFacetTest, PlaysADeletedSongToItsEnd) {
    Play(1);
    ASSERT_TRUE(Plays("Last Stop, Sea Road"));
    const MusicPlayerPageDataSource& data = *player->DataSource();
    const int songs = data.Items().Count();
    const auto song = data.NowPlayingItem();
    Await(ItemOperationClient(song).DeleteAsync());
    emit process.events.itemDeleted(song);
    QTest::qWait(300);  // no event shows that nothing changes
    EXPECT_TRUE(Plays("Last Stop, Sea Road"));
    player->Obey(PlayerOrder::SkipNext());
    EXPECT_TRUE(Plays("Gold Dust Hour"));
    EXPECT_TRUE(Eventually([&] { return data.Items().Count() == songs - 1; })) << "the deleted song leaves the queue";
    EXPECT_TRUE(Plays("Gold Dust Hour"));
}

TEST_F(MusicPlayerFacetTest, EndsWithTheLastSongThatSomebodyElseHasLeftInTheLibrary) {
    const auto songs = GetAlbum()->Children();
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    for (std::size_t i = 3; i < songs.size(); ++i) Await(ItemOperationClient(songs[i]).DeleteAsync());
    for (const char* next : {"Last Stop, Sea Road", "Gold Dust Hour"}) {
        ASSERT_TRUE(player->CanSkipNext());
        player->Obey(PlayerOrder::SkipNext());
        ASSERT_TRUE(Plays(next));
    }
    EXPECT_TRUE(Eventually([&] { return !player->CanSkipNext(); }));
    EXPECT_EQ(player->DataSource()->Items().Count(), 3);
}

TEST_F(MusicPlayerFacetTest, GoesOnBehindAnAlbumThatWasDeletedWhileItPaused) {
    const auto albums = PlaySinger(0);
    ASSERT_TRUE(Plays("Harbour Bells"));
    player->Obey(PlayerOrder::Pause());
    ASSERT_TRUE(Eventually([&] { return !player->IsPlaying(); }));
    Delete(albums, "Low Tide Letters");
    ASSERT_TRUE(Eventually([&] { return !player->DataSource()->CanSeek(); })) << "the deleted song is closed";
    emit Platform::MediaControls::Current() -> pressed(Platform::MediaControls::Button::Play);
    EXPECT_TRUE(Plays("Two Umbrellas"));
    EXPECT_TRUE(player->CanSkipNext());
}

TEST_F(MusicPlayerFacetTest, GoesOnBehindADeletedAlbumThoughItsSongsWereTriedFirst) {
    const auto albums = PlaySinger(0);
    ASSERT_TRUE(Plays("Harbour Bells"));
    player->Obey(PlayerOrder::Pause());
    ASSERT_TRUE(Eventually([&] { return !player->IsPlaying(); }));
    server.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.status = 500; });
    Delete(albums, "Low Tide Letters");
    emit Platform::MediaControls::Current() -> pressed(Platform::MediaControls::Button::Next);
    EXPECT_TRUE(Plays("Two Umbrellas"));
    server.EndDisturbances();
    EXPECT_TRUE(Plays("Two Umbrellas"));
}

TEST_F(MusicPlayerFacetTest, ForgetsDeletedSongsOnceTheServerIsWellAgain) {
    const auto albums = PlaySinger(0);
    ASSERT_TRUE(Plays("Harbour Bells"));
    const MusicPlayerPageDataSource& data = *player->DataSource();
    const int songs = data.Items().Count();
    server.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.status = 500; });
    Delete(albums, "Small Harbours");
    Await(queues->TryRefreshPlayQueueAsync(MediaType::Music, PlayQueueManager::Related::Include));  // it fails
    server.EndDisturbances();
    player->Obey(PlayerOrder::SkipNext());
    ASSERT_TRUE(Plays("Paper Boats"));
    EXPECT_TRUE(Eventually([&] { return data.Items().Count() == songs - 7; }));
}

TEST_F(MusicPlayerFacetTest, ShowsNoRemovedSongAgainWhileTheServerTakesItsTime) {
    Play(0);
    MusicPlayerPageDataSource& data = *player->DataSource();
    const int rest = data.Items().Count() - 2;
    server.Disturb("DELETE /playQueues/**", [](HttpAnswer& answer) { answer.late = 200ms; });
    for (int i = 0; i < 2; ++i) data.Delete(data.Items()[2].get());
    int most = 0;
    EXPECT_TRUE(Eventually([&] {
        most = std::max(most, data.Items().Count());
        return std::ssize(queues->GetPlayQueue(MediaType::Music)->GetContainer()->Children()) == rest;
    }));
    EXPECT_EQ(most, rest);
}

TEST_F(MusicPlayerFacetTest, NamesTheSongThatPlaysThoughItWasJustRemoved) {
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    server.Disturb("DELETE /playQueues/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    player->DataSource()->Delete(player->DataSource()->Items()[1].get());
    player->Obey(PlayerOrder::SkipNext());
    EXPECT_TRUE(Plays("Last Stop, Sea Road"));
    server.EndDisturbances();
    server.Release();
    EXPECT_TRUE(Plays("Gold Dust Hour"));
}

/// The server sends the queue in parts of three songs.
struct LongMusicQueueTest : MusicPlayerFacetTest {
    LongMusicQueueTest() : MusicPlayerFacetTest({.queueWindow = 3}) {}
};

TEST_F(LongMusicQueueTest, NamesTheSongThatPlaysThoughTheServerAnswersToAnEarlierOne) {
    Play(0);
    player->Obey(PlayerOrder::SkipNext());
    ASSERT_TRUE(Plays("Last Stop, Sea Road"));
    server.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    server.ClearLog();
    player->Obey(PlayerOrder::SkipNext());
    ASSERT_TRUE(Plays("Gold Dust Hour"));
    ASSERT_TRUE(Eventually([&] { return !server.Log("/playQueues/*").empty(); }))
        << "the last song of a part makes the window load the next one";
    EXPECT_TRUE(player->CanSkipNext()) << "skipping does not wait for the server";
    player->Obey(PlayerOrder::SkipPrevious());
    ASSERT_TRUE(Plays("Last Stop, Sea Road"));
    server.Release();
    QTest::qWait(300);  // no event shows that nothing changes
    EXPECT_TRUE(Plays("Last Stop, Sea Road"));
}

TEST_F(LongMusicQueueTest, GoesOnThoughTheServerFailedToGiveTheNextPart) {
    Play(1);
    ASSERT_TRUE(Plays("Last Stop, Sea Road"));
    server.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.status = 500; });
    player->Obey(PlayerOrder::SkipNext());
    ASSERT_TRUE(Plays("Gold Dust Hour"));
    EXPECT_TRUE(Eventually([&] { return player->CanSkipNext(); }));
    server.EndDisturbances();
    player->Obey(PlayerOrder::SkipNext());
    EXPECT_TRUE(Plays("Tin Roof"));
    EXPECT_TRUE(Eventually([&] { return !player->DataSource()->IsPartMissing(); }));
}

TEST_F(LongMusicQueueTest, AsksNoMoreForThePartsOfALostQueue) {
    const auto timesAsked = [&] {  // not by the player process
        return std::ranges::count_if(server.Log("/playQueues/*"),
                                     [](const auto& request) { return request.target.contains("includeRelated=1"); });
    };
    Play(1);
    ASSERT_TRUE(Plays("Last Stop, Sea Road"));
    Await(TavuHttpClient().SendAsync({.url = server.Url("/instruct/lose-queues")}, {}));
    server.ClearLog();
    player->Obey(PlayerOrder::SkipNext());
    ASSERT_TRUE(Plays("Gold Dust Hour"));
    ASSERT_TRUE(Eventually([&] { return timesAsked() == 1; }));
    QTest::qWait(3000);  // no event shows that nothing is sent
    EXPECT_EQ(timesAsked(), 1);
}

TEST_F(LongMusicQueueTest, ShowsWhatPlaysWhenTheServerIsWellAgain) {
    Play(6);
    ASSERT_TRUE(Plays("Rooms Facing North"));
    player->Obey(PlayerOrder::SetRepeat{RepeatType::All});
    std::atomic hasFailed = false;
    server.Disturb("/playQueues/*", [&](HttpAnswer& answer) {  // but not for the player process
        if (!server.Log("/playQueues/*").back().target.contains("includeRelated=1")) return;
        answer.status = 500;
        hasFailed = true;
    });
    player->Obey(PlayerOrder::SkipNext());
    ASSERT_TRUE(Eventually([&] { return hasFailed.load(); }));
    server.EndDisturbances();
    EXPECT_TRUE(Plays("Night Bus"));
    EXPECT_FALSE(player->DataSource()->IsPartMissing());
}

TEST_F(LongMusicQueueTest, ShowsThePartAroundTheSongThatTheUserChose) {
    const auto players = Async::Make<PlayerSubscriptionManager>(process.events, Async::Clock::Current());
    Play(1);
    ASSERT_TRUE(Plays("Last Stop, Sea Road"));
    OpenPlayer();
    MusicPlayerPageDataSource& data = *player->DataSource();
    ASSERT_EQ(data.Items().Count(), 3);
    data.Play(data.Items()[2].get());
    ASSERT_TRUE(Plays("Gold Dust Hour"));
    EXPECT_EQ(data.CurrentRow(), 1);
    EXPECT_TRUE(player->CanSkipNext());
}

TEST_F(LongMusicQueueTest, GoesRoundTheWholeQueue) {
    Play(6);
    ASSERT_TRUE(Plays("Rooms Facing North"));
    EXPECT_TRUE(Eventually([&] { return !player->CanSkipNext(); }));
    player->Obey(PlayerOrder::SetRepeat{RepeatType::All});
    player->Obey(PlayerOrder::SkipNext());
    ASSERT_TRUE(Plays("Night Bus"));
    player->Obey(PlayerOrder::SkipPrevious());
    EXPECT_TRUE(Plays("Rooms Facing North"));
}

TEST_F(LongMusicQueueTest, PlaysWhatAControllerChoosesFarDown) {
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    player->Obey(PlayerOrder::SkipTo{GetAlbum()->Children().at(5)->Get("key")});
    EXPECT_TRUE(Plays("Two Umbrellas"));
}

TEST_F(LongMusicQueueTest, PlaysWhatIsFarDown) {
    Play(5);
    EXPECT_TRUE(Plays("Two Umbrellas"));
}

/// The server sends the queue in parts of five songs: more than are left of the album.
struct AlbumInLongQueueTest : MusicPlayerFacetTest {
    AlbumInLongQueueTest() : MusicPlayerFacetTest({.queueWindow = 5}) {}
};

TEST_F(AlbumInLongQueueTest, GoesOnBehindAnAlbumThatWasDeletedWhileItPaused) {
    const auto albums = PlaySinger(8);
    ASSERT_TRUE(Plays("Long Wave Home"));
    player->Obey(PlayerOrder::Pause());
    ASSERT_TRUE(Eventually([&] { return !player->IsPlaying(); }));
    Delete(albums, "Low Tide Letters");
    ASSERT_TRUE(Eventually([&] { return !player->DataSource()->CanSeek(); }));
    player->Obey(PlayerOrder::Play());
    EXPECT_TRUE(Plays("Two Umbrellas"));
}

TEST_F(LongMusicQueueTest, GoesOnWithTheSongThatBeganWhileTheServerShuffled) {
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    server.Disturb("PUT /playQueues/*/shuffle", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    player->Obey(PlayerOrder::SetShuffle{ShuffleType::On});
    ASSERT_TRUE(Eventually([&] { return !server.Log("PUT /playQueues/*/shuffle").empty(); }));
    player->Obey(PlayerOrder::SkipNext());
    ASSERT_TRUE(Plays("Last Stop, Sea Road"));
    server.Release();
    EXPECT_TRUE(Eventually([&] { return player->DataSource()->IsShuffled(); }));
    EXPECT_TRUE(Plays("Last Stop, Sea Road"));
}

TEST_F(LongMusicQueueTest, GoesOnWhenASongElsewhereIsRemoved) {
    Play(5);
    ASSERT_TRUE(Plays("Two Umbrellas"));
    const auto queue = queues->GetPlayQueue(MediaType::Music);
    const int neighbour = *queue->GetContainer()->Children().front()->PlayQueueItemId();
    const QByteArray id = QByteArray::number(*queue->Id());
    const auto tell = [&](const QByteArray& song) {  // another player reports that it plays `song`
        const auto songs = GetAlbum()->Children();
        const auto item = std::ranges::find(songs, QString(song), &TavuItem::GetTitle);
        const QByteArray key = (*item)->Get("ratingKey").toUtf8();
        Await(TavuHttpClient().SendAsync(
            {.url = server.Url("/:/timeline?containerKey=/playQueues/" + id + "&ratingKey=" + key)}, {}));
    };
    tell("Night Bus");
    Await(queues->DeletePlayQueueItemAsync(queue, neighbour));
    EXPECT_TRUE(Eventually([&] { return player->DataSource()->CurrentQueue()->ItemCount() == 6; }));
    EXPECT_TRUE(Plays("Two Umbrellas"));

    const int playing = *player->DataSource()->NowPlayingItem()->PlayQueueItemId();
    tell("Night Bus");
    Await(queues->DeletePlayQueueItemAsync(queues->GetPlayQueue(MediaType::Music), playing));
    EXPECT_TRUE(Plays("Rooms Facing North")) << "the song after the removed one";
}

TEST_F(MusicPlayerFacetTest, RemovesASongThoughTheAnswerWasLost) {
    Play(0);
    MusicPlayerPageDataSource& data = *player->DataSource();
    const int rest = data.Items().Count() - 1;
    const auto remove = [&] {
        return queues->DeletePlayQueueItemAsync(queues->GetPlayQueue(MediaType::Music),
                                                data.Items()[2]->PlayQueueOrPlaylistItemId());
    };
    server.Disturb("DELETE /playQueues/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    EXPECT_THROW(Await(remove()), TavuException);
    server.EndDisturbances();
    Await(remove());
    EXPECT_EQ(data.Items().Count(), rest);
}

TEST_F(MusicPlayerFacetTest, PlaysTheSongsAmongTheResultsOfASearch) {
    const auto songs = GetAlbum()->Children();
    const auto found = std::make_shared<TavuContainer>(TavuClient::FromServer(server.Identifier()),
                                                       TavuItemType::SearchDirectory, "/search?query=night");
    found->isArtificial = true;
    found->Children() = {songs[3], songs[1]};
    Play(found, 0);
    ASSERT_TRUE(Plays("Tin Roof"));
    player->Obey(PlayerOrder::SkipNext());
    EXPECT_TRUE(Plays("Last Stop, Sea Road")) << "the address of the search has albums, too";
    EXPECT_EQ(process.preferences->MusicPlayQueueSelectedItemId(),
              player->DataSource()->NowPlayingItem()->PlayQueueItemId())
        << "the next start goes on with this song";
}

TEST_F(MusicPlayerFacetTest, GoesOnWithAnAudioBookWhereItsListenerStopped) {
    const auto players = Async::Make<PlayerSubscriptionManager>(process.events, Async::Clock::Current());
    const auto playsBehind = [&](std::chrono::milliseconds place) {
        const auto timeline = player->GetMediaTimelineData(TimelineDataTarget::Server);
        return timeline.playState == TimelineState::Playing && timeline.position >= place;
    };
    // As in a library whose owner wants that.
    server.Disturb("/**", [](HttpAnswer& answer) { answer.body.replace("heardOffset", "viewOffset"); });
    for (const std::size_t chapter : {2, 3}) {
        const QByteArray key = GetAlbum()->Children()[chapter]->Get("ratingKey").toUtf8();
        Await(TavuHttpClient().SendAsync({.url = server.Url("/:/timeline?time=90000&ratingKey=" + key)}, {}));
    }
    Play(2);
    ASSERT_TRUE(Plays("Gold Dust Hour"));
    EXPECT_TRUE(playsBehind(90s));

    OpenPlayer();
    MusicPlayerPageDataSource& data = *player->DataSource();
    data.Play(data.Items()[3].get());
    EXPECT_TRUE(Eventually([&] { return playsBehind(0s) && !playsBehind(90s); }))
        << "a chapter chosen from the queue begins at its start";
    EXPECT_TRUE(Plays("Tin Roof"));
}

TEST_F(MusicPlayerFacetTest, TellsControllersWhenTheFirstSongCanBeginAnew) {
    const auto canSkip = [&] {
        const auto timeline = player->GetMediaTimelineData(TimelineDataTarget::Controller);
        return timeline.controllable->testFlag(PlayerControl::SkipPrevious);
    };
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    player->Obey(PlayerOrder::SeekTo{9s});
    EXPECT_FALSE(canSkip());
    EXPECT_TRUE(Eventually(canSkip)) << "also while no page follows the position";
}

TEST_F(MusicPlayerFacetTest, TellsControllersThatItCannotPlay) {
    const auto songs = GetAlbum();
    const auto queue = Await(
        queues->CreatePlayQueueAsync({.container = songs, .selectedItem = songs->Children()[0], .origin = "album"}));
    server.Disturb("GET /playQueues/*", [](HttpAnswer& answer) { answer.status = 500; });
    static_cast<void>(player->ChangeCurrentItemAsync({.queue = queue, .playbackOrigin = "album"}));
    EXPECT_TRUE(Eventually([&] {
        const auto timeline = player->GetMediaTimelineData(TimelineDataTarget::Controller);
        return timeline.playState == TimelineState::Error && timeline.status == "The music can’t be played";
    }));
    server.EndDisturbances();
    player->Obey(PlayerOrder::Play());
    EXPECT_TRUE(Plays("Night Bus"));
}

TEST_F(MusicPlayerFacetTest, ShufflesAroundWhatPlays) { ShuffleDuringASong(); }

/// The server is too old for play queues, so they live on this device.
struct LocalMusicQueueTest : MusicPlayerFacetTest {
    LocalMusicQueueTest() : MusicPlayerFacetTest({.version = "0.9.9.10"}) {}
};

TEST_F(LocalMusicQueueTest, BeginsWithTheSongDuringWhichItIsShuffled) {
    ShuffleDuringASong();
    EXPECT_EQ(player->DataSource()->CurrentRow(), 0) << "everything else is still to come";
}

TEST_F(MusicPlayerFacetTest, GoesOnHereWhenTheChosenPlayerDoesNotTakeOver) {
    StandIn::Player den;
    den.On("/player/timeline/subscribe", HttpAnswer());  // the player sends no timelines of its own
    const auto television = std::make_shared<TavuPlayer>(den.Identifier());
    television->AddOrReplaceConnection(std::make_shared<TavuConnection>(den.Url()));
    SetSelfServerPort(1);
    const auto players = Async::Make<PlayerSubscriptionManager>(process.events, Async::Clock::Current());
    const auto mirror = Async::Make<RemotePlayQueueManager>(*players, process.events);
    const auto handOver = Async::Make<HandOver>(player, Async::Make<RemoteControlMusicPlayerFacet>(*mirror));
    page->isInPage = true;
    Play(1);
    ASSERT_TRUE(Plays("Last Stop, Sea Road"));

    const auto choose = [&] {
        auto choice = players->SubscribeAsync(television);
        EXPECT_TRUE(Eventually([&] { return !player->DataSource()->IsPlaying(); }));
        return choice;
    };
    auto choice = choose();
    TimelineDataContainer timelines{.commandId = players->SubscriptionCommandId(), .photo = TimelineData()};
    timelines.photo->playState = TimelineState::Playing;
    players->Receive(television->id, timelines);
    ASSERT_TRUE(Eventually([&] { return dialogs->Shown() && dialogs->Shown()->commands.contains("Cancel"); }));
    dialogs->Shown()->Answer(int(dialogs->Shown()->commands.indexOf("Cancel")));
    Await(choice);
    EXPECT_TRUE(Plays("Last Stop, Sea Road")) << "the player keeps its photos";
    Await(players->UnsubscribeAsync());

    choice = choose();
    Await(players->DisconnectAsync());
    Await(choice);
    EXPECT_TRUE(Plays("Last Stop, Sea Road")) << "the player was lost at once";
}

TEST_F(MusicPlayerFacetTest, KeepsNothingOfTheMusicThatGoesOnElsewhere) {
    const StandIn::Player den;
    const auto television = std::make_shared<TavuPlayer>(den.Identifier());
    television->AddOrReplaceConnection(std::make_shared<TavuConnection>(den.Url()));
    SetSelfServerPort(1);
    const auto players = Async::Make<PlayerSubscriptionManager>(process.events, Async::Clock::Current());
    Play(1);
    ASSERT_TRUE(Plays("Last Stop, Sea Road"));
    Await(players->SubscribeAsync(television));
    queues->ResetApplicationPlayQueueIfNecessary(*queues->GetPlayQueue(MediaType::Music));
    Await(run);  // or the desktop's media controls could start the music here
    EXPECT_TRUE(Eventually([&] { return WasTold("stopped"); }));
}

TEST_F(MusicPlayerFacetTest, SharesItsVolumeWithTheDesktop) {
    Play(1);
    ASSERT_TRUE(Plays("Last Stop, Sea Road"));
    player->SetMuted(true);
    player->Obey(PlayerOrder::SkipNext());
    ASSERT_TRUE(Plays("Gold Dust Hour")) << "so that the player has been muted, too";
    auto* desktop = Platform::MediaControls::Current();
    const auto areBothAt = [&](int percent) {
        return Eventually([&] {
            return player->DataSource()->Volume() == percent && desktop->Properties()["Volume"] == percent / 100.0;
        });
    };
    desktop->SetVolume(0.3);
    EXPECT_TRUE(areBothAt(30));
    EXPECT_TRUE(Eventually([&] { return !player->DataSource()->IsMuted(); }));
    player->Obey(PlayerOrder::SetVolume{0.6});
    EXPECT_TRUE(areBothAt(60));
    player->Obey(PlayerOrder::SetVolume{0});
    EXPECT_TRUE(areBothAt(0));
    const double before = process.preferences->MusicPlayerVolume();  // stays the same
    desktop->SetVolume(before / 100);
    EXPECT_TRUE(areBothAt(int(before)));
    EXPECT_FALSE(player->DataSource()->IsMuted());
}

TEST_F(MusicPlayerFacetTest, FindsTheMusicThatHasGoneOn) {
    Play(3);
    ASSERT_TRUE(Plays("Tin Roof"));
    player->Obey(PlayerOrder::SeekTo{40s});
    player->Obey(PlayerOrder::SetVolume{0.4});
    player->SetMuted(true);
    CloseWindow();
    OpenWindow();
    Await(player->LoadStateAsync());
    EXPECT_TRUE(Plays("Tin Roof"));
    EXPECT_GE(player->GetMediaTimelineData(TimelineDataTarget::Server).position, 40s);
    EXPECT_TRUE(Eventually([&] { return player->DataSource()->IsMuted(); }));
    EXPECT_TRUE(player->DataSource()->IsSounding());
    player->Obey(PlayerOrder::SetVolume{0.4});
    EXPECT_TRUE(Eventually([&] { return !player->DataSource()->IsMuted(); }))
        << "the user wants to hear the chosen volume";
    for (const double volume : {0.3, 0.1, 0.0}) player->Obey(PlayerOrder::SetVolume{volume});  // as a slider moves
    EXPECT_TRUE(player->DataSource()->IsMuted());
    EXPECT_EQ(player->DataSource()->Volume(), 0);
    player->SetMuted(false);
    EXPECT_FALSE(player->DataSource()->IsMuted());
    EXPECT_EQ(player->DataSource()->Volume(), 40);
    player->Obey(PlayerOrder::Pause());
    EXPECT_TRUE(Eventually([&] { return !player->DataSource()->IsPlaying(); }));
    EXPECT_FALSE(player->DataSource()->IsSounding());
    EXPECT_EQ(process.preferences->RateReminderSuccessfulPlaybackCount(), 1);
}

TEST_F(MusicPlayerFacetTest, TellsServersOfNoPauseWhenTheWindowClosesAndTheMusicGoesOn) {
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    server.ClearLog();
    player->OnSuspending();
    QTest::qWait(300);  // no event shows that nothing is sent
    EXPECT_FALSE(WasTold("paused"));
    EXPECT_FALSE(WasTold("stopped"));
}

TEST_F(MusicPlayerFacetTest, EndsItsSessionWithAServerWhenItIsStopped) {
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    player->Obey(PlayerOrder::SeekTo{60s});
    player->Obey(PlayerOrder::Stop());
    EXPECT_TRUE(Eventually([&] { return WasTold("stopped"); }));
    EXPECT_EQ(player->DataSource()->NowPlayingProgress(), 0s);
    server.ClearLog();
    Await(TimelineSenderManager::Current()->TrySendTimelineAsync(TimelineSenderManager::Force::Yes, {}));
    EXPECT_TRUE(server.Log("/:/timeline").empty()) << "a stopped song is not reported again every 75 s";
    player->Obey(PlayerOrder::Play());
    EXPECT_TRUE(Plays("Night Bus"));
    EXPECT_LT(player->GetMediaTimelineData(TimelineDataTarget::Server).position, 60s);
}

TEST_F(MusicPlayerFacetTest, TellsEachServerWhereItsOwnMusicIs) {
    StandIn::MediaServer cellar({.address = "127.0.0.4"}, {.name = "Cellar"});
    Find(cellar);
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    player->Obey(PlayerOrder::SeekTo{60s});
    Play(GetAlbum("Low Tide Letters"), 0);
    EXPECT_TRUE(Eventually([&] { return player->DataSource()->IsSounding(); }));
    EXPECT_FALSE(WasTold("stopped")) << "the session goes on with another queue of the server";

    player->Obey(PlayerOrder::SeekTo{70s});
    Play(GetAlbum(cellar, "Night Bus"), 2);
    EXPECT_TRUE(Eventually([&] { return WasTold(server, "stopped", 70s); }));
    ASSERT_TRUE(Plays("Gold Dust Hour"));
    EXPECT_TRUE(Eventually([&] { return WasTold(cellar, "playing"); }));
    player->Obey(PlayerOrder::SkipNext());
    ASSERT_TRUE(Plays("Tin Roof"));
    EXPECT_FALSE(WasTold(cellar, "stopped"));

    player->Obey(PlayerOrder::SeekTo{80s});
    player->Obey(PlayerOrder::Pause());
    EXPECT_TRUE(Eventually([&] { return WasTold(cellar, "paused", 80s); }));
    server.ClearLog();
    Play(0);
    EXPECT_TRUE(Eventually([&] { return WasTold(cellar, "stopped", 80s) && WasTold(server, "playing"); }));
}

TEST_F(MusicPlayerFacetTest, OffersStepsInAnAudioBookAlsoToTheNextWindow) {
    server.On("/library/sections/3/prefs", HttpAnswer::Xml("<MediaContainer enableTrackOffsets=\"1\"/>"));
    const auto canStep = [&] { return player->DataSource()->CanStep(); };
    Play(0);
    EXPECT_TRUE(Eventually(canStep));
    CloseWindow();
    OpenWindow();
    Await(player->LoadStateAsync());
    ASSERT_TRUE(Plays("Night Bus"));
    EXPECT_TRUE(Eventually(canStep));
}

TEST_F(MusicPlayerFacetTest, SaysWhichSongsWereSkipped) {
    const auto toast = Async::Make<Toast>(Async::Clock::Current());
    const auto songs = GetAlbum()->Children();
    const auto file = songs[1]->Media().front()->Parts().front()->Get("key");
    server.On(file, HttpAnswer{.status = 404});
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    player->Obey(PlayerOrder::SkipNext());
    ASSERT_TRUE(Plays("Gold Dust Hour"));
    const auto& said = static_cast<const ModelessMessageDataSource::List&>(*toast->Messages());
    ASSERT_TRUE(Eventually([&] { return said.Count() == 1; }));
    EXPECT_TRUE(said[0]->Message().contains("Last Stop, Sea Road"));
}

TEST_F(MusicPlayerFacetTest, SaysWhyNothingIsLeftOfAnAlbumThatSomebodyElseHasDeleted) {
    const auto toast = Async::Make<Toast>(Async::Clock::Current());
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    const auto songs = GetAlbum()->Children();
    for (const auto& song : songs) Await(ItemOperationClient(song).DeleteAsync());
    player->Obey(PlayerOrder::SkipNext());
    EXPECT_TRUE(Eventually([&] { return toast->Messages()->rowCount() == 1; }));
    EXPECT_FALSE(player->DataSource()->NowPlaying());
}

TEST_F(MusicPlayerFacetTest, ShowsTheMusicWhoseQueueTheServerDoesNotGive) {
    Play(3);
    ASSERT_TRUE(Plays("Tin Roof"));
    CloseWindow();
    server.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.status = 404; });
    OpenWindow();
    Await(player->LoadStateAsync());
    ASSERT_TRUE(Plays("Tin Roof"));
    player->Obey(PlayerOrder::SkipPrevious());
    EXPECT_TRUE(Plays("Gold Dust Hour"));
    player->Obey(PlayerOrder::SkipTo{player->DataSource()->Items()[0]->Item()->Get("key")});
    EXPECT_TRUE(Plays("Night Bus")) << "songs of the list can be chosen, too";
    player->Obey(PlayerOrder::SkipTo{player->DataSource()->Items()[3]->Item()->Get("key")});
    EXPECT_TRUE(Plays("Tin Roof"));

    const auto restored = queues->GetPlayQueue(MediaType::Music);
    server.EndDisturbances();
    const auto attic = process.serverManager->FindServer(server.Identifier());
    emit process.serverManager->activeConnectionStateChanged(attic, attic->ActiveConnection(),
                                                             ConnectionState::Unavailable, ConnectionState::Available);
    EXPECT_TRUE(Eventually([&] { return queues->GetPlayQueue(MediaType::Music) != restored; }))
        << "the server has the queue again";
    EXPECT_TRUE(Plays("Tin Roof"));
}

TEST_F(MusicPlayerFacetTest, PlaysWhatIsLeftOfAListThatTheServerHasLost) {
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    CloseWindow();
    Await(TavuHttpClient().SendAsync({.url = server.Url("/instruct/lose-queues")}, {}));
    OpenWindow();
    Await(player->LoadStateAsync());
    ASSERT_TRUE(Plays("Night Bus"));
    MusicPlayerPageDataSource& data = *player->DataSource();
    data.Delete(data.Items()[1].get());
    data.Move(data.Items()[3].get(), 1);
    data.Drop(data.Items()[1].get());
    const QString next = data.Items()[1]->Item()->GetTitle(), last = data.Items()[2]->Item()->GetTitle();
    ASSERT_TRUE(Eventually([&] {
        const auto& left = queues->GetPlayQueue(MediaType::Music)->GetContainer()->Children();
        return left.size() == 6 && left[1]->GetTitle() == next;
    }));
    player->Obey(PlayerOrder::SeekTo{data.NowPlayingItem()->Duration() - 1s});
    EXPECT_TRUE(Plays(next));
    player->Obey(PlayerOrder::SkipNext());
    EXPECT_TRUE(Plays(last));
}

TEST_F(MusicPlayerFacetTest, BeginsAnAlbumWhereItShouldThoughItsQueueHasTheNumberOfTheLastOne) {
    Play(3);
    ASSERT_TRUE(Plays("Tin Roof"));
    Await(TavuHttpClient().SendAsync({.url = server.Url("/instruct/lose-queues")}, {}));
    Play(1);
    EXPECT_TRUE(Plays("Last Stop, Sea Road"));
    player->Obey(PlayerOrder::SkipNext());
    EXPECT_TRUE(Plays("Gold Dust Hour"));
}

TEST_F(MusicPlayerFacetTest, PlaysNoMoreThanTheNewQueueThoughItBeginsLikeTheLostOne) {
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    Await(TavuHttpClient().SendAsync({.url = server.Url("/instruct/lose-queues")}, {}));
    const QString song = GetAlbum()->Children()[0]->Address();
    Play(Await(TavuClient::FromServer(server.Identifier())->GetContainerAsync(song)), 0);
    ASSERT_TRUE(Plays("Night Bus"));
    EXPECT_EQ(player->DataSource()->Items().Count(), 1);
    player->Obey(PlayerOrder::SeekTo{player->DataSource()->NowPlayingItem()->Duration() - 1s});
    EXPECT_TRUE(Eventually([&] { return !player->IsPlaying(); }));
}

TEST_F(MusicPlayerFacetTest, KeepsAListWhoseNumberIsThatOfAnotherByNow) {
    const auto players = Async::Make<PlayerSubscriptionManager>(process.events, Async::Clock::Current());
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    const auto number = queues->GetPlayQueue(MediaType::Music)->Id();
    Await(TavuHttpClient().SendAsync({.url = server.Url("/instruct/lose-queues")}, {}));
    const auto other =
        Await(PlayQueueClient(TavuClient::FromServer(server.Identifier()))
                  .CreatePlayQueueAsync({.mediaType = MediaType::Music,
                                         .content = {{}, GetAlbum("Low Tide Letters")->address, MetadataType::Track}}));
    ASSERT_EQ(other->Get<int>("playQueueID"), number);

    OpenPlayer();
    MusicPlayerPageDataSource& data = *player->DataSource();
    data.Play(data.Items()[3].get());
    ASSERT_TRUE(Plays("Tin Roof"));
    EXPECT_EQ(data.Items().Count(), 7);
    player->Obey(PlayerOrder::SeekTo{data.NowPlayingItem()->Duration() - 1s});
    EXPECT_TRUE(Plays(data.Items()[4]->Item()->GetTitle()));
}

TEST_F(MusicPlayerFacetTest, EndsTheMusicOfAFormerUserBeforeItKnowsOfIt) {
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    CloseWindow();
    OpenWindow();
    player->Shutdown();
    Await(run);
}

TEST_F(MusicPlayerFacetTest, GoesOnForTheSameUserAlone) {
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    CloseWindow();
    OpenWindow();
    const auto players = Async::Make<PlayerSubscriptionManager>(process.events, Async::Clock::Current());
    const auto mirror = Async::Make<RemotePlayQueueManager>(*players, process.events);
    MusicPlayerApplicationBehavior life(player, Async::Make<RemoteControlMusicPlayerFacet>(*mirror));
    life.OnInitializingProcess();
    life.OnCurrentUserChanged();  // reported at every start
    EXPECT_TRUE(Plays("Night Bus"));
    process.serverManager->SetMyTavuAccount({.accessToken = "tom-1", .id = 1002}, AccountChange::Switched);
    life.OnCurrentUserChanged();
    Await(run);
    const auto saysWhatHasEnded = [](const HttpRequest& timeline) {
        return timeline.target.contains("state=stopped") && timeline.target.contains("ratingKey=");
    };
    EXPECT_TRUE(Eventually([&] { return std::ranges::any_of(server.Log("/:/timeline"), saysWhatHasEnded); }));
}

TEST_F(MusicPlayerFacetTest, MayEndWhileItLooksForTheMusic) {
    const auto search = player->LoadStateAsync();
    CloseWindow();
    EXPECT_TRUE(Eventually([&] { return search.IsDone(); }));
    OpenWindow();
}

TEST_F(MusicPlayerFacetTest, MayEndWhileTheMusicGoesOn) {
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    CloseWindow();
    OpenWindow();
    server.Disturb("/playQueues/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto search = player->LoadStateAsync();
    ASSERT_TRUE(Eventually([&] { return server.Log("/playQueues/*").size() > 1; }));
    CloseWindow();
    endpoint.reset();
    server.Release();
    EXPECT_TRUE(Eventually([&] { return search.IsDone(); }));
    endpoint = MakeEndpoint();
    OpenWindow();
}

TEST_F(MusicPlayerFacetTest, IsShownToWhoStartsTavuAgain) {
    const PageFrame frame;
    const auto launches = Async::Make<LaunchHandler>(frame);
    const auto opened = [&] {
        launches->Follow({}, Launch::Again);
        return std::exchange(page->opened, {});
    };
    EXPECT_EQ(opened(), std::nullopt);
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    EXPECT_EQ(opened(), NavigationPage::MusicPlayerPage);
    player->Obey(PlayerOrder::SeekTo{20s});
    player->Obey(PlayerOrder::Pause());
    ASSERT_TRUE(Eventually([&] { return !player->IsPlaying(); }));
    EXPECT_TRUE(player->IsOpen());
    EXPECT_EQ(opened(), std::nullopt) << "it may have been paused long ago, for a film";
    player->Obey(PlayerOrder::Stop());
    EXPECT_TRUE(Eventually([&] { return !player->IsOpen(); }));
    EXPECT_EQ(opened(), std::nullopt);
    player->Obey(PlayerOrder::Play());
    ASSERT_TRUE(Plays("Night Bus"));
    player->Shutdown();
    Await(run);
    ASSERT_TRUE(Eventually([&] { return !player->IsOpen(); }));
    EXPECT_TRUE(player->IsAvailable());
    EXPECT_EQ(opened(), std::nullopt) << "a queue that does not play is no reason to leave a page";
}

TEST_F(MusicPlayerFacetTest, ObeysAServerThatEndsTheSession) {
    Play(0);
    ASSERT_TRUE(Plays("Night Bus"));
    server.Instruct("timeline?terminationCode=2004&terminationText=Late&times=1");
    player->Obey(PlayerOrder::SkipNext());
    EXPECT_TRUE(Plays("Last Stop, Sea Road")) << "a session that timed out begins anew";
    const auto order = GetAlbum();
    order->Set("terminationCode", 2006);
    emit TimelineSenderManager::Current() -> answered(order, MediaType::Video);
    EXPECT_FALSE(dialogs->Shown()) << "the order is about the film, not about the music";
    server.Instruct("timeline?terminationCode=2006&terminationText=Bedtime");
    EXPECT_TRUE(Eventually([&] { return !player->DataSource()->IsPlaying(); }));
    EXPECT_EQ(process.preferences->RateReminderSuccessfulPlaybackCount(), 0);
}

TEST(Lyrics, FollowTheSong) {
    const Process process(ProcessRole::Window, LogIdentifier::Tavu);
    StandIn::MediaServer server;
    const auto client = std::make_shared<TavuClient>(std::make_shared<TavuConnection>(server.Url()));
    const auto tracks = Await(client->GetContainerAsync("/library/sections/3/all?type=10"));
    const auto bells = std::ranges::find(tracks->Children(), QString("Harbour Bells"), &TavuItem::GetTitle);
    const auto details = Await(client->GetContainerAsync((*bells)->Address()));
    const auto lyrics = LyricDataSource::Of(details->Children().front());
    ASSERT_EQ(lyrics.size(), 1u);
    LyricDataSource& words = *lyrics.front();
    words.SetPosition(17s);
    words.Retrieve();
    ASSERT_TRUE(Eventually([&] { return words.Lines().size() == 9; }));
    EXPECT_EQ(words.ActiveLine(), 1) << "a paused song announces its position only once";
    const auto at = [&](std::chrono::milliseconds position) {
        words.SetPosition(position);
        return words.ActiveLine();
    };
    EXPECT_EQ(at(2s), -1);
    EXPECT_EQ(words.ReachedLine(), -1);
    EXPECT_EQ(at(8s), 0);
    EXPECT_EQ(at(16500ms), -1) << "a line is over at its end";
    EXPECT_EQ(words.ReachedLine(), 0);
    EXPECT_EQ(words.GetStart(1), 17s);
}

}  // namespace
