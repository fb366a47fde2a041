#pragma once

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>
#include <QThreadPool>
#include <QTimer>

#include <chrono>
#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

namespace Async {

/// Where an awaiting coroutine continues. A thread that runs an event loop calls `Home::Declare` once;
/// a coroutine that awaits there continues there. Elsewhere (on a pool thread) it continues on
/// whichever thread finished the work. What still waits when its thread ends never continues: a service
/// thread awaits its tasks before it quits.
class Home {
    struct Desk : QObject {
        template <class Work>
        void Run(const Work& work) {
            if (!reportFailure) return work();
            try {
                work();
            } catch (...) {
                reportFailure(std::current_exception());
            }
        }

        std::function<void(std::exception_ptr)> reportFailure;
        std::mutex mutex;
        std::multiset<const char*> guests;  // coroutines that began on this thread, and events on their way to it
        bool isClosed = false;
    };

public:
    static void Declare() { Receiver() = std::make_shared<Desk>(); }
    static bool IsDeclared() { return Receiver() != nullptr; }

    /// From now on a failure in work posted to this thread goes to `report`, and the thread goes on with its next event.
    /// Without this it leaves the event loop, which ends the program.
    static void ReportFailures(std::function<void(std::exception_ptr)> report) {
        Receiver()->reportFailure = std::move(report);
    }
    static bool ReportsFailures() { return Receiver() && Receiver()->reportFailure; }

    static Home Current() {
        Home home;
        home.anchored_ = Receiver() != nullptr;
        home.receiver_ = Receiver();
        return home;
    }

    /// The end of a thread: runs its events until every coroutine that began here is over, at most for `limit`, and
    /// names those that are not: nobody ends their wait. What they use must still be there, so this comes first.
    static std::vector<std::string> Leave(std::chrono::milliseconds limit) {
        const auto desk = Receiver();
        const auto isEmpty = [&] {
            std::scoped_lock lock(desk->mutex);
            return desk->isClosed = desk->guests.empty();
        };
        QTimer wake;
        wake.start(5);
        for (const QDeadlineTimer deadline(limit); !isEmpty() && !deadline.hasExpired();)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        Receiver().reset();
        std::scoped_lock lock(desk->mutex);
        return {desk->guests.begin(), desk->guests.end()};
    }

    void Resume(std::coroutine_handle<> coroutine) const {
        if (!anchored_ || (Receiver() && receiver_.lock() == Receiver()))
            coroutine.resume();
        else
            Post([coroutine] { coroutine.resume(); });
    }

    /// Queues `work` on this home, also when the caller is already there. False when its thread has left.
    template <class Work>
    bool Post(Work work) const {
        if (!anchored_) {
            QThreadPool::globalInstance()->start(std::move(work));
            return true;
        }
        const auto guest = Admit(receiver_.lock(), "an event");
        if (!guest) return false;
        const auto desk = static_cast<Desk*>(guest.get());
        return QMetaObject::invokeMethod(desk, [desk, guest, work] { desk->Run(work); }, Qt::QueuedConnection);
    }

    /// Lists a coroutine that begins here until it lets go of the answer.
    static std::shared_ptr<void> Enter(const char* coroutine) { return Admit(Receiver(), coroutine); }

private:
    static std::shared_ptr<void> Admit(std::shared_ptr<Desk> desk, const char* name) {
        if (!desk) return nullptr;
        std::scoped_lock lock(desk->mutex);
        if (desk->isClosed) return nullptr;
        const auto leave = [desk, entry = desk->guests.insert(name)](void*) {
            std::scoped_lock lock(desk->mutex);
            desk->guests.erase(entry);
        };
        return {desk.get(), leave};
    }

    static std::shared_ptr<Desk>& Receiver() {
        static thread_local std::shared_ptr<Desk> receiver;
        return receiver;
    }

    std::weak_ptr<Desk> receiver_;
    bool anchored_ = false;
};

}  // namespace Async
