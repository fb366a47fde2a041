#include "Relays.h"

#include "ConnectionRules.h"
#include "NetworkBehavior.h"

#include <Net/Tracing/Invariant.h>

#include <fmt/format.h>

#include <algorithm>

namespace TavuNet {

namespace {

using Ways = QList<std::shared_ptr<TavuConnection>>;

bool IsARelay(const std::shared_ptr<TavuConnection>& connection) {
    return connection->type == TavuConnectionType::Relay;
}

bool IsAnyIn(const Ways& ways, ConnectionState state) {
    return std::ranges::any_of(ways, [&](const auto& way) { return way->State() == state; });
}

/// The direct connections that may be used. Empty when a relay is out of the question.
Ways DirectWays(const TavuServer& server) {
    Ways ways = server.Connections();
    const bool isOfAccount =
        std::ranges::any_of(ways, [](const auto& way) { return way->origin == ConnectionOrigin::MyTavu; });
    const bool isSignedIn = TavuServerManager::Current()->MyTavuAccount().IsSignedIn();
    if (!server.isPresent || !server.hasRelay || !isSignedIn || !isOfAccount) return {};
    ways.removeIf([&](const auto& way) { return IsARelay(way) || IsForbidden(server, *way); });
    return ways;
}

}  // namespace

bool IsRelayRequiredFor(const TavuServer& server) {
    const Ways ways = DirectWays(server);
    if (ways.isEmpty() || IsAnyIn(ways, ConnectionState::Available)) return false;
    if (const auto active = server.ActiveConnection(); active && IsARelay(active))
        return active->State() != ConnectionState::Unauthorized;
    return std::ranges::all_of(ways, [](const auto& way) { return way->State() == ConnectionState::Unavailable; });
}

bool IsNewRelayConnectionRequiredFor(const TavuServer& server) {
    const Ways ways = DirectWays(server);
    return !server.IsAvailable() && !ways.isEmpty() && !IsAnyIn(ways, ConnectionState::Available) &&
           !IsAnyIn(ways, ConnectionState::Untested) && HasInternetConnectivity();
}

Async::Task<bool> StartRelayForServerAsync(std::shared_ptr<TavuServer> server, std::stop_token token) {
    if (!IsNewRelayConnectionRequiredFor(*server)) co_return false;
    const Ways ways = server->Connections();
    const auto relay = std::ranges::find_if(ways, IsARelay);
    if (relay == ways.end()) co_return false;
    if (!(*relay)->IsActiveConnection()) {
        server->ChooseActiveConnectionNoTest(TavuDevice::KeepCurrent::No);
        const auto active = server->ActiveConnection();
        Invariant::Assert(active == *relay, fmt::format("{0} is the active connection, instead of {1}",
                                                        active ? active->ToString().toStdString() : "nothing",
                                                        (*relay)->ToString().toStdString()));
    }
    co_await (*relay)->TryTestConnectionAsync(TestForce::Always, token);
    co_return (*relay)->IsActiveConnection() && server->IsAvailable();
}

}  // namespace TavuNet
