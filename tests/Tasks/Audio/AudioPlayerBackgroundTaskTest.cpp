#include <Foundation/Audio/AudioPlayerBackgroundTaskCommunicator.h>
#include <Foundation/Audio/TavuAudioPlaylist.h>
#include <Foundation/PlayQueues/PlayQueueEntries.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Storage/FileStorage.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Http/Compression.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Library/PlayQueueClient.h>
#include <Platform/Storage/Folders.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>
#include <Tasks/Audio/AudioPlayerBackgroundTask.h>

#include <QDir>
#include <QFileInfo>
#include <QProcess>
#include <QTemporaryDir>

#include <sys/socket.h>
#include <unistd.h>
#include <thread>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

namespace {

using namespace AudioRequest;
using State = AudioPlayerStatus::State;
using Failure = AudioNews::Failure::Kind;
using Related = PlayQueueClient::Related;

/// The message that ends an audio process of any version. It must never change.
constexpr std::string_view orderToEnd("\0\0\0\x0a\2\5\0\0\0\0\0\0\0\0", 14);

/// The audio process and the window, connected through their socket.
struct AudioPlayerBackgroundTaskTest : testing::Test {
    explicit AudioPlayerBackgroundTaskTest(StandIn::Traits traits = {}, const HttpServer::Place& place = {})
        : server(place, std::move(traits)) {
        const auto attic = std::make_shared<TavuServer>(server.Identifier());
        attic->isOnOurNetwork = true;
        const auto connection = std::make_shared<TavuConnection>(server.Url());
        connection->ownership = ConnectionOwnership::Owned;
        attic->AddOrReplaceConnection(connection);
        process.serverManager->AddServer(attic);
        Await(connection->TestConnectionAsync(TestForce::Always, {}));
        process.serverManager->Publish();
        QObject::connect(window.get(), &AudioPlayerBackgroundTaskCommunicator::messageReceived, &context,
                         [this](const AudioNews::Any& each) { news.push_back(each); });
        EXPECT_TRUE(Eventually([&] { return Await(window->EnsureBackgroundMediaPlayerIsSetupAsync()); }));
    }
    ~AudioPlayerBackgroundTaskTest() override {
        window->OnSuspending();
        end.request_stop();
        Await(run);
        task.reset();
        window.reset();
        QDir(process.syncStorage->BaseFolder()).removeRecursively();
        for (const auto& coroutine : process.End()) ADD_FAILURE() << coroutine << " still waits";
        EXPECT_FALSE(QFileInfo::exists(Platform::CacheFolder() + "/NowPlayingMusic"))
            << "others may come after this user";
    }

    std::shared_ptr<TavuContainer> MakeQueue(const QString& albumTitle) {
        const auto client = TavuClient::FromServer(server.Identifier());
        const auto albums = Await(client->GetContainerAsync("/library/sections/3/all?type=9"));
        for (const auto& album : albums->Children())
            if (album->GetTitle() == albumTitle)
                return Await(PlayQueueClient(client).CreatePlayQueueAsync(
                    {.mediaType = MediaType::Music,
                     .content = {albums->Get("librarySectionUUID"), album->Address(), MetadataType::Track}}));
        return nullptr;
    }
    TavuAudioPlayerAgentPlaylistDefinition Define(const TavuContainer& queue, std::size_t track) const {
        return {.mostRecentActiveConnectionUri = server.Url(),
                .serverId = server.Identifier(),
                .currentTrackTag = GetAudioTag(*queue.Children().at(track)),
                .currentTrackId = queue.Children().at(track)->Get<int>("playQueueItemID"),
                .playQueueId = queue.Get<int>("playQueueID"),
                .knownEntries = ToEntries(queue.Children())};
    }
    QByteArray Get(const QString& path) const {
        return Await(Await(TavuClient::FromServer(server.Identifier())->GetAsync(path))->ReadContentAsync(100 << 20));
    }
    void Keep(const QString& path, const QByteArray& content) const {
        const QString copy = ServerPathToLocalPath(GetServerPath(server.Identifier()) + path);
        QFile file(process.syncStorage->LocalPathToAbsoluteLocalPath(copy));
        EXPECT_TRUE(QFileInfo(file).dir().mkpath(".") && file.open(QIODevice::WriteOnly));
        EXPECT_EQ(file.write(content), content.size());
    }
    /// Puts the copy of a track into the sync storage. `change` may alter its description.
    void Download(const TavuItem& track, const std::function<void(QByteArray&)>& change = [](auto&) {}) const {
        const QByteArray copies = GetServerPath(server.Identifier()).toUtf8();
        QByteArray description = Get(track.Address()).replace("\"/library/", "\"" + copies + "/library/");
        change(description);
        Keep(track.Address() + '/' + IndexFilename, Compress(description, ContentCoding::GZip));
        Keep(FileOf(track), Get(FileOf(track)));
    }
    static QString FileOf(const TavuItem& track) { return track.Media().front()->Parts().front()->Get("key"); }
    template <class Request>
    bool Send(const TavuAudioPlayerAgentPlaylistDefinition& definition) {
        return Await(window->TrySendMessageAsync(Request{definition}));
    }
    template <class News>
    std::vector<News> Told() const {
        std::vector<News> found;
        for (const auto& each : news)
            if (const auto* match = std::get_if<News>(&each)) found.push_back(*match);
        return found;
    }
    /// Waits until the audio process has last reported this track, and is in this state.
    bool Plays(const TavuItem& track, State state = State::Playing) {
        return Eventually([&] {
            const auto told = Told<AudioNews::CurrentTrack>();
            return !told.empty() && told.back().tag == GetAudioTag(track) && window->Player().State() == state;
        });
    }

    bool WasTold(Failure failure) const {
        return std::ranges::count(Told<AudioNews::Failure>(), failure, &AudioNews::Failure::kind) == 1;
    }

    Process process{ProcessRole::Background, LogIdentifier::TavuBackgroundAudioPlayer};
    StandIn::MediaServer server;
    std::stop_source end;
    std::shared_ptr<AudioPlayerBackgroundTask> task =
        Async::Make<AudioPlayerBackgroundTask>(Platform::Mpv::Options{{"ao", "null"}});
    const Async::Task<> run = task->RunAsync(&process, end.get_token());
    std::shared_ptr<AudioPlayerBackgroundTaskCommunicator> window =
        Async::Make<AudioPlayerBackgroundTaskCommunicator>(Async::Make<BackgroundMediaPlayer>(""));
    QObject context;
    std::vector<AudioNews::Any> news;
};

TEST_F(AudioPlayerBackgroundTaskTest, PlaysWhatTheWindowWants) {
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    auto definition = Define(*queue, 1);
    definition.playProgress = 20s;
    EXPECT_FALSE(window->IsPlaylistWrittenToBackgroundTask());
    EXPECT_TRUE(Send<PlaylistPlay>(definition));
    EXPECT_TRUE(window->IsPlaylistWrittenToBackgroundTask());
    ASSERT_TRUE(Plays(*tracks[1]));
    EXPECT_GE(window->Player().Position(), 20s);
    EXPECT_EQ(process.preferences->MusicPlayQueueSelectedItemId(), tracks[1]->Get<int>("playQueueItemID"));

    const auto skip = [&](const AudioRequest::Any& way) { static_cast<void>(window->TrySendMessageAsync(way)); };
    skip(SkipNext{});
    skip(SkipNext{});
    EXPECT_TRUE(Plays(*tracks[3])) << "both count";
    skip(SkipPrevious{});
    EXPECT_TRUE(Plays(*tracks[2]));

    window->Player().Pause();
    EXPECT_TRUE(Eventually([&] { return window->Player().State() == State::Paused; }));
    window->Player().Play();
    EXPECT_TRUE(Plays(*tracks[2]));
    window->Player().SetPosition(tracks[2]->Duration() - 1s);
    EXPECT_TRUE(Plays(*tracks[3])) << "the next one follows by itself";

    const auto other = MakeQueue("Low Tide Letters");
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*other, 0)));
    EXPECT_TRUE(Plays(*other->Children()[0])) << "another list takes the place of the first";
}

TEST_F(AudioPlayerBackgroundTaskTest, GoesOnFromTheServerWhenTheCopiesAreDeleted) {
    const auto client = TavuClient::FromServer(server.Identifier());
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    const auto file = [&](std::size_t track) { return FileOf(*tracks[track]); };
    for (std::size_t track : {0, 1, 2}) Download(*tracks[track]);
    Download(*tracks[3], [](QByteArray& text) { text.replace("albums/night-bus", "albums/low-tide"); });
    const QString cover = tracks[0]->Get("thumb");
    Keep(cover, Get(cover));
    process.preferences->SyncPreferSyncedContentForPlayback.Set(true);
    process.preferences->MusicPlayQueueKnownEntries.Reset();
    server.ClearLog();
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    ASSERT_TRUE(Plays(*tracks[0]));
    ASSERT_TRUE(Eventually([&] { return !process.preferences->MusicPlayQueueKnownEntries().isEmpty(); }))
        << "it has looked for the copies around that song, too";
    EXPECT_TRUE(server.Log(file(0).toUtf8()).empty());
    EXPECT_TRUE(Eventually([] { return !QDir(Platform::CacheFolder() + "/NowPlayingMusic").isEmpty(); }))
        << "the desktop shows the cover, also without the window and the server";
    EXPECT_TRUE(server.Log("/photo/:/transcode").empty());

    QDir(process.syncStorage->BaseFolder()).removeRecursively();
    for (std::size_t track : {1, 2}) Await(client->DeleteAsync(tracks[track]->Address()));
    static_cast<void>(window->TrySendMessageAsync(SkipNext{}));
    EXPECT_TRUE(Plays(*tracks[3])) << "the server has it, but not those before";
    EXPECT_FALSE(server.Log(file(3).toUtf8()).empty());
    EXPECT_TRUE(Eventually([&] {
        return std::ranges::any_of(server.Log("/photo/:/transcode"),
                                   [](const auto& request) { return request.target.contains("low-tide"); });
    })) << "with its cover";
    process.preferences->SyncPreferSyncedContentForPlayback.Reset();
}

TEST_F(AudioPlayerBackgroundTaskTest, OpensTheNextTrackEarlyAndStillChangesItsMind) {
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    const auto address = [&](int track) {
        return tracks[std::size_t(track)]->Media().front()->Parts().front()->Get("key").toUtf8();
    };
    auto definition = Define(*queue, 0);
    definition.playProgress = tracks[0]->Duration() - 8s;
    EXPECT_TRUE(Send<PlaylistPlay>(definition));
    ASSERT_TRUE(Plays(*tracks[0]));
    EXPECT_TRUE(Eventually([&] { return !server.Log(address(1)).empty(); }));
    EXPECT_TRUE(Plays(*tracks[0])) << "and goes on with the present one until then";

    definition.flags = PlaylistFlag::RepeatOne;
    EXPECT_TRUE(Send<PlaylistPlay>(definition));
    server.ClearLog();
    window->Player().SetPosition(tracks[0]->Duration() - 1s);
    EXPECT_TRUE(Eventually([&] { return window->Player().Position() < 5s; }));
    EXPECT_TRUE(Plays(*tracks[0])) << "the track repeats";

    definition.flags = {};
    EXPECT_TRUE(Send<PlaylistPlay>(definition));
    window->Player().SetPosition(tracks[0]->Duration() - 1s);
    EXPECT_TRUE(Plays(*tracks[1]));
}

TEST_F(AudioPlayerBackgroundTaskTest, FindsItsPlaceWhenASongIsInTheQueueTwice) {
    const auto once = MakeQueue("Night Bus");
    const TavuItem& song = *once->Children().front();
    const auto queue = Await(PlayQueueClient(TavuClient::FromServer(server.Identifier()))
                                 .AddToPlayQueueAsync(once->Get<int>("playQueueID"), MediaType::Music,
                                                      {song.LibrarySectionUuid(), song.Address(), MetadataType::Track},
                                                      PlayQueueClient::Place::AtTheEnd));
    const auto& tracks = queue->Children();
    ASSERT_EQ(GetAudioTag(*tracks[1]), GetAudioTag(song));
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 1)));
    ASSERT_TRUE(Plays(song));
    EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipNext{})));
    EXPECT_TRUE(Plays(*tracks[2]));
}

TEST_F(AudioPlayerBackgroundTaskTest, PlaysNothingOfAnotherQueueThatHasTheNumberOfALostOne) {
    const auto loseQueues = [&] {
        Await(TavuHttpClient().SendAsync({.url = server.Url("/instruct/lose-queues")}, {}));
    };
    // The ids of a queue's entries depend on the queue created before it. So the new queue has either some or all of
    // the ids of the lost one.
    for (const char* queueBefore : {"Night Bus", "Low Tide Letters"}) {
        SCOPED_TRACE(queueBefore);
        loseQueues();
        MakeQueue("Low Tide Letters");
        const auto queue = MakeQueue("Night Bus");
        const auto& tracks = queue->Children();
        EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
        ASSERT_TRUE(Plays(*tracks[0]));
        loseQueues();
        MakeQueue(queueBefore);
        ASSERT_EQ(MakeQueue("Low Tide Letters")->Get("playQueueID"), queue->Get("playQueueID"));

        server.ClearLog();
        EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipNext{})));
        ASSERT_TRUE(Plays(*tracks[1]));
        EXPECT_TRUE(Eventually([&] { return !server.Log("/playQueues/*").empty(); }));
        EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 3)));
        ASSERT_TRUE(Plays(*tracks[3])) << "which the user has chosen in his list";
        EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 3)));
        window->Player().SetPosition(tracks[3]->Duration() - 1s);
        ASSERT_TRUE(Plays(*tracks[4]));
        auto repeating = Define(*queue, 4);
        repeating.flags = PlaylistFlag::RepeatOne;
        Send<PlaylistChange>(repeating);
        window->Player().SetPosition(tracks[4]->Duration() - 1s);
        EXPECT_TRUE(Eventually([&] { return window->Player().Position() < 5s; }));
        EXPECT_TRUE(Plays(*tracks[4]));
    }
}

struct ServerOnThisMachineTest : AudioPlayerBackgroundTaskTest {
    ServerOnThisMachineTest() : AudioPlayerBackgroundTaskTest({}, {.address = "127.0.0.1"}) {}
};

TEST_F(ServerOnThisMachineTest, IsNotTakenForOurOwn) {
    const auto queue = MakeQueue("Night Bus");
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    ASSERT_TRUE(Plays(*queue->Children()[0]));
    EXPECT_FALSE(TavuClient::FromServer(server.Identifier())->IsSelf()) << "nobody would ask it how a song is played";
}

TEST_F(AudioPlayerBackgroundTaskTest, MayDoWhatTheWindowMay) {
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    const auto queue = MakeQueue("Night Bus");
    auto definition = Define(*queue, 0);
    definition.insecureConnections = AutoDowngradeToInsecureConnection::Always;  // a child's answer, stored nowhere
    EXPECT_TRUE(Send<PlaylistPlay>(definition));
    ASSERT_TRUE(Plays(*queue->Children()[0]));
    EXPECT_EQ(allowInsecureConnections, AutoDowngradeToInsecureConnection::Always);
}

/// A playlist of seven songs, of which the server sends three at a time.
struct LongPlaylistTest : AudioPlayerBackgroundTaskTest {
    LongPlaylistTest() : AudioPlayerBackgroundTaskTest({.queueWindow = 3}) {}

    void SetUp() override {
        const auto client = TavuClient::FromServer(server.Identifier());
        const auto part = MakeQueue("Night Bus");
        const QString album = part->Children().front()->Get("parentKey") + "/children";
        songs = Await(client->GetContainerAsync(album))->Children();
        ASSERT_EQ(songs.size(), 7u);
        first = Define(*part, 0);
        last = first;
        last.currentTrackTag = GetAudioTag(*songs.back());
        *last.currentTrackId += 6;
        last.knownEntries = ToEntries(
            Await(PlayQueueClient(client).GetPlayQueueAsync(last.playQueueId, last.currentTrackId, Related::Exclude))
                ->Children());
    }
    bool Skip(const AudioRequest::Any& way) { return Await(window->TrySendMessageAsync(way)); }

    TavuContainer::Items songs;
    TavuAudioPlayerAgentPlaylistDefinition first, last;
};

TEST_F(LongPlaylistTest, GoesRoundTheWholeQueue) {
    EXPECT_TRUE(Send<PlaylistPlay>(last));
    ASSERT_TRUE(Plays(*songs[6]));
    window->Player().SetPosition(songs[6]->Duration() - 1s);
    EXPECT_TRUE(Eventually([&] { return window->Player().State() == State::Stopped; })) << "nobody wants it to repeat";

    last.flags = PlaylistFlag::Repeat;
    EXPECT_TRUE(Send<PlaylistPlay>(last));
    ASSERT_TRUE(Plays(*songs[6]));
    window->Player().SetPosition(songs[6]->Duration() - 1s);
    EXPECT_TRUE(Plays(*songs[0]));
    Skip(SkipPrevious{});
    EXPECT_TRUE(Plays(*songs[6]));
    Skip(SkipPrevious{});
    EXPECT_TRUE(Plays(*songs[5]));
}

TEST_F(LongPlaylistTest, GoesOnWhenTheServerCanGiveTheNextPartAgain) {
    EXPECT_TRUE(Send<PlaylistPlay>(first));
    ASSERT_TRUE(Plays(*songs[0]));
    server.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.status = 500; });
    Skip(SkipNext{});
    Skip(SkipNext{});
    ASSERT_TRUE(Plays(*songs[2]));
    Skip(SkipNext{});
    EXPECT_TRUE(Eventually([&] { return WasTold(Failure::ErrorFailedGettingPlayQueue); }));
    EXPECT_TRUE(Plays(*songs[2])) << "meanwhile";
    server.EndDisturbances();
    Skip(SkipNext{});
    EXPECT_TRUE(Plays(*songs[3]));
}

TEST_F(LongPlaylistTest, ObeysWhileThePlaylistIsOnItsWay) {
    EXPECT_TRUE(Send<PlaylistPlay>(last));
    ASSERT_TRUE(Plays(*songs[6]));
    const auto begin = [&] {
        server.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
        const auto other = MakeQueue("Low Tide Letters");
        const auto definition = Define(*other, 0);
        server.ClearLog();
        static_cast<void>(window->TrySendMessageAsync(PlaylistPlay{definition}));
        EXPECT_TRUE(Eventually([&] { return !server.Log("/playQueues/*").empty(); }));
        const BackgroundMediaPlayer& player = window->Player();
        EXPECT_TRUE(Eventually([&] { return player.State() == State::Opening && player.Position() == 0s; }))
            << "the song before has ended";
        return std::pair(other, definition);
    };
    const auto end = [&] {
        server.EndDisturbances();
        server.Release();
    };
    const auto [skipped, ignored] = begin();
    EXPECT_TRUE(Platform::MediaControls::Current()->Properties()["CanGoNext"].toBool()) << "so that media keys count";
    static_cast<void>(window->TrySendMessageAsync(SkipNext{}));
    end();
    EXPECT_TRUE(Plays(*skipped->Children()[1]));

    const auto [quiet, unused] = begin();
    static_cast<void>(window->TrySendMessageAsync(SkipNext{}));
    window->Player().Pause();
    end();
    EXPECT_TRUE(Plays(*quiet->Children()[1], State::Paused));
    window->Player().Play();
    EXPECT_TRUE(Plays(*quiet->Children()[1]));

    const auto [changed, definition] = begin();
    window->Player().Pause();
    static_cast<void>(window->TrySendMessageAsync(PlaylistChange{definition}));  // it is to repeat, for example
    end();
    EXPECT_TRUE(Eventually([&] { return window->Player().Duration() > 0s; }));
    EXPECT_EQ(window->Player().State(), State::Paused);
    window->Player().Play();
    EXPECT_TRUE(Plays(*changed->Children()[0]));
}

TEST_F(AudioPlayerBackgroundTaskTest, OnlyPausesWhileSomebodyIsAskedWhoHeIs) {
    using enum Platform::MediaControls::Button;
    const auto queue = MakeQueue("Night Bus");
    const auto press = [](Platform::MediaControls::Button button) {
        emit Platform::MediaControls::Current() -> pressed(button);
    };
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    ASSERT_TRUE(Plays(*queue->Children()[0]));
    EXPECT_TRUE(Await(window->TrySendMessageAsync(AccountLocked{true})));
    press(Next);
    press(PlayPause);
    ASSERT_TRUE(Plays(*queue->Children()[0], State::Paused));
    for (const auto button : {Play, PlayPause, Next, Previous}) press(button);
    EXPECT_TRUE(Await(window->TrySendMessageAsync(AccountLocked{false})));
    EXPECT_TRUE(Plays(*queue->Children()[0], State::Paused));
    press(Next);
    EXPECT_TRUE(Eventually([&] { return Told<AudioNews::ButtonPressed>().size() == 1; }))
        << "as a button of the window";
}

TEST_F(AudioPlayerBackgroundTaskTest, KeepsNothingOfTheQueueBeforeOneThatDidNotCome) {
    const auto desktopTitle = [] {
        return Platform::MediaControls::Current()->Properties()["Metadata"].toMap()["xesam:title"].toString();
    };
    const auto before = MakeQueue("Night Bus"), queue = MakeQueue("Night Bus");
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*before, 0)));
    ASSERT_TRUE(Plays(*before->Children()[0]));
    EXPECT_EQ(desktopTitle(), "Night Bus");
    server.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.status = 500; });
    Send<PlaylistPlay>(Define(*queue, 0));
    EXPECT_TRUE(Eventually([&] { return WasTold(Failure::ErrorFailedGettingPlayQueue); }));
    EXPECT_EQ(desktopTitle(), "");
    server.EndDisturbances();
    EXPECT_TRUE(Send<PlaylistChange>(Define(*queue, 0)));  // it is to repeat, for example
    EXPECT_EQ(desktopTitle(), "Night Bus");
    news.clear();
    window->Player().Play();
    ASSERT_TRUE(Plays(*queue->Children()[0]));
    EXPECT_EQ(Told<AudioNews::CurrentTrack>().front().playQueueItemId, queue->Children()[0]->Get("playQueueItemID"));
}

TEST_F(AudioPlayerBackgroundTaskTest, SkipsFromTheSongWhoseQueueDidNotCome) {
    const std::pair<AudioRequest::Any, std::size_t> skips[] = {{SkipNext{}, 3}, {SkipPrevious{}, 1}};
    for (const auto& [skip, place] : skips) {
        const auto queue = MakeQueue("Night Bus");
        server.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.status = 500; });
        Send<PlaylistPlay>(Define(*queue, 2));
        ASSERT_TRUE(Eventually([&] { return window->Player().State() == State::Closed; })) << place;
        server.EndDisturbances();
        EXPECT_TRUE(Await(window->TrySendMessageAsync(skip)));
        EXPECT_TRUE(Plays(*queue->Children()[place])) << place;
    }
}

TEST_F(AudioPlayerBackgroundTaskTest, PlaysWhatTheWindowShowsSinceThePauseThoughTheServerIsSlow) {
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    ASSERT_TRUE(Plays(*tracks[0]));
    window->Player().Pause();
    ASSERT_TRUE(Plays(*tracks[0], State::Paused));
    server.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    server.ClearLog();
    const auto definition = Define(*queue, 1);
    static_cast<void>(window->TrySendMessageAsync(PlaylistChange{definition}));  // the first one was deleted
    ASSERT_TRUE(Eventually([&] { return !server.Log("/playQueues/*").empty(); }));
    window->Player().Play();
    EXPECT_TRUE(Eventually([&] { return window->Player().IsPlaying(); }));
    server.EndDisturbances();
    server.Release();
    EXPECT_TRUE(Plays(*tracks[1]));
}

TEST_F(AudioPlayerBackgroundTaskTest, GoesBackToTheSongThatPlayedBeforeAnotherQueueHasCome) {
    const auto queue = MakeQueue("Night Bus");
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    ASSERT_TRUE(Plays(*queue->Children()[0]));
    const auto other = MakeQueue("Low Tide Letters");
    server.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto definition = Define(*other, 0);
    static_cast<void>(window->TrySendMessageAsync(PlaylistPlay{definition}));
    EXPECT_TRUE(Eventually([&] { return window->Player().State() == State::Opening; }));
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    EXPECT_TRUE(Plays(*queue->Children()[0]));
    server.EndDisturbances();
    server.Release();
}

TEST_F(AudioPlayerBackgroundTaskTest, PlaysWhatTheUserLeftOfALongList) {
    const auto album =
        Await(TavuClient::FromServer(server.Identifier())
                  ->GetContainerAsync(MakeQueue("Night Bus")->Children()[0]->Get("parentKey") + "/children"));
    const auto& tracks = album->Children();
    TavuAudioPlayerAgentPlaylistDefinition rest{.mostRecentActiveConnectionUri = server.Url(),
                                                .serverId = server.Identifier(),
                                                .currentTrackTag = GetAudioTag(*tracks.at(3)),
                                                .isLocalPlayQueue = true,
                                                .originatingContainerAddress = album->address};
    for (const int track : {3, 1, 0}) rest.multiSelectedItems << tracks[std::size_t(track)]->Address();
    rest.multiSelectedItems.insert(1, "/library/metadata/99999");  // somebody has deleted it since
    server.ClearLog();
    EXPECT_TRUE(Send<PlaylistPlay>(rest));
    EXPECT_TRUE(Plays(*tracks[3]));
    EXPECT_EQ(server.Log("/library/metadata/**").size(), 2u) << "not one request for each";
    server.ClearLog();
    rest.multiSelectedItems = {tracks[3]->Address(), tracks[1]->Address()};
    EXPECT_TRUE(Send<PlaylistChange>(rest));
    EXPECT_TRUE(server.Log("/library/metadata/**").empty()) << "all of them are here";
    EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipNext{})));
    EXPECT_TRUE(Plays(*tracks[1]));
}

TEST_F(AudioPlayerBackgroundTaskTest, SkipsTracksThatFailUntilNoneIsLeft) {
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    const auto breakTrack = [&](std::size_t index, HttpAnswer answer = {.status = 404}) {
        const auto part = tracks[index]->Media().front()->Parts().front();
        server.On(part->Get("key").toUtf8(), answer);
    };
    breakTrack(0);
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    EXPECT_TRUE(Plays(*tracks[1]));
    breakTrack(2, {.body = "no song"});
    breakTrack(3, {.body = ""});
    breakTrack(4);
    news.clear();
    EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipNext{})));
    EXPECT_TRUE(Plays(*tracks[5]));
    EXPECT_TRUE(Eventually([&] {
        const auto skipped = Told<AudioNews::SkippedTracks>();
        return skipped.size() == 1 && skipped.front().titles.size() == 3;
    })) << "one message for all of them";
    EXPECT_TRUE(Told<AudioNews::Failure>().empty());

    for (std::size_t i = 0; i < tracks.size(); ++i) breakTrack(i);
    auto endless = Define(*queue, 0);
    endless.flags = PlaylistFlag::Repeat;
    news.clear();
    EXPECT_TRUE(Send<PlaylistPlay>(endless));
    const auto isExplained = [&](const QString& reason) {
        return Eventually([&] {
            const auto failures = Told<AudioNews::Failure>();
            return failures.size() == 1 && failures.front().kind == Failure::MediaFailed &&
                   failures.front().text == "The song failed to play\n\n" + reason &&
                   window->Player().State() == State::Closed;
        });
    };
    EXPECT_TRUE(isExplained("The file is no longer on Attic"));

    const auto last = tracks.size() - 1;
    const std::pair<HttpAnswer, QString> cases[] = {
        {{.status = 404}, "The file is no longer on Attic"},
        {{.status = 500}, "Attic refused to send the file"},
        {{.body = "no song"}, "This file can’t be played"},
    };
    for (const auto& [answer, reason] : cases) {
        breakTrack(last, answer);
        news.clear();
        EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, last)));
        EXPECT_TRUE(isExplained(reason)) << "else nobody would know why there is no music";
    }
}

/// libmpv would try to unpack the song for ever.
TEST(AudioPlayerTest, GivesUpOnASongThatIsNotPackedAsItsServerSays) {
    Async::ManualClock clock;
    HttpServer server;
    server.On("/song.mp3", HttpAnswer{.headers = {{"Content-Encoding", "gzip"}}, .body = QByteArray(1 << 20, 'x')});
    const auto player = AudioPlayer::Make({{"ao", "null"}});
    QStringList failures;
    QObject::connect(player.get(), &AudioPlayer::failed,
                     [&](const PlayerError& error) { failures << error.Reason({}); });
    player->Open(server.Url("/song.mp3"), 0ms);
    ASSERT_TRUE(Eventually([&] { return !server.Log().empty(); }));
    EXPECT_EQ(player->Status().state, State::Opening);
    clock.Advance(15s);
    EXPECT_EQ(failures, QStringList("Playback failed to start on time"));
}

TEST_F(AudioPlayerBackgroundTaskTest, SaysNothingOfSongsThatFailedInAFormerPlaylist) {
    const auto former = MakeQueue("Night Bus"), queue = MakeQueue("Low Tide Letters");
    const auto fileOf = [&](std::size_t index) {
        return former->Children()[index]->Media().front()->Parts().front()->Get("key").toUtf8();
    };
    server.On(fileOf(0), HttpAnswer{.status = 404});
    server.Disturb(fileOf(1), [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*former, 0)));
    ASSERT_TRUE(Eventually([&] { return !server.Log(fileOf(1)).empty(); }));
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    ASSERT_TRUE(Plays(*queue->Children()[0]));
    EXPECT_TRUE(Await(window->TrySendMessageAsync(TestConnectionToBackground{})));  // all news before it has come
    EXPECT_TRUE(Told<AudioNews::SkippedTracks>().empty());
}

TEST_F(AudioPlayerBackgroundTaskTest, GoesOnBehindSongsThatWereDeleted) {
    const auto queue = MakeQueue("Low Tide Letters");
    const auto& tracks = queue->Children();
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 2)));
    ASSERT_TRUE(Plays(*tracks[2]));
    ASSERT_GT(tracks.size(), 6);
    for (std::size_t i = 3; i + 1 < tracks.size(); ++i)
        Await(TavuClient::FromServer(server.Identifier())->DeleteAsync(tracks[i]->Address()));
    EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipNext{})));
    EXPECT_TRUE(Plays(*tracks.back()));
}

TEST_F(AudioPlayerBackgroundTaskTest, GoesBackPastASongThatWasLost) {
    auto queue = MakeQueue("Night Bus");
    auto tracks = queue->Children();
    const auto loseFile = [&](std::size_t index) {
        const auto part = tracks[index]->Media().front()->Parts().front();
        server.On(part->Get("key").toUtf8(), HttpAnswer{.status = 404});
    };
    const auto goBack = [&] {
        news.clear();
        EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipPrevious{})));
    };
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 5)));
    ASSERT_TRUE(Plays(*tracks[5]));
    Await(TavuClient::FromServer(server.Identifier())->DeleteAsync(tracks[4]->Address()));
    goBack();
    EXPECT_TRUE(Plays(*tracks[3]));
    loseFile(2);
    goBack();
    EXPECT_TRUE(Plays(*tracks[1]));
    loseFile(0);
    goBack();
    EXPECT_TRUE(Plays(*tracks[1])) << "there is none before it";

    queue = MakeQueue("Low Tide Letters");
    tracks = queue->Children();
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 2)));
    ASSERT_TRUE(Plays(*tracks[2]));
    for (const auto index : {0u, 1u})
        Await(TavuClient::FromServer(server.Identifier())->DeleteAsync(tracks[index]->Address()));
    goBack();
    EXPECT_TRUE(Plays(*tracks[2])) << "both before it are lost";
}

struct RunningClock {
    RunningClock() { clock.Run(); }
    Async::ManualClock clock;
};

/// The server goes away while music plays. The clock can run faster meanwhile.
struct LostServerTest : RunningClock, AudioPlayerBackgroundTaskTest {
    /// Lets `step` pass again and again until `condition` holds.
    bool Later(std::chrono::milliseconds step, const std::function<bool()>& condition) {
        return Eventually([&] {
            clock.Advance(step);
            return condition();
        });
    }
};

TEST_F(LostServerTest, PlaysTheNextSongByItselfWhenItIsBack) {
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    ASSERT_TRUE(Plays(*tracks[0]));
    const std::function<void(HttpAnswer&)> absences[] = {[](HttpAnswer& answer) { answer.status = 503; },
                                                         [](HttpAnswer& answer) { answer.hangsUp = true; }};
    for (std::size_t song = 0; const auto& absence : absences) {
        server.Disturb("/**", absence);
        window->Player().SetPosition(tracks[song]->Duration() - 1s);
        ASSERT_TRUE(Plays(*tracks[++song], State::Opening));
        if (song == 1) window->Player().Pause();
        const auto end = clock.Now() + 20s;
        EXPECT_TRUE(Later(100ms, [&] { return clock.Now() >= end; }));
        window->Player().Play();
        EXPECT_TRUE(Eventually([&] { return window->Player().State() == State::Opening; }));
        server.EndDisturbances();
        server.ClearLog();
        server.Disturb("/**", [&](HttpAnswer& answer) {
            if (server.Log("/").size() <= 2) answer.status = 401;  // it has just started
        });
        EXPECT_TRUE(Later(100ms, [&] { return server.Log("/").size() > 2; }));
        EXPECT_TRUE(Plays(*tracks[song]));
    }
    for (const auto& failure : Told<AudioNews::Failure>()) ADD_FAILURE() << failure.text.toStdString();
    EXPECT_TRUE(Told<AudioNews::SkippedTracks>().empty());
    EXPECT_EQ(Told<AudioNews::ServerLost>().size(), std::size(absences)) << "once for each silence";
}

/// The server disappears without a word: it takes requests, and never answers.
TEST_F(LostServerTest, IsReplacedByTheCopiesOnThisDevice) {
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    for (std::size_t track : {0, 1, 2}) Download(*tracks[track]);
    const auto isFromServer = [&](std::size_t track) { return !server.Log(FileOf(*tracks[track]).toUtf8()).empty(); };
    server.Disturb(FileOf(*tracks[0]).toUtf8(), [](HttpAnswer& answer) { answer.haltAfter = 60'000; });
    server.ClearLog();
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    ASSERT_TRUE(Plays(*tracks[0]));
    EXPECT_TRUE(isFromServer(0));
    server.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    ASSERT_TRUE(Eventually([&] { return window->Player().State() == State::Buffering; }));
    const auto position = window->Player().Position();
    EXPECT_TRUE(Later(200ms, [&] { return window->Player().State() == State::Playing; }));
    EXPECT_GE(window->Player().Position(), position);
    EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipNext{})));
    ASSERT_TRUE(Plays(*tracks[1]));
    EXPECT_FALSE(isFromServer(1));

    server.EndDisturbances();
    server.Release();
    EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipNext{})));
    ASSERT_TRUE(Plays(*tracks[2])) << "without waiting for the test that tells that the server is back";
    const auto attic = process.serverManager->FindServer(server.Identifier());
    EXPECT_TRUE(Eventually([&] { return attic->IsAvailable(); }));
    EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipPrevious{})));
    ASSERT_TRUE(Plays(*tracks[1]));
    EXPECT_TRUE(isFromServer(1));
    EXPECT_TRUE(Told<AudioNews::Failure>().empty());
    EXPECT_TRUE(Told<AudioNews::ServerLost>().empty());
}

/// A test of a server outside the home may last 20 seconds for each of its addresses.
TEST_F(LostServerTest, KeepsNobodyWaitingWhoHasCopies) {
    process.serverManager->FindServer(server.Identifier())->ActiveConnection()->type = TavuConnectionType::Remote;
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    for (std::size_t track : {1, 2, 3}) Download(*tracks[track]);
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    ASSERT_TRUE(Plays(*tracks[0]));
    server.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    for (const auto& [track, longest] : {std::pair(1, 10s), std::pair(2, 5s)}) {
        const auto start = clock.Now();
        EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipNext{})));
        ASSERT_TRUE(Plays(*tracks[std::size_t(track)]));
        EXPECT_LT(clock.Now() - start, longest);
    }
    server.ClearLog();
    window->Player().SetPosition(tracks[2]->Duration() - 5s);
    ASSERT_TRUE(Plays(*tracks[3]));
    EXPECT_TRUE(server.Log(FileOf(*tracks[3]).toUtf8()).empty()) << "its copy was prepared in time";
    server.Release();
}

/// Somebody who has pressed Next goes away with the player in his pocket. Who starts a song from silence waits for it.
TEST_F(LostServerTest, IsWaitedForAfterASkipOnlyWhileMusicPlays) {
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    ASSERT_TRUE(Plays(*tracks[0]));
    const auto isAway = [](HttpAnswer& answer) { answer.status = 503; };
    server.Disturb("/**", isAway);
    for (std::size_t song : {1, 2}) {
        EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipNext{})));
        ASSERT_TRUE(Plays(*tracks[song], State::Opening));
        const auto end = clock.Now() + 20s;
        EXPECT_TRUE(Later(100ms, [&] { return clock.Now() >= end; }));
        EXPECT_EQ(window->Player().State(), State::Opening);
    }
    server.EndDisturbances();
    EXPECT_TRUE(Later(100ms, [&] { return window->Player().State() == State::Playing; }));
    EXPECT_TRUE(Plays(*tracks[2]));
    EXPECT_TRUE(Told<AudioNews::Failure>().empty());

    window->Player().Pause();
    EXPECT_TRUE(Eventually([&] { return window->Player().State() == State::Paused; }));
    server.Disturb("/**", isAway);
    const auto start = clock.Now();
    EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipNext{})));
    EXPECT_TRUE(Later(100ms, [&] { return window->Player().State() == State::Closed; }));
    EXPECT_LT(clock.Now() - start, 60s) << "somebody is there, who wants to know";
    EXPECT_TRUE(WasTold(Failure::ErrorCheckNetworkConnectionFailed));
}

TEST_F(LostServerTest, GoesOnWhereItWasWhenTheServerHasBeenAwayForLong) {
    const auto queue = MakeQueue("Night Bus");
    const TavuItem& song = *queue->Children()[0];
    server.Disturb(song.Media().front()->Parts().front()->Get("key").toUtf8(),
                   [](HttpAnswer& answer) { answer.cutAfter = 60'000; });
    auto definition = Define(*queue, 0);
    definition.playProgress = 20s;
    EXPECT_TRUE(Send<PlaylistPlay>(definition));
    ASSERT_TRUE(Plays(song));
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    ASSERT_TRUE(Later(1s, [&] { return window->Player().State() == State::Closed; }));
    EXPECT_TRUE(WasTold(Failure::ErrorCheckNetworkConnectionFailed));
    server.EndDisturbances();
    window->Player().Play();
    EXPECT_TRUE(Plays(song));
    EXPECT_GE(window->Player().Position(), 20s);
}

TEST_F(AudioPlayerBackgroundTaskTest, SkipsNoSongWhoseServerWasAwayForAMoment) {
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    ASSERT_TRUE(Plays(*tracks[0]));
    server.ClearLog();
    std::atomic isAway = true;
    server.Disturb("/**", [&](HttpAnswer& answer) {
        answer.hangsUp = isAway;
        if (server.Log("/").size() > 2) isAway = false;  // one connection test may take two requests
    });
    EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipNext{})));
    EXPECT_TRUE(Plays(*tracks[1]));
}

TEST_F(AudioPlayerBackgroundTaskTest, TriesASongAgainWhoseTransferBrokeOff) {
    const auto queue = MakeQueue("Night Bus");
    const TavuItem& song = *queue->Children()[0];
    const auto file = song.Media().front()->Parts().front()->Get("key").toUtf8();
    server.ClearLog();
    server.Disturb(file, [&](HttpAnswer& answer) {
        if (!server.Log("/").empty()) return;  // the player has asked whether the server is there
        if (server.Log(file).size() < 2) answer.cutAfter = 60'000;
        else answer.status = 503;
    });
    auto definition = Define(*queue, 0);
    definition.playProgress = 20s;
    EXPECT_TRUE(Send<PlaylistPlay>(definition));
    ASSERT_TRUE(Eventually([&] { return !server.Log("/").empty(); }));
    EXPECT_TRUE(Plays(song));
}

TEST_F(AudioPlayerBackgroundTaskTest, TakesAPlaceBehindTheEndOfASongForItsEnd) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("quiet-at-first.mp3");
    QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "aevalsrc='gt(t,3)*(random(0)-0.5)':d=12", "-q:a",
                                 "0", "-write_xing", "0", file});
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    const auto last = tracks.size() - 1;
    for (const auto track : {last - 1, last})
        server.On(tracks[track]->Media().front()->Parts().front()->Get("key").toUtf8(), {.file = file});
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, last - 1)));
    for (const auto track : {last - 1, last}) {
        ASSERT_TRUE(Plays(*tracks[track]));
        ASSERT_TRUE(Eventually([&] { return window->Player().Duration() > 30s; })) << "else this tests nothing";
        EXPECT_TRUE(Eventually([&] {
            const auto shown = Platform::MediaControls::Current()->Properties()["Metadata"].toMap()["mpris:length"];
            return std::chrono::microseconds(shown.toLongLong()) == window->Player().Duration();
        })) << "the desktop shows the length of the file, not that in the library";
        window->Player().SetPosition(20s);
    }
    EXPECT_TRUE(Eventually([&] { return window->Player().State() == State::Stopped; }));
    EXPECT_TRUE(Told<AudioNews::Failure>().empty());
    EXPECT_TRUE(Told<AudioNews::SkippedTracks>().empty());
}

TEST_F(AudioPlayerBackgroundTaskTest, FindsServersWhereTheWindowHasFoundThemSince) {
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    ASSERT_TRUE(Plays(*tracks[0]));

    const StandIn::MediaServer moved, cellar({}, {.name = "Cellar"});
    auto known = process.serverManager->GetPersistenceState();
    known.servers.front().connections.front().address = moved.Url().toString();
    known.servers.push_back(known.servers.front());
    known.servers.back().id = cellar.Identifier();
    known.servers.back().connections.front().address = cellar.Url().toString();
    Await(FileStorage<TavuServerManagerState>("ServerManagerState.xml").WriteAsync(known));
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    EXPECT_TRUE(Await(window->TrySendMessageAsync(SkipNext{})));
    EXPECT_TRUE(Plays(*tracks[1]));

    EXPECT_TRUE(Send<PlaylistPlay>({.mostRecentActiveConnectionUri = cellar.Url(),
                                    .serverId = cellar.Identifier(),
                                    .currentTrackTag = GetAudioTag(*tracks[2]),
                                    .isLocalPlayQueue = true,
                                    .originatingContainerAddress = tracks[2]->Get("parentKey") + "/children"}));
    EXPECT_TRUE(Plays(*tracks[2]));
    EXPECT_FALSE(cellar.Log("/library/parts/**").empty());
}

TEST_F(AudioPlayerBackgroundTaskTest, ObeysWhileASongOpens) {
    const auto queue = MakeQueue("Night Bus");
    const TavuItem& song = *queue->Children()[0];
    const auto file = song.Media().front()->Parts().front()->Get("key").toUtf8();
    server.Disturb(file, [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    EXPECT_TRUE(Eventually([&] { return !server.Log(file).empty(); }));
    BackgroundMediaPlayer& player = window->Player();
    player.Pause();
    EXPECT_TRUE(Eventually([&] { return player.State() == State::Paused; }));
    player.SetPosition(90s);
    server.Release();
    EXPECT_TRUE(Eventually([&] { return player.Duration() > 0s; }));
    EXPECT_EQ(player.State(), State::Paused);
    player.Play();
    EXPECT_TRUE(Plays(song));
    EXPECT_TRUE(Eventually([&] { return player.Position() >= 90s; }));
}

TEST_F(AudioPlayerBackgroundTaskTest, OutlivesNonsense) {
    EXPECT_TRUE(Send<PlaylistPlay>({}));
    EXPECT_EQ(Told<AudioNews::ErrorProcessPlaylistFailed>().size(), 1u);
    for (const QByteArray& nonsense : {QByteArray("GET / HTTP/1.1\r\n\r\n"), QByteArray(100, '\xff'),
                                       QByteArray("\0\0\0\x05\0\xff\xff\xff\xff", 9)}) {
        QLocalSocket stranger;
        stranger.connectToServer(AudioLink::Address());
        ASSERT_EQ(stranger.state(), QLocalSocket::ConnectedState);
        stranger.write(nonsense);
        EXPECT_TRUE(Eventually([&] { return stranger.state() == QLocalSocket::UnconnectedState; }));
    }
    EXPECT_TRUE(Await(window->EnsureBackgroundMediaPlayerIsSetupAsync()));
}

TEST(AudioPlayer, KnowsTheEndOfASongWhoseLengthItGuessed) {
    const Process process(ProcessRole::Background, LogIdentifier::TavuBackgroundAudioPlayer);
    const QTemporaryDir folder;
    const QString song = folder.filePath("quiet-at-first.mp3");
    QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "aevalsrc='gt(t,1)*(random(0)-0.5)':d=4", "-q:a",
                                 "0", "-write_xing", "0", song});
    HttpServer server;
    server.On("/whole.mp3", {.file = song});
    server.On("/cut.mp3", [&](const HttpRequest& request) {
        const QByteArray range = request.Header("Range");
        return range.isEmpty() || range == "bytes=0-" ? HttpAnswer{.file = song, .cutAfter = QFileInfo(song).size() / 2}
                                                      : HttpAnswer{.status = 404};
    });
    const auto outcomeOf = [&](const char* target) {
        const auto player = AudioPlayer::Make({{"ao", "null"}});
        QString outcome;
        std::chrono::milliseconds guess{};
        QObject::connect(player.get(), &AudioPlayer::statusChanged, [&] { guess = player->Status().duration; });
        QObject::connect(player.get(), &AudioPlayer::ended, [&] { outcome = "over"; });
        QObject::connect(player.get(), &AudioPlayer::failed,
                         [&](const PlayerError& error) { outcome = error.Reason({}); });
        player->Open(server.Url(target), 0ms);
        EXPECT_TRUE(Eventually([&] { return !outcome.isEmpty(); }));
        EXPECT_GT(guess, 6s) << "else this tests nothing";
        return outcome;
    };
    EXPECT_EQ(outcomeOf("/whole.mp3"), "over");
    EXPECT_EQ(outcomeOf("/cut.mp3"), "The connection to the server was lost");
}

TEST(AudioPlayer, HearsNothingOfAFileThatWasGivenUpBeforeItBegan) {
    const Process process(ProcessRole::Background, LogIdentifier::TavuBackgroundAudioPlayer);
    const QTemporaryDir folder;
    const QString song = folder.filePath("song.mp3");
    QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "anoisesrc=d=9", song});
    HttpServer server;
    server.On("/song.mp3", {.file = song});
    const auto player = AudioPlayer::Make({{"ao", "null"}});
    const auto plays = [&] { return player->Status().state == State::Playing; };
    player->Open(server.Url("/song.mp3"), 0ms);
    ASSERT_TRUE(Eventually(plays));
    int failures = 0;
    QObject::connect(player.get(), &AudioPlayer::failed, [&] { ++failures; });
    player->Open(server.Url("/deleted.mp3"), 0ms);
    player->Expect(0ms);
    Await(Async::Delay(300ms, {}));  // there is no event to wait for
    EXPECT_EQ(failures, 0);
    player->Open(server.Url("/song.mp3"), 0ms);
    EXPECT_TRUE(Eventually(plays));
}

TEST(AudioPlayer, FindsTheSoundDeviceThatCameBack) {
    const Process process(ProcessRole::Background, LogIdentifier::TavuBackgroundAudioPlayer);
    const QTemporaryDir folder;
    const QString song = folder.filePath("song.mp3"), device = folder.filePath("device/sound.wav");
    QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "anoisesrc=d=9", song});
    const auto player = AudioPlayer::Make({{"ao", "pcm"}, {"ao-pcm-file", device.toUtf8()}});
    player->Open(QUrl::fromLocalFile(song), 0ms);
    ASSERT_TRUE(Eventually([&] { return player->Status().position > 0ms; })) << "it plays without one";
    player->Pause();
    EXPECT_TRUE(QDir(folder.path()).mkdir("device"));
    player->Play();
    EXPECT_TRUE(Eventually([&] { return QFileInfo(device).size() > 10'000; }));
}

/// The server sends a converted song without a length, a little faster than it is played.
struct ConvertedMusicTest : AudioPlayerBackgroundTaskTest {
    ConvertedMusicTest() {
        process.preferences->MusicTranscodeBitrate.Set(64);
        server.Instruct("transcoder?speed=8");
    }
    ~ConvertedMusicTest() override { process.preferences->MusicTranscodeBitrate.Reset(); }

    std::vector<HttpRequest> Conversions() { return server.Log("/music/:/transcode/universal/start"); }
    bool PlaysFrom(std::chrono::seconds position) {
        return Eventually([&] {
            const BackgroundMediaPlayer& player = window->Player();
            return player.State() == State::Playing && player.Position() > position &&
                   player.Position() < position + 5s;
        });
    }
};

TEST_F(ConvertedMusicTest, CanBeSoughtAsAWhole) {
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    auto definition = Define(*queue, 0);
    definition.playProgress = 60s;
    EXPECT_TRUE(Send<PlaylistPlay>(definition));
    ASSERT_TRUE(PlaysFrom(60s)) << "as after a restart";
    BackgroundMediaPlayer& player = window->Player();
    EXPECT_EQ(player.Duration(), tracks[0]->Duration());

    player.SetPosition(150s);
    EXPECT_TRUE(PlaysFrom(150s)) << "this had not arrived";
    player.Pause();
    ASSERT_TRUE(Eventually([&] { return player.State() == State::Paused; }));
    player.SetPosition(10s);
    EXPECT_TRUE(Eventually([&] { return Conversions().size() == 3; }));
    EXPECT_EQ(player.State(), State::Paused);
    player.Play();
    EXPECT_TRUE(PlaysFrom(10s));
    EXPECT_TRUE(Eventually([&] { return player.Position() > 12s; }));
    player.SetPosition(11s);
    EXPECT_TRUE(PlaysFrom(11s));
    EXPECT_EQ(Conversions().size(), 3u) << "this has arrived";
    EXPECT_EQ(player.Duration(), tracks[0]->Duration());

    player.SetPosition(tracks[0]->Duration() - 3s);
    EXPECT_TRUE(Plays(*tracks[1]));
    EXPECT_EQ(player.Duration(), tracks[1]->Duration());
    EXPECT_TRUE(Told<AudioNews::SkippedTracks>().empty());
}

TEST_F(ConvertedMusicTest, GoesOnAfterALostConnectionAndEndsEarlierThanItsServerSaid) {
    const auto queue = MakeQueue("Night Bus");
    const auto& tracks = queue->Children();
    server.Disturb("/music/:/transcode/universal/start", [answers = std::make_shared<int>()](HttpAnswer& answer) {
        if (++*answers <= 2) answer.cutAfter = *answers == 1 ? 24'000 : 0;
    });
    EXPECT_TRUE(Send<PlaylistPlay>(Define(*queue, 0)));
    EXPECT_TRUE(Plays(*tracks[1]));
    EXPECT_TRUE(Told<AudioNews::SkippedTracks>().empty());
    const auto conversions = Conversions();
    ASSERT_EQ(conversions.size(), 3u);
    EXPECT_TRUE(conversions[1].target.contains("&offset=")) << "it was opened again where it was cut off";
}

TEST(AudioPlayer, TellsTheLengthOfAnEndlessStreamOnceASecond) {
    const Process process(ProcessRole::Background, LogIdentifier::TavuBackgroundAudioPlayer);
    const QTemporaryDir folder;
    const QString song = folder.filePath("radio.mp3");
    QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "anoisesrc=d=2", "-write_xing", "0", song});
    HttpServer server;
    server.On("/radio", {.headers = {{"Content-Type", "audio/mpeg"}}, .file = song, .isEndless = true});
    const auto player = AudioPlayer::Make({{"ao", "null"}});
    player->Open(server.Url("/radio"), 0ms);
    ASSERT_TRUE(Eventually([&] { return player->Status().position > 0ms && player->Status().duration > 0ms; }));
    const auto before = player->Status();
    int news = 0;
    QObject::connect(player.get(), &AudioPlayer::statusChanged, [&] { ++news; });
    ASSERT_TRUE(Eventually([&] { return player->Status().position > before.position + 1s; }));
    EXPECT_GT(player->Status().duration, before.duration) << "else this tests nothing";
    EXPECT_GE(news, 1);
    EXPECT_LE(news, 2);
}

TEST(AudioLink, HearsTheLastWordsOfAWindowThatCloses) {
    int heard = 0;
    for (int round = 1; round <= 100; ++round) {
        std::array<int, 2> ends{};
        ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends.data()), 0);
        auto* socket = new QLocalSocket;
        ASSERT_TRUE(socket->setSocketDescriptor(ends[0]));
        AudioLink player(socket);
        QObject::connect(&player, &AudioLink::endRequested, [&] { ++heard; });
        const std::jthread window([end = ends[1]] {
            EXPECT_EQ(write(end, orderToEnd.data(), orderToEnd.size()), 14);
            close(end);
        });
        for (int news = 0; news < 100; ++news) player.Send(AudioPlayerStatus{.state = State::Playing});
        EXPECT_TRUE(Eventually([&] { return !player.IsOpen(); }));
        ASSERT_EQ(heard, round);
    }
}

TEST_F(AudioPlayerBackgroundTaskTest, EndsForAWindowOfAnotherVersion) {
    const auto queue = MakeQueue("Night Bus");
    auto definition = Define(*queue, 1);
    definition.playProgress = 20s;
    EXPECT_TRUE(Send<PlaylistPlay>(definition));
    ASSERT_TRUE(Plays(*queue->Children()[1]));
    QLocalSocket other;
    other.connectToServer(AudioLink::Address());
    other.write(orderToEnd.data(), qint64(orderToEnd.size()));
    Await(run);
    EXPECT_TRUE(Eventually([&] { return other.state() == QLocalSocket::UnconnectedState; }));
    EXPECT_GE(process.preferences->MusicPlayQueueSelectedItemProgress(), 20s) << "where the next player goes on";
}

TEST_F(AudioPlayerBackgroundTaskTest, TakesThePlaceOfAPlayerOfAnotherVersion) {
    QLocalServer before;
    ASSERT_TRUE(before.listen(AudioLink::Address(0)));
    QByteArray heard;
    QObject::connect(&before, &QLocalServer::newConnection, [&] {
        QLocalSocket* window = before.nextPendingConnection();
        QObject::connect(window, &QLocalSocket::readyRead, [&heard, window] {
            heard += window->readAll();
            window->disconnectFromServer();
        });
    });
    Await(AudioLink::EndOtherVersionsAsync({}));
    EXPECT_EQ(heard.toStdString(), orderToEnd);
    EXPECT_TRUE(Await(window->EnsureBackgroundMediaPlayerIsSetupAsync())) << "the present one stays";
}

}  // namespace
