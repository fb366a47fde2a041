#include "Application.h"
#include "CommandLine.h"
#include "Views/Tile/TileWindow.h"
#include "Window/DisplayMetrics.h"
#include "Window/ShaderCache.h"
#include "Window/WindowState.h"

#include <Core/Application/ShareOperation.h>
#include <Foundation/CrashReporting/UnhandledErrors.h>
#include <Foundation/Servers/OpenServer.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Network/OneServerProxy.h>
#include <Platform/Process/Process.h>
#include <Platform/Process/SingleInstance.h>
#include <Platform/Storage/FileLock.h>
#include <Platform/Storage/Folders.h>

#include <QGuiApplication>
#include <QProcess>
#include <QQuickWindow>
#include <QScopeGuard>

#include <cstdlib>

using namespace Tavu;
using namespace TavuNet;

namespace {

/// The window of a process that shows only a message or a question.
const WindowPlacement smallWindow{.size = {520, 640}};

std::shared_ptr<DisplayInfoService> ThisDisplay() {
    const auto display = std::make_shared<DisplayInfoService>();
    TellScreen(*QGuiApplication::primaryScreen(), *display);
    return display;
}

/// Publishes which user is signed in and unlocked, so that a process that shares a link can do so in that user's name.
void TellUnlockedUser(TavuServerManager& serverManager, Platform::UnlockedUser& user) {
    Platform::Listen(&serverManager, &TavuServerManager::myTavuAccountChanged, &user, [&] {
        const auto& account = serverManager.MyTavuAccount();
        user.Set(account.IsSignedIn() && !account.isLocked ? std::optional(account.id) : std::nullopt);
    });
}

/// Runs when another instance holds the lock but does not answer on the session bus.
int RefuseToStart() {
    Process process(ProcessRole::Share, LogIdentifier::ShareTarget, ThisDisplay());
    const auto userInterface = Async::Make<UserInterface>(smallWindow);
    Platform::FollowTerminationSignals(&QGuiApplication::quit);
    Log("AppCore").Error("Another Tavu uses the same files");
    const auto tell = [](UserInterface* userInterface) -> Async::Task<> {
        co_await userInterface->ShowMessageAsync(
            QObject::tr("Tavu is already running"),
            QObject::tr("It isn’t responding. Switch to its window, or close it and try again."));
        QGuiApplication::quit();
    };
    LogExceptionIfFaulted(tell(userInterface.get()));
    QGuiApplication::exec();
    return EXIT_FAILURE;
}

int RunApplication(const QString& arguments) {
    std::optional<Platform::SingleInstance> instance(std::in_place);
    if (!instance->IsFirst() && instance->HandOver(arguments)) return EXIT_SUCCESS;
    // Two instances that write the same files would undo each other's work. One that is just ending needs a moment to
    // release the lock.
    const Platform::FileLock files(Platform::DataFolder() + "/lock", std::chrono::seconds(10));
    if (files.IsTaken()) {
        // The other instance may answer by now: it was started at the same moment, or was slow to start.
        if (!instance->IsFirst() && instance->HandOver(arguments)) return EXIT_SUCCESS;
        instance.reset();
        return RefuseToStart();
    }
    if (!instance->IsFirst()) instance->Succeed();

    WindowFiles windowFiles;
    Process process(ProcessRole::Window, LogIdentifier::Tavu, ThisDisplay());
    WindowFiles::ContinueLoading();
    TellUnlockedUser(*process.serverManager, instance->User());
    const auto serverFinder = Async::Make<ServerFinder>(*process.serverManager);
    Application application(process, *serverFinder, std::move(windowFiles));
    AppCore& core = application.Core();
    QObject::connect(&*instance, &Platform::SingleInstance::launched, &core, [&core](const QString& argument) {
        // A web link is shared by a process of its own, also when the desktop passes the link to the running instance.
        if (!ShareOperation::FromArgument(argument)) core.LaunchAgain(argument);
        else QProcess::startDetached(QCoreApplication::applicationFilePath(), {argument});
    });
    Platform::FollowTerminationSignals(
        [&core] { LogExceptionIfFaulted(core.ExitAsync(SuspensionReason::SessionEnds)); });
    LogExceptionIfFaulted(core.LaunchAsync(arguments, core.Token()));
    if (const QString address = qEnvironmentVariable("TAVU_SERVER"); !address.isEmpty())
        LogExceptionIfFaulted(OpenServerAsync(address, core.Token()));
    const int status = QGuiApplication::exec();
    instance.reset();  // from now on, starting Tavu opens a new window
    return status;
}

/// Restores only who is signed in, and leaves the stored servers and pages alone: the application may run at the same
/// time.
Async::Task<> ShareAsync(Process* process, UserInterface* userInterface, ShareOperation* share,
                         std::optional<qint64> unlockedUser, std::stop_token token) {
    const auto end = qScopeGuard(&QGuiApplication::quit);
    CrashReportHelper::SetDefaultTagValue("Tavu Activation Kind", "ShareTarget");
    CrashReportHelper::LeaveBreadCrumb("Share target activated");
    Log("AppCore").Info("Share target activated. Contains WebLink: {0}", !share->WebLink().isEmpty());
    co_await process->RestoreAsync();
    co_await process->accountFollower->UnlockIfAutomaticSignInAsync(token);
    const auto& account = process->serverManager->MyTavuAccount();
    if (account.id == unlockedUser) process->serverManager->TryUnlockMyTavuAccountWithPinHash(account.pinHash);
    co_await userInterface->ShowSharePageAsync(share, token);
}

int RunShareTarget(ShareOperation& share) {
    const auto unlockedUser = Platform::UnlockedUser::Ask();
    Process process(ProcessRole::Share, LogIdentifier::ShareTarget, ThisDisplay());
    const auto userInterface = Async::Make<UserInterface>(smallWindow);
    Platform::FollowTerminationSignals(&QGuiApplication::quit);
    LogExceptionIfFaulted(ShareAsync(&process, userInterface.get(), &share, unlockedUser, userInterface->Token()));
    QGuiApplication::exec();
    return share.ExitStatus();
}

/// Shows the live tile until the user closes it. When this desktop shows one already, that one comes to the front.
int ShowTile() {
    Platform::SingleInstance instance("com.tavuapp.Tavu.Tile");
    if (!instance.IsFirst() && instance.HandOver({})) return EXIT_SUCCESS;
    const Platform::FileLock tile(Platform::StateFolder() + "/TileWindow.lock", std::chrono::seconds(0));
    if (tile.IsTaken()) return EXIT_SUCCESS;
    Async::Home::Declare();
    std::optional<TileWindow> window(std::in_place);
    QObject::connect(&instance, &Platform::SingleInstance::launched, &window->Window(),
                     [&window] { BringToFront(window->Window()); });
    const int status = QGuiApplication::exec();
    window.reset();
    Async::Home::Leave(std::chrono::seconds(5));
    return status;
}

}  // namespace

/// Replaces the C library's `exit`, which Qt and Xlib call when the connection to the display is lost, on whichever
/// thread notices that first. No static object may be destroyed then, since other threads still use them. Returning
/// from `main` does not call this function.
extern "C" void exit(int status) noexcept { std::_Exit(status); }

int main(int argc, char** argv) {
    if (const auto status = CommandLine::Answer(argc > 1 ? argv[1] : "")) return *status;
    UnhandledErrors::Register();
    // Use the desktop's own file dialogs, where it offers them.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORMTHEME")) qputenv("QT_QPA_PLATFORMTHEME", "xdgdesktopportal");
    // Without a limit, a file of 300 bytes that claims to be a huge picture makes libjpeg take all memory there is.
    if (!qEnvironmentVariableIsSet("JPEGMEM")) qputenv("JPEGMEM", "512m");
    // Only the main thread needs GLib's event loop, for the desktop's dialogs. Qt's own, which the other threads get,
    // wakes them at less cost.
    if (!qEnvironmentVariableIsSet("QT_NO_THREADED_GLIB")) qputenv("QT_NO_THREADED_GLIB", "1");
    Platform::HideProxyExceptionsFromPlayers();
    KeepNoShadersOnAFullDisk();
    std::optional<CommandLine::DisplaySearch> search(argc > 1 ? argv[1] : "");
    CatchingApplication<QGuiApplication> application(argc, argv);
    search.reset();
    application.setApplicationName("tavu");
    application.setApplicationDisplayName("Tavu");
    application.setDesktopFileName("com.tavuapp.Tavu");  // under Wayland the window's icon comes from there
    const QString arguments = application.arguments().value(1);
    if (arguments == CommandLine::Tile) return ShowTile();
    if (const auto status = CommandLine::Refuse(arguments)) return *status;
    auto share = ShareOperation::FromArgument(arguments);
    return share ? RunShareTarget(*share) : RunApplication(arguments);
}
