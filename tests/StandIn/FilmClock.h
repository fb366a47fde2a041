#pragma once

#include <QImage>

#include <chrono>
#include <optional>

namespace StandIn {

/// Films and previews show their running time: for people in digits, for tests in a row of sixteen fields below them,
/// black or white, that count the pictures (five a second). The clock is centred, just above the middle of the picture.
QImage DrawClock(std::chrono::milliseconds time);

/// The running time that a picture of a film shows, whatever its size; none when it has no clock.
std::optional<std::chrono::milliseconds> ReadClock(const QImage& picture);

/// Where the clock is in a picture of this size.
QRect ClockPlace(QSize picture);

constexpr int picturesPerSecond = 5;

}  // namespace StandIn
