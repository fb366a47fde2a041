import QtQuick
import Tavu.App

PopupFrame {
    id: frame

    required property var popup

    isBrief: true
    heading: popup.title
    busy: popup.isClaimingServer
    buttons: [
        ActionButton {
            flat: true
            text: qsTr("Remind me later")
            enabled: !frame.popup.isClaimingServer
            onClicked: frame.popup.RemindMeLater()
        },
        ActionButton {
            highlighted: true
            text: qsTr("Claim now")
            enabled: !frame.popup.isClaimingServer
            onClicked: frame.popup.ClaimServer()
            Component.onCompleted: forceActiveFocus(Qt.PopupFocusReason)
        }
    ]

    PlainText {
        width: parent.width
        bottomPadding: Theme.s2
        text: qsTr("Add this server to your account to use it on all your devices, at home and away.")
        font: Theme.body
        color: Theme.textSoft
        wrapMode: Text.Wrap
        horizontalAlignment: Text.AlignLeft
    }
}
