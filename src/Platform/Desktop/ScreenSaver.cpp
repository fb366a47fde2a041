#include "ScreenSaver.h"

#include "Portal.h"

#include <Async/Cancellation.h>

#include <QDBusConnection>
#include <QDBusObjectPath>
#include <QDBusPendingCallWatcher>

namespace Platform {

namespace {

QDBusMessage ScreenSaverCall(const char* method) {
    const QString service = QStringLiteral("org.freedesktop.ScreenSaver");
    return QDBusMessage::createMethodCall(service, "/org/freedesktop/ScreenSaver", service, method);
}

Async::Task<QDBusMessage> CallAsync(QDBusConnection bus, QDBusMessage call) {
    QDBusPendingCallWatcher answer(bus.asyncCall(call, 5000));
    co_await Async::Emitted(&answer, &QDBusPendingCallWatcher::finished);
    co_return answer.reply();
}

/// Returns the message that ends the inhibition.
Async::Task<QDBusMessage> InhibitAsync(QDBusConnection bus, QString reason) {
    const QDBusMessage cookie = co_await CallAsync(bus, ScreenSaverCall("Inhibit") << QStringLiteral("Tavu") << reason);
    if (cookie.type() == QDBusMessage::ReplyMessage)
        co_return ScreenSaverCall("UnInhibit") << cookie.arguments().value(0);

    constexpr uint idleness = 8;
    const QString portal = QStringLiteral("org.freedesktop.portal.");
    const QDBusMessage handle =
        co_await CallAsync(bus, QDBusMessage::createMethodCall(PortalService, PortalPath, portal + "Inhibit", "Inhibit")
                                    << QString() << idleness << QVariantMap{{"reason", reason}});
    if (handle.type() != QDBusMessage::ReplyMessage) throw std::runtime_error(cookie.errorMessage().toStdString());
    const QString path = handle.arguments().value(0).value<QDBusObjectPath>().path();
    co_return QDBusMessage::createMethodCall(PortalService, path, portal + "Request", "Close");
}

}  // namespace

Async::Task<> KeepDisplayOnAsync(QString reason, Async::Task<> end) {
    const auto byWindow = keepDisplayOnByWindow ? keepDisplayOnByWindow() : nullptr;
    const auto connect = [] { return QDBusConnection::sessionBus(); };  // waits for the bus
    const QDBusConnection bus = co_await Async::RunInBackground(connect);
    std::optional<QDBusMessage> release;
    try {
        if (!bus.isConnected()) throw std::runtime_error(bus.lastError().message().toStdString());  // no call would end
        release = co_await InhibitAsync(bus, reason);
    } catch (const std::runtime_error&) {
        if (!byWindow) throw;
    }
    co_await end;
    if (release) bus.send(*release);
}

}  // namespace Platform
