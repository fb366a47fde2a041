#pragma once

#include <QStringList>

namespace Platform {

/// What the administrator who installs Tavu sets for all its users: the addresses of our own services. None is built
/// in, and without them a feature is silently off. Read from `tavu/installation.conf` in the user's configuration
/// folder, else in the system's (/etc/xdg).
struct InstallationSettings {
    static InstallationSettings Read();

    QString crashReportEndpoint;     ///< [CrashReports] Endpoint: scheme://public:secret@host/project
    QString syslogHost;              ///< [Syslog] Host
    QString syslogPort;              ///< [Syslog] Port
    QString secureDirectHostSuffix;  ///< [Account] SecureDirectHostSuffix, with its leading dot
    QString cloudServerHostSuffix;   ///< [Account] CloudServerHostSuffix, of media servers that the service runs

    // Addresses, separated by commas. The first is the one in use, the others belong to the same service.
    QStringList accountServices;        ///< [Account] Services: "https://host"; all get the user's access token
    QStringList formerAccountServices;  ///< [Account] FormerServices: by its former names; none gets it
    QStringList mediaNodes;             ///< [Account] MediaNodes: "https://host:port"
    QString pubSubService;              ///< [Account] PubSubService: "https://host", passes messages between devices
    QStringList metricsServices;        ///< [Metrics] Services

    // Web pages for people. Without an address, its button or link is hidden.
    QString accountWebSite;              ///< [Account] WebSite: "https://host", where people change their account
    QString feedbackPage;                ///< [Help] Feedback
    QString relayPage;                   ///< [Help] Relay: about servers that have no direct connection
    QString dnsRebindingProtectionPage;  ///< [Help] DnsRebindingProtection: about routers that hide servers
    QString storePage;                   ///< [Help] Store: where people rate Tavu; they are asked to after a while

    /// [Channels] SitesWithoutByteRanges: hosts that send parts of a video when asked, but do not say that they can
    QStringList sitesWithoutByteRanges;
};

}  // namespace Platform
