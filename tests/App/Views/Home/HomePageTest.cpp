#include <App/UserInterface.h>
#include <App/Views/Home/MainPage.h>
#include <App/Views/Shell/TavuShell.h>
#include <Foundation/Foundation.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Servers/OpenServer.h>
#include <Foundation/Servers/ServerFinder.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>
#include <Support/Pictures.h>

using namespace Tavu;

/// Looks for no others than those that were opened.
struct Finder : IServerFinder, Async::Object {
    Async::Task<> RestoreAsync() override { co_return; }
    Async::Task<> StartAsync(std::stop_token) override { return RefreshAsync(); }
    Async::Task<> RefreshAsync() override {
        for (const auto& server : TavuNet::TavuServerManager::Current()->AllServers())
            co_await server->TryTestConnectionsAsync(TavuNet::TestForce::Always,
                                                     TavuNet::TavuDevice::TestUntil::AllAreDone, {});
    }
    void Resume(std::stop_token) override {}
};

/// The application beside a server, from the first page on.
class HomePage : public testing::Test {
protected:
    void TearDown() override {
        foundation.lifetime.OnSuspending({});
        const QPointer<QObject> shell(Shell().UntypedDataSource());
        userInterface.reset();
        EXPECT_TRUE(Eventually([&] { return !shell; })) << "somebody keeps the shell";
    }

    void Open() {
        Await(OpenServerAsync(server->Url().toString(), {}));
        userInterface->NavigateToShell();
        ASSERT_TRUE(Eventually([&] { return IsShown("Continue watching"); }));
    }
    bool IsShown(const QString& text) { return FindByText(window.contentItem(), text) != nullptr; }
    TavuShell& Shell() { return dynamic_cast<TavuShell&>(*userInterface->RootFrame().CurrentPage()); }
    MainPageDataSource& Data() { return dynamic_cast<MainPage&>(*PageNavigation::Current()).DataSource(); }
    QStringList Titles() {
        QStringList titles;
        for (const auto& hub : Data().Rows())
            for (const auto& tile : hub->Tiles()) titles << tile->Title();
        return titles;
    }
    /// A picture in it is still on its way.
    static bool IsIncomplete(const QQuickItem* item) {
        if (!item->isVisible()) return false;
        const bool isPicture = !item->property("source").toString().isEmpty();
        return (isPicture && item->property("isOpened") == false) ||
               std::ranges::any_of(item->childItems(), &HomePage::IsIncomplete);
    }
    void TakePictureAt(QSize size, const QString& name) {
        window.resize(size);
        QTest::qWait(300);
        Eventually([&] { return !IsIncomplete(window.contentItem()); });
        QTest::qWait(400);  // until everything has come to rest, for people to look at
        TakePicture(window, name);
    }

    Foundation foundation;
    TavuNet::TavuServerManager manager;
    const std::shared_ptr<Finder> finder = Async::Make<Finder>();
    std::unique_ptr<StandIn::MediaServer> server = std::make_unique<StandIn::MediaServer>();
    std::shared_ptr<UserInterface> userInterface = Async::Make<UserInterface>();
    QQuickWindow& window = userInterface->Window();
};

TEST_F(HomePage, ShowsTheShelvesInEveryWindow) {
    Open();
    EXPECT_TRUE(Eventually([&] { return IsShown("Movies") && IsShown("Playlists"); }));
    TakePictureAt({1440, 900}, "home");
    TakePictureAt({420, 800}, "home-narrow");
    TakePictureAt({900, 700}, "home-medium");
    const auto place = [&](const char* text) { return FindByText(window.contentItem(), text)->mapToScene({}).x(); };
    EXPECT_EQ(place("The Varne Inquiry"), place("Continue watching")) << "the row begins below its heading";
}

TEST_F(HomePage, ChangesWhatChangedAndNothingElse) {
    Open();
    const auto* row = Data().Rows()[0].get();
    const auto* tile = row->Tiles()[1].get();
    const double progress = tile->ItemProgress()->ProgressRatio();
    EXPECT_GT(progress, 0);
    emit foundation.events.itemRated(tile->Item(), 9);
    EXPECT_EQ(tile->Item()->Rating(), 9);

    server->ClearLog();
    emit foundation.events.itemViewed(tile->Item(), std::chrono::minutes(1));
    EXPECT_LT(tile->ItemProgress()->ProgressRatio(), progress);
    EXPECT_TRUE(Eventually([&] { return !server->Log("/hubs").empty(); })) << "the row may have another order now";
    EXPECT_TRUE(Eventually([&] { return tile->ItemProgress()->ProgressRatio() == progress; }))
        << "as the server has it";
    EXPECT_EQ(Data().Rows()[0].get(), row);
    EXPECT_EQ(row->Tiles()[1].get(), tile);
}

TEST_F(HomePage, TakesTheKeyboardToATile) {
    Open();
    const auto tile = Data().Rows()[3]->Tiles()[2];
    dynamic_cast<MainPage*>(PageNavigation::Current())->FocusItem(tile.get());
    EXPECT_TRUE(Eventually([&] { return window.activeFocusItem()->property("item").value<QObject*>() == tile.get(); }));
}

TEST_F(HomePage, GoesToTheNextServer) {
    StandIn::MediaServer cabin({.address = "127.0.0.3"}, 0, "Cabin");
    cabin.On("/hubs", HttpAnswer::Xml(R"(<MediaContainer size="1"><Hub hubIdentifier="home.movies" title="In the cabin"
        type="movie" size="1"><Video ratingKey="9" key="/library/metadata/9" type="movie" title="Snow"/></Hub></MediaContainer>)"));
    Await(OpenServerAsync(cabin.Url().toString(), {}));
    Open();
    QTest::keyClick(&window, Qt::Key_S, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_TRUE(Eventually([&] { return IsShown("In the cabin"); }));
    EXPECT_EQ(Titles(), QStringList{"Snow"});
    EXPECT_TRUE(IsShown("Cabin"));
}

TEST_F(HomePage, SaysThatThereIsNoServerAndComesBack) {
    Open();
    const QUrl address = server->Url();
    server.reset();
    Click(*FindByText(window.contentItem(), "Refresh"));
    ASSERT_TRUE(Eventually([&] { return IsShown("Attic can’t be reached"); }));
    TakePicture(window, "home-no-connection");
    EXPECT_EQ(window.activeFocusItem()->property("text"), "Refresh");

    auto* shell = dynamic_cast<TavuShell*>(userInterface->RootFrame().CurrentPage());
    shell->ShowPrimaryServerList();
    const auto isAtServer = [&] { return window.activeFocusItem()->property("title") == "Attic"; };
    ASSERT_TRUE(Eventually(isAtServer));
    shell->RefreshPage();
    ASSERT_TRUE(Eventually([&] { return !IsShown("Attic can’t be reached"); }));
    EXPECT_TRUE(isAtServer()) << "the user is there";
    ASSERT_TRUE(Eventually([&] { return IsShown("Attic can’t be reached"); }));
    QTest::keyClick(&window, Qt::Key_Escape);
    EXPECT_EQ(window.activeFocusItem()->property("text"), "Refresh");

    server = std::make_unique<StandIn::MediaServer>(HttpServer::Place{.port = quint16(address.port())});
    QTest::keyClick(&window, Qt::Key_Return);
    EXPECT_TRUE(Eventually([&] { return IsShown("Continue watching"); }));
}

TEST_F(HomePage, FindsTheServerOfTheHomeAgainForAnotherUser) {
    manager.SetMyTavuAccount({.accessToken = "ada", .id = 1}, TavuNet::AccountChange::SignedIn);
    Await(OpenServerAsync(server->Url().toString(), {}));
    manager.SetMyTavuAccount({.accessToken = "ben", .id = 2}, TavuNet::AccountChange::Switched);
    ASSERT_FALSE(manager.PrimaryServer());
    ASSERT_FALSE(manager.PrimaryServerId().isEmpty());
    userInterface->NavigateToShell();
    ASSERT_TRUE(Eventually([&] { return IsShown("No server found"); }));
    Await(OpenServerAsync(server->Url().toString(), {}));
    EXPECT_TRUE(Eventually([&] { return IsShown("Continue watching"); }));
}

TEST_F(HomePage, HasAMenuForFingers) {
    Open();
    window.resize(420, 800);
    ASSERT_TRUE(Eventually([&] { return window.contentItem()->width() == 420 && !IsShown("Movies"); }));
    const auto drag = [&](int from, int to) {
        QTest::mousePress(&window, Qt::LeftButton, {}, {from, 400});
        for (int step = 1; step <= 10; ++step) QTest::mouseMove(&window, {from + (to - from) * step / 10, 400});
        QTest::mouseRelease(&window, Qt::LeftButton, {}, {to, 400});
    };
    drag(10, 250);
    EXPECT_TRUE(Eventually([&] { return IsShown("Movies"); }));
    TakePictureAt({420, 800}, "home-narrow-menu");
    drag(250, 10);
    EXPECT_TRUE(Eventually([&] { return !IsShown("Movies"); }));
}

TEST_F(HomePage, StandsThereAgainWithoutANetwork) {
    Open();
    const QStringList titles = Titles();
    Await(userInterface->SaveSessionAsync());
    server.reset();

    userInterface.reset();
    userInterface = Async::Make<UserInterface>();
    ASSERT_TRUE(Await(userInterface->RestoreSessionAsync()));
    EXPECT_EQ(Titles(), titles);
    auto* content = userInterface->Window().contentItem();
    EXPECT_TRUE(Eventually([&] { return FindByText(content, "Continue watching") != nullptr; }));
}

TEST_F(HomePage, LoadsWhatItMissedWhileTheUserWasElsewhere) {
    Await(OpenServerAsync(server->Url().toString(), {}));
    const auto client = TavuNet::TavuClient::FromPrimaryServer();
    const auto movies = Await(client->GetContainerAsync("/library/sections"))->Children().front();
    userInterface->NavigateToShell();
    ASSERT_TRUE(Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::MovieSectionPage, movies)));
    ASSERT_TRUE(Eventually([&] { return Shell().DataSource().Refresh().PageState() == ShellPageState::Normal; }));
    PageNavigation::Current()->GoBack();
    EXPECT_TRUE(Eventually([&] { return IsShown("Continue watching"); }));
}

TEST_F(HomePage, LoadsAgainWhenTheMachineSleptMeanwhile) {
    server->Disturb("/hubs", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Await(OpenServerAsync(server->Url().toString(), {}));
    userInterface->NavigateToShell();
    ASSERT_TRUE(Eventually([&] { return !server->Log("/hubs").empty(); }));
    foundation.lifetime.OnSuspending(ExtendedExecution::Denied);
    server->EndDisturbances();
    server->Release();
    EXPECT_TRUE(Eventually([&] { return Shell().DataSource().Refresh().PageState() == ShellPageState::Normal; }));
    EXPECT_FALSE(IsShown("Movies"));

    foundation.lifetime.OnResuming();
    userInterface->NotifyOfAppResuming();
    EXPECT_TRUE(Eventually([&] { return IsShown("Movies"); }));
}
