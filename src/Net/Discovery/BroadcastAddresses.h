#pragma once

#include <QNetworkInterface>

namespace TavuNet {

/// An IPv4 address of this machine in a local network.
struct LanAddress {
    QHostAddress address;
    int prefixLength = 0;
    QNetworkInterface interface;
};

/// Can stall for a moment while a line goes up or down.
QList<LanAddress> ReadLanAddresses();

/// Whoever listens to these hears what is said to everybody in the network of `own`.
QList<QHostAddress> GetAllBroadcastAddresses(const LanAddress& own);

}  // namespace TavuNet
