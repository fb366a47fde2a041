#pragma once

#include <Net/Metrics/MetricsRecord.h>
#include <Platform/Network/NetworkInformation.h>
#include <Platform/Process/Battery.h>

namespace TavuNet {
class TavuItem;
class TavuServer;
}  // namespace TavuNet

/// What usage events tell of the device and of servers, in the words of the metrics service. Main thread only.
namespace Tavu {

/// How the device is connected, and what it lives on.
TavuNet::MetricsRecord GetDeviceStatus(const std::optional<Platform::ConnectionProfile>& network,
                                       const std::optional<Platform::BatteryReport>& battery);

// What comes from the account service has no server.

/// "owned", "shared" or "online"; empty for others.
QString GetServerType(const TavuNet::TavuServer* server, const TavuNet::TavuItem* item = nullptr);
/// "local", "remote" or "relayed"; empty while there is no connection.
QString GetConnectionType(const TavuNet::TavuServer* server, const TavuNet::TavuItem* item = nullptr);

}  // namespace Tavu
