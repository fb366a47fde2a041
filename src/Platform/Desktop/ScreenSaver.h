#pragma once

#include <Async/Task.h>

#include <QString>

namespace Platform {

/// Asks the desktop to keep the display on until `end` is over; `reason` is what it shows to the user. Fails when there
/// is nobody to ask. Main thread.
Async::Task<> KeepDisplayOnAsync(QString reason, Async::Task<> end);

}  // namespace Platform
