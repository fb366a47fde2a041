#pragma once

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>
#include <QThreadPool>
#include <QTimer>

#include <atomic>
#include <chrono>
#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <source_location>
#include <string>
#include <utility>
#include <vector>

namespace Async {

/// Threads that read from a disk which may sleep, or hang. On Qt's own pool, such work would keep everybody waiting.
/// Never destroyed, because Qt would wait for the disk then.
inline QThreadPool* DiskPool() {
    static auto* pool = new QThreadPool;
    return pool;
}

/// Where an awaiting coroutine continues. A thread that runs an event loop calls `Home::Declare` once; a coroutine that
/// awaits there continues there. All other threads are one home, the thread pool. A coroutine that still waits when its
/// thread ends never continues, so a service thread awaits its tasks before it quits.
class Home {
    struct Mailbox;

    /// Something that a thread waits for before it leaves: a coroutine that began or continued there, or an event that
    /// was posted to it. It is an entry of the mailbox's list, and is created under the mailbox's mutex.
    struct PendingWork {
        PendingWork(std::shared_ptr<Mailbox> at, std::source_location code)
            : mailbox(std::move(at)), code(code), next(mailbox->pending) {
            if (next) next->previous = this;
            mailbox->pending = this;
        }
        ~PendingWork() {
            std::scoped_lock lock(mailbox->mutex);
            (previous ? previous->next : mailbox->pending) = next;
            if (next) next->previous = previous;
        }

        std::string Name() const {
            return std::string(code.file_name()) + ":" + std::to_string(code.line()) + " " + code.function_name();
        }

        const std::shared_ptr<Mailbox> mailbox;
        const std::source_location code;
        PendingWork* previous = nullptr;
        PendingWork* next;
    };

    /// Receives the events that are posted to a thread, and lists its pending work.
    struct Mailbox : QObject {
        template <class Work>
        void Run(Work& work) {
            if (!reportFailure) return work();
            try {
                work();
            } catch (...) {
                reportFailure(std::current_exception());
            }
        }

        std::function<void(std::exception_ptr)> reportFailure;
        std::atomic<std::size_t> events = 0;  // posted so far
        std::mutex mutex;
        PendingWork* pending = nullptr;
        bool isClosed = false;
    };

public:
    Home() = default;  ///< the thread pool

    static void Declare() {
        Here() = std::make_shared<Mailbox>();
        const auto* application = QCoreApplication::instance();
        if (application && application->thread() == QThread::currentThread()) main_ = Here();
    }
    static bool IsDeclared() { return Here() != nullptr; }

    /// From now on a failure in work posted to this thread goes to `report`, and the thread goes on with its next
    /// event. Without this the exception leaves the event loop, which ends the program.
    static void ReportFailures(std::function<void(std::exception_ptr)> report) {
        Here()->reportFailure = std::move(report);
    }
    static bool ReportsFailures() { return Here() && Here()->reportFailure; }

    static Home Current() { return Home(Here()); }

    /// The thread of the application object, which owns the state of the application. It declares itself before any
    /// other thread asks for it.
    static Home Main() {
        Q_ASSERT_X(main_, "Async::Home", "the main thread has not declared itself");
        return Home(main_);
    }
    /// Whether the caller runs on the main thread.
    static bool IsMain() { return main_ && main_ == Here(); }

    /// Ends a thread: runs its events until every coroutine that began here is over, at most for `limit`, and returns
    /// the names of those that still wait and will never continue. Call it first, while all that they use still exists.
    static std::vector<std::string> Leave(std::chrono::milliseconds limit) {
        const auto mailbox = Here();
        const auto close = [&](bool isLate) {
            std::scoped_lock lock(mailbox->mutex);
            return mailbox->isClosed = isLate || !mailbox->pending;
        };
        // Delete these first, so that no event reaches an object whose dependencies are gone already.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QTimer wake;
        wake.start(5);
        for (const QDeadlineTimer deadline(limit); !close(deadline.hasExpired());) {
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
            // Without `exec`, Qt does not delete these objects, and their end cancels their coroutines.
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
        QCoreApplication::sendPostedEvents(mailbox.get());  // events that were posted just before the mailbox closed
        Here().reset();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);

        std::vector<std::string> hanging;
        std::scoped_lock lock(mailbox->mutex);
        for (const PendingWork* entry = mailbox->pending; entry; entry = entry->next) hanging.push_back(entry->Name());
        return hanging;
    }

    /// For tests: runs events of this thread and work of the pool until only waiting coroutines are left.
    static void Settle() {
        std::size_t before = 0;
        do {
            before = Here()->events;
            QCoreApplication::processEvents();
        } while (!QThreadPool::globalInstance()->waitForDone(100) || !DiskPool()->waitForDone(100) ||
                 Here()->events != before);
    }

    /// Resumes at once when the caller is on this thread already. Thousands of tasks that end one after the other would
    /// fill the stack, so now and then one continues in an event of its own.
    void Resume(std::coroutine_handle<> coroutine) const {
        static thread_local int depth = 0;
        if (!IsHere() || depth == 100) {
            Post([coroutine] { coroutine.resume(); });
            return;
        }
        ++depth;
        coroutine.resume();
        --depth;
    }

    /// Queues `work` on this home, also when the caller is already there. False when its thread has left.
    template <class Work>
    bool Post(Work work) const {
        if (!mailbox_) {
            QThreadPool::globalInstance()->start(std::move(work));
            return true;
        }
        const auto entry = Admit(mailbox_);  // also keeps the thread until Qt has finished posting
        if (!entry) return false;
        ++entry->mailbox->events;
        auto run = [entry, work = std::move(work)]() mutable { entry->mailbox->Run(work); };
        return QMetaObject::invokeMethod(entry->mailbox.get(), std::move(run), Qt::QueuedConnection);
    }

    /// Does `work` now when the caller is there already, else posts it. False when no event loop runs there, or no
    /// longer.
    template <class Work>
    bool Run(Work work) const {
        if (!mailbox_) return false;
        if (!IsHere() || isClearing) return Post(std::move(work));
        work();
        return true;
    }

    bool IsHere() const { return mailbox_ == Here(); }

    /// Lists a coroutine as pending work of this thread until the result is released.
    static std::shared_ptr<void> Enter(std::source_location coroutine) { return Admit(Here(), coroutine); }

    /// Destroys a finished coroutine. The coroutines that await it have not continued yet, and objects that are
    /// destroyed with it might wait for them in turn, so the end of such objects is posted (see `Run`).
    static void Clear(std::coroutine_handle<> finished) {
        const bool outer = std::exchange(isClearing, true);
        finished.destroy();
        isClearing = outer;
    }

private:
    explicit Home(std::shared_ptr<Mailbox> mailbox) : mailbox_(std::move(mailbox)) {}

    static std::shared_ptr<PendingWork> Admit(const std::shared_ptr<Mailbox>& mailbox,
                                              std::source_location code = std::source_location::current()) {
        if (!mailbox) return nullptr;
        std::scoped_lock lock(mailbox->mutex);
        return mailbox->isClosed ? nullptr : std::make_shared<PendingWork>(mailbox, code);
    }

    static std::shared_ptr<Mailbox>& Here() {
        static thread_local std::shared_ptr<Mailbox> mailbox;
        return mailbox;
    }

    static inline thread_local bool isClearing = false;
    static inline std::shared_ptr<Mailbox> main_;
    std::shared_ptr<Mailbox> mailbox_;  // null for the thread pool
};

}  // namespace Async
