import QtQuick
import Tavu.App

// Asks for the name of a new playlist.
PopupFrame {
    id: frame

    required property var popup
    readonly property PlaylistAddition addition: popup.addition

    function create() { addition.Create(name.text) }

    isBrief: true
    heading: qsTr("New playlist")
    busy: addition.isBusy
    buttons: [
        ActionButton {
            flat: true
            text: qsTr("Cancel")
            enabled: !frame.addition.isBusy
            onClicked: frame.popup.Close()
        },
        ActionButton {
            highlighted: true
            text: frame.addition.isCreated && frame.addition.errorText ? qsTr("Add missing items") : qsTr("Create")
            enabled: !frame.addition.isBusy
            onClicked: frame.create()
        }
    ]

    Column {
        width: parent.width
        spacing: Theme.s3
        bottomPadding: Theme.s2

        TextBox {
            id: name
            width: parent.width
            placeholderText: qsTr("Name")
            readOnly: frame.addition.isBusy || frame.addition.isCreated
            focus: true
            onTextEdited: frame.addition.ForgetError()
            onAccepted: frame.create()
            Component.onCompleted: forceActiveFocus(Qt.PopupFocusReason)
        }
        PlainText {
            width: parent.width
            leftPadding: 18
            text: !frame.addition.errorText || !frame.addition.isCreated ? frame.addition.errorText
                : qsTr("The playlist was created, but some items are missing: %1").arg(frame.addition.errorText)
            font: Theme.caption
            color: Theme.danger
            wrapMode: Text.Wrap
            horizontalAlignment: Text.AlignLeft
            visible: text
            Accessible.role: Accessible.Notification
        }
    }
}
