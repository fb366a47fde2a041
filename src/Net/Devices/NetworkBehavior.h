#pragma once

#include <Platform/NetworkInformation.h>

#include <chrono>

/// What the present network means for us. Any thread.
namespace TavuNet {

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

/// Cellular networks get more time.
std::chrono::milliseconds GetCompensatedTimeout(std::chrono::milliseconds timeout);

}  // namespace TavuNet
