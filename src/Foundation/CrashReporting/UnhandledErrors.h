#pragma once

#include <Async/Home.h>

#include <QThreadPool>

#include <cstdlib>
#include <exception>

class QEvent;
class QObject;

namespace Tavu {

/// Handles exceptions that nobody caught: logs them, stores a crash report that the next start sends, and ends the
/// process. A failure in work that was posted to the main thread does not end it, see AsyncSynchronizationContext.
namespace UnhandledErrors {

/// Installs this handling for all threads. Called first in `main`.
void Register();

/// For a failure that ends only the work in which it happened: logs it, and reports it if crash reporting is on. Any
/// thread.
void LogUnobserved(const std::exception_ptr& exception);

/// Ends the process with a failure, without destructors and exit handlers. Any thread.
[[noreturn]] void EndProcess(const std::exception_ptr& exception) noexcept;

}  // namespace UnhandledErrors

/// The application object, `CatchingApplication<QGuiApplication>` with a window and `<QCoreApplication>` without: no
/// exception may pass through Qt, so one that leaves an event handler, a button's slot for example, ends the process
/// here.
template <class Application>
class CatchingApplication : public Application {
public:
    using Application::Application;

    /// Qt waits for the thread pool without a limit. A task that hangs there must not keep a process alive whose window
    /// is closed.
    ~CatchingApplication() override {
        for (QThreadPool* pool : {QThreadPool::globalInstance(), Async::DiskPool()})
            if (!pool->waitForDone(30'000)) std::_Exit(EXIT_FAILURE);
    }

    bool notify(QObject* receiver, QEvent* event) override {
        try {
            return Application::notify(receiver, event);
        } catch (...) {
            UnhandledErrors::EndProcess(std::current_exception());
        }
    }
};

}  // namespace Tavu
