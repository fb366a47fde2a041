#include "Helpers/DisplayMetrics.h"
#include "Model/Library/OpenServer.h"
#include "UserInterface.h"

#include <Core/CrashReporting/SentryAdapter.h>
#include <Core/CrashReporting/UnhandledErrors.h>
#include <Foundation/Account/AccountFollower.h>
#include <Foundation/Foundation.h>
#include <Foundation/Preferences/CommonPreferenceTasks.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Requests/DefaultHttpHeaders.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Services/ReleaseInformation.h>
#include <Net/Services/TaskHelper.h>
#include <Net/TavuException.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogIdentifier.h>
#include <Platform/DesktopNetwork.h>
#include <Platform/InstallationSettings.h>
#include <Platform/Process.h>

#include <QFile>
#include <QGuiApplication>
#include <QQuickWindow>

using namespace TavuNet;

namespace {

void ReadReleaseInformation() {
    QFile file(":/ReleaseInfo.txt");
    file.open(QIODevice::ReadOnly);
    ReleaseInformation::InitializeFromText(QString::fromUtf8(file.readAll()));
}

void InitializeLogging(TavuEventLevel level) {
    TavuTrace::Initialize(LogIdentifier::Tavu, level);
    TavuTrace::Info("[{0}] - Tavu {1} ({2})", "main", ReleaseInformation::FullSemVer(), ReleaseInformation::Hash());
}

/// Sends what earlier runs have left, too.
void InitializeCrashReporting(const QString& endpoint) {
    if (endpoint.isEmpty()) return;
    try {
        Tavu::SentryAdapter::Initialize(endpoint);
    } catch (const std::exception& failure) {
        return TavuTrace::Error("[{0}] - No crash reports: {1}", "main", failure.what());
    }
    Tavu::SentryAdapter::EnsureAsyncHandlerContextRegistered();
    CrashReportHelper::SetRelease(ReleaseInformation::Hash());
    CrashReportHelper::SetEnvironment(ReleaseInformation::IsBetaTest() ? "beta" : "production");
}

/// Also when the user allows it later. If he forbids it, the next start does without.
void FollowCrashReportingPreference(const Tavu::Preferences& preferences, const QString& endpoint) {
    preferences.EnableCrashReporting.Follow(&preferences, [&preferences, endpoint] {
        if (preferences.EnableCrashReporting() && !CrashReportHelper::IsEnabled()) InitializeCrashReporting(endpoint);
    });
}

/// The line tells how long people waited.
void LogWhenShown(const QQuickWindow& window) {
    const auto log = [] {
        TavuTrace::Info("[{0}] - window shown after {1} ms", "main", Platform::TimeSinceStart().count());
    };
    QObject::connect(&window, &QQuickWindow::frameSwapped, qApp, log, Qt::SingleShotConnection);
}

/// Until there is a home page: the films of the primary server, or what the environment names, as for `./run --sample`.
/// A server that cannot be reached may still come.
Async::Task<> ShowFilmsAsync(Tavu::UserInterface* userInterface, std::stop_token token) {
    const QString address = qEnvironmentVariable("TAVU_SERVER");
    try {
        if (!address.isEmpty()) userInterface->Show(co_await Tavu::OpenServerAsync(address, token));
        else if (TavuClient::FromPrimaryServer()) userInterface->Show(co_await Tavu::OpenPrimaryServerAsync(token));
    } catch (const TavuException& failure) {
        TavuTrace::Warning("[{0}] - No films to show: {1}", "main", failure.what());
    }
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
    Platform::QuitOnTerminationSignals();
    Async::Home::Declare();
    TaskHelper::SetSynchronizationContext();

    const auto installation = Platform::InstallationSettings::Read();
    ReadReleaseInformation();
    Tavu::Foundation foundation;
    Tavu::TellScreen(*QGuiApplication::primaryScreen(), *foundation.display);
    auto preferences = Async::Make<Tavu::Preferences>(foundation.display->ScreenResolution());
    InitializeLogging(preferences->LogFileTraceLevel());
    FollowCrashReportingPreference(*preferences, installation.crashReportEndpoint);
    Tavu::ExecuteCommonPreferenceTasks(*preferences);
    LogExceptionIfFaulted(preferences->InitializeAsync());
    LogExceptionIfFaulted(preferences->MigrateAsync());

    auto network = Async::Make<Platform::DesktopNetwork>();
    SetSecureDirectHostSuffix(installation.secureDirectHostSuffix);
    MyTavuHosts::Initialize(installation);
    Tavu::SetDefaultHttpHeaders(*preferences);
    TavuServerManager serverManager;
    auto accountFollower = Async::Make<Tavu::AccountFollower>(serverManager, *preferences, foundation.events);
    auto serverFinder = Async::Make<Tavu::ServerFinder>(serverManager);
    Async::Latest finding(foundation.lifetime.CancellationToken());
    LogExceptionIfFaulted(serverFinder->StartAsync(finding.Begin()));

    auto userInterface = std::make_unique<Tavu::UserInterface>();
    Tavu::FollowWindow(userInterface->Window(), *foundation.display);
    LogWhenShown(userInterface->Window());
    Async::Latest opening({});
    const auto showFilms = [&] { LogExceptionIfFaulted(ShowFilmsAsync(userInterface.get(), opening.Begin())); };
    if (qEnvironmentVariableIsEmpty("TAVU_SERVER")) {
        QObject::connect(&serverManager, &TavuServerManager::primaryServerChanged, &userInterface->Window(), showFilms);
        QObject::connect(&serverManager, &TavuServerManager::activeConnectionStateChanged, &userInterface->Window(),
                         [&](const auto& device, const auto&, ConnectionState, ConnectionState now) {
                             const bool isPrimary = device == serverManager.PrimaryServer();
                             if (isPrimary && now == ConnectionState::Available && !userInterface->IsShowing())
                                 showFilms();
                         });
    }
    showFilms();
    const int status = QGuiApplication::exec();

    opening.End();
    userInterface.reset();
    finding.End();
    serverFinder.reset();
    accountFollower.reset();
    network.reset();
    preferences.reset();
    EndMainThread();
    return status;
}
