#pragma once

#include <QDBusConnection>
#include <QObject>
#include <QUrl>
#include <QVariantMap>

#include <optional>

namespace Platform {

/// One running program for each session: it owns a name on the session's bus, and every later start, by the user, a
/// link or a notification, reaches it there. Without a bus each start stands alone. Main thread.
///
///     Platform::SingleInstance instance;
///     if (!instance.IsFirst()) return instance.HandOver(arguments) ? 0 : 1;
class SingleInstance : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.Application")

public:
    /// Asks the bus, which takes some milliseconds. Comes before the window.
    SingleInstance();

    bool IsFirst() const { return isFirst_; }
    /// Gives what this start was for to the one that runs; false when it does not answer.
    bool HandOver(const QString& argument);

signals:
    /// Somebody started the program again: `argument` as on the command line, or a link.
    void launched(const QString& argument);

    // What the desktop calls.
public slots:
    Q_SCRIPTABLE void Activate(const QVariantMap& platformData);
    Q_SCRIPTABLE void Open(const QStringList& links, const QVariantMap& platformData);
    Q_SCRIPTABLE void ActivateAction(const QString& action, const QVariantList& parameters,
                                     const QVariantMap& platformData);

private:
    QDBusConnection bus_;
    bool isFirst_ = true;
};

}  // namespace Platform
