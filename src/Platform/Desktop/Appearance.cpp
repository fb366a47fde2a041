#include "Appearance.h"

#include "Portal.h"

#include <Async/Cancellation.h>

#include <QDBusArgument>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

namespace Platform {

namespace {

using Settings = QMap<QString, QVariantMap>;

const QString settingsInterface = QStringLiteral("org.freedesktop.portal.Settings");

// The group that all desktops have in common, and for what it lacks, the groups that most of them have adopted.
const QString common = QStringLiteral("org.freedesktop.appearance");
const QString interface = QStringLiteral("org.gnome.desktop.interface");
const QString accessibility = QStringLiteral("org.gnome.desktop.a11y.interface");

Appearance::Preferences ToPreferences(const Settings& settings) {
    const double textScale = settings[interface].value("text-scaling-factor", 1.0).toDouble();
    return {
        .textScale = textScale > 0 ? std::clamp(textScale, 0.5, 3.0) : 1,
        .reducedMotion = settings[common].value("reduced-motion").toUInt() == 1 ||
                         !settings[interface].value("enable-animations", true).toBool(),
        .highContrast =
            settings[common].value("contrast").toUInt() == 1 || settings[accessibility].value("high-contrast").toBool(),
    };
}

}  // namespace

Appearance::Appearance() {
    const auto follow = [this] {
        if (!Token().stop_requested()) static_cast<void>(FollowAsync(Token()));
    };
    QMetaObject::invokeMethod(this, follow, Qt::QueuedConnection);  // coroutines need a finished constructor
}

Async::Task<> Appearance::FollowAsync(std::stop_token token) {
    bus_ = co_await Async::RunInBackground([] { return QDBusConnection::sessionBus(); });  // waits for the bus
    // No sender's name, since Qt would block until the bus has resolved it.
    bus_.connect({}, PortalPath, settingsInterface, "SettingChanged", this, SLOT(Read()));
    co_await ReadAsync(token);
}

Async::Task<> Appearance::ReadAsync(std::stop_token token) {
    QDBusMessage question = QDBusMessage::createMethodCall(PortalService, PortalPath, settingsInterface, "ReadAll");
    question << QStringList{common, interface, accessibility};
    QDBusPendingCallWatcher answer(bus_.asyncCall(question));
    co_await Async::Emitted(&answer, &QDBusPendingCallWatcher::finished, token);
    if (answer.isError()) co_return;
    const Preferences preferences = ToPreferences(qdbus_cast<Settings>(answer.reply().arguments().value(0)));
    if (std::exchange(present_, preferences) != preferences) emit changed(QPrivateSignal());
}

void Appearance::Read() { static_cast<void>(ReadAsync(Token())); }

}  // namespace Platform
