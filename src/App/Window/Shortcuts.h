#pragma once

class QKeyEvent;
class QQuickItem;

namespace Tavu {

/// Whether a key may act as a shortcut of the page while `focused` has the focus: not in an open list or a popup, and
/// in a text field only when it leads back or forward.
bool IsIntendedAsShortcut(const QKeyEvent& key, const QQuickItem* focused);

}  // namespace Tavu
