pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Three bars that dance while music plays and freeze when it stops. They mark the current song.
Row {
    id: glyph

    property bool moving: true

    height: 20
    spacing: 3

    Repeater {
        model: [5, 10, 20]

        Rectangle {
            id: bar
            required property int modelData
            anchors.bottom: parent.bottom
            width: 4
            height: modelData
            radius: 2
            color: Theme.accent

            SequentialAnimation on height {
                running: glyph.moving && !Theme.reducedMotion
                loops: Animation.Infinite
                NumberAnimation { to: 6 + (bar.modelData * 7) % 14; duration: 300; easing.type: Easing.InOutSine }
                NumberAnimation { to: 20 - (bar.modelData * 3) % 12; duration: 340; easing.type: Easing.InOutSine }
            }
        }
    }
}
