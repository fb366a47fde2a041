import QtQuick
import Tavu.App

// On the MediaTile whose music plays now, in place of the button that resumes playback. It does not move, since each
// step would redraw the whole window.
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
