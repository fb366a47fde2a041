#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/Navigation/PageFrame.h>
#include <App/Views/Details/Videos/MoviePage.h>
#include <App/Views/Friends/FriendsPageDataSource.h>
#include <App/Views/Status/StatusPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Account/MyTavuSession.h>
#include <StandIn/AccountService.h>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

/// Jane is signed in, has friends and open invitations, and can recommend or share a film.
class FriendsTest : public WindowTest {
protected:
    void SetUp() override {
        UseAccountService(account);
        account.List(server);
        Start();
        Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, 5s));
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
        ASSERT_TRUE(Shows("Continue watching"));
    }

    void OpenFriends() {
        Press("More");
        Press("Status");
        Press("Friends");
        ASSERT_TRUE(Shows("Wren Castellane"));
    }
    void OpenFilm() {
        const auto films = Await(TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections/1/all"));
        film = films->Children().front();
        static_cast<void>(NavigateByItemAsync(*PageNavigation::Current(), film));
        ASSERT_TRUE(Eventually([] {
            const auto* page = dynamic_cast<MoviePage*>(PageNavigation::Current());
            return page && page->DataSource().IsDataLoaded();
        }));
    }
    bool Vanishes(const QString& text) {
        return Eventually([&] { return !IsShown(text); });
    }

    StandIn::MediaServer server;
    StandIn::AccountService account;
    std::shared_ptr<TavuItem> film;
};

TEST_F(FriendsTest, ComeAndGo) {
    OpenFriends();
    TakeFinishedPicture("status-friends");
    Press("Wren Castellane");
    TakeFinishedPicture("status-friends-menu");
    Press("Accept the invitation from Wren Castellane");
    EXPECT_TRUE(Vanishes("Invited you"));
    EXPECT_TRUE(IsShown("Wren Castellane"));
    EXPECT_TRUE(Eventually([&] { return Window().activeFocusItem()->property("title") == "Wren Castellane"; }))
        << "the focus stays with her";

    Press("Bram Oduya");
    Press("Defriend Bram Oduya");
    Press("No");
    EXPECT_TRUE(Vanishes("No"));
    Press("Bram Oduya");
    Press("Defriend Bram Oduya");
    Press("Yes");
    EXPECT_TRUE(Vanishes("Bram Oduya"));
    EXPECT_EQ(account.Log("DELETE /api/friends/*").size(), 1u);

    account.Disturb("DELETE /api/friends/requested/*",
                    [](HttpAnswer& answer) { answer = StandIn::AccountService::Refusal(422, "Too late"); });
    Press("Asha Verhoeven");
    Press("Cancel the invitation to Asha Verhoeven");
    EXPECT_TRUE(Shows("Too late"));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Vanishes("Too late"));
    EXPECT_TRUE(IsShown("Asha Verhoeven"));

    account.On("/api/friends/requested", HttpAnswer::Xml("<MediaContainer/>"));  // withdrawn on another device
    Press("Asha Verhoeven");
    Press("Cancel the invitation to Asha Verhoeven");
    EXPECT_TRUE(Shows("Too late"));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Vanishes("Asha Verhoeven"));
}

TEST_F(FriendsTest, AreNoConcernOfAChild) {
    Await(Manager().Session().SignInMyTavuAsync("mia", "rabbit", MyTavuSession::PinLock::Open, 5s));
    const auto& home = dynamic_cast<PageBase&>(*PageNavigation::Current());
    Await(NavigationHelper::NavigateSafelyAsync<StatusPage>(home, StatusPivot::Friends));
    EXPECT_TRUE(Shows("Camera upload"));
    EXPECT_FALSE(IsShown("Friends"));
    EXPECT_EQ(dynamic_cast<StatusPage&>(*PageNavigation::Current()).DataSource().SelectedIndex(), 0);
    EXPECT_TRUE(account.Log("/api/friends/**").empty()) << "she would see their addresses";
}

TEST_F(FriendsTest, AreInvitedByName) {
    OpenFriends();
    Press("Add friend");
    ASSERT_TRUE(Shows("Username or email"));
    Type("Nobody");
    QTest::keyClick(&Window(), Qt::Key_Return);
    ASSERT_TRUE(Shows("Nobody has this name or address"));
    TakeFinishedPicture("add-friend");
    QTest::keySequence(&Window(), QKeySequence::SelectAll);
    Type("ines@halvorsen.example ");  // a pasted address may end with a space
    EXPECT_FALSE(IsShown("Nobody has this name or address")) << "editing the name removes the error";
    Press("Invite");
    EXPECT_TRUE(Shows("Ines Halvorsen"));
    EXPECT_TRUE(Vanishes("Invite"));
}

TEST_F(FriendsTest, StayInSightWhenTheServiceFails) {
    OpenFriends();
    account.Disturb("/api/users", [](HttpAnswer& answer) { answer.status = 500; });
    auto& page = dynamic_cast<StatusPage&>(*PageNavigation::Current());
    Await(page.RefreshDataSourceAsync(StatusPivot::Friends));
    EXPECT_TRUE(IsShown("Wren Castellane"));

    const auto pane = Async::Make<FriendsPageDataSource>();
    Await(pane->LoadStateAsync({}, {}));
    EXPECT_TRUE(pane->Friends().IsEmpty() && pane->property("hasLoadFailed").toBool())
        << "a failure is not the same as no friends";
}

TEST_F(FriendsTest, HearOfAFilm) {
    account.Disturb("/api/users", [](HttpAnswer& answer) { answer.body.replace("for-bram", ""); });
    OpenFilm();
    Press("More");
    Press("Recommend");
    for (const char* address :
         {"liv@moretti.example", "tobias@okafor.example", "bram@oduya.example", "mateo@lindqvist.example"})
        Press(address);  // addresses, because some names are also in the cast
    TakeFinishedPicture("friend-picker");
    QTest::mouseClick(&Window(), Qt::LeftButton, {}, {800, 700});  // a click outside keeps the selection
    Press("Recommend");
    EXPECT_TRUE(Shows(
        "Tobias Okafor: Your friend does not want any recommendations\nBram Oduya can’t receive recommendations."));
    TakeFinishedPicture("friend-picker-failure");
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Shows("Recommended to Liv Moretti, Mateo Lindqvist"));
    QList<QByteArray> lists;
    for (const auto& request : account.Log("POST /tms/playlists/*/items")) lists << request.Path().split('/').at(3);
    EXPECT_EQ(lists, (QList<QByteArray>{"for-liv", "for-tobias", "for-mateo"}));
}

TEST_F(FriendsTest, HearOfAFilmWhileTheUserGoesOn) {
    account.Disturb("POST /tms/playlists/*/items", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    OpenFilm();
    Press("More");
    Press("Recommend");
    Press("tobias@okafor.example");
    Press("Recommend");
    ASSERT_TRUE(Eventually([&] { return !account.Log("POST /tms/playlists/*/items").empty(); }));
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Vanishes("tobias@okafor.example"));
    account.Release();
    EXPECT_TRUE(Shows("Your friend does not want any recommendations"));
}

TEST_F(FriendsTest, AreToBeMadeBeforeTheyHearOfAFilm) {
    account.On("/api/users", HttpAnswer::Xml("<MediaContainer/>"));
    OpenFilm();
    Press("More");
    Press("Recommend");
    EXPECT_TRUE(Shows("Invited you"));
    const MetricsRecord friends{{"page", "status"}, {"pane", "friends"}};
    EXPECT_TRUE(Eventually([&] { return PageNavigation::Current()->GetMetricsPageProperties() == friends; }))
        << "the pane of friends is selected after all panes are loaded";

    PageNavigation::Current()->GoBack();
    ASSERT_TRUE(Vanishes("Invited you"));
    dynamic_cast<PageBase&>(*PageNavigation::Current()).Frame()->GoForward();
    EXPECT_TRUE(Shows("Invited you")) << "the pane is remembered in the history";
}

TEST_F(FriendsTest, AreNotTheOnlyOnesToHearOfAFilm) {
    OpenFilm();
    const QString message = "I just watched '" + film->Get("title") + "' on Tavu.";
    const auto share = [this](const char* network) {
        Press("More");
        Press("Share");
        Press("Social network");
        Press(network);
    };
    share("Notice Board");
    ASSERT_TRUE(Shows(message));
    TakeFinishedPicture("share-to-social-network");
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Shows("The link to Notice Board has expired"));
    Press("Cancel");
    EXPECT_TRUE(Vanishes("Cancel"));
    EXPECT_FALSE(IsShown("Smoke Signals"));

    share("Gazette");
    ASSERT_TRUE(Shows(message));
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Vanishes(message));
    EXPECT_TRUE(Shows("Shared to Gazette"));
    const auto posts = account.Log("POST /tms/social/networks/gazette/share");
    ASSERT_EQ(posts.size(), 1u);
    EXPECT_TRUE(posts[0].target.contains("message=I%20just%20watched%20")) << posts[0].target.constData();
}
