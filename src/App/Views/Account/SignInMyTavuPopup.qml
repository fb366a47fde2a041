import QtQuick
import Tavu.App

PopupFrame {
    id: frame

    required property var popup

    // Selects a wrong password, so that typing replaces it.
    Connections {
        target: frame.popup
        function onErrorTextChanged() { if (frame.popup.errorText) password.selectAll() }
    }

    isBrief: true
    heading: qsTr("Sign in")
    busy: popup.isBusy
    buttons: [
        ActionButton { flat: true; text: qsTr("Cancel"); enabled: !frame.popup.isBusy; onClicked: frame.popup.Close() },
        ActionButton {
            highlighted: true
            text: qsTr("Sign in")
            enabled: frame.popup.canSend
            onClicked: frame.popup.Send()
        }
    ]

    Column {
        width: parent.width
        spacing: Theme.s3
        bottomPadding: Theme.s2

        TextBox {
            id: username
            width: parent.width
            isReplaced: true
            placeholderText: qsTr("Username or email")
            text: frame.popup.username
            inputMethodHints: Qt.ImhNoAutoUppercase | Qt.ImhNoPredictiveText | Qt.ImhEmailCharactersOnly
            readOnly: frame.popup.isBusy
            focus: true
            onTextEdited: frame.popup.username = text
            onAccepted: password.forceActiveFocus(Qt.TabFocusReason)
            Component.onCompleted: forceActiveFocus(Qt.PopupFocusReason)
        }
        TextBox {
            id: password
            width: parent.width
            isReplaced: true
            placeholderText: qsTr("Password")
            text: frame.popup.password
            echoMode: TextInput.Password
            readOnly: frame.popup.isBusy
            onTextEdited: frame.popup.password = text
            onAccepted: frame.popup.Send()
        }
        FormError { popup: frame.popup }
    }
}
