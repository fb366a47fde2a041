#pragma once

#include <chrono>

namespace Platform {

/// Since this process was started, its loading included, to a hundredth of a second.
std::chrono::milliseconds TimeSinceStart();

/// From now on the session's wish that we end (SIGTERM, SIGINT, SIGHUP) leaves the event loop, as closing the window
/// does. Called once, on the main thread.
void QuitOnTerminationSignals();

}  // namespace Platform
