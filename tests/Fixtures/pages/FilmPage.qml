import QtQuick
import Tavu.App

Rectangle {
    id: root

    required property PageBase page
    required property var dataSource

    color: Theme.ink

    PlainText {
        anchors.centerIn: parent
        font: Theme.headline
        color: Theme.text
        text: root.dataSource.title
    }
}
