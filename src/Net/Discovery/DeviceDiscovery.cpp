#include "DeviceDiscovery.h"

#include <Async/Together.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/AwaitedServer.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Devices/ServerManagerState.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Storage/SavedValues.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/VersionParser.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/StopwatchTrace.h>
#include <Platform/Desktop/Listen.h>

#include <QScopeGuard>

#include <algorithm>
#include <map>
#include <ranges>

namespace TavuNet {

using namespace std::chrono_literals;

namespace {

constexpr Log discoveryLog{"TavuServerManager"};
constexpr auto longestWait = 3min;  // for a turn

using ServerPointer = std::shared_ptr<TavuServer>;
using ConnectionPointer = std::shared_ptr<TavuConnection>;

const char* KindOf(const TavuDevice& device) { return dynamic_cast<const TavuServer*>(&device) ? "Server" : "Player"; }

/// A connection from the local network is kept when two searches in a row do not find it, and dropped after the third.
bool ShouldKeepDiscoveredConnection(const TavuConnection& connection, qint64 sequenceNumber) {
    const qint64 missed = sequenceNumber - connection.discoverySequenceNumber;
    return missed >= 0 && missed <= 3;
}

auto IsLost(qint64 sequenceNumber) {
    return [sequenceNumber](const TavuConnection& connection) {
        return connection.origin == ConnectionOrigin::Discovered &&
               !ShouldKeepDiscoveredConnection(connection, sequenceNumber);
    };
}

/// The lower, the earlier it is tested.
int GetServerTestRank(const TavuServerManager& manager, const TavuServer& server) {
    if (server.IsSelf()) return 0;
    if (!server.isPresent) return std::numeric_limits<int>::max();
    if (&server == manager.PrimaryServer().get()) return 1;
    if (server.isOnOurNetwork) return 2;
    return server.IsCloudSync() ? 3 : 4;
}

bool HasWayOnThisMachine(const TavuDevice& device) {
    return std::ranges::any_of(device.Connections(), [](const auto& c) { return IsOnThisMachine(c->address); });
}

/// A home has a few devices. A sender that announces thousands must fill neither the memory nor the main thread's time.
constexpr int mostAnnounced = 100;

bool IsFull(const auto& devices) {
    const auto isAnnounced = [](const ConnectionPointer& connection) {
        return connection->origin == ConnectionOrigin::Discovered ||
               connection->origin == ConnectionOrigin::MediaServer;
    };
    return mostAnnounced <= std::ranges::count_if(devices, [&](const auto& device) {
               return std::ranges::all_of(device->Connections(), isAnnounced);
           });
}

/// Tests all at once, since no remote server delays the others.
Async::Task<> TestNearbyAsync(QList<ServerPointer> servers, std::stop_token token) {
    std::vector<Async::Task<bool>> tests;
    for (const ServerPointer& server : servers)
        if (std::ranges::any_of(server->Connections(), [](const auto& c) { return c->HasConnectivity(); }))
            tests.push_back(
                server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::AllAreDone, token));
    co_await Async::All(std::move(tests));
}

void Test(const ConnectionPointer& connection, std::stop_token token) {
    LogExceptionIfFaulted(
        AwaitAndIgnoreCancellation(connection->TryTestConnectionAsync(TestForce::WhenWorthwhile, std::move(token))));
}

}  // namespace

DeviceDiscovery::DeviceDiscovery(TavuServerManager& manager, Places places)
    : manager_(manager), places_(std::move(places)), account_(Async::Make<MyTavuDiscovery>(manager)) {
    // The new user needs a search of their own: what the present one found was removed with the previous user.
    Platform::Listen(&manager, &TavuServerManager::myTavuAccountChanged, this, [this](AccountChange change) {
        if (IsAnotherUser(change)) currentTypes_ = {};
        if (change == AccountChange::Updated) account_->UpdateWhenOutOfDate();  // there may be a new access token
    });
    Platform::Listen(
        &manager, &TavuServerManager::activeConnectionStateChanged, this,
        [this](const auto& device, const auto& connection, ConnectionState previous, ConnectionState now) {
            // A lost server may have changed to an address that was only announced, which may not be used.
            const bool isAnnounced =
                now == ConnectionState::Untested && connection->origin == ConnectionOrigin::Discovered;
            if ((previous == ConnectionState::Available || isAnnounced) && device == manager_.PrimaryServer())
                account_->UpdateWhenOutOfDate();
        });
}

void DeviceDiscovery::SetAppLifetimeCancellationToken(std::stop_token token) {
    suspension_.reset();
    runToken_ = run_.Begin();
    manager_.SetAppLifetimeCancellationToken(runToken_);
    suspension_.emplace(std::move(token), [this] { run_.End(); });

    LogExceptionIfFaulted(FollowNetworkAsync(runToken_));
    LogExceptionIfFaulted(FollowLanAsync(runToken_));
    LogExceptionIfFaulted(RediscoverNowAndThenAsync(runToken_));
    LogExceptionIfFaulted(TestPrimaryServerNowAndThenAsync(runToken_));
}

// Passes

Async::Task<> DeviceDiscovery::RefreshDeviceInfoAsync(RefreshDeviceInfoFlags flags) {
    using enum RefreshDeviceInfoFlag;
    DeviceTypes types;
    types.setFlag(DeviceType::Servers, flags.testFlag(DiscoverServers));
    types.setFlag(DeviceType::Players, flags.testFlag(DiscoverPlayers));
    QStringList names;
    if (types & DeviceType::Servers) names << "servers";
    if (types & DeviceType::Players) names << "players";
    if (flags & DiscoverMyTavuDevices) names << "devices of the account";
    const std::string description = names.join(", ").toStdString();
    discoveryLog.Debug("RefreshDeviceInfoAsync ({0})", description);
    const StopwatchTrace trace(discoveryLog, TavuEventLevel::Debug, "RefreshDeviceInfoAsync ({0}) took {1}",
                               description);
    try {
        std::vector<Async::Task<>> places;
        if (flags & DiscoverMyTavuDevices)
            places.push_back(AwaitAndIgnoreCancellation(account_->DiscoverMyTavuDevicesAsync(Timeouts::MyTavuDefault)));
        if (types) places.push_back(DiscoverAndTestDevicesAsync(types, TestForce::Always, runToken_));
        co_await Async::All(std::move(places));
        if (flags & AllowChangePrimaryServer) manager_.SelectBestPrimaryServer();
    } catch (...) {
        const auto failure = std::current_exception();
        if (IsOperationCanceledException(failure)) co_return;
        discoveryLog.Failed(failure, "refreshing devices");
    }
}

Async::Task<> DeviceDiscovery::DiscoverAndTestDevicesAsync(DeviceTypes types, TestForce force, std::stop_token token) {
    const DeviceTypes previous = currentTypes_;
    if (previous) {
        discoveryLog.Verbose("Discovery of {0} already happening, will wait for result", SavedValues::ToText(previous));
    } else {
        discoveryLog.Verbose("Starting discovery of {0} device types...", SavedValues::ToText(types));
        currentTypes_ = types;
    }
    const auto end = qScopeGuard([&] {
        if (!previous) currentTypes_ = {};
    });

    const auto turn = co_await ObtainTurnAsync(token);
    if (!turn) {
        discoveryLog.Warning("Failed to acquire lock in {0} after {1}", "DiscoverAndTestDevicesAsync", "00:03:00");
        co_return;
    }
    const DeviceTypes remaining = types & ~previous;
    if (!remaining) {
        discoveryLog.Verbose("Previous discovery ({0}) already covered targeted device types ({1}), abandoning...",
                             SavedValues::ToText(previous), SavedValues::ToText(types));
        co_return;
    }
    discoveryLog.Verbose("Started discovery");
    co_await SearchAsync(remaining, token);
    co_await TestAsync(remaining, force, token);
    discoveryLog.Verbose("Discovery finished");
}

/// Null when the turn does not come in time.
Async::Task<Async::Lock::Turn> DeviceDiscovery::ObtainTurnAsync(std::stop_token token) {
    Async::Scope wait(token);
    wait.EndAfter(longestWait);
    try {
        co_return co_await turn_.Obtain(wait.Token());
    } catch (const Async::OperationCanceled&) {
        Async::ThrowIfCanceled(token);
        co_return nullptr;
    }
}

Async::Task<> DeviceDiscovery::SearchAsync(DeviceTypes types, std::stop_token token) {
    Async::Scope search(token);
    search.EndAfter(Timeouts::DeviceDiscovery);
    std::vector<Async::Task<>> searches;
    if (types & DeviceType::Servers) searches.push_back(SearchServersAsync(search.Token()));
    if (types & DeviceType::Players) searches.push_back(SearchPlayersAsync(search.Token()));
    co_await AwaitAndIgnoreCancellation(Async::All(std::move(searches)));
}

Async::Task<> DeviceDiscovery::SearchServersAsync(std::stop_token token) {
    if (manager_.MyTavuAccount().isRestricted) co_return;
    auto discovery = manager_.BeginServerDiscovery();
    const auto local = TestLocalServerAsync(token);
    const auto search = places_.servers.DiscoverAsync(token);
    co_await search.Ended();

    manager_.EndServerSearch();
    manager_.CleanServerConnections(IsLost(manager_.ServerDiscoverySequenceNumber()));
    discovery.reset();
    if (manager_.MyTavuAccount().accessToken.isEmpty()) manager_.SelectBestPrimaryServer();
    co_await local.Ended();
    co_await search;
}

Async::Task<> DeviceDiscovery::SearchPlayersAsync(std::stop_token token) {
    LogExceptionIfFaulted(GetPlayersFromServersAsync(runToken_));
    const auto search = places_.players.DiscoverAsync(token);
    co_await search.Ended();

    manager_.EndPlayerSearch();
    manager_.CleanPlayerConnections(IsLost(manager_.PlayerDiscoverySequenceNumber()));
    co_await search;
}

Async::Task<> DeviceDiscovery::TestAsync(DeviceTypes types, TestForce force, std::stop_token token) {
    Async::Scope test(token);
    test.EndAfter(Timeouts::TestRemoteConnection);
    std::vector<Async::Task<>> tests;
    if (types & DeviceType::Servers) tests.push_back(TryTestServerConnectionsAsync(force, test.Token()));
    if (types & DeviceType::Players) tests.push_back(TryTestPlayerConnectionsAsync(force, test.Token()));
    co_await AwaitAndIgnoreCancellation(Async::All(std::move(tests)));
}

// Tests

Async::Task<> DeviceDiscovery::TryTestServerConnectionsAsync(TestForce force, std::stop_token token) {
    const auto discovery = force == TestForce::Always ? manager_.BeginServerDiscovery() : nullptr;
    auto servers = manager_.AllServers(ObsoleteServers::Included);
    if (!HasLocalConnectivity()) {
        QStringList leftOut;
        servers.removeIf([&](const ServerPointer& server) {
            if (HasWayOnThisMachine(*server)) return false;
            leftOut << server->name;
            return true;
        });
        discoveryLog.Debug("Not testing servers {0} since there is no local connectivity", leftOut.join(", "));
    }
    std::multimap<int, ServerPointer> ranked;
    for (const ServerPointer& server : servers) ranked.emplace(GetServerTestRank(manager_, *server), server);
    for (const auto& [rank, server] : ranked) {
        Async::ThrowIfCanceled(token);
        co_await server->TryTestConnectionsAsync(force, TavuDevice::TestUntil::AllAreDone, token);
    }
}

Async::Task<> DeviceDiscovery::TryTestPlayerConnectionsAsync(TestForce force, std::stop_token token) {
    std::vector<Async::Task<bool>> tests;
    for (const auto& player : manager_.Players())
        if (HasLocalConnectivity() || HasWayOnThisMachine(*player))
            tests.push_back(player->TryTestConnectionsAsync(force, TavuDevice::TestUntil::AllAreDone, token));
    co_await Async::All(std::move(tests));
}

Async::Task<> DeviceDiscovery::TryTestPrimaryServerConnectionsAsync(std::stop_token token) {
    const bool isCovered = currentTypes_.testFlag(DeviceType::Servers);
    if (isCovered) discoveryLog.Verbose("Discovery already happening, will wait for result");
    else discoveryLog.Verbose("Starting primary server connectivity test...");

    const auto turn = co_await ObtainTurnAsync(token);
    if (!turn) {
        CrashReportHelper::LogMessage("Failed to acquire lock in TryTestPrimaryServerConnectionsAsync after 00:03:00",
                                      CrashReportLogLevel::Error);
        co_return;
    }
    if (isCovered) co_return;
    const auto primary = manager_.PrimaryServer();
    if (primary) co_await primary->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::AllAreDone, token);
    else discoveryLog.Verbose("Primary server is null, nothing to test");
    // The user's server becomes the primary one as soon as it answers.
    const auto awaited = FindAwaitedServer(manager_);
    if (awaited && awaited != primary)
        co_await awaited->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::AllAreDone, token);
    discoveryLog.Verbose("Primary server connectivity test finished");
}

// Devices that do not announce themselves

/// A media server on this machine may not announce itself. Does nothing when there is none.
Async::Task<> DeviceDiscovery::TestLocalServerAsync(std::stop_token token) {
    try {
        co_await AddLocalServerAsync(token);
    } catch (const std::exception& failure) {
        discoveryLog.Verbose("No localhost TMS: {0}", failure.what());
    }
}

Async::Task<> DeviceDiscovery::AddLocalServerAsync(std::stop_token token) {
    discoveryLog.Verbose("Testing localhost TMS");
    for (const auto& known : manager_.NonSharedServers())
        if (known->GetConnectionForAddress(places_.localServer))
            discoveryLog.Verbose("A connection already exists for the localhost TMS ({0})",
                                 SafeToString(places_.localServer));
    const auto connection = std::make_shared<TavuConnection>(places_.localServer);
    connection->origin = ConnectionOrigin::Discovered;
    connection->ownership = ConnectionOwnership::Owned;
    connection->discoverySequenceNumber = manager_.ServerDiscoverySequenceNumber();
    const TavuClient client(connection, Timeouts::TestLocalConnection);

    const auto identity = co_await client.GetContainerAsync("/identity", token);
    ServerPointer server = manager_.FindServer(identity->Get("machineIdentifier"), SharedServers::LeftOut);
    const bool isKnown = server != nullptr;
    if (isKnown) {
        discoveryLog.Verbose("Found localhost TMS in server list");
        connection->accessToken = server->GetAnyAccessToken();
    } else {
        const auto root = co_await client.GetContainerAsync("/", token);
        const auto version = VersionParser::TryParse(root->Get("version"));
        const QString id = root->Get("machineIdentifier");
        if (!version || id.isEmpty()) co_return;
        server = std::make_shared<TavuServer>(id);
        server->name = root->Get("friendlyName");
        server->product = "Tavu Media Server";
        server->version = *version;
        server->isPresent = true;
        server->isOnOurNetwork = true;
    }
    if (manager_.MyTavuAccount().isRestricted) co_return;  // another user of the home has signed in meanwhile
    const auto merged = manager_.MergeConnection(server, connection);
    if (!merged) co_return;
    if (!isKnown || merged->State() == ConnectionState::Untested)
        co_await merged->TryTestConnectionAsync(TestForce::WhenWorthwhile, token);
    if (!isKnown && merged == connection) manager_.NotifyConnectionDiscovered(merged);
}

Async::Task<> DeviceDiscovery::GetPlayersFromServersAsync(std::stop_token token) {
    std::vector<Async::Task<>> requests;
    for (const auto& server : manager_.NonSharedServers()) {
        if (!server->IsAvailable() || server->IsCloudServer() || !server->ActiveConnection()->HasPlayers()) continue;
        requests.push_back(
            GetPlayersFromServerAsync(TavuClient::FromDevice(server, Timeouts::GetPlayers), server->id, token));
    }
    co_await Async::All(std::move(requests));

    const qint64 sequenceNumber = manager_.PlayerDiscoverySequenceNumber();
    manager_.CleanPlayerConnections([&](const TavuConnection& connection) {
        return connection.origin == ConnectionOrigin::MediaServer &&
               (!manager_.FindServer(connection.originMediaServerId) ||
                !ShouldKeepDiscoveredConnection(connection, sequenceNumber));
    });
}

/// When the server does not answer, its players are kept.
Async::Task<> DeviceDiscovery::GetPlayersFromServerAsync(std::shared_ptr<const TavuClient> client, QString serverId,
                                                         std::stop_token token) {
    std::shared_ptr<TavuContainer> players;
    try {
        players = co_await client->GetContainerAsync("/clients", token);
    } catch (const std::exception& failure) {
        discoveryLog.Verbose("No players from {0}: {1}", serverId, failure.what());
        co_return;
    }
    QList<ConnectionPointer> listed;
    for (const auto& player : players->Children() | std::views::take(mostAnnounced))
        if (manager_.FindPlayer(player->Get("machineIdentifier")) || !IsFull(manager_.Players()))
            listed << manager_.MergePlayer(*player, serverId);
    manager_.CleanPlayerConnections([&](const TavuConnection& connection) {
        return connection.origin == ConnectionOrigin::MediaServer && connection.originMediaServerId == serverId &&
               std::ranges::none_of(listed, [&](const auto& known) { return known.get() == &connection; });
    });
}

// Periodic searches, and reactions to the network

Async::Task<> DeviceDiscovery::FollowLanAsync(std::stop_token token) {
    const QObject context;
    for (auto* place : {&places_.servers, &places_.players}) {
        const auto available = [this](const char* how) {
            return [this, how](const ObservedDevice& observed) {
                discoveryLog.Verbose("{0} {1} {2} at {3}", KindOf(*observed.device), observed.device->name, how,
                                     SafeToString(observed.connection->address));
                OnDeviceAvailable(observed);
            };
        };
        connect(place, &LanDiscovery::deviceAppeared, &context, available("appeared"));
        connect(place, &LanDiscovery::deviceUpdated, &context, available("updated"));
        connect(place, &LanDiscovery::deviceDeparted, &context,
                [this](const ObservedDevice& observed) { OnDeviceDeparted(observed); });
    }
    co_await Async::Stopped(token);
}

void DeviceDiscovery::OnDeviceAvailable(const ObservedDevice& observed) {
    const auto& [device, connection] = observed;
    const bool isServer = dynamic_cast<TavuServer*>(device.get());
    if (isServer && manager_.MyTavuAccount().isRestricted) return;
    const bool isKnown = manager_.FindDevice(*device) != nullptr;
    if (!isKnown && (isServer ? IsFull(manager_.AllServers(ObsoleteServers::Included)) : IsFull(manager_.Players())))
        return;
    connection->discoverySequenceNumber =
        isServer ? manager_.ServerDiscoverySequenceNumber() : manager_.PlayerDiscoverySequenceNumber();
    const auto merged = manager_.MergeConnection(device, connection);
    if (!merged) return;
    if (merged->ShouldTestConnection(true)) Test(merged, runToken_);
    if (merged != connection) return;
    Invariant::Assert(merged->type == TavuConnectionType::Local, "it is in our network");
    // The device may have moved, and another one may have its old address.
    const auto known = merged->Device();
    const auto active = known ? known->ActiveConnection() : nullptr;
    if (active && active != merged) Test(active, runToken_);
    manager_.NotifyConnectionDiscovered(merged);
}

void DeviceDiscovery::OnDeviceDeparted(const ObservedDevice& observed) {
    discoveryLog.Verbose("{0} {1} departed", KindOf(*observed.device), observed.device->name);
    const auto known = manager_.FindDevice(*observed.device);
    if (!known) return;
    known->heardAt.reset();
    for (const auto& connection : known->Connections())
        connection->SetConnectionState(ConnectionState::Unavailable, nullptr, WrongAnswer::None);
}

Async::Task<> DeviceDiscovery::RediscoverNowAndThenAsync(std::stop_token token) {
    for (;;) {
        co_await Async::Clock::Current().DelayAsync(5min, token);
        const auto types = DeviceTypes(DeviceType::Servers) | DeviceType::Players;
        LogExceptionIfFaulted(DiscoverAndTestDevicesAsync(types, TestForce::WhenWorthwhile, token));
        account_->UpdateWhenOutOfDate();
    }
}

Async::Task<> DeviceDiscovery::TestPrimaryServerNowAndThenAsync(std::stop_token token) {
    for (auto pause = 60s;; pause = 30s) {
        co_await Async::Clock::Current().DelayAsync(pause, token);
        LogExceptionIfFaulted(TryTestPrimaryServerConnectionsAsync(token));
    }
}

Async::Task<> DeviceDiscovery::FollowNetworkAsync(std::stop_token token) {
    auto* network = Platform::NetworkInformation::Current();
    while (network) {
        co_await Async::Emitted(network, &Platform::NetworkInformation::networkStatusChanged, token);
        LogExceptionIfFaulted(OnNetworkStatusChangedAsync(token));
    }
}

Async::Task<> DeviceDiscovery::OnNetworkStatusChangedAsync(std::stop_token token) {
    const auto reach = GetNetworkConnectivityLevel();
    discoveryLog.Crumb(TavuEventLevel::Info, "Network status changed: {0} ({1})",
                       EnumName(GetConnectionType(GetInternetConnectionProfile())), EnumName(reach));
    using enum Platform::ConnectivityLevel;
    for (const auto& server : manager_.AllServers(ObsoleteServers::Included)) {
        if (reach == None) server->heardAt.reset();  // the next network may be another one
        for (const auto& connection : server->Connections()) connection->ForgetLastSuccessfulCommunication();
    }
    if (reach == None || reach == LocalAccess) MarkNonLocalConnectionsUnavailable();
    std::vector<Async::Task<>> tests{reach == LocalAccess
                                         ? TestNearbyAsync(manager_.AllServers(ObsoleteServers::Included), token)
                                         : TryTestServerConnectionsAsync(TestForce::Always, token)};
    if (reach == InternetAccess) account_->UpdateWhenOutOfDate();
    if (reach == InternetAccess && manager_.MyTavuAccount().IsSignedIn() && SelfServerPort())
        tests.push_back(AwaitAndIgnoreCancellation(manager_.Session().TryPublishToMyTavuAsync()));
    tests.push_back(TryTestPlayerConnectionsAsync(TestForce::Always, token));
    co_await AwaitAndIgnoreCancellation(Async::All(std::move(tests)));
}

void DeviceDiscovery::MarkNonLocalConnectionsUnavailable() {
    discoveryLog.Debug(
        "There is no internet connectivity: no devices are discovered through the account service now, non-local "
        "connections are marked unavailable");
    for (const auto& server : manager_.AllServers(ObsoleteServers::Included))
        for (const auto& connection : server->Connections())
            if (IsAvailableOrUntested(connection->State()) && !connection->HasConnectivity())
                connection->SetConnectionState(ConnectionState::Unavailable);
}

}  // namespace TavuNet
