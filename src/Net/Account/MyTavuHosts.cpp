#include "MyTavuHosts.h"

#include <algorithm>

namespace TavuNet {

namespace {

struct {
    QUrl account, node, pubSub, metricsCollector;
    QStringList authenticated, former, nodes, metrics;
    QList<QUrl> webSites;
    QString cloudServerSuffix;
} services;

QStringList HostsOf(const QStringList& addresses) {
    QStringList hosts;
    for (const QString& address : addresses) hosts += QUrl(address).host();
    hosts.removeAll({});
    return hosts;
}

}  // namespace

void MyTavuHosts::Initialize(const Platform::InstallationSettings& settings) {
    services = {
        .account = QUrl(settings.accountServices.value(0)),
        .node = QUrl(settings.mediaNodes.value(0)),
        .pubSub = QUrl(settings.pubSubService),
        .metricsCollector = QUrl(settings.metricsServices.value(0)),
        .authenticated = HostsOf(settings.accountServices),
        .former = HostsOf(settings.formerAccountServices),
        .nodes = HostsOf(settings.mediaNodes),
        .metrics = HostsOf(settings.metricsServices),
        .webSites = QUrl::fromStringList(settings.accountServices + QStringList(settings.accountWebSite)),
        .cloudServerSuffix = settings.cloudServerHostSuffix.toLower(),
    };
}

QUrl MyTavuHosts::MyTavuUrl() { return services.account; }
QUrl MyTavuHosts::MyTavuNodeUrl() { return services.node; }
QUrl MyTavuHosts::MyTavuPubSubUrl() { return services.pubSub; }
QUrl MyTavuHosts::MetricsUrl() { return services.metricsCollector; }

bool MyTavuHosts::IsMyTavuHost(const QString& host) {
    return IsAuthenticatedMyTavuHost(host) || services.former.contains(host);
}
bool MyTavuHosts::IsAuthenticatedMyTavuHost(const QString& host) { return services.authenticated.contains(host); }
bool MyTavuHosts::IsMyTavuWebSite(const QUrl& origin) {
    return !origin.host().isEmpty() && std::ranges::any_of(services.webSites, [&](const QUrl& site) {
        return site.scheme() == origin.scheme() && site.host() == origin.host() && site.port() == origin.port();
    });
}
bool MyTavuHosts::IsTheNodeHost(const QString& host) { return services.nodes.contains(host); }
bool MyTavuHosts::IsCloudServerHost(const QString& host) {
    return !services.cloudServerSuffix.isEmpty() && host.endsWith(services.cloudServerSuffix);
}
bool MyTavuHosts::IsMetricsHost(const QString& host) { return services.metrics.contains(host); }

}  // namespace TavuNet
