import QtQuick
import Tavu.App

// A popup with a form of some length.
PopupFrame {
    id: frame

    required property var popup

    objectName: "form"
    implicitWidth: 300
    implicitHeight: 600
    heading: "Share"
    buttons: ActionButton { text: "Send"; onClicked: frame.popup.Close() }

    Column {
        width: parent.width
        spacing: Theme.s3

        Repeater {
            model: 8
            TextBox { required property int index; width: parent.width; placeholderText: "Field " + index }
        }
    }
}
