#pragma once

#include <Platform/Network/NetworkInformation.h>

#include <chrono>

/// What the present network means for us. Any thread.
namespace TavuNet {

/// How much we may ask of it.
enum class NetworkBehavior {
    Normal = 0,
    Conservative = 1,  ///< it is metered
    // The user has to agree to anything large.
    OptInRoaming = 2,
    OptInOverDataLimit = 3,
};
NetworkBehavior GetBehavior();

enum class NetworkType { None = 0, WiFi = 1, Ethernet = 2, Cellular = 3, Other = 4 };

/// None when offline.
std::optional<Platform::ConnectionProfile> GetInternetConnectionProfile();
NetworkType GetConnectionType(const std::optional<Platform::ConnectionProfile>& profile);

/// `None` when offline.
Platform::ConnectivityLevel GetNetworkConnectivityLevel();
/// The local network can be reached, maybe more.
bool HasLocalConnectivity();
/// All of the internet can.
bool HasInternetConnectivity();

/// In use or not.
bool HasCellularNIC();
/// The IPv4 addresses at which others may find this machine.
QStringList GetPublicAddresses();

/// Cellular networks get more time.
std::chrono::milliseconds GetCompensatedTimeout(std::chrono::milliseconds timeout);

}  // namespace TavuNet
