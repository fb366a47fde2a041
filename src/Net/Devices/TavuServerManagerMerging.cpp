#include "ConnectionRules.h"
#include "TavuServerManagerEdit.h"

#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Model/TavuItem.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/VersionParser.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <algorithm>

namespace TavuNet {

namespace {

bool IsThisApplication(const QString& id) { return id == TavuDefaultHttpHeaders::Current().clientIdentifier; }

bool IsRelay(const TavuConnection& connection) { return connection.type == TavuConnectionType::Relay; }

QString NamesOf(const QList<std::shared_ptr<TavuServer>>& servers) {
    QStringList names;
    for (const auto& server : servers) names.append(server->ToString());
    return names.join(", ");
}

void TellCrashReports(const TavuServerManager& manager) {
    CrashReportHelper::SetDefaultExtraData("Tavu Server Names", NamesOf(manager.AllServers()));
}

}  // namespace

void TavuServerManager::ChangeTogether(const std::function<void()>& changes) {
    Edit edit(*this);
    changes();
    edit.HasChanged();
    TellCrashReports(*this);
}

TavuServerManager::Connection TavuServerManager::MergeConnection(const Device& device, const Connection& connection) {
    if (IsApipa(connection->address.host()) || IsSelfServer(connection->address) || IsThisApplication(device->id))
        return nullptr;
    Device known = FindPlayer(device->id);
    if (std::dynamic_pointer_cast<TavuServer>(device)) known = FindServer(device->id);
    const Connection merged =
        known ? MergeWithKnownDevice(device, connection, known) : MergeWithNewDevice(device, connection);
    if (!edits_ && std::dynamic_pointer_cast<TavuServer>(device)) TellCrashReports(*this);
    return merged;
}

TavuServerManager::Connection TavuServerManager::MergeWithNewDevice(const Device& device,
                                                                    const Connection& connection) {
    Edit edit(*this);
    device->AddOrReplaceConnection(connection);
    RemoveOtherPlayersAt(*connection);
    if (const auto server = std::dynamic_pointer_cast<TavuServer>(device)) AddServer(server);
    else AddPlayer(std::dynamic_pointer_cast<TavuPlayer>(device));
    return connection;
}

TavuServerManager::Connection TavuServerManager::MergeWithKnownDevice(const Device& device,
                                                                      const Connection& connection,
                                                                      const Device& known) {
    Edit edit(*this);
    const auto take = [&](bool& old, bool value) {
        if (std::exchange(old, value) != value) edit.HasChanged();
    };
    // From the first time on, the user can be asked about a plain address.
    if (device->heardAt && !std::exchange(known->heardAt, device->heardAt)) edit.HasChanged();
    // For a device that the account service lists, only the service can tell whether it is present, has a relay, and is
    // behind our own public address.
    const auto isOfAccount = [](const Connection& other) { return other->origin == ConnectionOrigin::MyTavu; };
    if (isOfAccount(connection) || std::ranges::none_of(known->Connections(), isOfAccount)) {
        take(known->isOnOurNetwork, device->isOnOurNetwork);
        take(known->isPresent, device->isPresent);
        take(known->hasRelay, device->hasRelay);
    }

    const bool wasActive =
        connection->origin == ConnectionOrigin::Discovered && RemoveOtherDiscoveredConnections(connection, known);
    for (const Connection& other : known->Connections()) {
        const bool isRelayInUse = IsRelay(*connection) && IsRelay(*other) && other->IsRelayConnectionActive();
        if (other->address != connection->address && !isRelayInUse) continue;
        UpdateConnection(*device, connection, other);
        return other;
    }
    AddConnection(connection, known);
    RemoveOtherPlayersAt(*connection);
    if (wasActive && !IsForbidden(*known, *connection)) known->TrySetActiveConnection(connection);
    return connection;
}

/// An address belongs to one device only, so a player that was there before has gone.
void TavuServerManager::RemoveOtherPlayersAt(const TavuConnection& connection) {
    CleanPlayerConnections(
        [&](const TavuConnection& other) { return other.address == connection.address && &other != &connection; });
}

/// In the local network a device has only the addresses that it announced last. But anybody can announce a plain one in
/// its name, so a secure one is kept beside that. Returns whether the active connection was removed.
bool TavuServerManager::RemoveOtherDiscoveredConnections(const Connection& connection, const Device& known) {
    bool wasActive = false;
    for (const Connection& other : known->Connections()) {
        if (other->origin != ConnectionOrigin::Discovered) continue;
        if (other->address == connection->address) {
            other->discoverySequenceNumber = connection->discoverySequenceNumber;
            continue;
        }
        if (IsSecure(*other) && !IsSecure(*connection)) continue;
        wasActive |= other->IsActiveConnection();
        RemoveConnection(other);
    }
    return wasActive;
}

void TavuServerManager::UpdateConnection(const TavuDevice& device, const Connection& connection,
                                         const Connection& known) {
    Edit edit(*this);
    bool isChanged = false;
    const auto take = [&](auto& old, const auto& value) { isChanged |= std::exchange(old, value) != value; };
    if (connection->ownership != ConnectionOwnership::Unknown) take(known->ownership, connection->ownership);

    // The account service renews its tokens, and knows which addresses are local now, as does a search of the local
    // network. A connection that was found in the network also has its token from the service.
    const bool isFromAccount = connection->origin == ConnectionOrigin::MyTavu;
    // Anybody can announce an address, so the word of the account service or of the user counts for more, also when the
    // network was searched first.
    const bool isTypedIn = connection->origin == ConnectionOrigin::Manual;
    if ((isFromAccount || isTypedIn) && known->origin == ConnectionOrigin::Discovered)
        take(known->origin, connection->origin);
    const bool hasNewToken =
        !connection->accessToken.IsEmpty() && connection->accessToken != known->accessToken &&
        (known->accessToken.IsEmpty() || (isFromAccount && known->origin != ConnectionOrigin::Manual));
    const bool isLocated = isFromAccount || connection->origin == ConnectionOrigin::Discovered;
    const bool hasNewType = isLocated && known->origin == ConnectionOrigin::MyTavu && connection->type != known->type;
    // A relay in use is kept, but gets the address of the new one when its own no longer works.
    const bool hasMoved = connection->address != known->address && !IsAvailableOrUntested(known->State());
    // From now on others could read the token in requests over plain http. The test below first waits for the secure
    // connections.
    const auto mayAnswerSecurely = [](const Connection& other) {
        return IsSecure(*other) && IsAvailableOrUntested(other->State());
    };
    if (hasNewToken && known->accessToken.IsEmpty() && !IsSecure(*known) &&
        std::ranges::any_of(DeviceOf(known)->Connections(), mayAnswerSecurely))
        known->SetConnectionState(ConnectionState::Untested);
    if (hasNewToken) take(known->accessToken, connection->accessToken);
    if (hasNewType) take(known->type, connection->type);
    if (hasMoved) take(known->address, connection->address);

    if (connection->State() != ConnectionState::Untested) {
        const Device owner = known->Device();
        if (owner && !AreUnknown(device.capabilities)) take(owner->capabilities, device.capabilities);
        isChanged |= known->State() != connection->State();
        known->SetConnectionState(connection->State());
    }
    if (isChanged) edit.HasChanged();
    if (hasNewToken || hasNewType || hasMoved) edit.Tell([this, known] { TestAgain(known); });
}

void TavuServerManager::TestAgain(const Connection& connection) {
    connection->ForgetLastSuccessfulCommunication();  // the success was with the old token, or without one
    LogExceptionIfFaulted(
        AwaitAndIgnoreCancellation(connection->TryTestConnectionAsync(TestForce::WhenWorthwhile, lifetime_)));
}

void TavuServerManager::AddConnection(const Connection& connection, const Device& device) {
    Edit edit(*this);
    device->AddOrReplaceConnection(connection);
    edit.HasChanged();
}

void TavuServerManager::RemoveConnection(const Connection& connection) {
    const Device device = DeviceOf(connection);
    Edit edit(*this);
    device->RemoveConnection(connection);
    connection->accessToken = QString();  // a test that is still running must not use it for the next user
    const auto server = std::dynamic_pointer_cast<TavuServer>(device);
    if (server && !primaryServer_ && CanBePrimaryServer(*server))
        SetPrimaryServer(server, PrimaryServerChangeReason::Fallback,
                         "moving from no server to eligible server on RemoveConnection");
    edit.HasChanged();
}

void TavuServerManager::NotifyConnectionDiscovered(const Connection& connection) {
    Edit edit(*this);
    edit.Tell([this, connection] { emit connectionDiscovered(connection); });
}

void TavuServerManager::NotifyAccountListChanged() {
    Async::Changes::Change change(deviceChanges);
    change.Tell([this] { emit accountListChanged(); });
}

TavuServerManager::Connection TavuServerManager::MergePlayer(const TavuItem& element, const QString& originServerId) {
    const QString id = element.Get("machineIdentifier");
    const QString host = element.Get("address");
    const auto port = element.Get<std::optional<int>>("port");
    const QString protocolVersion = element.Get("protocolVersion");
    const auto protocolNumber = element.Get<std::optional<int>>("protocolVersion");
    const bool isPlayer = element.Type() == TavuItemType::ServerItem || element.Type() == TavuItemType::Player;
    if (id.isEmpty() || host.isEmpty() || !port || !IsValidPort(*port) || !isPlayer) return nullptr;
    if (!protocolVersion.isEmpty() && !protocolNumber) return nullptr;

    const QUrl address = TryCreateUri("http", host, *port);
    if (address.isEmpty()) return nullptr;

    const auto connection = std::make_shared<TavuConnection>(address);
    connection->origin = ConnectionOrigin::MediaServer;
    connection->originMediaServerId = originServerId;
    connection->ownership = ConnectionOwnership::Owned;
    connection->discoverySequenceNumber = playerDiscoverySequenceNumber_;

    const auto player = std::make_shared<TavuPlayer>(id);
    player->name = element.Get("name");
    player->product = element.Get("product");
    player->version = VersionParser::TryParse(element.Get("version")).value_or(QVersionNumber());
    player->protocol = element.Get("protocol");
    player->protocolVersion = QVersionNumber(protocolNumber.value_or(0));
    player->playerCapabilities = ToFlags<PlayerProtocolCapability>(element.Get("protocolCapabilities"));

    const Connection merged = MergeConnection(player, connection);
    if (merged && merged->origin == ConnectionOrigin::MediaServer)
        merged->discoverySequenceNumber = playerDiscoverySequenceNumber_;  // otherwise it would count as gone
    if (merged && merged->State() == ConnectionState::Untested) TestAgain(merged);
    return merged;
}

}  // namespace TavuNet
