import QtQuick
import Tavu.App

PopupFrame {
    id: frame

    required property var popup

    component Field: TextBox {
        width: parent.width
        isReplaced: true
    }

    isBrief: true
    heading: qsTr("Create an account")
    busy: popup.isBusy
    buttons: [
        ActionButton { flat: true; text: qsTr("Cancel"); enabled: !frame.popup.isBusy; onClicked: frame.popup.Close() },
        ActionButton {
            highlighted: true
            text: qsTr("Create account")
            enabled: frame.popup.canSend
            onClicked: frame.popup.Send()
        }
    ]

    Column {
        width: parent.width
        spacing: Theme.s3
        bottomPadding: Theme.s2

        Field {
            placeholderText: qsTr("Username")
            text: frame.popup.username
            readOnly: frame.popup.isBusy
            inputMethodHints: Qt.ImhNoAutoUppercase | Qt.ImhNoPredictiveText
            focus: true
            onTextEdited: frame.popup.username = text
            onAccepted: email.forceActiveFocus(Qt.TabFocusReason)
            Component.onCompleted: forceActiveFocus(Qt.PopupFocusReason)
        }
        Field {
            id: email
            placeholderText: qsTr("Email address")
            text: frame.popup.emailAddress
            readOnly: frame.popup.isBusy
            inputMethodHints: Qt.ImhEmailCharactersOnly
            onTextEdited: frame.popup.emailAddress = text
            onAccepted: password.forceActiveFocus(Qt.TabFocusReason)
        }
        Field {
            id: password
            placeholderText: qsTr("Password")
            text: frame.popup.password
            readOnly: frame.popup.isBusy
            echoMode: TextInput.Password
            onTextEdited: frame.popup.password = text
            onAccepted: password2.forceActiveFocus(Qt.TabFocusReason)
        }
        Field {
            id: password2
            placeholderText: qsTr("Confirm password")
            text: frame.popup.password2
            readOnly: frame.popup.isBusy
            echoMode: TextInput.Password
            onTextEdited: frame.popup.password2 = text
            onEditingFinished: frame.popup.CheckPasswordsMatch()
            onAccepted: frame.popup.Send()
        }
        // Says why the form cannot be sent yet. The line keeps its place when it is empty, so that the form does not
        // jump.
        Item {
            width: parent.width
            implicitHeight: reason.implicitHeight

            PlainText {
                id: reason
                width: parent.width
                leftPadding: 18
                visible: frame.popup.errorText || !frame.popup.canSend && !frame.popup.isBusy
                text: frame.popup.errorText || qsTr("Fill in all fields, and enter the same password twice.")
                font: Theme.caption
                color: frame.popup.errorText ? Theme.danger : Theme.textSoft
                wrapMode: Text.Wrap
                horizontalAlignment: Text.AlignLeft
                Accessible.role: frame.popup.errorText ? Accessible.Notification : Accessible.StaticText
            }
        }
    }
}
