#include "ServerManagerState.h"

#include "Addresses.h"
#include "ConnectionRules.h"

#include <Net/Storage/Saved.h>
#include <Net/Tracing/Log.h>

namespace TavuNet {

namespace {

TavuConnectionState ToState(const TavuConnection& connection) {
    return {.accessToken = connection.accessToken,
            .address = SafeToString(connection.address),
            .discoverySequenceNumber = connection.discoverySequenceNumber,
            .origin = connection.origin,
            .originMediaServerId = connection.originMediaServerId,
            .ownership = connection.ownership,
            .type = connection.type,
            .typedInBy = connection.typedInBy};
}

template <class State>
std::optional<State> ToDeviceState(const TavuDevice& device) {
    State state;
    for (const auto& connection : device.Connections())
        if (connection->type != TavuConnectionType::Relay && !connection->address.isEmpty())
            state.connections.append(ToState(*connection));
    if (state.connections.isEmpty()) return std::nullopt;
    state.capabilities = device.capabilities;
    state.hasRelay = device.hasRelay;
    state.id = device.id;
    state.isOnOurNetwork = device.isOnOurNetwork;
    state.name = device.name;
    state.presence = device.isPresent;
    state.product = device.product;
    state.version = device.version.isNull() ? QStringLiteral("") : device.version.toString();
    return state;
}

/// Null when the address cannot be used, or no longer.
std::shared_ptr<TavuConnection> ToConnection(const TavuConnectionState& state) {
    const QUrl address(state.address, QUrl::StrictMode);
    if (address.isRelative() || address.host().isEmpty()) {
        Log("ServerManagerState").Warning("Not restoring a connection to \"{0}\"", state.address);
        return nullptr;
    }
    if (state.type == TavuConnectionType::Relay || IsApipa(address.host())) return nullptr;
    const auto connection = std::make_shared<TavuConnection>(address);
    connection->accessToken = state.accessToken;
    connection->discoverySequenceNumber = state.discoverySequenceNumber;
    connection->origin = state.origin;
    connection->originMediaServerId = state.originMediaServerId;
    connection->ownership = state.ownership;
    connection->type = state.type;
    connection->typedInBy = state.typedInBy;
    return connection;
}

/// Secure connections are restored first, since the first one is used until tests have chosen.
bool IsPreferred(const TavuConnectionState& state) {
    const QUrl address(state.address);
    return IsHttpsScheme(address) || IsLocalhost(address);
}

template <class Device>
std::shared_ptr<Device> ToKnownDevice(const TavuDeviceState& state) {
    auto device = std::make_shared<Device>(state.id);
    device->capabilities = state.capabilities;
    device->hasRelay = state.hasRelay;
    device->isOnOurNetwork = state.isOnOurNetwork;
    device->name = state.name;
    device->isPresent = state.presence;
    device->product = state.product;
    device->version = QVersionNumber::fromString(state.version);
    if (device->version.isNull() && !state.version.isEmpty())
        Log("ServerManagerState").Warning("{0} has no version: \"{1}\"", state.name, state.version);

    for (const bool isPreferred : {true, false}) {
        for (const TavuConnectionState& connection : state.connections) {
            if (IsPreferred(connection) != isPreferred) continue;
            if (connection.capabilities && AreUnknown(device->capabilities))
                device->capabilities = connection.capabilities;
            if (const auto restored = ToConnection(connection)) device->AddOrReplaceConnection(restored);
        }
    }
    if (device->Connections().isEmpty()) return nullptr;
    device->ChooseActiveConnectionNoTest(TavuDevice::KeepCurrent::Yes);
    return device;
}

}  // namespace

std::optional<TavuServerState> ToState(const TavuServer& server) {
    auto state = ToDeviceState<TavuServerState>(server);
    if (!state) return std::nullopt;
    for (const auto& [name, value] : server.CustomProperties().Properties())
        state->customProperties.emplaceBack(QString::fromUtf8(name), QString::fromUtf8(value));
    state->isHttpsRequired = server.isHttpsRequired;
    state->librarySectionInfo = server.librarySectionInfo;
    state->ownerId = server.ownerId;
    state->platform = server.platform;
    state->secureDomains = server.secureDomains;
    state->sourceTitle = server.sourceTitle;
    return state;
}

std::optional<TavuPlayerState> ToState(const TavuPlayer& player) {
    auto state = ToDeviceState<TavuPlayerState>(player);
    if (!state) return std::nullopt;
    state->contentType = player.contentType;
    state->playerCapabilities = player.playerCapabilities;
    state->protocol = player.protocol;
    if (!player.protocolVersion.isNull()) state->protocolVersion = SavedValues::Version(player.protocolVersion);
    return state;
}

std::shared_ptr<TavuServer> ToDevice(const TavuServerState& state) {
    const auto server = ToKnownDevice<TavuServer>(state);
    if (!server) return nullptr;
    PropertyContainer properties;
    for (const auto& [name, value] : state.customProperties) properties.Set(name.toStdString(), value);
    server->SetCustomProperties(properties);
    server->isHttpsRequired = state.isHttpsRequired;
    server->librarySectionInfo = state.librarySectionInfo;
    server->ownerId = state.ownerId;
    server->platform = state.platform;
    server->secureDomains = state.secureDomains;
    server->sourceTitle = state.sourceTitle;
    return server;
}

std::shared_ptr<TavuPlayer> ToDevice(const TavuPlayerState& state) {
    const auto player = ToKnownDevice<TavuPlayer>(state);
    if (!player) return nullptr;
    player->contentType = state.contentType;
    player->playerCapabilities = state.playerCapabilities;
    player->protocol = state.protocol;
    if (state.protocolVersion) player->protocolVersion = state.protocolVersion->Get();
    return player;
}

// The members of the base class first, then in alphabetical order.

void LibrarySectionInfo::Members(Saved& saved) {
    saved("AllowSync", allowSync);
    saved("Uuid", uuid);
}

void TavuConnectionState::Members(Saved& saved) {
    saved("AccessToken", accessToken);
    saved("Address", address);
    saved("Capabilities", capabilities);
    saved("DiscoverySequenceNumber", discoverySequenceNumber);
    saved("Origin", origin);
    saved("OriginMediaServerId", originMediaServerId);
    saved("Ownership", ownership);
    saved("Type", type);
    saved("TypedInBy", typedInBy);
}

void TavuDeviceState::Members(Saved& saved) {
    saved("Capabilities", capabilities);
    saved("Connections", connections);
    saved("HasRelay", hasRelay);
    saved("Id", id);
    saved("IsOnOurNetwork", isOnOurNetwork);
    saved("Name", name);
    saved("Presence", presence);
    saved("Product", product);
    saved("Version", version);
}

void TavuServerState::Members(Saved& saved) {
    TavuDeviceState::Members(saved);
    saved("CustomProperties", customProperties);
    saved("IsHttpsRequired", isHttpsRequired);
    saved("LibrarySectionInfo", librarySectionInfo);
    saved("OwnerId", ownerId);
    saved("Platform", platform);
    saved("SecureDomains", secureDomains);
    saved("SourceTitle", sourceTitle);
}

void TavuPlayerState::Members(Saved& saved) {
    TavuDeviceState::Members(saved);
    saved("ContentType", contentType);
    saved("PlayerCapabilities", playerCapabilities);
    saved("Protocol", protocol);
    saved("ProtocolVersion", protocolVersion);
}

void TavuServerManagerState::Members(Saved& saved) {
    saved("HomeUsers", homeUsers);
    saved("IsPrimaryServerChosen", isPrimaryServerChosen);
    saved("MyTavuAccount", myTavuAccount);
    saved("PlayerDiscoverySequenceNumber", playerDiscoverySequenceNumber);
    saved("Players", players);
    saved("ServerDiscoverySequenceNumber", serverDiscoverySequenceNumber);
    saved("Servers", servers);
    saved("ServersOfAbsentUsers", serversOfAbsentUsers);
    saved("StoredPrimaryServerId", storedPrimaryServerId);
}

}  // namespace TavuNet
