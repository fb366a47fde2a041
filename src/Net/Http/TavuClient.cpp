#include "TavuClient.h"

#include "Paths.h"
#include "QueryString.h"
#include "RequestRules.h"
#include "TavuDefaultHttpHeaders.h"
#include "TavuHeaders.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Model/TavuItem.h>
#include <Net/Timelines/TimelineData.h>
#include <Net/Tracing/Invariant.h>

#include <algorithm>

namespace TavuNet {

namespace {

/// Stands for the account service among the identifiers of saved clients.
constexpr char myTavuConnectionDeviceId[] = "<MyTavu>";

std::shared_ptr<TavuConnection> CopyOf(const std::shared_ptr<TavuConnection>& connection) {
    if (!connection) throw std::invalid_argument("connection");
    return std::make_shared<TavuConnection>(*connection);
}

std::shared_ptr<TavuConnection> ActiveConnection(const std::shared_ptr<TavuDevice>& device) {
    return device ? device->ActiveConnection() : nullptr;
}

/// Whether an address in the object is a command to a server (`IsCommand`): its own, those of an item's files or of any
/// element below it. Pictures are checked when they are fetched.
bool NamesCommand(const TavuAddressableObject& object) {
    if (IsCommand(object.GetAddress())) return true;
    const auto& document = object.SourceDocument();
    if (!document) return false;
    const auto* item = dynamic_cast<const TavuItem*>(&object);
    const QString base = item ? item->containerAddress : object.GetAddress();
    const auto first = object.SourceElement(), end = item ? document->End(first) : first + 1;
    for (auto element = first; element < end; ++element)
        for (const auto& [name, value] : document->Attributes(element)) {
            // In lists of the account service the "ratingKey" of an item may be a web link.
            const bool isNumber = name.ends_with("atingKey") && value.find("://") != value.npos;
            const bool isLink = name.ends_with("key") || name.ends_with("Key") || name == "path" || name == "theme";
            if (isLink && !isNumber && IsCommand(CombinePaths(base, QString::fromUtf8(value)))) return true;
        }
    return false;
}

}  // namespace

TavuClient::TavuClient(const std::shared_ptr<TavuConnection>& connection, Milliseconds timeout)
    : timeout_(GetCompensatedTimeout(timeout)) {
    const auto copy = CopyOf(connection);
    if (const auto device = connection->Device()) {
        const auto deviceCopy = device->Copy();
        copy->SetDevice(deviceCopy);
        device_ = deviceCopy;
    }
    connection_ = copy;
}

TavuClient::TavuClient(std::shared_ptr<const TavuConnection> connection, std::shared_ptr<const TavuDevice> device,
                       Milliseconds timeout)
    : connection_(std::move(connection)), device_(std::move(device)), timeout_(timeout) {}

TavuClient::Pointer TavuClient::FromUnchanged(const std::shared_ptr<const TavuConnection>& connection,
                                              Milliseconds timeout) {
    if (!connection) return nullptr;
    return Pointer(new TavuClient(connection, connection->Device(), GetCompensatedTimeout(timeout)));
}

TavuClient::Pointer TavuClient::FromDevice(const std::shared_ptr<TavuDevice>& device, Milliseconds timeout) {
    const auto active = ActiveConnection(device);
    return active ? std::make_shared<TavuClient>(active, timeout) : nullptr;
}

TavuClient::Pointer TavuClient::FromServer(const QString& machineIdentifier, Milliseconds timeout) {
    if (machineIdentifier == TavuDefaultHttpHeaders::Current().clientIdentifier) return FromSelf(timeout);
    return FromUnchanged(ActiveConnection(TavuServerManager::Published()->FindServer(machineIdentifier)), timeout);
}

Async::Task<TavuClient::Pointer> TavuClient::FromServerAsync(QString machineIdentifier, Milliseconds timeout,
                                                             std::stop_token token) {
    const auto server = TavuServerManager::Current()->FindServer(machineIdentifier);
    if (!server) co_return FromServer(machineIdentifier, timeout);  // may be this application's own server
    const auto active = server->ActiveConnection();
    if (!active || active->State() == ConnectionState::Untested)
        co_await server->TryTestConnectionsAsync(TestForce::WhenWorthwhile, TavuDevice::TestUntil::OneIsActive, token);
    co_return FromDevice(server, timeout);
}

TavuClient::Pointer TavuClient::FromPlayer(const QString& machineIdentifier, Milliseconds timeout) {
    return FromUnchanged(ActiveConnection(TavuServerManager::Published()->FindPlayer(machineIdentifier)), timeout);
}

TavuClient::Pointer TavuClient::FromSelf(Milliseconds timeout) {
    return FromUnchanged(ActiveConnection(TavuServer::FromSelf()), timeout);
}

TavuClient::Pointer TavuClient::FromPrimaryServer(Milliseconds timeout) {
    return FromUnchanged(ActiveConnection(TavuServerManager::Published()->PrimaryServer()), timeout);
}

TavuClient::Pointer TavuClient::FromAnyPrimaryServer(Milliseconds timeout) {
    const auto known = TavuServerManager::Published();
    if (const auto primary = known->PrimaryServer(); primary && !primary->IsSecondary())
        return FromUnchanged(primary->ActiveConnection(), timeout);
    for (const auto& server : known->NonSharedServers())
        if (const auto active = server->ActiveConnection(); active && active->State() == ConnectionState::Available &&
                                                            !server->IsSecondary() &&
                                                            IsOwnedOrInHome(active->ownership))
            return FromUnchanged(active, timeout);
    return nullptr;
}

TavuClient::Pointer TavuClient::FromMyTavuAccessToken(Milliseconds timeout) {
    const QString token = TavuServerManager::Published()->MyTavuAccount().accessToken;
    return token.isEmpty() ? nullptr : FromMyTavuAccessToken(token, timeout);
}

TavuClient::Pointer TavuClient::FromMyTavuAccessToken(const QString& accessToken, Milliseconds timeout) {
    Invariant::Assert(!accessToken.isEmpty(), "a token for the account service");
    return FromUnchanged(TavuConnection::FromMyTavu(accessToken), timeout);
}

TavuClient::Pointer TavuClient::FromMyTavuNode(Milliseconds timeout) {
    return FromUnchanged(TavuConnection::FromMyTavuNode(), timeout);
}

TavuClient::Pointer TavuClient::FromAbsoluteUrl(const QString& address, Milliseconds timeout) {
    const QUrl url = ParseAddress(address);
    if (url.isEmpty()) throw TavuException("Uri must be absolute");
    const auto known = TavuServerManager::Published();
    const bool isAccount = MyTavuHosts::IsMyTavuHost(url.host()) || MyTavuHosts::IsTheNodeHost(url.host());
    QString token = ParseQueryString(address).Get(TavuHeaders::XTavuToken);
    if (token.isEmpty() && MyTavuHosts::IsAuthenticatedMyTavuHost(url.host())) {
        token = known->MyTavuAccount().accessToken;
    } else if (token.isEmpty() && !isAccount) {
        if (const auto connection = known->GetConnection(url)) return FromUnchanged(connection, timeout);
    }

    const auto connection =
        std::make_shared<TavuConnection>(url.adjusted(QUrl::RemovePath | QUrl::RemoveQuery | QUrl::RemoveFragment));
    connection->accessToken = token;
    connection->isNamedByOthers = true;
    if (isAccount) {
        connection->type = TavuConnectionType::MyTavu;
        connection->ownership = ConnectionOwnership::Shared;
    } else {
        connection->type = token.isEmpty() ? TavuConnectionType::Local : TavuConnectionType::Remote;
        connection->ownership = ConnectionOwnership::Owned;
    }
    return FromUnchanged(connection, timeout);
}

TavuClient::Pointer TavuClient::FromItem(const TavuAddressableObject& object) {
    const Pointer current = object.Client();
    if (!current) throw std::logic_error("obj.Client is null");
    const Pointer client = FromNamesIn(object, current);
    const QString id = client->DeviceId();
    if (client == current || (!id.isEmpty() && id == current->DeviceId())) return client;
    const Referrer referrer = ReferrerOf(current->Connection(), object.Sender());
    const NamedRequest request{.address = client->Address(), .isCommand = NamesCommand(object), .serverId = id};
    if (Judge(referrer, request) != Permission::WithToken) return current;
    if (!client->Connection().isNamedByOthers || referrer.place != NetworkPlace::Elsewhere) return client;
    const auto connection = client->Connection().Clone();
    connection->isNamedFromAfar = true;
    return Pointer(new TavuClient(connection, client->device_, client->timeout_));
}

TavuClient::Pointer TavuClient::FromNamesIn(const TavuAddressableObject& object, const Pointer& current) {
    const auto known = TavuServerManager::Published();
    const bool isOfAccount = object.Sender() == DocumentSender::AccountService;

    const QString machineIdentifier = object.Get("machineIdentifier");
    if (!object.GetBoolean("local") && !machineIdentifier.isEmpty()) {
        if (const auto client = FromServer(machineIdentifier, current->Timeout())) return client;
        const auto& document = object.SourceDocument();
        if (current->DeviceId() == machineIdentifier || (document && document->IsOfFormerUser())) return current;
        // Any server can claim that the user owns a server at some address, so only the account service's word gets the
        // token.
        const auto server =
            TavuServer::FromAttributes(object, isOfAccount ? known->MyTavuAccount().accessToken : QString());
        if (const auto client = FromUnchanged(ActiveConnection(server), current->Timeout())) return client;
    }

    const auto* item = dynamic_cast<const TavuItem*>(&object);
    if (!item || item->IsDirectory())
        if (const QUrl key = ParseAddress(object.Get("key"));
            !key.isEmpty() && (isOfAccount || !MyTavuHosts::IsMyTavuHost(key.host())) &&
            (MayUseNode(current->Connection()) || !MyTavuHosts::IsTheNodeHost(key.host())))
            return FromAbsoluteUrl(object.Get("key"));

    const auto device = known->FindDevice(current->Connection());
    if (device && device != current->device_)
        if (const auto client = FromUnchanged(device->ActiveConnection(), current->Timeout())) return client;
    return current;
}

TavuClient::Pointer TavuClient::FromTimeline(const TimelineData& timeline) {
    if (timeline.token.isEmpty() && !timeline.machineIdentifier.isEmpty())
        if (const auto client = FromServer(timeline.machineIdentifier)) return client;
    return FromUnchanged(TavuConnection::FromTimeline(timeline), Timeouts::ClientDefault);
}

QString TavuClient::ConnectionDeviceId() const {
    Invariant::Assert(device_ || IsMyTavu(), "Could not serialize " + connection_->ToString().toStdString());
    return device_ ? device_->id : IsMyTavu() ? QString(myTavuConnectionDeviceId) : QString();
}

TavuClient::Pointer TavuClient::Restore(const QString& connectionDeviceId, Milliseconds timeout) {
    if (connectionDeviceId == TavuDefaultHttpHeaders::Current().clientIdentifier)
        if (const auto self = TavuServer::FromSelf())  // the manager does not list our own server
            return Pointer(new TavuClient(self->ActiveConnection(), self, timeout));
    const auto known = TavuServerManager::Published();
    std::shared_ptr<TavuConnection> connection;
    if (connectionDeviceId == QLatin1StringView(myTavuConnectionDeviceId)) {
        connection = TavuConnection::FromMyTavu(known->MyTavuAccount().accessToken);
    } else if (const auto device = known->FindDevice(connectionDeviceId)) {
        connection = device->ActiveConnection();
        if (!connection) {  // `FromItem` finds the connection once there is one
            connection = std::make_shared<TavuConnection>();
            connection->SetDevice(device);
        }
    }
    if (!connection) throw TavuException("Device with id=" + connectionDeviceId + " was not found");
    return Pointer(new TavuClient(connection, connection->Device(), timeout));
}

TavuClient::Pointer TavuClient::WithAccessToken(const QString& accessToken) const {
    const auto connection = connection_->Clone();
    connection->accessToken = accessToken;
    return Pointer(new TavuClient(connection, device_, timeout_));
}

bool TavuClient::IsSecondaryServer() const { return IsSupported(*connection_, ConnectionCapability::Secondary); }
bool TavuClient::IsMultiuserServer() const { return IsSupported(*connection_, ConnectionCapability::Multiuser); }
bool TavuClient::IsSelf() const { return IsSelfServer(connection_->address); }

QString TavuClient::ToString() const {
    return device_ ? QStringLiteral("%1 (v%2)").arg(device_->name, device_->version.toString())
                   : connection_->ToString();
}

Referrer TavuClient::AsReferrer() const {
    return ReferrerOf(*connection_, IsMyTavu() ? DocumentSender::AccountService : DocumentSender::Anybody);
}

TavuClient::Pointer TavuClient::FromServerNearby() {
    for (const auto& server : TavuServerManager::Published()->NonSharedServers())
        if (const auto active = server->ActiveConnection();
            active && active->type == TavuConnectionType::Local && active->State() == ConnectionState::Available &&
            !server->IsSecondary() && IsOwnedOrInHome(active->ownership))
            return FromUnchanged(active, Timeouts::ClientDefault);
    return nullptr;
}

QString TavuClient::MakeAbsoluteUrl(const QString& path) const {
    const QUrl url = ParseAddress(path);
    if (url.isEmpty()) return Complete(path);
    const bool isOnNode = MyTavuHosts::IsTheNodeHost(url.host()) && MayUseNode(*connection_);
    // A server nearby answers our requests to the media node, so documents of the node have really come from that
    // server.
    const auto server = isOnNode || MyTavuHosts::IsTheNodeHost(Address().host()) ? FromServerNearby() : nullptr;
    const TavuClient& asked = server ? *server : *this;
    if (!MayLeadTo(asked.AsReferrer(), path)) return {};
    return asked.Complete(server && isOnNode ? ToRelativeUri(path) : path);
}

QString TavuClient::Complete(const QString& path) const {
    return AddAccessToken(*connection_, CombinePaths(SafeToString(Address()), path));
}

}  // namespace TavuNet
