#include "KnownDevices.h"

#include "Addresses.h"
#include "ConnectionRules.h"

#include <Net/Account/MyTavuHosts.h>

#include <algorithm>

namespace TavuNet {

namespace {

template <class Device>
std::shared_ptr<Device> CopyOf(const std::shared_ptr<Device>& device) {
    return std::static_pointer_cast<Device>(device->Copy());
}

template <class Device>
void CopyEach(QList<std::shared_ptr<Device>>& devices) {
    for (auto& device : devices) device = CopyOf(device);
}

template <class Device>
std::shared_ptr<Device> Find(const QList<std::shared_ptr<Device>>& devices, const QString& id) {
    const auto found = std::find_if(devices.begin(), devices.end(), [&](const auto& d) { return d->id == id; });
    return found == devices.end() ? nullptr : *found;
}

template <class Unwanted>
QList<std::shared_ptr<TavuServer>> Without(QList<std::shared_ptr<TavuServer>> servers, Unwanted isUnwanted) {
    servers.removeIf([&](const auto& server) { return std::invoke(isUnwanted, *server); });
    return servers;
}

}  // namespace

KnownDevices::KnownDevices(const KnownDevices& other)
    : selfServer_(other.selfServer_),
      servers_(other.servers_),
      players_(other.players_),
      storedPrimaryServerId_(other.storedPrimaryServerId_),
      myTavuAccount_(other.myTavuAccount_) {
    CopyEach(servers_);
    CopyEach(players_);
    if (selfServer_) selfServer_ = CopyOf(selfServer_);
    if (!other.primaryServer_) return;
    primaryServer_ = FindServer(other.primaryServer_->id);
    if (!primaryServer_) primaryServer_ = CopyOf(other.primaryServer_);  // a background process does not list it
}

QList<std::shared_ptr<TavuServer>> KnownDevices::AllServers(ObsoleteServers obsolete) const {
    auto servers = obsolete == ObsoleteServers::Included ? servers_ : Without(servers_, &TavuServer::IsObsolete);
    if (selfServer_) servers.prepend(selfServer_);
    return servers;
}

QList<std::shared_ptr<TavuServer>> KnownDevices::NonSharedServers() const {
    return Without(servers_, &TavuServer::IsShared);
}

std::shared_ptr<TavuServer> KnownDevices::FindServer(const QString& id, SharedServers shared) const {
    if (selfServer_ && selfServer_->id == id) return selfServer_;
    const auto server = Find(servers_, id);
    return server && shared == SharedServers::LeftOut && server->IsShared() ? nullptr : server;
}

std::shared_ptr<TavuPlayer> KnownDevices::FindPlayer(const QString& id) const { return Find(players_, id); }

std::shared_ptr<TavuDevice> KnownDevices::FindDevice(const QString& id) const {
    if (const auto server = FindServer(id)) return server;
    return FindPlayer(id);
}

std::shared_ptr<TavuDevice> KnownDevices::FindDevice(const TavuDevice& device) const {
    if (dynamic_cast<const TavuPlayer*>(&device)) return FindPlayer(device.id);
    return FindServer(device.id);
}

std::shared_ptr<TavuDevice> KnownDevices::FindDevice(const TavuConnection& connection) const {
    const auto device = connection.Device();
    return device ? FindDevice(*device) : FindDevice(connection.DeviceId());
}

std::shared_ptr<TavuConnection> KnownDevices::GetConnection(const QUrl& uri) const {
    for (const auto& server : servers_)
        for (const auto& connection : server->Connections())
            if (connection->address.host() == uri.host()) return connection;  // QUrl keeps hosts in lower case
    return nullptr;
}

std::shared_ptr<TavuServer> KnownDevices::GetServerForAddress(const QUrl& uri) const {
    if (MyTavuHosts::IsMyTavuHost(uri.host())) return nullptr;
    for (const auto& server : servers_)
        if (server->GetConnectionForAddress(uri)) return server;
    return IsSelfServer(uri) ? selfServer_ : nullptr;
}

bool KnownDevices::CanUseServer(const TavuServer& server) const {
    const auto active = server.ActiveConnection();
    return !server.IsObsolete() || (active && active->type == TavuConnectionType::MyTavu);
}

}  // namespace TavuNet
