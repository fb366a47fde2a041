#pragma once

#include "TimeoutHelper.h"

#include <Async/Scope.h>

#include <QObject>

namespace TavuNet {

/// A switch that turns itself off after a fixed time. Lives on one thread; `Value` may be asked on any.
class ObservableTimeoutBoolean : public QObject, public Async::Object {
    Q_OBJECT
    Q_PROPERTY(bool value READ Value WRITE SetValue NOTIFY valueChanged)
public:
    ObservableTimeoutBoolean(std::chrono::milliseconds timeout, Async::Clock& clock)
        : timeout_(timeout), clock_(clock) {}

    bool Value() const { return value_; }
    /// Turning it on again does not extend the time.
    void SetValue(bool value);

    std::chrono::milliseconds Timeout() const { return timeout_; }
    /// Zero while off.
    std::chrono::milliseconds Remaining() const;

signals:
    void valueChanged(bool value);

private:
    Async::Task<> TurnOffAsync(std::stop_token token);

    const std::chrono::milliseconds timeout_;
    Async::Clock& clock_;
    std::atomic<bool> value_ = false;
    std::optional<TimeoutHelper> limit_;
    Async::Latest turnOff_{Token()};
};

}  // namespace TavuNet
