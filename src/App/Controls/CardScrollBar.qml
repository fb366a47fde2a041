import QtQuick
import Tavu.App

// How far a menu or popup is scrolled. It stands at the edge of the card, beside the lines and between the round corners,
// and stays: nobody looks for more below an edge that could be the end.
SlimScrollBar {
    required property Item card

    parent: card
    anchors { top: parent?.top; bottom: parent?.bottom; right: parent?.right }     // first it is in the view, at last nowhere
    inset: 2
    topPadding: Theme.radiusLarge
    bottomPadding: Theme.radiusLarge
    stays: true
}
