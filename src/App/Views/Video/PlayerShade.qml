import QtQuick
import Tavu.App

// Darkens the top and bottom of the picture, so that the controls are readable on it.
Item {
    component Shade: GradientStop { property real amount; color: Qt.rgba(0, 0, 0, amount) }

    Rectangle {
        width: parent.width
        height: 176 + Theme.titleBar
        gradient: Gradient { Shade { position: 0; amount: 0.66 } Shade { position: 1; amount: 0 } }
    }
    Rectangle {
        anchors.bottom: parent.bottom
        width: parent.width
        height: 320
        gradient: Gradient {
            Shade { position: 0; amount: 0 }
            Shade { position: 0.55; amount: 0.5 }
            Shade { position: 1; amount: 0.84 }
        }
    }
}
