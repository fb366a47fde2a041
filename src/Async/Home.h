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

/// Where an awaiting coroutine continues. A thread that runs an event loop calls `Home::Declare` once; a coroutine that
/// awaits there continues there. All other threads are one home, the thread pool. What still waits when its thread ends
/// never continues: a service thread awaits its tasks before it quits.
class Home {
    struct Desk;

    /// Whom a thread waits for before it leaves: a coroutine that began there or moved there, or an event on its way.
    /// It stands on the desk's list, and is made under the desk's mutex.
    struct Guest {
        Guest(std::shared_ptr<Desk> at, std::source_location code)
            : desk(std::move(at)), code(code), next(desk->guests) {
            if (next) next->previous = this;
            desk->guests = this;
        }
        ~Guest() {
            std::scoped_lock lock(desk->mutex);
            (previous ? previous->next : desk->guests) = next;
            if (next) next->previous = previous;
        }

        std::string Name() const {
            return std::string(code.file_name()) + ":" + std::to_string(code.line()) + " " + code.function_name();
        }

        const std::shared_ptr<Desk> desk;
        const std::source_location code;
        Guest* previous = nullptr;
        Guest* next;
    };

    /// What a thread is reached by.
    struct Desk : QObject {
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
        Guest* guests = nullptr;
        bool isClosed = false;
    };

public:
    Home() = default;  ///< the thread pool

    static void Declare() {
        Here() = std::make_shared<Desk>();
        const auto* application = QCoreApplication::instance();
        if (application && application->thread() == QThread::currentThread()) main_ = Here();
    }
    static bool IsDeclared() { return Here() != nullptr; }

    /// From now on a failure in work posted to this thread goes to `report`, and the thread goes on with its next
    /// event. Without this it leaves the event loop, which ends the program.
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
    /// Whether the caller is there.
    static bool IsMain() { return main_ && main_ == Here(); }

    /// The end of a thread: runs its events until every coroutine that began here is over, at most for `limit`, and
    /// names those that are not: nobody ends their wait. What they use must still be there, so this comes first.
    static std::vector<std::string> Leave(std::chrono::milliseconds limit) {
        const auto desk = Here();
        const auto close = [&](bool isLate) {
            std::scoped_lock lock(desk->mutex);
            return desk->isClosed = isLate || !desk->guests;
        };
        // First, so that no event finds an object that was let go without those that it used.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QTimer wake;
        wake.start(5);
        for (const QDeadlineTimer deadline(limit); !close(deadline.hasExpired());) {
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
            // Outside of `exec` nobody else does, and objects that go end the coroutines of their members.
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
        QCoreApplication::sendPostedEvents(desk.get());  // who came just before the end
        Here().reset();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);

        std::vector<std::string> hanging;
        std::scoped_lock lock(desk->mutex);
        for (const Guest* guest = desk->guests; guest; guest = guest->next) hanging.push_back(guest->Name());
        return hanging;
    }

    /// For tests: runs events of this thread and work of the pool until nothing is left but waits.
    static void Settle() {
        std::size_t before = 0;
        do {
            before = Here()->events;
            QCoreApplication::processEvents();
        } while (!QThreadPool::globalInstance()->waitForDone(100) || Here()->events != before);
    }

    /// At once when the caller is there already. Thousands of tasks that end one after the other would fill the stack,
    /// so now and then one goes on in an event of its own.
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
        if (!desk_) {
            QThreadPool::globalInstance()->start(std::move(work));
            return true;
        }
        const auto guest = Admit(desk_);  // also keeps the thread until Qt has finished posting
        if (!guest) return false;
        ++guest->desk->events;
        auto run = [guest, work = std::move(work)]() mutable { guest->desk->Run(work); };
        return QMetaObject::invokeMethod(guest->desk.get(), std::move(run), Qt::QueuedConnection);
    }

    /// Does `work` now when the caller is there already, else posts it. False when no event loop runs there (any more).
    template <class Work>
    bool Run(Work work) const {
        if (!desk_) return false;
        if (!IsHere() || isClearing) return Post(std::move(work));
        work();
        return true;
    }

    bool IsHere() const { return desk_ == Here(); }

    /// Lists a coroutine that is here from now on, until it lets go of the answer.
    static std::shared_ptr<void> Enter(std::source_location coroutine) { return Admit(Here(), coroutine); }

    /// Clears away a finished coroutine. Whoever awaits it still waits, so objects that go with it, and could wait for
    /// him in turn, do so later (see `Run`).
    static void Clear(std::coroutine_handle<> finished) {
        const bool outer = std::exchange(isClearing, true);
        finished.destroy();
        isClearing = outer;
    }

private:
    explicit Home(std::shared_ptr<Desk> desk) : desk_(std::move(desk)) {}

    static std::shared_ptr<Guest> Admit(const std::shared_ptr<Desk>& desk,
                                        std::source_location code = std::source_location::current()) {
        if (!desk) return nullptr;
        std::scoped_lock lock(desk->mutex);
        return desk->isClosed ? nullptr : std::make_shared<Guest>(desk, code);
    }

    static std::shared_ptr<Desk>& Here() {
        static thread_local std::shared_ptr<Desk> desk;
        return desk;
    }

    static inline thread_local bool isClearing = false;
    static inline std::shared_ptr<Desk> main_;
    std::shared_ptr<Desk> desk_;  // none is the pool
};

}  // namespace Async
