#pragma once

#include <Platform/NetworkInformation.h>

#include <chrono>

/// What the present network means for us. Any thread.
namespace TavuNet {

enum class NetworkType { None = 0, WiFi = 1, Ethernet = 2, Cellular = 3, Other = 4 };

/// None when offline.
std::optional<Platform::ConnectionProfile> GetInternetConnectionProfile();
NetworkType GetConnectionType(const std::optional<Platform::ConnectionProfile>& profile);

/// Cellular networks get more time.
std::chrono::milliseconds GetCompensatedTimeout(std::chrono::milliseconds timeout);

}  // namespace TavuNet
