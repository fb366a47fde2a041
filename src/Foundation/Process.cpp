#include "Process.h"

#include <Foundation/CrashReporting/SentryAdapter.h>
#include <Foundation/MediaDecision/MediaDecisionEngine.h>
#include <Foundation/Metrics/TavuMetricsClient.h>
#include <Foundation/Preferences/CommonPreferenceTasks.h>
#include <Foundation/Requests/DefaultHttpHeaders.h>
#include <Foundation/Sync/LocalViewStateManager.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Texts/HelpPages.h>
#include <Foundation/Tracing/PapertrailManager.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Listener/HttpListener.h>
#include <Net/Services/OSVersion.h>
#include <Net/Services/ReleaseInformation.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Process/DeviceInformation.h>
#include <Platform/Process/MemoryPressure.h>

#include <QFile>
#include <QLocale>

#include <clocale>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log processLog{"AppCore"};  // the tag of all lines about a start

/// The text comes from `ReleaseInformation`, a library that the programs link.
void ReadReleaseInformation() {
    if (!ReleaseInformation::Hash().isNull()) return;
    QFile file(":/ReleaseInfo.txt");
    file.open(QIODevice::ReadOnly);
    ReleaseInformation::InitializeFromText(QString::fromUtf8(file.readAll()));
}

/// Also sends the reports that earlier runs have left.
void StartCrashReporting(const QString& endpoint, const QString& deviceId) {
    if (endpoint.isEmpty()) return;
    try {
        SentryAdapter::Initialize(endpoint);
    } catch (const std::exception& failure) {
        return processLog.Error("No crash reports: {0}", failure.what());
    }
    CrashReportHelper::SetRelease(ReleaseInformation::Hash());
    const QString tag = ReleaseInformation::PreReleaseTag().trimmed();
    CrashReportHelper::SetEnvironment(tag.isEmpty() ? "production" : tag);
    CrashReportHelper::SetDefaultTagValue("Tavu OS Version Detailed", OSVersion::Get().toString());
    CrashReportHelper::SetDefaultTagValue("Tavu Device Id", deviceId);
}

/// Turns crash reporting on or off whenever the user changes that preference.
void FollowCrashReporting(Preferences& preferences, const QString& endpoint) {
    preferences.EnableCrashReporting.Follow(&preferences, [&preferences, endpoint] {
        if (!preferences.EnableCrashReporting()) SentryAdapter::Forbid();
        else if (!CrashReportHelper::IsEnabled()) StartCrashReporting(endpoint, preferences.DeviceUuid());
    });
}

/// Logs everything until the first page is shown when the application was not used for a while, or when its last start
/// failed.
void RaiseLevelAfterGap(const Preferences& preferences) {
    constexpr qint64 secondsOfGap = 2 * 60 * 60;
    const QDateTime last = preferences.LastSuccessfulSessionTimestamp();
    const bool hasGap = !last.isValid() || last.secsTo(QDateTime::currentDateTimeUtc()) >= secondsOfGap;
    if (hasGap || preferences.StartupConsecutiveCrashCount() > 0)
        TavuTrace::SetTemporaryOverrideLevel(TavuEventLevel::Verbose);
}

void LogWhatThisIs() {
    const auto& device = Platform::ThisDevice();
    const QLocale language;
    processLog.Crumb("Launching {0} {1}", device.systemName, Process::Version());
    TavuTrace::Info("Tavu for {0} {1}", device.systemName, Process::Version());
    TavuTrace::Info("{0} {1}", device.category, OSVersion::Get().toString());
    processLog.Info("Current culture is {0} - {1}", language.bcp47Name(),
                    QLocale::languageToString(language.language()));
}

void LogNetworkStatus() {
    processLog.Crumb(TavuEventLevel::Info, "Network status: {0} ({1})",
                     EnumName(GetConnectionType(GetInternetConnectionProfile())),
                     EnumName(GetNetworkConnectivityLevel()));
}

}  // namespace

Process::Process(ProcessRole role, LogIdentifier log, std::shared_ptr<DisplayInfoService> screen)
    : role(role), display(std::move(screen)) {
    Platform::LimitFreeMemory();
    // The order matters: each step needs the ones before it.
    std::setlocale(LC_NUMERIC, "C");   // with a decimal comma libmpv refuses to play
    std::setlocale(LC_MESSAGES, "C");  // system error messages are logged among our own English texts
    if (!Async::Home::IsDeclared()) Async::Home::Declare();
    ReadReleaseInformation();
    const auto installation = Platform::InstallationSettings::Read();

    preferences = Async::Make<Preferences>(display->ScreenResolution());
    if (role != ProcessRole::Background) migration_ = preferences->MigrateAsync();
    networkLogging = Async::Make<PapertrailManager>(installation, *preferences, Async::Clock::Current());
    TavuTrace::Initialize(log, preferences->LogFileTraceLevel(), networkLogging);
    if (role == ProcessRole::Window) RaiseLevelAfterGap(*preferences);
    preferences->LogDamage();
    SentryAdapter::EnsureAsyncHandlerContextRegistered();
    FollowCrashReporting(*preferences, installation.crashReportEndpoint);
    LogWhatThisIs();
    ExecuteCommonPreferenceTasks(*preferences);

    network = Async::Make<Platform::DesktopNetwork>();
    LogNetworkStatus();
    SetSecureDirectHostSuffix(installation.secureDirectHostSuffix);
    MyTavuHosts::Initialize(installation);
    helpPages = {QUrl(installation.feedbackPage), QUrl(installation.relayPage),
                 QUrl(installation.dnsRebindingProtectionPage), QUrl(installation.accountWebSite),
                 QUrl(installation.storePage)};
    SetDefaultHttpHeaders(*preferences);
    MediaDecisionEngine::sitesRequiringForceAcceptByteRanges = installation.sitesWithoutByteRanges;

    using Manager = TavuServerManager;
    if (role != ProcessRole::Window) SetSelfServerPort(HttpListener::defaultPort);  // of the application, if it runs
    serverManager.emplace(role == ProcessRole::Window ? Manager::Process::Main : Manager::Process::Background);
    QObject::connect(&*serverManager, &Manager::connectionChangeApprovalRequested, &*serverManager,
                     [this](const auto& connection) { ApproveChangeRequest(*serverManager, connection); });
    QObject::connect(&*serverManager, &Manager::userLeaving, networkLogging.get(),
                     [logging = networkLogging.get()] { logging->SetValue(false); });
    preferences->DeviceName.Follow(&*serverManager, [this] {
        const auto self = serverManager->SelfServer();
        if (!self) return;
        self->name = preferences->DeviceName();
        emit self->changed();
    });
    accountFollower = Async::Make<AccountFollower>(*serverManager, *preferences, events);
    if (role == ProcessRole::Window)
        QObject::connect(&*serverManager, &Manager::myTavuAccountChanged, preferences.get(),
                         [&manager = *serverManager, &settings = *preferences] {
                             settings.IsAccountLocked.Set(manager.MyTavuAccount().isLocked);
                         });
    serverStorage = Async::Make<ServerManagerStorage>(*serverManager);
    syncStorage = Async::Make<SyncStorage>(*preferences);
    syncLists = Async::Make<SyncListManager>(*preferences, *serverManager, *syncStorage, localDatabase);
    viewStates = Async::Make<LocalViewStateManager>(localDatabase, *serverManager, *syncLists, Async::Clock::Current());
    metrics = Async::Make<TavuMetricsClient>(display, Async::Clock::Current());
    preferences->EnableAnalytics.Follow(metrics.get(), [metrics = metrics.get(), preferences = preferences.get()] {
        metrics->SetEnabled(preferences->EnableAnalytics());
    });
}

Async::Task<> Process::RestoreAsync() {
    if (!restoration_) restoration_ = RestoreAsync(this);
    return *restoration_;
}

Async::Task<> Process::RestoreAsync(Process* process) {
    auto& storage = *process->serverStorage;
    const auto kept = storage.KeepAlive();  // keeps the storage alive: the process may end meanwhile
    co_await process->preferences->InitializeAsync();
    if (process->migration_) co_await *process->migration_;
    co_await storage.RestoreAsync();
    Async::ThrowIfCanceled(storage.Token());
    if (process->role == ProcessRole::Window) storage.FollowChanges();
    if (process->role != ProcessRole::Background) co_return;
    auto account = process->serverManager->MyTavuAccount();
    account.UnlockForBackgroundTask();
    // Nobody has entered the PIN, so this must not count as unlocking.
    process->serverManager->SetMyTavuAccount(account, AccountChange::Restored);
}

QString Process::Version() {
    ReadReleaseInformation();
    QString text = Preferences::Version().toString();
    if (!ReleaseInformation::Hash().isEmpty()) text += '-' + ReleaseInformation::Hash();
    if (!ReleaseInformation::PreReleaseTag().isEmpty()) text += " (" + ReleaseInformation::PreReleaseTag() + ')';
    return text;
}

std::vector<std::string> Process::End() {
    if (!preferences) return {};
    CrashReportHelper::SetCrashReportAdapter(nullptr);  // stops sending reports; the next start sends the rest
    std::vector<std::string> hanging;
    {
        // These objects stop working now, but have to exist until the last coroutine that may use them is over.
        const std::shared_ptr<const void> kept[] = {
            preferences->KeepAlive(), network->KeepAlive(),   accountFollower->KeepAlive(), serverStorage->KeepAlive(),
            syncStorage->KeepAlive(), syncLists->KeepAlive(), viewStates->KeepAlive()};
        // Written to a file, since nobody waits for the metrics service any more.
        LogExceptionIfFaulted(metrics->FlushMetricsAsync());
        metrics.reset();
        networkLogging->SetValue(false);
        QObject::disconnect(&*serverManager, nullptr, serverStorage.get(), nullptr);  // runs the save that was delayed
        viewStates.reset();
        syncLists.reset();
        syncStorage.reset();
        serverStorage.reset();
        accountFollower.reset();
        network.reset();
        preferences.reset();
        hanging = Async::Home::Leave(std::chrono::seconds(5));
        for (const auto& coroutine : hanging) processLog.Warning("{0} still waits", coroutine);
        while (!kept_.empty()) kept_.pop_back();  // the last first, since it may use those before it
    }
    TavuTrace::Close();
    return hanging;
}

}  // namespace Tavu
