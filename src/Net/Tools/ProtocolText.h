#pragma once

#include <QDateTime>

#include <charconv>
#include <chrono>
#include <cmath>
#include <optional>
#include <stdexcept>
#include <string_view>

/// Values in the form that media servers give and take.
namespace TavuNet {

/// "1" or "0".
inline QString ToTavuBoolean(bool value) { return value ? QStringLiteral("1") : QStringLiteral("0"); }

/// Nothing is "0"; any other text is an error.
inline bool FromTavuBoolean(std::string_view value) {
    if (value == "1") return true;
    if (value.empty() || value == "0") return false;
    throw std::out_of_range("value: neither 1 nor 0");
}

/// A whole text as a number, whatever language the desktop speaks; white space around it and a sign do no harm.
template <class Number>
std::optional<Number> ParseNumber(std::string_view text) {
    QByteArrayView digits = QByteArrayView(text).trimmed();
    if (digits.startsWith('+')) digits = digits.sliced(1);
    Number number{};
    const auto [end, error] = std::from_chars(digits.begin(), digits.end(), number);
    if (error != std::errc() || end != digits.end()) return std::nullopt;
    if constexpr (std::is_floating_point_v<Number>)
        if (!std::isfinite(number)) return std::nullopt;
    return number;
}

/// From seconds since 1970. 0 means "never" and becomes the year 1, which is before every other time.
inline QDateTime Time_tToUtcDateTime(qint64 seconds) {
    return seconds ? QDateTime::fromSecsSinceEpoch(seconds, Qt::UTC) : QDateTime(QDate(1, 1, 1), QTime(0, 0), Qt::UTC);
}

}  // namespace TavuNet
