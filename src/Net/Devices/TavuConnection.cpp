#include "TavuConnection.h"

#include "Addresses.h"
#include "ConnectionRules.h"
#include "NetworkBehavior.h"
#include "TavuServerManager.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Http/Paths.h>
#include <Net/Http/RequestRules.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Timelines/TimelineData.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>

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

/// Neither the account service nor an announcement tells where a server is that the user only typed in, so its
/// addresses decide whether it is in the local network.
void LocateTypedIn(TavuDevice& device, const TavuConnection* answering) {
    const auto connections = device.Connections();
    const auto isTypedIn = [](const auto& connection) {
        return connection->origin == ConnectionOrigin::Manual && !connection->isNamedByOthers;
    };
    const auto leadsNearby = [&](const auto& connection) {
        return (connection.get() == answering || connection->State() == ConnectionState::Available) &&
               IsNearby(connection->address);
    };
    if (std::ranges::all_of(connections, isTypedIn))
        device.isOnOurNetwork = std::ranges::any_of(connections, leadsNearby);
}

}  // namespace

TavuConnection::TavuConnection(QUrl address) : address(std::move(address)) {
    if (this->address.path() == "/") this->address.setPath({});
}

std::shared_ptr<TavuConnection> TavuConnection::FromMyTavu(const QString& accessToken) {
    auto connection = ToAccountService(MyTavuHosts::MyTavuUrl());
    if (connection) connection->accessToken = accessToken;
    return connection;
}

std::shared_ptr<TavuConnection> TavuConnection::FromMyTavuNode() {
    return ToAccountService(MyTavuHosts::MyTavuNodeUrl());
}

std::shared_ptr<TavuConnection> TavuConnection::FromDeviceId(const QUrl& address, const QString& deviceId,
                                                             const QString& accessToken) {
    const auto connection = std::make_shared<TavuConnection>(address);
    connection->accessToken = accessToken;
    connection->type = TavuConnectionType::Remote;
    connection->isNamedByOthers = true;
    if (deviceId.isEmpty() || TavuServerManager::Current()->FindDevice(deviceId)) return connection;
    const auto server = std::make_shared<TavuServer>(deviceId);
    server->AddOrReplaceConnection(connection);
    return {server, connection.get()};  // owns the device, which is not listed anywhere
}

std::shared_ptr<TavuConnection> TavuConnection::FromTimeline(const TimelineData& timeline) {
    const QString scheme = timeline.protocol.isEmpty() ? QString(UriSchemes::Http) : timeline.protocol;
    if (!UriSchemes::IsHttpOrHttps(scheme) || timeline.address.isEmpty() || !timeline.port) return nullptr;
    const QUrl address = TryCreateUri(scheme, timeline.address, *timeline.port);
    const auto server = TavuServerManager::Published()->GetServerForAddress(address);
    if (address.isEmpty() || (!server && !MayLeadTo(playerOrController, SafeToString(address)))) return nullptr;

    auto connection = std::make_shared<TavuConnection>(address);
    connection->accessToken = timeline.token;
    connection->isNamedByOthers = !server;
    connection->SetDevice(server);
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

bool TavuConnection::HasFullVideoTranscoder() const {
    return IsSupported(*this, ConnectionCapability::VideoTranscoder) &&
           !IsSupported(*this, ConnectionCapability::RemuxOnlyVideoTranscoder);
}

bool TavuConnection::IsCloudSync() const {
    return type == TavuConnectionType::MyTavu && IsSupported(*this, ConnectionCapability::Secondary);
}

bool TavuConnection::IsActiveConnection() const {
    const auto device = Device();
    return device && device->ActiveConnection().get() == this;
}

bool TavuConnection::IsRelayConnectionActive() const {
    Invariant::Assert(type == TavuConnectionType::Relay, "a relay");
    const auto primary = TavuServerManager::Current()->PrimaryServer();
    return primary && Device() == primary && IsActiveConnection();
}

bool TavuConnection::HasConnectivity() const {
    if (IsOnThisMachine(address)) return true;
    return type == TavuConnectionType::Local || IsNearby(address) ? HasLocalConnectivity() : HasInternetConnectivity();
}

std::optional<std::chrono::milliseconds> TavuConnection::StateAge() const {
    return stateLastSet_ ? std::optional(Async::Clock::Current().Uptime() - *stateLastSet_) : std::nullopt;
}

void TavuConnection::SetConnectionState(ConnectionState state, const TavuContainer* answer,
                                        std::optional<TavuNet::WrongAnswer> wrongAnswer) {
    const auto device = Device();
    if (state == ConnectionState::Available) InformCommunicationSuccessful();

    Async::Changes::Change change(deviceChanges);
    const ConnectionState previous = state_;
    const auto lastAnswer = state == ConnectionState::Available ? WrongAnswer::None : wrongAnswer_;
    const bool isOtherAnswer = wrongAnswer_ != wrongAnswer.value_or(lastAnswer);
    wrongAnswer_ = wrongAnswer.value_or(lastAnswer);
    if (answer) {  // even when the state stays: the server may have been updated or set up anew
        if (device) {
            device->LearnFrom(*answer);
            if (state == ConnectionState::Available) LocateTypedIn(*device, this);
        }
        maxUploadBitrate = answer->Get<std::optional<int>>("maxUploadBitrate");
        maxUploadBitrateReasonMessage = answer->Get("maxUploadBitrateReasonMessage");
    }
    if (state != previous) {
        const bool isActive = IsActiveConnection();
        if (device)  // connections to the account service are made for each request
            Log("TavuConnection")
                .Debug("Setting {0} {1} connection {2} from {3} to {4}", isActive ? "active" : "inactive", device->name,
                       address, EnumName(previous), EnumName(state));
        state_ = state;
        stateLastSet_ = Async::Clock::Current().Uptime();
        if (device && (isActive ? !IsAvailableOrUntested(state) : state == ConnectionState::Available))
            device->ChooseActiveConnectionNoTest(TavuDevice::KeepCurrent::Yes);
    }
    if (!device) return;
    if (state == ConnectionState::Available && answer) device->OnConnectionTestedAvailable(*answer);
    if (state != previous || answer || isOtherAnswer) device->TellChanged(change);
    if (state != previous && IsActiveConnection()) device->TellActiveState(change, previous);
}

std::optional<Async::Clock::Time> TavuConnection::LastSuccessfulCommunication() const {
    const Async::Clock::Time time = *lastSuccess_;
    return time == never ? std::nullopt : std::optional(time);
}

void TavuConnection::InformCommunicationSuccessful() const {
    if (!AreUnknown(Capabilities())) *lastSuccess_ = Async::Clock::Current().Now();
}

bool TavuConnection::IsIdentified() const { return identification_->network == GetNetworkNumber(); }

bool TavuConnection::IsOfAnotherDevice() const { return identification_->foreign == GetNetworkNumber(); }

void TavuConnection::SetIdentified(bool isIdentified) {
    const std::size_t network = GetNetworkNumber();
    identification_->network = isIdentified ? network : 0;
    identification_->foreign = isIdentified ? 0 : network;
    identification_->time = Async::Clock::Current().Now() + 5s;
}

bool TavuConnection::IsJustIdentified() const {
    return IsIdentified() && Async::Clock::Current().Now() < identification_->time.load();
}

std::shared_ptr<TavuConnection> TavuConnection::Clone() const {
    auto clone = std::make_shared<TavuConnection>(*this);
    clone->lastSuccess_ = TavuConnection().lastSuccess_;
    return clone;
}

QString TavuConnection::ToString() const {
    return SafeToString(address) + " - (" + QString::fromLatin1(EnumName(state_)) + ')';
}

}  // namespace TavuNet
