#include <Core/Application/AppCore.h>
#include <Core/Session/SuspensionManager.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Platform/Storage/FileLock.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>

#include <QTemporaryDir>

using namespace Tavu;
using Platform::PreviousExecutionState;
using namespace std::chrono_literals;

namespace {

/// A main window that records the calls to it.
struct Window : IMainWindow, Async::Object {
    void ShowSplashPage() override { steps << "splash"; }
    Async::Task<bool> RestoreSessionAsync() override {
        steps << "restore";
        co_return hasSession;
    }
    Async::Task<> SaveSessionAsync() override {
        steps << "save";
        if (isDiskFull) throw std::runtime_error("No space left on device");
        co_await Async::Delay({});  // a disk never answers at once
    }
    void FollowArguments(const QString& arguments, Launch) override {
        if (!arguments.isEmpty()) steps << arguments;
    }
    void BringToFront() override { steps << "front"; }
    void Hide() override { steps << "hide"; }
    Async::Task<> ShowMessageAsync(QString title, QString) override {
        steps << title;
        co_return;
    }
    void ShowPreferences(PreferencesPageSection) override { steps << "settings"; }
    void ShowFolder(const QString& path) override { folders << path; }
    Async::Task<> EnsureUserIsAuthenticatedAsync() override { co_return; }
    void CloseUserQuestion() override {}
    bool IsShowingVideo() const override { return isShowingVideo; }
    bool IsShowingSplashPage() const override { return false; }
    void NotifyOfAppResuming() override { steps << "resumed"; }

    QStringList steps, folders;
    bool hasSession = true;
    bool isDiskFull = false;
    bool isShowingVideo = false;
};

/// A server finder that sends nothing.
struct Finder : IServerFinder, Async::Object {
    Async::Task<> StartAsync(std::stop_token) override { co_return; }
    Async::Task<> RefreshAsync() override { co_return; }
    Async::Task<> LookForServersAsync() override { co_return; }
    Async::Task<> TryTestServerConnectionsAsync(std::stop_token) override { co_return; }
    Async::Task<> LookForPlayersAsync(std::stop_token) override { co_return; }
    Async::Task<> AskAccountServiceAsync() override { co_return; }
    void Resume(std::stop_token) override {}
};

struct Work : IExtendedExecutionTasksProvider {
    Async::Task<> Tasks() const override { return work.Awaited(); }
    QStringList GetPendingTaskNames() const override { return {"sync"}; }
    Async::Completion<> work;
};

}  // namespace

class AppCoreTest : public testing::Test {
protected:
    /// Starts the program after a run that ended in this way.
    void Begin(PreviousExecutionState previous) { Await(Start(previous)); }
    Async::Task<> Start(PreviousExecutionState previous) {
        Platform::RunMarker(folder.filePath("run")).Leave(previous);
        const Platform::RunMarker marker(folder.filePath("run"));
        core = Async::Make<AppCore>(AppCore::Dependencies{process, *finder, window, *players, marker, clock});
        QObject::connect(core.get(), &AppCore::ended, [this] { hasEnded = true; });
        QObject::connect(core.get(), &AppCore::failedToStartRepeatedly, [this] { window.steps << "help"; });
        return core->LaunchAsync({}, core->Token());
    }
    PreviousExecutionState WhatTheNextRunFinds() { return Platform::RunMarker(folder.filePath("run")).Previous(); }

    QTemporaryDir folder;
    Async::ManualClock clock;
    const bool wasUsedBefore = (Process(ProcessRole::Window, TavuNet::LogIdentifier::Tavu), true);
    Process process{ProcessRole::Window, TavuNet::LogIdentifier::Tavu};
    const std::shared_ptr<SuspensionManager> session = Async::Make<SuspensionManager>();
    const std::shared_ptr<PlayerSubscriptionManager> players =
        Async::Make<PlayerSubscriptionManager>(process.events, clock);
    const std::shared_ptr<Finder> finder = Async::Make<Finder>();
    const std::shared_ptr<Window> windowOwner = Async::Make<Window>();
    Window& window = *windowOwner;
    std::shared_ptr<AppCore> core;
    bool hasEnded = false;
};

TEST_F(AppCoreTest, BringsTheSessionBackUnlessItMayBeWhatFails) {
    Begin(PreviousExecutionState::ClosedByUser);
    EXPECT_EQ(window.steps, QStringList{"restore"});
    core->NotifyShellContentLoaded();
    EXPECT_EQ(process.preferences->StartupConsecutiveCrashCount(), 0);
    EXPECT_EQ(WhatTheNextRunFinds(), PreviousExecutionState::NotRunning) << "it would have crashed in use";

    window.steps.clear();
    Begin(PreviousExecutionState::NotRunning);
    EXPECT_EQ(window.steps, QStringList{"splash"});

    for (int crashes = 1; crashes <= 3; ++crashes) {  // each start ends before its first page is complete
        window.steps.clear();
        Begin(PreviousExecutionState::ClosedByUser);
        const QStringList help = crashes < 2 ? QStringList() : QStringList{"help"};
        EXPECT_EQ(window.steps, help + QStringList{crashes < 3 ? "restore" : "splash"}) << crashes;
    }
    EXPECT_TRUE(process.preferences->EnableCrashReporting());
    EXPECT_TRUE(Eventually([&] { return window.folders.contains(Platform::StateFolder() + "/Logs"); }));
}

TEST_F(AppCoreTest, TakesNoEndForACrashWhileTheUserIsAsked) {
    process.preferences->EnableCrashReporting.Set(false);
    std::vector<AppCore::UserWait> questions;  // nobody answers before the program is killed
    for (int run = 0; run < 4; ++run) {
        Begin(PreviousExecutionState::NotRunning);
        questions.push_back(core->WaitForUser());
    }
    EXPECT_FALSE(process.preferences->EnableCrashReporting());

    static_cast<void>(core->WaitForUser());  // another question, which is answered
    EXPECT_EQ(process.preferences->StartupConsecutiveCrashCount(), 0);
    questions.pop_back();  // from the answer on, an end counts as a crash again
    EXPECT_EQ(process.preferences->StartupConsecutiveCrashCount(), 1);
}

TEST_F(AppCoreTest, SavesTheSessionAndEnds) {
    Begin(PreviousExecutionState::NotRunning);
    core->NotifyShellContentLoaded();
    window.isDiskFull = true;  // must not keep Tavu from closing
    window.steps.clear();
    Await(core->ExitAsync(SuspensionReason::WindowClosed));
    EXPECT_EQ(window.steps, (QStringList{"hide", "save"}));
    EXPECT_TRUE(hasEnded);
    EXPECT_EQ(WhatTheNextRunFinds(), PreviousExecutionState::ClosedByUser);
    EXPECT_EQ(process.preferences->AppState(), AppState::Suspended);
    EXPECT_TRUE(process.lifetime.IsSuspending());
}

TEST_F(AppCoreTest, MayBeClosedWhileItStarts) {
    // Another of our processes holds the lock, as if it were creating the key.
    std::optional<Platform::FileLock> key(std::in_place, Platform::ConfigFolder() + "/settings.key.lock", 0ms);
    const auto launch = Start(PreviousExecutionState::ClosedByUser);
    Await(core->ExitAsync(SuspensionReason::WindowClosed));
    EXPECT_TRUE(hasEnded);
    core->NotifyShellContentLoaded();  // arrives too late
    EXPECT_EQ(WhatTheNextRunFinds(), PreviousExecutionState::ClosedByUser);
    core.reset();
    key.reset();
    EXPECT_TRUE(Eventually([&] { return launch.IsDone(); }));
    EXPECT_EQ(window.steps, QStringList{"hide"}) << "the pages of the last run are still there for the next";
}

TEST_F(AppCoreTest, StaysForWorkAndGoesOnWhenTheUserComesBack) {
    Begin(PreviousExecutionState::NotRunning);
    core->NotifyShellContentLoaded();
    const auto work = std::make_shared<Work>();
    process.extendedExecution.Initialize(work);

    const auto exit = core->ExitAsync(SuspensionReason::WindowClosed);
    const auto sync = process.lifetime.ExtendedExecutionCancellationToken();
    EXPECT_TRUE(process.lifetime.IsSuspending());
    EXPECT_FALSE(sync.stop_requested());
    core->LaunchAgain({});
    Await(exit);
    EXPECT_FALSE(hasEnded);
    EXPECT_FALSE(process.lifetime.IsSuspending());
    EXPECT_TRUE(Eventually([&] { return window.steps.endsWith("resumed"); }));

    const auto secondExit = core->ExitAsync(SuspensionReason::WindowClosed);
    work->work.Set();
    Await(secondExit);
    EXPECT_TRUE(hasEnded);
    EXPECT_TRUE(window.steps.endsWith("save"));
}

TEST_F(AppCoreTest, EndsUnlessTheUserComesBack) {
    Begin(PreviousExecutionState::NotRunning);  // finds no server, so the start never ends
    window.steps.clear();
    const auto exit = core->ExitAsync(SuspensionReason::WindowClosed);
    ASSERT_FALSE(exit.IsDone());
    core->LaunchAgain({});
    Await(exit);
    EXPECT_FALSE(hasEnded);
    EXPECT_TRUE(window.steps.contains("front"));
    EXPECT_FALSE(process.lifetime.IsSuspending());

    const auto secondExit = core->ExitAsync(SuspensionReason::WindowClosed);
    core->SetIsAppInForeground(false);
    ASSERT_FALSE(secondExit.IsDone());
    core->Resume();  // the machine slept meanwhile
    Await(secondExit);
    EXPECT_TRUE(hasEnded);
}

TEST_F(AppCoreTest, DoesNotWaitForWorkWhenTheSessionEnds) {
    Begin(PreviousExecutionState::NotRunning);
    core->NotifyShellContentLoaded();
    process.extendedExecution.Initialize(std::make_shared<Work>());
    Await(core->ExitAsync(SuspensionReason::SessionEnds));
    EXPECT_TRUE(hasEnded);
    EXPECT_EQ(WhatTheNextRunFinds(), PreviousExecutionState::Terminated);
}

TEST_F(AppCoreTest, AsksToSignInAgainButNotDuringAFilm) {
    Begin(PreviousExecutionState::NotRunning);
    const TavuNet::MyTavuAccount ada{.userName = "ada", .accessToken = "token", .id = 7};
    process.serverManager->SetMyTavuAccount(ada, TavuNet::AccountChange::SignedIn);
    window.steps.clear();
    emit process.serverManager->myTavuUnauthorizedError();
    EXPECT_FALSE(process.serverManager->MyTavuAccount().IsSignedIn());
    EXPECT_TRUE(Eventually([&] { return window.steps == QStringList{"Please Sign In Again", "settings"}; }));

    process.serverManager->SetMyTavuAccount(ada, TavuNet::AccountChange::SignedIn);
    window.isShowingVideo = true;
    emit process.serverManager->myTavuUnauthorizedError();
    EXPECT_FALSE(process.serverManager->MyTavuAccount().IsSignedIn());
    EXPECT_EQ(window.steps.size(), 2);
}

TEST(ApplicationBehaviors, AreAllToldWhenOneFails) {
    struct Failing : ApplicationBehavior {
        void OnResuming() override { throw std::runtime_error("refused"); }
    };
    struct Next : ApplicationBehavior {
        void OnResuming() override { isTold = true; }
        bool isTold = false;
    };
    const auto next = std::make_shared<Next>();
    ApplicationBehaviors behaviors;
    behaviors.Add(std::make_shared<Failing>());
    behaviors.Add(next);
    behaviors.Tell(&ApplicationBehavior::OnResuming);
    EXPECT_TRUE(next->isTold);
}
