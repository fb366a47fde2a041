import QtQuick
import Tavu.App

// Stands where the home page would be while there is no server to fill it.
FocusScope {
    id: warning

    property TavuServerViewModel server        // null when there is none at all

    signal refreshRequested

    implicitHeight: lines.height

    Column {
        id: lines
        width: parent.width
        spacing: Theme.s3

        Icon { anchors.horizontalCenter: parent.horizontalCenter; glyph: "wifi-off"; size: 40; color: Theme.textFaint }
        PlainText {
            width: parent.width
            text: warning.server ? qsTr("%1 can’t be reached").arg(warning.server.name) : qsTr("No server found")
            font: Theme.title
            color: Theme.text
            wrapMode: Text.Wrap
            horizontalAlignment: Text.AlignHCenter
        }
        PlainText {
            width: parent.width
            bottomPadding: Theme.s3
            text: qsTr("It may be asleep, or this device is offline.")
            font: Theme.body
            color: Theme.textSoft
            wrapMode: Text.Wrap
            horizontalAlignment: Text.AlignHCenter
        }
        ActionButton { anchors.horizontalCenter: parent.horizontalCenter; text: qsTr("Refresh"); focus: true; onClicked: warning.refreshRequested() }
    }
}
