#pragma once

#include <Async/Scope.h>
#include <Platform/Process/UserTimer.h>

namespace Tavu {

/// Runs one of our programs every quarter of an hour. The user's systemd starts it, also while Tavu is closed; without
/// systemd this process does, for as long as it runs. Main thread only.
///
///     Async::Make<BackgroundTaskSchedule>("CameraUploadBackgroundTask", "tavu-camera-upload", "Tavu camera upload")
class BackgroundTaskSchedule : public Async::Object {
public:
    /// `task` is the name in the log; `description` is shown in the user's list of timers.
    BackgroundTaskSchedule(const char* task, const char* program, const char* description)
        : task_(task), program_(program), description_(description) {}

    /// False when the program is missing.
    Async::Task<bool> RegisterAsync();
    Async::Task<> UnregisterAsync();

private:
    Platform::UserTimer Timer() const;
    Async::Task<> StartRegularlyAsync(std::stop_token token);

    const char* const task_;
    const char* const program_;
    const char* const description_;
    Async::Latest runs_{Token()};
};

}  // namespace Tavu
