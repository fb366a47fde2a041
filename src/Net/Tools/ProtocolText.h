#pragma once

#include <QDateTime>

#include <charconv>
#include <chrono>
#include <cmath>
#include <optional>
#include <stdexcept>
#include <string_view>

/// Values in the protocol of media servers.
namespace TavuNet {

/// "1" or "0".
inline QString ToTavuBoolean(bool value) { return value ? QStringLiteral("1") : QStringLiteral("0"); }

/// True for "1", false for "0" and an empty text. Fails with a `std::out_of_range` for any other text.
inline bool FromTavuBoolean(std::string_view value) {
    if (value == "1") return true;
    if (value.empty() || value == "0") return false;
    throw std::out_of_range("value: neither 1 nor 0");
}

/// Parses a text that is a number, independently of the system's language. White space around it and a sign are
/// allowed.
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

/// The time of what has not happened: the year 1, which is before every other time.
inline QDateTime Never() { return {QDate(1, 1, 1), QTime(0, 0), Qt::UTC}; }

/// Converts seconds since 1970, where 0 means "never".
inline QDateTime Time_tToUtcDateTime(qint64 seconds) {
    return seconds ? QDateTime::fromSecsSinceEpoch(seconds, Qt::UTC) : Never();
}

}  // namespace TavuNet
