#include "AccountDevices.h"

#include "ConnectionRules.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Tools/VersionParser.h>

#include <algorithm>

namespace TavuNet {

namespace {

template <class Device>
std::shared_ptr<Device> CreateDevice(const PropertyContainer& element) {
    const QString id = element.Get("clientIdentifier");
    if (id.isEmpty() || id == TavuDefaultHttpHeaders::Current().clientIdentifier) return nullptr;
    const auto device = std::make_shared<Device>(id);
    device->name = element.Get("name");
    device->version = VersionParser::TryParse(element.Get("productVersion")).value_or(QVersionNumber());
    device->product = element.Get("product");
    device->isPresent = element.GetBoolean("presence");
    device->isOnOurNetwork = element.GetBoolean("publicAddressMatches");
    return device;
}

}  // namespace

std::shared_ptr<TavuServer> CreateServer(const PropertyContainer& element) {
    const auto server = CreateDevice<TavuServer>(element);
    if (server) server->SetServerPropertiesFrom(element);
    return server;
}

std::shared_ptr<TavuPlayer> CreatePlayer(const PropertyContainer& element) { return CreateDevice<TavuPlayer>(element); }

TavuConnectionType GetConnectionType(const PropertyContainer& element, const TavuNetworkConnection& connection,
                                     const TavuDevice& device) {
    if (connection.IsRelay()) return TavuConnectionType::Relay;
    if (element.GetBoolean("synced") && MyTavuHosts::IsMyTavuHost(connection.Uri().host()))
        return TavuConnectionType::MyTavu;
    const bool isNear = connection.IsLocal() && IsInLocalNetwork(device);
    return isNear ? TavuConnectionType::Local : TavuConnectionType::Remote;
}

ConnectionOwnership GetConnectionOwnership(const PropertyContainer& element) {
    if (element.GetBoolean("owned")) return ConnectionOwnership::Owned;
    return element.GetBoolean("home") ? ConnectionOwnership::Home : ConnectionOwnership::Shared;
}

QList<QUrl> GetNetworkConnectionUris(const TavuNetworkConnection& connection) {
    QList<QUrl> addresses;
    if (const QUrl address = connection.Uri(); !address.isEmpty()) addresses << address;
    // Nobody is asked there before the user allows it, but the user can be asked about an address that is known.
    if (const QUrl plain = connection.FallbackInsecureUri(); !plain.isEmpty()) addresses << plain;
    // Only https for relays: they lead through the internet. A device also keeps only one relay, so the plain address
    // would replace the secure one.
    if (connection.IsRelay()) addresses.removeIf([](const QUrl& address) { return !IsSecure(address); });
    return addresses;
}

}  // namespace TavuNet
