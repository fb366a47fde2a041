#include <App/Controls/Tiles/TileView.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Views/Details/Videos/MoviePage.h>
#include <App/Views/Playlists/WatchLaterPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Http/TavuClient.h>
#include <Net/Library/ItemOperationClient.h>
#include <StandIn/AccountService.h>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

/// Jane is signed in and has clips in "Watch Later" and recommendations of a friend.
class AccountListsTest : public WindowTest {
protected:
    void SetUp() override {
        UseAccountService(account);
        account.List(server);
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        SignIn("jane", "harbour");
        LaunchShell();
    }

    void SignIn(const QString& name, const QString& password) {
        Await(Manager().Session().SignInMyTavuAsync(name, password, MyTavuSession::PinLock::Open, 5s));
    }
    void Open(NavigationPage page) {
        ASSERT_TRUE(Eventually([] { return PageNavigation::Current() != nullptr; }));
        Await(PageNavigation::Current()->NavigateSafelyAsync(page, {}));
    }
    void OpenFilm() {
        Await(OpenServerAsync(server.Url().toString(), {}));
        ASSERT_TRUE(Shows("Continue watching"));
        const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all"));
        Await(NavigateByItemAsync(*PageNavigation::Current(), films->Children().front()));
        ASSERT_TRUE(Eventually([] {
            const auto* film = dynamic_cast<const MoviePage*>(PageNavigation::Current());
            return film && film->DataSource().IsDataLoaded();
        }));
    }
    /// The filters for which the account service was asked.
    QList<QByteArray> Asked() const {
        QList<QByteArray> views;
        for (const auto& request : account.Log("GET /tms/playlists/*/*")) views << request.Path().split('/').last();
        return views;
    }

    StandIn::MediaServer server;
    StandIn::AccountService account;
};

TEST_F(AccountListsTest, AreShownInTheViewThatEachUserChoseLast) {
    Open(NavigationPage::WatchLaterPage);
    ASSERT_TRUE(Shows("Trailer"));
    EXPECT_FALSE(IsShown("Building the lamp")) << "the default filter hides watched clips";
    TakeFinishedPicture("watch-later");
    Press("Filter");
    ASSERT_TRUE(Shows("Watched"));
    TakeFinishedPicture("watch-later-filter");
    Press("Watched");
    ASSERT_TRUE(Shows("Building the lamp"));
    EXPECT_FALSE(IsShown("Trailer"));
    EXPECT_EQ(Find("Filter")->property("toolTip"), "Filter: Watched");
    EXPECT_EQ(Asked(), (QList<QByteArray>{"unwatched", "watched"}));

    Start();
    const auto launch = program->application->Core().LaunchAsync({});
    Press("Jane");
    Await(launch);
    account.ClearLog();
    Open(NavigationPage::WatchLaterPage);
    EXPECT_TRUE(Shows("Building the lamp"));
    Open(NavigationPage::RecommendedPage);
    EXPECT_TRUE(Shows("Recommended by Ada"));
    EXPECT_EQ(Asked().last(), "unwatched") << "each list has its own filter";

    SignIn("tom", "lantern");
    EXPECT_EQ(Async::Make<WatchLaterPageDataSource>()->Filters()->Current(), 1)
        << "Tom has the default filter, not Jane's";
    Preferences::Current()->QueueDefaultFilter.Set(ItemWatchedStatusFilter(9));
    EXPECT_EQ(Async::Make<WatchLaterPageDataSource>()->Filters()->Current(), 0)
        << "an unknown value, saved by a newer version";
}

TEST_F(AccountListsTest, SayWhyThereIsNothing) {
    account.On("/tms/playlists/queue/unwatched", HttpAnswer{.status = 500});
    Open(NavigationPage::WatchLaterPage);
    ASSERT_TRUE(Shows("Couldn’t load this list"));
    account.On("/tms/playlists/queue/unwatched", HttpAnswer::Xml("<MediaContainer size='0' totalSize='0'/>"));
    Press("Retry");
    EXPECT_TRUE(Shows("Nothing to watch later yet"));
    TakeFinishedPicture("watch-later-none");
}

TEST_F(AccountListsTest, HaveTheKeyboardAfterAnotherTry) {
    const auto where = [&] { return Window().activeFocusItem()->property("text").toString(); };
    account.Disturb("/tms/playlists/**", [](HttpAnswer& answer) { answer.status = 500; });
    Open(NavigationPage::RecommendedPage);
    ASSERT_TRUE(Shows("Retry"));
    QTest::keyClick(&Window(), Qt::Key_Down);
    ASSERT_EQ(where(), "Retry");
    account.ClearLog();
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Eventually([&] { return !Asked().isEmpty() && where() == "Retry"; }))
        << "after another failure the button has the focus again";
    account.EndDisturbances();
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Eventually([&] { return qobject_cast<TileView*>(Window().activeFocusItem()->parentItem()); }));
}

TEST_F(AccountListsTest, AppearWhenTheServiceIsBack) {
    account.Disturb("/tms/playlists/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Open(NavigationPage::RecommendedPage);
    for (int tries = 0; tries < 2; ++tries) {
        ASSERT_TRUE(Shows("Couldn’t load this list"));
        account.ClearLog();
        program->clock.Advance(30s);
        EXPECT_TRUE(Eventually([&] { return !Asked().isEmpty(); }));
    }
    ASSERT_TRUE(Shows("Couldn’t load this list"));
    account.EndDisturbances();
    program->clock.Advance(30s);
    EXPECT_TRUE(Shows("Recommended by Ada"));
}

TEST_F(AccountListsTest, AreUpToDateAfterARestartThoughTheMediaServerIsOff) {
    Open(NavigationPage::RecommendedPage);
    ASSERT_TRUE(Shows("Recommended by Ada"));
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    account.ClearLog();
    Start();
    const auto launch = program->application->Core().LaunchAsync({});
    Press("Jane");
    Await(launch);
    EXPECT_TRUE(Shows("Recommended by Ada"));
    EXPECT_TRUE(Eventually([&] { return !Asked().isEmpty(); }));
}

TEST_F(AccountListsTest, NeedNoMediaServer) {
    for (const auto& each : Manager().AllServers()) Manager().RemoveServer(each);
    Open(NavigationPage::WatchLaterPage);
    Press("Trailer");
    EXPECT_TRUE(Eventually([] {
        const auto* clip = dynamic_cast<const MoviePage*>(PageNavigation::Current());
        return clip && clip->DataSource().IsDataLoaded();
    }));
}

TEST_F(AccountListsTest, OpenBesideANeighboursServer) {
    StandIn::MediaServer neighbour{{.address = "127.0.0.4"}, {.name = "Cabin"}};
    for (const auto& each : Manager().AllServers()) Manager().RemoveServer(each);
    Await(OpenServerAsync(neighbour.Url().toString(), {}));
    ASSERT_EQ(Manager().PrimaryServerId(), neighbour.Identifier());
    ASSERT_TRUE(Shows("Continue watching"));
    Press("Watch Later");
    Press("Trailer");
    ASSERT_TRUE(Eventually([] {
        const auto* clip = dynamic_cast<const MoviePage*>(PageNavigation::Current());
        return clip && clip->DataSource().IsDataLoaded();
    }));
    Press("Play");
    EXPECT_TRUE(Shows("Pause"));
}

TEST_F(AccountListsTest, LoseWhatIsDeletedOnItsPage) {
    Open(NavigationPage::WatchLaterPage);
    // Another device has taken it off the list meanwhile.
    account.Disturb("DELETE /tms/playlists/queue/items/*", [](HttpAnswer& answer) { answer = {.status = 404}; });
    Press("Trailer");
    ASSERT_TRUE(Eventually([] {
        const auto* clip = dynamic_cast<const MoviePage*>(PageNavigation::Current());
        return clip && clip->DataSource().IsDataLoaded();
    }));
    EXPECT_FALSE(IsShown("Watch later")) << "it is in that list";
    Press("More");
    Press("Delete");
    ASSERT_TRUE(Shows("Are you sure you want to delete Trailer from Watch Later?"));
    QTest::keyClick(&Window(), Qt::Key_Tab);
    QTest::keyClick(&Window(), Qt::Key_Return);
    ASSERT_TRUE(Eventually([] { return PageNavigation::Current()->Kind() == NavigationPage::WatchLaterPage; }));
    EXPECT_TRUE(Eventually([&] { return !IsShown("Trailer"); }));
    EXPECT_EQ(account.Log("DELETE /tms/playlists/queue/items/*").size(), 1);
}

TEST_F(AccountListsTest, LoseWhatAnotherDeviceTookOff) {
    Open(NavigationPage::WatchLaterPage);
    ASSERT_TRUE(Shows("Trailer"));
    const auto& list = dynamic_cast<WatchLaterPage&>(*PageNavigation::Current()).DataSource();
    const auto* trailer = dynamic_cast<const DetailedItemDataSourceBase*>(list.Items()->ExistingObjectAt(0));
    ASSERT_TRUE(trailer && trailer->Title() == "Trailer");
    Await(ItemOperationClient(trailer->Item()).DeleteAsync());

    Press("Trailer");
    EXPECT_TRUE(Shows("Trailer is no longer available"));
    EXPECT_TRUE(Eventually([] { return PageNavigation::Current()->Kind() == NavigationPage::WatchLaterPage; }));
    EXPECT_TRUE(Eventually([&] { return !IsShown("Trailer"); }));
}

TEST_F(AccountListsTest, GetAFilmOnceAndSaySo) {
    OpenFilm();
    for (int press = 0; press < 2; ++press) {
        Press("Watch later");
        EXPECT_TRUE(Shows("Added to Watch Later"));
    }
    EXPECT_EQ(account.Log("POST /tms/playlists/queue/items").size(), 1);
    const QString title = dynamic_cast<MoviePage&>(*PageNavigation::Current()).DataSource().Item()->GetTitle();
    Open(NavigationPage::WatchLaterPage);
    EXPECT_TRUE(Shows(title));
}

TEST_F(AccountListsTest, GetNoFilmFromAChildNorWithoutAnAccount) {
    SignIn("mia", "rabbit");
    for (int i = 0; i < 2; ++i) {
        OpenFilm();
        ASSERT_TRUE(Shows("Play"));
        EXPECT_FALSE(IsShown("Watch later"));
        Manager().Session().SignOutMyTavu();
    }
}

TEST_F(AccountListsTest, AskWhoseSessionHasEndedToSignInAgain) {
    account.EndSessions("jane");
    Open(NavigationPage::WatchLaterPage);
    EXPECT_TRUE(Shows("Your credentials have expired. Please sign in again."));
}
