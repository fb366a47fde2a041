import QtQuick
import Tavu.App

// Shows what the pointer and the keyboard do to a control: a light veil under the pointer, a stronger one while
// pressed, and a white ring around the control that has the keyboard. Every control lays one of these over its
// background, so that all of them react alike. A page has dozens, so the visible parts are made when the pointer or the
// focus first comes to the control.
Loader {
    id: layer

    required property var control      // any button, slider or text field
    property real radius: Theme.radius
    property color tint: Theme.text
    property int gap: 3                // between control and ring; -3 where neighbours touch
    property string toolTip            // for a control that shows only a symbol, or cuts its text
    property bool isToolTipBeside: false
    property bool focused: control.activeFocus

    // Not "visualFocus": that stays false when a list moves the focus for an arrow key.
    readonly property bool ringed: focused && Theme.keyboardInUse
    readonly property bool isMet: ringed || control.hovered === true || control.pressed === true
    onIsMetChanged: if (isMet && !item) setSource("StateMarks.qml", { stateLayer: layer })

    anchors.fill: parent
}
