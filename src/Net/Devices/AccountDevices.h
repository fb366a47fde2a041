#pragma once

#include "TavuNetworkConnection.h"
#include "TavuPlayer.h"
#include "TavuServer.h"

/// Reads devices and their connections from the account service's list: `<Device name="Attic" clientIdentifier="a1b2"
/// provides="server" owned="1" …><Connection …/></Device>`.
namespace TavuNet {

// Null for this application itself, which is listed like any other device.
std::shared_ptr<TavuServer> CreateServer(const PropertyContainer& element);
std::shared_ptr<TavuPlayer> CreatePlayer(const PropertyContainer& element);

/// A connection is `Local` only when `device` is in the local network.
TavuConnectionType GetConnectionType(const PropertyContainer& element, const TavuNetworkConnection& connection,
                                     const TavuDevice& device);
ConnectionOwnership GetConnectionOwnership(const PropertyContainer& element);

/// The addresses that may lead to the device, the secure one first.
QList<QUrl> GetNetworkConnectionUris(const TavuNetworkConnection& connection);

}  // namespace TavuNet
