#include "ServerReachability.h"

#include <Async/Together.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/Addresses.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr int MostAttempts = 10;
/// `Patience::Seconds` ends after this time even when no attempt has failed quickly: a test of a server that does not
/// answer at all takes several seconds.
constexpr auto LongestImpatientWait = 10s;
/// For somebody who need not wait for the server.
constexpr auto LongestWaitBesideCopy = 3s;

/// The pause before every attempt but the first. The pauses add up to 4.5 seconds or to more than 4 minutes.
std::chrono::milliseconds GetPauseBefore(int attempt, ServerReachability::Patience patience) {
    return patience == ServerReachability::Patience::Minutes ? 500ms * (1 << (attempt - 2)) : (attempt - 1) * 100ms;
}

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
    if (definition.insecureConnections != AutoDowngradeToInsecureConnection::Invalid)
        allowInsecureConnections = definition.insecureConnections;
    Server server = process_.serverManager->FindServer(definition.serverId);
    if (!server) {  // the window may have found it after this process had started
        co_await process_.serverStorage->RestoreAsync();
        server = process_.serverManager->FindServer(definition.serverId);
    }
    Async::ThrowIfCanceled(token);
    if (!server) {
        audioControllerLog.Error("Unable to find server with ID #{0}", definition.serverId);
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
    // Our own server may listen on another port than usual. A media server on this machine is not meant here.
    if (server->id == process_.preferences->DeviceUuid()) SetSelfServerPort(quint16(address.port()));
    if (connection->State() != ConnectionState::Available)
        co_await connection->TryTestConnectionAsync(TestForce::WhenWorthwhile, token);
    Async::ThrowIfCanceled(token);
    if (connection->State() == ConnectionState::Available) {
        server->TrySetActiveConnection(connection);
    } else {
        audioControllerLog.Error("Unable to find last active connection to server {0}", server->name);
        Doubt();
        co_await WaitForServerConnectionAsync(server, token);
    }
    co_return server;
}

Async::Task<bool> ServerReachability::WaitForServerConnectionAsync(Server server, std::stop_token token,
                                                                   Patience patience) {
    audioControllerLog.Debug("Checking for server connectivity...");
    auto start = clock_.Uptime();
    for (int attempt = 1; attempt <= MostAttempts; ++attempt) {
        if (attempt > 1) co_await clock_.DelayAsync(GetPauseBefore(attempt, patience), token);
        const bool isThere = co_await CheckServerConnectionAsync(server, token);
        audioControllerLog.Debug("{0} network test on attempt #{1}.", isThere ? "Passed" : "Failed", attempt);
        if (isThere) co_return true;
        const auto connection = server->ActiveConnection();
        const bool isRefused = connection && connection->State() == ConnectionState::Unauthorized;
        if (isRefused && patience == Patience::Minutes) {
            // A server that has just started may refuse everybody for a moment.
            patience = Patience::Seconds;
            attempt = 1;
            start = clock_.Uptime();
        } else if (!isRefused && patience == Patience::Seconds && clock_.Uptime() - start >= LongestImpatientWait) {
            break;
        }
    }
    co_return false;
}

Async::Task<bool> ServerReachability::AnswersSoonAsync(Server server, std::stop_token token) {
    const bool wasAway = server->IsUnavailable();
    const auto test = CheckServerConnectionAsync(server, Token());
    LogExceptionIfFaulted(test);
    Async::Scope wait(token);
    if (!wasAway) co_await Async::First(test, clock_.DelayAsync(LongestWaitBesideCopy, wait.Token()));
    co_return test.IsDone() && co_await test;
}

Async::Task<bool> ServerReachability::CheckServerConnectionAsync(Server server, std::stop_token token) {
    const NetworkType type = GetNetworkType();
    const auto connection = server->ActiveConnection();
    if (type == lastNetworkType_ && connection && connection->HasConnectivity() && server->IsAvailable())
        co_return true;
    audioControllerLog.Debug("Testing connections on server {0} over {1}", server->name, EnumName(type));
    if (co_await server->IsReachableAsync(token)) {
        lastNetworkType_ = type;
        co_return true;
    }
    audioControllerLog.Warning("Server {0} has no available connections after testing", server->name);
    co_await process_.serverStorage->RestoreAsync();  // the window may have found another address since
    co_return false;
}

}  // namespace Tavu
