import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

// A line of text to fill in, with what is wrong with it below.
TextField {
    id: box

    property string glyph
    property string problem
    property real corner: height / 2

    implicitWidth: 280
    implicitHeight: Theme.control
    leftPadding: glyph ? 46 : 18
    rightPadding: 18
    font: Theme.body
    color: Theme.text
    placeholderTextColor: Theme.textSoft
    selectionColor: Theme.accent
    selectedTextColor: Theme.accentInk
    opacity: enabled ? 1 : Theme.disabledOpacity
    Accessible.description: problem

    background: Rectangle {
        radius: box.corner
        color: Theme.glass
        border { width: box.problem ? 2 : 0; color: Theme.danger }

        StateLayer { control: box; radius: parent.radius }

        Icon { x: 18; anchors.verticalCenter: parent.verticalCenter; visible: box.glyph; glyph: box.glyph; size: 16; color: Theme.textSoft }
        PlainText { anchors { top: parent.bottom; topMargin: 6; left: parent.left; leftMargin: 18 } text: box.problem; font: Theme.caption; color: Theme.danger }
    }
}
