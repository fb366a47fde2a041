#pragma once

#include <QString>

/// Asks people who have used Tavu for a while to rate it, if the installation names a page for ratings. Main thread
/// only.
namespace Tavu::RateReminderHelper {

/// Counts a start, unless it was for a link or a notification.
void CountLaunch(const QString& arguments);

/// Call this when something was played without errors. Asks a moment later, if it is time.
void ShowReminder();

}  // namespace Tavu::RateReminderHelper
