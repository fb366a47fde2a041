#include "CommonPreferenceTasks.h"

#include "Preferences.h"

#include <Net/Http/TavuDefaultHttpHeaders.h>

namespace Tavu {

void ExecuteCommonPreferenceTasks(Preferences& preferences) {
    preferences.LogFileTraceLevel.Follow(
        &preferences, [&] { TavuNet::TavuTrace::SetDefaultLevel(preferences.LogFileTraceLevel()); });
    preferences.AllowInsecureConnections.Follow(
        &preferences, [&] { TavuNet::allowInsecureConnections = preferences.AllowInsecureConnections(); });
    preferences.DeviceName.Follow(&preferences, [&] {
        auto headers = TavuNet::TavuDefaultHttpHeaders::Current();
        headers.deviceName = preferences.DeviceName();
        TavuNet::TavuDefaultHttpHeaders::SetCurrent(headers);
    });
}

}  // namespace Tavu
