#pragma once

#include <Async/Task.h>

#include <QHostAddress>
#include <QUrl>

#include <optional>

/// How near a host is, as seen from this machine. Any thread.
namespace TavuNet {

/// The nearest first.
enum class NetworkPlace { ThisMachine, HomeNetwork, Elsewhere };

bool IsOfThisMachine(const QHostAddress& address);

/// By a number, or by a name that means something only here or at home. None for other names, which can lead anywhere:
/// see `FindPlacesAsync`.
std::optional<NetworkPlace> PlaceOf(const QUrl& address);

/// On this machine, or by its number in a network that this machine is in just now.
bool IsNearby(const QUrl& address);

/// The same host and port. The name of a secure direct host is the address in it.
bool IsSameEndpoint(const QUrl& one, const QUrl& other);

/// Of all that the name of a host leads to; elsewhere when nobody knows it.
struct NetworkPlaces {
    NetworkPlace nearest = NetworkPlace::Elsewhere;
    NetworkPlace farthest = NetworkPlace::Elsewhere;
};
/// The request itself takes the address from the same look-up, which Qt remembers for a minute.
Async::Task<NetworkPlaces> FindPlacesAsync(QUrl address, std::stop_token token);

}  // namespace TavuNet
