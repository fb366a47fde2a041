#pragma once

#include <memory>

class QWindow;

namespace Tavu {

/// Keeps the display on until the returned pointer is released, by asking the X server or the Wayland compositor
/// directly. Null when there is neither. Main thread only.
std::shared_ptr<const void> InhibitIdleness(QWindow& window);

}  // namespace Tavu
