import QtQuick
import Tavu.App

// A picture of a fixed shape. Until it arrives, and where there is none, a quiet surface with the
// symbol of its kind holds the place. Cropping and rounding happen while decoding, on another thread.
Item {
    id: picture

    property string source
    property string glyph: "film"
    property real radius: Theme.radius

    Rectangle {
        anchors.fill: parent
        radius: picture.radius
        color: Theme.raised
        visible: image.opacity < 1

        Icon {
            anchors.centerIn: parent
            glyph: picture.glyph
            size: Math.min(32, picture.width / 3)
            color: Theme.textFaint
        }
    }

    Image {
        id: image
        anchors.fill: parent
        source: Theme.tileArt(picture.source, Math.round(picture.radius * Screen.devicePixelRatio))
        sourceSize { width: image.width; height: image.height }
        asynchronous: true
        opacity: status === Image.Ready ? 1 : 0

        Behavior on opacity { NumberAnimation { duration: Theme.calm } }
    }
}
