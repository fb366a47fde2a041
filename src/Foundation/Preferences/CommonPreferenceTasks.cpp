#include "CommonPreferenceTasks.h"

#include "Preferences.h"

#include <Foundation/Events/EventManager.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

void ExecuteCommonPreferenceTasks(Preferences& preferences) {
    preferences.LogFileTraceLevel.Follow(&preferences,
                                         [&] { TavuNet::TavuTrace::SetDefaultLevel(preferences.LogFileTraceLevel()); });
    const auto allowInsecureConnections = [&] {
        TavuNet::allowInsecureConnections = preferences.AllowInsecureConnections();
    };
    preferences.AllowInsecureConnections.Follow(&preferences, allowInsecureConnections);
    // What a restricted user has allowed is not stored, and does not hold for the next user.
    QObject::connect(&preferences, &Preferences::storeChanged, &preferences, allowInsecureConnections);
    preferences.DeviceName.Follow(&preferences, [&] {
        auto headers = TavuNet::TavuDefaultHttpHeaders::Current();
        headers.deviceName = preferences.DeviceName();
        TavuNet::TavuDefaultHttpHeaders::SetCurrent(headers);
    });
    Platform::Listen(
        EventManager::Current(), &EventManager::preferenceSet, &preferences, [](const auto& name, const auto& value) {
            if (Preferences::IsUserPreference(name))
                TavuNet::CrashReportHelper::LeaveBreadCrumb("{0} value changed to {1}", name, value.toString());
        });
}

}  // namespace Tavu
