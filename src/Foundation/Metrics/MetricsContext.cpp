#include "MetricsContext.h"

#include <Net/Devices/NetworkBehavior.h>
#include <Net/Devices/TavuServer.h>
#include <Net/Model/TavuItem.h>

#include <QCryptographicHash>

#include <cmath>

namespace Tavu {

using namespace TavuNet;
using Platform::BatteryReport;
using Platform::ConnectionProfile;

namespace {

QString GetLinkType(const std::optional<ConnectionProfile>& network) {
    switch (TavuNet::GetConnectionType(network)) {
        case NetworkType::WiFi: return "wifi";
        case NetworkType::Ethernet: return "wired";
        case NetworkType::Cellular: return "cellular";
        case NetworkType::None:
        case NetworkType::Other: break;
    }
    return {};
}

QString GetLinkStatus(const std::optional<ConnectionProfile>& network) {
    const bool isOnline = network && network->connectivity >= Platform::ConnectivityLevel::ConstrainedInternetAccess;
    return isOnline ? QString() : "offline";
}

/// Tells networks apart without revealing their names.
QString GetLinkId(const std::optional<ConnectionProfile>& network) {
    if (!network || network->wirelessName.isEmpty()) return {};
    return QString::fromLatin1(QCryptographicHash::hash(network->wirelessName, QCryptographicHash::Sha1).toHex());
}

QString GetPower(const std::optional<BatteryReport>& battery) {
    if (!battery) return {};
    switch (battery->status) {
        case BatteryReport::Status::NotPresent:
        case BatteryReport::Status::Idle: return "charged";
        case BatteryReport::Status::Discharging: return "battery";
        case BatteryReport::Status::Charging: return "charging";
    }
    return {};
}

/// In percent.
QVariant GetBatteryLevel(const std::optional<BatteryReport>& battery) {
    if (!battery || !battery->percentage) return {};
    return battery->status == BatteryReport::Status::Idle ? 100 : int(std::nearbyint(*battery->percentage));
}

bool IsOnline(const TavuServer* server, const TavuItem* item) { return !server || (item && item->IsMyTavuItem()); }

}  // namespace

QVariant ToWholeSeconds(std::optional<std::chrono::milliseconds> time) {
    return time ? int(std::chrono::round<std::chrono::seconds>(*time).count()) : QVariant();
}

MetricsRecord GetDeviceStatus(const std::optional<ConnectionProfile>& network,
                              const std::optional<BatteryReport>& battery) {
    return {
        {"linkType", GetLinkType(network)}, {"linkStatus", GetLinkStatus(network)},     {"linkId", GetLinkId(network)},
        {"power", GetPower(battery)},       {"batteryLevel", GetBatteryLevel(battery)},
    };
}

QString GetServerType(const TavuServer* server, const TavuItem* item) {
    if (IsOnline(server, item)) return "online";
    switch (server->Ownership()) {
        case ConnectionOwnership::Owned: return "owned";
        case ConnectionOwnership::Shared: return "shared";
        case ConnectionOwnership::Unknown:
        case ConnectionOwnership::Home: break;
    }
    return "";
}

QString GetConnectionType(const TavuServer* server, const TavuItem* item) {
    if (IsOnline(server, item)) return "remote";
    const auto connection = server->ActiveConnection();
    if (!connection) return "";
    switch (connection->type) {
        case TavuConnectionType::Local: return "local";
        case TavuConnectionType::Remote:
        case TavuConnectionType::MyTavu: return "remote";
        case TavuConnectionType::Relay: return "relayed";
    }
    return "";
}

}  // namespace Tavu
