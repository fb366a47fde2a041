import QtQuick
import Tavu.App

// On a MediaTile: how far the viewer got. The bar leaves room for the button that resumes playback.
ProgressLine {
    required property MediaTileBase tile
    readonly property bool hasButton: tile.resumable && !tile.isSelecting

    anchors {
        left: parent.left
        right: parent.right
        bottom: parent.bottom
        margins: Theme.s3
        leftMargin: hasButton ? 56 : Theme.s3
        bottomMargin: hasButton ? 24 : Theme.s3
    }
    visible: value > 0 && value < 1
    value: tile.progress
}
