#include <App/Popups/Dialogs.h>
#include <App/Views/Account/SignInMyTavuPopup.h>
#include <App/Views/Account/SwitchHomeUserAccountPopup.h>
#include <Foundation/Account/Credentials.h>
#include <Net/Account/MyTavuSession.h>

#include <App/WindowTest.h>
#include <StandIn/AccountService.h>
#include <StandIn/MediaServer.h>
#include <Support/Keyring.h>

#include <QStyleHints>

using namespace std::chrono_literals;
using namespace Tavu;

/// Presses buttons by their text: with the mouse, a finger, or the keyboard alone.
class Welcome : public WindowTest, public testing::WithParamInterface<const char*> {
protected:
    void SetUp() override {
        QGuiApplication::styleHints()->setMouseDoubleClickInterval(0);  // no key is pressed twice by mistake here
        UseAccountService(service);
        Restart();
    }
    void Restart() {
        Start();
        Launch();
    }

    void Press(const QString& text) {
        ASSERT_TRUE(Shows(text)) << text.toStdString();
        Window().grabWindow();  // new items get their place when a frame is drawn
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
        return Eventually([&] { return !Manager().Session().IsChoosing(); });
    }
    const TavuNet::MyTavuAccount& Account() { return Manager().MyTavuAccount(); }
    void Sleep(std::chrono::seconds time) {
        program->clock.Stop();
        Await(program->application->Core().SuspendAsync(SuspensionReason::MachineSleeps));
        program->clock.Advance(time);
        program->application->Core().Resume();
        program->clock.Run();
    }

    StandIn::AccountService service;
    const std::unique_ptr<QPointingDevice> finger{QTest::createTouchDevice()};
};

TEST_P(Welcome, LeadsToTheShelvesWithinAMinute) {
    ASSERT_TRUE(Shows("Sign in"));
    SignIn(" tom ", "candle");  // with spaces, as when it was pasted
    EXPECT_TRUE(Shows("Invalid email, username, or password."));
    TakeFinishedPicture("sign-in");
    const auto* form = Window().activeFocusItem();
    while (form && !form->inherits("QQuickFlickable")) form = form->parentItem();
    ASSERT_TRUE(form);
    EXPECT_EQ(form->property("contentY"), 0) << "the form shows its heading, above the card";
    Type("lantern");  // the wrong one is marked, so this takes its place
    EXPECT_FALSE(Find("Invalid email, username, or password.")) << "this password was not tried yet";
    QTest::keyClick(&Window(), Qt::Key_Return);
    ASSERT_TRUE(Shows("Home"));
    ASSERT_TRUE(Shows("No server found")) << "the page takes the focus";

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

    Manager().Session().SignOutMyTavu();
    EXPECT_TRUE(Shows("Sign in"));
    Restart();
    EXPECT_TRUE(Shows("Home")) << "the welcome is for the first run";
    EXPECT_FALSE(Account().IsSignedIn());
}

INSTANTIATE_TEST_SUITE_P(By, Welcome, testing::Values("mouse", "keyboard", "finger"),
                         [](const auto& info) { return std::string(info.param); });

/// Tests that are the same for mouse, finger and keyboard.
class Pause : public Welcome {};

TEST_P(Pause, SaysThatTheAccountServiceIsAway) {
    const auto saysSo = [&] { return Shows("Can’t reach your Tavu account. Check that this device is online."); };
    service.Disturb("/api/home/users", [](HttpAnswer& answer) { answer.hangsUp = true; });
    SignIn("tom", "lantern");
    EXPECT_TRUE(saysSo());
    Delay("/users/sign_in.xml");
    service.ClearLog();
    QTest::keyClick(&Window(), Qt::Key_Return);
    ASSERT_TRUE(WasAsked("/users/sign_in.xml"));
    program->clock.Advance(16s);
    EXPECT_TRUE(saysSo());
    service.Release();
}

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

    Press("Settings");
    Press("Account");
    ASSERT_TRUE(Shows("Username: tom"));
    Sleep(6s);
    ASSERT_TRUE(Shows("Who’s watching?"));
    EXPECT_TRUE(Eventually([&] { return !Find("Username: tom"); })) << "the settings are gone, too";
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
    ASSERT_TRUE(Shows("Delete")) << "the question has waited for the user";
    Async::Home::Settle();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(Window().activeFocusItem(), Find("No"));
    Press("Yes");
    EXPECT_EQ(Await(question), SimpleYesNoDialogOutcome::Yes);
    EXPECT_TRUE(Shows("Attic is away"));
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
    const auto search = program->finder->search.emplace();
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
    ASSERT_TRUE(QFile::remove(Platform::ConfigFolder() + "/settings.key"));
    attic.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Restart();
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

TEST_P(Pause, DoesNotWaitForASilentService) {
    SignInAsTom();
    program.reset();
    service.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    service.ClearLog();
    Restart();
    ASSERT_TRUE(WasAsked("/api/home/users"));
    EXPECT_TRUE(Shows("Mia")) << "from the last list of the service";
    Press("Tom");
    ASSERT_TRUE(Shows("Enter your PIN"));
    Type("1234");
    EXPECT_TRUE(Shows("Incorrect PIN"));
    ASSERT_TRUE(Eventually([] {
        const auto popup = PopupHost::Current()->Find<SwitchHomeUserAccountPopup>();
        return popup->State() == SwitchHomeUserAccountPopup::UiState::PinEntry;
    }));
    Type("4711");
    EXPECT_TRUE(Shows("Home"));
    EXPECT_TRUE(service.Log("POST /api/home/users/**").empty());
    service.EndDisturbances();
    service.Release();
}

TEST_P(Pause, LetsPeopleChooseAgainWhileTheServiceIsAway) {
    SignInAsTom();
    program.reset();
    service.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Restart();
    ASSERT_TRUE(Shows("Mia"));
    service.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    service.Release();
    Press("Mia");
    ASSERT_TRUE(Shows("Couldn’t switch to this user. Check that this device is online."));
    Press("OK");
    ASSERT_TRUE(Shows("Who’s watching?"));
    Press("Tom");
    ASSERT_TRUE(Shows("Enter your PIN"));
    Type("4711");
    EXPECT_TRUE(Shows("Home"));
    EXPECT_FALSE(program->hasEnded);
    service.EndDisturbances();
}

TEST_P(Pause, LetsTheLastUserContinueAfterAWrongTap) {
    SignInAsTom();
    Sleep(6s);
    ASSERT_TRUE(Shows("Who’s watching?"));
    service.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Press("Mia");
    ASSERT_TRUE(Shows("Couldn’t switch to this user. Check that this device is online."));
    Press("OK");
    ASSERT_TRUE(Shows("Who’s watching?"));
    Press("Tom");
    ASSERT_TRUE(Shows("Enter your PIN"));
    Type("4711");
    EXPECT_TRUE(Eventually([&] { return !IsShown("Enter your PIN") && !Manager().MyTavuAccount().isLocked; }));
    EXPECT_FALSE(program->hasEnded);
    service.EndDisturbances();
}

TEST_P(Pause, ComesBackToTheWelcomeUntilSomebodyDecides) {
    const QSize size = Window().size();
    Window().resize(420, 800);
    TakeFinishedPicture("welcome-narrow");
    Window().resize(size);
    TakeFinishedPicture("welcome");
    for (const auto key : {Qt::Key_Down, Qt::Key_Down, Qt::Key_Right, Qt::Key_Return}) QTest::keyClick(&Window(), key);
    ASSERT_TRUE(Shows("Home"));
    Restart();
    Press("Continue without an account");
    Press("Cancel");
    Press("Continue without an account");
    Press("Continue");
    ASSERT_TRUE(Shows("Home"));
    Restart();
    EXPECT_TRUE(Shows("Home"));
}

TEST_P(Pause, SaysWhenTheAccountIsNotValidAnyMore) {
    SignInAsTom();
    Start();
    service.EndSessions("tom");
    Launch();
    ASSERT_TRUE(Shows("Please Sign In Again"));
    Press("OK");
    EXPECT_TRUE(Shows("Home"));
    EXPECT_FALSE(Account().IsSignedIn());
    EXPECT_FALSE(program->hasEnded);
}

TEST_P(Pause, KeepsTheUserWhenTheServiceErrsForAMoment) {
    SignInAsTom();
    Start();
    std::atomic isFirst = true;
    service.Disturb("/**", [&](HttpAnswer& answer) {
        if (isFirst.exchange(false)) answer = StandIn::AccountService::Refusal(401, "Who?");
    });
    Launch();
    ASSERT_TRUE(Shows("Mia"));
    EXPECT_FALSE(isFirst);
    Press("Tom");
    ASSERT_TRUE(Shows("Enter your PIN"));
    Type("4711");
    EXPECT_TRUE(Shows("Home"));
    EXPECT_TRUE(Account().IsSignedIn());
    EXPECT_FALSE(IsShown("Please Sign In Again"));
    service.EndDisturbances();
}

TEST_P(Pause, CannotCloseWhileItCreatesAnAccount) {
    Press("Create an account");
    ASSERT_TRUE(Shows("Create account"));
    QTest::keyClick(&Window(), Qt::Key_F12);  // the key for the way home
    ASSERT_TRUE(Eventually([&] { return !Find("Create account"); })) << "the form can be closed before it is sent";
    Press("Create an account");
    ASSERT_TRUE(Shows("Create account"));
    Type("ann ");
    QTest::keyClick(&Window(), Qt::Key_Return);
    Type("ann@home.example");
    QTest::keyClick(&Window(), Qt::Key_Return);
    Type("sea");
    QTest::keyClick(&Window(), Qt::Key_Return);
    Type("sx");
    EXPECT_TRUE(Shows("Your passwords do not match"));
    QTest::keyClick(&Window(), Qt::Key_Return);  // the focus stays at the wrong password
    QTest::keyClick(&Window(), Qt::Key_Backspace);
    EXPECT_TRUE(Eventually([&] { return !Find("Your passwords do not match"); })) << "a correct beginning";
    Type("ea");
    TakeFinishedPicture("create-account");
    Delay("/users.xml");
    QTest::keyClick(&Window(), Qt::Key_Return);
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
    const QString servers = Platform::DataFolder() + "/ServerManagerState.xml";  // and who was signed in
};

TEST_P(Password, SignsInByItselfButDoesNotReplaceThePin) {
    SignInAsTom();
    ASSERT_TRUE(Eventually([] { return Await(Credentials::GetAsync()).has_value(); }));
    program.reset();
    ASSERT_TRUE(QFile::remove(servers));
    Restart();
    ASSERT_TRUE(Shows("Who’s watching?"));
    EXPECT_TRUE(Account().isLocked);

    program.reset();
    ASSERT_TRUE(QFile::remove(servers));
    service.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Restart();
    ASSERT_TRUE(Shows("No server found")) << "nobody can sign in without the service";
    Await(program->process.accountFollower
              ->SignInFromCredentialsAsync());  // so that the next one does not share this failure
    service.EndDisturbances();
    Press("Refresh");
    ASSERT_TRUE(Shows("Who’s watching?"));
    Type("4711");
    ASSERT_TRUE(Shows("Home"));

    const auto signIn = program->process.accountFollower->SignInFromCredentialsAsync();  // by a page that refreshes
    Manager().Session().SignOutMyTavu();
    EXPECT_FALSE(Await(signIn));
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
    ASSERT_TRUE(QFile::remove(servers));
    Restart();
    EXPECT_TRUE(Shows("Who’s watching?"));
}

TEST_P(Password, IsOfNoUseAfterASignOutThatCouldNotRemoveIt) {
    SignInAsTom();
    ASSERT_TRUE(Eventually([] { return Await(Credentials::GetAsync()).has_value(); }));
    keyring->Hang();
    Manager().Session().SignOutMyTavu();
    Await(Credentials::GetAsync());
    keyring->GoOn();
    Restart();
    EXPECT_FALSE(Await(program->process.accountFollower->SignInFromCredentialsAsync()));
    EXPECT_FALSE(Account().IsSignedIn());

    SignInAsTom();
    EXPECT_TRUE(Eventually([] { return Await(Credentials::GetAsync()).has_value(); }))
        << "the next sign-in stores the password again";
}

INSTANTIATE_TEST_SUITE_P(By, Password, testing::Values("mouse"));
