#pragma once

#include <QThreadPool>

#include <cstdlib>
#include <exception>

class QEvent;
class QObject;

namespace Tavu {

/// What becomes of an exception that nobody caught: a line in the log, a crash report that the next start sends, and
/// the end of the process. A failure in work that was posted to the main thread is milder, see
/// AsyncSynchronizationContext.
namespace UnhandledErrors {

/// From now on this happens on every thread. Comes first in `main`.
void Register();

/// For a failure that ends nothing but the work it happened in: a line in the log and a crash report, where those are
/// on. Any thread.
void LogUnobserved(const std::exception_ptr& exception);

/// Ends the process with a failure, without destructors and whatever else runs at an exit. Any thread.
[[noreturn]] void EndProcess(const std::exception_ptr& exception) noexcept;

}  // namespace UnhandledErrors

/// The application object, `CatchingApplication<QGuiApplication>` with a window and `<QCoreApplication>` without: no
/// exception may travel through Qt, so what leaves an event handler, a button's slot for example, ends here.
template <class Application>
class CatchingApplication : public Application {
public:
    using Application::Application;

    /// Qt waits for the thread pool, however long. What hangs there must not keep a process that nobody sees any more.
    ~CatchingApplication() override {
        if (!QThreadPool::globalInstance()->waitForDone(30'000)) std::_Exit(EXIT_FAILURE);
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
