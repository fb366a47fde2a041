import QtQuick
import QtQuick.Templates
import Tavu.App

// A small pill that opens a menu and shows what is chosen there; in the accent colour while that is not the default.
AbstractButton {
    id: chip

    property string glyph
    property string endGlyph
    property string choice                     // what was chosen in the menu; shown instead of the text
    property real mostTextWidth: Infinity      // what is longer is cut
    property bool flat: false
    readonly property color foreground: checked ? Theme.accent : Theme.text

    implicitWidth: Math.ceil(row.implicitWidth) + 2 * Theme.s4     // so that neighbours and menus stand on whole pixels
    implicitHeight: 36
    opacity: enabled ? 1 : Theme.disabledOpacity
    Accessible.name: choice ? text + ": " + choice : text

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
            width: Math.min(implicitWidth, chip.mostTextWidth)
            text: chip.choice || chip.text
            font: Theme.label
            color: chip.foreground
            elide: Text.ElideRight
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
