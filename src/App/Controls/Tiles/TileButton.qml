import QtQuick
import Tavu.App

// A symbol to press on a tile, for the pointer: far lighter than a button of Qt Quick Controls.
MouseArea {
    id: button

    required property string glyph
    required property string text      // what it does, as its tool tip and for screen readers

    implicitWidth: Theme.control
    implicitHeight: Theme.control
    hoverEnabled: true
    Accessible.role: Accessible.Button
    Accessible.name: text

    Icon {
        anchors.centerIn: parent
        glyph: button.glyph
        size: 18
        color: button.containsMouse ? Theme.text : Theme.textSoft
    }
    Loader {
        active: button.containsMouse
        sourceComponent: Tip { control: button; text: button.text }    // qmllint disable unqualified
    }
}
