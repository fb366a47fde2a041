#pragma once

#include <Platform/Network/OneServerProxy.h>

#include <QNetworkProxyFactory>

namespace TavuNet {

/// What the environment names as proxy leads out of the house, not to the servers in it. Any thread.
struct ProxiesForOthers : QNetworkProxyFactory {
    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override;
};

/// Proxies have ways of their own, which the access manager knows.
bool IsReachedDirectly(const QUrl& url);

/// For players, which ask neither Qt for proxies nor us where a name may lead.
Platform::Way WayTo(const QUrl& url);

}  // namespace TavuNet
