#pragma once

class QQuickItem;

namespace Tavu {

/// Whether a key may act on the page, given what has the focus: not where people type, or choose from a list that is
/// open.
bool IsIntendedAsShortcut(const QQuickItem* focused);

/// In a popup, a menu or the list of a combo box.
bool IsInPopup(const QQuickItem* item);

}  // namespace Tavu
