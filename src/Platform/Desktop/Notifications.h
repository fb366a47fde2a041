#pragma once

#include <Async/Task.h>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QHash>
#include <QObject>
#include <QSet>

namespace Platform {

struct Notification {
    QString title;
    QString text;
    QString imageFile;  ///< empty for none
};

/// Desktop notifications, for when the user is not looking at our window. Made with `Async::Make`; main thread.
class Notifications : public QObject, public Async::Object {
    Q_OBJECT
public:
    /// A new notification closes the oldest: other devices in the network can cause more than anybody would read.
    static constexpr qsizetype MostShown = 10;

    /// Ends when the notification is closed: true when the user clicked it. Withdraws it when `token` stops, since
    /// nobody would handle a click any more. Fails when the desktop has no notification service.
    Async::Task<bool> ShowAsync(Notification notification, std::stop_token token);

signals:
    void ended();

private:
    Async::Task<> ConnectAsync();
    Async::Task<uint> AskAsync(QDBusMessage message, std::stop_token token);
    Q_SLOT void OnActionInvoked(uint id, const QString&) { End(id, true); }
    Q_SLOT void OnNotificationClosed(uint id, uint) { End(id, false); }
    void End(uint id, bool isActivated);

    std::optional<Async::Task<>> connection_;
    QDBusConnection bus_{QString()};
    QList<uint> shown_;  ///< the latest; some may be closed already
    int asked_ = 0;      ///< requests without an id yet, although their notifications may be closed already
    QSet<uint> open_;
    QHash<uint, bool> ends_;  ///< whether they were clicked, by id
};

}  // namespace Platform
