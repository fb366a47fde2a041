#include "Notifications.h"

#include <Async/Cancellation.h>

#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QScopeGuard>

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
    QDBusMessage message = Call("Notify");
    // The text may come from a server, and the desktop would interpret markup in it.
    message << "Tavu" << 0u << "" << notification.title << notification.text.toHtmlEscaped()
            << QStringList{"default", ""} << hints << -1;
    const uint id = co_await AskAsync(message, token);
    const auto forget = qScopeGuard([this, id] {
        if (!ends_.contains(id)) bus_.send(Call("CloseNotification") << id);
        open_.remove(id);
        ends_.remove(id);
    });
    shown_.push_back(id);
    if (shown_.size() > MostShown) bus_.send(Call("CloseNotification") << shown_.takeFirst());
    while (!ends_.contains(id)) co_await Async::Emitted(this, &Notifications::ended, token);
    co_return ends_.value(id);
}

/// Returns the id that the desktop gives to the notification.
Async::Task<uint> Notifications::AskAsync(QDBusMessage message, std::stop_token token) {
    ++asked_;
    const auto forget = qScopeGuard([this] {
        if (--asked_ == 0)
            ends_.removeIf([this](std::pair<const uint&, bool&> end) { return !open_.contains(end.first); });
    });
    QDBusPendingCallWatcher answer(bus_.asyncCall(message, 5000));
    co_await Async::Emitted(&answer, &QDBusPendingCallWatcher::finished, token);
    const QDBusPendingReply<uint> id = answer;
    if (id.isError()) throw std::runtime_error(id.error().message().toStdString());
    open_.insert(id.value());
    co_return id.value();
}

Async::Task<> Notifications::ConnectAsync() {
    bus_ = co_await Async::RunInBackground([] { return QDBusConnection::sessionBus(); });  // waits for the bus
    // No sender's name, since Qt would block until the bus has resolved it.
    bus_.connect({}, notificationPath, notificationService, "ActionInvoked", this,
                 SLOT(OnActionInvoked(uint, QString)));
    bus_.connect({}, notificationPath, notificationService, "NotificationClosed", this,
                 SLOT(OnNotificationClosed(uint, uint)));
}

void Notifications::End(uint id, bool isActivated) {
    // We also receive the signals of other programs' notifications, whose ids are used again when the desktop restarts.
    if (!asked_ && !open_.contains(id)) return;
    if (ends_.contains(id)) return;  // a click is followed by the signal that it was closed
    ends_.insert(id, isActivated);
    emit ended();
}

}  // namespace Platform
