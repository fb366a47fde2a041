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

/// What we tell the user beside the other programs' news, for when he does not look at our window. Made with
/// `Async::Make`; main thread.
class Notifications : public QObject, public Async::Object {
    Q_OBJECT
public:
    /// The newest push the oldest out: others in the network can give us more to tell than anybody would read.
    static constexpr qsizetype MostShown = 10;

    /// Ends when it is gone: true when the user clicked it. Withdraws it when `token` stops, since nobody would hear of
    /// a click any more. Fails when the desktop has nobody who shows notifications.
    Async::Task<bool> ShowAsync(Notification notification, std::stop_token token);

signals:
    void ended();

private:
    Async::Task<> ConnectAsync();
    Async::Task<uint> AskAsync(QDBusMessage wish, std::stop_token token);
    Q_SLOT void OnActionInvoked(uint id, const QString&) { End(id, true); }
    Q_SLOT void OnNotificationClosed(uint id, uint) { End(id, false); }
    void End(uint id, bool isActivated);

    std::optional<Async::Task<>> connection_;
    QDBusConnection bus_{QString()};
    QList<uint> shown_;  ///< the latest, and maybe gone already
    int asked_ = 0;      ///< whose numbers we don't know yet, though their ends may have come
    QSet<uint> open_;
    QHash<uint, bool> ends_;  ///< whether they were clicked
};

}  // namespace Platform
