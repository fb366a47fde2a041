#include "Bootstrap.h"

#include <Foundation/CrashReporting/SentryAdapter.h>
#include <Foundation/Preferences/CommonPreferenceTasks.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Services/OSVersion.h>
#include <Net/Services/ReleaseInformation.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Platform/DeviceInformation.h>

#include <QLocale>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto bootstrapTag = "AppCore";

/// "4.0.0.0-1f2e3d (beta)"
QString VersionText() {
    QString text = Preferences::Version().toString();
    if (!ReleaseInformation::Hash().isEmpty()) text += '-' + ReleaseInformation::Hash();
    if (!ReleaseInformation::PreReleaseTag().isEmpty()) text += " (" + ReleaseInformation::PreReleaseTag() + ')';
    return text;
}

/// Sends what earlier runs have left, too.
void InitializeCrashReporting(const QString& endpoint) {
    if (endpoint.isEmpty()) return;
    try {
        SentryAdapter::Initialize(endpoint);
    } catch (const std::exception& failure) {
        return TavuTrace::Error("[{0}] - No crash reports: {1}", bootstrapTag, failure.what());
    }
    SentryAdapter::EnsureAsyncHandlerContextRegistered();
    CrashReportHelper::SetRelease(ReleaseInformation::Hash());
    const QString tag = ReleaseInformation::PreReleaseTag().trimmed();
    CrashReportHelper::SetEnvironment(tag.isEmpty() ? "production" : tag);
    CrashReportHelper::SetDefaultTagValue("Tavu OS Version Detailed", OSVersion::Get().toString());
}

/// A program that was not used for a while, or did not end well, is worth every line until it shows its first page.
void RaiseLevelAfterGap(const Preferences& preferences) {
    constexpr qint64 secondsOfGap = 2 * 60 * 60;
    const QDateTime last = preferences.LastSuccessfulSessionTimestamp();
    if (!last.isValid() || last.secsTo(QDateTime::currentDateTimeUtc()) >= secondsOfGap)
        TavuTrace::SetTemporaryOverrideLevel(TavuEventLevel::Verbose);
}

}  // namespace

void BootstrapCrashReportingAndLogging(LogIdentifier log, Preferences& preferences,
                                       const Platform::InstallationSettings& installation,
                                       Platform::PreviousExecutionState previous) {
    TavuTrace::Initialize(log, preferences.LogFileTraceLevel());
    RaiseLevelAfterGap(preferences);

    const auto followCrashReporting = [&preferences, endpoint = installation.crashReportEndpoint, previous] {
        if (!preferences.EnableCrashReporting() || CrashReportHelper::IsEnabled()) return;
        InitializeCrashReporting(endpoint);
        CrashReportHelper::SetDefaultTagValue("Tavu Previous Execution State", QString::fromLatin1(EnumName(previous)));
        CrashReportHelper::SetDefaultTagValue("Tavu Device Id", preferences.DeviceUuid());
    };
    // If the user forbids it, the next start does without.
    preferences.EnableCrashReporting.Follow(&preferences, followCrashReporting);

    const auto& device = Platform::ThisDevice();
    const QLocale language;
    CrashReportHelper::LeaveBreadCrumb("[{0}] - Launching {1} {2}", bootstrapTag, device.systemName, VersionText());
    TavuTrace::Info("Tavu for {0} {1}", device.systemName, VersionText());
    TavuTrace::Info("{0} {1}", device.category, OSVersion::Get().toString());
    TavuTrace::Info("[{0}] - Current culture is {1} - {2}", bootstrapTag, language.bcp47Name(),
                    QLocale::languageToString(language.language()));
    TavuTrace::Info("[{0}] - PreviousExecutionState: {1}", bootstrapTag, EnumName(previous));
    ExecuteCommonPreferenceTasks(preferences);
}

void TraceNetworkStatus() {
    CrashReportHelper::LeaveBreadCrumb(TavuEventLevel::Info, "[{0}] - Network status: {1} ({2})", bootstrapTag,
                                       EnumName(GetConnectionType(GetInternetConnectionProfile())),
                                       EnumName(GetNetworkConnectivityLevel()));
}

}  // namespace Tavu
