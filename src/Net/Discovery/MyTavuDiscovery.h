#pragma once

#include <Async/Object.h>
#include <Net/Devices/TavuServerManager.h>
#include <Platform/Network/NetworkInformation.h>

#include <vector>

namespace TavuNet {

/// What is known of the list of the user's servers, which the account service has.
enum class AccountListState {
    Awaited,
    Loaded,   ///< also while nobody is signed in, who would have one
    Missing,  ///< The service could not send it. Until it can, it is asked again by itself.
};

/// Adds the servers and players of the signed-in user, wherever they are: the account service lists them, each with its
/// connections and a token. Knows when that list is out of date. Main thread only.
class MyTavuDiscovery : public Async::Object {
public:
    /// The manager must outlive this object.
    explicit MyTavuDiscovery(TavuServerManager& manager) : manager_(manager) {}

    /// Ends when the new connections have been tested, too. False when nobody is signed in, or no longer, and when the
    /// request fails. That is logged, and the request is repeated soon.
    Async::Task<bool> DiscoverMyTavuDevicesAsync(std::chrono::milliseconds timeout);
    /// Does that only when the last list is out of date. To be called whenever the network, the account or the user's
    /// server has changed, and from time to time.
    void UpdateWhenOutOfDate();
    /// The manager signals when it changes.
    AccountListState List() const;

private:
    using Elements = std::vector<std::shared_ptr<TavuItem>>;
    using Connection = std::shared_ptr<TavuConnection>;
    /// The connections that a list names, as the server manager has them now, and which of them are new.
    using Listed = std::vector<std::pair<Connection, bool>>;

    /// What the service's answer depends on.
    struct Circumstances {
        QString accessToken;
        QList<Platform::Subnet> subnets;  ///< the service says which servers are in the same network

        bool operator==(const Circumstances&) const = default;
    };

    Circumstances PresentCircumstances() const;
    bool IsOutOfDate() const;
    Async::Task<bool> DiscoverAsync(std::chrono::milliseconds timeout, std::stop_token account);
    Async::Task<> AskAgainAsync(std::chrono::milliseconds pause, std::stop_token token);
    Async::Task<> DownloadAndMergeAsync(std::chrono::milliseconds timeout, std::stop_token account);
    Listed MergeServers(const Elements& elements);
    Listed MergePlayers(const Elements& elements);
    void MergeConnections(const TavuItem& element, const std::shared_ptr<TavuDevice>& device, qint64 sequenceNumber,
                          Listed& listed);
    Listed TypedIn() const;
    Async::Task<> TestAsync(Listed listed, std::stop_token account);
    Async::Task<> TestAsync(Connection connection, bool isNew, std::stop_token account);

    TavuServerManager& manager_;
    int requests_ = 0;                        ///< how many were sent so far
    int merged_ = 0;                          ///< the number of the request whose list was merged last
    std::optional<Circumstances> listedFor_;  ///< none until the service has answered
    Async::Latest retry_{Token()};            ///< waits after a failure, until the next request
    // In the clock's `Uptime`.
    std::optional<std::chrono::milliseconds> failingSince_;  ///< none while the service answers
    std::optional<std::chrono::milliseconds> missingSince_;  ///< none while the user's server can be reached
};

}  // namespace TavuNet
