import QtQuick
import Tavu.App

// Asks for a text to send, and shows why sending failed.
PopupFrame {
    id: frame

    required property var popup

    implicitWidth: 480                     // wide enough for a sentence
    isBrief: true
    heading: popup.heading
    busy: popup.isBusy
    buttons: [
        ActionButton { flat: true; text: qsTr("Cancel"); enabled: !frame.popup.isBusy; onClicked: frame.popup.Close() },
        ActionButton {
            highlighted: true
            text: frame.popup.sendText
            enabled: frame.popup.canSend
            onClicked: frame.popup.Send()
        }
    ]

    Column {
        width: parent.width
        spacing: Theme.s3
        bottomPadding: Theme.s2

        TextBox {
            width: parent.width
            isReplaced: true
            placeholderText: frame.popup.placeholder
            text: frame.popup.text
            readOnly: frame.popup.isBusy
            focus: true
            onTextEdited: frame.popup.text = text
            onAccepted: frame.popup.Send()
            Component.onCompleted: forceActiveFocus(Qt.PopupFocusReason)
        }
        FormError { popup: frame.popup }
    }
}
