#include "TavuMetricsEventRelayer.h"

#include "MetricsContext.h"
#include "TavuMetricsClient.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/PreferenceTable.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServerManager.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using TavuNet::AccountChange;
using TavuNet::PrimaryServerChangeReason;
using TavuNet::TavuServerManager;

namespace {

/// Null when there is no reason.
QString GetPrimaryServerChangeContext(PrimaryServerChangeReason reason) {
    switch (reason) {
        case PrimaryServerChangeReason::Startup: return "startup";
        case PrimaryServerChangeReason::Picker: return "picker";
        case PrimaryServerChangeReason::Fallback: return "fallback";
        case PrimaryServerChangeReason::Invalid: break;
    }
    return {};
}

void ReportAccountChange(AccountChange change) {
    switch (change) {
        case AccountChange::SignedIn:
        case AccountChange::Created:
            return TavuMetricsClient::Report({.name = "client:signin", .properties = {{"mode", "password"}}});
        case AccountChange::SignedOut: return TavuMetricsClient::Report({.name = "client:signout"});
        case AccountChange::Switched: return TavuMetricsClient::Report({.name = "client:switchuser"});
        default: return;
    }
}

}  // namespace

TavuMetricsEventRelayer::TavuMetricsEventRelayer(const EventManager& events, const TavuServerManager& serverManager) {
    Platform::Listen(&serverManager, &TavuServerManager::myTavuAccountChanged, this, &ReportAccountChange);
    Platform::Listen(&events, &EventManager::preferenceSet, this, [](const QString& name, const QVariant& value) {
        if (PreferenceTable::IsUserPreference(name))
            TavuMetricsClient::Report(
                {.name = "client:setting", .properties = {{"setting", name}, {"value", value}, {"page", "settings"}}});
    });
    Platform::Listen(&serverManager, &TavuServerManager::primaryServerChanged, this,
                     [this, &serverManager](const auto&, PrimaryServerChangeReason reason) {
                         OnPrimaryServerChanged(serverManager, reason);
                     });
}

void TavuMetricsEventRelayer::OnPrimaryServerChanged(const TavuServerManager& serverManager,
                                                     PrimaryServerChangeReason reason) {
    const auto server = serverManager.PrimaryServer();
    const QString context = GetPrimaryServerChangeContext(reason);
    if (!server || context.isNull()) return;
    const auto connection = server->ActiveConnection();
    TavuMetricsClient::Report({
        .name = "client:selectserver",
        .properties = {{"serverType", GetServerType(server.get())},
                       {"serverVersion", server->version.toString()},
                       {"connectionType", GetConnectionType(server.get())},
                       {"secure", connection && TavuNet::IsSecure(*connection)},
                       {"context", context}},
        .isInteraction = reason == PrimaryServerChangeReason::Picker,
    });
}

}  // namespace Tavu
