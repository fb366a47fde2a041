#pragma once

namespace Tavu {

class Preferences;

/// What every process does with the preferences at its start: from now on the log and the requests go by them, and
/// crash reports tell what the user changed. On the main thread.
void ExecuteCommonPreferenceTasks(Preferences& preferences);

}  // namespace Tavu
