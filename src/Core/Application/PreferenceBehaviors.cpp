#include "PreferenceBehaviors.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Log.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// "Available (Local)"
QString DescribeConnection(const TavuServer* server) {
    if (!server) return QStringLiteral("null");
    const auto connection = server->ActiveConnection();
    if (!connection) return QStringLiteral("no active connection");
    return QStringLiteral("%1 (%2)").arg(QLatin1StringView(EnumName(connection->State())),
                                         QLatin1StringView(EnumName(connection->type)));
}

}  // namespace

void KeepDisplayActiveAccordingToPreferenceApplicationBehavior::OnInitializingProcess() {
    Log("KeepDisplayActiveAccordingToPreferenceApplicationBehavior")
        .Crumb(TavuEventLevel::Verbose, "Setting power settings");
    preferences_.AlwaysKeepDisplayOn.Follow(this, [this] { Update(); });
}

void KeepDisplayActiveAccordingToPreferenceApplicationBehavior::Update() {
    if (!preferences_.AlwaysKeepDisplayOn()) request_.reset();
    else if (!request_) request_.emplace();
}

void UpdateSentryWithActiveServerConnectionStatusApplicationBehavior::OnInitializingProcess() {
    const auto update = [this] { UpdateSentryExtraData(); };
    Platform::Listen(&manager_, &TavuServerManager::primaryServerChanged, this, update);
    Platform::Listen(&manager_, &TavuServerManager::activeConnectionStateChanged, this, update);
    preferences_.EnableCrashReporting.Follow(this, update);
}

void UpdateSentryWithActiveServerConnectionStatusApplicationBehavior::UpdateSentryExtraData() {
    if (preferences_.EnableCrashReporting())
        CrashReportHelper::SetDefaultTagValue("Tavu Active Server Connection State",
                                              DescribeConnection(manager_.PrimaryServer().get()));
}

}  // namespace Tavu
