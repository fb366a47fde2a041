import QtQuick
import QtQuick.Shapes
import Tavu.App

// The name of the application with its sign: a lamp over its reflection. One colour each, any height.
Item {
    id: logo

    property color tint: Theme.text
    property color light: Theme.accent

    LayoutMirroring.enabled: false         // a sign is the same everywhere
    LayoutMirroring.childrenInherit: true
    implicitHeight: 64
    implicitWidth: sign.width + word.width + height * 0.04

    Shape {
        id: sign
        readonly property size unit: Qt.size(logo.height / 64, logo.height / 64)
        width: logo.height
        height: logo.height
        // The software renderer draws smooth edges by itself, and a layer anew with every frame.
        layer { enabled: GraphicsInfo.api !== GraphicsInfo.Software; samples: 4 }

        ShapePath {
            strokeColor: "transparent"
            fillColor: logo.light
            scale: sign.unit
            PathSvg { path: "M32 4 A20 20 0 0 1 52 24 L52 30 L12 30 L12 24 A20 20 0 0 1 32 4 Z" }
        }
        ShapePath {
            strokeColor: "transparent"
            fillColor: logo.tint
            scale: sign.unit
            PathSvg { path: "M12 36 L52 36 L48 43 L16 43 Z M19 48 L45 48 L41 54 L23 54 Z M27 58.5 L37 58.5 L34.5 62 L29.5 62 Z" }
        }
    }
    PlainText {
        id: word
        anchors { right: parent.right; verticalCenter: parent.verticalCenter }
        text: "Tavu"
        font: Theme.face(logo.height * 0.86 / Theme.textScale, Font.ExtraBold, -2)
        color: logo.tint
    }
}
