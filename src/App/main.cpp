#include "Pictures/ManageMemoryPressure.h"
#include "UserInterface.h"
#include "Window/AutoHideCursor.h"
#include "Window/DisplayMetrics.h"
#include "Window/StartMarks.h"

#include <Core/Application/AccountBehaviors.h>
#include <Core/Application/AppCore.h>
#include <Core/Application/Bootstrap.h>
#include <Core/Application/PublishDevice.h>
#include <Core/Application/ShareOperation.h>
#include <Core/CrashReporting/UnhandledErrors.h>
#include <Foundation/Account/AccountFollower.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Requests/DefaultHttpHeaders.h>
#include <Foundation/Servers/OpenServer.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Services/ReleaseInformation.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/DesktopNetwork.h>
#include <Platform/Folders.h>
#include <Platform/OpenSsl.h>
#include <Platform/Process.h>
#include <Platform/SingleInstance.h>

#include <QFile>
#include <QGuiApplication>
#include <QQuickWindow>
#include <QScopeGuard>

using namespace TavuNet;

namespace {

void ReadReleaseInformation() {
    QFile file(":/ReleaseInfo.txt");
    file.open(QIODevice::ReadOnly);
    ReleaseInformation::InitializeFromText(QString::fromUtf8(file.readAll()));
}

/// What the application does by itself as long as it runs, in the order in which it hears of things.
void AddBehaviors(Tavu::ApplicationBehaviors& behaviors, QWindow& window, Tavu::Preferences& preferences,
                  TavuServerManager& serverManager, const Platform::MemoryPressure& memoryPressure) {
    using namespace Tavu;
    behaviors.Add(std::make_shared<PublishDeviceToAccountServiceApplicationBehavior>(preferences, serverManager));
    behaviors.Add(std::make_shared<LockAccountWhenAppResumesAfterCoolOffPeriodApplicationBehavior>(
        serverManager, Async::Clock::Current()));
    behaviors.Add(Async::Make<AutoHideCursorApplicationBehavior>(window, preferences, Async::Clock::Current()));
    // Sync list and play queues are read again for another user here; `ServerFinder` sees to his servers by itself.
    behaviors.Add(std::make_shared<ReactToUserSignOutApplicationBehavior>(serverManager));
    behaviors.Add(std::make_shared<ManageMemoryPressureApplicationBehavior>(memoryPressure));
}

/// The next start fills the screen when this run did at its end.
void KeepFullScreen(QWindow& window, Tavu::Preferences& preferences) {
    if (preferences.StartInFullScreen()) window.showFullScreen();
    QObject::connect(&window, &QWindow::visibilityChanged, &preferences, [&](QWindow::Visibility visibility) {
        if (visibility == QWindow::Hidden || visibility == QWindow::Minimized) return;
        preferences.StartInFullScreen.Set(visibility == QWindow::FullScreen);
    });
}

/// The application ends when it is ready to, not when its window closes or somebody wants it to end.
void FollowWishesToEnd(Tavu::AppCore& core, QQuickWindow& window) {
    const auto exit = [&core](Tavu::SuspensionReason reason) { LogExceptionIfFaulted(core.ExitAsync(reason)); };
    QGuiApplication::setQuitOnLastWindowClosed(false);
    QObject::connect(&window, &QWindow::visibleChanged, &core, [exit, &core](bool isVisible) {
        core.SetIsAppInForeground(isVisible);
        if (!isVisible) exit(Tavu::SuspensionReason::WindowClosed);
    });
    QObject::connect(&window, &QWindow::activeChanged, &core, [&core, &window] {
        core.Behaviors().Tell(&Tavu::ApplicationBehavior::OnActivated, window.isActive());
    });
    Platform::FollowTerminationSignals([exit] { exit(Tavu::SuspensionReason::SessionEnds); });
    QObject::connect(&core, &Tavu::AppCore::ended, qApp, &QGuiApplication::quit);
}

/// What each start has, whatever it is for.
struct Process {
    Tavu::Foundation& foundation;
    Tavu::Preferences& preferences;
    TavuServerManager& serverManager;
    Tavu::AccountFollower& accountFollower;
};

/// Lets links be shared in the name of who is here.
void TellUnlockedUser(TavuServerManager& serverManager, Platform::UnlockedUser& user) {
    QObject::connect(&serverManager, &TavuServerManager::myTavuAccountChanged, &user, [&] {
        const auto& account = serverManager.MyTavuAccount();
        user.Set(account.IsSignedIn() && !account.isLocked ? std::optional(account.id) : std::nullopt);
    });
}

int RunApplication(const Process& process, const Platform::RunMarker& marker,
                   std::optional<Platform::SingleInstance>& instance, const QString& arguments) {
    const auto& [foundation, preferences, serverManager, accountFollower] = process;
    const auto serverFinder = Async::Make<Tavu::ServerFinder>(serverManager);
    const auto userInterface = Async::Make<Tavu::UserInterface>();
    QQuickWindow& window = userInterface->Window();
    Tavu::FollowWindow(window, *foundation.display);
    KeepFullScreen(window, preferences);
    Tavu::LogWhenShown("window");
    const auto sleep = Async::Make<Platform::SleepWatch>();
    const Platform::MemoryPressure memoryPressure;
    const auto core = Async::Make<Tavu::AppCore>(Tavu::AppCore::Around{foundation, preferences, serverManager,
                                                                       *serverFinder, accountFollower, *userInterface,
                                                                       marker, Async::Clock::Current()});
    AddBehaviors(core->Behaviors(), window, preferences, serverManager, memoryPressure);
    core->FollowSleep(*sleep);
    FollowWishesToEnd(*core, window);
    TellUnlockedUser(serverManager, instance->User());
    QObject::connect(&*instance, &Platform::SingleInstance::launched, core.get(), &Tavu::AppCore::LaunchAgain);
    LogExceptionIfFaulted(core->LaunchAsync(arguments, core->Token()));
    if (const QString address = qEnvironmentVariable("TAVU_SERVER"); !address.isEmpty())
        LogExceptionIfFaulted(Tavu::OpenServerAsync(address, core->Token()));
    const int status = QGuiApplication::exec();
    instance.reset();  // who starts it now gets a window of his own
    return status;
}

/// It reads who is signed in, and leaves servers and pages as they are: the application may run beside it.
Async::Task<> ShareAsync(Process process, Tavu::UserInterface* userInterface, Tavu::ShareOperation* share,
                         std::optional<qint64> unlockedUser, std::stop_token token) {
    const auto end = qScopeGuard(&QGuiApplication::quit);
    CrashReportHelper::LeaveBreadCrumb("Share target activated");
    TavuTrace::Info("[{0}] - Share target activated. Contains WebLink: {1}", "AppCore", !share->WebLink().isEmpty());
    const auto storage = Async::Make<Tavu::ServerManagerStorage>(process.serverManager);
    co_await storage->RestoreAsync();
    co_await process.accountFollower.UnlockIfAutomaticSignInAsync(token);
    const auto& account = process.serverManager.MyTavuAccount();
    if (account.id == unlockedUser) process.serverManager.TryUnlockMyTavuAccountWithPinHash(account.pinHash);
    co_await userInterface->ShowSharePageAsync(share, token);
}

int RunShareTarget(const Process& process, Tavu::ShareOperation& share, std::optional<qint64> unlockedUser) {
    const auto userInterface = Async::Make<Tavu::UserInterface>();
    userInterface->Window().resize(520, 640);
    Platform::FollowTerminationSignals(&QGuiApplication::quit);
    LogExceptionIfFaulted(ShareAsync(process, userInterface.get(), &share, unlockedUser, userInterface->Token()));
    QGuiApplication::exec();
    return share.ExitStatus();
}

/// Whatever still waits at the end would keep what it uses.
void EndMainThread() {
    CrashReportHelper::SetCrashReportAdapter(nullptr);  // ends its sending; the next start goes on with that
    for (const auto& coroutine : Async::Home::Leave(std::chrono::seconds(5)))
        TavuTrace::Warning("[{0}] - {1} still waits", "main", coroutine);
    TavuTrace::Close();
}

}  // namespace

int main(int argc, char** argv) {
    Tavu::UnhandledErrors::Register();
    Tavu::CatchingApplication<QGuiApplication> application(argc, argv);
    application.setApplicationName("tavu");
    application.setApplicationDisplayName("Tavu");
    const QString arguments = application.arguments().value(1);
    auto share = Tavu::ShareOperation::FromArgument(arguments);
    const auto unlockedUser = share ? Platform::UnlockedUser::Ask() : std::nullopt;
    std::optional<Platform::SingleInstance> instance;
    if (!share && !instance.emplace().IsFirst() && instance->HandOver(arguments)) return EXIT_SUCCESS;
    Platform::KeepOpenSslToTheEnd();
    Async::Home::Declare();

    const auto installation = Platform::InstallationSettings::Read();
    const Platform::RunMarker marker(Platform::StateFolder() + "/LastRun");
    ReadReleaseInformation();
    Tavu::Foundation foundation;
    Tavu::TellScreen(*QGuiApplication::primaryScreen(), *foundation.display);
    auto preferences = Async::Make<Tavu::Preferences>(foundation.display->ScreenResolution());
    Tavu::BootstrapCrashReportingAndLogging(share ? LogIdentifier::ShareTarget : LogIdentifier::Tavu, *preferences,
                                            installation, marker.Previous());
    LogExceptionIfFaulted(preferences->InitializeAsync());
    LogExceptionIfFaulted(preferences->MigrateAsync());

    auto network = Async::Make<Platform::DesktopNetwork>();
    Tavu::TraceNetworkStatus();
    SetSecureDirectHostSuffix(installation.secureDirectHostSuffix);
    MyTavuHosts::Initialize(installation);
    Tavu::SetDefaultHttpHeaders(*preferences);
    TavuServerManager serverManager;
    QObject::connect(&serverManager, &TavuServerManager::connectionChangeApprovalRequested, &serverManager,
                     [&](const auto& connection) { ApproveChangeRequest(serverManager, connection); });
    auto accountFollower = Async::Make<Tavu::AccountFollower>(serverManager, *preferences, foundation.events);
    const Process process{foundation, *preferences, serverManager, *accountFollower};
    const int status =
        share ? RunShareTarget(process, *share, unlockedUser) : RunApplication(process, marker, instance, arguments);

    accountFollower.reset();
    network.reset();
    preferences.reset();
    EndMainThread();
    return status;
}
