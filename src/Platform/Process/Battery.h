#pragma once

#include <Async/Completion.h>

#include <QObject>
#include <QVariantMap>

#include <optional>

namespace Platform {

/// The charge of this machine's batteries.
struct BatteryReport {
    enum class Status { NotPresent = 0, Discharging = 1, Idle = 2, Charging = 3 };

    Status status = Status::NotPresent;
    std::optional<double> percentage;  ///< none without a battery
};

/// Follows the batteries of the machine as if they were one, as reported by UPower. Made with `Async::Make`; main
/// thread.
class Battery : public QObject, public Async::Object {
    Q_OBJECT
public:
    Battery();

    /// None when UPower is missing, or has not answered yet.
    std::optional<BatteryReport> Report() const;
    /// Ends when UPower has answered, or there is none.
    Async::Task<> AskedAsync() const { return asked_.Awaited(); }
    /// Less than a fifth is left, and no power supply is connected.
    bool IsDischargingAndLow() const;

signals:
    void reportUpdated();

private:
    Async::Task<> FollowAsync(std::stop_token token);
    Q_SLOT void OnPropertiesChanged(const QString& interface, const QVariantMap& changed);

    QVariantMap properties_;
    const Async::Completion<> asked_;
};

}  // namespace Platform
