#include "MyTavuDiscovery.h"

#include <Async/Together.h>
#include <Net/Account/MyTavuResourcesClient.h>
#include <Net/Devices/AccountDevices.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/AwaitedServer.h>
#include <Net/Devices/Descriptions.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Services/Timeouts.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QHash>

#include <algorithm>
#include <ranges>

namespace TavuNet {

using namespace std::chrono_literals;

namespace {

/// People have a few dozen servers and players, with a handful of addresses each. All of them are tested, and each test
/// copies the data of its device, so thousands would block the main thread for a long time.
constexpr std::size_t mostAddresses = 1000;
constexpr int mostOfOneDevice = 50;

/// Servers choose their identifiers themselves, so several may have the same. The user's own server comes before one of
/// the home, and that before a friend's; among equals, the one that the service saw last comes first.
auto Rank(const TavuItem& element) {
    return std::pair(GetConnectionOwnership(element), -element.Get<qint64>("lastSeenAt"));
}

/// The elements that provide `provided`, one for each identifier.
std::vector<std::shared_ptr<TavuItem>> Select(const std::vector<std::shared_ptr<TavuItem>>& elements,
                                              TavuProvide provided) {
    std::vector<std::shared_ptr<TavuItem>> selected;
    QHash<QString, std::size_t> places;
    for (const auto& element : elements) {
        if (!ToTavuProvidesFlags(element->Get("provides")).testFlag(provided)) continue;
        const QString id = element->Get("clientIdentifier");
        const auto known = places.constFind(id);
        if (known == places.constEnd()) {
            places.insert(id, selected.size());
            selected.push_back(element);
        } else if (auto& same = selected[*known]; Rank(*element) < Rank(*same)) {
            same = element;
        }
    }
    return selected;
}

bool IsRefusal(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const TavuHttpException& error) {
        return error.statusCode == 401;
    } catch (...) {
        return false;
    }
}

QStringList SecureDomainsOf(const TavuItem& element) {
    QStringList domains;
    for (const TavuNetworkConnection& way : element.NetworkConnections())
        if (const QUrl address = way.Uri(); IsSecureTavuDirectHost(address)) domains << DomainOfTavuDirectHost(address);
    domains.removeDuplicates();
    return domains;
}

/// Another device announced this connection in the name of a listed server: its domain is not the server's.
template <class Listed>
auto IsForeign(const Listed& listed) {
    return [&listed](const TavuConnection& connection) {
        const auto server = std::dynamic_pointer_cast<TavuServer>(connection.Device());
        return server && connection.origin == ConnectionOrigin::Discovered &&
               IsSecureTavuDirectHost(connection.address) && !server->IsInSecureDomain(connection.address) &&
               std::ranges::any_of(listed, [&](const auto& other) { return other.first->Device() == server; });
    };
}

/// Connections that an earlier list named, and this one does not.
template <class Listed>
auto IsStale(const Listed& listed) {
    return [&listed](const TavuConnection& connection) {
        const bool isRelayInUse = connection.type == TavuConnectionType::Relay && connection.IsActiveConnection();
        return connection.origin == ConnectionOrigin::MyTavu && !isRelayInUse &&
               std::ranges::none_of(listed, [&](const auto& other) { return other.first.get() == &connection; });
    };
}

/// Before the next request: short at first, but longer and longer while the trouble lasts.
std::chrono::milliseconds PauseDuring(std::optional<std::chrono::milliseconds>& troubleSince,
                                      std::chrono::milliseconds first) {
    const auto now = Async::Clock::Current().Uptime();
    if (!troubleSince) troubleSince = now;
    return std::clamp<std::chrono::milliseconds>(now - *troubleSince, first, 5min);
}

}  // namespace

Async::Task<bool> MyTavuDiscovery::DiscoverMyTavuDevicesAsync(std::chrono::milliseconds timeout) {
    return DiscoverAsync(timeout, manager_.AccountToken());
}

void MyTavuDiscovery::UpdateWhenOutOfDate() {
    if (IsOutOfDate()) LogExceptionIfFaulted(DiscoverMyTavuDevicesAsync(Timeouts::MyTavuDefault));
}

/// The service may know a server's new address only some minutes after its loss.
bool MyTavuDiscovery::IsOutOfDate() const { return listedFor_ != PresentCircumstances() || IsServerMissing(manager_); }

AccountListState MyTavuDiscovery::List() const {
    if (!manager_.MyTavuAccount().IsSignedIn()) return AccountListState::Loaded;
    if (failingSince_) return AccountListState::Missing;
    return listedFor_ == PresentCircumstances() ? AccountListState::Loaded : AccountListState::Awaited;
}

MyTavuDiscovery::Circumstances MyTavuDiscovery::PresentCircumstances() const {
    const auto* network = Platform::NetworkInformation::Current();
    return {manager_.MyTavuAccount().accessToken, network ? network->Subnets() : QList<Platform::Subnet>()};
}

Async::Task<bool> MyTavuDiscovery::DiscoverAsync(std::chrono::milliseconds timeout, std::stop_token account) {
    if (!manager_.MyTavuAccount().IsSignedIn()) {
        failingSince_.reset();  // for the next user
        co_return false;
    }
    const auto discovery = manager_.BeginServerDiscovery();
    bool isDone = false;
    try {
        co_await DownloadAndMergeAsync(timeout, account);
        isDone = true;
    } catch (...) {
        const auto failure = std::current_exception();
        if (account.stop_requested() || IsOperationCanceledException(failure)) co_return false;
        Log("TavuServerManager").Failed(failure, "getting devices from the account service");
        // Signs out when the account is refused, too. Else the service was mistaken for a moment.
        if (IsRefusal(failure)) LogExceptionIfFaulted(manager_.Session().TryRefreshMyTavuAccountAsync());
        if (!listedFor_) LogExceptionIfFaulted(AskAgainAsync(PauseDuring(failingSince_, 5s), retry_.Begin()));
        manager_.NotifyAccountListChanged();
    }
    manager_.SelectBestPrimaryServer(ServerSearch::None);
    if (!IsServerMissing(manager_)) missingSince_.reset();
    else if (isDone) LogExceptionIfFaulted(AskAgainAsync(PauseDuring(missingSince_, 30s), retry_.Begin()));
    co_return isDone;
}

Async::Task<> MyTavuDiscovery::AskAgainAsync(std::chrono::milliseconds pause, std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(pause, token);
    if (!IsServerMissing(manager_)) missingSince_.reset();
    UpdateWhenOutOfDate();
}

Async::Task<> MyTavuDiscovery::DownloadAndMergeAsync(std::chrono::milliseconds timeout, std::stop_token account) {
    const int request = ++requests_;
    const auto circumstances = PresentCircumstances();
    retry_.End();
    listedFor_.reset();
    const auto elements =
        co_await MyTavuResourcesClient(timeout).GetServersAndPlayersAsync(circumstances.accessToken, account);
    if (request < merged_) co_return;  // an old list must not remove what a newer one has added
    merged_ = request;
    listedFor_ = circumstances;
    failingSince_.reset();
    Listed servers, players;
    manager_.ChangeTogether([&] {
        servers = MergeServers(Select(elements, TavuProvide::Server));
        players = MergePlayers(Select(elements, TavuProvide::Player));
        manager_.NotifyAccountListChanged();
    });

    const auto playerTests = TestAsync(players, account), otherTests = TestAsync(TypedIn(), account);
    co_await TestAsync(servers, account);
    manager_.SelectBestPrimaryServer(ServerSearch::None);
    co_await playerTests;
    co_await otherTests;
}

/// Connections that users typed in. The account service does not list them, and one may lead to the chosen server.
MyTavuDiscovery::Listed MyTavuDiscovery::TypedIn() const {
    Listed found;
    for (const auto& server : manager_.AllServers())
        for (const auto& connection : server->Connections())
            if (connection->typedInBy) found.emplace_back(connection, false);
    return found;
}

MyTavuDiscovery::Listed MyTavuDiscovery::MergeServers(const Elements& elements) {
    Listed listed;
    for (const auto& element : elements) {
        if (listed.size() >= mostAddresses && !manager_.FindServer(element->Get("clientIdentifier"))) continue;
        const auto server = element->NetworkConnections().empty() ? nullptr : CreateServer(*element);
        if (!server) continue;
        server->secureDomains = SecureDomainsOf(*element);
        if (const auto known = manager_.FindServer(server->id)) known->SetServerPropertiesFrom(*server);
        MergeConnections(*element, server, manager_.ServerDiscoverySequenceNumber(), listed);
    }
    if (listed.empty()) return listed;
    manager_.CleanServerConnections([isStale = IsStale(listed), isForeign = IsForeign(listed)](const auto& connection) {
        return isStale(connection) || isForeign(connection);
    });
    return listed;
}

MyTavuDiscovery::Listed MyTavuDiscovery::MergePlayers(const Elements& elements) {
    Listed listed;
    for (const auto& element : elements) {
        if (listed.size() >= mostAddresses) break;
        if (const auto player = element->NetworkConnections().empty() ? nullptr : CreatePlayer(*element))
            MergeConnections(*element, player, manager_.PlayerDiscoverySequenceNumber(), listed);
    }
    if (!listed.empty()) manager_.CleanPlayerConnections(IsStale(listed));
    return listed;
}

void MyTavuDiscovery::MergeConnections(const TavuItem& element, const std::shared_ptr<TavuDevice>& device,
                                       qint64 sequenceNumber, Listed& listed) {
    if (const auto known = manager_.FindDevice(*device)) device->heardAt = known->heardAt;
    const auto ownership = GetConnectionOwnership(element);
    QString accessToken = element.Get("accessToken");
    if (accessToken.isEmpty() && ownership == ConnectionOwnership::Owned)
        accessToken = manager_.MyTavuAccount().accessToken;

    for (const TavuNetworkConnection& way : element.NetworkConnections() | std::views::take(mostOfOneDevice)) {
        for (const QUrl& address : GetNetworkConnectionUris(way)) {
            const auto connection = std::make_shared<TavuConnection>(address);
            connection->accessToken = accessToken;
            connection->discoverySequenceNumber = sequenceNumber;
            connection->origin = ConnectionOrigin::MyTavu;
            connection->ownership = ownership;
            connection->type = GetConnectionType(element, way, *device);
            const auto merged = manager_.MergeConnection(device, connection);
            if (merged) listed.emplace_back(merged, merged == connection);
        }
    }
}

Async::Task<> MyTavuDiscovery::TestAsync(Listed listed, std::stop_token account) {
    std::vector<Async::Task<>> tests;
    for (const auto& [connection, isNew] : listed) tests.push_back(TestAsync(connection, isNew, account));
    co_await Async::All(std::move(tests));
}

Async::Task<> MyTavuDiscovery::TestAsync(Connection connection, bool isNew, std::stop_token account) {
    if (connection->ShouldTestConnection(false))
        co_await connection->TryTestConnectionAsync(TestForce::WhenWorthwhile, account);
    if (isNew) manager_.NotifyConnectionDiscovered(connection);
}

}  // namespace TavuNet
