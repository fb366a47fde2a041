#pragma once

#include <QList>

class QQuickItem;
class QQuickWindow;

/// The popups of Qt Quick, which have no public headers.
namespace Tavu {

/// The items of all popups over the page, among them menus and tool tips. The parent object of each is its popup.
QList<QQuickItem*> GetPopupItems(const QQuickWindow& window);

/// Whether `item` is in a popup, a menu or the list of a combo box.
bool IsInPopup(const QQuickItem* item);

}  // namespace Tavu
