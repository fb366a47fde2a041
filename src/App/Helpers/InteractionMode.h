#pragma once

#include <Foundation/Metrics/TavuMetricsUserInteractionMode.h>

#include <QInputDevice>

namespace Tavu {

/// By the device that a click came from.
inline TavuMetricsUserInteractionMode ToMetricsUserInteractionMode(QInputDevice::DeviceType deviceType) {
    switch (deviceType) {
        case QInputDevice::DeviceType::TouchScreen: return TavuMetricsUserInteractionMode::Touch;
        case QInputDevice::DeviceType::Stylus: return TavuMetricsUserInteractionMode::Pen;
        case QInputDevice::DeviceType::Mouse:
        case QInputDevice::DeviceType::TouchPad: return TavuMetricsUserInteractionMode::Mouse;
        default: return TavuMetricsUserInteractionMode::Unknown;
    }
}

}  // namespace Tavu
