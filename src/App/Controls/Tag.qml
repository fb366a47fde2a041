import QtQuick
import Tavu.App

// A technical fact in a thin frame: 1080p, H.264.
Rectangle {
    property alias text: words.text

    implicitWidth: words.implicitWidth + 14
    implicitHeight: 22
    radius: Theme.radiusSmall
    color: "transparent"
    border { width: 1; color: Qt.rgba(1, 1, 1, 0.32) }

    PlainText { id: words; anchors.centerIn: parent; font: Theme.badge; color: Theme.textSoft }
}
