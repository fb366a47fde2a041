import QtQuick
import QtQuick.Templates
import Tavu.App

// A line of an ActionMenu. Its symbol has the name of the action's icon.
MenuItem {
    id: line

    property bool chosen: checked
    property string chosenGlyph: "check-lg"
    property bool beginsGroup: false
    readonly property string glyph: icon.name

    implicitWidth: Math.max(208, words.implicitWidth + (glyph ? 96 : 64))
    implicitHeight: Theme.control
    opacity: enabled ? 1 : Theme.disabledOpacity
    hoverEnabled: !InputMode.isPointerResting          // or the line below it would become the current one
    Accessible.name: text

    background: Rectangle {
        radius: Theme.radius
        color: line.subMenu && line.highlighted ? Theme.glass : "transparent"

        StateLayer { control: line; gap: -3 }   // the ring stays inside: lines touch each other
    }
    contentItem: null
    indicator: null
    arrow: null

    Rectangle { width: parent.width; height: 1; color: Theme.hairline; visible: line.beginsGroup }
    Icon {
        id: sign
        anchors { left: parent.left; leftMargin: Theme.s3; verticalCenter: parent.verticalCenter }
        visible: line.glyph
        glyph: line.glyph
        size: 18
        color: line.chosen ? Theme.accent : Theme.textSoft
    }
    InnerText {
        id: words
        anchors {
            left: line.glyph ? sign.right : parent.left
            leftMargin: Theme.s3
            right: end.left
            rightMargin: Theme.s2
            verticalCenter: parent.verticalCenter
        }
        text: line.text
        font: Theme.label
        color: Theme.text
        elide: Text.ElideRight
        horizontalAlignment: Text.AlignLeft
    }
    Icon {
        id: end
        anchors { right: parent.right; rightMargin: Theme.s3; verticalCenter: parent.verticalCenter }
        glyph: line.subMenu ? "chevron-right" : line.chosenGlyph
        size: line.subMenu ? 14 : 16
        color: line.subMenu ? Theme.textSoft : Theme.accent
        visible: line.subMenu || line.chosen
    }
}
