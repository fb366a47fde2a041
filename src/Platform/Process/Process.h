#pragma once

#include <QString>

#include <chrono>
#include <functional>

namespace Platform {

/// The time since this process was started, including the loading of the program, to a hundredth of a second.
std::chrono::milliseconds TimeSinceStart();

/// The path of one of our programs, which is beside this one, or where programs are installed: those that no user
/// starts have a folder of their own. Empty when it is missing.
QString FindProgram(const QString& name);

/// Opens the application's window, or brings it to the front. `argument` is a command-line argument, such as a link.
/// False when the application cannot be started.
bool OpenApplication(const QString& argument = {});

/// From now on a request of the session to end (SIGTERM, SIGINT, SIGHUP) calls `end`, in an event; a second one ends
/// the process at once. Called once, on the main thread.
void FollowTerminationSignals(std::function<void()> end);

}  // namespace Platform
