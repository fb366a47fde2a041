#include "Process.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QSocketNotifier>
#include <QStandardPaths>

#include <csignal>
#include <ctime>

#include <fcntl.h>
#include <unistd.h>

namespace Platform {

std::chrono::milliseconds TimeSinceStart() {
    QFile file(QStringLiteral("/proc/self/stat"));
    if (!file.open(QIODevice::ReadOnly)) return {};
    const QByteArray stat = file.readAll();
    // The name in brackets may hold blanks; the start is the twentieth field behind it, in ticks since the boot.
    const QByteArrayList fields = stat.mid(stat.lastIndexOf(')') + 2).split(' ');
    const std::chrono::milliseconds started(fields.value(19).toLongLong() * 1000 / sysconf(_SC_CLK_TCK));
    timespec now{};
    clock_gettime(CLOCK_BOOTTIME, &now);
    return std::chrono::seconds(now.tv_sec) + std::chrono::milliseconds(now.tv_nsec / 1'000'000) - started;
}

QString FindProgram(const QString& name) {
    const QString folder = QCoreApplication::applicationDirPath();
    const QString found =
        QStandardPaths::findExecutable(name, {folder, folder + "/../libexec/tavu", folder + "/../../bin"});
    return found.isEmpty() ? QStandardPaths::findExecutable(name) : QDir::cleanPath(found);
}

bool OpenApplication(const QString& argument) {
    QProcess application;
    application.setProgram(FindProgram("tavu"));
    if (!argument.isEmpty()) application.setArguments({argument});
    application.setStandardOutputFile(QProcess::nullDevice());
    application.setStandardErrorFile(QProcess::nullDevice());
    return application.startDetached();
}

namespace {

int signalPipe[2];  // a pipe, since little else may be done in a signal handler

void PassOn(int) {
    const int error = errno;
    [[maybe_unused]] const auto written = write(signalPipe[1], "", 1);
    errno = error;
}

}  // namespace

void FollowTerminationSignals(std::function<void()> end) {
    if (pipe2(signalPipe, O_CLOEXEC | O_NONBLOCK) != 0) return;
    auto* notifier = new QSocketNotifier(signalPipe[0], QSocketNotifier::Read, QCoreApplication::instance());
    QObject::connect(notifier, &QSocketNotifier::activated, [notifier, end = std::move(end)] {
        notifier->setEnabled(false);
        end();
    });
    struct sigaction action{};
    action.sa_handler = PassOn;
    action.sa_flags = SA_RESTART | SA_RESETHAND;  // a second signal ends the process at once
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) sigaction(signal, &action, nullptr);
}

}  // namespace Platform
