#pragma once

#include <Net/Discovery/BcnPlayer.h>
#include <Net/Discovery/BcnServer.h>
#include <Net/Discovery/DeviceDiscovery.h>

namespace Tavu {

/// Fills the server manager in the program with the window. Main thread only.
class IServerFinder : public Platform::ProcessWide<IServerFinder> {
public:
    virtual ~IServerFinder() = default;

    /// Ends when everything is found. The search goes on now and then until `lifetime` stops.
    virtual Async::Task<> StartAsync(std::stop_token lifetime) = 0;
    /// Looks again now, in the network and at the account service. When the primary server cannot be reached, another
    /// one takes its place afterwards, unless the user has a page of it open.
    virtual Async::Task<> RefreshAsync() = 0;
    /// The same for people who are choosing a server: nothing takes the choice away from them.
    virtual Async::Task<> LookForServersAsync() = 0;
    /// Tries the known servers that nobody has reached yet, for people who want to see what each of them has.
    virtual Async::Task<> TryTestServerConnectionsAsync(std::stop_token token) = 0;
    /// For people who are choosing a player. Servers are asked, and known players that nobody has reached yet are
    /// tried, at once.
    virtual Async::Task<> LookForPlayersAsync(std::stop_token token) = 0;
    /// Only at the account service, for when it has news.
    virtual Async::Task<> AskAccountServiceAsync() = 0;
    /// It goes on after a pause.
    virtual void Resume(std::stop_token lifetime) = 0;

    // Whether others find this application, which they do not until somebody says so.

    virtual void AdvertisePlayer(bool) {}
    virtual void AdvertiseServer(bool) {}
};

/// Looks in the local network and asks the account service.
class ServerFinder : public IServerFinder, public Async::Object {
public:
    /// The manager lives longer.
    explicit ServerFinder(TavuNet::TavuServerManager& manager);

    Async::Task<> StartAsync(std::stop_token lifetime) override;
    Async::Task<> RefreshAsync() override;
    Async::Task<> LookForServersAsync() override;
    Async::Task<> TryTestServerConnectionsAsync(std::stop_token token) override;
    Async::Task<> LookForPlayersAsync(std::stop_token token) override;
    Async::Task<> AskAccountServiceAsync() override;
    void Resume(std::stop_token lifetime) override { discovery_->SetAppLifetimeCancellationToken(std::move(lifetime)); }
    void AdvertisePlayer(bool advertise) override { players_->SetAdvertise(advertise); }
    void AdvertiseServer(bool advertise) override { servers_->SetAdvertise(advertise); }

private:
    void OnPlainHttpAllowedChanged();

    TavuNet::TavuServerManager& manager_;
    const QObject context_;
    const std::shared_ptr<TavuNet::BcnServer> servers_;
    const std::shared_ptr<TavuNet::BcnPlayer> players_;
    const std::shared_ptr<TavuNet::DeviceDiscovery> discovery_;
};

}  // namespace Tavu
