import QtQuick
import Tavu.App

// Base of all lines of a list, with their background.
Tile {
    id: line

    property bool current: false       // this one plays, or this one is chosen
    property bool marked: false        // the page was opened for this one
    readonly property color softColor: current ? Theme.text : Theme.textSoft   // the light background reduces contrast
    readonly property color otherGround: !view ? "transparent"
        : index % 2 ? view.evenItemBackground
        : view.oddItemBackground

    opacity: enabled ? 1 : Theme.disabledOpacity
    Accessible.role: Accessible.Button
    Accessible.description: current || isSelected ? qsTr("Selected") : ""
    Accessible.onPressAction: Click()

    Rectangle {
        anchors.fill: parent
        radius: Theme.radius
        color: line.current || line.marked || line.isSelected ? Theme.glass : line.otherGround
    }
    Loader {
        anchors.fill: parent
        active: line.wasVisited
        // The ring stays inside: lines touch each other.
        // qmllint disable unqualified
        sourceComponent: StateLayer { control: line; gap: -3; toolTip: line.hovered ? line.CutTexts() : "" }
        // qmllint enable unqualified
    }
}
