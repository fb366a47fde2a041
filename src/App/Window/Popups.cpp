#include "Popups.h"

#include <QQuickItem>
#include <QQuickWindow>

namespace Tavu {

QList<QQuickItem*> GetPopupItems(const QQuickWindow& window) {
    QList<QQuickItem*> items;
    for (const QQuickItem* layer : window.contentItem()->childItems()) {
        if (!layer->inherits("QQuickOverlay")) continue;
        for (QQuickItem* item : layer->childItems())
            if (item->parent() && item->parent()->inherits("QQuickPopup")) items << item;
    }
    return items;
}

bool IsInPopup(const QQuickItem* item) {
    while (item && !item->inherits("QQuickPopupItem")) item = item->parentItem();
    return item != nullptr;
}

}  // namespace Tavu
