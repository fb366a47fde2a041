import QtQuick
import Tavu.App

// The name of the application with its sign: a lamp over its reflection. Any height.
Item {
    id: logo

    LayoutMirroring.enabled: false         // a sign is the same everywhere
    LayoutMirroring.childrenInherit: true
    implicitHeight: 64
    implicitWidth: sign.width + word.width + height * 0.04

    Image {
        id: sign
        width: logo.height
        height: logo.height
        source: "sign.svg"
        sourceSize { width: width; height: height }
    }
    PlainText {
        id: word
        anchors { right: parent.right; verticalCenter: parent.verticalCenter }
        text: "Tavu"
        font: Theme.face(logo.height * 0.86 / Theme.textScale, Font.ExtraBold, -2)
        color: Theme.text
    }
}
