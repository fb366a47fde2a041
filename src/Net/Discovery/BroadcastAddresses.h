#pragma once

#include <QNetworkInterface>

namespace TavuNet {

/// An IPv4 address of this machine in a local network.
struct LanAddress {
    QHostAddress address;
    int prefixLength = 0;
    QNetworkInterface interface;
};

/// Can block for a moment while a network interface goes up or down.
QList<LanAddress> ReadLanAddresses();

/// The broadcast addresses that reach all devices in the network of `own`.
QList<QHostAddress> GetAllBroadcastAddresses(const LanAddress& own);

}  // namespace TavuNet
