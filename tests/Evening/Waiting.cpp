#include "Waiting.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>

namespace Evening {

using namespace std::chrono_literals;

namespace {

QDeadlineTimer night(10min);

}  // namespace

void WaitFor(const QString& what, const std::function<bool()>& condition) {
    const QDeadlineTimer patience(1min);
    while (!condition()) {
        if (patience.hasExpired() || night.hasExpired()) throw Disappointment(what);
        QCoreApplication::processEvents();
        QThread::msleep(20);
    }
}

void EndEvening() { night = QDeadlineTimer(0); }

}  // namespace Evening
