#pragma once

#include <QString>

namespace Tavu {

/// With what the user did something.
enum class TavuMetricsUserInteractionMode { Unknown = 0, Key = 1, Mouse = 2, Pen = 3, Touch = 4 };

/// What the metrics service calls it; null when nobody knows.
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
