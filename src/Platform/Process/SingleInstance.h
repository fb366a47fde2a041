#pragma once

#include <QDBusConnection>
#include <QObject>
#include <QUrl>
#include <QVariantMap>

#include <optional>

namespace Platform {

/// Tells our other processes which user has unlocked the running application. The id is no secret.
class UnlockedUser : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "com.tavuapp.Tavu")

public:
    /// None when the application does not run, or nobody has unlocked it. Waits for the bus, so call it before the
    /// window opens.
    static std::optional<qint64> Ask();

    void Set(std::optional<qint64> id) { id_ = id; }

public slots:
    /// Negative for nobody.
    Q_SCRIPTABLE qlonglong Id() const { return id_.value_or(-1); }

private:
    std::optional<qint64> id_;
};

/// Allows one running application in each session: it owns a name on the session bus, and every later start, by the
/// user, a link or a notification, reaches it there. Without a bus each start runs on its own. A small program beside
/// the application has a name of its own. Main thread.
///
///     Platform::SingleInstance instance;
///     if (!instance.IsFirst()) return instance.HandOver(arguments) ? 0 : 1;
class SingleInstance : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.Application")

public:
    /// Asks the bus, which takes some milliseconds. To be made before the window.
    explicit SingleInstance(const QString& name = "com.tavuapp.Tavu");
    ~SingleInstance() override;

    bool IsFirst() const { return isFirst_; }
    /// Passes the argument of this start to the running application; false when that does not answer.
    bool HandOver(const QString& argument);
    /// For a start that goes on although another instance was running: takes over the name as soon as that one has
    /// ended.
    void Succeed();
    UnlockedUser& User() { return user_; }

signals:
    /// The application was started again: `argument` is as on the command line, or a link.
    void launched(const QString& argument);

    // Called by the desktop.
public slots:
    Q_SCRIPTABLE void Activate(const QVariantMap& platformData);
    Q_SCRIPTABLE void Open(const QStringList& links, const QVariantMap& platformData);
    Q_SCRIPTABLE void ActivateAction(const QString& action, const QVariantList& parameters,
                                     const QVariantMap& platformData);

private:
    QDBusMessage AskBus(const char* method) const;

    const QString name_;
    const QString path_;
    QDBusConnection bus_;
    UnlockedUser user_;
    QString slowInstance_;  ///< bus name of an instance that did not answer in time; empty when there was none
    bool isFirst_ = true;
};

}  // namespace Platform
