#include "BackgroundTaskSchedule.h"

#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Process/Process.h>
#include <Platform/Storage/Folders.h>

#include <QDateTime>
#include <QFileInfo>
#include <QProcess>

namespace Tavu {

using TavuNet::Log;

namespace {

/// An empty file whose time tells when the present pause began, so that the next process continues the pause.
QString PauseFile(const QString& program) { return Platform::StateFolder() + '/' + program + ".pause"; }

void BeginPause(const QString& program) {
    QFile file(PauseFile(program));
    if (file.open(QIODevice::WriteOnly))
        file.setFileTime(QDateTime::currentDateTimeUtc(), QFileDevice::FileModificationTime);
}

/// How much of the pause is left. Begins one if there is none.
std::chrono::milliseconds RestOfPause(const Platform::UserTimer& timer) {
    const std::chrono::milliseconds pause = timer.pause;
    const QFileInfo file(PauseFile(timer.name));
    if (file.exists())
        return std::clamp(pause - (QDateTime::currentDateTimeUtc() - file.lastModified()), 0 * pause, pause);
    BeginPause(timer.name);
    return pause;
}

}  // namespace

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
    const auto timer = Timer();
    co_await timer.StopAsync();
    co_await Async::RunInBackground([timer] { QFile::remove(PauseFile(timer.name)); });
}

Async::Task<> BackgroundTaskSchedule::StartRegularlyAsync(std::stop_token token) {
    auto pause = co_await Async::RunInBackground([timer = Timer()] { return RestOfPause(timer); });
    while (true) {
        co_await Async::Clock::Current().DelayAsync(pause, token);
        const auto timer = Timer();
        if (!QProcess::startDetached(timer.program, {})) Log(task_).Error("{0} does not start", timer.program);
        co_await Async::RunInBackground([timer] { BeginPause(timer.name); });
        pause = timer.pause;
    }
}

}  // namespace Tavu
