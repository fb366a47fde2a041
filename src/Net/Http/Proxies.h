#pragma once

#include <QByteArray>
#include <QNetworkProxyFactory>

namespace TavuNet {

/// What the environment names as proxy leads out of the house, not to the servers in it. Any thread.
struct ProxiesForOthers : QNetworkProxyFactory {
    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override;
};

/// For those who do not ask Qt: "http://proxy.example:3128", or empty when `url` is reached without one.
QByteArray ProxyFor(const QUrl& url);

}  // namespace TavuNet
