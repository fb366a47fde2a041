#pragma once

#include <QString>

#include <chrono>
#include <functional>
#include <stdexcept>

namespace Evening {

/// Thrown when a step of the evening fails. `what()` is what the step has waited for.
struct StepFailure : std::runtime_error {
    explicit StepFailure(const QString& what) : std::runtime_error(what.toStdString()) {}
};

/// Runs the event loop until `condition` holds. Gives up after a minute, which a busy machine may need, and at once
/// when the evening has been ended or lasts too long.
void WaitFor(const QString& what, const std::function<bool()>& condition);
/// Lets every `WaitFor` give up, now and later.
void EndEvening();

}  // namespace Evening
