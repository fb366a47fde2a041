import QtQuick
import QtQuick.Templates
import Tavu.App

// A small pill that opens a menu and shows what is chosen there; in the accent colour while that is not the default.
AbstractButton {
    id: chip

    property string glyph
    property string endGlyph
    property bool flat: false
    readonly property color foreground: checked ? Theme.accent : Theme.text

    implicitWidth: row.implicitWidth + 2 * Theme.s4
    implicitHeight: 36
    opacity: enabled ? 1 : Theme.disabledOpacity
    Accessible.name: text

    background: Rectangle {
        radius: height / 2
        color: chip.checked ? Qt.alpha(Theme.accent, 0.16) : chip.flat ? "transparent" : Theme.glass

        StateLayer { control: chip; radius: parent.radius; tint: chip.foreground; gap: chip.flat ? -3 : 3 }
    }

    Row {
        id: row
        anchors.centerIn: parent
        spacing: Theme.s2

        Icon {
            anchors.verticalCenter: parent.verticalCenter
            visible: glyph
            glyph: chip.glyph
            size: 16
            color: chip.foreground
        }
        InnerText {
            anchors.verticalCenter: parent.verticalCenter
            text: chip.text
            font: Theme.label
            color: chip.foreground
        }
        Icon {
            anchors.verticalCenter: parent.verticalCenter
            visible: glyph
            glyph: chip.endGlyph
            size: 14
            color: chip.foreground
        }
    }
}
