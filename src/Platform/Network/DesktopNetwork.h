#pragma once

#include "KernelNetwork.h"

#include <Async/Completion.h>

#include <QDBusConnection>

#include <atomic>
#include <mutex>

namespace Platform {

/// Gets the state of the network from NetworkManager, and roaming from ModemManager. Where NetworkManager is missing,
/// or does not manage the connection (on Debian often the wired one), the kernel's view is used. Made with
/// `Async::Make` on the main thread; the state is known from the start.
class DesktopNetwork : public NetworkInformation, public Async::Object {
    Q_OBJECT
public:
    explicit DesktopNetwork(std::function<NetworkState()> readKernel = ReadKernelNetwork);

    std::optional<ConnectionProfile> InternetConnectionProfile() const override;
    QStringList HostNames() const override;
    QList<Subnet> Subnets() const override;
    int LostAddresses() const override { return lostAddresses_; }
    bool HasCellularAdapter() const override;
    /// Ends when NetworkManager has answered, or is missing: the kernel does not know whether a connection is metered.
    Async::Task<> AskedAsync() const { return asked_.Awaited(); }

private:
    Async::Task<> FollowNetworkManagerAsync(std::stop_token token);
    Async::Task<> ReadAsync(std::stop_token token);
    void KeepAddresses(const NetworkState& now);
    void Keep(NetworkState now);
    Q_SLOT void Refresh();

    const std::function<NetworkState()> readKernel_;
    QDBusConnection bus_{QString()};
    bool isReading_ = false;
    bool isStale_ = false;
    bool isFollowing_ = false;
    const Async::Completion<> asked_;

    mutable std::mutex mutex_;
    NetworkState state_;  ///< guarded by the mutex; written on the main thread alone
    std::atomic<int> lostAddresses_ = 0;
};

}  // namespace Platform
