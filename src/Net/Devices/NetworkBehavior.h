#pragma once

#include <Platform/Network/NetworkInformation.h>

#include <chrono>

/// What the present network can reach, and how much we may send over it. Any thread.
namespace TavuNet {

/// How careful we have to be with large transfers.
enum class NetworkBehavior {
    Normal = 0,
    Conservative = 1,  ///< a metered network
    // The user has to agree to large transfers.
    OptInRoaming = 2,
    OptInOverDataLimit = 3,
};
NetworkBehavior GetBehavior();
/// Whether data over the present connection may cost money: over a modem, or over what the desktop calls metered, such
/// as a phone's hotspot.
bool IsNetworkMetered();

enum class NetworkType { None = 0, WiFi = 1, Ethernet = 2, Cellular = 3, Other = 4 };

/// None when offline.
std::optional<Platform::ConnectionProfile> GetInternetConnectionProfile();
NetworkType GetConnectionType(const std::optional<Platform::ConnectionProfile>& profile);

/// `None` when offline.
Platform::ConnectivityLevel GetNetworkConnectivityLevel();
/// The local network can be reached, and maybe the internet.
bool HasLocalConnectivity();
/// The internet can be reached without restrictions.
bool HasInternetConnectivity();

/// Another number whenever this machine has joined or left a network, even when it gets the same addresses there.
std::size_t GetNetworkNumber();

/// Whether this machine has a cellular adapter, in use or not.
bool HasCellularNIC();
/// The IPv4 addresses at which others may find this machine.
QStringList GetPublicAddresses();

/// Allows more time in cellular networks.
std::chrono::milliseconds GetCompensatedTimeout(std::chrono::milliseconds timeout);

}  // namespace TavuNet
