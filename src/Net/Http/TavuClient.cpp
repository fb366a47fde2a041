#include "TavuClient.h"

#include "Paths.h"

#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuDevice.h>
#include <Net/Model/TavuObject.h>

namespace TavuNet {

TavuClient::TavuClient(const std::shared_ptr<TavuConnection>& connection, std::chrono::milliseconds timeout)
    : timeout_(timeout),
      address_(connection->address),
      type_(connection->type),
      ownership_(connection->ownership),
      capabilities_(connection->Capabilities()),
      deviceId_(connection->DeviceId()) {
    if (const auto device = connection->Device()) deviceName_ = device->name;
}

std::shared_ptr<const TavuClient> TavuClient::FromItem(const TavuAddressableObject& object) { return object.Client(); }

bool TavuClient::IsSecondaryServer() const { return IsSupported(capabilities_, ConnectionCapability::Secondary); }
bool TavuClient::IsMultiuserServer() const { return IsSupported(capabilities_, ConnectionCapability::Multiuser); }
bool TavuClient::IsSelf() const { return IsSelfServer(address_); }

QString TavuClient::MakeAbsoluteUrl(const QString& path) const { return CombinePaths(SafeToString(address_), path); }

}  // namespace TavuNet
