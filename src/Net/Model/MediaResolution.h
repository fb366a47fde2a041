#pragma once

#include "PropertyContainer.h"

#include <compare>

namespace TavuNet {

class Saved;

/// The size of a picture, where width or height may be unknown.
struct MediaResolution {
    std::optional<int> x;
    std::optional<int> y;

    /// From the attributes "width" and "height"; empty unless both are greater than 0.
    static MediaResolution FromWidthAndHeight(const PropertyContainer& properties);
    /// From "1920x1080".
    static std::optional<MediaResolution> TryParse(const QString& text);

    bool HasValue() const { return x && y; }

    /// The resolution class that transcoders use: 480, 576, 720 or 1080 lines, 2560 for 4k and 5120 for 8k.
    std::optional<int> ToVideoResolution() const;
    /// The same as servers write it: "sd", "720", "4k".
    QString ToVideoResolutionString() const;
    /// The same for users: "SD", "720p", "4K".
    QString ToBroadcastString() const;
    /// "1920x1080", or nothing.
    QString ToString() const;

    bool operator==(const MediaResolution&) const = default;
    /// Compares areas; a size without a value is less than all others. Different sizes with the same area, like those
    /// of a picture and the same picture rotated, are unordered.
    std::partial_ordering operator<=>(const MediaResolution& other) const;

    void Members(Saved& saved);
};

enum class ScaledSizes { Any, Even };

/// Both sides times `factor`, rounded. Video encoders need `Even` sizes, for which odd ones grow by one.
MediaResolution Scale(double width, double height, double factor, ScaledSizes sizes);

}  // namespace TavuNet
