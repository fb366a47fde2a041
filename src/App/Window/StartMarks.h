#pragma once

namespace Tavu {

/// Has the log say how long people waited, from the start of the program until the next frame shows `what`. Once for
/// each thing; later calls do nothing. Main thread.
void LogWhenShown(const char* what);

}  // namespace Tavu
