#include "NetworkPlace.h"

#include <Async/Completion.h>
#include <Net/Devices/Addresses.h>
#include <Platform/Network/NetworkInformation.h>

#include <QHostInfo>
#include <QNetworkInterface>

#include <algorithm>
#include <ranges>

namespace TavuNet {

namespace {

/// The canonical form of an IP address: IPv4 instead of an IPv4-mapped IPv6 address, and no scope, which only names an
/// interface.
QHostAddress Normal(QHostAddress address) {
    bool isIpv4 = false;
    const quint32 number = address.toIPv4Address(&isIpv4);
    if (isIpv4) return QHostAddress(number);
    address.setScopeId({});
    return address;
}

bool IsNeighbour(const QHostAddress& address) {
    const auto* network = Platform::NetworkInformation::Current();
    const auto subnets = network ? network->Subnets() : QList<Platform::Subnet>();
    return std::ranges::any_of(subnets, [&](const Platform::Subnet& subnet) { return address.isInSubnet(subnet); });
}

NetworkPlace PlaceOfIpAddress(const QHostAddress& address) {
    if (IsOfThisMachine(address)) return NetworkPlace::ThisMachine;
    const bool isAtHome = address.isLinkLocal() || address.isUniqueLocalUnicast() ||
                          IsPrivateNetworkHost(address.toString()) || IsNeighbour(address);
    return isAtHome ? NetworkPlace::HomeNetwork : NetworkPlace::Elsewhere;
}

/// The IP address that a URL contains, also within the name of a secure direct host. Null for any other name.
QHostAddress IpAddressIn(const QUrl& address) {
    const QHostAddress ip = AddressInHostName(address);
    return Normal(ip.isNull() ? QHostAddress(address.host()) : ip);
}

}  // namespace

bool IsOfThisMachine(const QHostAddress& place) {
    const QHostAddress address = Normal(place);
    const auto own = QNetworkInterface::allAddresses();
    return address.isLoopback() || address == QHostAddress(QHostAddress::AnyIPv4) ||
           address == QHostAddress(QHostAddress::AnyIPv6) || std::ranges::find(own, address, Normal) != own.end();
}

std::optional<NetworkPlace> PlaceOf(const QUrl& address) {
    const QString host = address.host();
    if (host.isEmpty()) return std::nullopt;
    if (IsLocalhost(address)) return NetworkPlace::ThisMachine;
    if (const QHostAddress ip = IpAddressIn(address); !ip.isNull()) return PlaceOfIpAddress(ip);
    const bool isOfNoDomain = host.section('.', 1).isEmpty();
    return isOfNoDomain || host.endsWith(".local") ? std::optional(NetworkPlace::HomeNetwork) : std::nullopt;
}

bool IsNearby(const QUrl& address) {
    const QHostAddress ip = IpAddressIn(address);
    return (!ip.isNull() && IsNeighbour(ip)) || PlaceOf(address) == NetworkPlace::ThisMachine;
}

bool IsSameEndpoint(const QUrl& one, const QUrl& other) {
    const auto portOf = [](const QUrl& url) { return url.port(IsHttpsScheme(url) ? 443 : 80); };
    const QHostAddress ip = IpAddressIn(one);
    const bool isSameHost = ip.isNull() ? one.host() == other.host() : ip == IpAddressIn(other);
    return isSameHost && portOf(one) == portOf(other);
}

Async::Task<QList<QHostAddress>> FindIpAddressesAsync(QString host, std::stop_token token) {
    if (const QHostAddress ip(host); !ip.isNull()) co_return QList{ip};  // Qt would look up its name
    const Async::Completion<QHostInfo> lookup;
    QObject context;
    QHostInfo::lookupHost(host, &context, [lookup](const QHostInfo& info) { lookup.Set(info); });
    co_return (co_await lookup.Awaited(token)).addresses();
}

Async::Task<NetworkPlaces> FindPlacesAsync(QUrl address, std::stop_token token) {
    if (const QHostAddress ip = IpAddressIn(address); !ip.isNull())
        co_return NetworkPlaces{PlaceOfIpAddress(ip), PlaceOfIpAddress(ip)};
    const auto addresses = co_await FindIpAddressesAsync(address.host(), token);
    if (addresses.isEmpty()) co_return NetworkPlaces{};
    const auto place = [](const QHostAddress& ip) { return PlaceOfIpAddress(Normal(ip)); };
    const auto [nearest, farthest] = std::ranges::minmax(addresses | std::views::transform(place));
    co_return NetworkPlaces{nearest, farthest};
}

}  // namespace TavuNet
