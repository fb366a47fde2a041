#include "ServerItemData.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/Descriptions.h>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

namespace {

/// The state of all connections together: that of the best one, or that a test is running.
QString DescribeConnections(const TavuServer& server) {
    const auto connections = server.Connections();
    if (std::ranges::any_of(connections, &TavuConnection::IsTesting)) return ServerItemData::tr("Testing");
    auto state = ConnectionState::Untested;
    for (const auto& connection : connections) {
        if (connection->State() == ConnectionState::Available) state = ConnectionState::Available;
        if (state == ConnectionState::Untested) state = connection->State();
    }
    return ToCapitalizedDescription(state);
}

}  // namespace

bool ServerItemData::IsActive() const { return server_ == TavuServerManager::Current()->PrimaryServer(); }

QString ServerItemData::Title() const {
    if (IsActive()) return tr("%1 (Active)").arg(server_->name);
    if (server_->IsShared()) return tr("%1 (Shared)").arg(server_->name);
    if (server_->IsSecondary()) return tr("%1 (Secondary)").arg(server_->name);
    return server_->name;
}

QString ServerItemData::Subtitle() const {
    QStringList elements{DescribeConnections(*server_)};
    if (const auto active = server_->ActiveConnection()) {
        if (IsSecure(*active)) elements << Resources::GetString("ConnectionItemData_GetConnectionDescription_Secure");
        if (active->type == TavuConnectionType::Relay)
            elements << Resources::GetString("ConnectionItemData_GetConnectionDescription_Indirect");
    }
    if (server_->Ownership() != ConnectionOwnership::Unknown) elements << ToDescription(server_->Ownership());
    elements << (server_->version.isNull() ? tr("no version") : server_->version.toString());
    const auto isIdle = [&](const auto& connection) { return IsIdleFallback(*server_, *connection); };
    const auto connections = server_->Connections();
    const auto count = connections.size() - std::ranges::count_if(connections, isIdle);
    elements << (count == 1 ? tr("1 connection") : tr("%1 connections").arg(count));
    elements << (IsInLocalNetwork(*server_) ? "LAN" : "WAN");
    if (server_->isHttpsRequired) elements << tr("HTTPS-only");
    return elements.join(", ");
}

QString ServerItemData::Description() const {
    if (!TavuServerManager::Current()->CanUseServer(*server_))
        return tr("Server must be version %1 or higher to be used")
            .arg(TavuServerManager::MinimumServerVersion.toString());
    if (const auto active = server_->ActiveConnection()) return ToFriendlyName(*active);
    return IsActive() ? tr("No connection") : QString();
}

}  // namespace Tavu
