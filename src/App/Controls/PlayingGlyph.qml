pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Three bars that dance while music plays and freeze when it stops. They mark the current song. They move in few steps,
// since each step redraws the window.
Row {
    id: glyph

    property bool moving: true
    property int step: 0

    height: 20
    spacing: 3

    Repeater {
        model: [5, 10, 20]

        Rectangle {
            required property int modelData
            readonly property int low: 6 + (modelData * 7) % 14
            readonly property int high: 20 - (modelData * 3) % 12

            anchors.bottom: parent?.bottom
            width: 4
            height: glyph.step ? (low + high + (high - low) * Math.sin(glyph.step * Math.PI / 4)) / 2 : modelData
            radius: 2
            color: Theme.accent
        }
    }
    Timer {
        interval: 80
        repeat: true
        running: glyph.moving && glyph.visible && !Theme.reducedMotion
        onTriggered: ++glyph.step
    }
}
