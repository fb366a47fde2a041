#include "SyncTest.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/Library/ItemActions.h>
#include <Foundation/Library/StreamSelection.h>
#include <Foundation/LocalServer/HttpSecondaryServerRequestHandler.h>
#include <Foundation/OtherPlayers/HttpTimelineRequestHandler.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Listener/HttpListener.h>
#include <Net/Model/ItemQueries.h>
#include <StandIn/Library.h>
#include <Support/FullDisk.h>

#include <fmt/chrono.h>

using namespace TavuNet;
using namespace Tavu;
using namespace std::chrono_literals;

/// Jane has synced a film.
class SyncedItemsTest : public SyncTest {
protected:
    SyncedItemsTest() {
        SetSelfServerPort(listener.Port());
        process->serverManager->UpdateSelfServer();
        process->preferences->SyncWhenItemsReadyOnServer.Set(false);
        process->preferences->ActAsSecondaryServer.Set(false);
        process->preferences->ShowLocalMedia.Set(false);
        Await(process->localDatabase.RunAsync([](auto& database) { database.Run("DELETE FROM LocalViewState"); }));
        process->viewStates->Follow(*runs);

        film = Films()->Children().front();
        TakeFilmAlong();
    }
    ~SyncedItemsTest() override {
        runs.reset();
        SetSelfServerPort(std::nullopt);
    }

    void TakeFilmAlong() const {
        TavuSyncItem syncItem{.title = "Film", .metadataType = TavuSyncItemMetadataType::Movie};
        syncItem.serverId = attic.Identifier();
        syncItem.location = TavuSyncLocation::FromUri("library://7/item/" + EscapeDataString(film->Address()));
        Await(lists.AddOrUpdateSyncItemAsync(syncItem));
        Sync();
    }
    std::shared_ptr<TavuContainer> Films() const {
        return Await(TavuClient::FromServer(attic.Identifier())->GetContainerAsync("/library/sections/1/all"));
    }
    void Sync() const {
        runs->StartSync();
        EXPECT_TRUE(Eventually([&] { return !runs->IsBusy(); }));
    }
    std::shared_ptr<TavuItem> Copy() const { return Await(GetLocallySyncedItemAsync(film)); }
    std::shared_ptr<TavuContainer> Browse(const QString& path) const {
        return Await(TavuClient::FromSelf()->GetContainerAsync(path));
    }
    int Ask(const QString& path, const HeaderTable& headers = {}) const {
        const QUrl url = ParseAddress(QStringLiteral("http://127.0.0.1:%1%2").arg(listener.Port()).arg(path));
        return Await(TavuHttpClient().SendAsync({.url = url, .headers = headers}))->StatusCode();
    }

    /// Makes the server unavailable, or available again.
    void Reach(ConnectionState state) const {
        process->serverManager->FindServer(attic.Identifier())->ActiveConnection()->SetConnectionState(state);
    }
    void Play(std::chrono::milliseconds position) const {
        TimelineData timeline;
        timeline.ratingKey = film->Get("ratingKey");
        timeline.playState = TimelineState::Stopped;
        timeline.position = position;
        timeline.duration = film->Duration();
        EXPECT_TRUE(
            Await(process->viewStates->SendTimelineAsync(Copy(), timeline, LocalViewStateManager::ServerKnows::No)));
    }
    void Mark(bool isWatched) const {
        EXPECT_TRUE(
            Await(process->viewStates->SetItemWatchedAsync(Copy(), isWatched, LocalViewStateManager::ServerKnows::No)));
    }
    /// The view states that the server has received since the last call, once none is left to upload.
    std::vector<QByteArray> Heard() {
        const auto isOver = [&] {
            const auto states = Await(process->localDatabase.GetLocalViewStatesAsync());
            return std::ranges::none_of(states, &LocalViewState::isDirty) &&
                   std::ranges::none_of(states, &LocalViewState::areStreamsDirty);
        };
        EXPECT_TRUE(Eventually(isOver));
        std::vector<QByteArray> requests;
        for (const auto& request : attic.Log("/:/*")) requests.push_back(request.target);
        attic.ClearLog();
        return requests;
    }

    std::shared_ptr<SyncOperationManager> runs =
        Async::Make<SyncOperationManager>(*process->preferences, *process->serverManager, lists, storage);
    const HttpListener listener{{Async::Make<HttpTimelineRequestHandler>(),
                                 Async::Make<HttpSecondaryServerRequestHandler>(*process->preferences, storage)},
                                0};
    std::shared_ptr<TavuItem> film;
};

TEST_F(SyncedItemsTest, AreThereWithoutTheirServer) {
    const auto copy = Copy();
    ASSERT_TRUE(copy);
    EXPECT_TRUE(IsLocallySyncedItem(*copy) && copy->IsAccessible());
    EXPECT_EQ(copy->GetTitle(), film->GetTitle());
    EXPECT_NE(KeyOf(copy), KeyOf(film));
    EXPECT_EQ(OriginalKeyOf(*copy), KeyOf(film));
    EXPECT_EQ(Await(GetLocallySyncedItemAsync(copy)), copy);
    EXPECT_FALSE(attic.Log("/sync/*/*/system/bundle/media/flags/**").empty());
    EXPECT_FALSE(process->preferences->SyncLastSyncOperationResourceDownloadFailed())
        << "a missing badge is no failure";
    EXPECT_FALSE(Await(GetLocallySyncedItemAsync(Films()->Children().back())));

    const auto sections = Browse("/library/sections");
    ASSERT_EQ(sections->Children().size(), 1u);
    const auto films = Browse(sections->Children().front()->Address() + "/all");
    ASSERT_EQ(films->Children().size(), 1u);
    EXPECT_EQ(films->Children().front()->Address(), copy->Address());
    const QString file = copy->Media().front()->Parts().front()->Address();
    EXPECT_EQ(Ask(file, {{"Range", "bytes=100-199"}}), 206);

    EXPECT_TRUE(QFile::remove(storage.LocalPathToAbsoluteLocalPath(ServerPathToLocalPath(file))));
    EXPECT_FALSE(Copy()->IsAccessible());

    // The address of a channel item can be too long for a folder name.
    const QString clip = ChannelPathToServerPath(attic.Identifier(), "trailers", "/video/" + QString(300, 'x'));
    const QString folder = storage.LocalPathToAbsoluteLocalPath(ServerPathToLocalPath(clip));
    QDir().mkpath(QFileInfo(folder).path());
    ASSERT_TRUE(QDir().rename(storage.LocalPathToAbsoluteLocalPath(ServerPathToLocalPath(copy->Address())), folder));
    EXPECT_EQ(Await(GetSyncedContainerAsync(clip))->Children().size(), 1u);
}

TEST_F(SyncedItemsTest, OfferNoTrailerWhichHasNoCopy) {
    const auto films = Films();
    film = *std::ranges::find_if(films->Children(), [](const auto& each) { return each->Has("primaryExtraKey"); });
    TakeFilmAlong();
    ASSERT_TRUE(Copy());
    EXPECT_FALSE(Copy()->Has("primaryExtraKey"));
}

TEST_F(SyncedItemsTest, AreFoundByTheirTitlesWithoutTheirServer) {
    Reach(ConnectionState::Unavailable);
    const auto find = [&](const QString& text) {
        std::vector<ItemKey> found;
        const auto results = Browse(ToFullUrl("/search", {{"query", text}}));
        for (const auto& item : results->Children()) found.push_back(KeyOf(item));
        return found;
    };
    QFile file(storage.LocalPathToAbsoluteLocalPath(
        ServerPathToLocalPath(Copy()->Media().front()->Parts().front()->Address())));
    file.remove();
    EXPECT_EQ(find(film->GetTitle()), std::vector<ItemKey>()) << "it has yet to be downloaded";
    QDir().mkpath(QFileInfo(file).path());
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));

    QStringList words = film->GetTitle().toUpper().split(' ');
    std::ranges::reverse(words);
    EXPECT_EQ(find(words.join("  ")), std::vector{KeyOf(Copy())});
    EXPECT_EQ(find(words.front() + " elsewhere"), std::vector<ItemKey>());
    EXPECT_EQ(find(" "), std::vector<ItemKey>());

    Play(1min);
    const auto found = Browse(ToFullUrl("/search", {{"query", film->GetTitle()}}));
    EXPECT_EQ(GetActualViewOffset(*found->Children().front()), 1min) << "since the last sync run";
}

TEST_F(SyncedItemsTest, MayComeFromAChannel) {
    const auto clips = Await(TavuClient::FromServer(attic.Identifier())->GetContainerAsync("/channels/harbour"));
    const QString channel = clips->Get("identifier");
    const auto placeOf = [&](int clip) {
        return ChannelPathToServerPath(attic.Identifier(), channel, clips->Children()[std::size_t(clip)]->Address());
    };
    const auto list = [&](int first, int last) {
        QString text = "<MediaContainer identifier='" + channel + "'>";
        for (int clip = first; clip <= last; ++clip)
            text += QStringLiteral(
                        "<Video type='clip' title='Clip %1' key='%2'><Media><Part key='%2/clip.mkv' size='5' "
                        "transcodeState='transcoded' syncId='%1' syncItemId='%3'/></Media></Video>")
                        .arg(QString::number(clip), placeOf(clip), QString::number(lists.SyncItems().front().id));
        return HttpAnswer::Xml((text + "</MediaContainer>").toUtf8());
    };
    attic.On("GET /sync/*/*", list(0, 1));
    for (const int clip : {0, 1}) attic.On("GET " + placeOf(clip), list(clip, clip));
    attic.On("GET /sync/*/*/channels/*/key/*/clip.mkv", HttpAnswer{.body = "Ahoy!"});
    Sync();
    for (const int clip : {0, 1}) {
        const auto copy = Await(GetLocallySyncedItemAsync(clips->Children()[std::size_t(clip)]));
        ASSERT_TRUE(copy) << clip;
        EXPECT_TRUE(copy->IsAccessible()) << clip;
        EXPECT_EQ(Ask(copy->Address()), 200);
        EXPECT_EQ(Ask(copy->Media().front()->Parts().front()->Address()), 200);
    }
}

TEST_F(SyncedItemsTest, AreForTheirOwnerAndWhomHeServes) {
    const QString path = Copy()->Address();
    EXPECT_EQ(Ask(path), 200);
    EXPECT_EQ(Ask(path, {{"Origin", "http://evil.example"}}), 403);
    EXPECT_EQ(Ask("/:/timeline?key=" + path + "&time=1", {{"Origin", "http://evil.example"}}), 403);

    SignIn("mia", "rabbit");
    EXPECT_FALSE(Copy());
    EXPECT_EQ(Ask(path), 403);
    SignIn("jane", "harbour");
    process->preferences->ShowLocalMedia.Set(true);
    SignIn("mia", "rabbit");
    EXPECT_EQ(Ask(path), 404);
    EXPECT_TRUE(Browse("/library/sections")->Children().empty());

    SignIn("jane", "harbour");
    process->preferences->ShowLocalMedia.Set(false);
    Await(storage.DeleteAllContentAsync());
    EXPECT_EQ(Ask("/library/sections"), 200) << "the film is still on the sync list";
}

TEST_F(SyncedItemsTest, TellTheirServerOnceWhatWasWatchedWithoutIt) {
    Reach(ConnectionState::Unavailable);
    attic.ClearLog();
    Play(10min);
    EXPECT_EQ(Copy()->ViewOffset(), 10min);
    Mark(true);
    Play(13s);  // only a look into it, so it is not begun again
    EXPECT_EQ(Copy()->ViewOffset(), 0min);
    EXPECT_EQ(Copy()->ViewCount(), film->ViewCount() + 1);
    const auto page = Films();
    Await(ApplyDirtyViewStateAsync(page));
    EXPECT_EQ(page->Children().front()->ViewCount(), film->ViewCount() + 1) << "the server does not count it yet";
    attic.ClearLog();

    Reach(ConnectionState::Available);
    const QByteArray key = film->Get("ratingKey").toUtf8();
    EXPECT_EQ(Heard(), std::vector<QByteArray>{"/:/scrobble?key=" + key + "&identifier=com.tavuapp.plugins.library"});

    Reach(ConnectionState::Unavailable);
    Play(20min);
    Reach(ConnectionState::Available);
    const auto heard = Heard();
    ASSERT_EQ(heard.size(), 1u) << "the first view was uploaded before";
    EXPECT_TRUE(heard.front().startsWith("/:/timeline?offline=1&")) << heard.front().constData();

    Sync();
    EXPECT_TRUE(Eventually([&] { return Await(process->localDatabase.GetLocalViewStatesAsync()).isEmpty(); }));
    EXPECT_EQ(Copy()->ViewOffset(), 20min) << "now from the metadata of the copy";
}

TEST_F(SyncedItemsTest, TellTheirServerWhichStreamsWereChosenWithoutIt) {
    const auto subtitles = [](const TavuItem& item) {
        return GetSelectedStreamId(*item.Media().front(), TavuStreamType::Subtitle);
    };
    const auto copy = Copy();
    const auto& streams = copy->Media().front()->Parts().front()->Streams();
    const auto isOther = [&](const auto& stream) {
        return stream->Type() == TavuStreamType::Subtitle && stream->Id() != subtitles(*copy);
    };
    const auto other = std::ranges::find_if(streams, isOther);
    ASSERT_NE(other, streams.end());
    const int chosen = (*other)->Id();
    const auto original = [&] {
        return Await(TavuClient::FromServer(attic.Identifier())->GetContainerAsync(film->Address()))->Children()[0];
    };
    ASSERT_NE(subtitles(*original()), chosen);

    Reach(ConnectionState::Unavailable);
    attic.ClearLog();
    Await(ChooseStreamAsync(copy, copy->Media().front(), TavuStreamType::Subtitle, chosen));
    EXPECT_EQ(subtitles(*Copy()), chosen) << "the choice is kept";
    EXPECT_EQ(Copy()->ViewOffset(), film->ViewOffset()) << "nobody has watched it";

    Reach(ConnectionState::Available);
    EXPECT_TRUE(Eventually([&] { return subtitles(*original()) == chosen; }));
    EXPECT_TRUE(Heard().empty()) << "only the choice of streams is uploaded";
    Sync();
    EXPECT_TRUE(Eventually([&] { return Await(process->localDatabase.GetLocalViewStatesAsync()).isEmpty(); }));
    EXPECT_EQ(subtitles(*Copy()), chosen) << "now from the metadata of the copy";
}

TEST_F(SyncedItemsTest, CountTheEpisodesThatAreLeft) {
    const auto shows =
        Await(TavuClient::FromServer(attic.Identifier())->GetContainerAsync("/library/sections/2/all"))->Children();
    const auto show = *std::ranges::find(shows, "Night Tram", &TavuItem::GetTitle);
    TavuSyncItem syncItem{.title = "Show", .metadataType = TavuSyncItemMetadataType::Episode, .unwatched = true};
    syncItem.SetLimit(SyncItemLimit{.count = 1});
    syncItem.serverId = attic.Identifier();
    syncItem.location = TavuSyncLocation::FromUri("library://7/directory/" + EscapeDataString(show->Address()));
    Await(lists.AddOrUpdateSyncItemAsync(syncItem));
    Sync();
    Reach(ConnectionState::Unavailable);

    const QString seasonsPath = OriginalServerPathToServerPath(attic.Identifier(), show->Address());
    const auto countSeen = [&] { return Browse(seasonsPath)->Children().front()->Get<int>("viewedLeafCount"); };
    const int before = countSeen();
    EXPECT_EQ(Browse(seasonsPath)->Children().front()->Get<int>("leafCount"), 1) << "the others are not here";
    film = Browse(Browse(seasonsPath)->Children().front()->Address())->Children().front();
    ASSERT_EQ(film->ViewCount(), 0);
    Mark(true);
    Mark(true);
    EXPECT_EQ(countSeen(), before + 1);
    Mark(false);
    EXPECT_EQ(countSeen(), before);
}

TEST_F(SyncedItemsTest, KeepWhatTheirServerDidNotAnswerTo) {
    attic.Disturb("/:/*", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Reach(ConnectionState::Unavailable);
    Play(10min);
    Reach(ConnectionState::Available);
    EXPECT_TRUE(Eventually([&] { return !attic.Log("/:/timeline").empty(); }));
    Async::Home::Settle();
    Reach(ConnectionState::Unavailable);
    attic.EndDisturbances();
    attic.ClearLog();
    Reach(ConnectionState::Available);
    EXPECT_EQ(Heard().size(), 1u);
}

TEST_F(SyncedItemsTest, KeepTheirPlaceWhenTheirFileFails) {
    Reach(ConnectionState::Unavailable);
    Play(10min);
    TimelineData failure;
    failure.ratingKey = film->Get("ratingKey");
    failure.playState = TimelineState::Error;
    Await(process->viewStates->SendTimelineAsync(Copy(), failure, LocalViewStateManager::ServerKnows::No));
    EXPECT_EQ(Copy()->ViewOffset(), 10min);
}

TEST_F(SyncedItemsTest, AreNotShownAsWatchedWhenNobodyCouldRememberIt) {
    const auto copy = Copy();
    bool isShown = false;
    QObject context;
    QObject::connect(EventManager::Current(), &EventManager::itemWatched, &context, [&] { isShown = true; });
    {
        const FullDisk disk;
        EXPECT_THROW(Await(SetItemWatchedAsync(copy, true)), TavuException);
        EXPECT_FALSE(isShown);
    }
    Await(SetItemWatchedAsync(copy, true));
    EXPECT_TRUE(isShown);
}

TEST_F(SyncedItemsTest, AreTakenAlongWhereThatIsAllowed) {
    const auto server = process->serverManager->FindServer(attic.Identifier());
    const auto status = [&](auto change) {
        const auto item = Films()->Children().front();
        change(*item);
        process->serverManager->Publish();
        return GetSyncableStatusFor(*item);
    };
    const auto nothing = [](TavuItem&) {};
    using enum SyncableStatus;
    server->capabilities = {};
    EXPECT_EQ(status(nothing), ServerTavuAccountSignInRequired);
    server->capabilities = ConnectionCapability::IsSignedIntoMyTavu;
    server->ActiveConnection()->ownership = ConnectionOwnership::Shared;
    EXPECT_EQ(status(nothing), SharedSectionSyncNotAllowed);
    EXPECT_TRUE(IsSyncFunctionalityVisible(*film));
    server->ActiveConnection()->ownership = ConnectionOwnership::Owned;
    server->librarySectionInfo = {{.allowSync = false, .uuid = film->LibrarySectionUuid()}};
    EXPECT_EQ(status(nothing), HomeUserNotAllowed);
    server->librarySectionInfo.front().allowSync = true;
    EXPECT_EQ(status(nothing), Syncable);
    EXPECT_EQ(status([](TavuItem& item) { item.Set("recommender", "tom"); }), ContentSourceNotSupported);
    EXPECT_EQ(status([](TavuItem& item) { item.containerProperties.Delete("allowSync"); }), ContentNotSyncable);
    EXPECT_EQ(GetSyncableStatusFor(*Copy()), Syncable);
    SignIn("mia", "rabbit");
    EXPECT_EQ(GetSyncableStatusFor(*film), UserIsNotOwner);
}

struct Clocked {
    Async::ManualClock clock;
};

/// Jane has marked her copies as watched while their server was away.
class OfflineMarks : Clocked, public SyncedItemsTest {
protected:
    using Clocked::clock;

    /// Signs in, and finds the server.
    void Come(const QString& user, const QString& password) const {
        SignIn(user, password);
        FindServer();
        process->serverManager->FindServer(attic.Identifier())->ActiveConnection()->accessToken = user;
        Reach(ConnectionState::Unavailable);
        Reach(ConnectionState::Available);
    }
    /// Lets 10 s pass, but no faster than requests do, or they would all come too late.
    void Wait() {
        clock.Advance(10s);
        Await(TavuHttpClient{}.SendAsync({.url = attic.Url("/identity")}));
        Async::Home::Settle();
    }
    std::vector<HttpRequest> Marks() const { return attic.Log("/:/scrobble"); }
    /// Whether the server gets so many, with those that are sent again and again while it fails.
    bool Hears(std::size_t count) {
        const bool isAll = Eventually([&] {
            clock.Advance(100ms);
            return Marks().size() >= count;
        });
        Async::Home::Settle();
        return isAll && Marks().size() == count;
    }
    bool AreMarksWaiting() const {
        return std::ranges::any_of(Await(process->localDatabase.GetLocalViewStatesAsync()), &LocalViewState::isDirty);
    }
    /// Whether the page of the film shows views that its server does not count yet.
    bool AreMarksShown() const {
        const auto page = Films();
        const int counted = page->Children().front()->ViewCount();
        Await(ApplyDirtyViewStateAsync(page));
        return page->Children().front()->ViewCount() > counted;
    }
};

TEST_F(OfflineMarks, WaitForTheirServerAndTheirUser) {
    enum Meanwhile { Nothing, MiaComes, FilmIsDeleted, FilmIsDeletedAndMiaComes };
    const struct {
        int answer;  ///< of the server when it is back
        bool isDecision;
        Meanwhile meanwhile = Nothing;
    } rows[] = {
        {200, true},
        {503, false},
        {500, false},
        {429, false},
        {401, false},
        {403, true},
        {404, true},
        {200, true, MiaComes},
        {503, false, FilmIsDeleted},
        {200, true, FilmIsDeletedAndMiaComes},
    };
    Come("jane", "harbour");
    for (const auto& [answer, isDecision, meanwhile] : rows) {
        SCOPED_TRACE(testing::Message() << answer << ", " << meanwhile);
        if (!lists.HasSyncItems()) TakeFilmAlong();
        Reach(ConnectionState::Unavailable);
        Mark(true);
        attic.ClearLog();
        if (meanwhile >= FilmIsDeleted) Await(lists.DeleteSyncItemAsync(lists.SyncItems().front()));
        if (meanwhile == MiaComes || meanwhile == FilmIsDeletedAndMiaComes) {
            Come("mia", "rabbit");
            Async::Home::Settle();
            EXPECT_TRUE(Marks().empty()) << "she has not watched it";
            EXPECT_FALSE(AreMarksShown());
        }

        attic.Disturb("/:/scrobble", [answer](HttpAnswer& mark) { mark.status = answer; });
        Come("jane", "harbour");
        const std::size_t attempts = answer == 200 ? 1 : 4;
        // On a busy machine the turned clock may overtake an answer. Then the server is asked once more.
        EXPECT_TRUE(Hears(attempts) || !isDecision);
        EXPECT_TRUE(Eventually([&] { return AreMarksWaiting() != isDecision; }));
        EXPECT_EQ(AreMarksShown(), !isDecision);
        attic.EndDisturbances();
        EXPECT_TRUE(Eventually([&] {
            Wait();
            return !AreMarksWaiting();
        }));
        if (isDecision) EXPECT_EQ(Marks().size(), attempts);
        else EXPECT_GT(Marks().size(), attempts);
        for (const auto& mark : Marks()) EXPECT_TRUE(mark.head.contains("jane")) << mark.head.constData();
    }
}

TEST_F(OfflineMarks, AreKeptForFilmsWithoutCopies) {
    Come("jane", "harbour");
    film = Films()->Children().back();
    ASSERT_FALSE(Copy());
    const QString key = film->Get("ratingKey");
    const auto comesTrue = [this](auto condition) {
        return Eventually([&] {
            clock.Advance(100ms);  // between two attempts
            return condition();
        });
    };
    const auto watch = [&] {
        Reach(ConnectionState::Unavailable);
        attic.Disturb("/:/*", [](HttpAnswer& answer) { answer.hangsUp = true; });
        TimelineData timeline;
        timeline.ratingKey = key;
        timeline.position = 10min;
        EXPECT_TRUE(
            Await(process->viewStates->SendTimelineAsync(film, timeline, LocalViewStateManager::ServerKnows::No)));
        const auto mark = SetItemWatchedAsync(film, true);
        EXPECT_TRUE(comesTrue([&] { return mark.IsDone(); }));
        attic.EndDisturbances();
        attic.ClearLog();
    };
    const auto states = [this] { return Await(process->localDatabase.GetLocalViewStatesAsync()); };
    const auto isViewedBy = [&](const QByteArray& user) {
        return Eventually([&] { return Marks().size() == 1; }) && Marks().front().head.contains(user);
    };

    watch();
    ASSERT_EQ(states().size(), 1);
    const auto page = Films();
    const int counted = page->Children().back()->ViewCount();
    Await(ApplyDirtyViewStateAsync(page));
    EXPECT_EQ(page->Children().back()->ViewCount(), counted + 1);
    Come("mia", "rabbit");
    Async::Home::Settle();
    EXPECT_TRUE(Marks().empty());
    watch();
    EXPECT_EQ(states().size(), 2) << "each user has a state of the film";
    for (const auto& [user, password] : {std::pair("mia", "rabbit"), {"jane", "harbour"}}) {
        attic.ClearLog();
        Come(user, password);
        EXPECT_TRUE(isViewedBy(user));
    }
    EXPECT_TRUE(Eventually([&] { return states().isEmpty(); })) << "the server has them";

    watch();
    attic.Disturb("/:/scrobble", [](HttpAnswer& answer) { answer.status = 404; });
    Reach(ConnectionState::Available);
    EXPECT_TRUE(comesTrue([&] { return states().isEmpty(); })) << "the film was deleted";

    watch();
    clock.Advance(24h);
    const auto elsewhere = attic.Url("/:/timeline?state=stopped&time=1200000&ratingKey=" + key.toUtf8());
    EXPECT_EQ(Await(TavuHttpClient().SendAsync({.url = elsewhere}))->StatusCode(), 200);
    Reach(ConnectionState::Available);
    EXPECT_TRUE(Eventually([&] { return states().isEmpty(); }));
    EXPECT_TRUE(Marks().empty());
    EXPECT_EQ(Films()->Children().back()->ViewOffset(), 20min) << "the server has a newer position";

    // What the server hears itself replaces what was kept for it.
    Reach(ConnectionState::Unavailable);
    for (const auto serverKnows : {LocalViewStateManager::ServerKnows::No, LocalViewStateManager::ServerKnows::Yes}) {
        TimelineData timeline;
        timeline.ratingKey = key;
        timeline.position = 30min;
        Await(process->viewStates->SendTimelineAsync(film, timeline, serverKnows));
        EXPECT_EQ(states().isEmpty(), serverKnows == LocalViewStateManager::ServerKnows::Yes);
    }
}

/// Jane watches a part on the way, and another part at home.
TEST_F(OfflineMarks, GoOnWhereTheFilmWasWatchedLast) {
    Come("jane", "harbour");
    const QByteArray key = film->Get("ratingKey").toUtf8();
    const auto watchAtHome = [&](const QByteArray& change) {
        EXPECT_EQ(Await(TavuHttpClient().SendAsync({.url = attic.Url(change + key)}))->StatusCode(), 200);
    };
    for (const auto difference : {0min, 120min, -120min}) {
        SCOPED_TRACE(difference.count());
        attic.EndDisturbances();
        // The clock of the server.
        attic.Disturb("/identity", [&](HttpAnswer& answer) {
            const auto now = std::chrono::floor<std::chrono::seconds>(clock.Now() + difference);
            answer.headers.emplace_back("Date",
                                        QByteArray::fromStdString(fmt::format("{:%a, %d %b %Y %H:%M:%S} GMT", now)));
        });
        attic.Disturb("/library/metadata/" + key, [=](HttpAnswer& answer) {
            const QByteArray name = "lastViewedAt=\"";
            const auto begin = answer.body.indexOf(name) + name.size();
            const auto length = answer.body.indexOf('"', begin) - begin;
            const qint64 seconds = answer.body.mid(begin, length).toLongLong() + difference / 1s;
            answer.body.replace(begin, length, QByteArray::number(seconds));
        });

        watchAtHome("/:/timeline?state=stopped&time=1200000&ratingKey=");
        clock.Advance(10min);
        Reach(ConnectionState::Unavailable);
        Play(30min);
        clock.Advance(10min);
        Reach(ConnectionState::Available);
        Heard();
        EXPECT_EQ(Films()->Children().front()->ViewOffset(), 30min) << "it was watched on the way since";

        Reach(ConnectionState::Unavailable);
        Play(35min);
        clock.Advance(10min);
        watchAtHome("/:/timeline?state=stopped&time=2400000&ratingKey=");
        Reach(ConnectionState::Available);
        Heard();
        EXPECT_EQ(Films()->Children().front()->ViewOffset(), 40min) << "it was watched at home since";
        EXPECT_EQ(Copy()->ViewOffset(), 40min);

        Reach(ConnectionState::Unavailable);
        Play(45min);
        clock.Advance(10min);
        watchAtHome("/:/scrobble?key=");
        Reach(ConnectionState::Available);
        Heard();
        EXPECT_EQ(Films()->Children().front()->ViewOffset(), 0min) << "it was seen to its end";
        EXPECT_EQ(Copy()->ViewOffset(), 0min);
        EXPECT_GT(Copy()->ViewCount(), 0);
    }
}

TEST_F(OfflineMarks, ReachTheirServerInTheOrderInWhichTheyWereMade) {
    TavuSyncItem syncItem{.title = "Show", .metadataType = TavuSyncItemMetadataType::Episode, .unwatched = true};
    syncItem.SetLimit(SyncItemLimit{.count = 3});
    syncItem.serverId = attic.Identifier();
    const auto shows =
        Await(TavuClient::FromServer(attic.Identifier())->GetContainerAsync("/library/sections/2/all"))->Children();
    const QString show = (*std::ranges::find(shows, "Night Tram", &TavuItem::GetTitle))->Address();
    syncItem.location = TavuSyncLocation::FromUri("library://7/directory/" + EscapeDataString(show));
    Await(lists.AddOrUpdateSyncItemAsync(syncItem));
    Sync();
    Reach(ConnectionState::Unavailable);
    const auto seasons = Browse(OriginalServerPathToServerPath(attic.Identifier(), show));
    const auto episodes = Browse(seasons->Children().front()->Address())->Children();
    ASSERT_EQ(episodes.size(), 3u);
    QByteArrayList keys;
    for (const std::size_t i : {0, 1, 2, 0}) {  // the first one is watched again
        film = episodes[i];
        Mark(true);
        clock.Advance(1s);
        keys << film->Get("ratingKey").toUtf8();
    }
    keys.removeFirst();

    attic.ClearLog();
    const auto heard = [this] {
        QByteArrayList keys;
        for (const auto& mark : Marks())
            if (const QByteArray key = StandIn::Address(mark.target).Value("key"); !keys.contains(key)) keys << key;
        return keys;
    };
    attic.On("/:/scrobble", HttpAnswer{.status = 503});
    Reach(ConnectionState::Available);
    EXPECT_TRUE(Hears(4));
    EXPECT_EQ(heard(), keys.first(1)) << "the others wait behind it";

    attic.On("/:/scrobble", [broken = keys[1]](const HttpRequest& mark) {
        return HttpAnswer{.status = StandIn::Address(mark.target).Value("key") == broken ? 500 : 200};
    });
    attic.ClearLog();
    clock.Advance(1min);
    EXPECT_TRUE(Hears(1 + 4 + 1));
    EXPECT_EQ(heard(), keys) << "one that the server fails at holds up no other";

    Reach(ConnectionState::Unavailable);
    for (const bool isLong : {false, true}) {
        if (isLong)
            Await(process->localDatabase.RunAsync(
                [](auto& database) { database.Run("UPDATE LocalViewState SET UpdatedAt = UpdatedAt - 366 * 86400"); }));
        process->viewStates->Follow(*runs);  // as at the next start
        EXPECT_TRUE(Await(lists.TryRefreshAsync()));
        Async::Home::Settle();
        EXPECT_EQ(AreMarksWaiting(), !isLong) << "the server is gone for good";
    }
}

TEST_F(OfflineMarks, AreSentLessOftenToAServerThatNeverTakesThem) {
    Come("jane", "harbour");
    TakeFilmAlong();
    Reach(ConnectionState::Unavailable);
    Mark(true);
    attic.ClearLog();
    attic.On("/:/scrobble", HttpAnswer{.status = 500});
    Reach(ConnectionState::Available);
    const auto attempts = [&](std::chrono::minutes time) {
        const std::size_t before = Marks().size();
        for (auto passed = 0s; passed < time; passed += 10s) Wait();
        return Marks().size() - before;
    };
    EXPECT_GT(attempts(20min), 4u);
    const std::size_t perAttempt = 4;
    EXPECT_LE(attempts(60min), 6 * perAttempt);
    EXPECT_TRUE(AreMarksWaiting());
    attic.On("/:/scrobble", HttpAnswer());
    attempts(11min);
    EXPECT_FALSE(AreMarksWaiting());
}

TEST_F(OfflineMarks, AreSentSoonAfterAShortServerErrorThoughItWasTriedOften) {
    Come("jane", "harbour");
    TakeFilmAlong();
    Reach(ConnectionState::Unavailable);
    Mark(true);
    attic.On("/:/scrobble", HttpAnswer{.status = 500});
    for (int connections = 0; connections < 3; ++connections) {
        Reach(ConnectionState::Unavailable);
        attic.ClearLog();
        Reach(ConnectionState::Available);
        EXPECT_TRUE(Hears(4));
        Wait();
    }
    attic.On("/:/scrobble", HttpAnswer());
    auto waited = 0s;
    for (; AreMarksWaiting() && waited < 4min; waited += 10s) Wait();
    EXPECT_LT(waited, 2min) << "the first pause is a minute long, and the next ones are longer";
}
