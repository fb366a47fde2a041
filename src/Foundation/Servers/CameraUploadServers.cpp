#include "CameraUploadServers.h"

#include <Net/Devices/ConnectionRules.h>

namespace Tavu {

using namespace TavuNet;

namespace {

using Server = std::shared_ptr<TavuServer>;

QList<Server> GetAvailableServers() {
    QList<Server> servers = TavuServerManager::Current()->NonSharedServers();
    servers.removeIf([](const Server& server) { return server->IsSecondary() || !server->IsAvailable(); });
    return servers;
}

bool IsNewEnough(const TavuServer& server) { return server.IsVersionOrGreater(ServerKnowledge::CameraUploadVersion); }

}  // namespace

bool IsEligibleForCameraUpload(const TavuServer& server) {
    if (server.IsSecondary()) return false;
    if (server.IsVersionOrGreater(ServerKnowledge::AllowCameraUploadAttributeVersion))
        return IsSupported(server, ConnectionCapability::AllowCameraUpload);
    return IsOwnedOrInHome(server.Ownership()) && IsNewEnough(server);
}

QList<Server> GetServersForCameraUpload() {
    using enum TavuConnectionType;
    QList<Server> nearestFirst;
    for (const auto distance : {Local, Remote, MyTavu, Relay})
        for (const auto& server : GetAvailableServers())
            if (server->ActiveConnection()->type == distance && IsEligibleForCameraUpload(*server))
                nearestFirst << server;
    return nearestFirst;
}

bool HasObsoleteServersForCameraUpload() {
    return std::ranges::any_of(GetAvailableServers(), [](const Server& server) {
        return IsOwnedOrInHome(server->Ownership()) && !IsNewEnough(*server);
    });
}

bool HasOwnedServerForCameraUpload() {
    return std::ranges::any_of(GetAvailableServers(), [](const Server& server) {
        return server->Ownership() == ConnectionOwnership::Owned && IsNewEnough(*server);
    });
}

}  // namespace Tavu
