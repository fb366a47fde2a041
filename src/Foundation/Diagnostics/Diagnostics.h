#pragma once

#include <Async/Task.h>

#include <QString>

namespace Tavu {

/// Packs what helps to understand a problem on this device: the logs of all our processes, the known servers and the
/// preferences, without what lets somebody act in the user's name. Ends with the path of "Diagnostics.zip", which stays
/// there, in a folder of its own, until the next one takes its place. A part that cannot be had is left out and said in
/// the log; fails with a `TavuException` when there is no archive. Main thread.
Async::Task<QString> WriteDiagnosticsAsync();

}  // namespace Tavu
