#include "Waiting.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>

namespace Evening {

using namespace std::chrono_literals;

namespace {

QDeadlineTimer eveningEnd(10min);

}  // namespace

void WaitFor(const QString& what, const std::function<bool()>& condition) {
    const QDeadlineTimer patience(1min);
    while (!condition()) {
        if (patience.hasExpired() || eveningEnd.hasExpired()) throw StepFailure(what);
        QCoreApplication::processEvents();
        QThread::msleep(20);
    }
}

void EndEvening() { eveningEnd = QDeadlineTimer(0); }

}  // namespace Evening
