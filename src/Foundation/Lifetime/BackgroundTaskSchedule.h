#pragma once

#include <Async/Scope.h>
#include <Platform/Process/UserTimer.h>

namespace Tavu {

/// Has a program of ours run every quarter of an hour: the user's systemd starts it, also while Tavu is closed; without
/// one this process does, while it runs. Main thread only.
///
///     Async::Make<BackgroundTaskSchedule>("CameraUploadBackgroundTask", "tavu-camera-upload", "Tavu camera upload")
class BackgroundTaskSchedule : public Async::Object {
public:
    /// `task` as in the log; the description is for people who look at their timers.
    BackgroundTaskSchedule(const char* task, const char* program, const char* description)
        : task_(task), program_(program), description_(description) {}

    /// False when nobody can: the program is missing.
    Async::Task<bool> RegisterAsync();
    Async::Task<> UnregisterAsync();

private:
    Platform::UserTimer Timer() const;
    Async::Task<> StartNowAndThenAsync(std::stop_token token);

    const char* const task_;
    const char* const program_;
    const char* const description_;
    Async::Latest runs_{Token()};
};

}  // namespace Tavu
