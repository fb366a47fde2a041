#include <Foundation/Events/EventManager.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/PlayQueueEntries.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Servers/OpenServer.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Library/ItemDetails.h>
#include <Platform/Storage/Folders.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>
#include <Support/Containers.h>

#include <QRegularExpression>

using namespace Tavu;
using namespace TavuNet;

namespace {

using Queue = PlayQueueManager::Queue;
using Related = PlayQueueClient::Related;
using Place = PlayQueueClient::Place;

QStringList Titles(const TavuContainer& container) {
    QStringList titles;
    for (const auto& item : container.Children()) titles << item->GetTitle();
    return titles;
}
QStringList Titles(const Queue& queue) { return queue ? Titles(*queue->GetContainer()) : QStringList("none"); }
int IdAt(const Queue& queue, std::size_t place) {
    return queue->GetContainer()->Children().at(place)->Get<int>("playQueueItemID");
}
QString Selected(const Queue& queue) { return queue ? queue->SelectedItem()->GetTitle() : "none"; }

struct PlayQueueManagerTest : testing::Test {
    PlayQueueManagerTest() { SignIn(1); }

    /// Creates preferences and queues anew, as the next process does.
    void Restart() {
        queues.reset();
        preferences.reset();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        preferences = Async::Make<Preferences>(MediaResolution{1920, 1080});
        preferences->SetAccount(manager.MyTavuAccount());
        queues = Async::Make<ApplicationPlayQueueManager>(*preferences, manager);
    }
    void SignIn(qint64 id, bool isRestricted = false) {
        manager.SetMyTavuAccount({.accessToken = "token", .id = id, .isRestricted = isRestricted});
        preferences->SetAccount(manager.MyTavuAccount());
    }
    void Open(const HttpServer& opened) { Await(OpenServerAsync(opened.Url().toString(), {})); }

    /// A season of "The Varne Inquiry", as its page has it.
    std::shared_ptr<TavuContainer> Season(std::size_t index) {
        const auto client = TavuClient::FromPrimaryServer();
        const auto shows = Await(client->GetContainerAsync("/library/sections/2/all?type=2"));
        const auto isIt = [](const auto& show) { return show->GetTitle() == "The Varne Inquiry"; };
        const auto show = std::ranges::find_if(shows->Children(), isIt);
        const auto seasons = Await(client->GetContainerAsync((*show)->Address()));
        return Await(client->GetContainerAsync(seasons->Children().at(index)->Address()));
    }
    /// The titles in the server's queue, which may differ from ours.
    QStringList TitlesOnServer(const Queue& queue) {
        const PlayQueueClient client(TavuClient::FromPrimaryServer());
        return Titles(*Await(client.GetPlayQueueAsync(*queue->Id(), {}, Related::Exclude)));
    }
    Queue Play(std::shared_ptr<TavuContainer> container, std::size_t index) {
        const auto selected = container->Children().at(index);
        return Await(queues->CreatePlayQueueAsync({.container = container, .selectedItem = selected}));
    }

    /// Deletes the server's play queues, as a restart does: the next one has the id 1 again. This takes a real request
    /// instead of `Ask`, since only the server's thread may use the queues.
    void LoseQueues() { Await(TavuHttpClient().SendAsync({.url = server.Url("/instruct/lose-queues")}, {})); }
    /// Deletes the server's play queues, and creates another one that gets the id of `queue`. The ids of its entries
    /// depend on the length of `queueBefore`, which is created just before.
    void GiveToSomebodyElse(const PlayQueue& queue, const QString& queueBefore = {}) {
        const auto season = Season(0);
        const auto begin = [&](const QString& address) {
            return Await(PlayQueueClient(TavuClient::FromPrimaryServer())
                             .CreatePlayQueueAsync(
                                 {.mediaType = MediaType::Video,
                                  .content = {season->Get("librarySectionUUID"), address, MetadataType::Episode}}))
                ->Get<int>("playQueueID");
        };
        LoseQueues();
        if (!queueBefore.isEmpty()) begin(queueBefore);
        EXPECT_EQ(begin(season->address), queue.Id()) << "else this tests nothing";
    }

    StandIn::MediaServer server;
    EventManager events;
    TavuServerManager manager;
    std::shared_ptr<Preferences> preferences = Async::Make<Preferences>(MediaResolution{1920, 1080});
    std::shared_ptr<ApplicationPlayQueueManager> queues =
        Async::Make<ApplicationPlayQueueManager>(*preferences, manager);
};

}  // namespace

TEST_F(PlayQueueManagerTest, GoesOnAfterARestart) {
    Open(server);
    const auto season = Season(1);
    const Queue queue = Play(season, 2);
    EXPECT_EQ(Titles(queue), Titles(*season));
    EXPECT_EQ(Selected(queue), season->Children()[2]->GetTitle());
    queues->SetSelectedItem(MediaType::Video, IdAt(queue, 7));

    Restart();
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), nullptr);
    Await(queues->InitializeAsync());
    const Queue restored = queues->GetPlayQueue(MediaType::Video);
    EXPECT_EQ(restored->Id(), queue->Id());
    EXPECT_EQ(Selected(restored), season->Children().back()->GetTitle());
    EXPECT_EQ(server.Log("GET /playQueues/*").back().target,
              QStringLiteral("/playQueues/%1?center=%2&includeRelated=1").arg(*queue->Id()).arg(IdAt(queue, 7)));

    Await(queues->InitializeAsync());
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), restored) << "who signs in again goes on with what he plays";
}

TEST_F(PlayQueueManagerTest, LetsEditedMusicBeReplacedInTheNextRun) {
    Open(server);
    const auto client = TavuClient::FromPrimaryServer();
    const auto albums = Await(client->GetContainerAsync("/library/sections/3/all?type=9"));
    for (const auto& list : {Season(1), Await(client->GetContainerAsync(albums->Children().front()->Address()))}) {
        const Queue queue = Play(list, 0);
        EXPECT_TRUE(Await(queues->DeletePlayQueueItemAsync(queue, IdAt(queue, 1)))->HasBeenEdited());
    }
    Restart();
    Await(queues->InitializeAsync());
    EXPECT_TRUE(queues->GetPlayQueue(MediaType::Video)->HasBeenEdited());
    EXPECT_FALSE(queues->GetPlayQueue(MediaType::Music)->HasBeenEdited());
}

TEST_F(PlayQueueManagerTest, IsRestoredOnceHoweverManyAsk) {
    Open(server);
    const Queue queue = Play(Season(1), 0);
    Restart();
    std::atomic<bool> isFirst = true;
    server.Disturb("GET /playQueues/*", [&](HttpAnswer& answer) {
        if (isFirst.exchange(false)) answer.late = HttpAnswer::untilReleased;
    });
    const auto late = queues->RefreshPlayQueueAsync(MediaType::Video, Related::Include);
    ASSERT_TRUE(Eventually([&] { return !isFirst; }));
    const Queue restored = Await(queues->RefreshPlayQueueAsync(MediaType::Video, Related::Include));
    const Queue edited = Await(queues->DeletePlayQueueItemAsync(restored, IdAt(queue, 2)));
    server.Release();
    EXPECT_EQ(Await(late), edited);
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), edited);
}

TEST_F(PlayQueueManagerTest, BelongsToTheUserWhoPlaysIt) {
    Open(server);
    const auto mine = Season(1), his = Season(2);
    Play(mine, 0);

    SignIn(7, true);
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), nullptr);
    Await(queues->InitializeAsync());
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), nullptr);
    Open(server);
    Play(his, 0);

    SignIn(1);
    manager.RemoveServer(manager.FindServer(server.Identifier()));  // it is found some time after the switch
    const auto restoration = queues->InitializeAsync();
    Open(server);
    Await(restoration);
    EXPECT_EQ(Titles(queues->GetPlayQueue(MediaType::Video)), Titles(*mine));
    SignIn(2);
    Await(queues->InitializeAsync());
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), nullptr) << "not restricted either, but somebody else";
}

TEST_F(PlayQueueManagerTest, ChangesTheQueueOfTheServer) {
    Open(server);
    const Queue queue = Play(Season(1), 0);
    const QStringList titles = Titles(queue);
    EXPECT_FALSE(queue->HasBeenEdited());

    Queue edited = Await(queues->DeletePlayQueueItemAsync(queue, IdAt(queue, 2)));
    EXPECT_EQ(Titles(edited), QStringList(titles).filter(QRegularExpression("^(?!A Lamp in the Trees)")));
    EXPECT_EQ(Titles(edited), TitlesOnServer(queue));
    EXPECT_EQ(Titles(queue), titles) << "who shows the old queue still may";

    edited = Await(queues->MovePlayQueueItemAsync(edited, IdAt(edited, 4), IdAt(edited, 0)));
    EXPECT_EQ(Titles(edited).at(1), "Lowtown");
    EXPECT_EQ(edited->OriginatingContainerAddress(), QStringLiteral("/playQueues/%1").arg(*queue->Id()));

    const auto next = Season(2)->Children().at(0);
    edited = Await(queues->AddToPlayQueueAsync(edited, next, false, Place::Next));
    EXPECT_EQ(Titles(edited).at(1), "A Borrowed Coat");
    EXPECT_EQ(Titles(edited), TitlesOnServer(queue));
    EXPECT_TRUE(queues->CanAddToUpNext(Season(2), MediaType::Video));

    const Queue shuffled = Await(queues->ShufflePlayQueueAsync(edited, true));
    EXPECT_NE(Titles(shuffled), Titles(edited));
    EXPECT_EQ(Titles(shuffled), TitlesOnServer(queue));
    EXPECT_EQ(Selected(shuffled), titles.first());
    EXPECT_TRUE(shuffled->HasBeenEdited());
    EXPECT_FALSE(queues->CanAddToUpNext(Season(2), MediaType::Video));
    EXPECT_THROW(Await(queues->AddToPlayQueueAsync(shuffled, Season(2), false, Place::Next)), TavuException);

    for (const HttpAnswer& useless : {HttpAnswer{.status = 500}, HttpAnswer::Xml("<MediaContainer size=\"0\"/>")}) {
        server.Disturb("/playQueues/**", [=](HttpAnswer& answer) { answer = useless; });
        EXPECT_THROW(Await(queues->ShufflePlayQueueAsync(shuffled, false)), TavuException);
        EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), shuffled);
    }
    EXPECT_EQ(Await(queues->TryRefreshPlayQueueAsync(MediaType::Video, Related::Exclude)), shuffled);
}

TEST_F(PlayQueueManagerTest, DropsAnswersThatNobodyWaitsForAnyMore) {
    Open(server);
    const Queue queue = Play(Season(1), 0);
    server.Disturb("DELETE /**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto edit = queues->DeletePlayQueueItemAsync(queue, IdAt(queue, 2));
    const Queue other = Play(Season(2), 0);
    server.Release();
    EXPECT_EQ(Await(edit), other);
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), other);

    const auto season = Season(3);
    server.Disturb("POST /**", [](HttpAnswer& answer) { answer.late = std::chrono::milliseconds(300); });
    const auto creation = queues->CreatePlayQueueAsync({.container = season});
    SignIn(8, true);
    EXPECT_THROW(Await(creation), std::exception);
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), nullptr);
    EXPECT_EQ(preferences->VideoPlayQueueServerUuid(), "") << "the next start does not play it for him either";
}

TEST_F(PlayQueueManagerTest, PlaysChosenAlbumsOneAfterTheOther) {
    Open(server);
    const auto all = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/3/all?type=9"));
    const TavuContainer::Items chosen(all->Children().begin(), all->Children().begin() + 3);
    const Queue queue = Await(queues->CreatePlayQueueAsync(
        {.container = std::make_shared<TavuContainer>(*all, chosen), .createFromChildren = true}));
    QStringList albums;
    for (const auto& song : queue->GetContainer()->Children())
        if (const QString album = song->Get("parentTitle"); albums.isEmpty() || albums.back() != album) albums << album;
    EXPECT_EQ(albums.size(), 3) << albums.join(", ").toStdString();
}

TEST_F(PlayQueueManagerTest, PlaysChosenSongsOneDiscAfterTheOther) {
    Open(server);
    const auto client = TavuClient::FromPrimaryServer();
    const auto albums = Await(client->GetContainerAsync("/library/sections/3/all?type=9"));
    const auto album = *std::ranges::find(albums->Children(), "Low Tide Letters", &TavuItem::GetTitle);
    const auto songs = Await(client->GetContainerAsync(album->Address()));
    const Queue queue = Await(queues->CreatePlayQueueAsync({.container = songs, .createFromChildren = true}));
    EXPECT_EQ(Titles(queue), Titles(*songs));

    int requests = 0;
    server.Disturb("POST /playQueues", [&](HttpAnswer& answer) {
        if (++requests == 1) answer = {.status = 400};
    });
    const Queue mixed = Await(queues->CreatePlayQueueAsync({.container = songs, .createFromChildren = true}));
    EXPECT_EQ(Titles(mixed).size(), Titles(*songs).size()) << "from a server that does not know the discs";
}

TEST_F(PlayQueueManagerTest, TakesNoSongsForTheFilmsWhoseQueueTheServerHasLost) {
    Open(server);
    const Queue films = Play(Season(1), 0);
    LoseQueues();
    const auto songs = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/3/all?type=10"));
    ASSERT_EQ(Play(songs, 0)->Id(), films->Id());
    EXPECT_THROW(Await(queues->CenterPlayQueueAsync(MediaType::Video, IdAt(films, 0), Related::Include)),
                 TavuHttpException)
        << "like any lost queue, which is made anew";
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), films);

    Restart();
    Await(queues->InitializeAsync());
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), nullptr);
    EXPECT_TRUE(queues->GetPlayQueue(MediaType::Music));
}

TEST_F(PlayQueueManagerTest, GoesOnWithNothingThatSomebodyElseBeganSinceTheServerLostItsQueues) {
    Open(server);
    const auto season = Season(1);
    for (const QString& queueBefore :
         {season->Children()[0]->Address(), season->address, QString("/library/sections/1/all")}) {
        SCOPED_TRACE(queueBefore.toStdString());
        LoseQueues();
        Play(season, 0);
        const Queue queue = Play(season, 5);
        GiveToSomebodyElse(*queue, queueBefore);
        EXPECT_EQ(Await(queues->TryRefreshPlayQueueAsync(MediaType::Video, Related::Include)), queue);

        Restart();
        Await(queues->InitializeAsync());
        EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), nullptr) << "nor does the next start";
    }
}

TEST(PlayQueueEntries, AreThoseOfOneQueue) {
    const auto read = [](const QString& entries) {
        QByteArray items;
        for (const QString& entry : entries.split(',', Qt::SkipEmptyParts))
            items += "<Track playQueueItemID='" + entry.section(' ', 0, 0).toUtf8() + "' ratingKey='" +
                     entry.section(' ', 1).toUtf8() + "'/>";
        return ReadContainer("<MediaContainer>" + items + "</MediaContainer>")->Children();
    };
    const struct {
        const char *what, *known, *answer;
        bool isSame;
    } cases[] = {
        {"nothing has changed", "1 51,2 52", "1 51,2 52", true},
        {"one was deleted", "1 51,2 52,3 53", "1 51,3 53", true},
        {"all were deleted", "1 51,2 52", "", true},
        {"another order", "1 51,2 52,3 51", "3 51,2 52,1 51", true},
        {"the next part of a long one", "1 51,2 52,3 53", "3 53,4 54,5 55", true},
        {"nothing was known", "", "1 51", true},
        {"other numbers", "1 51,2 52", "3 51,4 52", false},
        {"some of the numbers", "1 51,2 52,3 53", "3 51,4 52,5 53", false},
        {"the same numbers", "1 51,2 52", "1 61,2 62", false},
        {"the same beginning", "1 51,2 52", "1 51,2 62", false},
    };
    for (const auto& [what, known, answer, isSame] : cases)
        EXPECT_EQ(IsSameQueue(ToEntries(read(known)), read(answer)), isSame) << what;
}

TEST_F(PlayQueueManagerTest, ChangesAQueueThatTheServerHasLostAndNotTheOneThatSomebodyElseHasBegun) {
    Open(server);
    Play(Season(1), 3);
    Restart();
    Await(queues->InitializeAsync());
    Queue queue = queues->GetPlayQueue(MediaType::Video);
    const auto more = Season(2);
    GiveToSomebodyElse(*queue);
    const QStringList his = TitlesOnServer(queue);
    EXPECT_THROW(Await(queues->AddToPlayQueueAsync(queue, more, false, Place::Next)), TavuHttpException);
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), queue);

    const QString selected = Selected(queue);
    QStringList titles = Titles(queue);
    queue = Await(queues->DeletePlayQueueItemAsync(queue, IdAt(queue, 1)));
    titles.removeAt(1);
    EXPECT_EQ(Titles(queue), titles);
    queue = Await(queues->ShufflePlayQueueAsync(queue, true));
    EXPECT_EQ(Titles(queue).front(), selected) << "everything else is still to come";
    queue = Await(queues->ShufflePlayQueueAsync(queue, false));
    EXPECT_EQ(Titles(queue), titles);
    queue = Await(queues->MovePlayQueueItemAsync(queue, IdAt(queue, 4), IdAt(queue, 0)));
    titles.move(4, 1);
    queue = Await(queues->MovePlayQueueItemAsync(queue, IdAt(queue, 2), {}));
    titles.move(2, 0);
    EXPECT_EQ(Titles(queue), titles);
    EXPECT_EQ(Selected(queue), selected);
    EXPECT_EQ(TitlesOnServer(queue), his);

    EXPECT_TRUE(Eventually([&] {  // it is written in the background
        Restart();
        Await(queues->InitializeAsync());
        return Titles(queues->GetPlayQueue(MediaType::Video)) == titles;
    }));
}

TEST_F(PlayQueueManagerTest, ForgetsADeletedFilmThoughTheServerFailsThen) {
    Open(server);
    const Queue queue = Play(Season(1), 2);
    const auto deleted = queue->SelectedItem(), next = queue->GetContainer()->Children()[3];
    server.Disturb("/playQueues/*", [](HttpAnswer& answer) { answer.status = 500; });
    emit events.itemDeleted(deleted);
    EXPECT_TRUE(Eventually([&] { return queues->GetPlayQueue(MediaType::Video)->ItemCount() == 7; }));
    EXPECT_FALSE(Titles(queues->GetPlayQueue(MediaType::Video)).contains(deleted->GetTitle()));
    EXPECT_TRUE(Eventually([&] { return Selected(queues->GetPlayQueue(MediaType::Video)) == next->GetTitle(); }));
}

TEST_F(PlayQueueManagerTest, AsksOnceForManyChangesWhetherTheServerHasTheQueue) {
    const Async::ManualClock clock;
    Open(server);
    Play(Season(1), 0);
    Restart();
    Await(queues->InitializeAsync());
    Queue queue = queues->GetPlayQueue(MediaType::Video);
    server.ClearLog();
    for (int i = 0; i < 3; ++i) queue = Await(queues->DeletePlayQueueItemAsync(queue, IdAt(queue, 1)));
    EXPECT_EQ(server.Log("GET /playQueues/*").size(), 1);
}

TEST_F(PlayQueueManagerTest, ForgetsWhatAnotherPlayerGoesOnWith) {
    Open(server);
    const Queue queue = Play(Season(1), 0);
    const auto container = std::make_shared<TavuContainer>(Attic{}.Client(), TavuItemType::PlayQueue, "/playQueues/1");
    container->CopyProperties(*queue->GetContainer());
    queues->ResetApplicationPlayQueueIfNecessary(PlayQueue(container, MediaType::Video, {}));
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), queue) << "another server's has the same number";
    queues->ResetApplicationPlayQueueIfNecessary(PlayQueue(queue->GetContainer(), MediaType::Video, {}));
    EXPECT_EQ(queues->GetPlayQueue(MediaType::Video), nullptr);
    EXPECT_EQ(preferences->VideoPlayQueueServerUuid(), "");
}

TEST_F(PlayQueueManagerTest, EditsPlaylists) {
    Open(server);
    const auto client = TavuClient::FromPrimaryServer();
    const auto playlists = Await(client->GetContainerAsync("/playlists/all"));
    const auto isPlain = [](const auto& playlist) { return !playlist->GetBoolean("smart"); };
    const auto playlist = *std::ranges::find_if(playlists->Children(), isPlain);
    const auto load = [&] { return Await(LoadPlaylistAsync(playlist, {})); };
    const auto entryAt = [](const Queue& list, std::size_t place) {
        return list->GetContainer()->Children().at(place)->Get<int>("playlistItemID");
    };

    const Queue played = Await(queues->CreatePlayQueueAsync({.playlist = playlist}));
    EXPECT_THROW(Await(queues->DeletePlaylistItemAsync(played, 1)), std::invalid_argument) << "no playlist any more";
    const Queue list = load();
    EXPECT_TRUE(list->IsPlaylist());
    EXPECT_EQ(list->Id(), playlist->MetadataId());
    Await(queues->MovePlaylistItemAsync(list, entryAt(list, 0), entryAt(list, 1)));
    EXPECT_EQ(entryAt(load(), 1), entryAt(list, 0));
    Await(queues->DeletePlaylistItemAsync(list, entryAt(list, 0)));
    EXPECT_EQ(load()->ItemCount(), list->ItemCount() - 1);

    QString asked;
    const auto ask = [&](bool answer) {
        return [&asked, answer](const QString&, const QString& question) {
            asked = question;
            return [](bool answer) -> Async::Task<bool> { co_return answer; }(answer);
        };
    };
    EXPECT_FALSE(Await(queues->DeletePlaylistAsync(playlist, ask(false))));
    EXPECT_EQ(asked, "Are you sure you want to delete " + playlist->GetTitle() + '?');
    EXPECT_TRUE(server.Log("DELETE /playlists/*").empty());
    EXPECT_TRUE(Await(queues->DeletePlaylistAsync(playlist, ask(true))));
    EXPECT_THROW(load(), TavuException);
    EXPECT_TRUE(Await(queues->DeletePlaylistAsync(playlist, ask(true)))) << "another device was faster";
}

TEST_F(PlayQueueManagerTest, BeginsWithTheEntryThatWasChosen) {
    Open(server);
    const auto client = TavuClient::FromPrimaryServer();
    const auto playlists = Await(client->GetContainerAsync("/playlists/all"));
    const auto playlist = *std::ranges::find(playlists->Children(), "Long winter", &TavuItem::GetTitle);
    const auto load = [&] { return Await(LoadPlaylistAsync(playlist, {}))->GetContainer()->Children(); };
    const QString films = Await(client->GetContainerAsync("/library/sections/1/all"))->Get("librarySectionUUID");
    Await(
        PlayQueueClient(client).AddToPlaylistAsync(*playlist, {films, load().front()->Address(), MetadataType::Movie}));
    const auto entries = load();
    ASSERT_EQ(entries.back()->GetTitle(), entries.front()->GetTitle());
    const Queue queue = Await(queues->CreatePlayQueueAsync({.selectedItem = entries.back(), .playlist = playlist}));
    EXPECT_EQ(queue->SelectedItem()->Get("playlistItemID"), entries.back()->Get("playlistItemID"));

    const auto season = Season(0);
    Await(client->DeleteAsync(season->Children().at(1)->Address()));  // by another device
    EXPECT_THROW(Play(season, 1), ItemGoneException);
    EXPECT_EQ(Selected(Play(season, 2)), season->Children().at(2)->GetTitle());
}

/// Checks the requests that create play queues.
TEST_F(PlayQueueManagerTest, SaysWhatIsWanted) {
    HttpServer asked({.address = "127.0.0.3"});
    asked.On("/", HttpAnswer::Xml("<MediaContainer machineIdentifier='asked' version='0.9.17.0'/>"));
    asked.On("POST /playQueues", HttpAnswer::Xml("<MediaContainer playQueueID='5'><Video key='/library/metadata/8' "
                                                 "playQueueItemID='11'/><Video key='/library/metadata/9' "
                                                 "playQueueItemID='12'/></MediaContainer>"));
    Open(asked);
    preferences->NumberOfCinemaTrailers.Set(2);
    const auto read = [](const char* viewGroup, const QByteArray& items, const char* address) {
        return ReadContainer(QByteArray("<MediaContainer identifier='com.tavuapp.plugins.library' librarySectionID='3' "
                                        "librarySectionUUID='u' viewGroup='") +
                                 viewGroup + "'>" + items + "</MediaContainer>",
                             address, TavuClient::FromPrimaryServer());
    };
    const QByteArray films =
        "<Video type='movie' key='/library/metadata/8' ratingKey='8'/>"
        "<Video type='movie' key='/library/metadata/9' ratingKey='9'/>";
    const auto movies = read("movie", films, "/library/sections/3/all");
    const auto album = read("track", "<Track key='/library/metadata/8'/>", "/library/metadata/7/children");
    const auto show = read("season", "<Directory type='season' key='/c'/>", "/library/metadata/12/children");
    const auto photos = read("", "<Video type='clip' key='/library/metadata/8'/><Photo key='/library/metadata/9'/>",
                             "/library/metadata/14/children");
    const auto nested = read("", "<Directory type='photoalbum' key='/c'/>", "/library/metadata/15/children");
    const auto begun = read("movie", "<Video type='movie' key='/m' viewOffset='5'/>", "/library/metadata/8");

    const auto recommended = ReadContainer(
        "<MediaContainer identifier='com.tavuapp.plugins.library'><Video type='movie' key='/library/metadata/8' "
        "ratingKey='8' librarySectionID='3' librarySectionUUID='u'/></MediaContainer>",
        "/hubs/sections/3", TavuClient::FromPrimaryServer());

    const QString video = "type=video&shuffle=0&continuous=0&uri=library%3A%2F%2Fu%2Fdirectory%2F%252Flibrary%252F";
    const QString photo =
        "type=&shuffle=0&continuous=0&uri=library%3A%2F%2Fu%2Fdirectory%2F%252Flibrary%252Fmetadata%252F";
    const struct {
        CreatePlayQueueParameters parameters;
        QString query;
    } cases[] = {
        {{.container = movies, .selectedItem = movies->Children()[0]},
         video + "sections%252F3%252Fall&extrasPrefixCount=2"},
        {{.container = movies, .selectedItem = movies->Children()[1]},
         video + "sections%252F3%252Fall&key=%2Flibrary%2Fmetadata%2F9"},  // with trailers the first film would play
        {{.container = movies, .selectedItem = movies->Children()[0], .directoryAddressToCreateFrom = "/library/new"},
         video + "new&key=%2Flibrary%2Fmetadata%2F8"},  // the film's place in that list is unknown
        {{.container = begun}, video + "metadata%252F8"},
        {{.container = show}, video + "sections%252F3%252Fall%253Fshow.id%253D12"},
        {{.container = show, .unwatched = true},
         video + "sections%252F3%252Fall%253Fshow.id%253D12%2526episode.unwatched%253D1%2526type%253D4"},
        {{.container = album, .shuffle = true},
         "type=audio&shuffle=1&continuous=0&uri=library%3A%2F%2Fu%2Fdirectory%2F%252Flibrary%252Fmetadata%252F7&"
         "includeRelated=1"},
        {{.container = photos, .selectedItem = photos->Children()[1]}, photo + "14&key=%2Flibrary%2Fmetadata%2F9"},
        {{.container = photos}, photo + "14"},
        {{.container = nested}, photo + "15"},
        {{.container = movies, .createFromChildren = true},
         "uri=library%3A%2F%2Fu%2Fdirectory%2F%252Flibrary%252Fsections%252F3%252Fall%253FsourceType%253D1%2526movie.id"
         "%253D8%25252C9%2526sort%253DtitleSort&type=video&shuffle=0&continuous=0"},
        {{.container = recommended, .createFromChildren = true},
         "uri=library%3A%2F%2Fu%2Fdirectory%2F%252Flibrary%252Fsections%252F3%252Fall%253FsourceType%253D1%2526movie.id"
         "%253D8%2526sort%253DtitleSort&type=video&shuffle=0&continuous=0"},
    };
    for (const auto& [parameters, query] : cases) {
        const Queue queue = Await(queues->CreatePlayQueueAsync(parameters));
        EXPECT_EQ(QString(asked.Log("POST /playQueues").back().target), "/playQueues?" + query);
    }

    const auto playlist =
        ReadItem("<Playlist title='Late' ratingKey='42' key='/playlists/42/items' playlistType='video'/>", {},
                 TavuClient::FromPrimaryServer());
    EXPECT_EQ(Await(queues->CreatePlayQueueAsync({.playlist = playlist}))->GetOrigin().sourcePlaylist, playlist);
    EXPECT_EQ(asked.Log().back().target, "/playQueues?type=video&shuffle=0&continuous=0&playlistID=42");

    asked.On("POST /playQueues", [](const HttpRequest& request) {
        const bool isUnwatched = request.target.contains("unwatched");
        return HttpAnswer::Xml(isUnwatched ? "<MediaContainer/>"
                                           : "<MediaContainer playQueueID='6'><Video/></MediaContainer>");
    });
    EXPECT_EQ(Await(queues->CreatePlayQueueAsync({.container = show, .unwatched = true}))->Id(), 6) << "all watched";
    asked.On("POST /playQueues", HttpAnswer::Xml("<MediaContainer/>"));
    EXPECT_THROW(Await(queues->CreatePlayQueueAsync({.container = show})), TavuException);
}

TEST_F(PlayQueueManagerTest, BeginsAShowWithTheNextEpisode) {
    HttpServer asked({.address = "127.0.0.3"});
    asked.On("/", HttpAnswer::Xml("<MediaContainer machineIdentifier='asked' version='0.9.17.0'/>"));
    Open(asked);
    const auto episode = [](int id, int season, const char* more = "") {
        return QByteArray(
                   "<Video type='episode' title='%1' key='/library/metadata/%1' playQueueItemID='%1' %2 "
                   "parentIndex='%3'/>")
            .replace("%1", QByteArray::number(id))
            .replace("%2", more)
            .replace("%3", QByteArray::number(season));
    };
    const auto show = ReadContainer(
        "<MediaContainer identifier='com.tavuapp.plugins.library' librarySectionID='3' librarySectionUUID='u' "
        "viewGroup='season'><Directory type='season' key='/c'/></MediaContainer>",
        "/library/metadata/12/children", TavuClient::FromPrimaryServer());
    const auto begin = [&](const QByteArray& episodes, const QByteArray& next) {
        asked.On("/library/metadata/12", HttpAnswer::Xml("<MediaContainer><Directory type='show' key='/c'>" + next +
                                                         "</Directory></MediaContainer>"));
        asked.On("POST /playQueues", HttpAnswer::Xml("<MediaContainer playQueueID='6' playQueueSelectedItemID='1'>" +
                                                     episodes + "</MediaContainer>"));
        return Selected(Await(queues->CreatePlayQueueAsync({.container = show, .unwatched = true})));
    };
    const QByteArray specials = episode(1, 0) + episode(2, 0), both = specials + episode(3, 1) + episode(4, 2);
    EXPECT_EQ(begin(both, "<OnDeck>" + episode(4, 2) + "</OnDeck>"), "4");
    EXPECT_TRUE(asked.Log("POST /playQueues").back().target.endsWith("&key=%2Flibrary%2Fmetadata%2F4"));
    EXPECT_EQ(begin(both, ""), "3") << "nobody begins with the specials";
    EXPECT_EQ(begin(specials, ""), "1") << "nothing else is left";
    EXPECT_EQ(begin(episode(1, 0, "viewOffset='9000'") + episode(3, 1), ""), "1") << "the user has begun it";
}

struct LocalPlayQueueTest : PlayQueueManagerTest {
    LocalPlayQueueTest() {
        old.On("/", HttpAnswer::Xml("<MediaContainer machineIdentifier='old' version='0.9.9.10'/>"));
        Open(old);
    }

    static QByteArray TracksXml(int count) {
        QByteArray text = "<MediaContainer identifier='com.tavuapp.plugins.library' viewGroup='track'>";
        for (int i = 1; i <= count; ++i) {
            const QByteArray id = QByteArray::number(i);
            text += "<Track ratingKey='" + id + "' key='/library/metadata/" + id + "' title='" + id +
                    "'><Media><Part key='/f'/></Media></Track>";
        }
        return text + "</MediaContainer>";
    }
    static std::shared_ptr<TavuContainer> Tracks(int count) {
        return ReadContainer(TracksXml(count), "/library/sections/4/all", TavuClient::FromPrimaryServer());
    }
    QString File() const { return Platform::DataFolder() + "/PlayQueues/1/MusicPlayQueue.xml"; }
    /// Waits until this version of the queue is on the disk, as a process does before it ends.
    bool IsOnDisk(const Queue& queue) const {
        const QByteArray version = "playQueueVersion=\"" + QByteArray::number(queue->Version().value()) + '"';
        return Eventually([&] {
            QFile file(File());
            return file.open(QIODevice::ReadOnly) && file.readAll().contains(version);
        });
    }
    Queue Restore() {
        Restart();
        manager.RemoveServer(manager.PrimaryServer());  // it is found some time after the start
        const auto restored = queues->RefreshPlayQueueAsync(MediaType::Music, Related::Include);
        Open(old);
        return Await(restored);
    }

    HttpServer old{{.address = "127.0.0.3"}};
};

TEST_F(LocalPlayQueueTest, LivesOnThisDeviceWhenTheServerIsTooOld) {
    const auto tracks = Tracks(2000);
    const Queue queue = Play(tracks, 4);
    EXPECT_TRUE(queue->IsLocal());
    EXPECT_EQ(queue->ItemCount(), 2000);
    EXPECT_FALSE(tracks->Children()[4]->Has("playQueueItemID")) << "others show these items";

    const Queue shuffled = Await(queues->ShufflePlayQueueAsync(queue, true));
    EXPECT_NE(Titles(shuffled), Titles(queue));
    EXPECT_EQ(Selected(shuffled), "5");
    EXPECT_EQ(Titles(shuffled).front(), "5") << "everything else is still to come";
    const Queue ordered = Await(queues->ShufflePlayQueueAsync(shuffled, false));
    EXPECT_EQ(Titles(ordered), Titles(queue));

    const Queue shorter = Await(queues->DeletePlayQueueItemAsync(ordered, 5));
    EXPECT_EQ(shorter->ItemCount(), 1999);
    EXPECT_EQ(Selected(shorter), "6") << "not the first one again";
    EXPECT_EQ(shorter->Version(), 4);
    EXPECT_THROW(Await(queues->AddToPlayQueueAsync(shorter, tracks, false, Place::Next)), TavuException);
    queues->SetSelectedItem(MediaType::Music, 1500);

    ASSERT_TRUE(IsOnDisk(shorter));
    const Queue restored = Restore();
    EXPECT_EQ(Titles(restored), Titles(shorter));
    EXPECT_EQ(Selected(restored), "1500");
    EXPECT_EQ(restored->Version(), 4);
    EXPECT_TRUE(old.Log("/playQueues/**").empty());
}

TEST_F(LocalPlayQueueTest, HasTheWholeListThatAPageShowsInWindows) {
    old.On("/library/sections/4/all", HttpAnswer::Xml(TracksXml(300)));
    const auto window = Tracks(60);
    window->Set("totalSize", 300);
    const auto track = Tracks(300)->Children().at(200);
    const Queue queue = Await(queues->CreatePlayQueueAsync({.container = window, .selectedItem = track}));
    EXPECT_EQ(queue->ItemCount(), 300);
    EXPECT_EQ(Selected(queue), "201");
}

TEST_F(LocalPlayQueueTest, HasTheSongsOfTheAlbumsThatALinkNames) {
    old.On("/library/metadata/9/children", HttpAnswer::Xml(TracksXml(3)));
    const auto albums = ReadContainer(
        "<MediaContainer identifier='com.tavuapp.plugins.library'>"
        "<Directory type='album' key='/library/metadata/9/children'/></MediaContainer>",
        "/library/metadata/8/children", TavuClient::FromPrimaryServer());
    const Queue queue = Play(albums, 0);
    EXPECT_EQ(Titles(queue), QStringList({"1", "2", "3"}));
    EXPECT_EQ(Selected(queue), "1");
    EXPECT_EQ(queue->OriginatingContainerAddress(), albums->address) << "where the audio process finds them, too";
}

TEST_F(LocalPlayQueueTest, BeginsWithASpecialOnlyWhenNothingElseIsLeft) {
    const auto begin = [&](const QByteArray& viewCount) {
        const auto episodes = ReadContainer(
            "<MediaContainer identifier='com.tavuapp.plugins.library'><Video type='episode' title='Outtakes' key='/1' "
            "parentIndex='0'/><Video type='episode' title='Pilot' key='/2' parentIndex='1' viewCount='" +
                viewCount + "'/></MediaContainer>",
            "/library/metadata/8/allLeaves", TavuClient::FromPrimaryServer());
        return Selected(Await(queues->CreatePlayQueueAsync({.container = episodes, .unwatched = true})));
    };
    EXPECT_EQ(begin("0"), "Pilot");
    EXPECT_EQ(begin("1"), "Outtakes");
}

TEST_F(LocalPlayQueueTest, IgnoresAFileThatIsOfNoUse) {
    const Queue queue = Play(Tracks(3), 0);
    ASSERT_TRUE(IsOnDisk(queue));
    EXPECT_EQ(Titles(Restore()), Titles(queue));

    QFile file(File());
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const QByteArray text = file.readAll();
    file.resize(text.size() / 2);
    file.close();
    EXPECT_EQ(Restore(), nullptr);

    preferences->MusicPlayQueueId.Set(*queue->Id() ^ 1);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text);
    file.close();
    EXPECT_EQ(Restore(), nullptr) << "not the last one";
    EXPECT_EQ(preferences->MusicPlayQueueServerUuid(), preferences->DeviceUuid());
}
