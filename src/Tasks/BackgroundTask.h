#pragma once

#include <Async/Scope.h>
#include <Foundation/Process.h>

namespace Tavu {

/// Work in a process of its own, without a window. The session may end it at any time (SIGTERM).
///
///     int main(int argc, char** argv) { return BackgroundTask::Run<LiveTileBackgroundTask>(argc, argv); }
class BackgroundTask : public Async::Object {
public:
    virtual ~BackgroundTask() = default;

    /// As in the log.
    virtual const char* Name() const = 0;
    virtual TavuNet::LogIdentifier LogIdentifier() const = 0;
    /// The process ends when this is over, or soon after `token` has stopped.
    virtual Async::Task<> RunAsync(Process* process, std::stop_token token) = 0;
    /// Of the process, for whoever started it.
    virtual int ExitStatus() const { return EXIT_SUCCESS; }

    template <class Task>
    static int Run(int argc, char** argv) {
        return Run(argc, argv, [] { return std::shared_ptr<BackgroundTask>(Async::Make<Task>()); });
    }

private:
    static int Run(int argc, char** argv, std::shared_ptr<BackgroundTask> (*make)());
};

}  // namespace Tavu
