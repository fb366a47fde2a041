#include "ConnectionRules.h"

#include "Addresses.h"
#include "NetworkBehavior.h"

#include <Net/Tracing/Invariant.h>
#include <Platform/Network/KernelNetwork.h>

#include <QHostAddress>

#include <algorithm>
#include <stdexcept>

namespace TavuNet {

namespace {

/// Anybody can announce an address in the name of a server, to get its token. While we know a secure way to it from
/// elsewhere, nobody needs a plain one that the account service does not list.
bool IsNeedlessAnnouncement(const TavuDevice& device, const TavuConnection& connection) {
    const auto isSecureWay = [](const auto& way) {
        return way->origin != ConnectionOrigin::Discovered && way->type != TavuConnectionType::Relay &&
               IsHttpsScheme(way->address);
    };
    return dynamic_cast<const TavuServer*>(&device) && connection.origin == ConnectionOrigin::Discovered &&
           connection.ownership == ConnectionOwnership::Unknown &&
           std::ranges::any_of(device.Connections(), isSecureWay);
}

/// By the setting alone.
bool IsPlainHttpAllowed(const TavuDevice& device, AutoDowngradeToInsecureConnection setting) {
    Invariant::Assert(setting != AutoDowngradeToInsecureConnection::Invalid, "the user's choice is known");
    if (dynamic_cast<const TavuPlayer*>(&device)) return true;
    const auto* server = dynamic_cast<const TavuServer*>(&device);
    if (server && server->isHttpsRequired) return false;
    return setting == AutoDowngradeToInsecureConnection::Always ||
           (setting == AutoDowngradeToInsecureConnection::OnSameNetwork && device.isOnOurNetwork);
}

}  // namespace

bool IsOnThisMachine(const QUrl& address) {
    return IsSelfServer(address) || address.host() == "localhost" || QHostAddress(address.host()).isLoopback();
}

bool IsSecure(const QUrl& address) { return IsHttpsScheme(address) || IsOnThisMachine(address); }

bool IsSecure(const TavuConnection& connection) { return IsSecure(connection.address); }

bool MayBeOfAnotherUser(const TavuConnection& connection) {
    const QHostAddress address(connection.address.host());
    return connection.origin == ConnectionOrigin::Discovered && address.isLoopback() &&
           !Platform::IsPortOfUsOrSystem(address, quint16(connection.address.port()));
}

bool IsSameHostAs(const TavuConnection& connection, const TavuConnection& other) {
    return connection.address.host() == other.address.host();
}

bool IsOwnedOrInHome(ConnectionOwnership ownership) {
    return ownership == ConnectionOwnership::Owned || ownership == ConnectionOwnership::Home;
}

bool IsAvailableOrUntested(ConnectionState state) {
    return state == ConnectionState::Available || state == ConnectionState::Untested;
}

bool AreUnknown(ConnectionCapabilities capabilities) {
    return capabilities == ConnectionCapability::Unknown || capabilities == ConnectionCapability::LegacyUnknown;
}

bool IsSupported(ConnectionCapabilities capabilities, ConnectionCapabilities asked) {
    return !AreUnknown(capabilities) && (capabilities & asked) == asked;
}

bool IsSupported(const TavuConnection& connection, ConnectionCapabilities asked) {
    return IsSupported(connection.Capabilities(), asked);
}

bool IsSupported(const TavuDevice& device, ConnectionCapabilities asked) {
    return IsSupported(device.capabilities, asked);
}

bool CanTranscode(const TavuConnection& connection, MediaType mediaType) {
    switch (mediaType) {
        case MediaType::Video: return IsSupported(connection, ConnectionCapability::VideoTranscoder);
        case MediaType::Music: return IsSupported(connection, ConnectionCapability::AudioTranscoder);
        case MediaType::Photo: return IsSupported(connection, ConnectionCapability::PhotoTranscoder);
        default: throw std::out_of_range("mediaType");
    }
}

bool WasTypedInByHand(const TavuDevice& device) {
    const auto connections = device.Connections();
    const auto isOfOrigin = [&](ConnectionOrigin origin) {
        return std::ranges::any_of(connections, [&](const auto& connection) { return connection->origin == origin; });
    };
    return isOfOrigin(ConnectionOrigin::Manual) && !isOfOrigin(ConnectionOrigin::MyTavu);
}

bool AllowDowngradeToInsecureConnection(const TavuDevice& device, AutoDowngradeToInsecureConnection setting) {
    return IsPlainHttpAllowed(device, setting) || WasTypedInByHand(device);
}

bool AllowDowngradeToInsecureConnection(const TavuDevice& device, const TavuConnection& connection) {
    return (IsPlainHttpAllowed(device, allowInsecureConnections) && !IsNeedlessAnnouncement(device, connection)) ||
           (connection.origin == ConnectionOrigin::Manual && WasTypedInByHand(device));
}

bool MayBeAsked(const TavuDevice& device, const TavuConnection& connection) {
    const auto waiting = device.ConnectionQueuedForApproval();
    if (waiting && waiting->address == connection.address) return false;
    return IsSecure(connection) || !dynamic_cast<const TavuServer*>(&device) ||
           AllowDowngradeToInsecureConnection(device, connection);
}

void ApproveChangeRequest(TavuServerManager& manager, const std::shared_ptr<TavuConnection>& connection) {
    const auto device = connection->Device();
    if (!device || device->ConnectionQueuedForApproval() != connection) return;  // it has its answer
    const auto active = device->ActiveConnection();
    const bool isNeedless = active && active->State() == ConnectionState::Available && active->type == connection->type;
    const bool isAllowed = active == connection || IsSecure(*connection) ||
                           AllowDowngradeToInsecureConnection(*device, *connection) ||
                           device->id != manager.PrimaryServerId();
    manager.SetConnectionChangeApproved(connection, !isNeedless && isAllowed);
}

bool PrefersLocalConnections(const TavuDevice& device) {
    return device.isOnOurNetwork && GetConnectionType(GetInternetConnectionProfile()) != NetworkType::Cellular;
}

bool CanBePrimaryServer(const TavuServerManager& manager, const TavuServer& server, QString& reason) {
    reason = manager.CanUseServer(server)
                 ? QString()
                 : QObject::tr("Version %1 is required").arg(TavuServerManager::MinimumServerVersion.toString());
    const auto active = server.ActiveConnection();
    return active && active->State() == ConnectionState::Available;
}

}  // namespace TavuNet
