#include <App/WindowTest.h>
#include <Core/Application/ShareOperation.h>
#include <Net/Account/MyTavuSession.h>
#include <Platform/Process/SingleInstance.h>
#include <StandIn/AccountService.h>
#include <Support/Places.h>
#include <Support/PrivateBus.h>

#include <QProcess>

using namespace std::chrono_literals;
using Tavu::ShareOperation;
using TavuNet::MyTavuSession;

/// Another program hands Tavu a link.
class SharedLink : public WindowTest {
protected:
    void SetUp() override {
        UseAccountService(service);
        process.emplace(Tavu::ProcessRole::Share, TavuNet::LogIdentifier::Tavu);  // the other log is the real program's
        userInterface = Async::Make<Tavu::UserInterface>();
        Window().resize(520, 640);
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&Window()));
    }
    void TearDown() override {
        userInterface.reset();
        for (const auto& coroutine : process->End()) ADD_FAILURE() << coroutine << " still waits";
    }
    QQuickWindow& Window() override { return userInterface->Window(); }
    TavuNet::TavuServerManager& Manager() override { return *process->serverManager; }

    void SignIn(const QString& name, const QString& password) {
        Await(Manager().Session().SignInMyTavuAsync(name, password, MyTavuSession::PinLock::Closed, 5s));
    }
    Async::Task<> Share(const QString& link) {
        service.ClearLog();
        share = ShareOperation::FromArgument(link);
        const auto page = userInterface->ShowSharePageAsync(&share.value(), {});
        Async::Home::Settle();  // until it has replaced the former page
        return page;
    }
    std::vector<HttpRequest> Queued() const { return service.Log("/tms/playlists/queue/items"); }

    static constexpr auto film = "https://videos.example/film?a=1&b=2";

    const PrivateBus bus;
    StandIn::AccountService service;
    std::optional<Tavu::Process> process;
    std::shared_ptr<Tavu::UserInterface> userInterface;
    std::optional<ShareOperation> share;
};

TEST_F(SharedLink, IsQueuedOnceSomebodyHasSignedIn) {
    process->preferences->ShowFirstRunWizard.Set(false);
    const auto page = Share(film);
    ASSERT_TRUE(Shows("Sign in"));
    TakeFinishedPicture("share-sign-in");
    Press("Sign in");
    ASSERT_TRUE(Shows("Username or email"));
    for (const char key : QByteArray("jane\rharbour\r")) QTest::keyClick(&Window(), key);
    ASSERT_TRUE(Shows("Added to Watch Later"));
    TakePicture(Window(), "share-added");
    EXPECT_FALSE(page.IsDone()) << "there is time to read it";
    Press("Close");
    Await(page);
    ASSERT_EQ(Queued().size(), 1u);
    EXPECT_EQ(Queued()[0].body, "url=https%3A%2F%2Fvideos.example%2Ffilm%3Fa%3D1%26b%3D2");
    EXPECT_EQ(share->ExitStatus(), 0);
}

TEST_F(SharedLink, SaysWhyItIsNotOnTheList) {
    const auto refusal = StandIn::AccountService::Refusal(422, "Your list is full");
    const struct {
        const char *name, *password, *link;
        std::optional<HttpAnswer> answer;
        const char *text, *button;
        std::size_t requests;
    } cases[] = {
        {"tom",
         "lantern",
         film,
         {},
         "The Tavu app must be running and unlocked in order to add videos to the watch later queue.",
         "OK",
         0},
        {"mia", "rabbit", film, {}, "Please sign in on the Tavu app with a full user account before sharing.", "OK", 0},
        {"jane", "harbour", "https://", {}, nullptr, nullptr, 0},
        {"jane", "harbour", film, refusal, "Your list is full", "Close", 1},
        {"jane", "harbour", film, HttpAnswer::Xml("<playlist-item><id/></playlist-item>"),
         "Sorry, no video was found at this link", "Close", 1},
        {"jane", "harbour", "https://recipes.example/soup", {}, "Sorry, no video was found at this link", "Close", 1},
    };
    for (const auto& [name, password, link, answer, text, button, requests] : cases) {
        SCOPED_TRACE(std::string(name) + ' ' + link);
        service.EndDisturbances();
        SignIn(name, password);
        if (answer) service.Disturb("/tms/playlists/queue/items", [&](HttpAnswer& given) { given = *answer; });
        const auto page = Share(link);
        if (text) {
            EXPECT_TRUE(Shows(text));
            TakePicture(Window(), "share-failed");
            Press(button);
        }
        ASSERT_TRUE(Eventually([&] { return page.IsDone(); }));
        EXPECT_EQ(Queued().size(), requests);
        EXPECT_EQ(share->ExitStatus(), 1);
    }
}

/// The real program, started while another instance runs that Tom has unlocked with his PIN.
TEST_F(SharedLink, GoesOnTheListOfWhoHasUnlockedTheRunningProgram) {
    process->preferences->LogFileTraceLevel.Set(TavuNet::TavuEventLevel::Verbose);
    Await(process->preferences->SavedAsync());
    Await(process->serverStorage->RestoreAsync());
    SignIn("tom", "lantern");
    Await(process->serverStorage->SaveAsync());
    Platform::SingleInstance running;
    bool wasHandedOver = false;
    QObject::connect(&running, &Platform::SingleInstance::launched, &running, [&] { wasHandedOver = true; });

    QProcess program;
    const auto hasEnded = [&] { return Eventually([&] { return program.state() == QProcess::NotRunning; }); };
    running.User().Set(1001);  // somebody else
    program.start(BuiltFile("src/App/tavu"), {film});
    EXPECT_TRUE(Eventually([] {
        QFile log(Platform::StateFolder() + "/Logs/ShareTarget.log");
        return log.open(QIODevice::ReadOnly) && log.readAll().contains("must be running and unlocked");
    }));
    program.terminate();
    ASSERT_TRUE(hasEnded());
    EXPECT_EQ(program.exitCode(), 1);
    EXPECT_TRUE(Queued().empty());

    running.User().Set(1002);
    program.start(BuiltFile("src/App/tavu"), {film});
    ASSERT_TRUE(hasEnded());
    EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(program.exitCode(), 0) << program.readAllStandardError().toStdString();
    EXPECT_EQ(Queued().size(), 1u);
    EXPECT_FALSE(wasHandedOver);
}
