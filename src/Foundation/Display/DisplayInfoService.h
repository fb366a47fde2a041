#pragma once

#include <Net/Model/MediaResolution.h>
#include <Platform/Process/ProcessWide.h>

#include <QSizeF>

#include <mutex>

namespace Tavu {

enum class DisplayOrientation { Landscape, Portrait };

/// The sizes of the window and the screen, for which servers scale pictures and convert streams. Holds the values that
/// the window reported last; before that, those of a common screen. Any thread.
class DisplayInfoService : public Platform::ProcessWide<DisplayInfoService> {
public:
    // In physical pixels, the longer side first.
    TavuNet::MediaResolution WindowSize() const { return Get().windowSize; }
    TavuNet::MediaResolution ScreenResolution() const { return Get().screenResolution; }

    float DensityInDpi() const { return Get().densityInDpi; }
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
