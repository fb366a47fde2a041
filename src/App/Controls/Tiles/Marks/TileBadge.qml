import QtQuick
import Tavu.App

// In a corner of a MediaTile: the number of unwatched episodes, or else its badge.
Rectangle {
    id: mark

    required property MediaTileBase tile

    anchors { top: parent.top; right: parent.right; margins: Theme.s2 }
    width: Math.max(height, count.implicitWidth + Theme.s3)
    height: 24
    radius: 12
    color: Theme.scrim
    visible: tile.unwatched !== 0 || tile.badge

    InnerText {
        id: count
        anchors.centerIn: parent
        text: mark.tile.unwatched || ""
        font: Theme.badge
        color: Theme.text
    }
    Icon { anchors.centerIn: parent; glyph: count.text ? "" : mark.tile.badge; size: 14 }
}
