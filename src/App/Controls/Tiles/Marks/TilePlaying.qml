import QtQuick
import Tavu.App

// On the MediaTile of what can be heard, where others have the button to go on. It stands still, or the whole window
// would be drawn anew for it.
Rectangle {
    required property MediaTileBase tile

    anchors { left: parent.left; bottom: parent.bottom; margins: Theme.s2 }
    width: 36
    height: 36
    radius: 18
    color: Theme.scrim
    visible: tile.playing

    PlayingGlyph { anchors.centerIn: parent; moving: false; step: 3 }
}
