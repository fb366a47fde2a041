#pragma once

class QQuickItem;

namespace Tavu {

/// Whether a key may act as a shortcut of the page while `focused` has the focus: not in a text field, an open list or
/// a popup.
bool IsIntendedAsShortcut(const QQuickItem* focused);

}  // namespace Tavu
