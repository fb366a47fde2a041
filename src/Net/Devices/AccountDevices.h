#pragma once

#include "TavuNetworkConnection.h"
#include "TavuPlayer.h"
#include "TavuServer.h"

/// Devices and the ways to them, as the account service lists them: `<Device name="Attic" clientIdentifier="a1b2"
/// provides="server" owned="1" …><Connection …/></Device>`.
namespace TavuNet {

// Null for this application, which is listed like any other.
std::shared_ptr<TavuServer> CreateServer(const PropertyContainer& element);
std::shared_ptr<TavuPlayer> CreatePlayer(const PropertyContainer& element);

/// `device` says where it stands.
TavuConnectionType GetConnectionType(const PropertyContainer& element, const TavuNetworkConnection& connection,
                                     const TavuDevice& device);
ConnectionOwnership GetConnectionOwnership(const PropertyContainer& element);

/// The addresses that are worth a test, the secure one first.
QList<QUrl> GetNetworkConnectionUrisToTest(const TavuDevice& device, const TavuNetworkConnection& connection);

}  // namespace TavuNet
