#pragma once

#include <Net/Metrics/MetricsRecord.h>
#include <Platform/Network/NetworkInformation.h>
#include <Platform/Process/Battery.h>

namespace TavuNet {
class TavuItem;
class TavuServer;
}  // namespace TavuNet

/// Describes the device and the servers for usage events, in the terms of the metrics service. Main thread only.
namespace Tavu {

/// How events report a length of time, in whole seconds; null without one.
QVariant ToWholeSeconds(std::optional<std::chrono::milliseconds> time);

/// The network connection and the power supply.
TavuNet::MetricsRecord GetDeviceStatus(const std::optional<Platform::ConnectionProfile>& network,
                                       const std::optional<Platform::BatteryReport>& battery);

// Items of the account service have no server.

/// "owned", "shared" or "online"; empty for others.
QString GetServerType(const TavuNet::TavuServer* server, const TavuNet::TavuItem* item = nullptr);
/// "local", "remote" or "relayed"; empty while there is no connection.
QString GetConnectionType(const TavuNet::TavuServer* server, const TavuNet::TavuItem* item = nullptr);

}  // namespace Tavu
