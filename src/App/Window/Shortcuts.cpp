#include "Shortcuts.h"

#include "Popups.h"

#include <QQuickItem>

namespace Tavu {

bool IsIntendedAsShortcut(const QQuickItem* focused) {
    if (!focused) return true;
    if (focused->flags().testFlag(QQuickItem::ItemAcceptsInputMethod)) return false;  // text, passwords too
    if (focused->inherits("QQuickComboBox")) {
        const auto* list = focused->property("popup").value<QObject*>();
        return !list || !list->property("visible").toBool();
    }
    return !IsInPopup(focused);
}

}  // namespace Tavu
