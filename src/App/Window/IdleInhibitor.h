#pragma once

#include <memory>

class QWindow;

namespace Tavu {

/// Keeps the display on, by the means of X11 or Wayland themselves, as long as the caller keeps what this returns. Null
/// where the window is shown by neither. Main thread only.
std::shared_ptr<const void> InhibitIdleness(QWindow& window);

}  // namespace Tavu
