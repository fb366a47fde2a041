#include "ServerManagerState.h"
#include "TavuServerManagerEdit.h"

#include <Net/Account/MyTavuSession.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>
#include <Platform/Desktop/Listen.h>

#include <QPointer>

#include <algorithm>
#include <mutex>

namespace TavuNet {

namespace {

struct NoDevices : KnownDevices {};
std::mutex publishedMutex;
std::shared_ptr<const KnownDevices> published = std::make_shared<NoDevices>();
std::atomic<std::uint32_t> publicationNumber = 0;

void SetPublished(std::shared_ptr<const KnownDevices> devices) {
    std::scoped_lock lock(publishedMutex);
    published.swap(devices);
    ++publicationNumber;
}

}  // namespace

TavuServerManager::TavuServerManager(Process process) : process_(process), session_(Async::Make<MyTavuSession>(*this)) {
    UpdateSelfServer();
    if (process == Process::Background) return;
    const auto review = [this] { ReviewPrimaryServer(PresentSearch()); };
    Platform::Listen(this, &TavuServerManager::activeConnectionStateChanged, this, review);
    Platform::Listen(this, &TavuServerManager::serverDiscoveryStopped, this, review);
}
TavuServerManager::~TavuServerManager() { SetPublished(std::make_shared<NoDevices>()); }

std::shared_ptr<const KnownDevices> TavuServerManager::Published() {
    std::scoped_lock lock(publishedMutex);
    return published;
}

std::uint32_t TavuServerManager::PublicationNumber() { return publicationNumber; }

void TavuServerManager::Publish() const { SetPublished(std::make_shared<KnownDevices>(*this)); }

TavuServerManagerState TavuServerManager::GetPersistenceState() const {
    TavuServerManagerState state;
    state.myTavuAccount = myTavuAccount_;
    state.homeUsers = session_->SaveHomeUsers();
    // The next start must not wait for a chosen server that is gone for good.
    const bool isGone = primaryServer_ && !primaryServer_->IsSelf() && !ChosenServer();
    state.storedPrimaryServerId = isGone ? primaryServer_->id : storedPrimaryServerId_;
    if (isFirstToAnswer_) state.isPrimaryServerChosen = false;
    state.serverDiscoverySequenceNumber = serverDiscoverySequenceNumber_;
    state.playerDiscoverySequenceNumber = playerDiscoverySequenceNumber_;
    for (const Server& server : servers_)
        if (const auto saved = ToState(*server)) state.servers.append(*saved);
    for (const Player& player : players_)
        if (const auto saved = ToState(*player)) state.players.append(*saved);
    state.serversOfAbsentUsers = serversOfAbsentUsers_;
    return state;
}

void TavuServerManager::Restore(const TavuServerManagerState& state) {
    managerLog.Debug("Restoring persisted devices...");
    Edit edit(*this);
    if (!RestoreAccount(state.myTavuAccount)) return;
    session_->RestoreHomeUsers(state.homeUsers);
    serverDiscoverySequenceNumber_ = state.serverDiscoverySequenceNumber;
    playerDiscoverySequenceNumber_ = state.playerDiscoverySequenceNumber;
    // Set this before the server is restored, since a primary server needs the user's consent to plain http.
    if (!primaryServer_) {
        storedPrimaryServerId_ = state.storedPrimaryServerId;
        isFirstToAnswer_ = !state.isPrimaryServerChosen.value_or(true);
    }
    const auto restore = [&](const auto& saved, auto& devices) {
        const auto device = ToDevice(saved);
        if (!device) return;
        const auto known = std::ranges::find_if(devices, [&](const auto& other) { return other->id == saved.id; });
        if (known == devices.end()) return AddDevice(devices, device);
        // The device was found in the meantime, or the program with the window has learned another address since.
        for (const Connection& connection : device->Connections())
            if (!(*known)->GetConnectionForAddress(connection->address)) (*known)->AddOrReplaceConnection(connection);
    };
    for (const TavuServerState& server : state.servers) {
        // A server that was found in the meantime lacks the settings saved for it.
        if (const Server known = FindServer(server.id))
            for (const auto& [name, value] : server.customProperties) known->SetCustomProperty(name, value);
        restore(server, servers_);
    }
    for (const TavuPlayerState& player : state.players) restore(player, players_);
    serversOfAbsentUsers_ = state.serversOfAbsentUsers;
    edit.HasChanged();  // at least the account, even without any device

    if (primaryServer_) return;  // chosen in the meantime
    // Use the last primary server again. The first test will show whether it can be reached.
    primaryServer_ = storedPrimaryServerId_.isEmpty() ? nullptr : FindServer(storedPrimaryServerId_);
    if (primaryServer_) edit.Tell([this] { emit primaryServerChanged(nullptr, PrimaryServerChangeReason::Startup); });
}

void TavuServerManager::AddServer(const Server& server) {
    Invariant::Assert(!server->IsSelf(), "our own server is not among the others");
    Edit edit(*this);
    const Server known = FindServer(server->id);
    if (!known && server->CustomProperties().Properties().empty()) BringLibraryChoicesBack(*server);
    AddDevice(servers_, server);
    if (!known || known == server) return;

    const bool wasPrimary = known == primaryServer_;
    if (!wasPrimary && server->id != storedPrimaryServerId_) return;
    if (SetPrimaryServer(server, PrimaryServerChangeReason::Startup, "stored server was added") || !wasPrimary) return;
    SetPrimaryServer(nullptr, PrimaryServerChangeReason::Fallback, "primary server was replaced");
    SelectBestPrimaryServer();
}

void TavuServerManager::AddPlayer(const Player& player) { AddDevice(players_, player); }

template <class Kind>
void TavuServerManager::AddDevice(QList<std::shared_ptr<Kind>>& devices, const std::shared_ptr<Kind>& device) {
    Edit edit(*this);
    const auto known = std::ranges::find_if(devices, [&](const auto& other) { return other->id == device->id; });
    if (known == devices.end()) {
        devices.append(device);
        Follow(*device);
    } else if (*known != device) {
        (*known)->disconnect(this);
        *known = device;
        Follow(*device);
    }
    edit.Tell([this, device] { emit deviceAdded(device); });
}

void TavuServerManager::RemoveServer(const Server& server) {
    Edit edit(*this);
    const Server removed = TakeDevice(servers_, server->id);
    if (!removed) return;
    if (AllServers().isEmpty())
        SetPrimaryServer(nullptr, PrimaryServerChangeReason::Fallback, "last available server removed");
    else if (removed == primaryServer_) SelectBestPrimaryServer();
    if (removed == primaryServer_)
        SetPrimaryServer(nullptr, PrimaryServerChangeReason::Fallback, "primary server removed");
    edit.Tell([this, removed] { emit deviceRemoved(removed); });
}

void TavuServerManager::RemovePlayer(const Player& player) {
    Edit edit(*this);
    const Player removed = TakeDevice(players_, player->id);
    if (removed) edit.Tell([this, removed] { emit deviceRemoved(removed); });
}

/// Null when the device is not listed. Those who still hold it learn that it is unavailable.
template <class Kind>
std::shared_ptr<Kind> TavuServerManager::TakeDevice(QList<std::shared_ptr<Kind>>& devices, const QString& id) {
    const auto known = std::ranges::find_if(devices, [&](const auto& device) { return device->id == id; });
    if (known == devices.end()) return nullptr;
    const auto device = *known;
    devices.erase(known);
    device->disconnect(this);
    for (const Connection& connection : device->Connections())
        connection->SetConnectionState(ConnectionState::Unavailable);
    return device;
}

void TavuServerManager::UpdateSelfServer() {
    Edit edit(*this);
    const Server previous = std::exchange(selfServer_, TavuServer::FromSelf());
    if (previous) previous->disconnect(this);
    if (selfServer_) Follow(*selfServer_);
    if (!previous && !selfServer_) return;

    const auto reason = PrimaryServerChangeReason::Startup;
    if (selfServer_ && PrimaryServerId() == selfServer_->id)
        SetPrimaryServer(selfServer_, reason, "restoring stored self server");
    else if (previous && previous == primaryServer_) SetPrimaryServer(nullptr, reason, "our own server has ended");
    Publish();
}

void TavuServerManager::Follow(TavuDevice& device) {
    const auto self = [&device] { return device.shared_from_this(); };
    Platform::Listen(&device, &TavuDevice::changed, this, &TavuServerManager::Publish);
    Platform::Listen(&device, &TavuDevice::activeConnectionChanged, this,
                     [this, self](const Connection& activated, const Connection& deactivated) {
                         emit activeConnectionChanged(self(), activated, deactivated);
                     });
    Platform::Listen(&device, &TavuDevice::activeConnectionStateChanged, this,
                     [this, self](const Connection& connection, ConnectionState previous, ConnectionState now) {
                         OnActiveConnectionStateChanged(self(), connection, previous, now);
                     });
    Platform::Listen(&device, &TavuDevice::connectionChangeApprovalRequested, this,
                     &TavuServerManager::RequestConnectionChangeApproval);
    if (auto* server = dynamic_cast<TavuServer*>(&device))
        Platform::Listen(server, &TavuServer::customPropertiesChanged, this, &TavuServerManager::stateChanged);
}

void TavuServerManager::OnActiveConnectionStateChanged(const Device& device, const Connection& connection,
                                                       ConnectionState previous, ConnectionState now) {
    managerLog.Verbose("Connection to {0} {1} at {2} changed state from {3} to {4}",
                       std::dynamic_pointer_cast<TavuServer>(device) ? "server" : "player", device->name,
                       connection ? SafeToString(connection->address) : QString(), EnumName(previous), EnumName(now));
    emit activeConnectionStateChanged(device, connection, previous, now);
    if (device == primaryServer_ && device->IsUnavailable())
        managerLog.Crumb(TavuEventLevel::Info, "Selected primary server {0} is unavailable", device->ToString());
}

void TavuServerManager::CleanPlayerConnections(const Condition& obsolete) {
    Edit edit(*this);
    for (const Player& player : CleanDeviceConnections(players_, obsolete)) RemovePlayer(player);
}

void TavuServerManager::CleanServerConnections(const Condition& obsolete, ObsoleteServers oldServers) {
    Edit edit(*this);
    auto servers = AllServers(oldServers);
    servers.removeOne(selfServer_);
    const auto emptied = CleanDeviceConnections(servers, obsolete);
    if (emptied.isEmpty()) return;

    if (emptied.contains(primaryServer_))
        SetPrimaryServer(nullptr, PrimaryServerChangeReason::Fallback, "clearing server connections");
    for (const Server& server : emptied) RemoveServer(server);
    // No later event would select one that works.
    if (!primaryServer_) SelectBestPrimaryServer();
}

/// Returns the devices that have no connection left.
template <class Kind>
QList<std::shared_ptr<Kind>> TavuServerManager::CleanDeviceConnections(const QList<std::shared_ptr<Kind>>& devices,
                                                                       const Condition& obsolete) {
    QList<std::shared_ptr<Kind>> emptied;
    for (const auto& device : QList(devices)) {
        auto connections = device->Connections();
        const auto all = connections.size();
        connections.removeIf([&](const Connection& connection) { return !obsolete(*connection); });
        if (connections.size() == all) device->TrySetActiveConnection(nullptr);
        for (const Connection& connection : connections) {
            managerLog.Verbose("Removing obsolete connection {0} to device {1}", SafeToString(connection->address),
                               device->name);
            RemoveConnection(connection);
        }
        if (connections.size() < all) continue;
        managerLog.Verbose("Removing obsolete {0} {1}", std::is_same_v<Kind, TavuServer> ? "server" : "player",
                           device->name);
        emptied.append(device);
    }
    return emptied;
}

std::shared_ptr<void> TavuServerManager::BeginServerDiscovery() {
    if (const auto running = discovery_.lock()) return running;
    const auto end = [manager = QPointer(this)](void*) {
        if (!manager) return;
        Async::Changes::Change change(deviceChanges);
        change.Tell([manager] {
            if (manager) emit manager->serverDiscoveryStopped();
        });
    };
    const std::shared_ptr<void> discovery(this, end);
    discovery_ = discovery;
    Async::Changes::Change change(deviceChanges);
    change.Tell([this] { emit serverDiscoveryStarted(); });
    return discovery;
}

void TavuServerManager::RequestConnectionChangeApproval(const Connection& connection) {
    managerLog.Crumb(TavuEventLevel::Debug, "Connection downgrade requested for {0}",
                     SafeToString(connection->address));
    emit connectionChangeApprovalRequested(connection);
}

void TavuServerManager::SetConnectionChangeApproved(const Connection& connection, bool isApproved) {
    const Device device = DeviceOf(connection);
    Edit edit(*this);
    if (!device->SetConnectionChangeApproved(connection, isApproved)) return;
    managerLog.Crumb(TavuEventLevel::Debug, "Connection downgrade {0} for {1}",
                     isApproved ? "approved" : "not approved", SafeToString(connection->address));
    if (device->id == PrimaryServerId() && (!isApproved || !primaryServer_)) SelectBestPrimaryServer();
}

}  // namespace TavuNet
