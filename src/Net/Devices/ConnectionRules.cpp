#include "ConnectionRules.h"

#include "Addresses.h"
#include "FormerSecurity.h"
#include "NetworkBehavior.h"
#include "Relays.h"

#include <Net/Http/NetworkPlace.h>
#include <Net/Tracing/Invariant.h>
#include <Platform/Network/KernelNetwork.h>

#include <QHostAddress>

#include <algorithm>
#include <stdexcept>

namespace TavuNet {

namespace {

/// Anybody can announce an address in the name of a server, to get its token. A plain one counts only as long as
/// neither the account service has listed the server's addresses nor another source has named a secure one.
bool IsNeedlessAnnouncement(const TavuDevice& device, const TavuConnection& connection) {
    const auto isBetter = [](const auto& other) {
        return other->type != TavuConnectionType::Relay &&
               (other->origin == ConnectionOrigin::MyTavu ||
                (other->origin != ConnectionOrigin::Discovered && IsHttpsScheme(other->address)));
    };
    return dynamic_cast<const TavuServer*>(&device) && connection.origin == ConnectionOrigin::Discovered &&
           connection.ownership == ConnectionOwnership::Unknown && std::ranges::any_of(device.Connections(), isBetter);
}

bool RequiresHttps(const TavuDevice& device) {
    const auto* server = dynamic_cast<const TavuServer*>(&device);
    return server && server->isHttpsRequired;
}

bool DoesSettingAllowPlainHttp(const TavuDevice& device, AutoDowngradeToInsecureConnection setting) {
    Invariant::Assert(setting != AutoDowngradeToInsecureConnection::Invalid, "the user's choice is known");
    return dynamic_cast<const TavuPlayer*>(&device) || setting == AutoDowngradeToInsecureConnection::Always ||
           (setting == AutoDowngradeToInsecureConnection::OnSameNetwork && device.isOnOurNetwork);
}

/// The same for one address. The account service may have said in another network that the server is in ours, so the
/// address has to be in one of this machine's networks as well.
bool DoesSettingAllowPlainHttp(const TavuDevice& device, const QUrl& address,
                               AutoDowngradeToInsecureConnection setting) {
    const bool hasToBeNearby =
        setting == AutoDowngradeToInsecureConnection::OnSameNetwork && dynamic_cast<const TavuServer*>(&device);
    return DoesSettingAllowPlainHttp(device, setting) && (!hasToBeNearby || IsNearby(address));
}

/// Judges plain http for requests over this connection, whatever its own address.
ConnectionUse JudgePlainHttp(const TavuDevice& device, const TavuConnection& connection,
                             AutoDowngradeToInsecureConnection setting) {
    using enum ConnectionUse;
    const bool isRelay = connection.type == TavuConnectionType::Relay;  // leads through the internet
    if (isRelay || RequiresHttps(device)) return InsecureRefused;
    // Typing in one address allows plain http for that address only.
    if (connection.origin == ConnectionOrigin::Manual && WasTypedInByHand(device)) return Allowed;
    if (IsNeedlessAnnouncement(device, connection)) return InsecureRefused;
    return DoesSettingAllowPlainHttp(device, connection.address, setting) ? Allowed : InsecureNotAllowed;
}

/// The device has announced itself in the present local network.
bool WasHeardLately(const TavuDevice& device) {
    constexpr auto valid = std::chrono::minutes(15);  // covers three searches
    return device.heardAt && Async::Clock::Current().Uptime() - *device.heardAt < valid;
}

/// Whether somebody answered at the address, but not securely.
bool IsAnswerInsecure(const TavuConnection& way) {
    return way.WrongAnswer() == WrongAnswer::Insecure || way.WrongAnswer() == WrongAnswer::NotEncrypting;
}

/// Whether others say that the server is running, for one that we may not ask. When its https addresses fail, a plain
/// one helps only if the server answers at one of them, but not securely.
bool IsSaidToRun(const TavuServer& server) {
    const auto connections = server.Connections();
    const auto isAnyWay = [&](auto condition) {
        return std::ranges::any_of(connections, [&](const auto& connection) {
            return connection->type != TavuConnectionType::Relay && condition(*connection);
        });
    };
    const auto isHttps = [](const TavuConnection& way) { return IsHttpsScheme(way.address); };
    const auto isHere = [](const TavuConnection& way) { return IsOnThisMachine(way.address); };
    if (isAnyWay(isHttps) && !isAnyWay(IsAnswerInsecure)) return false;
    return WasHeardLately(server) || (server.isPresent && HasInternetConnectivity() && !isAnyWay(isHere));
}

/// Whether an https address leads to the same place as a plain one. A name does not tell its IP address, but within the
/// same network the port does.
bool IsSecureTwin(const TavuConnection& secure, const TavuConnection& plain) {
    const bool isNamed = AddressInHostName(secure.address).isNull() && QHostAddress(secure.address.host()).isNull();
    return IsHttpsScheme(secure.address) &&
           (IsSameEndpoint(secure.address, plain.address) ||
            (isNamed && secure.type == plain.type && secure.address.port() == plain.address.port()));
}

/// Whether an https address leads to the same place as a plain one, and `condition` holds for it.
template <class Condition>
bool HasSecureTwin(const TavuDevice& device, const TavuConnection& plain, Condition condition) {
    return std::ranges::any_of(device.Connections(),
                               [&](const auto& other) { return IsSecureTwin(*other, plain) && condition(*other); });
}

/// Whether somebody accepts connections at a plain address that may not be used, and does not just take his time to
/// answer securely there.
bool IsOnlyPlain(const TavuServer& server, const TavuConnection& plain) {
    return plain.State() == ConnectionState::Unauthorized &&
           !HasSecureTwin(server, plain, std::not_fn(IsAnswerInsecure));
}

/// Whether somebody answers at a secure address of a server without its certificate, which it had before. He may be a
/// stranger, so the user is not asked to trust him; one who knows better can change the setting.
bool MayBeReplaced(const TavuServer& server) {
    return WasSecure(server) && std::ranges::any_of(server.Connections(), [](const auto& connection) {
               return connection->State() == ConnectionState::Unavailable && IsAnswerInsecure(*connection);
           });
}

}  // namespace

bool IsOnThisMachine(const QUrl& address) {
    return IsSelfServer(address) || address.host() == "localhost" || QHostAddress(address.host()).isLoopback();
}

bool IsSecure(const QUrl& address) { return IsHttpsScheme(address) || IsOnThisMachine(address); }

bool IsSecure(const TavuConnection& connection) { return IsSecure(connection.address); }

bool ProvesRecipient(const QUrl& address) { return IsHttpsScheme(address) || IsSelfServer(address); }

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
    const auto isTypedIn = [](const auto& connection) { return connection->origin == ConnectionOrigin::Manual; };
    // One that the account service lists, too, has its token from there.
    const auto isListed = [&](const auto& connection) {
        return connection->origin == ConnectionOrigin::MyTavu ||
               (isTypedIn(connection) && !connection->isNamedByOthers && !connection->accessToken.IsEmpty());
    };
    return std::ranges::any_of(connections, isTypedIn) && std::ranges::none_of(connections, isListed);
}

bool AllowDowngradeToInsecureConnection(const TavuDevice& device, AutoDowngradeToInsecureConnection setting) {
    return !RequiresHttps(device) && (DoesSettingAllowPlainHttp(device, setting) || WasTypedInByHand(device));
}

bool AllowDowngradeToInsecureConnection(const TavuDevice& device, const TavuConnection& connection) {
    return JudgePlainHttp(device, connection, allowInsecureConnections) == ConnectionUse::Allowed;
}

ConnectionUse JudgeUse(const TavuDevice& device, const TavuConnection& connection,
                       AutoDowngradeToInsecureConnection setting) {
    const auto use = IsSecure(connection) ? ConnectionUse::Allowed : JudgePlainHttp(device, connection, setting);
    const auto waiting = device.ConnectionQueuedForApproval();
    const bool isWaiting = waiting && waiting->address == connection.address;
    return use == ConnectionUse::Allowed && isWaiting ? ConnectionUse::NeedsConsent : use;
}

bool MayBeAsked(const TavuDevice& device, const TavuConnection& connection) {
    return JudgeUse(device, connection) == ConnectionUse::Allowed;
}

bool IsForbidden(const TavuDevice& device, const TavuConnection& connection) {
    const auto use = JudgeUse(device, connection);
    return use == ConnectionUse::InsecureNotAllowed || use == ConnectionUse::InsecureRefused;
}

bool IsIdleFallback(const TavuDevice& device, const TavuConnection& connection) {
    return !IsSecure(connection) && IsForbidden(device, connection) &&
           HasSecureTwin(device, connection, [](const TavuConnection&) { return true; });
}

ServerAccess JudgeAccess(const TavuServer& server) {
    using enum ServerAccess;
    const auto active = server.ActiveConnection(), waiting = server.ConnectionQueuedForApproval();
    const auto connections = server.Connections();
    const auto isUntested = [&](const auto& connection) {
        return connection->State() == ConnectionState::Untested && connection->type != TavuConnectionType::Relay &&
               (MayBeAsked(server, *connection) || connection->IsTesting());
    };
    const bool isRunning = IsSaidToRun(server);
    const auto isClosed = [&](const auto& connection) {
        const auto state = connection->State();
        return (state == ConnectionState::Available || (isRunning && state != ConnectionState::Unavailable) ||
                IsOnlyPlain(server, *connection)) &&
               JudgeUse(server, *connection) == ConnectionUse::InsecureNotAllowed;
    };
    if (server.IsAvailable() && MayBeAsked(server, *active)) return Open;
    if (waiting && waiting->State() == ConnectionState::Available) return NeedsConsent;
    if (IsNewRelayConnectionRequiredFor(server)) return NeedsRelay;
    if (std::ranges::any_of(connections, isUntested)) return Untested;
    if (std::ranges::any_of(connections, isClosed)) return MayBeReplaced(server) ? Unreachable : InsecureNotAllowed;
    return active && active->State() == ConnectionState::Unauthorized ? Unauthorized : Unreachable;
}

void ApproveChangeRequest(TavuServerManager& manager, const std::shared_ptr<TavuConnection>& connection) {
    const auto device = connection->Device();
    if (!device || device->ConnectionQueuedForApproval() != connection) return;  // it has been answered already
    const auto active = device->ActiveConnection();
    const bool isNeedless = active && active->State() == ConnectionState::Available && active->type == connection->type;
    const bool isAllowed =
        active == connection || !IsForbidden(*device, *connection) || device->id != manager.PrimaryServerId();
    manager.SetConnectionChangeApproved(connection, !isNeedless && isAllowed);
}

bool IsInLocalNetwork(const TavuDevice& device) { return device.isOnOurNetwork || WasHeardLately(device); }

bool PrefersLocalConnections(const TavuDevice& device) {
    return IsInLocalNetwork(device) && GetConnectionType(GetInternetConnectionProfile()) != NetworkType::Cellular;
}

bool CanBePrimaryServer(const TavuServerManager& manager, const TavuServer& server, QString& reason) {
    reason = manager.CanUseServer(server)
                 ? QString()
                 : QObject::tr("Version %1 is required").arg(TavuServerManager::MinimumServerVersion.toString());
    const auto active = server.ActiveConnection();
    return active && active->State() == ConnectionState::Available;
}

}  // namespace TavuNet
