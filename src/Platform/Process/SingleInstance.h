#pragma once

#include <QDBusConnection>
#include <QObject>
#include <QUrl>
#include <QVariantMap>

#include <optional>

namespace Platform {

/// What the running program tells other processes of ours: who may use it just now. It is no secret of his.
class UnlockedUser : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "com.tavuapp.Tavu")

public:
    /// None when the program does not run, or nobody has unlocked it. Waits for the bus, so it comes before the window.
    static std::optional<qint64> Ask();

    void Set(std::optional<qint64> id) { id_ = id; }

public slots:
    /// Below 0 for nobody.
    Q_SCRIPTABLE qlonglong Id() const { return id_.value_or(-1); }

private:
    std::optional<qint64> id_;
};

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
    ~SingleInstance() override;

    bool IsFirst() const { return isFirst_; }
    /// Gives what this start was for to the one that runs; false when it does not answer.
    bool HandOver(const QString& argument);
    /// For a start that goes on although another was there: later ones reach it as soon as that has gone.
    void Succeed();
    UnlockedUser& User() { return user_; }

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
    UnlockedUser user_;
    QString slowOne_;  ///< who had the name and did not answer in time, if anybody
    bool isFirst_ = true;
};

}  // namespace Platform
