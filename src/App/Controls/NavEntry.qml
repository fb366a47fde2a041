import QtQuick
import QtQuick.Templates
import Tavu.App

// A place to go to, in the menu of the shell and in the list of settings.
AbstractButton {
    id: entry

    property string glyph
    property bool chosen: false
    property bool compact: false     // symbol only

    implicitWidth: compact ? 52 : 208
    implicitHeight: Theme.control
    opacity: enabled ? 1 : Theme.disabledOpacity
    Accessible.name: text

    background: Rectangle {
        radius: height / 2
        color: entry.chosen ? Theme.glass : "transparent"

        StateLayer {
            control: entry
            radius: parent.radius
            gap: -3
            toolTip: entry.compact ? entry.text : ""
            isToolTipBeside: true
        }
    }

    Icon {
        id: sign
        anchors {
            left: parent.left
            leftMargin: entry.compact ? (parent.width - width) / 2 : Theme.s4
            verticalCenter: parent.verticalCenter
        }
        glyph: entry.glyph
        size: 18
        color: entry.chosen ? Theme.accent : Theme.textSoft
    }
    InnerText {
        anchors {
            left: sign.right
            leftMargin: 14
            right: parent.right
            rightMargin: Theme.s3
            verticalCenter: parent.verticalCenter
        }
        visible: !entry.compact
        text: entry.text
        font: Theme.label
        color: entry.chosen ? Theme.text : Theme.textSoft
        elide: Text.ElideRight
        horizontalAlignment: Text.AlignLeft
    }
}
