#pragma once

#include <QString>

namespace Platform {

/// What whoever installs Tavu decides for all its users: the addresses of our own services. None is built in, and
/// without them a feature is silently off. Read from `tavu/installation.conf` in the user's configuration folder, else
/// in the system's (/etc/xdg).
struct InstallationSettings {
    static InstallationSettings Read();

    QString crashReportEndpoint;     ///< [CrashReports] Endpoint: scheme://public:secret@host/project
    QString syslogHost;              ///< [Syslog] Host
    QString syslogPort;              ///< [Syslog] Port
    QString secureDirectHostSuffix;  ///< [Account] SecureDirectHostSuffix, with its leading dot
};

}  // namespace Platform
