import QtQuick
import Tavu.App

PopupFrame {
    id: frame

    required property var popup

    isBrief: true
    heading: popup.title

    PlainText {
        width: parent.width
        text: frame.popup.itemTitle
        font: Theme.body
        color: Theme.textSoft
        wrapMode: Text.Wrap
        horizontalAlignment: Text.AlignLeft
    }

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
