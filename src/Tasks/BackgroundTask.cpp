#include "BackgroundTask.h"

#include <Foundation/CrashReporting/UnhandledErrors.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Network/OneServerProxy.h>
#include <Platform/Process/Process.h>

#include <QCoreApplication>

#include <cstdio>

namespace Tavu {

using namespace TavuNet;

namespace {

Async::Task<> RunToItsEndAsync(std::shared_ptr<BackgroundTask> task, Process* process, std::stop_token token) {
    Log(task->Name()).Debug("Running");
    try {
        co_await task->RunAsync(process, token);
        AppLifetimeStatus::Current()->OnTaskCompleted(task->Name());
    } catch (const std::exception&) {
        const auto exception = std::current_exception();
        if (!IsOperationCanceledException(exception))
            Log(task->Name()).Failed(exception, "initializing background task");
    }
    Log(task->Name()).Debug("Complete");
    QCoreApplication::exit(task->ExitStatus());
}

}  // namespace

/// Answers in the terminal. The task does not run then: the user only wants to know what the program does.
int BackgroundTask::Answer(const QString& program, const QString& argument, const char* purpose) {
    const QString name = program.section('/', -1);
    if (argument == "--help" || argument == "-h") {
        std::puts(
            qPrintable(QObject::tr("Usage: %1\n%2 Tavu starts it automatically.").arg(name, QObject::tr(purpose))));
        return EXIT_SUCCESS;
    }
    const QString refusal = QObject::tr("%1: unknown argument %2 (see %1 --help)\n").arg(name, argument);
    std::fputs(qPrintable(refusal), stderr);
    return EXIT_FAILURE;
}

int BackgroundTask::Run(int argc, char** argv, std::shared_ptr<BackgroundTask> (*make)()) {
    UnhandledErrors::Register();
    Platform::HideProxyExceptionsFromPlayers();
    CatchingApplication<QCoreApplication> application(argc, argv);
    application.setApplicationName("tavu");
    auto task = make();
    Process process(ProcessRole::Background, task->LogIdentifier());
    std::stop_source end;
    Platform::FollowTerminationSignals([&] {
        AppLifetimeStatus::Current()->OnTaskCanceled(task->Name(), "the session wants it to end");
        end.request_stop();
    });
    // Started from within the event loop, because `exit` has no effect before that runs, and a task may end at once.
    const auto run = [&] { LogExceptionIfFaulted(RunToItsEndAsync(task, &process, end.get_token())); };
    QMetaObject::invokeMethod(&application, run, Qt::QueuedConnection);
    const int status = QCoreApplication::exec();
    task.reset();
    return status;
}

}  // namespace Tavu
