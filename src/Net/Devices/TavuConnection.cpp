#include "TavuConnection.h"

#include "Addresses.h"
#include "ConnectionRules.h"
#include "TavuDevice.h"

#include <array>

namespace TavuNet {

void TavuConnection::SetDevice(const std::shared_ptr<TavuDevice>& device) {
    device_ = device;
    deviceId_ = device ? device->id : QString();
}

ConnectionCapabilities TavuConnection::Capabilities() const {
    if (const auto device = Device()) return device->capabilities;
    return type == TavuConnectionType::MyTavu ? ConnectionCapability::AllowMediaDeletion
                                              : ConnectionCapability::Unknown;
}

bool TavuConnection::HasPlayers() const {
    return !IsSupported(*this, ConnectionCapability::Secondary) &&
           (type == TavuConnectionType::Local || ownership == ConnectionOwnership::Owned);
}

void TavuConnection::InformCommunicationSuccessful(Async::Clock::Time now) {
    if (!AreUnknown(Capabilities())) lastSuccessfulCommunication_ = now;
}

std::shared_ptr<TavuConnection> TavuConnection::Clone() const {
    auto clone = std::make_shared<TavuConnection>(*this);
    clone->ForgetLastSuccessfulCommunication();
    return clone;
}

QString TavuConnection::ToString() const {
    static constexpr std::array states{"Untested", "Available", "Unavailable", "Unauthorized"};
    return QStringLiteral("%1 - (%2)").arg(SafeToString(address), states.at(static_cast<std::size_t>(state_)));
}

}  // namespace TavuNet
