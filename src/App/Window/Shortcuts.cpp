#include "Shortcuts.h"

#include "Popups.h"

#include <QKeyEvent>
#include <QQuickItem>

namespace Tavu {

namespace {

/// Text fields do not use these keys.
bool LeadsToOtherPage(const QKeyEvent& key) {
    const bool isArrow = key.key() == Qt::Key_Left || key.key() == Qt::Key_Right;
    if (isArrow) return (key.modifiers() & ~Qt::KeypadModifier) == Qt::AltModifier;
    return key.key() == Qt::Key_Back || key.key() == Qt::Key_Forward;
}

}  // namespace

bool IsIntendedAsShortcut(const QKeyEvent& key, const QQuickItem* focused) {
    if (!focused) return true;
    const bool isText = focused->flags().testFlag(QQuickItem::ItemAcceptsInputMethod);  // passwords too
    if (isText && !LeadsToOtherPage(key)) return false;
    if (focused->inherits("QQuickComboBox")) {
        const auto* list = focused->property("popup").value<QObject*>();
        return !list || !list->property("visible").toBool();
    }
    return !IsInPopup(focused);
}

}  // namespace Tavu
