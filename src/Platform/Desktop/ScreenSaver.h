#pragma once

#include <Async/Task.h>

#include <QString>

#include <functional>

namespace Platform {

/// Keeps the display on until `end` is over; `reason` is what the desktop shows to the user. Fails when the desktop has
/// no service for this. Main thread.
Async::Task<> KeepDisplayOnAsync(QString reason, Async::Task<> end);

/// Keeps the display on through the window system, as long as the caller keeps the result; null when the window system
/// cannot. Many desktops offer no other way, and a portal accepts the request even where it has no effect. Set by the
/// window.
inline std::function<std::shared_ptr<const void>()> keepDisplayOnByWindow;

}  // namespace Platform
