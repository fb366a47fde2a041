#include "ServerViewModels.h"

#include <App/Model/Lists/SmartRefresh.h>
#include <Async/Sampling.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/Relays.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

bool IsVisible(const TavuServer& server) {
    if (server.id == TavuServerManager::Current()->PrimaryServerId()) return true;  // the menu shows its name
    if (server.IsAvailable() || IsOwnedOrInHome(server.Ownership()) || IsRelayRequiredFor(server) ||
        IsClosedByUser(server))
        return true;
    // It may let its owner in, who has yet to sign in.
    if (!TavuServerManager::Current()->MyTavuAccount().IsSignedIn() &&
        JudgeAccess(server) == ServerAccess::Unauthorized)
        return true;
    const auto isInsecure = [&](const auto& way) { return !IsSecure(*way) && !IsIdleFallback(server, *way); };
    return server.Ownership() == ConnectionOwnership::Shared &&
           allowInsecureConnections == AutoDowngradeToInsecureConnection::Never &&
           std::ranges::any_of(server.Connections(), isInsecure);
}

/// The order of the list: this device, the servers of the household, then cloud sync, then shared servers; in each
/// group those first that can be reached.
auto Rank(const TavuServer& server) {
    const bool isCloudSync = server.IsCloudSync();
    return std::tuple(!server.IsSelf(), !(IsOwnedOrInHome(server.Ownership()) && !isCloudSync), !isCloudSync,
                      !server.IsAvailable());
}

bool GoesBefore(const std::shared_ptr<TavuServer>& a, const std::shared_ptr<TavuServer>& b) {
    const auto rankA = Rank(*a), rankB = Rank(*b);
    return rankA == rankB ? a->name.localeAwareCompare(b->name) < 0 : rankA < rankB;
}

}  // namespace

bool IsClosedByUser(const TavuServer& server) { return JudgeAccess(server) == ServerAccess::InsecureNotAllowed; }

void TavuServerViewModel::Update(Server server) {
    server_ = std::move(server);
    OnPropertiesChanged();
}

QString TavuServerViewModel::Name() const {
    return server_->IsSelf() ? Resources::GetString("TavuServerViewModel_Name_ThisDevice") : server_->name;
}

QString TavuServerViewModel::Subtitle() const {
    if (server_->IsSelf()) return Resources::GetString("TavuServerViewModel_Subtitle_ThisDevice");
    const QString state = ConnectionStateDescription();
    if (!server_->IsShared() || server_->sourceTitle.isEmpty()) return state;
    return server_->IsUnavailable() ? QStringLiteral("%1 (%2)").arg(server_->sourceTitle, state.toLower())
                                    : server_->sourceTitle;
}

QString TavuServerViewModel::Glyph() const { return server_->IsSelf() ? "laptop" : "hdd-stack"; }

bool TavuServerViewModel::IsSecured() const {
    const auto connection = server_->ActiveConnection();
    return connection && IsSecure(*connection);
}

bool TavuServerViewModel::IsSelectable() const {
    return UnavailabilityReason().isEmpty() && (IsAvailable() || IsClosedByUser() || IsRelayRequiredFor(*server_));
}

bool TavuServerViewModel::IsWarningGlyphVisible() const {
    const auto connection = server_->ActiveConnection();
    return IsRelayRequiredFor(*server_) || !UnavailabilityReason().isEmpty() ||
           (connection && connection->State() == ConnectionState::Unauthorized);
}

QString TavuServerViewModel::Security() const {
    if (IsWarningGlyphVisible()) return ConnectionStateDescription();
    return IsSecured() ? tr("Secure connection") : QString();
}

QString TavuServerViewModel::UnavailabilityReason() const {
    QString reason;
    CanBePrimaryServer(*TavuServerManager::Current(), *server_, reason);
    if (server_->IsSelf() && TavuNet::HasRefused(*server_))
        return tr("“Show this device’s media” is off in the settings");
    if (reason.isEmpty() && IsCertificateInvalid(*server_)) return tr("Its certificate isn’t valid");
    return reason;
}

QString TavuServerViewModel::ConnectionStateDescription() const {
    const auto connection = server_->ActiveConnection();
    if (!connection) return Resources::GetString("TavuServerViewModel_ConnectionStateDescription_NoConnection");
    const bool isRelay = connection->type == TavuConnectionType::Relay;
    const bool isHopeful = IsAvailableOrUntested(connection->State()) && !IsForbidden(*server_, *connection);
    if (IsRelayRequiredFor(*server_) && (isHopeful || !isRelay))
        return Resources::GetString(
            isRelay && connection->IsRelayConnectionActive()
                ? "TavuServerViewModel_ConnectionStateDescription_Indirect"
                : "TavuServerViewModel_GetConnectionStateDescription_Direct_connection_unavailable");
    const QString reason = UnavailabilityReason();
    if (!reason.isEmpty()) return reason;  // as for a server that is too old
    if (IsClosedByUser()) return tr("No secure connection");
    if (isHopeful) return {};
    return connection->State() == ConnectionState::Unauthorized || HasRefused() ? tr("Unauthorized") : tr("Offline");
}

TavuServerViewModelManager::TavuServerViewModelManager(TavuServerManager& manager) : manager_(manager) {
    const auto refresh = [this] { RefreshServersList(Places::Kept); };
    // A search tests many connections at once, so these signals come in bursts.
    const auto refreshSoon = Async::Sampled(std::chrono::milliseconds(500), Async::Clock::Current(), refresh);
    Platform::Listen(&manager, &TavuServerManager::deviceAdded, this, [=, this](const auto& device) {
        // When many servers are added together, the refresh for the first one has added all of them.
        const auto* row = Find(device->id);
        if (std::dynamic_pointer_cast<TavuServer>(device) && (!row || row->Shown() != device)) refresh();
    });
    Platform::Listen(&manager, &TavuServerManager::deviceRemoved, this, refresh);
    Platform::Listen(&manager, &TavuServerManager::myTavuAccountChanged, this, refresh);
    Platform::Listen(&manager, &TavuServerManager::stateChanged, this, refreshSoon);
    Platform::Listen(&manager, &TavuServerManager::activeConnectionStateChanged, this, refreshSoon);
    // Removes the servers that this search has not found again.
    Platform::Listen(&manager, &TavuServerManager::serverDiscoveryStopped, this, refresh);
    Arrange();
}

TavuServerViewModel* TavuServerViewModelManager::Find(const QString& id) const {
    const auto found = std::ranges::find(*servers_, id, &TavuServerViewModel::Id);
    return found == servers_->end() ? nullptr : found->get();
}

/// Keeps every server where the user has just seen it, even if its state has changed. Only new servers are sorted in.
QList<TavuServerViewModelManager::Server> TavuServerViewModelManager::KeepPlaces(const QList<Server>& servers) const {
    QList<Server> placed;
    for (const auto& row : *servers_) {
        const auto found = std::ranges::find(servers, row->Id(), &TavuServer::id);
        if (found != servers.end()) placed.append(*found);
    }
    for (const auto& server : servers) {
        if (Find(server->id)) continue;
        const auto isBehind = [&](const auto& other) { return GoesBefore(server, other); };
        placed.insert(std::ranges::find_if(placed, isBehind), server);
    }
    return placed;
}

void TavuServerViewModelManager::RefreshServersList(Places places) {
    auto servers = manager_.AllServers(ObsoleteServers::Included);
    const auto awaited = FindAwaitedServer(manager_);  // the home page names it
    servers.removeIf([&](const auto& server) { return server != awaited && !IsVisible(*server); });
    std::ranges::sort(servers, GoesBefore);
    if (places == Places::Kept) servers = KeepPlaces(servers);
    SmartRefresh(*servers_, servers,
                 Merge{
                     .key = [](const auto& server) { return server->id; },
                     .rowKey = [](const TavuServerViewModel& row) { return row.Id(); },
                     .make = [](const auto& server) { return Async::Make<TavuServerViewModel>(server); },
                     .update = [](TavuServerViewModel& row, const auto& server) { row.Update(server); },
                 });
    emit propertiesChanged();
}

}  // namespace Tavu
