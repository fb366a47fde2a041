#pragma once

#include "ServerManagerStorage.h"

#include <Net/Discovery/BcnPlayer.h>
#include <Net/Discovery/BcnServer.h>
#include <Net/Discovery/DeviceDiscovery.h>

namespace Tavu {

/// Fills the server manager in the program with the window: first with what the last run knew, then with what is there.
/// Main thread only.
class ServerFinder : public Async::Object {
public:
    /// The manager lives longer.
    explicit ServerFinder(TavuNet::TavuServerManager& manager);

    /// Goes on until `lifetime` stops.
    Async::Task<> StartAsync(std::stop_token lifetime);

private:
    /// Of the network and of the account.
    Async::Task<> RefreshAsync();

    TavuNet::TavuServerManager& manager_;
    const QObject context_;
    const std::shared_ptr<ServerManagerStorage> storage_;
    const std::shared_ptr<TavuNet::BcnServer> servers_;
    const std::shared_ptr<TavuNet::BcnPlayer> players_;
    const std::shared_ptr<TavuNet::DeviceDiscovery> discovery_;
};

}  // namespace Tavu
