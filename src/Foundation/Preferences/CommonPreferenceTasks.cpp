#include "CommonPreferenceTasks.h"

#include "Preferences.h"

namespace Tavu {

void ExecuteCommonPreferenceTasks(Preferences& preferences) {
    preferences.LogFileTraceLevel.Follow(
        &preferences, [&] { TavuNet::TavuTrace::SetDefaultLevel(preferences.LogFileTraceLevel()); });
    preferences.AllowInsecureConnections.Follow(
        &preferences, [&] { TavuNet::allowInsecureConnections = preferences.AllowInsecureConnections(); });
}

}  // namespace Tavu
