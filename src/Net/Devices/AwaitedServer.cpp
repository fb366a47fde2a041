#include "AwaitedServer.h"

#include "ConnectionRules.h"

#include <algorithm>

namespace TavuNet {

bool IsCertificateInvalid(const TavuServer& server) {
    const auto isMistrusted = [](const auto& connection) {
        return connection->State() == ConnectionState::Unavailable &&
               connection->WrongAnswer() == WrongAnswer::Insecure;
    };
    return JudgeAccess(server) == ServerAccess::Unreachable && std::ranges::any_of(server.Connections(), isMistrusted);
}

bool HasRefused(const TavuServer& server) {
    const auto isRefusal = [](const auto& connection) { return connection->WrongAnswer() == WrongAnswer::Refused; };
    return !server.IsAvailable() && std::ranges::any_of(server.Connections(), isRefusal);
}

std::shared_ptr<TavuServer> FindAwaitedServer(const TavuServerManager& manager) {
    if (const auto chosen = manager.ChosenServer()) return chosen;
    const auto servers = manager.AllServers(ObsoleteServers::Included);
    const auto find = [&](auto condition) {
        const auto found = std::ranges::find_if(servers, condition);
        return found == servers.end() ? nullptr : *found;
    };
    const auto isOwn = [](const auto& server) {
        return !server->IsSelf() && IsOwnedOrInHome(server->Ownership()) && !server->IsObsolete();
    };
    if (const auto own = find(isOwn)) return own;
    if (const auto old = find(&TavuServer::IsObsolete)) return old;
    if (const auto shared = find(&TavuServer::IsShared)) return shared;
    return find([](const auto& server) { return IsCertificateInvalid(*server) || HasRefused(*server); });
}

bool IsServerMissing(const TavuServerManager& manager) {
    const auto isAway = [](const auto& server) { return server && !server->IsAvailable(); };
    return isAway(manager.PrimaryServer()) || isAway(FindAwaitedServer(manager));
}

}  // namespace TavuNet
