import QtQuick
import Tavu.App

// A picture of a fixed shape. Until it arrives, a quiet surface holds the place; where there is none,
// with the symbol of its kind.
Rectangle {
    id: picture

    property alias source: image.source
    property string glyph: "film"
    readonly property alias isOpened: image.isOpened
    property bool hasFailed: false

    radius: Theme.radius
    color: image.opacity < 1 ? Theme.raised : "transparent"

    Loader {
        anchors.centerIn: parent
        asynchronous: true             // most pictures have a source a moment later
        active: picture.glyph && (picture.hasFailed || !picture.source)
        // Loaders of Qt 6.4 make no bound components.
        // qmllint disable unqualified
        sourceComponent: Icon {
            glyph: picture.glyph
            size: Math.max(16, Math.min(32, picture.width / 3))
            color: Theme.textFaint
        }
        // qmllint enable unqualified
    }
    BetterImage {
        id: image
        anchors.fill: parent
        radius: picture.radius
        opacity: isOpened ? 1 : 0
        onSourceChanged: picture.hasFailed = false
        onImageFailed: picture.hasFailed = true

        Behavior on opacity { NumberAnimation { duration: Theme.calm } }
    }
}
