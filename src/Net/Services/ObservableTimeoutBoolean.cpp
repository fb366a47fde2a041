#include "ObservableTimeoutBoolean.h"

#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace TavuNet {

void ObservableTimeoutBoolean::SetValue(bool value) {
    if (value == value_) return;
    value_ = value;
    if (value) {
        limit_.emplace(timeout_, clock_);
        LogExceptionIfFaulted(TurnOffAsync(turnOff_.Begin()));
    } else {
        limit_.reset();
        turnOff_.End();
    }
    emit valueChanged(value);
}

std::chrono::milliseconds ObservableTimeoutBoolean::Remaining() const {
    return limit_ ? limit_->Remaining() : std::chrono::milliseconds::zero();
}

Async::Task<> ObservableTimeoutBoolean::TurnOffAsync(std::stop_token token) {
    co_await clock_.DelayAsync(timeout_, token);
    SetValue(false);
}

}  // namespace TavuNet
