#pragma once

#include <Async/Task.h>

#include <QString>

#include <functional>

namespace Platform {

/// Keeps the display on until `end` is over; `reason` is what the desktop shows to the user. Fails when there is nobody
/// to ask. Main thread.
Async::Task<> KeepDisplayOnAsync(QString reason, Async::Task<> end);

/// Keeps the display on by the means of the window system, as long as the caller keeps what this returns; null when it
/// has none. Many desktops offer no other way, and a portal answers even where nobody listens to it. Set by the window.
inline std::function<std::shared_ptr<const void>()> keepDisplayOnByWindow;

}  // namespace Platform
