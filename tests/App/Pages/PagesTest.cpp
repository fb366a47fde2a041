#include "FaultyPage.h"
#include "FilmPage.h"

#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/Navigation/PageFrame.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/ModalDialog.h>
#include <App/Views/RegisterPages.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Process.h>
#include <Foundation/Servers/OpenServer.h>
#include <Foundation/Storage/FileStorage.h>
#include <Net/Devices/Addresses.h>
#include <StandIn/MediaServer.h>
#include <Support/Await.h>
#include <Support/OtherHost.h>
#include <Support/Pictures.h>
#include <Support/Places.h>

#include <QQmlEngine>
#include <QQuickView>

using namespace Tavu;
using namespace std::chrono_literals;
using Item = FilmPageDataSource::Item;

namespace {

/// Records the loads of a page. Each one that begins has to end exactly once.
class Story : public PageFacet {
public:
    explicit Story(bool followsHiddenPage = true) : followsHiddenPage_(followsHiddenPage) {}

    bool FollowsHiddenPage() const override { return followsHiddenPage_; }
    void OnLoadingState() override { told << "loading"; }
    void OnLoadedState() override { told << "loaded"; }
    void OnLoadedStateError() override { told << "failed"; }
    void OnRefreshingState() override { told << "refreshing"; }
    void OnRefreshedState() override { told << "refreshed"; }
    void OnRefreshedStateError() override { told << "failed"; }
    void OnResumedState() override { told << "resumed"; }

    QStringList told;

private:
    const bool followsHiddenPage_;
};

}  // namespace

class PagesTest : public testing::Test {
protected:
    PagesTest() {
        clock.Run();
        NavigationHelper::RegisterPage<FilmPage>(QUrl::fromLocalFile(Fixture("pages/FilmPage.qml")));
        NavigationHelper::RegisterPage<FaultyPage>(QUrl::fromLocalFile(Fixture("pages/FilmPage.qml")));
        Await(OpenServerAsync(server.Url().toString(), {}));
        const auto client = TavuNet::TavuClient::FromPrimaryServer();
        const auto section = Await(client->GetContainerAsync("/library/sections/1/all"));
        films = section->Children();
        manager->RegisterFrame(frame, "InnerFrame");
        Show(frame);
    }

    void Show(const std::shared_ptr<PageFrame>& shown) {
        view.engine()->addImportPath(":/qt/qml");
        view.setColor("#0b0d10");
        view.setInitialProperties({{"frame", QVariant::fromValue(shown.get())}});
        view.setSource(QUrl::fromLocalFile(Fixture("pages/Window.qml")));
        view.show();
    }

    template <class Page = FilmPage>
    bool Open(int film) {
        return Await(NavigationHelper::NavigateSafelyAsync(*frame, NavigationHelper::ToPageType<Page>(),
                                                           films.at(std::size_t(film))));
    }
    FilmPage& Page() const { return *qobject_cast<FilmPage*>(frame->CurrentPage()); }
    bool Shows(const QString& text) {
        return Eventually([&] { return FindByText(view.rootObject(), text); });
    }
    bool Shows(int film) { return Shows(films.at(std::size_t(film))->GetTitle()); }

    /// Answers the open dialog with `command`, and returns its title.
    QString Answer(const QString& command) {
        if (!Eventually([&] { return dialogs->Shown(); })) return "nobody asks";
        const QString title = dialogs->Shown()->title;
        dialogs->Shown()->Answer(int(dialogs->Shown()->commands.indexOf(command)));
        return title;
    }

    Async::ManualClock clock;
    Process process{ProcessRole::Window, TavuNet::LogIdentifier::Tavu};
    StandIn::MediaServer server;
    const OtherHost plain{"10.0.0.5", server};
    TavuNet::TavuContainer::Items films;
    const std::shared_ptr<PopupHost> popups = Async::Make<PopupHost>();
    const std::shared_ptr<Dialogs> dialogs = Async::Make<Dialogs>();
    const std::shared_ptr<SuspensionManager> manager = Async::Make<SuspensionManager>();
    const std::shared_ptr<PageFrame> frame = Async::Make<PageFrame>();
    QQuickView view;
};

TEST_F(PagesTest, OpenOnceForWhoClicksTwice) {
    for (const int film : {0, 1, 1, 1}) ASSERT_TRUE(Open(film));
    EXPECT_EQ(frame->BackStackDepth(), 1);
    ASSERT_TRUE(Open(0));
    EXPECT_EQ(frame->BackStackDepth(), 2) << "a page further back does not count as open";
}

TEST_F(PagesTest, ComeBackWithoutARequest) {
    ASSERT_TRUE(Open(0));
    ASSERT_TRUE(Shows(0));
    FilmPage& first = Page();
    first.DataSource().backState = 300;
    ASSERT_TRUE(Open(1));
    ASSERT_TRUE(Shows(1));
    EXPECT_FALSE(FindByText(view.rootObject(), films[0]->GetTitle())) << "its visual items have gone";
    EXPECT_EQ(FilmPageDataSource::scopes, 2) << "its data still follows changes";

    server.ClearLog();
    Page().GoBack();
    EXPECT_TRUE(Shows(0));
    EXPECT_EQ(&Page(), &first);
    EXPECT_EQ(std::any_cast<int>(Page().DataSource().backState), 300);
    EXPECT_EQ(FilmPageDataSource::scopes, 1);
    Page().Frame()->GoForward();
    EXPECT_TRUE(Shows(1));
    EXPECT_TRUE(server.Log().empty());
    TakePicture(view, "page");
}

TEST_F(PagesTest, HaveNoScopeAfterTheyWereLeft) {
    ASSERT_TRUE(Open(0));
    FilmPage& first = Page();
    const auto visit = first.PageScope().Token();
    ASSERT_TRUE(Open(1));
    EXPECT_TRUE(visit.stop_requested());
    EXPECT_TRUE(first.PageScope().Token().stop_requested()) << "a late answer opens nothing over another page";
    Page().GoBack();
    EXPECT_FALSE(first.PageScope().Token().stop_requested());
}

TEST_F(PagesTest, AskBeforeTheyTryAgain) {
    ASSERT_TRUE(Open(0));
    ASSERT_TRUE(Shows(0));
    const auto story = Async::Make<Story>();
    Page().Watch(story);

    const struct {
        const char* what;
        std::function<void(HttpAnswer&)> trouble;
        const char* before = "";  ///< a first attempt, which is repeated without a question
    } cases[] = {
        {"a status", [](HttpAnswer& answer) { answer.status = 500; }},
        {"no answer", [](HttpAnswer& answer) { answer.hangsUp = true; }, "refreshing failed "},
        {"half an answer", [](HttpAnswer& answer) { answer.cutAfter = 10; }, "refreshing failed "},
        {"no XML", [](HttpAnswer& answer) { answer.body = "<Media"; }},
    };
    QString title = films[0]->GetTitle();
    for (const auto& [what, trouble, before] : cases) {
        server.Disturb("/library/**", trouble);
        const auto refresh = Page().RefreshAsync();
        ASSERT_TRUE(Eventually([&] { return dialogs->Shown(); })) << what;
        EXPECT_TRUE(Shows(std::exchange(title, "Fresh"))) << "what was there is still there";
        server.Disturb("/library/**", [](HttpAnswer& answer) {
            answer =
                HttpAnswer::Xml("<MediaContainer><Video key='/library/metadata/1' title='Fresh'/></MediaContainer>");
        });
        EXPECT_EQ(Answer("Retry"), "Connection error") << what;
        EXPECT_TRUE(Eventually([&] { return refresh.IsDone(); })) << what;
        EXPECT_TRUE(Shows("Fresh")) << what;
        EXPECT_FALSE(dialogs->Shown()) << what;
        EXPECT_EQ(std::exchange(story->told, {}).join(' '), before + QString("refreshing failed refreshing refreshed"))
            << what;
    }
}

TEST_F(PagesTest, EndEveryRunOnce) {
    ASSERT_TRUE(Open(0));
    ASSERT_TRUE(Shows(0));
    const auto story = Async::Make<Story>();
    Page().Watch(story);
    const struct {
        std::exception_ptr failure;
        const char *title, *command;
    } cases[] = {
        {std::make_exception_ptr(std::runtime_error("odd")), "Connection error", "Back"},
        {std::make_exception_ptr(FileStorageException("No music")), "Error reading stored playlist", "Home"},
        {std::make_exception_ptr(Async::OperationCanceled()), nullptr, nullptr},
    };
    for (const auto& [failure, title, command] : cases) {
        FilmPageDataSource::failure = failure;
        const auto refresh = Page().RefreshAsync();
        if (title) EXPECT_EQ(Answer(command), title);
        EXPECT_TRUE(Eventually([&] { return refresh.IsDone(); }));
        EXPECT_FALSE(dialogs->Shown());
        EXPECT_EQ(std::exchange(story->told, {}).join(' '), "refreshing failed");
    }
}

TEST_F(PagesTest, LoadAgainWhatWasCutOff) {
    ASSERT_TRUE(Open(0));
    ASSERT_TRUE(Shows(0));
    server.Disturb("/library/metadata/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    ASSERT_TRUE(Open(1));
    const auto story = Async::Make<Story>();
    Page().Watch(story);
    ASSERT_TRUE(Eventually([&] { return story->told == QStringList("loading"); }));
    EXPECT_TRUE(Page().ProgressBar()->IsBusy());

    Page().GoBack();
    EXPECT_TRUE(Shows(0));
    EXPECT_TRUE(Eventually([&] { return story->told.last() == "failed"; })) << "leaving the page has canceled it";
    EXPECT_FALSE(dialogs->Shown());
    server.Release();
    Page().Frame()->GoForward();
    EXPECT_TRUE(Shows(1));
    EXPECT_EQ(story->told.join(' '), "loading failed resumed loading loaded");
    EXPECT_FALSE(Page().ProgressBar()->IsBusy());
}

TEST_F(PagesTest, DoNothingMoreWhenTheyHaveLoadedBehindAnother) {
    ASSERT_TRUE(Open(0));
    server.Disturb("/library/metadata/*", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    ASSERT_TRUE(Open(1));
    const auto shown = Async::Make<Story>(false), always = Async::Make<Story>();
    Page().Watch(shown);
    Page().Watch(always);
    ASSERT_TRUE(Eventually([&] { return always->told == QStringList("loading"); }));
    ASSERT_TRUE(Open(2));
    server.Release();
    EXPECT_TRUE(Eventually([&] { return always->told.last() == "loaded"; }));
    EXPECT_EQ(shown->told, QStringList("loading"));
    Page().GoBack();
    EXPECT_TRUE(Shows(1));
    EXPECT_EQ(shown->told.join(' '), "loading resumed");
}

TEST_F(PagesTest, GoWithoutTheAnswerThatTheyWaitFor) {
    ASSERT_TRUE(Open(0));
    ASSERT_TRUE(Shows(0));
    const QScopedValueRollback patience(FilmPageDataSource::isPatient, true);
    ASSERT_TRUE(Open(1));
    ASSERT_TRUE(Eventually([&] { return Page().ProgressBar()->IsBusy(); }));
    Page().GoHome();
    EXPECT_TRUE(Eventually([&] { return FilmPage::pages == 1; })) << "otherwise the end of Tavu waits for the server";
}

TEST_F(PagesTest, GoHomeInOneStep) {
    for (int film : {0, 1, 2, 1}) ASSERT_TRUE(Open(film));
    ASSERT_TRUE(Shows(1));
    Page().isStubborn = true;
    EXPECT_FALSE(Open(0)) << "it returns at once";
    Page().GoHome();
    EXPECT_EQ(frame->BackStackDepth(), 3);
    Page().isStubborn = false;
    Page().GoHome();
    EXPECT_TRUE(Shows(0));
    EXPECT_FALSE(frame->CanGoBack() || frame->CanGoForward());
    EXPECT_EQ(FilmPageDataSource::scopes, 1);
    EXPECT_TRUE(Eventually([&] { return FilmPage::pages == 1; })) << "the other pages are destroyed";
    EXPECT_EQ(PageNavigation::Current(), &Page());
}

TEST_F(PagesTest, MayBeBlank) {
    RegisterPages();
    ASSERT_TRUE(frame->Navigate(*NavigationHelper::ToPageType("BlankPage")));
    EXPECT_TRUE(Eventually([&] { return view.rootObject()->property("item").value<QQuickItem*>(); }));
}

TEST_F(PagesTest, LeaveALostServer) {
    const auto lost = process.serverManager->PrimaryServer();
    const auto connection = lost->ActiveConnection();
    ASSERT_TRUE(Open(0));
    ASSERT_TRUE(Open(1));
    ASSERT_TRUE(Shows(1));
    lost->RemoveConnection(connection);
    EXPECT_EQ(Answer("OK"), "Connection lost");
    EXPECT_TRUE(Shows(0)) << "the first page";

    lost->AddOrReplaceConnection(connection);
    TavuNet::SetSelfServerPort(32500);
    process.serverManager->UpdateSelfServer();
    ASSERT_TRUE(Open(1));
    ASSERT_TRUE(Shows(1));
    lost->RemoveConnection(connection);
    ASSERT_TRUE(Eventually([&] { return dialogs->Shown(); }));
    lost->AddOrReplaceConnection(connection);
    EXPECT_TRUE(Eventually([&] { return !dialogs->Shown(); })) << "the server is back";
    EXPECT_TRUE(Shows(1));

    lost->RemoveConnection(connection);
    EXPECT_EQ(Answer("No"), "Connection lost");
    EXPECT_TRUE(Shows(0));
    EXPECT_FALSE(dialogs->Shown()) << "the loss is reported once";

    lost->AddOrReplaceConnection(connection);
    ASSERT_TRUE(Open(1));
    ASSERT_TRUE(Shows(1));
    lost->RemoveConnection(connection);
    EXPECT_EQ(Answer("Yes"), "Connection lost");
    EXPECT_TRUE(Shows(0));
    EXPECT_TRUE(process.serverManager->PrimaryServer()->IsSelf());
}

TEST_F(PagesTest, GoOnWhenTheServerIsBack) {
    const auto attic = process.serverManager->PrimaryServer();
    const auto connection = attic->ActiveConnection();
    for (int film : {0, 1}) ASSERT_TRUE(Open(film) && Shows(film));
    attic->RemoveConnection(connection);
    ASSERT_TRUE(Eventually([&] { return dialogs->Shown(); }));
    attic->AddOrReplaceConnection(connection);
    EXPECT_TRUE(Eventually([&] { return !dialogs->Shown(); })) << "The server is back";
    EXPECT_TRUE(Shows(1));

    const auto story = Async::Make<Story>();
    Page().Watch(story);
    const auto refresh = [&] {
        server.ClearLog();
        const auto run = Page().RefreshAsync();
        EXPECT_TRUE(Eventually([&] { return !server.Log("/library/**").empty(); }));
        return run;
    };
    const auto returnServer = [&] {
        server.EndDisturbances();
        connection->SetConnectionState(TavuNet::ConnectionState::Unavailable);
        connection->SetConnectionState(TavuNet::ConnectionState::Available);
    };
    server.Disturb("/library/**", [](HttpAnswer& answer) {
        answer.late = HttpAnswer::untilReleased;
        answer.status = 500;
    });
    auto run = refresh();
    returnServer();
    server.Release();
    EXPECT_TRUE(Eventually([&] { return run.IsDone(); })) << "A request from before the server's return counts no more";
    EXPECT_EQ(std::exchange(story->told, {}).join(' '), "refreshing failed refreshing refreshed");

    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    run = refresh();
    ASSERT_TRUE(Eventually([&] { return dialogs->Shown(); }));
    returnServer();
    EXPECT_TRUE(Eventually([&] { return run.IsDone(); })) << "Nobody has to press Retry";
    EXPECT_FALSE(dialogs->Shown());
    EXPECT_EQ(story->told.join(' '), "refreshing failed refreshing failed refreshing refreshed");
}

TEST_F(PagesTest, GoOnWhenTheServerWasAwayForAMoment) {
    for (int film : {0, 1}) ASSERT_TRUE(Open(film) && Shows(film));
    const auto story = Async::Make<Story>();
    Page().Watch(story);
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    const auto refresh = Page().RefreshAsync();
    ASSERT_TRUE(Eventually([&] { return story->told.contains("failed"); }));
    server.EndDisturbances();
    EXPECT_TRUE(Eventually([&] { return refresh.IsDone() || dialogs->Shown(); }));
    EXPECT_FALSE(dialogs->Shown());
    EXPECT_EQ(story->told.join(' '), "refreshing failed refreshing refreshed");

    // The server was asleep until just before the request timed out.
    server.ClearLog();
    server.Disturb("/library/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    const auto late = Page().RefreshAsync();
    ASSERT_TRUE(Eventually([&] { return !server.Log("/library/**").empty(); }));
    server.EndDisturbances();
    clock.Advance(20s);
    EXPECT_TRUE(Eventually([&] { return late.IsDone() || dialogs->Shown(); }));
    EXPECT_FALSE(dialogs->Shown());

    // Only the page asks the server: its connection is not tested for minutes.
    for (const bool hasOwnServer : {false, true}) {
        if (hasOwnServer) TavuNet::SetSelfServerPort(32500);
        process.serverManager->UpdateSelfServer();
        server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
        const auto next = Page().RefreshAsync();
        ASSERT_TRUE(Eventually([&] { return dialogs->Shown(); }));
        EXPECT_EQ(dialogs->Shown()->title, "Connection lost");
        server.EndDisturbances();
        clock.Advance(5s);
        EXPECT_TRUE(Eventually([&] { return next.IsDone(); }));
        EXPECT_FALSE(dialogs->Shown());
        EXPECT_TRUE(Shows(1));
    }
}

TEST_F(PagesTest, GoOnWhenTheServerHasStartedUp) {
    ASSERT_TRUE(Open(0) && Shows(0));
    server.Disturb("/**", [](HttpAnswer& answer) { answer.status = 503; });
    ASSERT_TRUE(Open(1));
    ASSERT_TRUE(Eventually([&] { return dialogs->Shown(); }));
    clock.Advance(5s);
    Async::Home::Settle();
    EXPECT_TRUE(dialogs->Shown());
    server.EndDisturbances();
    clock.Advance(5s);
    EXPECT_TRUE(Eventually([&] { return !dialogs->Shown(); }));
    EXPECT_TRUE(Shows(1));
}

TEST_F(PagesTest, LoadOnceWhenTheServerIsBackAtAnotherAddress) {
    for (int film : {0, 1}) ASSERT_TRUE(Open(film) && Shows(film));
    const auto attic = process.serverManager->PrimaryServer();
    const auto former = attic->ActiveConnection();
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    const auto refresh = Page().RefreshAsync();
    ASSERT_TRUE(Eventually([&] { return dialogs->Shown(); }));

    server.EndDisturbances();
    server.ClearLog();
    const auto other = std::make_shared<TavuNet::TavuConnection>(QUrl(plain.Url()));
    process.serverManager->AddConnection(other, attic);
    other->SetConnectionState(TavuNet::ConnectionState::Available);
    former->SetConnectionState(TavuNet::ConnectionState::Unavailable);
    attic->ChooseActiveConnectionNoTest(TavuNet::TavuDevice::KeepCurrent::No);
    EXPECT_TRUE(Eventually([&] { return refresh.IsDone(); }));
    QTest::qWait(100);  // there is no event when no second request follows
    EXPECT_EQ(server.Log("/library/metadata/*").size(), 1);
    EXPECT_FALSE(dialogs->Shown());
}

TEST_F(PagesTest, SayOnceThatTheServerHasGone) {
    for (int film : {0, 1}) ASSERT_TRUE(Open(film) && Shows(film));
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    const auto refresh = Page().RefreshAsync();
    EXPECT_EQ(Answer("OK"), "Connection lost") << "there is no second dialog with \"Retry\"";
    EXPECT_TRUE(Eventually([&] { return refresh.IsDone(); }));
    EXPECT_FALSE(dialogs->Shown());
    EXPECT_TRUE(Shows(0));
}

TEST_F(PagesTest, StandThereAgainAfterARestart) {
    for (int film : {0, 1, 2}) {
        ASSERT_TRUE(Open(film));
        ASSERT_TRUE(Shows(film));
    }
    Page().GoBack();
    Await(manager->SaveAsync());
    server.ClearLog();
    server.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });

    const auto restarted = Async::Make<SuspensionManager>();
    const auto pages = Async::Make<PageFrame>();
    Show(pages);
    Await(restarted->RestoreStateAsync());
    restarted->RegisterFrame(pages, "InnerFrame");
    EXPECT_TRUE(Shows(1));
    EXPECT_TRUE(pages->GoForward());
    EXPECT_TRUE(Shows(2));
    EXPECT_TRUE(pages->GoBack() && pages->GoBack());
    EXPECT_TRUE(Shows(0));
    EXPECT_FALSE(pages->CanGoBack());
    EXPECT_TRUE(server.Log().empty());
}

TEST_F(PagesTest, ComeBackAnewAfterARestartWithoutASavedForm) {
    ASSERT_TRUE(Open(0));
    ASSERT_TRUE(Open<FaultyPage>(1));
    ASSERT_TRUE(Shows(1));
    ASSERT_TRUE(Open(2));
    Await(manager->SaveAsync());

    const auto restarted = Async::Make<SuspensionManager>();
    const auto pages = Async::Make<PageFrame>();
    Show(pages);
    Await(restarted->RestoreStateAsync());
    restarted->RegisterFrame(pages, "InnerFrame");
    EXPECT_EQ(pages->BackStackDepth(), 2);
    EXPECT_TRUE(pages->GoBack());
    EXPECT_TRUE(Shows(1));
}

TEST_F(PagesTest, LetTheUserGoOnWhateverTheyThrow) {
    const auto walk = [&] {
        EXPECT_TRUE(Open(0) && Shows(0));
        EXPECT_TRUE(Open<FaultyPage>(1) && Shows(1));
        EXPECT_TRUE(frame->GoBack() && Shows(0));
        EXPECT_TRUE(frame->GoForward() && Shows(1));
        EXPECT_TRUE(Open(2) && Shows(2));
        EXPECT_FALSE(frame->SaveState().isEmpty());
        EXPECT_TRUE(frame->PopToRoot() && Shows(0));
        EXPECT_TRUE(Eventually([&] { return FilmPage::pages == 1; }));
    };
    walk();
    const QStringList hooks = Faults::called;
    EXPECT_GT(hooks.size(), 20);
    for (const QString& hook : hooks) {
        SCOPED_TRACE(hook.toStdString());
        Faults::faulty = hook;
        walk();
    }
    Faults::faulty.clear();
}

TEST_F(PagesTest, SaySoWhenTheyCannotBeShown) {
    NavigationHelper::RegisterPage({"BrokenPage", QUrl::fromLocalFile(Fixture("pages/BrokenPage.qml")), {}, [] {
                                        return Async::Make<FaultyPage>();
                                    }});
    ASSERT_TRUE(Open(0));
    ASSERT_TRUE(frame->Navigate(*NavigationHelper::ToPageType("BrokenPage")));
    ASSERT_TRUE(Shows("This page can’t be displayed"));
    TakePicture(view, "page-error");
    EXPECT_EQ(view.activeFocusItem()->property("text"), "Back");
    QTest::keyClick(&view, Qt::Key_Space);
    EXPECT_TRUE(Shows(0));
}
