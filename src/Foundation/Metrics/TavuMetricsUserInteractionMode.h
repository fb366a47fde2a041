#pragma once

#include <QString>

namespace Tavu {

/// The kind of input device that the user has used.
enum class TavuMetricsUserInteractionMode { Unknown = 0, Key = 1, Mouse = 2, Pen = 3, Touch = 4 };

/// The term of the metrics service; null when the device is unknown.
inline QString ToMetricsMode(TavuMetricsUserInteractionMode interactionMode) {
    switch (interactionMode) {
        case TavuMetricsUserInteractionMode::Key: return "key";
        case TavuMetricsUserInteractionMode::Mouse: return "mouse";
        case TavuMetricsUserInteractionMode::Pen: return "pen";
        case TavuMetricsUserInteractionMode::Touch: return "touch";
        case TavuMetricsUserInteractionMode::Unknown: break;
    }
    return {};
}

}  // namespace Tavu
