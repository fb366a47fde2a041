import QtQuick
import Tavu.App

PopupFrame {
    id: frame

    required property var popup

    // Moves the focus to the wrong field, so that typing replaces its text.
    Connections {
        target: frame.popup
        function onErrorTextChanged() {
            if (!frame.popup.errorText) return
            const field = frame.popup.isPortWrong ? port : host
            field.forceActiveFocus(Qt.TabFocusReason)
            field.finish()                             // also when it had the focus already
        }
    }

    isBrief: true
    heading: popup.action
    busy: popup.isBusy
    buttons: [
        ActionButton { flat: true; text: qsTr("Cancel"); enabled: !frame.popup.isBusy; onClicked: frame.popup.Close() },
        ActionButton {
            highlighted: true
            text: qsTr("Connect")
            enabled: frame.popup.canSend
            onClicked: frame.popup.Send()
        }
    ]

    Column {
        width: parent.width
        spacing: Theme.s3
        bottomPadding: Theme.s2

        Row {
            width: parent.width
            spacing: Theme.s2

            TextBox {
                id: host
                width: parent.width - port.width - parent.spacing
                isReplaced: true
                placeholderText: qsTr("Name or address")
                text: frame.popup.host
                inputMethodHints: Qt.ImhNoAutoUppercase | Qt.ImhNoPredictiveText | Qt.ImhUrlCharactersOnly
                readOnly: frame.popup.isBusy
                focus: true
                onTextEdited: frame.popup.host = text
                onAccepted: port.text ? frame.popup.Send() : port.forceActiveFocus(Qt.TabFocusReason)
                Component.onCompleted: forceActiveFocus(Qt.PopupFocusReason)
            }
            TextBox {
                id: port
                width: 92
                isReplaced: true
                placeholderText: qsTr("Port")
                text: frame.popup.port
                inputMethodHints: Qt.ImhDigitsOnly
                readOnly: frame.popup.isBusy
                onTextEdited: frame.popup.port = text
                onAccepted: frame.popup.Send()
            }
        }
        FormError { popup: frame.popup }
    }
}
