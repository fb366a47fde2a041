#pragma once

#include <chrono>

/// How long the network layer waits for other devices and services.
namespace TavuNet::Timeouts {

inline constexpr std::chrono::seconds ClientDefault{20};  ///< requests to media servers and players
inline constexpr std::chrono::seconds MyTavuDefault{15};  ///< requests to the account service
inline constexpr std::chrono::seconds HttpBinaryTransfer{15};
inline constexpr std::chrono::seconds TestLocalConnection{5};  ///< every connection that is not remote
inline constexpr std::chrono::seconds TestRemoteConnection{20};
inline constexpr std::chrono::seconds DeviceDiscovery{10};
inline constexpr std::chrono::seconds GetPlayers{7};

}  // namespace TavuNet::Timeouts
