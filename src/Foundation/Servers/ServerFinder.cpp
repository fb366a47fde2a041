#include "ServerFinder.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/AwaitedServer.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log finderLog{"TavuServerManager"};  // the tag of the server manager, whose log these lines belong to

}  // namespace

ServerFinder::ServerFinder(TavuServerManager& manager)
    : manager_(manager),
      servers_(Async::Make<BcnServer>(Async::Clock::Current())),
      players_(Async::Make<BcnPlayer>(Async::Clock::Current())),
      discovery_(Async::Make<DeviceDiscovery>(manager, DeviceDiscovery::Places{*servers_, *players_})) {}

Async::Task<> ServerFinder::StartAsync(std::stop_token lifetime) {
    LogExceptionIfFaulted(servers_->OpenAsync());
    LogExceptionIfFaulted(players_->OpenAsync());
    discovery_->SetAppLifetimeCancellationToken(lifetime);

    Platform::Listen(&manager_, &TavuServerManager::myTavuAccountChanged, &context_, [this](AccountChange change) {
        if (!IsAnotherUser(change)) return;
        CloseForbiddenConnections();  // the user before may have allowed them
        LogExceptionIfFaulted(RefreshAsync());
    });
    Platform::Listen(EventManager::Current(), &EventManager::preferenceChanged, &context_, [this](const QString& name) {
        if (name == Preferences::Current()->AllowInsecureConnections.key) OnPlainHttpAllowedChanged();
    });
    if (!manager_.PrimaryServer())
        finderLog.Info("Stored primary server ID unknown, forcing refresh of all devices...");
    finderLog.Debug("Initialized");
    co_await RefreshAsync();
}

/// Tests the open connections that the user does not allow: the test closes them without sending anything, so that
/// nobody can read along any longer.
void ServerFinder::CloseForbiddenConnections() {
    for (const auto& server : manager_.AllServers(ObsoleteServers::Included))
        for (const auto& connection : server->Connections())
            if (connection->State() == ConnectionState::Available && IsForbidden(*server, *connection))
                LogExceptionIfFaulted(connection->TestConnectionAsync(TestForce::Always, {}));
}

void ServerFinder::OnPlainHttpAllowedChanged() {
    CloseForbiddenConnections();
    // When the user allows plain HTTP, the missing server may have become reachable.
    if (!manager_.PrimaryServer() || IsServerMissing(manager_)) LogExceptionIfFaulted(RefreshAsync());
}

Async::Task<> ServerFinder::RefreshAsync() {
    using enum RefreshDeviceInfoFlag;
    return discovery_->RefreshDeviceInfoAsync(DiscoverEverything | AllowChangePrimaryServer);
}

Async::Task<> ServerFinder::LookForServersAsync() {
    using enum RefreshDeviceInfoFlag;
    return discovery_->RefreshDeviceInfoAsync(DiscoverServers | DiscoverMyTavuDevices);
}

Async::Task<> ServerFinder::TryTestServerConnectionsAsync(std::stop_token token) {
    return discovery_->TryTestServerConnectionsAsync(TestForce::WhenWorthwhile, token);
}

Async::Task<> ServerFinder::LookForPlayersAsync(std::stop_token token) {
    using enum RefreshDeviceInfoFlag;
    LogExceptionIfFaulted(discovery_->TryTestPlayerConnectionsAsync(TestForce::WhenWorthwhile, token));
    LogExceptionIfFaulted(discovery_->GetPlayersFromServersAsync(token));
    return discovery_->RefreshDeviceInfoAsync(DiscoverPlayers | DiscoverMyTavuDevices);
}

Async::Task<> ServerFinder::AskAccountServiceAsync() {
    return discovery_->RefreshDeviceInfoAsync(RefreshDeviceInfoFlag::DiscoverMyTavuDevices);
}

}  // namespace Tavu
