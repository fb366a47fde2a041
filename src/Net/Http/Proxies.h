#pragma once

#include <Platform/Network/OneServerProxy.h>

#include <QNetworkProxyFactory>

namespace TavuNet {

/// Uses the system's proxy for the internet, but connects directly to servers in the home network. Any thread.
class ProxiesForOthers : public QNetworkProxyFactory {
public:
    /// `home` is the proxy type for servers in the home network. Both possible types connect directly, but Qt reads
    /// from such a connection in two ways. For `NoProxy` it reads headers one byte at a time, which takes as long as
    /// everything else. For `DefaultProxy` it uses a buffer, which costs large files a copy.
    explicit ProxiesForOthers(QNetworkProxy::ProxyType home = QNetworkProxy::DefaultProxy) : home_(home) {}

    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override;

private:
    const QNetworkProxy::ProxyType home_;
};

/// Whether a request to `url` uses no proxy. Only the access manager can talk to proxies.
bool IsReachedDirectly(const QUrl& url);

/// How a media player, which opens its connections itself, may reach `url`: the proxy to use, or the IP addresses to
/// which the host name may resolve.
Platform::Route RouteTo(const QUrl& url);

}  // namespace TavuNet
