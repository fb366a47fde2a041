#pragma once

#include <App/Application.h>
#include <App/Pictures/BetterImage.h>
#include <Foundation/Servers/OpenServer.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>
#include <Support/HttpServer.h>
#include <Support/Pictures.h>

#include <QQmlComponent>
#include <QQmlEngine>
#include <QThreadPool>

/// Finds nothing in the network, and tries the servers and players that are known.
class KnownServers : public Tavu::IServerFinder, public Async::Object {
public:
    Async::Task<> StartAsync(std::stop_token) override { return RefreshAsync(); }
    Async::Task<> RefreshAsync() override {
        if (search) co_await search->Awaited();
        for (const auto& server : TavuNet::TavuServerManager::Current()->AllServers())
            co_await server->TryTestConnectionsAsync(TavuNet::TestForce::Always,
                                                     TavuNet::TavuDevice::TestUntil::AllAreDone, {});
    }
    Async::Task<> LookForServersAsync() override { return RefreshAsync(); }
    Async::Task<> TryTestServerConnectionsAsync(std::stop_token) override { return RefreshAsync(); }
    Async::Task<> LookForPlayersAsync(std::stop_token token) override {
        for (const auto& player : TavuNet::TavuServerManager::Current()->Players())
            co_await player->TryTestConnectionsAsync(TavuNet::TestForce::Always,
                                                     TavuNet::TavuDevice::TestUntil::AllAreDone, token);
    }
    Async::Task<> AskAccountServiceAsync() override { return RefreshAsync(); }
    TavuNet::AccountListState AccountList() const override { return accountList; }
    void Resume(std::stop_token) override {}

    std::optional<Async::Completion<>> search;  ///< for one that takes its time
    TavuNet::AccountListState accountList = TavuNet::AccountListState::Loaded;
};

/// A run of Tavu, put together as in `main`. It begins with what the one before has left, and ends as if somebody
/// closed the window.
class Program {
public:
    Program() {
        clock.Run();
        QObject::connect(&application->Core(), &Tavu::AppCore::ended, [this] { hasEnded = true; });
        EXPECT_TRUE(QTest::qWaitForWindowExposed(&application->Interface().Window()));
    }
    ~Program() {
        if (!hasEnded) static_cast<void>(application->Core().ExitAsync(Tavu::SuspensionReason::WindowClosed));
        EXPECT_TRUE(Eventually([&] { return hasEnded; }));
        application.reset();
        finder.reset();
        QThreadPool::globalInstance()->waitForDone();  // on a busy machine, a picture takes longer than `End` waits
        for (const auto& coroutine : process.End()) ADD_FAILURE() << coroutine << " still waits";
    }

    Async::ManualClock clock;  ///< goes by itself, too
    Tavu::Process process{Tavu::ProcessRole::Window, TavuNet::LogIdentifier::Tavu};
    std::shared_ptr<KnownServers> finder = Async::Make<KnownServers>();
    std::optional<Tavu::Application> application{std::in_place, process, *finder};
    bool hasEnded = false;
};

/// Base of the tests of whole windows: a person at the screen.
class WindowTest : public testing::Test {
protected:
    void TearDown() override { program.reset(); }  // before the servers of the test

    /// What whoever installed Tavu has decided. Comes before the program.
    static void UseAccountService(const HttpServer& service) {
        QFile settings(Platform::ConfigFolder() + "/installation.conf");
        ASSERT_TRUE(settings.open(QIODevice::WriteOnly));
        settings.write("[Account]\nServices=" + service.Url().toEncoded() + '\n');
    }
    static void UseMetricsService(const HttpServer& service) {
        QFile settings(Platform::ConfigFolder() + "/installation.conf");
        ASSERT_TRUE(settings.open(QIODevice::Append));
        settings.write("[Metrics]\nServices=" + service.Url().toEncoded() + '\n');
    }
    /// Starts the program, or ends it and starts it again.
    void Start() {
        program.reset();
        program.emplace();
    }

    void Launch() { Await(program->application->Core().LaunchAsync({})); }
    /// Goes to the home page at once, as for people who know Tavu.
    void LaunchShell() {
        program->process.preferences->ShowFirstRunWizard.Set(false);
        Launch();
        ASSERT_TRUE(Eventually([&] { return !Interface().IsShowingSplashPage(); }));
    }

    virtual QQuickWindow& Window() { return Interface().Window(); }
    Tavu::UserInterface& Interface() { return program->application->Interface(); }
    virtual TavuNet::TavuServerManager& Manager() { return *program->process.serverManager; }

    /// Null while it is not there.
    QQuickItem* Find(const QString& text) { return FindByText(Window().contentItem(), text); }
    bool IsShown(const QString& text) { return Find(text) != nullptr; }
    bool Shows(const QString& text) {
        return Eventually([&] { return Find(text) != nullptr; });
    }
    void Press(const QString& text) {
        ASSERT_TRUE(Shows(text)) << text.toStdString();
        Window().grabWindow();  // what has just come gets its place with a frame
        ASSERT_TRUE(Shows(text)) << text.toStdString();
        Click(*Find(text));
    }
    void Type(const QByteArray& keys) {
        for (const char key : keys) QTest::keyClick(&Window(), key);
    }
    /// As `TakePicture`, once all covers that can be seen have come and every animation has ended.
    void TakeFinishedPicture(const QString& name) {
        QObject* theme = Theme();
        theme->setProperty("reducedMotion", true);  // else some never end
        const QRectF sight({}, QSizeF(Window().size()));
        const auto isFinished = [&](const Tavu::BetterImage* image) {
            return image->Source().isEmpty() || image->HasFailed() || (image->IsOpened() && image->opacity() == 1) ||
                   !image->mapRectToScene(image->boundingRect()).intersects(sight);
        };
        QImage picture;
        EXPECT_TRUE(Eventually([&] {
            QTest::qWait(100);  // an animation changes something in this time
            const QImage before = std::exchange(picture, Window().grabWindow());
            return picture == before &&
                   std::ranges::all_of(FindItems<Tavu::BetterImage>(*Window().contentItem()), isFinished);
        })) << name.toStdString();
        TakePicture(Window(), name);
        theme->setProperty("reducedMotion", false);
    }

    std::optional<Program> program;

private:
    QObject* Theme() {
        QQmlComponent component(qmlEngine(&Window()));
        component.setData("import QtQml\nimport Tavu.App\nQtObject { property QtObject theme: Theme }", {});
        return std::unique_ptr<QObject>(component.create())->property("theme").value<QObject*>();
    }
};
