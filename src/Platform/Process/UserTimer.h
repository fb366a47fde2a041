#pragma once

#include <Async/Task.h>

#include <QString>

#include <chrono>

namespace Platform {

/// A program that the user's systemd starts again and again, as long as he is logged in. Main thread.
struct UserTimer {
    QString name;  ///< of its units: "tavu-camera-upload"
    QString description;
    QString program;
    std::chrono::minutes pause;  ///< before the first run, and after each

    /// It goes on after the next login. False where there is no systemd that does it.
    Async::Task<bool> StartAsync() const;
    /// What runs just now goes on.
    Async::Task<> StopAsync() const;
};

}  // namespace Platform
