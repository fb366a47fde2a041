#pragma once

#include <Net/Model/MediaResolution.h>

#include <QSizeF>

#include <mutex>

namespace Tavu {

enum class DisplayOrientation { Landscape, Portrait };

/// The sizes of the window and the screen, for which servers scale pictures and convert streams. Any thread may ask,
/// through `TavuNet::ServiceRepository`.
class IDisplayInfoService {
public:
    virtual ~IDisplayInfoService() = default;

    // In physical pixels, the longer side first.
    virtual TavuNet::MediaResolution WindowSize() const = 0;
    virtual TavuNet::MediaResolution ScreenResolution() const = 0;

    virtual float DensityInDpi() const = 0;
};

/// Holds the values that the window reported last; before that, those of a common screen.
class DisplayInfoService : public IDisplayInfoService {
public:
    TavuNet::MediaResolution WindowSize() const override { return Get().windowSize; }
    TavuNet::MediaResolution ScreenResolution() const override { return Get().screenResolution; }
    float DensityInDpi() const override { return Get().densityInDpi; }
    /// None in a process without a screen.
    std::optional<DisplayOrientation> Orientation() const { return Get().orientation; }

    void SetWindowSize(QSizeF size);
    void SetScreenResolution(QSizeF size);
    void SetDensity(float dpi);

private:
    struct Display {
        TavuNet::MediaResolution windowSize{1920, 1080};
        TavuNet::MediaResolution screenResolution{1920, 1080};
        float densityInDpi = 96;
        std::optional<DisplayOrientation> orientation;
    };

    Display Get() const {
        std::scoped_lock lock(mutex_);
        return display_;
    }

    mutable std::mutex mutex_;
    Display display_;
};

}  // namespace Tavu
