#pragma once

#include <Net/Discovery/BcnPlayer.h>
#include <Net/Discovery/BcnServer.h>
#include <Net/Discovery/DeviceDiscovery.h>

namespace Tavu {

/// Finds servers and players for the server manager, in the program with the window. Main thread only.
class IServerFinder : public Platform::ProcessWide<IServerFinder> {
public:
    virtual ~IServerFinder() = default;

    /// Ends when the first search is complete. The search is repeated from time to time until `lifetime` stops.
    virtual Async::Task<> StartAsync(std::stop_token lifetime) = 0;
    /// Searches again at once, in the network and at the account service. When the primary server cannot be reached,
    /// another one replaces it afterwards, unless the user has a page of it open.
    virtual Async::Task<> RefreshAsync() = 0;
    /// The same while the user is choosing a server: no other server is selected automatically.
    virtual Async::Task<> LookForServersAsync() = 0;
    /// Tests the known servers that were not reached yet, for a user who wants to see what each of them has.
    virtual Async::Task<> TryTestServerConnectionsAsync(std::stop_token token) = 0;
    /// For a user who is choosing a player: at once asks the servers for players, and tests the known players that were
    /// not reached yet.
    virtual Async::Task<> LookForPlayersAsync(std::stop_token token) = 0;
    /// Asks only the account service, after it has announced a change.
    virtual Async::Task<> AskAccountServiceAsync() = 0;
    virtual TavuNet::AccountListState AccountList() const { return TavuNet::AccountListState::Loaded; }
    /// Continues the search after a suspension.
    virtual void Resume(std::stop_token lifetime) = 0;

    // Whether this application announces itself to others in the local network. At first it does not.

    virtual void AdvertisePlayer(bool) {}
    virtual void AdvertiseServer(bool) {}
};

/// Searches the local network and asks the account service.
class ServerFinder : public IServerFinder, public Async::Object {
public:
    /// The manager must outlive this object.
    explicit ServerFinder(TavuNet::TavuServerManager& manager);

    Async::Task<> StartAsync(std::stop_token lifetime) override;
    Async::Task<> RefreshAsync() override;
    Async::Task<> LookForServersAsync() override;
    Async::Task<> TryTestServerConnectionsAsync(std::stop_token token) override;
    Async::Task<> LookForPlayersAsync(std::stop_token token) override;
    Async::Task<> AskAccountServiceAsync() override;
    TavuNet::AccountListState AccountList() const override { return discovery_->AccountList(); }
    void Resume(std::stop_token lifetime) override { discovery_->SetAppLifetimeCancellationToken(std::move(lifetime)); }
    void AdvertisePlayer(bool advertise) override { players_->SetAdvertise(advertise); }
    void AdvertiseServer(bool advertise) override { servers_->SetAdvertise(advertise); }

private:
    void CloseForbiddenConnections();
    void OnPlainHttpAllowedChanged();

    TavuNet::TavuServerManager& manager_;
    const QObject context_;
    const std::shared_ptr<TavuNet::BcnServer> servers_;
    const std::shared_ptr<TavuNet::BcnPlayer> players_;
    const std::shared_ptr<TavuNet::DeviceDiscovery> discovery_;
};

}  // namespace Tavu
