#include "FilmClock.h"

#include <QPainter>

namespace StandIn {

namespace {

constexpr int fieldCount = 16, fieldSize = 4;
constexpr QSize clockSize(fieldCount* fieldSize, 16);

/// The rows of each digit, three points wide.
constexpr int digits[10][5] = {{7, 5, 5, 5, 7}, {2, 6, 2, 2, 7}, {7, 1, 7, 4, 7}, {7, 1, 7, 1, 7}, {5, 5, 7, 1, 1},
                               {7, 4, 7, 1, 7}, {7, 4, 7, 5, 7}, {7, 1, 2, 2, 2}, {7, 5, 7, 5, 7}, {7, 5, 7, 1, 7}};

}  // namespace

QImage DrawClock(std::chrono::milliseconds time) {
    QImage clock(clockSize, QImage::Format_ARGB32);
    clock.fill(QColor(0, 0, 0, 130));
    QPainter painter(&clock);
    const auto draw = [&](int x, int y, QColor color, int size = 2) { painter.fillRect(x, y, size, size, color); };

    const auto seconds = int(time / std::chrono::seconds(1));
    int x = 9;
    const auto drawDigit = [&](int digit) {
        for (int point = 0; point < 15; ++point)
            if (digits[digit][point / 3] & 4 >> point % 3) draw(x + point % 3 * 2, 1 + point / 3 * 2, Qt::white);
        x += 8;
    };
    const auto drawColon = [&] {
        for (int y : {3, 7}) draw(x, y, Qt::white);
        x += 4;
    };
    drawDigit(seconds / 3600 % 10);
    for (int number : {seconds / 60 % 60, seconds % 60}) {
        drawColon();
        drawDigit(number / 10);
        drawDigit(number % 10);
    }

    const auto count = time.count() * picturesPerSecond / 1000;
    for (int field = 0; field < fieldCount; ++field)
        draw(field * fieldSize, clockSize.height() - fieldSize, count >> field & 1 ? Qt::white : Qt::black, fieldSize);
    return clock;
}

QRect ClockPlace(QSize picture) {
    const int width = picture.width() * 2 / 5;
    return {picture.width() * 3 / 10, picture.height() / 4, width, width * clockSize.height() / clockSize.width()};
}

std::optional<std::chrono::milliseconds> ReadClock(const QImage& picture) {
    const QRectF place = ClockPlace(picture.size());
    const double size = place.width() / fieldCount;
    qint64 count = 0;
    for (int field = 0; field < fieldCount; ++field) {
        const QPointF middle(place.left() + (field + 0.5) * size, place.bottom() - size / 2);
        const int light = qGray(picture.pixel(middle.toPoint()));
        if (light > 80 && light < 175) return {};
        if (light >= 175) count |= 1 << field;
    }
    return std::chrono::milliseconds(count * 1000 / picturesPerSecond);
}

}  // namespace StandIn
