#include "ServerReachability.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/Addresses.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr int MostAttempts = 10;

NetworkType GetNetworkType() { return GetConnectionType(GetInternetConnectionProfile()); }

}  // namespace

ServerReachability::ServerReachability(Process& process, Async::Clock& clock)
    : process_(process), clock_(clock), lastNetworkType_(GetNetworkType()) {
    connect(process.network.get(), &Platform::NetworkInformation::networkStatusChanged, this,
            &ServerReachability::Doubt);
}

Async::Task<ServerReachability::Server> ServerReachability::EnsureActiveServerConnectionAsync(
    TavuAudioPlayerAgentPlaylistDefinition definition, std::stop_token token) {
    co_await process_.RestoreAsync();
    Server server = process_.serverManager->FindServer(definition.serverId);
    if (!server) {  // the window has found it since
        co_await process_.serverStorage->RestoreAsync();
        server = process_.serverManager->FindServer(definition.serverId);
    }
    Async::ThrowIfCanceled(token);
    if (!server) {
        TavuTrace::Error("[{0}] - Unable to find server with ID #{1}", audioControllerTag, definition.serverId);
        co_return nullptr;
    }
    const QUrl& address = definition.mostRecentActiveConnectionUri;
    if (address.isEmpty()) co_return server;
    auto connection = server->GetConnectionForAddress(address);
    if (!connection) {
        connection = std::make_shared<TavuConnection>(address);
        connection->accessToken = server->GetAnyAccessToken();
        server->AddOrReplaceConnection(connection);
    }
    // The window may have had to take another port. A media server on this machine is not ours.
    if (server->id == process_.preferences->DeviceUuid()) SetSelfServerPort(quint16(address.port()));
    if (connection->State() != ConnectionState::Available)
        co_await connection->TryTestConnectionAsync(TestForce::WhenWorthwhile, token);
    Async::ThrowIfCanceled(token);
    if (connection->State() == ConnectionState::Available) {
        server->TrySetActiveConnection(connection);
    } else {
        TavuTrace::Error("[{0}] - Unable to find last active connection to server {1}", audioControllerTag,
                         server->name);
        Doubt();
        co_await WaitForServerConnectionAsync(server, token);
    }
    co_return server;
}

Async::Task<bool> ServerReachability::WaitForServerConnectionAsync(Server server, std::stop_token token) {
    TavuTrace::Debug("[{0}] - Checking for server connectivity...", audioControllerTag);
    for (int attempt = 1; attempt <= MostAttempts; ++attempt) {
        if (attempt > 1) co_await clock_.DelayAsync((attempt - 1) * 100ms, token);
        const bool isThere = co_await CheckServerConnectionAsync(server, token);
        TavuTrace::Debug("[{0}] - {1} network test on attempt #{2}.", audioControllerTag, isThere ? "Passed" : "Failed",
                         attempt);
        if (isThere) co_return true;
    }
    co_return false;
}

Async::Task<bool> ServerReachability::CheckServerConnectionAsync(Server server, std::stop_token token) {
    const NetworkType type = GetNetworkType();
    const auto connection = server->ActiveConnection();
    if (type == lastNetworkType_ && connection && connection->HasConnectivity() && server->IsAvailable())
        co_return true;
    TavuTrace::Debug("[{0}] - Testing connections on server {1} over {2}", audioControllerTag, server->name,
                     EnumName(type));
    lastNetworkType_ = type;
    if (co_await server->IsReachableAsync(token)) co_return true;
    TavuTrace::Warning("[{0}] - Server {1} has no available connections after testing", audioControllerTag,
                       server->name);
    co_await process_.serverStorage->RestoreAsync();  // the window may have found it elsewhere since
    co_return false;
}

}  // namespace Tavu
