#include "TavuServer.h"

#include "Addresses.h"
#include "ConnectionRules.h"
#include "TavuServerManager.h"

#include <algorithm>

namespace TavuNet {

bool TavuServer::IsSelf() const {
    const auto active = ActiveConnection();
    return active && IsSelfServer(active->address);
}

bool TavuServer::IsSecondary() const { return IsSupported(*this, ConnectionCapability::Secondary); }

bool TavuServer::IsShared() const {
    const auto connections = Connections();
    return std::any_of(connections.begin(), connections.end(), [](const auto& connection) {
        return connection->origin == ConnectionOrigin::MyTavu && connection->ownership == ConnectionOwnership::Shared;
    });
}

bool TavuServer::IsObsolete() const {
    return !IsSecondary() && !version.isNull() && version < TavuServerManager::MinimumServerVersion;
}

bool TavuServer::IsVersionOrGreater(const QVersionNumber& asked) const {
    return product == "Tavu Media Server" && !version.isNull() && version >= asked;
}

ConnectionOwnership TavuServer::Ownership() const {
    if (const auto active = ActiveConnection()) return active->ownership;
    const auto connections = Connections();
    return connections.isEmpty() ? ConnectionOwnership::Unknown : connections.first()->ownership;
}

}  // namespace TavuNet
