#pragma once

class QQuickItem;

namespace Tavu {

/// Whether a key may act as a shortcut of the page while `focused` has the focus: not in a text field, an open list or
/// a popup.
bool IsIntendedAsShortcut(const QQuickItem* focused);

/// Whether `item` is in a popup, a menu or the list of a combo box.
bool IsInPopup(const QQuickItem* item);

}  // namespace Tavu
