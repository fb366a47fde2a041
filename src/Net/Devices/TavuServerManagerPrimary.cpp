#include "ConnectionRules.h"
#include "Relays.h"
#include "TavuServerManagerEdit.h"

#include <Net/Storage/SavedValues.h>
#include <Net/Tracing/CrashReportHelper.h>

#include <algorithm>
#include <map>
#include <ranges>

namespace TavuNet {

namespace {

/// The user's own servers come before those of others, full ones before small ones, and this device last.
int GetPrimaryServerRanking(const TavuServer& server) {
    if (server.IsSelf()) return -1;
    return (IsOwnedOrInHome(server.Ownership()) ? 1000 : 0) + (server.IsSecondary() ? 0 : 500);
}

/// How long ago something last happened to one of its connections.
std::chrono::minutes LatestStateAge(const TavuServer& server) {
    auto latest = std::chrono::minutes::max();
    for (const auto& connection : server.Connections())
        if (const auto age = connection->StateAge())
            latest = std::min(latest, std::chrono::floor<std::chrono::minutes>(*age));
    return latest;
}

void DescribePrimaryServer(const TavuServer* server) {
    const auto active = server ? server->ActiveConnection() : nullptr;
    std::optional<QString> capabilities;
    if (active) capabilities = QString::fromStdString(SavedValues::ToText(active->Capabilities())).replace(' ', ", ");
    const QString name = server ? server->name : QString();
    CrashReportHelper::SetDefaultTagValue("Tavu Server Name", name.isEmpty() ? "<null>" : name);
    CrashReportHelper::SetDefaultExtraData("Tavu Server Caps", capabilities);
}

}  // namespace

bool TavuServerManager::CanBePrimaryServer(const TavuServer& server) const {
    const bool isWithinReach =
        server.IsAvailable() || (server.ActiveConnection() && IsNewRelayConnectionRequiredFor(server));
    if (!CanUseServer(server) || !isWithinReach) return false;
    if (process_ == Process::Background) return true;
    return std::ranges::any_of(AllServers(), [&](const Server& known) { return known.get() == &server; });
}

bool TavuServerManager::CanServerBeAutoSelectedAsPrimary(const TavuServer& server) const {
    const auto active = server.ActiveConnection();
    return CanBePrimaryServer(server) && (IsSecure(*active) || AllowDowngradeToInsecureConnection(server, *active));
}

bool TavuServerManager::IsPrimaryServerStandIn() const {
    return selfServer_ && primaryServer_ == selfServer_ && storedPrimaryServerId_ != selfServer_->id;
}

/// Only who has no other server gets this device unasked. Others may be waiting for theirs, or for a question whether
/// to use it.
bool TavuServerManager::CanSelfServerStandIn() const {
    const auto mayBeReached = [](const Server& server) {
        const auto active = server->ActiveConnection();
        return server->IsAvailable() || (active && active->State() == ConnectionState::Untested);
    };
    return !primaryServer_ && std::ranges::none_of(servers_, mayBeReached);
}

/// The best first; among equals the one that was there before the sign-in, then that of which something was heard last.
QList<TavuServerManager::Server> TavuServerManager::PrimaryServerCandidates() const {
    const auto rank = [&](const TavuServer& server) {
        return std::tuple(-GetPrimaryServerRanking(server), server.id != primaryServerIdBeforeSignIn_,
                          LatestStateAge(server));
    };
    std::multimap<std::tuple<int, bool, std::chrono::minutes>, Server> ranked;
    for (const Server& server : AllServers())
        if (CanServerBeAutoSelectedAsPrimary(*server) && (server != selfServer_ || CanSelfServerStandIn()))
            ranked.emplace(rank(*server), server);
    const auto servers = std::views::values(ranked);
    return {servers.begin(), servers.end()};
}

void TavuServerManager::SelectBestPrimaryServer() {
    using enum PrimaryServerChangeReason;
    TavuTrace::Debug("[{0}] - Selecting best available primary server", managerTag);
    const bool isWorking = primaryServer_ && primaryServer_->IsAvailable() && !IsPrimaryServerStandIn();
    const Server stored = FindServer(storedPrimaryServerId_);
    if (isWorking && (!stored || stored == primaryServer_ || !CanServerBeAutoSelectedAsPrimary(*stored))) return;
    const auto candidates = PrimaryServerCandidates();
    if (stored && (candidates.contains(stored) || (!primaryServer_ && CanBePrimaryServer(*stored)))) {
        SetPrimaryServer(stored, Startup, "restoring stored server");
    } else if (candidates.isEmpty()) {
        CrashReportHelper::LeaveBreadCrumb(
            TavuEventLevel::Info,
            "[{0}] - There is no available primary server to be selected, leaving current selection", managerTag);
    } else {
        if (stored)
            CrashReportHelper::LeaveBreadCrumb(
                TavuEventLevel::Info,
                "[{0}] - Stored primary server {1} is unavailable, selecting best available server", managerTag,
                stored->ToString());
        SetPrimaryServer(candidates.first(), Fallback, "best primary server");
    }
}

bool TavuServerManager::SetPrimaryServer(const Server& server, PrimaryServerChangeReason reason,
                                         const QString& reasonText) {
    if (server && !CanBePrimaryServer(*server)) {
        if (!AllServers().contains(server))
            TavuTrace::Warning("[{0}] - Server {1} is not in the known primary server candidate list", managerTag,
                               server->name);
        if (!server->IsAvailable())
            TavuTrace::Warning("[{0}] - Server {1} cannot be set as the primary server (not available)", managerTag,
                               server->name);
        if (!server->ActiveConnection())
            TavuTrace::Warning("[{0}] - Server {1} cannot be set as the primary server (no active connection)",
                               managerTag, server->name);
        return false;
    }
    if (server == primaryServer_) {
        if (reason == PrimaryServerChangeReason::Startup) DescribePrimaryServer(server.get());
        if (server && reason == PrimaryServerChangeReason::Picker && storedPrimaryServerId_ != server->id) {
            Edit edit(*this);
            storedPrimaryServerId_ = server->id;
            edit.HasChanged();
        }
        return true;
    }
    Edit edit(*this);
    // The user's choice holds when its server comes back. He is asked before this device takes its place.
    const bool isStandIn = reason == PrimaryServerChangeReason::Fallback &&
                           (server == selfServer_ ? !primaryServer_ : !storedPrimaryServerId_.isEmpty());
    if (server && !isStandIn) storedPrimaryServerId_ = server->id;
    if (lifetime_.stop_requested()) return false;
    DescribePrimaryServer(server.get());
    const Server previous = std::exchange(primaryServer_, server);
    edit.Tell([this, previous, reason] { emit primaryServerChanged(previous, reason); });
    if (server)
        CrashReportHelper::LeaveBreadCrumb(TavuEventLevel::Debug, "[{0}] - Setting {1} as primary server ({2})",
                                           managerTag, server->ToString(), reasonText);
    else
        CrashReportHelper::LeaveBreadCrumb(TavuEventLevel::Debug, "[{0}] - Setting null primary server ({1})",
                                           managerTag, reasonText);
    return true;
}

}  // namespace TavuNet
