#pragma once

#include <QDateTime>

#include <chrono>

/// Values in the form that media servers give and take.
namespace TavuNet {

/// "1" or "0".
inline QString ToTavuBoolean(bool value) { return value ? QStringLiteral("1") : QStringLiteral("0"); }

/// From whole milliseconds; zero for any other text.
inline std::chrono::milliseconds ToDuration(const QString& text) { return std::chrono::milliseconds(text.toInt()); }

/// From seconds since 1970. 0 means "never" and becomes the year 1, which is before every other time.
inline QDateTime Time_tToUtcDateTime(qint64 seconds) {
    return seconds ? QDateTime::fromSecsSinceEpoch(seconds, Qt::UTC) : QDateTime(QDate(1, 1, 1), QTime(0, 0), Qt::UTC);
}

}  // namespace TavuNet
