import QtQuick
import Tavu.App

PopupFrame {
    id: frame

    required property var popup
    readonly property JoinMyTavuPopupDataSource form: popup.dataSource

    component Field: TextBox {
        width: parent.width
        isReplaced: true
    }

    isBrief: true
    heading: qsTr("Create an account")
    busy: form.isJoining
    buttons: [
        ActionButton { flat: true; text: qsTr("Cancel"); enabled: !frame.form.isJoining; onClicked: frame.popup.Close() },
        ActionButton { id: create; highlighted: true; text: qsTr("Create account"); enabled: frame.form.isJoinButtonEnabled; onClicked: frame.popup.Join() }
    ]

    Column {
        width: parent.width
        spacing: Theme.s3
        bottomPadding: Theme.s2

        Field {
            placeholderText: qsTr("User name")
            text: frame.form.username
            readOnly: frame.form.isJoining
            inputMethodHints: Qt.ImhNoAutoUppercase | Qt.ImhNoPredictiveText
            focus: true
            onTextEdited: frame.form.username = text
            onAccepted: email.forceActiveFocus(Qt.TabFocusReason)
            Component.onCompleted: forceActiveFocus(Qt.PopupFocusReason)
        }
        Field {
            id: email
            placeholderText: qsTr("Email address")
            text: frame.form.emailAddress
            readOnly: frame.form.isJoining
            inputMethodHints: Qt.ImhEmailCharactersOnly
            onTextEdited: frame.form.emailAddress = text
            onAccepted: password.forceActiveFocus(Qt.TabFocusReason)
        }
        Field {
            id: password
            placeholderText: qsTr("Password")
            text: frame.form.password
            readOnly: frame.form.isJoining
            echoMode: TextInput.Password
            onTextEdited: frame.form.password = text
            onAccepted: password2.forceActiveFocus(Qt.TabFocusReason)
        }
        Field {
            id: password2
            placeholderText: qsTr("Password again")
            text: frame.form.password2
            readOnly: frame.form.isJoining
            echoMode: TextInput.Password
            onTextEdited: frame.form.password2 = text
            onEditingFinished: frame.form.CheckPasswordsMatch()
            onAccepted: if (create.enabled) create.forceActiveFocus(Qt.TabFocusReason)
        }
        // Why the button waits. It keeps its place when there is nothing to say, so that the form does not jump.
        Item {
            width: parent.width
            implicitHeight: reason.implicitHeight

            PlainText {
                id: reason
                width: parent.width
                leftPadding: 18
                visible: frame.form.errorText || !frame.form.isJoinButtonEnabled && !frame.form.isJoining
                text: frame.form.errorText || qsTr("Fill in all four fields, with the same password twice.")
                font: Theme.caption
                color: frame.form.errorText ? Theme.danger : Theme.textSoft
                wrapMode: Text.Wrap
                horizontalAlignment: Text.AlignLeft
                Accessible.role: frame.form.errorText ? Accessible.AlertMessage : Accessible.StaticText
            }
        }
    }
}
