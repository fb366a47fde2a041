#include "DisplayInfoService.h"

#include <cmath>

namespace Tavu {

namespace {

TavuNet::MediaResolution Landscape(QSizeF size) {
    const auto [shorter, longer] = std::minmax({size.width(), size.height()});
    return {static_cast<int>(std::lrint(longer)), static_cast<int>(std::lrint(shorter))};
}

}  // namespace

void DisplayInfoService::SetWindowSize(QSizeF size) {
    std::scoped_lock lock(mutex_);
    display_.windowSize = Landscape(size);
}

void DisplayInfoService::SetScreenResolution(QSizeF size) {
    std::scoped_lock lock(mutex_);
    display_.screenResolution = Landscape(size);
    display_.orientation = size.width() >= size.height() ? DisplayOrientation::Landscape : DisplayOrientation::Portrait;
}

void DisplayInfoService::SetDensity(float dpi) {
    std::scoped_lock lock(mutex_);
    display_.densityInDpi = dpi;
}

}  // namespace Tavu
