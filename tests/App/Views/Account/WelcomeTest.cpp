#include <App/UserInterface.h>
#include <App/Views/Account/SignInMyTavuPopup.h>
#include <App/Views/Shell/TavuShellDataSource.h>
#include <Core/Application/AccountBehaviors.h>
#include <Core/Application/AppCore.h>
#include <Foundation/Account/AccountFollower.h>
#include <Foundation/Account/Credentials.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Servers/OpenServer.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/ServerManagerState.h>
#include <Net/Devices/TavuServerManager.h>
#include <StandIn/AccountService.h>
#include <Support/Await.h>
#include <Support/Keyring.h>
#include <Support/Pictures.h>

#include <QDir>

using namespace std::chrono_literals;
using namespace Tavu;

namespace {

/// Remembers the account from run to run, and keeps off the network.
struct KeptAccount : IServerFinder, Async::Object {
    explicit KeptAccount(TavuNet::TavuServerManagerState& state) : state(state) {}
    Async::Task<> RestoreAsync() override {
        TavuNet::TavuServerManager::Current()->Restore(state);
        co_return;
    }
    Async::Task<> StartAsync(std::stop_token) override { co_return; }
    Async::Task<> RefreshAsync() override {
        if (search) co_await search->Awaited();
    }
    void Resume(std::stop_token) override {}
    TavuNet::TavuServerManagerState& state;
    std::optional<Async::Completion<>> search;  ///< for one that takes its time
};

/// The program from its start to its end.
struct Program {
    explicit Program(TavuNet::TavuServerManagerState& state) : account(Async::Make<KeptAccount>(state)) {
        clock.Run();
        preferences->PreviousVersion.Set(Preferences::Version());
        Await(preferences->MigrateAsync());
        auto& behaviors = core->Behaviors();
        behaviors.Add(std::make_shared<LockAccountWhenAppResumesAfterCoolOffPeriodApplicationBehavior>(manager, clock));
        behaviors.Add(std::make_shared<ReactToUserSignOutApplicationBehavior>(manager));
        QObject::connect(core.get(), &AppCore::ended, [this] { hasEnded = true; });
        Await(core->LaunchAsync({}));
        EXPECT_TRUE(QTest::qWaitForWindowExposed(&userInterface->Window()));
    }
    ~Program() {
        Await(core->ExitAsync(SuspensionReason::WindowClosed));
        account->state = manager.GetPersistenceState();
        core.reset();
        const QPointer<QObject> page(userInterface->RootFrame().CurrentPage());
        userInterface.reset();
        Eventually([&] { return !page; });  // as at the end of the main thread
    }

    Async::TurnedClock clock;
    Foundation foundation;
    std::shared_ptr<Preferences> preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
    TavuNet::TavuServerManager manager;
    std::shared_ptr<AccountFollower> follower = Async::Make<AccountFollower>(manager, *preferences, foundation.events);
    std::shared_ptr<KeptAccount> account;
    std::shared_ptr<UserInterface> userInterface = Async::Make<UserInterface>();
    Platform::RunMarker marker{QDir::tempPath() +
                               QStringLiteral("/tavu-program-%1").arg(QCoreApplication::applicationPid())};
    std::shared_ptr<AppCore> core = Async::Make<AppCore>(
        AppCore::Around{foundation, *preferences, manager, *account, *follower, *userInterface, marker, clock});
    bool hasEnded = false;
};

}  // namespace

/// Presses what it says, by mouse, by finger, or with the keyboard alone.
class Welcome : public testing::TestWithParam<const char*> {
protected:
    void SetUp() override {
        TavuNet::MyTavuHosts::Initialize({.accountServices = {service.Url().toString()}});
        program.emplace(state);
    }

    QQuickWindow& Window() { return program->userInterface->Window(); }
    QQuickItem* Find(const QString& text) { return FindByText(Window().contentItem(), text); }
    bool Shows(const QString& text) {
        return Eventually([&] { return Find(text) != nullptr; });
    }
    void TakePictureAtRest(const QString& name) {
        QTest::qWait(700);  // until everything is in its place, for people to look at
        TakePicture(Window(), name);
    }
    void Press(const QString& text) {
        ASSERT_TRUE(Shows(text)) << text.toStdString();
        Window().grabWindow();  // what has just come gets its place with a frame
        const std::string_view by = GetParam();
        if (by == "keyboard") {
            const auto isThere = [&] {
                const auto* focused = Window().activeFocusItem();
                return focused && focused->property("text").toString() == text;
            };
            for (int steps = 0; !isThere() && steps < 40; ++steps) QTest::keyClick(&Window(), Qt::Key_Tab);
            ASSERT_TRUE(isThere()) << "Tab leads nowhere near " << text.toStdString();
            QTest::keyClick(&Window(), Qt::Key_Return);
        } else if (by == "finger") {
            const auto* item = Find(text);
            const QPoint place = item->mapToScene(item->boundingRect().center()).toPoint();
            QTest::touchEvent(&Window(), finger.get()).press(0, place);
            QTest::touchEvent(&Window(), finger.get()).release(0, place);
        } else {
            Click(*Find(text));
        }
    }
    void Type(const QByteArray& keys) {
        for (const char key : keys) QTest::keyClick(&Window(), key);
    }
    void SignIn(const QByteArray& name, const QByteArray& password) {
        Press("Sign in");
        ASSERT_TRUE(Shows("Cancel"));
        Type(name);
        QTest::keyClick(&Window(), Qt::Key_Return);
        Type(password);
        QTest::keyClick(&Window(), Qt::Key_Return);
    }
    void SignInAsTom() {
        SignIn("tom", "lantern");
        ASSERT_TRUE(Shows("Home"));
    }
    /// The service keeps its answer back until `HasItsAnswer`.
    void Delay(const QString& path) {
        service.Disturb("POST " + path, [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    }
    bool WasAsked(const QString& path) {
        return Eventually([&] { return !service.Log(path).empty(); });
    }
    bool HasItsAnswer() {
        service.Release();
        return Eventually([&] { return !program->manager.Session().IsChoosing(); });
    }
    const TavuNet::MyTavuAccount& Account() { return program->manager.MyTavuAccount(); }
    void Restart() {
        program.reset();
        program.emplace(state);
    }
    void Sleep(std::chrono::seconds time) {
        program->clock.Stop();
        Await(program->core->SuspendAsync(SuspensionReason::MachineSleeps));
        program->clock.Turn(time);
        program->core->Resume();
        program->clock.Run();
    }

    StandIn::AccountService service;
    TavuNet::TavuServerManagerState state;
    const std::unique_ptr<QPointingDevice> finger{QTest::createTouchDevice()};
    std::optional<Program> program;
};

TEST_P(Welcome, LeadsToTheShelvesWithinAMinute) {
    ASSERT_TRUE(Shows("Sign in"));
    SignIn("tom", "candle");
    EXPECT_TRUE(Shows("Invalid email, username, or password."));
    TakePictureAtRest("sign-in");
    Type("lantern");  // the wrong one is marked, so this takes its place
    QTest::keyClick(&Window(), Qt::Key_Return);
    ASSERT_TRUE(Shows("Home"));
    ASSERT_TRUE(Shows("No server found")) << "which takes the keyboard";

    Press("Tom");  // the account button: somebody else may sit there now
    ASSERT_TRUE(Shows("Who’s watching?"));
    EXPECT_FALSE(Find("Home"));
    Press("Tom");
    ASSERT_TRUE(Shows("Enter your PIN"));
    Type("4711");
    EXPECT_TRUE(Shows("Home"));

    Restart();
    ASSERT_TRUE(Shows("Who’s watching?"));
    EXPECT_FALSE(Find("Home"));
    Type("4711");
    EXPECT_TRUE(Shows("Home"));

    service.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Restart();
    ASSERT_TRUE(Shows("Enter your PIN"));
    Type("4711");
    EXPECT_TRUE(Shows("Home"));
    service.EndDisturbances();

    program->manager.Session().SignOutMyTavu();
    EXPECT_TRUE(Shows("Sign in"));
    Restart();
    EXPECT_TRUE(Shows("Home")) << "the welcome is for the first time";
    EXPECT_FALSE(Account().IsSignedIn());
}

INSTANTIATE_TEST_SUITE_P(By, Welcome, testing::Values("mouse", "keyboard", "finger"),
                         [](const auto& info) { return std::string(info.param); });

/// The same program, for what does not depend on that.
class Pause : public Welcome {};

TEST_P(Pause, AsksForThePinAfterMoreThanFiveSeconds) {
    SignInAsTom();
    Sleep(4s);
    Async::Home::Settle();
    EXPECT_TRUE(Shows("Home"));
    EXPECT_FALSE(Account().isLocked);
    Sleep(5s);
    EXPECT_FALSE(Account().isLocked);

    const auto question = Dialogs::AskAsync(SimpleYesNoDialog("Delete", "Really?"));  // it shows something of the page
    ASSERT_TRUE(Shows("Delete"));
    Sleep(6s);
    ASSERT_TRUE(Shows("Who’s watching?"));
    EXPECT_EQ(Await(question), SimpleYesNoDialogOutcome::No);
    EXPECT_TRUE(Eventually([&] { return !Find("Delete"); }));
    EXPECT_FALSE(Find("Home"));

    Sleep(6s);  // and falls asleep again
    ASSERT_TRUE(Shows("Who’s watching?"));
    Type("4711");
    EXPECT_TRUE(Shows("Home"));
    EXPECT_FALSE(program->hasEnded);

    ASSERT_TRUE(Shows("Tom"));
    const QPoint account = Find("Tom")->mapToScene({9, 9}).toPoint();
    QTest::mouseClick(&Window(), Qt::RightButton, {}, account);
    ASSERT_TRUE(Shows("Sign out"));
    Sleep(6s);
    ASSERT_TRUE(Shows("Who’s watching?"));
    EXPECT_TRUE(Eventually([&] { return !Find("Sign out"); })) << "its menu is gone, too";
}

TEST_P(Pause, ShowsNothingOfThePageOverThePin) {
    SignInAsTom();
    Sleep(6s);
    ASSERT_TRUE(Shows("Who’s watching?"));
    Toast::Current()->SetIsAppInForeground(true);
    Toast::Show({.type = MessageType::Error, .content = "Attic is away"});
    const auto question = Dialogs::AskAsync(SimpleYesNoDialog("Delete", "Really?"));
    EXPECT_EQ(Await(Async::Make<SignInMyTavuPopup>()->ShowAsync({})), SignInMyTavuPopupOutcome::Cancel);
    Async::Home::Settle();
    EXPECT_FALSE(Find("Attic is away"));
    EXPECT_FALSE(Find("Delete"));

    Type("4711");
    EXPECT_TRUE(Shows("Attic is away"));
    ASSERT_TRUE(Shows("Delete")) << "the question has waited for him";
    Async::Home::Settle();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(Window().activeFocusItem(), Find("No"));
    Press("Yes");
    EXPECT_EQ(Await(question), SimpleYesNoDialogOutcome::Yes);
}

TEST_P(Pause, EndsWhatWasTypedBeforeIt) {
    Delay("/users/sign_in.xml");
    SignIn("tom", "lantern");
    ASSERT_TRUE(WasAsked("/users/sign_in.xml"));
    Sleep(1h);
    ASSERT_TRUE(HasItsAnswer());
    EXPECT_FALSE(Account().IsSignedIn());
    service.EndDisturbances();
    Restart();

    SignInAsTom();
    Sleep(6s);
    ASSERT_TRUE(Shows("Who’s watching?"));
    Delay("/api/home/users/*/switch");
    Type("4711");
    ASSERT_TRUE(WasAsked("/api/home/users/*/switch"));
    Sleep(1h);
    ASSERT_TRUE(Shows("Who’s watching?"));
    ASSERT_TRUE(HasItsAnswer());
    EXPECT_TRUE(Account().isLocked);
}

TEST_P(Pause, LeavesNothingToTheNextUser) {
    StandIn::MediaServer attic;
    SignInAsTom();
    Await(OpenServerAsync(attic.Url().toString(), {}));
    ASSERT_TRUE(Shows("Continue watching"));
    Sleep(6s);
    const auto search = program->account->search.emplace();
    Press("Mia");
    ASSERT_TRUE(Shows("Home"));
    EXPECT_FALSE(Find("Continue watching"));
    EXPECT_FALSE(Find("Movies"));
    search.Set();
}

TEST_P(Pause, HidesThePagesOfSomebodyWhoseTokenCannotBeRead) {
    StandIn::MediaServer attic;
    SignInAsTom();
    Await(OpenServerAsync(attic.Url().toString(), {}));
    ASSERT_TRUE(Shows("Continue watching"));
    program.reset();
    state.myTavuAccount.accessToken.clear();
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    program.emplace(state);
    EXPECT_TRUE(Shows("Sign in"));
    EXPECT_FALSE(Find("Continue watching"));
}

TEST_P(Pause, NamesTheNewUserAfterAStartWithoutTheService) {
    SignInAsTom();
    service.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Restart();
    ASSERT_TRUE(Shows("Enter your PIN"));
    Type("4711");
    ASSERT_TRUE(Shows("No server found"));
    service.EndDisturbances();
    Press("Tom");
    ASSERT_TRUE(Shows("Who’s watching?"));
    Press("Mia");
    ASSERT_TRUE(Shows("Home"));
    EXPECT_TRUE(Shows("Mia"));
}

TEST_P(Pause, EndsTheProgramWhenNobodyCanGoOn) {
    SignInAsTom();
    Sleep(6s);
    ASSERT_TRUE(Shows("Who’s watching?"));
    const auto news = ShowSimpleDialogAsync("Attic", "It waits for Tom, and keeps nothing else waiting.");
    service.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Press("Mia");
    ASSERT_TRUE(Shows("Tavu could not switch to this user."));
    Press("OK");
    EXPECT_TRUE(Eventually([&] { return program->hasEnded; }));
    EXPECT_FALSE(Find("Attic"));
}

TEST_P(Pause, ComesBackToTheWelcomeUntilSomebodyDecides) {
    const QSize size = Window().size();
    Window().resize(420, 800);
    TakePictureAtRest("welcome-narrow");
    Window().resize(size);
    TakePictureAtRest("welcome");
    Press("Not now");
    ASSERT_TRUE(Shows("Home"));
    Restart();
    Press("Use it without an account");
    Press("Cancel");
    Press("Use it without an account");
    Press("Go on");
    ASSERT_TRUE(Shows("Home"));
    Restart();
    EXPECT_TRUE(Shows("Home"));
}

TEST_P(Pause, SaysWhenTheAccountIsNotValidAnyMore) {
    SignInAsTom();
    service.EndSessions("tom");
    Restart();
    ASSERT_TRUE(Shows("Please Sign In Again"));
    Press("OK");
    EXPECT_TRUE(Shows("Home"));
    EXPECT_FALSE(Account().IsSignedIn());
    EXPECT_FALSE(program->hasEnded);
}

TEST_P(Pause, CannotCloseWhileItCreatesAnAccount) {
    Press("Create an account");
    ASSERT_TRUE(Shows("Create account"));
    QTest::keyClick(&Window(), Qt::Key_F12);  // the key for the way home
    ASSERT_TRUE(Eventually([&] { return !Find("Create account"); })) << "until then it can";
    Press("Create an account");
    ASSERT_TRUE(Shows("Create account"));
    Type("ann@home.example");
    QTest::keyClick(&Window(), Qt::Key_Return);
    Type("sea");
    QTest::keyClick(&Window(), Qt::Key_Return);
    Type("sx");
    EXPECT_TRUE(Shows("Your passwords do not match"));
    QTest::keyClick(&Window(), Qt::Key_Backspace);
    EXPECT_TRUE(Eventually([&] { return !Find("Your passwords do not match"); })) << "a correct beginning";
    Type("ea");
    QTest::keyClick(&Window(), Qt::Key_Backtab);
    QTest::keyClick(&Window(), Qt::Key_Backtab);
    QTest::keyClick(&Window(), Qt::Key_Backtab);
    Type("ann");
    TakePictureAtRest("create-account");
    Delay("/users.xml");
    Press("Create account");
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_TRUE(Shows("Create account"));
    service.Release();
    EXPECT_TRUE(Shows("Home"));
    EXPECT_EQ(Account().userName, "ann");
}

INSTANTIATE_TEST_SUITE_P(By, Pause, testing::Values("mouse"));

/// The desktop keeps the password.
class Password : public Welcome {
protected:
    void SetUp() override {
        static const PrivateBus bus;
        keyring.emplace(Keyring::Unlocked);
        Welcome::SetUp();
    }
    std::optional<Keyring> keyring;
};

TEST_P(Password, SignsInByItselfButDoesNotReplaceThePin) {
    SignInAsTom();
    ASSERT_TRUE(Eventually([] { return Await(Credentials::GetAsync()).has_value(); }));
    program.reset();
    state = {};  // the file is lost
    program.emplace(state);
    ASSERT_TRUE(Shows("Who’s watching?"));
    EXPECT_TRUE(Account().isLocked);

    program.reset();
    state = {};
    service.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    program.emplace(state);
    ASSERT_TRUE(Shows("No server found")) << "nobody can sign in";
    Await(program->follower->SignInFromCredentialsAsync());  // so that the next one does not share this failure
    service.EndDisturbances();
    Press("Refresh");
    ASSERT_TRUE(Shows("Who’s watching?"));
    Type("4711");
    ASSERT_TRUE(Shows("Home"));

    program->manager.Session().SignOutMyTavu();
    EXPECT_FALSE(Await(Credentials::GetAsync()).has_value());
    Restart();
    ASSERT_TRUE(Shows("Home"));
    Press("Refresh");
    Async::Home::Settle();
    EXPECT_FALSE(Account().IsSignedIn());
}

TEST_P(Password, AsksWhoIsThereAlsoWithoutAPin) {
    SignIn("jane", "harbour");
    ASSERT_TRUE(Shows("Home"));
    ASSERT_TRUE(Eventually([] { return Await(Credentials::GetAsync()).has_value(); }));
    program.reset();
    state = {};
    program.emplace(state);
    EXPECT_TRUE(Shows("Who’s watching?"));
}

TEST_P(Password, IsOfNoUseAfterASignOutThatCouldNotRemoveIt) {
    SignInAsTom();
    ASSERT_TRUE(Eventually([] { return Await(Credentials::GetAsync()).has_value(); }));
    qputenv("KDE_SESSION_VERSION", "5");  // there the keyring counts as locked
    program->manager.Session().SignOutMyTavu();
    Await(Credentials::GetAsync());
    qunsetenv("KDE_SESSION_VERSION");
    Restart();
    EXPECT_FALSE(Await(program->follower->SignInFromCredentialsAsync()));
    EXPECT_FALSE(Account().IsSignedIn());

    SignInAsTom();
    EXPECT_TRUE(Eventually([] { return Await(Credentials::GetAsync()).has_value(); })) << "the next one counts";
}

INSTANTIATE_TEST_SUITE_P(By, Password, testing::Values("mouse"));
