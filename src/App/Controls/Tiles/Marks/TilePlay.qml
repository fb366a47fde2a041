import QtQuick
import Tavu.App

// On a MediaTile: the button that resumes playback. Its touch area is a little larger than the visible circle.
MouseArea {
    id: mark

    required property MediaTileBase tile
    readonly property bool isLit: tile.hovered || tile.activeFocus && Theme.keyboardInUse

    anchors { left: parent.left; bottom: parent.bottom; margins: Theme.s1 }
    width: 44
    height: 44
    visible: tile.resumable && !tile.isSelecting
    Accessible.role: Accessible.Button
    Accessible.name: qsTr("Play")
    Accessible.onPressAction: tile.playRequested()
    onClicked: tile.playRequested()

    Rectangle { x: 4; y: 4; width: 36; height: 36; radius: 18; color: mark.isLit ? Theme.accent : Theme.scrim }
    Icon { x: 12; y: 12; glyph: "play-fill"; color: mark.isLit ? Theme.accentInk : Theme.text }
}
