#include "ServerFinder.h"

#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto finderTag = "TavuServerManager";  // whose story the lines tell

}  // namespace

ServerFinder::ServerFinder(TavuServerManager& manager)
    : manager_(manager),
      servers_(Async::Make<BcnServer>(Async::Clock::Current())),
      players_(Async::Make<BcnPlayer>(Async::Clock::Current())),
      discovery_(Async::Make<DeviceDiscovery>(manager, DeviceDiscovery::Places{servers_.get(), players_.get()})) {}

Async::Task<> ServerFinder::StartAsync(std::stop_token lifetime) {
    LogExceptionIfFaulted(servers_->OpenAsync());
    LogExceptionIfFaulted(players_->OpenAsync());
    discovery_->SetAppLifetimeCancellationToken(lifetime);

    QObject::connect(&manager_, &TavuServerManager::myTavuAccountChanged, &context_, [this](AccountChange change) {
        // News of the same user may be a new access token, which ended the search in the name of the old one.
        if (IsAnotherUser(change) || change == AccountChange::Updated) LogExceptionIfFaulted(RefreshAsync());
    });
    if (!manager_.PrimaryServer())
        TavuTrace::Info("[{0}] - Stored primary server ID unknown, forcing refresh of all devices...", finderTag);
    TavuTrace::Debug("[{0}] - Initialized", finderTag);
    co_await RefreshAsync();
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

Async::Task<> ServerFinder::AskAccountServiceAsync() {
    return discovery_->RefreshDeviceInfoAsync(RefreshDeviceInfoFlag::DiscoverMyTavuDevices);
}

}  // namespace Tavu
