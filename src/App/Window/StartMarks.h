#pragma once

#include <functional>

namespace Tavu {

/// Calls `act` as soon as the next frame is on the screen. Main thread.
void WhenShown(std::function<void()> act);

/// Has the log say how long people waited, from the start of the program until the next frame shows `what`. Once for
/// each thing; later calls do nothing. Main thread.
void LogWhenShown(const char* what);

}  // namespace Tavu
