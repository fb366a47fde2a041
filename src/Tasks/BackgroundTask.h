#pragma once

#include <Async/Scope.h>
#include <Foundation/Process.h>

namespace Tavu {

/// Work in a process of its own, without a window. The session may end it at any time (SIGTERM).
///
///     int main(int argc, char** argv) {
///         return BackgroundTask::Run<LiveTileBackgroundTask>(argc, argv, "Brings the tile up to date.");
///     }
class BackgroundTask : public Async::Object {
public:
    virtual ~BackgroundTask() = default;

    /// The tag in the log.
    virtual const char* Name() const = 0;
    virtual TavuNet::LogIdentifier LogIdentifier() const = 0;
    /// The process ends when this task has ended, which it does soon after `token` has stopped.
    virtual Async::Task<> RunAsync(Process* process, std::stop_token token) = 0;
    /// The exit status of the process, for the program that started it.
    virtual int ExitStatus() const { return EXIT_SUCCESS; }

    template <class Task>
    static int Run(int argc, char** argv) {
        return Run(argc, argv, [] { return std::shared_ptr<BackgroundTask>(Async::Make<Task>()); });
    }
    /// The same for a program that takes no arguments. `purpose` is what it answers to "--help".
    template <class Task>
    static int Run(int argc, char** argv, const char* purpose) {
        if (argc > 1) return Answer(argv[0], argv[1], purpose);
        return Run<Task>(argc, argv);
    }

private:
    static int Answer(const QString& program, const QString& argument, const char* purpose);
    static int Run(int argc, char** argv, std::shared_ptr<BackgroundTask> (*make)());
};

}  // namespace Tavu
