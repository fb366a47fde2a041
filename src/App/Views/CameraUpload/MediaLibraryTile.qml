import QtQuick
import Tavu.App

// A photo or video that waits for its upload.
Tile {
    id: tile

    required property MediaItemWithOrder item

    implicitHeight: width
    Accessible.ignored: true                       // the picture has a name

    MediaLibraryThumbnail { anchors.fill: parent; mediaItem: tile.isReady ? tile.item : null }
    Loader {
        anchors.fill: parent
        active: tile.wasVisited
        // Loaders of Qt 6.4 make no bound components.
        sourceComponent: StateLayer { control: tile }   // qmllint disable unqualified
    }
}
