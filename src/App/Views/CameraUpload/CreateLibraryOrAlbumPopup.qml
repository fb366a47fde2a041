import QtQuick
import Tavu.App

// The name of a new library or album for uploads.
PopupFrame {
    id: frame

    required property var popup

    component Line: PlainText {
        width: parent.width
        font: Theme.caption
        color: Theme.textSoft
        wrapMode: Text.Wrap
        horizontalAlignment: Text.AlignLeft
    }

    isBrief: true
    heading: popup.heading
    buttons: [
        ActionButton { flat: true; text: qsTr("Cancel"); onClicked: frame.popup.Close() },
        ActionButton { highlighted: true; text: qsTr("Create"); onClicked: frame.popup.Save() }
    ]

    Column {
        width: parent.width
        spacing: Theme.s3
        bottomPadding: Theme.s2

        TextBox {
            id: name
            width: parent.width
            placeholderText: frame.popup.title
            text: frame.popup.chosenName
            focus: true
            onTextEdited: frame.popup.chosenName = text
            onAccepted: frame.popup.Save()
            Component.onCompleted: {
                forceActiveFocus(Qt.PopupFocusReason)
                selectAll()                    // so that typing replaces the proposal
            }
        }
        Line {
            leftPadding: 18
            text: frame.popup.errorText
            color: Theme.danger
            visible: text
            Accessible.role: Accessible.Notification
        }
        Select {
            width: parent.width
            height: Theme.control
            model: frame.popup.servers
            currentIndex: frame.popup.selectedServer
            visible: count > 0
            Accessible.name: qsTr("Server: %1").arg(displayText)
            onActivated: index => frame.popup.selectedServer = index
        }
        Column {
            width: parent.width
            spacing: Theme.s1
            visible: frame.popup.isServerAutotagCapable

            Tick {
                width: parent.width
                text: qsTr("Tag photos automatically")
                checked: frame.popup.enablePhotoAutoTags
                onToggled: frame.popup.enablePhotoAutoTags = checked
            }
            Line {
                text: qsTr("The server recognizes what’s in your photos so that you can search for it. " +
                    "It sends small copies of them to an online service.")
            }
        }
    }
}
