#include "ScreenSaver.h"

#include <Async/Cancellation.h>

#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

namespace Platform {

namespace {

QDBusMessage ScreenSaverCall(const char* method) {
    const QString service = QStringLiteral("org.freedesktop.ScreenSaver");
    return QDBusMessage::createMethodCall(service, "/org/freedesktop/ScreenSaver", service, method);
}

}  // namespace

Async::Task<> KeepDisplayOnAsync(QString reason, Async::Task<> end) {
    const auto connect = [] { return QDBusConnection::sessionBus(); };  // waits for the bus
    const QDBusConnection bus = co_await Async::RunInBackground(connect);
    if (!bus.isConnected()) throw std::runtime_error(bus.lastError().message().toStdString());  // no call would end
    const QDBusMessage wish = ScreenSaverCall("Inhibit") << QStringLiteral("Tavu") << reason;
    QDBusPendingCallWatcher inhibit(bus.asyncCall(wish, 5000));
    co_await Async::Emitted(&inhibit, &QDBusPendingCallWatcher::finished);
    const QDBusPendingReply<uint> cookie = inhibit;
    if (cookie.isError()) throw std::runtime_error(cookie.error().message().toStdString());

    co_await end;
    bus.send(ScreenSaverCall("UnInhibit") << cookie.value());
}

}  // namespace Platform
