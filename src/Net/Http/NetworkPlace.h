#pragma once

#include <Async/Task.h>

#include <QHostAddress>
#include <QUrl>

#include <optional>

/// How near a host is, as seen from this machine. Any thread.
namespace TavuNet {

/// Ordered from near to far.
enum class NetworkPlace { ThisMachine, HomeNetwork, Elsewhere };

bool IsOfThisMachine(const QHostAddress& address);

/// Judges IP addresses, and names that only resolve on this machine or in the home network. None for other names, which
/// may resolve to any address: see `FindPlacesAsync`.
std::optional<NetworkPlace> PlaceOf(const QUrl& address);

/// Whether the URL contains an address of this machine, or an IP address in a subnet that it is connected to now.
bool IsNearby(const QUrl& address);

/// Whether both have the same host and port. The name of a secure direct host equals the IP address in it.
bool IsSameEndpoint(const QUrl& one, const QUrl& other);

/// The IP addresses of `host`, which is a name or an IP address itself; empty when a name does not resolve. Qt caches
/// the result for a minute, so a request that follows goes to one of these addresses.
Async::Task<QList<QHostAddress>> FindIpAddressesAsync(QString host, std::stop_token token);

/// The nearest and the farthest of the IP addresses that a host name resolves to; `Elsewhere` when it does not resolve.
struct NetworkPlaces {
    NetworkPlace nearest = NetworkPlace::Elsewhere;
    NetworkPlace farthest = NetworkPlace::Elsewhere;
};
Async::Task<NetworkPlaces> FindPlacesAsync(QUrl address, std::stop_token token);

}  // namespace TavuNet
