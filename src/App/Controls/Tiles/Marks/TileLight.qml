import QtQuick
import Tavu.App

// On a MediaTile: makes the picture grow and lights it while the tile is hovered or focused.
StateLayer {
    required property MediaTileBase tile
    property real size: 1

    control: tile
    radius: tile.imageItem.radius
    toolTip: tile.hovered ? tile.CutTexts() : ""
    onSizeChanged: tile.frameItem.scale = size
    // Bound only afterwards: the tile is hovered already when this is made, and its picture would jump instead of
    // growing.
    Component.onCompleted: size = Qt.binding(() => tile.pressed ? 0.98 : tile.hovered || ringed ? 1.03 : 1)

    Behavior on size { NumberAnimation { duration: Theme.calm; easing.type: Theme.arrive } }
}
