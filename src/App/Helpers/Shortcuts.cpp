#include "Shortcuts.h"

#include <QQuickItem>

namespace Tavu {

bool IsIntendedAsShortcut(const QQuickItem* focused) {
    if (!focused) return true;
    if (focused->flags().testFlag(QQuickItem::ItemAcceptsInputMethod)) return false;  // text, passwords too
    if (focused->inherits("QQuickSlider")) return false;
    if (focused->inherits("QQuickComboBox")) {
        const auto* list = focused->property("popup").value<QObject*>();
        return !list || !list->property("visible").toBool();
    }
    for (; focused; focused = focused->parentItem())
        if (focused->inherits("QQuickPopupItem")) return false;  // a menu, or the list of a combo box
    return true;
}

}  // namespace Tavu
