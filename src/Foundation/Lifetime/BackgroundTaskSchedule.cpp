#include "BackgroundTaskSchedule.h"

#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Process/Process.h>

#include <QProcess>

namespace Tavu {

using TavuNet::Log;

Platform::UserTimer BackgroundTaskSchedule::Timer() const {
    return {.name = program_,
            .description = description_,
            .program = Platform::FindProgram(program_),
            .pause = std::chrono::minutes(15)};
}

Async::Task<bool> BackgroundTaskSchedule::RegisterAsync() {
    runs_.End();
    const auto timer = Timer();
    if (timer.program.isEmpty()) {
        Log(task_).Warning("Not registering background task: {0} is missing", timer.name);
        co_return false;
    }
    const std::stop_token token = runs_.Begin();
    Log(task_).Debug("Registering new background task ({0})", timer.program);
    if (!co_await timer.StartAsync() && !token.stop_requested())
        TavuNet::LogExceptionIfFaulted(StartRegularlyAsync(token));
    co_return true;
}

Async::Task<> BackgroundTaskSchedule::UnregisterAsync() {
    runs_.End();
    return Timer().StopAsync();
}

Async::Task<> BackgroundTaskSchedule::StartRegularlyAsync(std::stop_token token) {
    while (true) {
        const auto timer = Timer();
        co_await Async::Clock::Current().DelayAsync(timer.pause, token);
        if (!QProcess::startDetached(timer.program, {})) Log(task_).Error("{0} does not start", timer.program);
    }
}

}  // namespace Tavu
