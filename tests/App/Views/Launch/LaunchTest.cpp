#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/Account/HomeUserSelection.h>
#include <App/Views/Shell/BlankPage.h>
#include <App/Views/Status/StatusPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/LaunchArguments.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <StandIn/AccountService.h>

#include <QUrlQuery>

using namespace Tavu;
using namespace std::chrono_literals;
using TavuNet::AccountChange;

/// Tavu is started with a link or a notification, for the first time or while it runs. The player pages are empty here.
class Launches : public WindowTest {
protected:
    void SetUp() override {
        const QUrl view("qrc:/qt/qml/Tavu/App/Views/Shell/BlankPage.qml");
        const auto make = [] { return Async::Make<BlankPage>(); };
        NavigationHelper::RegisterPage({"FilmPlayer", view, NavigationPage::VideoPlayerPage, make});
        NavigationHelper::RegisterPage({"TrackPlayer", view, NavigationPage::MusicPlayerPage, make});
        UseAccountService(service);
        Start();
    }

    /// Opens the shell with the home page of the server.
    void Open() {
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
        ASSERT_TRUE(Eventually([&] { return !Core().IsLaunching(); }));
    }
    AppCore& Core() { return program->application->Core(); }
    static bool IsAt(NavigationPage page) {
        return PageNavigation::Current() && PageNavigation::Current()->Kind() == page;
    }
    static bool ComesTo(NavigationPage page) {
        return Eventually([&] { return IsAt(page); });
    }
    QString LinkTo(const QString& key, bool shuffle = false) const {
        return LaunchArguments{.key = key, .shuffle = shuffle, .primaryServerAddress = server.Url().toString()}
            .ToLink();
    }
    /// The address of the first album.
    QString Album() const {
        const auto albums = Await(TavuNet::TavuClient::FromAbsoluteUrl(server.Url().toString())
                                      ->GetContainerAsync("/library/sections/3/all?type=9"));
        return albums->Children().front()->Address();
    }

    StandIn::AccountService service;
    StandIn::MediaServer server;
};

TEST_F(Launches, PlayWhatALinkNamesOnceThereAreShelves) {
    Await(OpenServerAsync(server.Url().toString(), {}));
    program->process.preferences->ShowFirstRunWizard.Set(false);
    const QString album = Album();
    Core().LaunchAgain(LinkTo("/library/metadata/1"));  // arrives over the session bus before any page is open
    Await(Core().LaunchAsync(LinkTo(album)));
    EXPECT_TRUE(ComesTo(NavigationPage::MusicPlayerPage));
    EXPECT_EQ(server.Log("POST /playQueues").size(), 1) << "only the newest link is played";

    ASSERT_TRUE(Eventually([&] { return !Core().IsLaunching(); }));
    Core().LaunchAgain(LinkTo("/library/sections/1/all", true));
    EXPECT_TRUE(ComesTo(NavigationPage::VideoPlayerPage));
    EXPECT_TRUE(server.Log("POST /playQueues").back().target.contains("shuffle=1"));
}

TEST_F(Launches, PlayWhatALinkNamesAfterThePin) {
    service.List(server);
    Open();
    Await(Manager().Session().SignInMyTavuAsync("tom", "lantern", TavuNet::MyTavuSession::PinLock::Open, 5s));
    const QString album = Album();
    Start();
    const auto launch = Core().LaunchAsync(LinkTo(album));
    ASSERT_TRUE(Shows("Who’s watching?"));
    EXPECT_TRUE(server.Log("POST /playQueues").empty());
    Press("Tom");
    ASSERT_TRUE(Shows("Enter your PIN"));
    Type("4711");
    EXPECT_TRUE(ComesTo(NavigationPage::MusicPlayerPage));

    HomeUserSelection::Current()->SwitchUser();
    ASSERT_TRUE(Shows("Who’s watching?"));
    Core().LaunchAgain(LinkTo("/library/sections/1/all"));
    auto search = Manager().BeginServerDiscovery();
    Press("Mia");
    ASSERT_TRUE(Eventually([&] { return IsAt(NavigationPage::Home); }));
    Await(OpenServerAsync(server.Url().toString(), {}));
    search.reset();
    EXPECT_TRUE(ComesTo(NavigationPage::VideoPlayerPage)) << "the next user's servers have to be found first";
}

TEST_F(Launches, LeadThereOnceWhenSeveralWaitForTheUser) {
    service.List(server);
    Open();
    Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", TavuNet::MyTavuSession::PinLock::Open, 5s));
    HomeUserSelection::Current()->SwitchUser();
    ASSERT_TRUE(Shows("Who’s watching?"));
    for (int i = 0; i < 2; ++i) Core().LaunchAgain("action=friendRequested");
    Press("Mia");
    ASSERT_TRUE(Eventually([] { return dynamic_cast<StatusPage*>(PageNavigation::Current()); }));
    Async::Home::Settle();
    PageNavigation::Current()->GoBack();
    EXPECT_TRUE(ComesTo(NavigationPage::Home));
}

TEST_F(Launches, WaitWhileSomebodyIsAskedWhoHeIs) {
    service.List(server);
    Open();
    Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", TavuNet::MyTavuSession::PinLock::Open, 5s));
    Await(OpenServerAsync(server.Url().toString(), {}));
    ASSERT_TRUE(ComesTo(NavigationPage::Home));
    const QString album = Album();
    auto& queues = *ApplicationPlayQueueManager::Current();
    const struct {
        const char* slow;
        const char* next;
    } cases[] = {{"/library/metadata/**", "Jane"},
                 {"/playQueues", "Jane"},
                 {"/library/metadata/**", "Mia"},
                 {"/playQueues", "Jane"}};
    for (const auto& [slow, next] : cases) {
        const bool isSame = Manager().MyTavuAccount().title == next;
        queues.ResetCurrentPlayQueue(TavuNet::MediaType::Music);
        server.ClearLog();
        server.Disturb(slow, [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
        Core().LaunchAgain(LinkTo(album));
        ASSERT_TRUE(Eventually([&] { return !server.Log(slow).empty(); })) << slow;
        HomeUserSelection::Current()->SwitchUser();
        ASSERT_TRUE(Shows("Who’s watching?"));
        server.EndDisturbances();
        server.Release();
        if (slow == QByteArray("/playQueues"))
            ASSERT_TRUE(Eventually([&] { return queues.GetPlayQueue(TavuNet::MediaType::Music) != nullptr; }));
        auto search = Manager().BeginServerDiscovery();
        Press(next);
        if (isSame) {
            EXPECT_TRUE(ComesTo(NavigationPage::MusicPlayerPage)) << slow;
            PageNavigation::Current()->GoBack();
        }
        ASSERT_TRUE(
            Eventually([&] { return IsAt(NavigationPage::Home) && !HomeUserSelection::Current()->IsAsking(); }));
        Await(OpenServerAsync(server.Url().toString(), {}));
        search.reset();
        if (!isSame) QTest::qWait(1000);  // there is no event when nothing is played
        EXPECT_TRUE(IsAt(NavigationPage::Home)) << slow << " is for " << next;
    }
}

TEST_F(Launches, PlayNothingOfWhoHasSignedOut) {
    service.List(server);
    Open();
    Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", TavuNet::MyTavuSession::PinLock::Open, 5s));
    const char* films = "/library/sections/1/all";
    server.ClearLog();
    server.Disturb(films, [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Core().LaunchAgain(LinkTo(films));
    ASSERT_TRUE(Eventually([&] { return !server.Log(films).empty(); }));
    const auto busy = dynamic_cast<PageBase&>(*PageNavigation::Current()).ProgressBar();
    Manager().Session().SignOutMyTavu();
    server.EndDisturbances();
    server.Release();
    ASSERT_TRUE(Eventually([&] { return !busy->IsBusy(); }));
    Async::Home::Settle();
    Await(TavuNet::TavuClient::FromAbsoluteUrl(server.Url().toString())->GetContainerAsync("/identity"));
    for (const auto& request : server.Log("POST /playQueues"))
        EXPECT_FALSE(request.target.contains("jane")) << request.Line().toStdString();
}

TEST_F(Launches, PlayALinkInPlaceOfWhatIsStillAskedAbout) {
    Open();
    const auto films = Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/onDeck"));
    const auto playFilm = [&](std::optional<std::chrono::milliseconds> offset) {
        return PlayMediaAsync(dynamic_cast<PageBase&>(*PageNavigation::Current()),
                              {.container = films, .selectedItem = films->Children().front(), .offset = offset});
    };
    const auto film = playFilm({});
    ASSERT_TRUE(Shows("Start over"));
    Core().LaunchAgain(LinkTo(Album()));
    EXPECT_TRUE(ComesTo(NavigationPage::MusicPlayerPage));
    EXPECT_TRUE(film.IsDone());
    EXPECT_FALSE(PopupHost::Current()->IsPopupOpen());

    PageNavigation::Current()->GoBack();
    ASSERT_TRUE(ComesTo(NavigationPage::Home));
    server.Disturb("/playQueues", [](HttpAnswer& answer) { answer.status = 500; });
    const auto failure = playFilm(0ms);
    ASSERT_TRUE(Shows("Error creating a new Play Queue"));
    // The home page may still load what has changed with the music.
    EXPECT_TRUE(
        Eventually([] { return !dynamic_cast<PageBase&>(*PageNavigation::Current()).ProgressBar()->IsBusy(); }));
    server.EndDisturbances();
    Core().LaunchAgain(LinkTo("/library/sections/1/all", true));
    EXPECT_TRUE(ComesTo(NavigationPage::VideoPlayerPage));
    EXPECT_THROW(Await(failure), Async::OperationCanceled);
    EXPECT_FALSE(Dialogs::Current()->Shown());

    PageNavigation::Current()->GoBack();
    ASSERT_TRUE(ComesTo(NavigationPage::Home));
    const QString album = Album();
    server.Disturb("/library/metadata/*", [](HttpAnswer& answer) { answer.status = 500; });
    const auto message = PlaySingleVideoAsync(dynamic_cast<PageBase&>(*PageNavigation::Current()),
                                              films->Children().front(), {}, "test");
    ASSERT_TRUE(Shows("Error playing video"));
    server.EndDisturbances();
    Core().LaunchAgain(LinkTo(album));
    EXPECT_TRUE(ComesTo(NavigationPage::MusicPlayerPage));
    EXPECT_THROW(Await(message), Async::OperationCanceled);
    EXPECT_FALSE(Dialogs::Current()->Shown());
}

TEST_F(Launches, GiveWayToWhatTheUserWantsSince) {
    Open();
    Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", TavuNet::MyTavuSession::PinLock::Open, 5s));
    Await(OpenServerAsync(server.Url().toString(), {}));  // now with the user's token
    ASSERT_TRUE(ComesTo(NavigationPage::Home));
    const auto client = TavuNet::TavuClient::FromPrimaryServer();
    const auto film = Await(client->GetContainerAsync("/library/sections/1/onDeck"))->Children().front();
    const auto photo = Await(client->GetContainerAsync("/library/sections/4/all?type=13"))->Children().front();
    const QString album = Album();
    const auto playFilm = [&] {
        TavuNet::LogExceptionIfFaulted(
            PlayOnDeckVideoAsync(dynamic_cast<PageBase&>(*PageNavigation::Current()), film, "test"));
    };
    const struct {
        const char* what;
        const char* slow;  ///< the request of the link that the server answers late
        std::function<void()> choose;
        NavigationPage page;
    } cases[] = {
        {"a film", "/library/metadata/**", playFilm, NavigationPage::VideoPlayerPage},
        {"a film, before the link has its queue", "/playQueues", playFilm, NavigationPage::VideoPlayerPage},
        {"a photo", "/library/metadata/**",
         [&] { TavuNet::LogExceptionIfFaulted(NavigateByItemAsync(*PageNavigation::Current(), photo)); },
         NavigationPage::PhotoGalleryPage},
        {"a page", "/library/metadata/**", [&] { Core().LaunchAgain("action=recommendation"); },
         NavigationPage::RecommendedPage},
    };
    for (const auto& [what, slow, choose, page] : cases) {
        server.ClearLog();
        server.Disturb(slow, [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
        Core().LaunchAgain(LinkTo(album));
        ASSERT_TRUE(Eventually([&] { return !server.Log(slow).empty(); })) << what;
        choose();  // may have to wait for the same server
        Async::Home::Settle();
        server.EndDisturbances();
        server.Release();
        EXPECT_TRUE(ComesTo(page)) << what;
        Async::Home::Settle();
        Await(client->GetContainerAsync("/identity"));
        EXPECT_TRUE(IsAt(page)) << what;
        PageNavigation::Current()->GoBack();
        ASSERT_TRUE(ComesTo(NavigationPage::Home)) << what;
    }
}

TEST_F(Launches, SayWhatKeepsALinkFromPlaying) {
    Open();
    const QString album = Album();
    server.Disturb("/library/metadata/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Core().LaunchAgain(LinkTo(album));
    ASSERT_TRUE(Shows("Unable to play media"));
    server.EndDisturbances();
    Core().LaunchAgain(LinkTo(album));
    EXPECT_TRUE(ComesTo(NavigationPage::MusicPlayerPage));
    EXPECT_FALSE(Dialogs::Current()->Shown()) << "the next link closes the message";
    Core().LaunchAgain(LinkTo(album).replace(server.Url().host(), "198.51.100.7"));
    EXPECT_TRUE(Shows("You don’t have access to the server of this link."));
}

TEST_F(Launches, SayWhatCannotBeOpened) {
    Open();
    for (const QString argument : {"/home/jane/film.mp4", "tavu:bogus"}) {
        Core().LaunchAgain(argument);
        EXPECT_TRUE(Shows("Tavu can’t open " + argument));
    }
}

TEST_F(Launches, PlayAllOfTheMusicThatWasHeardBefore) {
    Open();
    const auto client = TavuNet::TavuClient::FromPrimaryServer();
    const QString album = Album();
    const auto songs = Await(client->GetContainerAsync(album))->Children();
    for (const auto& song : songs)
        Await(client->GetAsync("/:/scrobble?identifier=com.tavuapp.plugins.library&key=" + song->Get("ratingKey")));
    const auto artists = Await(client->GetContainerAsync("/library/sections/3/all?type=8"))->Children();
    const auto playlists = Await(client->GetContainerAsync("/playlists/all"))->Children();
    const auto early = *std::ranges::find(playlists, QString("Early"), &TavuNet::TavuItem::GetTitle);
    const struct {
        QString key;
        QByteArray source;
        QString first;  ///< the item with which the queue should begin
    } cases[] = {{album, "uri=", songs.front()->Get("key")},
                 {artists.front()->Address(), "uri=", {}},
                 {early->Address(), "playlistID=" + early->Get("ratingKey").toUtf8(), {}}};
    for (const auto& [key, source, first] : cases) {
        server.ClearLog();
        Core().LaunchAgain(LinkTo(key));
        ASSERT_TRUE(Eventually([&] { return !server.Log("POST /playQueues").empty(); })) << key.toStdString();
        const QByteArray asked = server.Log("POST /playQueues").front().target;
        EXPECT_TRUE(asked.contains(source)) << asked.toStdString();
        EXPECT_FALSE(asked.contains("unwatched")) << asked.toStdString();
        EXPECT_EQ(QUrlQuery(QUrl::fromEncoded(asked)).queryItemValue("key", QUrl::FullyDecoded), first);
        ASSERT_TRUE(ComesTo(NavigationPage::MusicPlayerPage));
        PageNavigation::Current()->GoBack();
        ASSERT_TRUE(ComesTo(NavigationPage::Home));
    }
}

TEST_F(Launches, SendNothingForALinkThatAsksForMoreThanMedia) {
    Open();
    StandIn::MediaServer stranger({.address = "127.0.0.9"});
    const QString elsewhere =
        LaunchArguments{.key = "/library/sections/1/all", .primaryServerAddress = stranger.Url().toString()}.ToLink();
    server.ClearLog();
    for (const QString& link :
         {elsewhere, LinkTo("/:/scrobble?key=7"), LinkTo("/library/../:/scrobble"), LinkTo("/library/%2e%2e/accounts"),
          LinkTo("/library/sections/1/refresh"), LinkTo(stranger.Url("/library/sections").toString()),
          QString("tavu:play?LaunchContext=%3Fkey%3D%2Flibrary%2F"), QString("tavu:")}) {
        Core().LaunchAgain(link);
        Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync("/identity"));
    }
    EXPECT_TRUE(stranger.Log().empty());
    EXPECT_TRUE(server.Log("POST /playQueues").empty());
    for (const auto& request : server.Log())
        EXPECT_FALSE(QString(request.target).contains(QRegularExpression("scrobble|accounts|refresh")))
            << request.Line().toStdString();
    EXPECT_TRUE(IsAt(NavigationPage::Home));
}

TEST_F(Launches, LeadWhereANotificationDoes) {
    Open();
    Core().LaunchAgain("action=recommendation");
    Async::Home::Settle();
    EXPECT_TRUE(IsAt(NavigationPage::Home)) << "no user is signed in";

    Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", TavuNet::MyTavuSession::PinLock::Open, 5s));
    const auto pivot = [] {
        const auto* page = dynamic_cast<StatusPage*>(PageNavigation::Current());
        return page ? std::optional(page->DataSource().Selected()->Pivot()) : std::nullopt;
    };
    const auto jane = Manager().MyTavuAccount();
    auto child = jane;
    child.isRestricted = true;
    Manager().SetMyTavuAccount(child, TavuNet::AccountChange::Updated);
    Core().LaunchAgain("action=recommendation");
    Async::Home::Settle();
    EXPECT_TRUE(IsAt(NavigationPage::Home)) << "a child has no recommendations";
    Manager().SetMyTavuAccount(jane, TavuNet::AccountChange::Updated);
    Core().LaunchAgain("action=recommendation");
    EXPECT_TRUE(ComesTo(NavigationPage::RecommendedPage));
    Core().LaunchAgain("action%3DfriendRequested");
    EXPECT_TRUE(Eventually([&] { return pivot() == StatusPivot::Friends; }));
    PageNavigation::Current()->GoBack();
    Core().LaunchAgain("action=syncItemCompleted");
    EXPECT_TRUE(Eventually([&] { return pivot() == StatusPivot::Sync; }));

    Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::VideoPlayerPage, {}));
    for (const char* action : {"action=friendAccepted", "action=recommendation", "action=syncItemCompleted"})
        Core().LaunchAgain(action);
    Async::Home::Settle();
    EXPECT_TRUE(IsAt(NavigationPage::VideoPlayerPage)) << "nothing interrupts a video";
}
