#pragma once

#include <Async/Cancellation.h>
#include <Async/Thread.h>

#include <source_location>
#include <string_view>

namespace TavuNet {

/// Moves work between the main thread, that of the window, and all others. Any thread may ask. Work that fails leaves a
/// breadcrumb with the line that asked for it; a cancellation is no failure.
class TaskHelper {
public:
    /// The application core calls this on the main thread, before other threads ask. A process without a window never
    /// does, and has no main thread in this sense.
    static void SetSynchronizationContext();

    /// Whether the caller is on the main thread.
    static bool HasDispatcherThreadAccess();

    /// Queues `action` on the main thread, also when the caller is there.
    static void PostOnDispatcher(std::function<void()> action,
                                 std::source_location caller = std::source_location::current());

    /// Queues `work`, a function that may return a task, on the main thread and brings back its result. It is not begun
    /// when `token` has stopped before its turn.
    template <class Work>
    static auto RunOnDispatcherAsync(Work work, std::stop_token token = {},
                                     std::source_location caller = std::source_location::current()) {
        constexpr bool returnsTask = requires { work().Ended(); };
        return Reported(Async::RunAt(Dispatcher(), UnlessStopped(std::move(work), std::move(token))), caller,
                        returnsTask ? "RunOnDispatcherAsync(taskFactoryFunc, cancellationToken)"
                                    : "RunOnDispatcherAsync(action, cancellationToken)");
    }

    /// Keeps slow `work`, a plain function, off the main thread: from there it goes to the thread pool. All other
    /// threads run it at once, whatever `token` says.
    template <class Work>
    static auto RunAsBackgroundTaskAsync(Work work, std::stop_token token = {},
                                         std::source_location caller = std::source_location::current()) {
        static_assert(!requires { work().Ended(); }, "the thread pool runs plain functions, which never wait");
        if (!HasDispatcherThreadAccess()) return RunHere(std::move(work));
        return Reported(Async::RunInBackground(UnlessStopped(std::move(work), std::move(token))), caller,
                        "RunAsBackgroundTaskAsync(taskFactoryFunc, cancellationToken)");
    }

    /// `co_await TaskHelper::SwitchToDispatcher();` and the coroutine goes on in the main thread.
    static auto SwitchToDispatcher() {
        struct Switch : Async::Enter {
            bool await_ready() const { return HasDispatcherThreadAccess(); }
        };
        return Switch{{Dispatcher()}};
    }

private:
    /// Fails when this process has no window.
    static Async::Home Dispatcher();

    static void LeaveBreadCrumb(std::string_view operation, const std::exception_ptr& failure,
                                const std::source_location& caller);

    template <class Work>
    static auto UnlessStopped(Work work, std::stop_token token) {
        return [work = std::move(work), token = std::move(token)]() mutable {
            Async::ThrowIfCanceled(token);
            return work();
        };
    }

    template <class Work>
    static Async::Task<std::invoke_result_t<Work&>> RunHere(Work work) {
        co_return work();
    }

    template <class T>
    static Async::Task<T> Reported(Async::Task<T> run, std::source_location caller, const char* operation) {
        try {
            co_return co_await run;
        } catch (...) {
            LeaveBreadCrumb(operation, std::current_exception(), caller);
            throw;
        }
    }
};

}  // namespace TavuNet
