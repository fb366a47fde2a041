import QtQuick
import QtQuick.Templates
import Tavu.App

// A slider. Positions in time are in the accent, everything else in the text's colour.
Slider {
    id: range

    property color tint: Theme.text
    property real keyStep: 0.1                 // how far one press of an arrow key moves the handle

    signal endPassed(event: var)               // an arrow key was pressed that cannot move the handle any further

    // With a step size, `Slider` would also round the position under the pointer to whole steps.
    stepSize: pressed ? 0 : keyStep

    implicitWidth: 200
    implicitHeight: 28
    padding: 0
    opacity: enabled ? 1 : Theme.disabledOpacity

    // Replaces Qt's handling of these keys: with that, the slider stays pressed when it loses the focus before the key
    // is released.
    function step(event: KeyEvent, isUp: bool) {
        const before = value
        if (isUp !== mirrored) increase()
        else decrease()
        moved()
        if (value === before && !event.isAutoRepeat) endPassed(event)
        event.accepted = true
    }
    Keys.onLeftPressed: event => step(event, false)
    Keys.onRightPressed: event => step(event, true)

    background: Rectangle {
        y: (range.height - height) / 2
        width: range.width
        height: range.hovered || range.pressed ? 6 : 4
        radius: height / 2
        color: Qt.rgba(1, 1, 1, 0.26)

        Rectangle {
            x: range.mirrored ? parent.width - width : 0
            width: Math.max(height, parent.width * range.position)
            height: parent.height
            radius: parent.radius
            color: range.tint
        }
    }
    handle: Rectangle {
        x: range.visualPosition * (range.width - width)
        y: (range.height - height) / 2
        width: 16
        height: 16
        radius: 8
        color: Theme.text
        scale: range.pressed ? 1.25 : range.hovered ? 1.12 : 1

        Behavior on scale { NumberAnimation { duration: Theme.quick } }
        StateLayer { control: range; radius: 8 }
    }
}
