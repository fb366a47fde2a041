#include "BroadcastAddresses.h"

namespace TavuNet {

QList<LanAddress> ReadLanAddresses() {
    QList<LanAddress> addresses;
    for (const QNetworkInterface& interface : QNetworkInterface::allInterfaces()) {
        const auto flags = interface.flags();
        if (!flags.testFlags(QNetworkInterface::IsRunning | QNetworkInterface::CanBroadcast)) continue;
        for (const QNetworkAddressEntry& entry : interface.addressEntries())
            if (entry.ip().protocol() == QAbstractSocket::IPv4Protocol && !entry.ip().isLinkLocal())
                addresses.append({entry.ip(), entry.prefixLength(), interface});
    }
    return addresses;
}

QList<QHostAddress> GetAllBroadcastAddresses(const LanAddress& own) {
    QList<QHostAddress> all{QHostAddress(QHostAddress::Broadcast)};
    // Some networks let only the broadcast address of their own range pass.
    if (const int length = own.prefixLength; length == 8 || length == 16 || length == 24)
        all.append(QHostAddress(own.address.toIPv4Address() | (~0u >> length)));
    return all;
}

}  // namespace TavuNet
