#pragma once

#include <Platform/Storage/InstallationSettings.h>

#include <QUrl>

/// The hosts of the account service and of the services around it. They are settings of the installation, which
/// `Initialize` reads once, at the start; without them no host counts as ours. Any thread.
namespace TavuNet::MyTavuHosts {

void Initialize(const Platform::InstallationSettings& settings);

// Addresses of the services; empty when the installation names none.
QUrl MyTavuUrl();
QUrl MyTavuNodeUrl();
QUrl MyTavuPubSubUrl();
QUrl MetricsUrl();

/// The account service, by its present and former names.
bool IsMyTavuHost(const QString& host);
/// The hosts of the account service that receive the user's access token.
bool IsAuthenticatedMyTavuHost(const QString& host);
/// Whether `origin`, such as "https://host", is that of the account service's web pages.
bool IsMyTavuWebSite(const QUrl& origin);
bool IsTheNodeHost(const QString& host);
/// A media server that the account service runs.
bool IsCloudServerHost(const QString& host);
/// The collector of usage metrics.
bool IsMetricsHost(const QString& host);

}  // namespace TavuNet::MyTavuHosts
