#include "TavuConnection.h"

#include "Addresses.h"
#include "ConnectionRules.h"
#include "TavuServerManager.h"
#include "TimelineData.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Http/Paths.h>

#include <array>

namespace TavuNet {

namespace {

std::shared_ptr<TavuConnection> ToAccountService(const QUrl& address) {
    if (address.isEmpty()) return nullptr;
    auto connection = std::make_shared<TavuConnection>(address);
    connection->type = TavuConnectionType::MyTavu;
    connection->origin = ConnectionOrigin::MyTavu;
    connection->SetConnectionState(ConnectionState::Available);
    return connection;
}

}  // namespace

std::shared_ptr<TavuConnection> TavuConnection::FromMyTavu(const QString& accessToken) {
    auto connection = ToAccountService(MyTavuHosts::MyTavuUrl());
    if (connection) connection->accessToken = accessToken;
    return connection;
}

std::shared_ptr<TavuConnection> TavuConnection::FromMyTavuNode() {
    return ToAccountService(MyTavuHosts::MyTavuNodeUrl());
}

std::shared_ptr<TavuConnection> TavuConnection::FromTimeline(const TimelineData& timeline) {
    const QString scheme = timeline.protocol.isEmpty() ? QString(UriSchemes::Http) : timeline.protocol;
    if (!UriSchemes::IsHttpOrHttps(scheme) || !timeline.port || !IsValidPort(*timeline.port)) return nullptr;
    QUrl address;
    address.setScheme(scheme);
    address.setHost(timeline.address);
    address.setPort(*timeline.port);
    if (address.host().isEmpty()) return nullptr;

    auto connection = std::make_shared<TavuConnection>(address);
    connection->accessToken = timeline.token;
    const auto devices = TavuServerManager::Published();
    if (const auto known = devices->GetConnection(address)) connection->SetDevice(known->Device());
    return connection;
}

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

std::optional<Async::Clock::Time> TavuConnection::LastSuccessfulCommunication() const {
    const Async::Clock::Time time = *lastSuccess_;
    return time == never ? std::nullopt : std::optional(time);
}

void TavuConnection::InformCommunicationSuccessful(Async::Clock::Time now) const {
    if (!AreUnknown(Capabilities())) *lastSuccess_ = now;
}

std::shared_ptr<TavuConnection> TavuConnection::Clone() const {
    auto clone = std::make_shared<TavuConnection>(*this);
    clone->lastSuccess_ = TavuConnection().lastSuccess_;
    return clone;
}

QString TavuConnection::ToString() const {
    static constexpr std::array states{"Untested", "Available", "Unavailable", "Unauthorized"};
    return QStringLiteral("%1 - (%2)").arg(SafeToString(address), states.at(static_cast<std::size_t>(state_)));
}

}  // namespace TavuNet
