#include "MediaResolution.h"

#include <Net/Storage/Saved.h>

#include <cmath>

namespace TavuNet {

MediaResolution MediaResolution::FromWidthAndHeight(const PropertyContainer& properties) {
    const int width = properties.Get<int>("width");
    const int height = properties.Get<int>("height");
    return width > 0 && height > 0 ? MediaResolution{width, height} : MediaResolution();
}

std::optional<MediaResolution> MediaResolution::TryParse(const QString& text) {
    const QStringList sides = text.split('x', Qt::SkipEmptyParts);
    if (sides.size() != 2) return std::nullopt;
    const auto x = ParseNumber<int>(sides[0].toStdString());
    const auto y = ParseNumber<int>(sides[1].toStdString());
    return x && y ? std::optional(MediaResolution{x, y}) : std::nullopt;
}

std::optional<int> MediaResolution::ToVideoResolution() const {
    if (!HasValue()) return std::nullopt;
    if (*x <= 680) return 480;
    if (*x <= 860) return *y <= 480 ? 480 : 576;
    if (*x <= 1100) return *y <= 580 ? 576 : 720;
    if (*x <= 1280) return 720;
    if (*x <= 1920) return 1080;
    return *x <= 4096 && *y <= 2304 ? 2560 : 5120;
}

QString MediaResolution::ToVideoResolutionString() const {
    switch (const int lines = ToVideoResolution().value_or(0)) {
        case 0: return {};
        case 480: return "sd";
        case 2560: return "4k";
        case 5120: return "8k";
        default: return QString::number(lines);
    }
}

QString MediaResolution::ToBroadcastString() const {
    const QString word = ToVideoResolutionString();
    return word.isEmpty() || word.back().isLetter() ? word.toUpper() : word + 'p';
}

QString MediaResolution::ToString() const { return HasValue() ? QStringLiteral("%1x%2").arg(*x).arg(*y) : QString(); }

std::partial_ordering MediaResolution::operator<=>(const MediaResolution& other) const {
    if (*this == other) return std::partial_ordering::equivalent;
    const auto area = [](const MediaResolution& size) { return size.HasValue() ? qint64(*size.x) * *size.y : -1; };
    const auto order = area(*this) <=> area(other);
    return order == 0 ? std::partial_ordering::unordered : std::partial_ordering(order);
}

void MediaResolution::Members(Saved& saved) {
    saved("X", x);
    saved("Y", y);
}

MediaResolution Scale(double width, double height, double factor, ScaledSizes sizes) {
    const auto scale = [&](double side) {
        const int scaled = static_cast<int>(std::nearbyint(side * factor));  // rounds halves to the even neighbour
        return sizes == ScaledSizes::Even ? scaled + scaled % 2 : scaled;
    };
    return {scale(width), scale(height)};
}

}  // namespace TavuNet
