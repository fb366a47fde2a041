#include "Battery.h"

#include <Async/Cancellation.h>

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>

namespace Platform {

namespace {

const QString powerService = QStringLiteral("org.freedesktop.UPower");
const QString allBatteries = QStringLiteral("/org/freedesktop/UPower/devices/DisplayDevice");
const QString propertiesInterface = QStringLiteral("org.freedesktop.DBus.Properties");

BatteryReport::Status ToStatus(uint state) {
    switch (state) {
        case 1: return BatteryReport::Status::Charging;
        case 2:  // discharging
        case 3:  // empty
        case 6:  // will discharge soon
            return BatteryReport::Status::Discharging;
        default: return BatteryReport::Status::Idle;
    }
}

}  // namespace

Battery::Battery() {
    const auto follow = [this] {
        if (!Token().stop_requested()) static_cast<void>(FollowAsync(Token()));
    };
    QMetaObject::invokeMethod(this, follow, Qt::QueuedConnection);  // coroutines need a finished constructor
}

std::optional<BatteryReport> Battery::Report() const {
    if (properties_.isEmpty()) return {};
    if (!properties_.value("IsPresent").toBool()) return BatteryReport();
    return BatteryReport{ToStatus(properties_.value("State").toUInt()), properties_.value("Percentage").toDouble()};
}

Async::Task<> Battery::FollowAsync(std::stop_token token) {
    // Waits for the bus.
    QDBusConnection bus = co_await Async::RunInBackground([] { return QDBusConnection::systemBus(); });
    // No sender's name, since Qt would block until the bus has resolved it.
    bus.connect({}, allBatteries, propertiesInterface, "PropertiesChanged", this,
                SLOT(OnPropertiesChanged(QString, QVariantMap)));
    if (!bus.isConnected()) {
        asked_.Set();
        co_return;
    }
    QDBusMessage question = QDBusMessage::createMethodCall(powerService, allBatteries, propertiesInterface, "GetAll");
    question.setAutoStartService(false);
    question << powerService + ".Device";
    QDBusPendingCallWatcher answer(bus.asyncCall(question, 5000));
    co_await Async::Emitted(&answer, &QDBusPendingCallWatcher::finished, token);
    OnPropertiesChanged({}, qdbus_cast<QVariantMap>(answer.reply().arguments().value(0)));
    asked_.Set();
}

bool Battery::IsDischargingAndLow() const {
    const auto report = Report();
    return report && report->status == BatteryReport::Status::Discharging && report->percentage.value_or(100) < 20;
}

void Battery::OnPropertiesChanged(const QString&, const QVariantMap& changed) {
    properties_.insert(changed);
    emit reportUpdated();
}

}  // namespace Platform
