#include "ServerFinder.h"

#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using namespace TavuNet;

ServerFinder::ServerFinder(TavuServerManager& manager)
    : manager_(manager),
      storage_(Async::Make<ServerManagerStorage>(manager)),
      servers_(Async::Make<BcnServer>(*connectionClock)),
      players_(Async::Make<BcnPlayer>(*connectionClock)),
      discovery_(Async::Make<DeviceDiscovery>(manager, DeviceDiscovery::Places{servers_.get(), players_.get()})) {}

Async::Task<> ServerFinder::StartAsync(std::stop_token lifetime) {
    co_await storage_->RestoreAsync();
    storage_->FollowChanges();
    LogExceptionIfFaulted(servers_->OpenAsync());
    LogExceptionIfFaulted(players_->OpenAsync());
    discovery_->SetAppLifetimeCancellationToken(lifetime);

    QObject::connect(&manager_, &TavuServerManager::myTavuAccountChanged, &context_, [this](AccountChange change) {
        if (IsAnotherUser(change)) LogExceptionIfFaulted(RefreshAsync());
    });
    if (!manager_.PrimaryServer())
        TavuTrace::Info("[{0}] - Stored primary server ID unknown, forcing refresh of all devices...", "ServerFinder");
    co_await RefreshAsync();
}

Async::Task<> ServerFinder::RefreshAsync() {
    using enum RefreshDeviceInfoFlag;
    return discovery_->RefreshDeviceInfoAsync(DiscoverEverything | AllowChangePrimaryServer);
}

}  // namespace Tavu
