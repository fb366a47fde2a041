import QtQuick
import Tavu.App

// Describes a channel of the channel store, with buttons to install, update, uninstall and open it.
PopupFrame {
    id: frame

    required property var popup

    component Answer: PlainText {
        width: parent.width
        font: Theme.caption
        wrapMode: Text.Wrap
        visible: text
        horizontalAlignment: Text.AlignLeft
        Accessible.role: Accessible.Notification
    }

    implicitWidth: 440
    isBrief: true
    heading: popup.title
    busy: popup.isBusy
    buttons: [
        ActionButton {
            enabled: !frame.popup.isBusy
            flat: true
            text: qsTr("Uninstall")
            foreground: Theme.danger
            visible: frame.popup.isInstalled
            onClicked: frame.popup.Uninstall()
        },
        ActionButton {
            enabled: !frame.popup.isBusy
            text: qsTr("Update")
            visible: frame.popup.isInstalled
            onClicked: frame.popup.Update()
        },
        ActionButton {
            enabled: !frame.popup.isBusy
            highlighted: true
            text: qsTr("Install")
            visible: !frame.popup.isInstalled
            onClicked: frame.popup.Install()
            Component.onCompleted: if (visible) forceActiveFocus(Qt.PopupFocusReason)
        },
        ActionButton {
            enabled: !frame.popup.isBusy
            highlighted: true
            text: qsTr("Jump to")
            visible: frame.popup.canJumpTo
            onClicked: frame.popup.JumpTo()
            Component.onCompleted: if (visible) forceActiveFocus(Qt.PopupFocusReason)
        }
    ]

    Column {
        width: parent.width
        spacing: Theme.s4

        Picture {
            width: parent.width
            height: Math.round(width / Theme.sceneRatio)
            source: frame.popup.image
            glyph: "broadcast"
            radius: Theme.radius
        }
        PlainText {
            width: parent.width
            text: frame.popup.summary
            font: Theme.body
            color: Theme.textSoft
            wrapMode: Text.Wrap
            visible: text
            horizontalAlignment: Text.AlignLeft
        }
        Answer { text: frame.popup.error; color: Theme.danger }
        Answer { text: frame.popup.result; color: Theme.textSoft }
    }
}
