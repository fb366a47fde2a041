#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Views/Details/Videos/MoviePage.h>
#include <App/Views/Details/Videos/SeasonPage.h>
#include <App/Views/Home/MainPage.h>
#include <App/Views/Video/ScriptedPlayer.h>
#include <App/Views/Video/VideoPlayerPage.h>
#include <App/WindowTest.h>
#include <Foundation/Library/ItemActions.h>
#include <Foundation/MediaDecision/MediaDecisionEngine.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/PlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Http/QueryString.h>
#include <StandIn/AccountService.h>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

/// Jane has synced a film, which its server has, too.
class SyncedFilmTest : public WindowTest {
protected:
    void SetUp() override {
        player = Async::Make<ScriptedPlayer>();
        // Registered before the program does so, since only the first registration counts.
        NavigationHelper::RegisterPage({"VideoPlayerPage", QUrl("qrc:/qt/qml/Tavu/App/Views/Video/VideoPlayerPage.qml"),
                                        NavigationPage::VideoPlayerPage,
                                        [] { return Async::Make<VideoPlayerPage>([] { return player; }); }});
        account.List(attic);
        UseAccountService(account);
        Start();
        program->process.preferences->SyncWhenItemsReadyOnServer.Set(false);
        Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, 15s));
        Await(OpenServerAsync(attic.Url().toString(), {}));
        LaunchShell();

        film = TakeAlong(0);
    }
    void TearDown() override {
        program->process.preferences->SyncPreferSyncedContentForPlayback.Reset();
        Await(SyncListManager::Current()->DeleteAllSyncItemsAsync());
        Await(SyncListManager::Current()->DeleteAllContentAsync());
        WindowTest::TearDown();
        player.reset();
    }

    /// Syncs the film with this index in the library.
    std::shared_ptr<TavuItem> TakeAlong(std::size_t place) {
        const auto films =
            Await(TavuClient::FromServer(attic.Identifier())->GetContainerAsync("/library/sections/1/all"));
        const auto taken = films->Children().at(place);
        TavuSyncItem syncItem{.title = taken->GetTitle(), .metadataType = TavuSyncItemMetadataType::Movie};
        syncItem.serverId = attic.Identifier();
        syncItem.location = TavuSyncLocation::FromUri("library://7/item/" + EscapeDataString(taken->Address()));
        Await(SyncListManager::Current()->AddOrUpdateSyncItemAsync(syncItem));
        Sync();
        return taken;
    }
    /// Syncs what lies in `directory`.
    void TakeAlong(const TavuItem& directory, TavuSyncItemMetadataType type, std::optional<SyncItemLimit> limit = {}) {
        TavuSyncItem syncItem{.title = directory.GetTitle(), .metadataType = type};
        syncItem.serverId = attic.Identifier();
        syncItem.location = TavuSyncLocation::FromUri("library://7/directory/" + EscapeDataString(directory.Address()));
        if (limit) syncItem.SetLimit(*limit);
        Await(SyncListManager::Current()->AddOrUpdateSyncItemAsync(syncItem));
        Sync();
    }
    /// As if the files of a copy had yet to be downloaded.
    static void TakeFileAway(const TavuItem& copy) {
        const QString file = *SyncStorage::Current()->TryGetFile(copy.Media().front()->Parts().front()->Address());
        ASSERT_TRUE(QFile::rename(file, file + ".tmp"));
    }
    static void Sync() {
        SyncOperationManager::Current()->StartSync();
        Await(SyncOperationManager::Current()->Work());
    }

    MoviePage& OpenFilm() {
        Await(NavigateByItemAsync(*PageNavigation::Current(), film));
        auto& page = dynamic_cast<MoviePage&>(*PageNavigation::Current());
        const auto& data = page.DataSource();
        EXPECT_TRUE(Eventually([&] { return data.IsDataLoaded() && data.Versions().size() == 2; }))
            << "the one on the server and the copy";
        return page;
    }
    /// Opens the copy from the library of this device, as when there is no server.
    MoviePage& OpenCopy() {
        Manager().SetPrimaryServer(Manager().FindServer(program->process.preferences->DeviceUuid()));
        EXPECT_TRUE(Eventually([&] { return !IsShown("Continue watching"); }));
        Press("Movies");
        Press(film->GetTitle());
        EXPECT_TRUE(Eventually([] {
            const auto* page = dynamic_cast<MoviePage*>(PageNavigation::Current());
            return page && page->DataSource().IsDataLoaded();
        }));
        return dynamic_cast<MoviePage&>(*PageNavigation::Current());
    }
    /// The address that the player has opened, once playback was started.
    QUrl Source() {
        EXPECT_TRUE(Eventually([&] { return !player->sources.empty(); }));
        return player->sources.empty() ? QUrl() : player->Last().address;
    }

    /// Streams the film until its server goes away, which `stop` shows the player.
    void GoesOnFromHereAfter(const std::function<void()>& stop) {
        program->process.preferences->SyncPreferSyncedContentForPlayback.Set(false);
        OpenFilm();
        Press("Play");
        ASSERT_EQ(Source().host(), attic.Url().host());
        player->Begin(90min);
        player->PlayTo(10min);
        attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
        stop();
        ASSERT_TRUE(Eventually([] { return player->sources.size() == 2; }));
        EXPECT_NE(Source().host(), attic.Url().host()) << Source().toString().toStdString();
        EXPECT_EQ(player->Last().startPosition, 10min);
        attic.EndDisturbances();
    }

    StandIn::MediaServer attic;
    StandIn::AccountService account;
    std::shared_ptr<TavuItem> film;
    static inline std::shared_ptr<ScriptedPlayer> player;
};

TEST_F(SyncedFilmTest, PlaysFromHereWhenTheUserPrefersThat) {
    program->process.preferences->SyncPreferSyncedContentForPlayback.Set(true);
    OpenFilm();
    attic.ClearLog();
    Press("Play");
    EXPECT_NE(Source().host(), attic.Url().host()) << Source().toString().toStdString();
    player->Begin(90min);
    player->PlayTo(10min);
    PageNavigation::Current()->GoBack();
    EXPECT_TRUE(Eventually([&] {
        return std::ranges::any_of(attic.Log("/:/timeline"),
                                   [](const auto& request) { return request.target.contains("time=600000"); });
    })) << "the server gets the position";
    EXPECT_TRUE(attic.Log("/library/parts/**").empty());
}

TEST_F(SyncedFilmTest, PlaysFromHereWithWhatIsChosenForTheFilm) {
    program->process.preferences->SyncPreferSyncedContentForPlayback.Set(true);
    const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all"))->Children();
    const auto choir = std::ranges::find(films, QString("Dust Choir"), &TavuItem::GetTitle);
    film = TakeAlong(std::size_t(choir - films.begin()));
    auto& data = OpenFilm().DataSource();
    data.Audio()->Select(1);  // of an unknown language
    ASSERT_TRUE(Eventually([&] { return attic.Log("POST /library/parts/*").size() == 1; }));
    data.Subtitles()->Select(3);  // the forced ones in English
    ASSERT_TRUE(Eventually([&] { return attic.Log("POST /library/parts/*").size() == 2; }));
    Press("Play");
    EXPECT_NE(Source().host(), attic.Url().host()) << Source().toString().toStdString();
    EXPECT_EQ(player->Last().audioTrack, 1);
    EXPECT_EQ(player->Last().subtitles, 5);

    player->Begin(90min);
    auto& playing = dynamic_cast<VideoPlayerPage&>(*PageNavigation::Current()).DataSource();
    playing.ChooseSubtitleStream(2);
    ASSERT_TRUE(Eventually([&] { return player->subtitles == 4; }));
    EXPECT_TRUE(Eventually([&] { return attic.Log("POST /library/parts/*").size() == 3; }))
        << "the server saves the choice";
    emit playing.qualityChosen(VideoQualitySetting::Original);
    ASSERT_TRUE(Eventually([&] { return player->sources.size() == 2; }));
    EXPECT_EQ(player->Last().subtitles, 4) << "playback restarts with the latest choice";
}

TEST_F(SyncedFilmTest, TakesTheStreamsThatAControllerWants) {
    program->process.preferences->SyncPreferSyncedContentForPlayback.Set(true);
    OpenFilm();
    Press("Play");
    EXPECT_NE(Source().host(), attic.Url().host()) << Source().toString().toStdString();
    player->Begin(90min);
    auto& page = dynamic_cast<VideoPlayerPage&>(*PageNavigation::Current());
    const auto& sound = *(*page.DataSource().AudioStreams())[1];
    const auto& subtitles = *(*page.DataSource().SubtitleStreams())[2];
    Await(page.ObeyAsync(PlayerOrder::SetStreams{{}, sound.Id(), subtitles.Id()}, MediaType::Video));
    EXPECT_EQ(player->SelectedAudioTrack(), 1);
    EXPECT_EQ(player->seeks, 0) << "with another sound, the player would go on at the next keyframe of the file";
    EXPECT_EQ(player->subtitles, 4);
    EXPECT_TRUE(sound.IsSelected() && subtitles.IsSelected());
    EXPECT_EQ(page.GetMediaTimelineData(TimelineDataTarget::Controller)->audioStreamId, sound.Id());
    Await(page.ObeyAsync(PlayerOrder::SetStreams{{}, {}, TavuStream::NoStreamId}, MediaType::Video));
    EXPECT_FALSE(player->subtitles);
    EXPECT_THROW(Await(page.ObeyAsync(PlayerOrder::SetStreams{{}, 4711, {}}, MediaType::Video)), TavuException);
    EXPECT_EQ(player->sources.size(), 1u) << "playback was not restarted";
}

TEST_F(SyncedFilmTest, HasTheSubtitlesThatLieBesideTheFilmOnItsServer) {
    program->process.preferences->SyncPreferSyncedContentForPlayback.Set(true);
    attic.Disturb("/sync/**", [](HttpAnswer& answer) { answer.body.replace("index=\"4\"", "key=\"/4\""); });
    Sync();
    OpenFilm();
    Press("Play");
    EXPECT_NE(Source().host(), attic.Url().host()) << Source().toString().toStdString();
    player->Begin(90min);
    auto& page = dynamic_cast<VideoPlayerPage&>(*PageNavigation::Current());
    page.DataSource().ChooseSubtitleStream(2);
    player->PlayTo(2s);
    const auto& subtitles = *page.GetFacet<VideoPlayerFacet>()->Subtitles();
    EXPECT_TRUE(Eventually([&] { return !subtitles.Text().isEmpty(); }));
    EXPECT_FALSE(player->subtitles);
}

TEST_F(SyncedFilmTest, PlaysInTheVersionThatTheUserChooses) {
    program->process.preferences->SyncPreferSyncedContentForPlayback.Set(true);
    const auto& versions = OpenFilm().DataSource().Versions();
    Press("More");
    Press("Versions");
    Press(versions.front().title);
    EXPECT_EQ(Source().host(), attic.Url().host()) << Source().toString().toStdString();
}

TEST_F(SyncedFilmTest, HasItsSubtitlesWithoutTheServer) {
    auto& copy = OpenCopy().DataSource();
    copy.Subtitles()->Select(1);
    const auto subtitles = copy.Item()->Media()[0]->Parts()[0]->GetSelectedStream(TavuStreamType::Subtitle);
    ASSERT_TRUE(subtitles);
    Press("Play");
    EXPECT_FALSE(Source().isEmpty());
    EXPECT_EQ(player->Last().subtitles, subtitles->Get<int>("index"));
    player->Begin(90min);
    auto& data = dynamic_cast<VideoPlayerPage&>(*PageNavigation::Current()).DataSource();
    data.ChooseSubtitleStream(2);
    EXPECT_TRUE(Eventually([&] { return player->subtitles && player->subtitles != player->Last().subtitles; }));
}

TEST_F(SyncedFilmTest, HasAlsoTheSubtitlesThatLieBesideItWithoutTheServer) {
    const QByteArray text = "1\n00:00:01,000 --> 00:00:09,000\nGood evening\n";
    const QByteArray folder = GetServerPath(attic.Identifier()).toUtf8() + "/library/streams/";
    attic.Disturb("/sync/**", [folder](HttpAnswer& answer) {
        for (const char* place : {"4", "5"})
            answer.body.replace(QByteArray("index=\"") + place + '"', "key=\"" + folder + place + '"');
    });
    attic.On("/sync/*/*/library/streams/4", HttpAnswer{.body = text});
    attic.On("/sync/*/*/library/streams/5", HttpAnswer{.status = 404});
    Sync();
    EXPECT_FALSE(program->process.preferences->SyncLastSyncOperationResourceDownloadFailed())
        << "a missing subtitle file is no failure";
    OpenCopy();
    Press("Play");
    EXPECT_FALSE(Source().isEmpty());
    player->Begin(90min);
    dynamic_cast<VideoPlayerPage&>(*PageNavigation::Current()).DataSource().ChooseSubtitleStream(2);
    ASSERT_TRUE(Eventually([&] { return !player->subtitleFile.isEmpty(); }));
    QFile file(player->subtitleFile);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), text);
}

/// The page was loaded from the server, which does not answer any more when the user presses Play.
TEST_F(SyncedFilmTest, ASeasonPlaysFromHereWithoutItsServer) {
    const auto client = TavuClient::FromServer(attic.Identifier());
    const auto shows = Await(client->GetContainerAsync("/library/sections/2/all"));
    const auto season = Await(client->GetContainerAsync(shows->Children().at(0)->Address()))->Children().back();
    TakeAlong(*season, TavuSyncItemMetadataType::Episode, SyncItemLimit{.count = 3});

    Await(NavigateByItemAsync(*PageNavigation::Current(), season));
    auto& page = dynamic_cast<SeasonPage&>(*PageNavigation::Current());
    ASSERT_TRUE(Eventually([&] { return page.DataSource().IsDataLoaded(); }));
    const auto episodes = page.DataSource().Container()->Children();
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Press("Play");
    EXPECT_NE(Source().host(), attic.Url().host()) << Source().toString().toStdString();
    const auto queue = PlayQueueManager::Get()->GetPlayQueue(MediaType::Video);
    EXPECT_EQ(queue->ItemCount(), 3) << "the episodes on this device";
    EXPECT_EQ(queue->SelectedItem()->GetTitle(), episodes.at(1)->GetTitle()) << "Jane has watched the first one";
    PageNavigation::Current()->GoBack();

    player->sources.clear();
    ASSERT_TRUE(Eventually([&] { return PageNavigation::Current() == &page; }));
    PlayQueueManager::Get()->ResetCurrentPlayQueue(MediaType::Video);
    page.Resume(page.DataSource().Items()[2].get());
    EXPECT_NE(Source().host(), attic.Url().host());
    EXPECT_EQ(PlayQueueManager::Get()->GetPlayQueue(MediaType::Video)->SelectedItem()->GetTitle(),
              episodes.at(2)->GetTitle());

    // The last episode has yet to be downloaded.
    const auto copies = Await(GetSyncedContainerAsync(GetServerPath(attic.Identifier()) + season->Address()));
    const auto last = copies->Children().back();
    TakeFileAway(*last);
    const auto create = [&](const std::shared_ptr<TavuItem>& chosen) {
        return Await(PlayQueueManager::Get()->CreatePlayQueueAsync({.container = copies, .selectedItem = chosen}));
    };
    EXPECT_EQ(create(nullptr)->ItemCount(), 2);
    EXPECT_EQ(create(last)->SelectedItem()->GetTitle(), last->GetTitle()) << "so that its player says what is wrong";
    const auto missing = Await(GetLocallySyncedItemAsync(episodes.at(2)));
    try {
        Await(Async::Make<MediaDecisionEngine>(missing)->ChooseMediaAsync({}, {}));
        ADD_FAILURE();
    } catch (const CopyNotFoundException& failure) {
        EXPECT_STREQ(failure.what(), "This isn’t on this device");
    }
}

TEST_F(SyncedFilmTest, AnAlbumPlaysWithTheSongsThatAreHere) {
    const auto client = TavuClient::FromServer(attic.Identifier());
    const auto album = Await(client->GetContainerAsync("/library/sections/3/all?type=9"))->Children().front();
    TakeAlong(*album, TavuSyncItemMetadataType::Track);
    const auto copies = Await(GetSyncedContainerAsync(GetServerPath(attic.Identifier()) + album->Address()));
    const auto& songs = copies->Children();
    TakeFileAway(*songs.front());
    const auto queue = Await(PlayQueueManager::Get()->CreatePlayQueueAsync({.container = copies}));
    EXPECT_EQ(queue->ItemCount(), std::ssize(songs) - 1);
    EXPECT_EQ(queue->SelectedItem()->GetTitle(), songs.at(1)->GetTitle());
}

/// Without its server, the home page cannot learn which episode comes next.
TEST_F(SyncedFilmTest, TheNextEpisodeFollowsOneThatWasFinishedWithoutItsServer) {
    auto& home = dynamic_cast<MainPage&>(*PageNavigation::Current());
    const auto tile = home.DataSource().Rows()[0]->Tiles()[0];
    const auto episode = tile->Item();
    ASSERT_EQ(episode->GetTitle(), "The Lower Road");
    TavuSyncItem syncItem{.title = "Show", .metadataType = TavuSyncItemMetadataType::Episode, .unwatched = true};
    syncItem.serverId = attic.Identifier();
    syncItem.location = TavuSyncLocation::FromUri("library://7/directory/" +
                                                  EscapeDataString(episode->Get("grandparentKey") + "/children"));
    syncItem.SetLimit(SyncItemLimit{.count = 6});
    Await(SyncListManager::Current()->AddOrUpdateSyncItemAsync(syncItem));
    Sync();
    const auto season =
        Await(GetSyncedContainerAsync(GetServerPath(attic.Identifier()) + episode->Get("parentKey") + "/children"))
            ->Children();
    ASSERT_EQ(season.size(), 5u);

    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    const auto play = [&] {
        player->sources.clear();
        home.Play(tile.get());
        EXPECT_NE(Source().host(), attic.Url().host()) << Source().toString().toStdString();
        const QString title = PlayQueueManager::Get()->GetPlayQueue(MediaType::Video)->SelectedItem()->GetTitle();
        PageNavigation::Current()->GoBack();
        EXPECT_TRUE(Eventually([&] { return PageNavigation::Current() == &home; }));
        return title;
    };
    EXPECT_EQ(play(), "The Lower Road");
    Await(SetItemWatchedAsync(season[0], true));
    EXPECT_EQ(play(), "The Keeper’s Log");
    for (const auto& copy : season) Await(SetItemWatchedAsync(copy, true));
    EXPECT_EQ(play(), "A Borrowed Coat") << "in the next season";
}

/// The show plays from a queue of the server, which goes away during an episode.
TEST_F(SyncedFilmTest, AShowGoesOnFromHereWithoutItsServer) {
    auto& home = dynamic_cast<MainPage&>(*PageNavigation::Current());
    const auto tile = home.DataSource().Rows()[0]->Tiles()[0];
    const auto season =
        Await(TavuClient::FromServer(attic.Identifier())->GetContainerAsync(tile->Item()->Get("parentKey")));
    TakeAlong(*season->Children().front(), TavuSyncItemMetadataType::Episode, SyncItemLimit{.count = 6});

    for (const bool isCopyPreferred : {true, false}) {
        program->process.preferences->SyncPreferSyncedContentForPlayback.Set(isCopyPreferred);
        player->sources.clear();
        home.Play(tile.get());
        EXPECT_EQ(Source().host() != attic.Url().host(), isCopyPreferred);
        player->Begin(50min);
        player->PlayTo(10min);
        attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
        const auto start = program->clock.Now();
        auto& page = dynamic_cast<VideoPlayerPage&>(*PageNavigation::Current());
        Await(page.ObeyAsync(PlayerOrder::SkipNext(), MediaType::Video));
        ASSERT_TRUE(Eventually([] { return player->sources.size() == 2; }));
        EXPECT_LE(program->clock.Now() - start, 3s);
        EXPECT_NE(Source().host(), attic.Url().host()) << Source().toString().toStdString();
        EXPECT_EQ(page.DataSource().GetItem()->GetTitle(), "The Keeper’s Log");
        EXPECT_GT(page.DataSource().AudioStreams()->Count(), 0);
        attic.EndDisturbances();
        page.GoBack();
        ASSERT_TRUE(Eventually([&] { return PageNavigation::Current() == &home; }));
    }
}

TEST_F(SyncedFilmTest, OpensAndPlaysWithoutItsServer) {
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Await(NavigateByItemAsync(*PageNavigation::Current(), film));
    const auto& page = dynamic_cast<MoviePage&>(*PageNavigation::Current());
    ASSERT_TRUE(Eventually([&] { return page.DataSource().IsDataLoaded(); }));
    Press("Play");
    EXPECT_NE(Source().host(), attic.Url().host()) << Source().toString().toStdString();
}

TEST_F(SyncedFilmTest, PlaysFromHereAfterARestartUntilItsServerIsBack) {
    OpenFilm();
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Start();
    program->process.preferences->SyncPreferSyncedContentForPlayback.Set(false);
    const auto launch = program->application->Core().LaunchAsync({});
    Press("Jane");
    Await(launch);
    const auto film = [] { return dynamic_cast<const MoviePage*>(PageNavigation::Current()); };
    ASSERT_TRUE(Eventually(film));
    Press("Play");
    EXPECT_NE(Source().host(), attic.Url().host()) << Source().toString().toStdString();
    PageNavigation::Current()->GoBack();
    ASSERT_TRUE(Eventually(film));

    attic.ClearLog();
    attic.EndDisturbances();
    EXPECT_TRUE(Eventually([&] {
        program->clock.Advance(1s);
        return !attic.Log(film()->DataSource().Item()->Address()).empty();
    }));
    player->sources.clear();
    Press("Play");
    EXPECT_EQ(Source().host(), attic.Url().host()) << Source().toString().toStdString();
}

TEST_F(SyncedFilmTest, GoesOnFromHereWhenItStalls) {
    GoesOnFromHereAfter([] { player->SetState(PlayerState::Buffering); });
}

TEST_F(SyncedFilmTest, GoesOnFromHereWhenItsConnectionIsLost) {
    GoesOnFromHereAfter([] { player->Fail(PlayerError::Cause::ConnectionLost); });
}

TEST_F(SyncedFilmTest, StartsFromHereWhenItsServerGoesAwayBeforeTheFirstPicture) {
    program->process.preferences->SyncPreferSyncedContentForPlayback.Set(false);
    OpenFilm();
    Press("Play");
    ASSERT_EQ(Source().host(), attic.Url().host());
    attic.ClearLog();
    program->clock.Advance(6s);
    ASSERT_TRUE(Eventually([&] { return !attic.Log("/").empty(); })) << "it asks whether the server is there";
    Async::Home::Settle();
    EXPECT_EQ(player->sources.size(), 1) << "the server is only slow";
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    program->clock.Advance(3s);
    ASSERT_TRUE(Eventually([] { return player->sources.size() == 2; }));
    EXPECT_NE(Source().host(), attic.Url().host()) << Source().toString().toStdString();
}

TEST_F(SyncedFilmTest, GoesOnFromItsServerWhenItsCopyIsDamaged) {
    program->process.preferences->SyncPreferSyncedContentForPlayback.Set(true);
    const auto isFromServer = [&] { return Source().host() == attic.Url().host(); };
    OpenFilm();
    Press("Play");
    ASSERT_FALSE(isFromServer());
    player->Begin(90min);
    player->PlayTo(10min);
    player->Fail(PlayerError::Cause::Damaged);
    ASSERT_TRUE(Eventually([] { return player->sources.size() == 2; }));
    EXPECT_TRUE(isFromServer());
    EXPECT_EQ(player->Last().startPosition, 10min);
    player->Begin(90min);
    player->SetState(PlayerState::Buffering);
    program->clock.Advance(10s);
    Async::Home::Settle();
    EXPECT_EQ(player->sources.size(), 2) << "the server is only slow";

    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    attic.ClearLog();
    player->Fail(PlayerError::Cause::ConnectionLost);
    const auto waitFor = [&](const std::function<bool()>& isDone) {
        return Eventually([&] {
            program->clock.Advance(1s);
            return isDone();
        });
    };
    EXPECT_TRUE(waitFor([&] { return attic.Log().size() > 5; })) << "it asks whether the server is back";
    EXPECT_EQ(player->sources.size(), 2) << "the copy would fail again";
    attic.EndDisturbances();
    EXPECT_TRUE(waitFor([] { return player->sources.size() == 3; }));
    EXPECT_TRUE(isFromServer());
}

TEST_F(SyncedFilmTest, SaysThatItsDiskWasPulledOut) {
    const QTemporaryDir place;
    const QString disk = place.filePath("disk"), away = place.filePath("away");
    ASSERT_TRUE(QDir().mkdir(disk));
    Await(SyncStorage::Current()->MoveSyncStorageFolderAsync(disk));
    program->process.preferences->SyncPreferSyncedContentForPlayback.Set(true);
    OpenFilm();
    Press("Play");
    ASSERT_NE(Source().host(), attic.Url().host());
    player->Begin(90min);
    player->PlayTo(10min);
    ASSERT_TRUE(QDir().rename(disk, away) && QDir().mkdir(disk));
    player->SetState(PlayerState::Stopped);
    emit player->ended();
    EXPECT_TRUE(Shows("The video failed to play\n\nThe disk with your synced media is missing"));
    ASSERT_TRUE(QDir().rmdir(disk) && QDir().rename(away, disk));
}

TEST_F(SyncedFilmTest, SaysThatItIsNotFullyHereYet) {
    attic.Disturb("GET /sync/*/*/library/parts/**", [](HttpAnswer& answer) { answer.cutAfter = 1000; });
    film = TakeAlong(1);
    OpenCopy();
    Press("Not fully synced yet");
    EXPECT_TRUE(Shows(film->GetTitle() + " isn’t fully synced yet. Sync again when its server is available."));
}

/// The page knows only the first window of a long list.
TEST_F(SyncedFilmTest, AFilteredListPlaysNoMoreThanItsFilterShows) {
    const auto client = TavuClient::FromServer(attic.Identifier());
    const QString all = "/library/sections/1/all?type=1";
    TavuSyncItem syncItem{.title = "Films", .metadataType = TavuSyncItemMetadataType::Movie};
    syncItem.serverId = attic.Identifier();
    syncItem.location = TavuSyncLocation::FromUri("library://7/directory/" + EscapeDataString(all));
    syncItem.SetLimit(SyncItemLimit{.count = 4});
    Await(SyncListManager::Current()->AddOrUpdateSyncItemAsync(syncItem));
    Sync();

    const auto taken = Await(client->GetContainerAsync(all, 0, 4));
    struct List {
        std::shared_ptr<TavuContainer> window;
        std::ptrdiff_t copies = 0;
    };
    std::vector<List> lists;
    for (const char* filter : {"&genre=Drama&sourceType=1", "&unwatched=1&sourceType=1", "&sort=titleSort"}) {
        const auto list = Await(client->GetContainerAsync(all + filter));
        const auto isListed = [&](const auto& film) { return FindCopy(*list, *film) != nullptr; };
        lists.push_back(
            {Await(client->GetContainerAsync(all + filter, 0, 1)), std::ranges::count_if(taken->Children(), isListed)});
    }
    ASSERT_TRUE(lists[0].copies > 1 && lists[0].copies < 4) << lists[0].copies;

    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    for (const auto& [window, copies] : lists) {
        const auto queue = Await(PlayQueueManager::Get()->CreatePlayQueueAsync({.container = window}));
        EXPECT_EQ(queue->ItemCount(), copies) << window->address.toStdString();
    }
}

TEST_F(SyncedFilmTest, StaysOnShowWhileItsDiskIsAway) {
    const QTemporaryDir place;
    const QString disk = place.filePath("disk"), away = place.filePath("away");
    ASSERT_TRUE(QDir().mkdir(disk));
    Await(SyncStorage::Current()->MoveSyncStorageFolderAsync(disk));
    ASSERT_FALSE(SyncStorage::Current()->IsSyncStorageOnDefaultLocation());
    Manager().SetPrimaryServer(Manager().FindServer(program->process.preferences->DeviceUuid()));
    ASSERT_TRUE(Eventually([&] { return !IsShown("Continue watching"); }));
    Press("Movies");
    Press(film->GetTitle());
    const MoviePage* page = nullptr;
    ASSERT_TRUE(Eventually([&] { return (page = dynamic_cast<MoviePage*>(PageNavigation::Current())) != nullptr; }));
    ASSERT_TRUE(QDir().rename(disk, away) && QDir().mkdir(disk));
    emit SyncStorage::Current() -> changeEnded();
    QTest::qWait(500);  // no signal tells that the page has looked for its copy
    EXPECT_EQ(PageNavigation::Current(), page);
    ASSERT_TRUE(QDir().rmdir(disk) && QDir().rename(away, disk));
}

TEST_F(SyncedFilmTest, ComesBackWithItsDisk) {
    const QTemporaryDir place;
    const QString disk = place.filePath("disk"), away = place.filePath("away");
    ASSERT_TRUE(QDir().mkdir(disk));
    auto& storage = *SyncStorage::Current();
    Await(storage.MoveSyncStorageFolderAsync(disk));
    Manager().SetPrimaryServer(Manager().FindServer(program->process.preferences->DeviceUuid()));
    ASSERT_TRUE(Eventually([&] { return !IsShown("Continue watching"); }) && Shows("Movies"));
    const QString message = "The disk with your synced media is missing";
    ASSERT_TRUE(QDir().rename(disk, away) && QDir().mkdir(disk));
    storage.LookForDisk();  // as when a disk was unmounted
    EXPECT_TRUE(Shows(message));
    EXPECT_TRUE(Eventually([&] { return !IsShown("Movies"); }));
    ASSERT_TRUE(QDir().rmdir(disk) && QDir().rename(away, disk));
    storage.LookForDisk();
    EXPECT_TRUE(Shows("Movies"));
    EXPECT_TRUE(Eventually([&] { return !IsShown(message); }));
}

TEST_F(SyncedFilmTest, IsInNoListOnceEverythingIsDeleted) {
    Manager().SetPrimaryServer(Manager().FindServer(program->process.preferences->DeviceUuid()));
    ASSERT_TRUE(Eventually([&] { return !IsShown("Continue watching"); }));
    Press("Movies");
    ASSERT_TRUE(Shows(film->GetTitle()));
    Await(SyncListManager::Current()->DeleteAllSyncItemsAsync());
    Await(SyncListManager::Current()->DeleteAllContentAsync());
    EXPECT_TRUE(Eventually([&] { return !IsShown(film->GetTitle()); }));
}

TEST_F(SyncedFilmTest, IsNoMoreOnShowOnceItsCopyIsDeleted) {
    const auto other = TakeAlong(1);
    Manager().SetPrimaryServer(Manager().FindServer(program->process.preferences->DeviceUuid()));
    ASSERT_TRUE(Eventually([&] { return !IsShown("Continue watching"); }));
    Press("Movies");
    const auto isOnPage = [] { return dynamic_cast<MoviePage*>(PageNavigation::Current()) != nullptr; };
    const auto openAndDelete = [&](const TavuItem& wanted) {
        Press(wanted.GetTitle());
        EXPECT_TRUE(Eventually(isOnPage));
        const auto& data = dynamic_cast<MoviePage&>(*PageNavigation::Current()).DataSource();
        EXPECT_TRUE(Eventually([&] { return data.IsDataLoaded(); }));
        const auto copy = data.Item();
        Press("Synced");
        Press("Delete");
        Press("Yes");
        return copy;
    };
    openAndDelete(*film);
    EXPECT_TRUE(Eventually([] { return SyncListManager::Current()->SyncItems().size() == 1; }));
    Sync();  // which cleans up
    EXPECT_TRUE(Eventually([&] { return !isOnPage(); }));
    EXPECT_TRUE(Shows(other->GetTitle()));
    EXPECT_FALSE(IsShown(film->GetTitle()));

    const auto last = openAndDelete(*other);
    EXPECT_TRUE(Eventually([&] { return !isOnPage() && !IsShown(other->GetTitle()); }));
    try {
        Await(GetSyncedContainerAsync(last));
        ADD_FAILURE() << "the copy still exists";
    } catch (const TavuException& failure) {
        EXPECT_FALSE(QString(failure.what()).contains("/sync")) << failure.what();
    }
}
