#pragma once

#include <QString>

/// Asks those who have used Tavu for a while to rate it, where the installation names a page for that. Main thread
/// only.
namespace Tavu::RateReminderHelper {

/// Counts a start, but for those that a link or a notification was the reason for.
void CountLaunch(const QString& arguments);

/// To be called when something was played well. Asks when that is over, if it is time.
void ShowReminder();

}  // namespace Tavu::RateReminderHelper
