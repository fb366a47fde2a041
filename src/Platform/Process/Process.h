#pragma once

#include <QString>

#include <chrono>
#include <functional>

namespace Platform {

/// Since this process was started, its loading included, to a hundredth of a second.
std::chrono::milliseconds TimeSinceStart();

/// A program of ours, beside this one or where programs are installed, which is another folder for those that no user
/// starts; empty when it is missing.
QString FindProgram(const QString& name);

/// Opens the window, or brings the one that is open to the front. `argument` is what a command line may name, as a
/// link. False when the application cannot be started.
bool OpenApplication(const QString& argument = {});

/// From now on the session's wish that we end (SIGTERM, SIGINT, SIGHUP) calls `end`, in an event; a second one ends the
/// process at once. Called once, on the main thread.
void FollowTerminationSignals(std::function<void()> end);

}  // namespace Platform
