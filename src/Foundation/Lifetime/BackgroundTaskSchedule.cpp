#include "BackgroundTaskSchedule.h"

#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/TavuTrace.h>
#include <Platform/Process/Process.h>

#include <QProcess>

namespace Tavu {

using TavuNet::TavuTrace;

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
        TavuTrace::Warning("[{0}] - Not registering background task: {1} is missing", task_, timer.name);
        co_return false;
    }
    const std::stop_token token = runs_.Begin();
    TavuTrace::Debug("[{0}] - Registering new background task ({1})", task_, timer.program);
    if (!co_await timer.StartAsync() && !token.stop_requested())
        TavuNet::LogExceptionIfFaulted(StartNowAndThenAsync(token));
    co_return true;
}

Async::Task<> BackgroundTaskSchedule::UnregisterAsync() {
    runs_.End();
    return Timer().StopAsync();
}

Async::Task<> BackgroundTaskSchedule::StartNowAndThenAsync(std::stop_token token) {
    while (true) {
        const auto timer = Timer();
        co_await Async::Clock::Current().DelayAsync(timer.pause, token);
        if (!QProcess::startDetached(timer.program, {}))
            TavuTrace::Error("[{0}] - {1} does not start", task_, timer.program);
    }
}

}  // namespace Tavu
