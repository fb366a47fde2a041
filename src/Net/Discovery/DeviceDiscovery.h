#pragma once

#include "LanDiscovery.h"

#include <Async/Lock.h>
#include <Async/Object.h>
#include <Async/Scope.h>
#include <Net/Discovery/MyTavuDiscovery.h>

namespace TavuNet {

class TavuClient;

enum class RefreshDeviceInfoFlag {
    DiscoverServers = 1,
    DiscoverPlayers = 2,
    AllowChangePrimaryServer = 4,
    DiscoverMyTavuDevices = 8,  ///< devices that the account service lists
    DiscoverEverything = 11,
};
Q_DECLARE_FLAGS(RefreshDeviceInfoFlags, RefreshDeviceInfoFlag)
Q_DECLARE_OPERATORS_FOR_FLAGS(RefreshDeviceInfoFlags)

/// Keeps the server manager up to date: searches the local network for servers and players, asks servers for their
/// players, and tests connections, periodically and when the network changes. Main thread only.
///
/// A pass searches for ten seconds, then tests for at most twenty. A device that announces itself is added and tested
/// at once. There is one pass at a time; a second request waits for it, and then does only what it left out.
class DeviceDiscovery : public QObject, public Async::Object {
    Q_OBJECT
public:
    /// Where devices are announced.
    struct Places {
        LanDiscovery& servers;
        LanDiscovery& players;
        QUrl localServer = QUrl("http://127.0.0.1:32400");  ///< a server on this machine may not announce itself
    };

    /// All of them must outlive this object.
    DeviceDiscovery(TavuServerManager& manager, Places places);

    /// Discovery runs until `token` stops. To be called at the start and at each resume.
    void SetAppLifetimeCancellationToken(std::stop_token token);

    /// Ends when everything is up to date. Logs a failure.
    Async::Task<> RefreshDeviceInfoAsync(RefreshDeviceInfoFlags flags);
    AccountListState AccountList() const { return account_->List(); }

    /// Tests one server after the other, the most important first.
    Async::Task<> TryTestServerConnectionsAsync(TestForce force, std::stop_token token);
    Async::Task<> TryTestPlayerConnectionsAsync(TestForce force, std::stop_token token);
    /// Asks the servers which players they know, without waiting for a pass.
    Async::Task<> GetPlayersFromServersAsync(std::stop_token token);

private:
    enum class DeviceType { Players = 1, Servers = 2 };
    using DeviceTypes = QFlags<DeviceType>;

    Async::Task<> DiscoverAndTestDevicesAsync(DeviceTypes types, TestForce force, std::stop_token token);
    Async::Task<> TryTestPrimaryServerConnectionsAsync(std::stop_token token);
    Async::Task<Async::Lock::Turn> ObtainTurnAsync(std::stop_token token);

    Async::Task<> SearchAsync(DeviceTypes types, std::stop_token token);
    Async::Task<> SearchServersAsync(std::stop_token token);
    Async::Task<> SearchPlayersAsync(std::stop_token token);
    Async::Task<> TestAsync(DeviceTypes types, TestForce force, std::stop_token token);

    Async::Task<> TestLocalServerAsync(std::stop_token token);
    Async::Task<> AddLocalServerAsync(std::stop_token token);
    Async::Task<> GetPlayersFromServerAsync(std::shared_ptr<const TavuClient> client, QString serverId,
                                            std::stop_token token);

    void OnDeviceAvailable(const ObservedDevice& observed);
    void OnDeviceDeparted(const ObservedDevice& observed);

    Async::Task<> RediscoverNowAndThenAsync(std::stop_token token);
    Async::Task<> TestPrimaryServerNowAndThenAsync(std::stop_token token);
    Async::Task<> FollowNetworkAsync(std::stop_token token);
    Async::Task<> FollowLanAsync(std::stop_token token);
    Async::Task<> OnNetworkStatusChangedAsync(std::stop_token token);
    void MarkNonLocalConnectionsUnavailable();

    TavuServerManager& manager_;
    const Places places_;
    const std::shared_ptr<MyTavuDiscovery> account_;
    Async::Latest run_{Token()};  ///< from one resume to the next suspension
    std::stop_token runToken_;
    std::optional<std::stop_callback<std::function<void()>>> suspension_;

    Async::Lock turn_;          ///< held by a pass, and by the test of the primary server
    DeviceTypes currentTypes_;  ///< what the present pass covers
};

}  // namespace TavuNet
