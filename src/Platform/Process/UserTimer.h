#pragma once

#include <Async/Task.h>

#include <QString>

#include <chrono>

namespace Platform {

/// Has the user's systemd start a program periodically, as long as the user is logged in. Main thread.
struct UserTimer {
    QString name;  ///< of its units: "tavu-camera-upload"
    QString description;
    QString program;
    std::chrono::minutes pause;  ///< before the first run, and after each

    /// The timer also runs after the next login. False when there is no systemd to run it.
    Async::Task<bool> StartAsync() const;
    /// A run that is under way goes on.
    Async::Task<> StopAsync() const;
};

}  // namespace Platform
