#include "AwaitedServer.h"

#include "ConnectionRules.h"

#include <algorithm>

namespace TavuNet {

std::shared_ptr<TavuServer> FindAwaitedServer(const TavuServerManager& manager) {
    if (const auto chosen = manager.ChosenServer()) return chosen;
    const auto isOwn = [](const TavuServer& server) { return !server.IsSelf() && IsOwnedOrInHome(server.Ownership()); };
    const auto servers = manager.AllServers(ObsoleteServers::Included);
    for (const auto& server : servers)
        if (isOwn(*server) && !server->IsObsolete()) return server;
    const auto old = std::ranges::find_if(servers, &TavuServer::IsObsolete);
    return old == servers.end() ? nullptr : *old;
}

}  // namespace TavuNet
