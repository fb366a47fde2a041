#include <App/Views/Account/HomeUserSelection.h>
#include <App/Views/Account/SwitchHomeUserAccountPopup.h>
#include <App/WindowTest.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/TavuException.h>
#include <StandIn/AccountService.h>
#include <StandIn/MediaServer.h>

using namespace std::chrono_literals;
using StandIn::AccountService;
using TavuNet::MyTavuSession;

/// Tom was here last. He has a PIN.
class HomeUsers : public WindowTest {
protected:
    void SetUp() override {
        UseAccountService(service);
        Start();
        selection = Tavu::HomeUserSelection::Current();
    }

    Async::Task<bool> Ask(const QString& name = "tom", const QString& password = "lantern") {
        service.EndDisturbances();
        Await(Manager().Session().SignInMyTavuAsync(name, password, MyTavuSession::PinLock::Closed, 5s));
        const auto answer = selection->SelectHomeUserAccountAsync(Tavu::HomeUserSelection::Initiative::Application);
        EXPECT_TRUE(Shows("Who’s watching?"));
        return answer;
    }
    bool IsBright(const QString& picture, QPoint place) {
        return TakePicture(Window(), picture).pixelColor(place).lightness() > 80;
    }

    AccountService service;
    Tavu::HomeUserSelection* selection = nullptr;
};

TEST_F(HomeUsers, TellWhatCameOfEachAnswer) {
    bool isRefused = false;
    std::atomic<int> asked = 0;
    const QObject test;  // the program ends after it
    QObject::connect(&Manager(), &TavuNet::TavuServerManager::myTavuUnauthorizedError, &test,
                     [&] { isRefused = true; });
    enum End { In, AskedAgain, MayChooseAgain, MayChooseAmongTheRest, Refused };
    const auto refusal = AccountService::Refusal;
    const struct {
        const char* user;
        QByteArray pin;
        std::optional<HttpAnswer> answer;  // else the service decides
        End end;
        const char* text = "";
        int times = 100;             // how often the service gives the answer
        bool isListMissing = false;  // the service does not say who has a PIN
    } cases[] = {
        {"Tom", "4711", {}, In},
        {"Mia", "", {}, In},
        {"Tom", "1234", {}, AskedAgain},
        {"Tom", "4711", refusal(422, "No"), AskedAgain},
        {"Tom", "4711", refusal(401, "Invalid authentication token"), Refused},
        {"Tom", "4711", refusal(422, "Invalid authentication token"), Refused},
        {"Mia", "", refusal(401, "No"), Refused},
        {"Mia", "", refusal(422, "No"), Refused},
        {"Mia", "", refusal(422, "No"), MayChooseAgain, "", 100, true},
        {"Tom", "4711", refusal(422, "No"), AskedAgain, "", 100, true},
        {"Mia", "", refusal(401, "Invalid authentication token"), In, "", 1},
        {"Mia", "", refusal(404, "Who?"), MayChooseAmongTheRest, "User not found"},
        {"Tom", "4711", refusal(404, "Who?"), Refused, "User not found"},
        // The service cannot answer, but this device can check Tom's own PIN.
        {"Tom", "4711", refusal(407, "Proxy"), In},
        {"Tom", "4711", refusal(429, "Too many"), In},
        {"Tom", "4711", refusal(500, "Oh"), In},
        {"Tom", "4711", refusal(503, "Out for lunch"), In},
        {"Tom", "4711", HttpAnswer{.hangsUp = true}, In},
        {"Tom", "4711", HttpAnswer::Html("<p>Welcome to the hotel"), In},
        {"Tom", "1234", refusal(504, "Late"), AskedAgain},
        {"Mia", "", refusal(502, "Oh"), MayChooseAgain},
    };
    for (const auto& [user, pin, answer, end, text, times, isListMissing] : cases) {
        SCOPED_TRACE(std::string(user) + ' ' + pin.toStdString() + ' ' + std::to_string(answer ? answer->status : 0));
        isRefused = false;
        asked = 0;
        const auto isChosen = Ask();
        const auto refuse = [&, times](HttpAnswer& given) {
            if (asked++ < times) given = *answer;
        };
        if (answer) service.Disturb("POST /api/home/users/*/switch", refuse);
        ASSERT_TRUE(Shows(user));
        if (isListMissing) service.Disturb("GET /api/home/users", [](HttpAnswer& given) { given.status = 500; });
        Press(user);
        if (!pin.isEmpty()) {
            ASSERT_TRUE(Shows("Enter your PIN"));
            Type(pin);
        }
        if (*text) EXPECT_TRUE(Shows(text));
        if (end == AskedAgain) {
            EXPECT_TRUE(Shows("Incorrect PIN"));
            EXPECT_TRUE(Manager().MyTavuAccount().isLocked);
            ASSERT_TRUE(Eventually([] {
                const auto popup = Tavu::PopupHost::Current()->Find<Tavu::SwitchHomeUserAccountPopup>();
                return popup->State() == Tavu::SwitchHomeUserAccountPopup::UiState::PinEntry;
            }));
            EXPECT_TRUE(IsShown("Incorrect PIN")) << "until the next digit";
            Type("47");  // the old digits are gone
            EXPECT_TRUE(Shows("Enter your PIN"));
            EXPECT_FALSE(isChosen.IsDone());
            selection->Close();
        } else if (end == MayChooseAgain || end == Refused) {
            const QString hint = end == MayChooseAgain ? " Check that this device is online." : "";
            ASSERT_TRUE(Shows("Couldn’t switch to this user." + hint));
            Press("OK");
        }
        if (end == MayChooseAgain || end == MayChooseAmongTheRest) {
            EXPECT_TRUE(Shows("Who’s watching?"));
            EXPECT_TRUE(Manager().MyTavuAccount().isLocked);
            EXPECT_FALSE(isChosen.IsDone());
            selection->Close();
        }
        EXPECT_EQ(Await(isChosen), end == In);
        EXPECT_EQ(isRefused, end == Refused);
        if (end == In) EXPECT_FALSE(Manager().MyTavuAccount().isLocked);
        if (end == In) EXPECT_EQ(Manager().MyTavuAccount().title, user);
    }
}

/// The administrator changes PINs on another device, after this one has listed the users.
TEST_F(HomeUsers, GetAPinOrLoseItElsewhere) {
    const struct {
        const char* account;
        const char* password;
        QByteArray pin;  // Mia's, since the list was loaded
    } cases[] = {
        {"tom", "lantern", "0815"},
        {"jane", "harbour", "0815"},  // she needs no PIN, old or new
        {"tom", "lantern", ""},
    };
    bool isRefused = false;
    const QObject test;  // the program ends after it
    QObject::connect(&Manager(), &TavuNet::TavuServerManager::myTavuUnauthorizedError, &test,
                     [&] { isRefused = true; });
    for (const auto& [account, password, pin] : cases) {
        SCOPED_TRACE(std::string(account) + ' ' + pin.toStdString());
        service.SetPin("mia", pin.isEmpty() ? "1234" : "");
        Await(Manager().Session().SignInMyTavuAsync(account, password, MyTavuSession::PinLock::Open, 5s));
        const auto isChosen = selection->SelectHomeUserAccountAsync(Tavu::HomeUserSelection::Initiative::User);
        ASSERT_TRUE(Shows("Who’s watching?"));
        service.SetPin("mia", pin);
        Press("Mia");
        if (account == QByteArray("tom")) {
            ASSERT_TRUE(Shows("Enter your PIN"));
            Type(pin.isEmpty() ? "1234" : pin);
        }
        EXPECT_TRUE(Await(isChosen));
        EXPECT_EQ(Manager().MyTavuAccount().title, "Mia");
        EXPECT_FALSE(isRefused);
    }
}

TEST_F(HomeUsers, BeginAtTheirShelvesWithTheKeyboard) {
    const StandIn::MediaServer server;
    service.List(server);
    Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, 5s));
    Await(Tavu::OpenServerAsync(server.Url().toString(), {}));
    LaunchShell();
    ASSERT_TRUE(Shows("Continue watching"));
    Press("Jane");
    ASSERT_TRUE(Shows("Who’s watching?"));
    service.Disturb("POST /api/home/users/*/switch", [](HttpAnswer& answer) { answer.late = 500ms; });
    Press("Mia");
    ASSERT_TRUE(Eventually([&] { return !Tavu::PopupHost::Current()->Top() && IsShown("Mia"); }));
    Await(Tavu::OpenServerAsync(server.Url().toString(), {}));
    EXPECT_TRUE(Eventually([&] { return Window().activeFocusItem()->inherits("Tavu::Tile"); }))
        << "not at the button that Jane has pressed";
    program.reset();
}

TEST_F(HomeUsers, MayPressEnterAfterTheirPin) {
    Await(Manager().Session().SignInMyTavuAsync("tom", "lantern", MyTavuSession::PinLock::Open, 5s));
    LaunchShell();
    Press("Tom");
    ASSERT_TRUE(Shows("Who’s watching?"));
    Type("4711");
    ASSERT_TRUE(Eventually([] { return !Tavu::PopupHost::Current()->Top(); }));
    QTest::keyClick(&Window(), Qt::Key_Return);
    Async::Home::Settle();
    EXPECT_FALSE(IsShown("Who’s watching?")) << "the last digit has sent the PIN already";
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Shows("Who’s watching?")) << "the button has the focus again";
    program.reset();
}

TEST_F(HomeUsers, TrustWhoManagesTheHomeOnlyWhenItIsKnownThatSheSitsThere) {
    auto isChosen = Ask("jane", "harbour");
    Press("Tom");
    EXPECT_TRUE(Await(isChosen));
    EXPECT_EQ(service.Log("/api/home/users/1002/switch").back().body, "pin=");

    isChosen = Ask("jane", "harbour");
    auto restored = Manager().MyTavuAccount();
    restored.OnDeserialized();  // as after a start
    Manager().SetMyTavuAccount(restored, TavuNet::AccountChange::Locked);
    Press("Tom");
    ASSERT_TRUE(Shows("Enter your PIN"));
    QTest::mouseClick(&Window(), Qt::BackButton, {}, {200, 628});
    service.Disturb("/**", [](HttpAnswer& answer) { answer.hangsUp = true; });
    Press("Jane");
    EXPECT_TRUE(Await(isChosen)) << "she herself has no PIN, and needs no service";
}

TEST_F(HomeUsers, FitIntoASmallWindowHoweverMany) {
    QByteArray users = "<User id='1002' title='Tom' protected='1'/>";
    for (int id = 1; id < 15; ++id) users.prepend("<User id='" + QByteArray::number(id) + "' title='Cousin'/>");
    service.On("GET /api/home/users", HttpAnswer::Xml("<MediaContainer>" + users + "</MediaContainer>"));
    const auto isChosen = Ask();
    Window().resize(800, 480);
    const auto isInSight = [&](const QString& text) {
        return Eventually([&] {
            const auto* item = Find(text);
            return item && QRectF(0, 40, 800, 440).contains(item->mapRectToScene(item->boundingRect()));
        });
    };
    EXPECT_TRUE(isInSight("Tom"));
    TakeFinishedPicture("home-users-many");
    Type("4");
    EXPECT_TRUE(isInSight("Enter your PIN"));
    TakeFinishedPicture("home-users-pin-low");
    Type("711");
    EXPECT_TRUE(Await(isChosen));
}

TEST_F(HomeUsers, SeeTheirPinAboveAKeyboardOnTheScreen) {
    Window().resize(360, 640);
    const auto isChosen = Ask();
    Press("Tom");
    ASSERT_TRUE(Shows("Enter your PIN"));
    const auto items = FindItems<QQuickItem>(*Window().contentItem());
    const auto layer = std::ranges::find_if(items, [](auto* item) { return item->property("covered").isValid(); });
    ASSERT_NE(layer, items.end());
    (*layer)->setProperty("covered", 320);
    EXPECT_TRUE(Eventually([&] {
        const auto* field = Window().activeFocusItem();
        return field->inherits("QQuickTextInput") && field->mapToScene({0, field->height()}).y() <= 320;
    }));
    selection->Close();
    EXPECT_TRUE(Eventually([&] { return isChosen.IsDone(); }));
}

TEST_F(HomeUsers, TakeDigitsWhereTheyBelong) {
    const auto isChosen = Ask();
    QTest::keyClick(&Window(), Qt::Key_Right);  // only shows the ring
    QTest::keyClick(&Window(), Qt::Key_Left);
    Type("4711");
    EXPECT_TRUE(IsShown("Who’s watching?")) << "Jane has no PIN";
    QTest::keyClick(&Window(), Qt::Key_Right);
    Type("a4");  // begins the PIN of the marked user, who was here last
    ASSERT_TRUE(Shows("Enter your PIN"));
    EXPECT_TRUE(Eventually([&] { return IsBright("home-users-pin", {720, 400}); })) << "Tom's picture is visible";
    Type("x7");
    QTest::keyClick(&Window(), Qt::Key_Backspace);
    Type("71");
    QTest::keyClick(&Window(), Qt::Key_Escape);  // back to the others, and the digits are forgotten
    ASSERT_TRUE(Shows("Who’s watching?"));
    EXPECT_TRUE(Eventually([&] { return IsBright("home-users", {545, 440}); }));
    Window().resize(420, 800);
    EXPECT_TRUE(Eventually([&] { return IsBright("home-users-narrow", {140, 340}); }));
    Window().resize(1440, 900);
    QTest::keyClick(&Window(), Qt::Key_Escape);  // here it does nothing
    Press("Tom");
    ASSERT_TRUE(Shows("Enter your PIN"));

    service.Disturb("POST /api/home/users/*/switch",
                    [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Type("4");
    const std::unique_ptr<QPointingDevice> finger(QTest::createTouchDevice());
    QTest::touchEvent(&Window(), finger.get()).press(0, {200, 628});  // beside the cells
    QTest::touchEvent(&Window(), finger.get()).release(0, {200, 628});
    QTest::keyClick(&Window(), Qt::Key_Up);  // to the title bar
    Type("7111234");                         // typing on does not ask the service again
    ASSERT_TRUE(Shows("Signing in…"));
    Type("4711");
    service.Release();
    EXPECT_TRUE(Await(isChosen));
    EXPECT_EQ(service.Log("/api/home/users/1002/switch").size(), 1u);
}

TEST_F(HomeUsers, AreOfferedAsSoonAsTheServiceNamesThem) {
    using enum Tavu::HomeUserSelection::Initiative;
    for (const auto initiative : {Application, User}) {
        Await(Manager().Session().SignInMyTavuAsync("tom", "lantern", MyTavuSession::PinLock::Closed, 5s));
        service.Disturb("/api/home/users", [&](auto& answer) {
            if (initiative == Application) answer.hangsUp = true;
            else answer = HttpAnswer::Xml("<MediaContainer/>");
        });
        EXPECT_THROW(Await(Manager().Session().GetHomeAccountsContainerAsync(MyTavuSession::Refresh::Always)),
                     TavuNet::TavuException);
        const auto isChosen = selection->SelectHomeUserAccountAsync(initiative);
        ASSERT_TRUE(Shows("Tom"));
        program->clock.Advance(10s);
        EXPECT_FALSE(Find("Mia"));
        EXPECT_TRUE(IsShown("Tom"));
        service.EndDisturbances();
        if (initiative == Application) {
            Type("47");
            const auto* popup = Tavu::PopupHost::Current()->Top();
            EXPECT_TRUE(Eventually([&] { return popup->CanGoBack(); }));
            EXPECT_TRUE(IsShown("Enter your PIN")) << "the user may be typing the PIN";
            QTest::keyClick(&Window(), Qt::Key_Escape);
        }
        ASSERT_TRUE(Shows("Mia"));
        Type("4711");
        EXPECT_TRUE(Await(isChosen));
        EXPECT_EQ(Manager().MyTavuAccount().title, "Tom") << "Tom stays marked";
    }
}

TEST_F(HomeUsers, KeepTheirHomeWhenItCannotBeListed) {
    for (const int status : {503, 500, 404}) {
        Await(Manager().Session().SignInMyTavuAsync("tom", "lantern", MyTavuSession::PinLock::Closed, 5s));
        service.Disturb("/api/home/users", [&](auto& answer) { answer = AccountService::Refusal(status, "Oh"); });
        EXPECT_THROW(Await(Manager().Session().GetHomeAccountsContainerAsync(MyTavuSession::Refresh::Always)),
                     TavuNet::TavuException);
        const auto isChosen = selection->SelectHomeUserAccountAsync(Tavu::HomeUserSelection::Initiative::Application);
        ASSERT_TRUE(Shows("Enter your PIN")) << "Tom is the only one listed, so there is nothing to choose";
        Type("4711");
        EXPECT_TRUE(Await(isChosen)) << status;
        service.EndDisturbances();
    }
    service.EndSessions("tom");
    EXPECT_THROW(Await(Manager().Session().GetHomeAccountsContainerAsync(MyTavuSession::Refresh::Always)),
                 TavuNet::TavuException);
    Manager().LockMyTavuAccount();
    const QObject test;  // the program ends after it
    QObject::connect(&Manager(), &TavuNet::TavuServerManager::myTavuUnauthorizedError, &test,
                     [this] { Manager().Session().SignOutMyTavu(); });  // as the application does
    const auto isChosen = selection->SelectHomeUserAccountAsync(Tavu::HomeUserSelection::Initiative::Application);
    const auto isSignedOut = [&] {
        program->clock.Advance(1s);  // the service may err for a moment, so it is asked again
        return !Manager().MyTavuAccount().IsSignedIn();
    };
    EXPECT_TRUE(Eventually(isSignedOut));
    EXPECT_FALSE(Await(isChosen));
}
