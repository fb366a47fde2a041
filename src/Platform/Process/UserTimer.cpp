#include "UserTimer.h"

#include <Async/Cancellation.h>
#include <Async/Lock.h>
#include <Platform/Storage/WholeFile.h>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDir>
#include <QStandardPaths>

namespace Platform {

namespace {

QString UnitFolder() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/systemd/user/";
}

/// Units outlive a program that is uninstalled. The condition makes them do nothing then, instead of failing again and
/// again.
void WriteUnits(const UserTimer& timer) {
    const QString program = QString(timer.program).replace('%', "%%");
    const QString service = QStringLiteral(
                                "[Unit]\n"
                                "Description=%1\n"
                                "ConditionFileIsExecutable=%2\n"
                                "\n"
                                "[Service]\n"
                                "ExecStart=\"%2\"\n"
                                "Nice=10\n")
                                .arg(timer.description, program);
    const QString time = QStringLiteral(
                             "[Unit]\n"
                             "Description=%1\n"
                             "\n"
                             "[Timer]\n"
                             "OnActiveSec=%2min\n"
                             "OnUnitInactiveSec=%2min\n"
                             "\n"
                             "[Install]\n"
                             "WantedBy=timers.target\n")
                             .arg(timer.description)
                             .arg(timer.pause.count());
    QDir().mkpath(UnitFolder());
    WriteWholeFile(UnitFolder() + timer.name + ".service", service.toUtf8());
    WriteWholeFile(UnitFolder() + timer.name + ".timer", time.toUtf8());
}

void RemoveUnits(const QString& name) {
    for (const char* kind : {".service", ".timer"}) QFile::remove(UnitFolder() + name + kind);
}

/// Makes changes run one after the other: a user who switches on and off quickly gets the last choice.
Async::Task<Async::Lock::Turn> TakeTurnAsync() {
    static Async::Lock turns;
    return turns.Obtain();
}

/// False when systemd does not answer, or reports an error.
Async::Task<bool> AskSystemd(QString method, QVariantList arguments) {
    const auto connect = [] { return QDBusConnection::sessionBus(); };  // waits for the bus
    const QDBusConnection bus = co_await Async::RunInBackground(connect);
    if (!bus.isConnected()) co_return false;  // no call would end
    const QString service = QStringLiteral("org.freedesktop.systemd1");
    QDBusMessage call =
        QDBusMessage::createMethodCall(service, "/org/freedesktop/systemd1", service + ".Manager", method);
    call.setAutoStartService(false);
    call.setArguments(arguments);
    QDBusPendingCallWatcher answer(bus.asyncCall(call, 10'000));
    co_await Async::Emitted(&answer, &QDBusPendingCallWatcher::finished);
    co_return !answer.isError();
}

Async::Task<bool> Start(UserTimer timer) {
    const auto turn = co_await TakeTurnAsync();
    if (!co_await AskSystemd("GetDefaultTarget", {})) co_return false;  // leaves no files where no systemd reads them
    const QString unit = timer.name + ".timer";
    bool isStarted = false;
    try {
        co_await Async::RunInBackground([timer] { WriteUnits(timer); });
        isStarted = co_await AskSystemd("EnableUnitFiles", {QStringList(unit), false, true}) &&
                    co_await AskSystemd("Reload", {}) && co_await AskSystemd("StartUnit", {unit, "replace"});
    } catch (const std::runtime_error&) {  // the units could not be written
    }
    if (!isStarted) co_await Async::RunInBackground([timer] { RemoveUnits(timer.name); });
    co_return isStarted;
}

Async::Task<> Stop(QString name) {
    const auto turn = co_await TakeTurnAsync();
    const QString unit = name + ".timer";
    const bool isThere = co_await Async::RunInBackground([unit] { return QFile::exists(UnitFolder() + unit); });
    if (!isThere) co_return;
    co_await AskSystemd("StopUnit", {unit, "replace"});
    co_await AskSystemd("DisableUnitFiles", {QStringList(unit), false});
    co_await Async::RunInBackground([name] { RemoveUnits(name); });
    co_await AskSystemd("Reload", {});
}

}  // namespace

Async::Task<bool> UserTimer::StartAsync() const { return Start(*this); }
Async::Task<> UserTimer::StopAsync() const { return Stop(name); }

}  // namespace Platform
