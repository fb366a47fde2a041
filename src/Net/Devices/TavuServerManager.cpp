#include "TavuServerManager.h"

#include <algorithm>

namespace TavuNet {

namespace {

TavuServerManager* current = nullptr;

template <class Device>
void AddOrReplace(QList<std::shared_ptr<Device>>& devices, const std::shared_ptr<Device>& device) {
    const auto known = std::find_if(devices.begin(), devices.end(), [&](const auto& d) { return d->id == device->id; });
    if (known == devices.end()) devices.append(device);
    else *known = device;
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

TavuServerManager::TavuServerManager() { current = this; }
TavuServerManager::~TavuServerManager() { current = nullptr; }
TavuServerManager* TavuServerManager::Current() { return current; }

void TavuServerManager::AddServer(const std::shared_ptr<TavuServer>& server) { AddOrReplace(servers_, server); }
void TavuServerManager::AddPlayer(const std::shared_ptr<TavuPlayer>& player) { AddOrReplace(players_, player); }

QList<std::shared_ptr<TavuServer>> TavuServerManager::AllServers() const {
    return Without(servers_, &TavuServer::IsObsolete);
}

QList<std::shared_ptr<TavuServer>> TavuServerManager::NonSharedServers() const {
    return Without(servers_, &TavuServer::IsShared);
}

std::shared_ptr<TavuServer> TavuServerManager::FindServer(const QString& id, SharedServers shared) const {
    const auto server = Find(servers_, id);
    return server && shared == SharedServers::LeftOut && server->IsShared() ? nullptr : server;
}

std::shared_ptr<TavuPlayer> TavuServerManager::FindPlayer(const QString& id) const { return Find(players_, id); }

std::shared_ptr<TavuDevice> TavuServerManager::FindDevice(const QString& id) const {
    if (const auto server = FindServer(id, SharedServers::Included)) return server;
    return FindPlayer(id);
}

std::shared_ptr<TavuConnection> TavuServerManager::GetConnection(const QUrl& uri) const {
    for (const auto& server : servers_)
        for (const auto& connection : server->Connections())
            if (connection->address.host() == uri.host()) return connection;  // QUrl keeps hosts in lower case
    return nullptr;
}

bool TavuServerManager::CanUseServer(const TavuServer& server) const {
    const auto active = server.ActiveConnection();
    return !server.IsObsolete() || (active && active->type == TavuConnectionType::MyTavu);
}

}  // namespace TavuNet
