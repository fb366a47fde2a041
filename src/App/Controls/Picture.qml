import QtQuick
import Tavu.App

// A picture of a fixed shape. Until it arrives, a quiet surface holds the place; where there is none,
// with the symbol of its kind, or somebody's initials.
Rectangle {
    id: picture

    property alias source: image.source
    property string glyph: "film"
    property string initials
    readonly property alias isOpened: image.isOpened

    radius: Theme.radius
    color: image.opacity < 1 ? Theme.raised : "transparent"

    Loader {
        anchors.fill: parent
        active: picture.glyph && (image.hasFailed || !picture.source)
        // Loaders of Qt 6.4 make no bound components.
        // qmllint disable unqualified
        sourceComponent: Item {
            PictureSymbol { glyph: picture.glyph; visible: !picture.initials }
            InnerText { anchors.centerIn: parent; text: picture.initials; font: Theme.label; color: Theme.textFaint }
        }
        // qmllint enable unqualified
    }
    BetterImage {
        id: image
        anchors.fill: parent
        radius: picture.radius
        fadeDuration: Theme.calm
    }
}
