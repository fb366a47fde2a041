import QtQuick
import Tavu.App

// A picture of a fixed shape. Until it arrives, and where there is none, a quiet surface with the
// symbol of its kind holds the place.
Rectangle {
    id: picture

    property alias source: image.source
    property string glyph: "film"
    readonly property alias isOpened: image.isOpened

    radius: Theme.radius
    color: image.opacity < 1 ? Theme.raised : "transparent"

    Icon {
        anchors.centerIn: parent
        glyph: picture.glyph
        size: Math.min(32, picture.width / 3)
        color: Theme.textFaint
        visible: image.opacity < 1
    }

    BetterImage {
        id: image
        anchors.fill: parent
        radius: picture.radius
        opacity: isOpened ? 1 : 0

        Behavior on opacity { NumberAnimation { duration: Theme.calm } }
    }
}
