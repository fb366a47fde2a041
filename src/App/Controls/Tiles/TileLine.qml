import QtQuick
import Tavu.App

// What the lines of a list have in common: their ground.
Tile {
    id: line

    property bool current: false       // this one plays, or this one is chosen
    readonly property color softColor: current ? Theme.text : Theme.textSoft   // glass takes contrast away
    readonly property color otherGround: !view ? "transparent" : index % 2 ? view.evenItemBackground : view.oddItemBackground

    opacity: enabled ? 1 : Theme.disabledOpacity
    onIsLitChanged: if (isLit) states.active = true

    Rectangle {
        anchors.fill: parent
        radius: Theme.radius
        color: line.current || line.isSelected ? Theme.glass : line.otherGround
    }
    Loader {
        id: states                     // made when the pointer or the keyboard comes by for the first time
        anchors.fill: parent
        active: false
        // The ring stays inside: lines touch each other.
        sourceComponent: StateLayer { control: line; gap: -3 }   // qmllint disable unqualified
    }
}
