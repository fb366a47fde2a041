#pragma once

#include <Platform/Network/OneServerProxy.h>

#include <QNetworkProxyFactory>

namespace TavuNet {

/// What the environment names as proxy leads out of the house, not to the servers in it. Any thread.
class ProxiesForOthers : public QNetworkProxyFactory {
public:
    /// Servers in the house have none, but Qt reads from them in two ways. For `NoProxy` it reads headers one byte at a
    /// time, which takes as long as everything else. For `DefaultProxy` it uses a buffer, which costs large files a
    /// copy.
    explicit ProxiesForOthers(QNetworkProxy::ProxyType home = QNetworkProxy::DefaultProxy) : home_(home) {}

    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override;

private:
    const QNetworkProxy::ProxyType home_;
};

/// Proxies have ways of their own, which the access manager knows.
bool IsReachedDirectly(const QUrl& url);

/// For players, which ask neither Qt for proxies nor us where a name may lead.
Platform::Way WayTo(const QUrl& url);

}  // namespace TavuNet
