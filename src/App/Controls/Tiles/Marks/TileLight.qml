import QtQuick
import Tavu.App

// On a MediaTile: its picture grows and is lit under the pointer and the keyboard.
StateLayer {
    required property MediaTileBase tile
    property real size: 1

    control: tile
    radius: tile.imageItem.radius
    onSizeChanged: tile.frameItem.scale = size
    // Not from the beginning: it is made when the tile is lit already, and that would be a jump.
    Component.onCompleted: size = Qt.binding(() => tile.pressed ? 0.98 : tile.hovered || ringed ? 1.03 : 1)

    Behavior on size { NumberAnimation { duration: Theme.calm; easing.type: Theme.arrive } }
}
