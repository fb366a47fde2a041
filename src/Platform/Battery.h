#pragma once

#include <Async/Task.h>

#include <QObject>
#include <QVariantMap>

#include <optional>

namespace Platform {

/// What the machine lives on.
struct BatteryReport {
    enum class Status { NotPresent = 0, Discharging = 1, Idle = 2, Charging = 3 };

    Status status = Status::NotPresent;
    std::optional<double> percentage;  ///< none without a battery
};

/// Follows the batteries of the machine as if they were one, as UPower has them. Made with `Async::Make`; main thread.
class Battery : public QObject, public Async::Object {
    Q_OBJECT
public:
    Battery();

    /// None while nobody can tell.
    std::optional<BatteryReport> Report() const;

private:
    Async::Task<> FollowAsync(std::stop_token token);
    Q_SLOT void OnPropertiesChanged(const QString& interface, const QVariantMap& changed);

    QVariantMap properties_;
};

}  // namespace Platform
