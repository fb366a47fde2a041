#include "Proxies.h"

#include "RequestRules.h"

#include <Net/Devices/Addresses.h>

#include <QHostAddress>

namespace TavuNet {

QList<QNetworkProxy> ProxiesForOthers::queryProxy(const QNetworkProxyQuery& query) {
    const QUrl url = query.url();
    const QHostAddress ip = AddressInHostName(url).isNull() ? QHostAddress(url.host()) : AddressInHostName(url);
    const bool isAtHome = IsPrivateNetworkHost(url) || IsApipa(url.host()) || IsLocalhost(url) || ip.isLoopback() ||
                          !url.host().contains('.') || url.host().endsWith(".local");
    return isAtHome ? QList{QNetworkProxy(home_)} : systemProxyForQuery(query);
}

bool IsReachedDirectly(const QUrl& url) {
    const auto type = ProxiesForOthers().queryProxy(QNetworkProxyQuery(url)).value(0).type();
    return type == QNetworkProxy::NoProxy || type == QNetworkProxy::DefaultProxy;
}

Platform::Route RouteTo(const QUrl& url) {
    const QNetworkProxy proxy = ProxiesForOthers().queryProxy(QNetworkProxyQuery(url)).value(0);
    if (proxy.type() == QNetworkProxy::HttpProxy)
        return {.proxy = "http://" + proxy.hostName().toLatin1() + ':' + QByteArray::number(proxy.port())};
    if (const QHostAddress ip = AddressInHostName(url); !ip.isNull()) return {.address = ip};
    if (IsWellKnown(url)) return {};
    return {.mayResolveTo = [](const QHostAddress& address) { return !IsOfThisMachine(address); }};
}

}  // namespace TavuNet
