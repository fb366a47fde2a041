import QtQuick
import Tavu.App

// On every MediaTile while people select several: whether this one is selected.
Rectangle {
    id: mark

    required property MediaTileBase tile

    anchors { top: parent.top; left: parent.left; margins: Theme.s2 }
    width: 28
    height: 28
    radius: 14
    color: tile.isSelected ? Theme.accent : Theme.scrim
    border { width: tile.isSelected ? 0 : 2; color: Theme.text }
    visible: tile.isSelecting

    Icon { anchors.centerIn: parent; glyph: mark.tile.isSelected ? "check-lg" : ""; size: 16; color: Theme.accentInk }
}
