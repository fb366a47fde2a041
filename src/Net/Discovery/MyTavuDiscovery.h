#pragma once

#include <Async/Lock.h>
#include <Async/Object.h>
#include <Net/Devices/TavuServerManager.h>

#include <vector>

namespace TavuNet {

/// Adds the servers and players of the signed-in user, wherever they are: the account service lists them, each with its
/// connections and a token. Main thread only.
class MyTavuDiscovery : public Async::Object {
public:
    /// The manager must outlive this object.
    explicit MyTavuDiscovery(TavuServerManager& manager) : manager_(manager) {}

    /// Ends when the new connections have been tested, too. False when nobody is signed in, or no longer, and when the
    /// request fails, which is logged.
    Async::Task<bool> DiscoverMyTavuDevicesAsync(std::chrono::milliseconds timeout);

private:
    using Elements = std::vector<std::shared_ptr<TavuItem>>;
    using Connection = std::shared_ptr<TavuConnection>;
    /// The connections that a list names, as the server manager has them now, and which of them are new.
    using Listed = std::vector<std::pair<Connection, bool>>;

    Async::Task<bool> DiscoverAsync(std::chrono::milliseconds timeout, std::stop_token account);
    Async::Task<> DownloadAndMergeAsync(std::chrono::milliseconds timeout, std::stop_token account);
    Listed MergeServers(const Elements& elements);
    Listed MergePlayers(const Elements& elements);
    void MergeConnections(const TavuItem& element, const std::shared_ptr<TavuDevice>& device, qint64 sequenceNumber,
                          Listed& listed);
    Listed TypedIn() const;
    Async::Task<> TestAsync(Listed listed, std::stop_token account);
    Async::Task<> TestAsync(Connection connection, bool isNew, std::stop_token account);

    TavuServerManager& manager_;
    Async::Lock turn_;  ///< keeps an old list from removing what a newer one added
};

}  // namespace TavuNet
