import QtQuick
import Tavu.App

PopupFrame {
    id: frame

    required property var popup

    isBrief: true
    heading: popup.title
    buttons: [
        ActionButton { text: qsTr("Start over"); onClicked: frame.popup.Restart() },
        ActionButton {
            highlighted: true
            text: qsTr("Resume")
            onClicked: frame.popup.Resume()
            Component.onCompleted: forceActiveFocus(Qt.PopupFocusReason)
        }
    ]
}
