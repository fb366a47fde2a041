#include "InstallationSettings.h"

#include <QSettings>
#include <QStandardPaths>

namespace Platform {

InstallationSettings InstallationSettings::Read() {
    const QString file =
        QStandardPaths::locate(QStandardPaths::GenericConfigLocation, QStringLiteral("tavu/installation.conf"));
    if (file.isEmpty()) return {};
    const QSettings settings(file, QSettings::IniFormat);
    const auto text = [&](const char* key) { return settings.value(QLatin1String(key)).toString().trimmed(); };
    const auto list = [&](const char* key) { return settings.value(QLatin1String(key)).toStringList(); };
    return {
        .crashReportEndpoint = text("CrashReports/Endpoint"),
        .syslogHost = text("Syslog/Host"),
        .syslogPort = text("Syslog/Port"),
        .secureDirectHostSuffix = text("Account/SecureDirectHostSuffix"),
        .cloudServerHostSuffix = text("Account/CloudServerHostSuffix"),
        .accountServices = list("Account/Services"),
        .formerAccountServices = list("Account/FormerServices"),
        .mediaNodes = list("Account/MediaNodes"),
        .pubSubService = text("Account/PubSubService"),
        .metricsServices = list("Metrics/Services"),
        .accountWebSite = text("Account/WebSite"),
        .feedbackPage = text("Help/Feedback"),
        .relayPage = text("Help/Relay"),
        .dnsRebindingProtectionPage = text("Help/DnsRebindingProtection"),
        .storePage = text("Help/Store"),
        .sitesWithoutByteRanges = list("Channels/SitesWithoutByteRanges"),
    };
}

}  // namespace Platform
