#pragma once

#include <Async/Task.h>

#include <QString>

namespace Tavu {

/// Writes an archive that helps to understand a problem on this device: the logs of all our processes, the known
/// servers and the preferences, without tokens and passwords. Returns the path of "Diagnostics.zip", which stays in a
/// folder of its own until the next archive replaces it. A part that cannot be read is left out, which is logged; fails
/// with a `TavuException` when the archive cannot be written. Main thread.
Async::Task<QString> WriteDiagnosticsAsync();

}  // namespace Tavu
