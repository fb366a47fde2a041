#include "ConnectionRules.h"
#include "Relays.h"
#include "TavuServerManagerEdit.h"

#include <Net/Storage/SavedValues.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Log.h>

#include <algorithm>
#include <map>
#include <ranges>

namespace TavuNet {

namespace {

ServerOwner OwnerOf(const TavuServer& server) {
    // A connection that was found in the local network does not say whose the server is.
    const auto isOfUser = [](const auto& connection) { return IsOwnedOrInHome(connection->ownership); };
    return server.IsSelf()                                       ? ServerOwner::ThisDevice
           : std::ranges::any_of(server.Connections(), isOfUser) ? ServerOwner::User
                                                                 : ServerOwner::Others;
}

/// How long ago the state of one of its connections last changed.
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

/// The best server first: the user's own before those of others, full ones before small ones, and this device last.
/// Among equals the primary one from before the sign-in, then the one whose connections changed last.
PrimaryServerFacts TavuServerManager::PrimaryServerFactsAt(ServerSearch search) const {
    const auto rank = [&](const TavuServer& server) {
        return std::tuple(OwnerOf(server), server.IsSecondary(), server.id != primaryServerIdBeforeSignIn_,
                          LatestStateAge(server));
    };
    std::multimap<std::invoke_result_t<decltype(rank), const TavuServer&>, PrimaryServerFacts::Candidate> ranked;
    for (const Server& server : AllServers()) {
        if (!CanUseServer(*server)) continue;
        auto access = JudgeAccess(*server);
        if (access == ServerAccess::InsecureNotAllowed && server->id == declinedServerId_)
            access = ServerAccess::InsecureDeclined;
        // What another device of the user took along does not replace a friend's whole library.
        const auto owner = server->IsSecondary() ? std::max(OwnerOf(*server), ServerOwner::Others) : OwnerOf(*server);
        ranked.emplace(rank(*server), PrimaryServerFacts::Candidate{server->id, access, owner});
    }
    const auto servers = std::views::values(ranked);
    return {.chosen = storedPrimaryServerId_,
            .present = primaryServer_ && FindServer(primaryServer_->id) ? primaryServer_->id : QString(),
            .servers = {servers.begin(), servers.end()},
            .search = search,
            .isPageOpen = isPageOpen_,
            .isFirstToAnswer = isFirstToAnswer_};
}

TavuServerManager::Server TavuServerManager::ServerThatNeedsConsent() const {
    const auto answer = DecidePrimaryServer(PrimaryServerFactsAt(PresentSearch()));
    return answer.step == PrimaryServerAnswer::AskForConsent ? FindServer(answer.server) : nullptr;
}

void TavuServerManager::SelectBestPrimaryServer(ServerSearch search) {
    managerLog.Debug("Selecting best available primary server");
    const auto isReachable = [this](const Server& server) { return CanBePrimaryServer(*server); };
    if (!ReviewPrimaryServer(search) && std::ranges::none_of(AllServers(), isReachable))
        managerLog.Crumb(TavuEventLevel::Info,
                         "There is no available primary server to be selected, leaving current selection");
}

/// True when the primary server has changed.
bool TavuServerManager::ReviewPrimaryServer(ServerSearch search) {
    using enum PrimaryServerAnswer::Step;
    using enum PrimaryServerChangeReason;
    const auto answer = DecidePrimaryServer(PrimaryServerFactsAt(search));
    if (answer.step == Return) return SetPrimaryServer(FindServer(answer.server), Startup, "restoring stored server");
    if (answer.step != StandIn) return false;
    if (const Server stored = ChosenServer())
        managerLog.Crumb(TavuEventLevel::Info,
                         "Stored primary server {0} is unavailable, selecting best available server",
                         stored->ToString());
    return SetPrimaryServer(FindServer(answer.server), Fallback, "best primary server");
}

void TavuServerManager::RevertToSelfServer() {
    if (selfServer_)
        SetPrimaryServer(selfServer_, PrimaryServerChangeReason::Fallback, "connection lost: reverting to self");
}

void TavuServerManager::DeclineInsecureServer(const QString& id) {
    declinedServerId_ = id;
    ReviewPrimaryServer(PresentSearch());
}

ServerSearch TavuServerManager::PresentSearch() const {
    return IsDiscoveringServers() ? ServerSearch::Underway : ServerSearch::None;
}

void TavuServerManager::SetPageOpen(bool isOpen) {
    isPageOpen_ = isOpen;
    ReviewPrimaryServer(PresentSearch());
}

bool TavuServerManager::SetPrimaryServer(const Server& server, PrimaryServerChangeReason reason,
                                         const QString& reasonText) {
    if (server && !CanBePrimaryServer(*server)) {
        if (!AllServers().contains(server))
            managerLog.Warning("Server {0} is not in the known primary server candidate list", server->name);
        if (!server->IsAvailable())
            managerLog.Warning("Server {0} cannot be set as the primary server (not available)", server->name);
        if (!server->ActiveConnection())
            managerLog.Warning("Server {0} cannot be set as the primary server (no active connection)", server->name);
        return false;
    }
    if (reason == PrimaryServerChangeReason::Picker) isFirstToAnswer_ = false;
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
    // Keep the user's choice while another server stands in, for when it is back.
    const bool isStandIn =
        reason == PrimaryServerChangeReason::Fallback && (server == selfServer_ || !storedPrimaryServerId_.isEmpty());
    if (server && !isStandIn && storedPrimaryServerId_ != server->id) {
        isFirstToAnswer_ = reason == PrimaryServerChangeReason::Fallback;
        storedPrimaryServerId_ = server->id;
    }
    if (lifetime_.stop_requested()) return false;
    DescribePrimaryServer(server.get());
    const Server previous = std::exchange(primaryServer_, server);
    edit.Tell([this, previous, reason] { emit primaryServerChanged(previous, reason); });
    if (server)
        managerLog.Crumb(TavuEventLevel::Debug, "Setting {0} as primary server ({1})", server->ToString(), reasonText);
    else managerLog.Crumb(TavuEventLevel::Debug, "Setting null primary server ({0})", reasonText);
    return true;
}

}  // namespace TavuNet
