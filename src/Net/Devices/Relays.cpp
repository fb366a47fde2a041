#include "Relays.h"

#include "ConnectionRules.h"
#include "NetworkBehavior.h"

#include <Net/Tracing/Invariant.h>

#include <fmt/format.h>

#include <algorithm>

namespace TavuNet {

namespace {

using Connections = QList<std::shared_ptr<TavuConnection>>;

bool IsARelay(const std::shared_ptr<TavuConnection>& connection) {
    return connection->type == TavuConnectionType::Relay;
}

bool IsAnyIn(const Connections& connections, ConnectionState state) {
    return std::ranges::any_of(connections, [&](const auto& connection) { return connection->State() == state; });
}

/// The direct connections that may be used. Empty when a relay is out of the question.
Connections DirectConnections(const TavuServer& server) {
    Connections connections = server.Connections();
    const bool isOfAccount = std::ranges::any_of(
        connections, [](const auto& connection) { return connection->origin == ConnectionOrigin::MyTavu; });
    const bool isSignedIn = TavuServerManager::Current()->MyTavuAccount().IsSignedIn();
    if (!server.isPresent || !server.hasRelay || !isSignedIn || !isOfAccount) return {};
    connections.removeIf(
        [&](const auto& connection) { return IsARelay(connection) || IsForbidden(server, *connection); });
    return connections;
}

}  // namespace

bool IsRelayRequiredFor(const TavuServer& server) {
    const Connections connections = DirectConnections(server);
    if (connections.isEmpty() || IsAnyIn(connections, ConnectionState::Available)) return false;
    if (const auto active = server.ActiveConnection(); active && IsARelay(active))
        return active->State() != ConnectionState::Unauthorized;
    return std::ranges::all_of(
        connections, [](const auto& connection) { return connection->State() == ConnectionState::Unavailable; });
}

bool IsNewRelayConnectionRequiredFor(const TavuServer& server) {
    const Connections connections = DirectConnections(server);
    return !server.IsAvailable() && !connections.isEmpty() && !IsAnyIn(connections, ConnectionState::Available) &&
           !IsAnyIn(connections, ConnectionState::Untested) && HasInternetConnectivity();
}

Async::Task<bool> StartRelayForServerAsync(std::shared_ptr<TavuServer> server, std::stop_token token) {
    if (!IsNewRelayConnectionRequiredFor(*server)) co_return false;
    const Connections connections = server->Connections();
    const auto relay = std::ranges::find_if(connections, IsARelay);
    if (relay == connections.end()) co_return false;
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
