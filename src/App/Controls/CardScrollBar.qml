import QtQuick
import Tavu.App

// The scroll bar of a menu or popup, at the edge of its card between the round corners. It is always visible: otherwise
// the lower edge would look like the end of the list.
SlimScrollBar {
    required property Item card

    parent: card
    anchors { top: parent?.top; bottom: parent?.bottom; right: parent?.right }     // null when the card is destroyed
    inset: 2
    topPadding: Theme.radiusLarge
    bottomPadding: Theme.radiusLarge
    stays: true
}
