#include "Notifications.h"

#include <Async/Cancellation.h>

#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

#include <stdexcept>

namespace Platform {

namespace {

const QString notificationService = QStringLiteral("org.freedesktop.Notifications");
const QString notificationPath = QStringLiteral("/org/freedesktop/Notifications");

QDBusMessage Call(const char* method) {
    return QDBusMessage::createMethodCall(notificationService, notificationPath, notificationService, method);
}

}  // namespace

Async::Task<bool> Notifications::ShowAsync(Notification notification, std::stop_token token) {
    if (!connection_) connection_ = ConnectAsync();
    co_await *connection_;
    QVariantMap hints{{"desktop-entry", "com.tavuapp.Tavu"}};
    if (!notification.imageFile.isEmpty()) hints["image-path"] = notification.imageFile;
    QDBusMessage wish = Call("Notify");
    // The text may come from a server, and the desktop reads markup in it.
    wish << "Tavu" << 0u << "" << notification.title << notification.text.toHtmlEscaped() << QStringList{"default", ""}
         << hints << -1;
    QDBusPendingCallWatcher answer(bus_.asyncCall(wish, 5000));
    co_await Async::Emitted(&answer, &QDBusPendingCallWatcher::finished, token);
    const QDBusPendingReply<uint> id = answer;
    if (id.isError()) throw std::runtime_error(id.error().message().toStdString());
    shown_.push_back(id.value());
    if (shown_.size() > MostShown) bus_.send(Call("CloseNotification") << shown_.takeFirst());
    while (!ends_.contains(id.value())) co_await Async::Emitted(this, &Notifications::ended, token);
    co_return ends_.take(id.value());
}

Async::Task<> Notifications::ConnectAsync() {
    bus_ = co_await Async::RunInBackground([] { return QDBusConnection::sessionBus(); });  // waits for the bus
    // Without the sender's name, since Qt would wait for the bus to find him.
    bus_.connect({}, notificationPath, notificationService, "ActionInvoked", this,
                 SLOT(OnActionInvoked(uint, QString)));
    bus_.connect({}, notificationPath, notificationService, "NotificationClosed", this,
                 SLOT(OnNotificationClosed(uint, uint)));
}

void Notifications::End(uint id, bool isActivated) {
    if (ends_.contains(id)) return;  // a click closes it, too
    ends_.insert(id, isActivated);
    emit ended();
}

}  // namespace Platform
