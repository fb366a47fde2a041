#pragma once

namespace Tavu {

class Preferences;

/// Applies the preferences at the start of every process: sets up the log and the requests accordingly, and makes the
/// user's changes appear in crash reports. Main thread.
void ExecuteCommonPreferenceTasks(Preferences& preferences);

}  // namespace Tavu
