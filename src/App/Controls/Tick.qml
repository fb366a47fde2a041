import QtQuick
import QtQuick.Templates
import Tavu.App

// A check box: one of several answers that may all be true.
CheckBox {
    id: box

    implicitWidth: implicitContentWidth
    implicitHeight: 40
    spacing: Theme.s3
    padding: 0
    font: Theme.caption
    opacity: enabled ? 1 : Theme.disabledOpacity
    Accessible.name: text

    indicator: Rectangle {
        x: box.mirrored ? box.width - width : 0
        y: (box.height - height) / 2
        width: 22
        height: 22
        radius: Theme.radiusSmall
        color: box.checked ? Theme.accent : "transparent"
        border { width: box.checked ? 0 : 2; color: Theme.textFaint }

        Icon { anchors.centerIn: parent; glyph: "check-lg"; size: 14; color: Theme.accentInk; visible: box.checked }
        StateLayer { control: box; radius: parent.radius; tint: box.checked ? Theme.accentInk : Theme.text }
    }
    contentItem: InnerText {
        leftPadding: box.mirrored ? 0 : 22 + box.spacing
        rightPadding: box.mirrored ? 22 + box.spacing : 0
        text: box.text
        font: box.font
        color: Theme.text
        elide: Text.ElideRight
        verticalAlignment: Text.AlignVCenter
    }
}
