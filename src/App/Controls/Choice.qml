import QtQuick
import QtQuick.Templates
import Tavu.App

// A radio button: one of a few answers that are all visible.
RadioButton {
    id: choice

    implicitWidth: implicitContentWidth
    implicitHeight: 40
    spacing: Theme.s3
    padding: 0
    font: Theme.caption
    opacity: enabled ? 1 : Theme.disabledOpacity
    Accessible.name: text

    indicator: Rectangle {
        x: choice.mirrored ? choice.width - width : 0
        y: (choice.height - height) / 2
        width: 22
        height: 22
        radius: 11
        color: "transparent"
        border { width: choice.checked ? 6 : 2; color: choice.checked ? Theme.accent : Theme.textFaint }

        StateLayer { control: choice; radius: 11 }
    }
    contentItem: InnerText {
        leftPadding: choice.mirrored ? 0 : 22 + choice.spacing
        rightPadding: choice.mirrored ? 22 + choice.spacing : 0
        text: choice.text
        font: choice.font
        color: Theme.text
        verticalAlignment: Text.AlignVCenter
    }
}
