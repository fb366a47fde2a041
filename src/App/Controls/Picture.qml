import QtQuick
import Tavu.App

// A picture with a placeholder: a plain surface until the picture arrives. When there is none, the surface shows a
// symbol or a person's initials.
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
