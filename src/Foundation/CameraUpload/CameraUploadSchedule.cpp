#include "CameraUploadSchedule.h"

#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/TavuTrace.h>
#include <Platform/Process.h>

#include <QProcess>

namespace Tavu {

using TavuNet::TavuTrace;

namespace {

constexpr auto taskTag = "CameraUploadBackgroundTask";

Platform::UserTimer Timer() {
    return {.name = "tavu-camera-upload",
            .description = "Tavu camera upload",
            .program = Platform::FindProgram("tavu-camera-upload"),
            .pause = std::chrono::minutes(15)};
}

}  // namespace

Async::Task<bool> CameraUploadSchedule::RegisterAsync() {
    runs_.End();
    const auto timer = Timer();
    if (timer.program.isEmpty()) {
        TavuTrace::Warning("[{0}] - Not registering background task: {1} is missing", taskTag, timer.name);
        co_return false;
    }
    const std::stop_token token = runs_.Begin();
    TavuTrace::Debug("[{0}] - Registering new background task ({1})", taskTag, timer.program);
    if (!co_await timer.StartAsync() && !token.stop_requested())
        TavuNet::LogExceptionIfFaulted(StartNowAndThenAsync(token));
    co_return true;
}

Async::Task<> CameraUploadSchedule::UnregisterAsync() {
    runs_.End();
    return Timer().StopAsync();
}

Async::Task<> CameraUploadSchedule::StartNowAndThenAsync(std::stop_token token) {
    while (true) {
        const auto timer = Timer();
        co_await Async::Clock::Current().DelayAsync(timer.pause, token);
        if (!QProcess::startDetached(timer.program, {}))
            TavuTrace::Error("[{0}] - {1} does not start", taskTag, timer.program);
    }
}

}  // namespace Tavu
