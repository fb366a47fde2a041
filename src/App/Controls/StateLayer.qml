import QtQuick
import Tavu.App

// Shows what the pointer and the keyboard do to a control: a light veil under the pointer, a
// stronger one while pressed, and a white ring around the control that has the keyboard.
// Every control lays one of these over its background, so that all of them answer alike.
Item {
    id: layer

    required property var control      // any button, slider or text field
    property real radius: Theme.radius
    property color tint: Theme.text
    property int gap: 3                // between control and ring; -3 where neighbours touch
    property string toolTip            // for a control that shows nothing but a symbol
    property bool isToolTipBeside: false

    // Not "visualFocus": that stays false when a list moves the focus for an arrow key.
    readonly property bool ringed: control.activeFocus && Theme.keyboardInUse

    readonly property bool wantsToolTip: toolTip !== "" && control.hovered === true
    onWantsToolTipChanged: tip.setSource(wantsToolTip ? "Tip.qml" : "", { control, text: toolTip, isBeside: isToolTipBeside })

    anchors.fill: parent

    Rectangle {
        anchors.fill: parent
        radius: layer.radius
        color: layer.tint
        opacity: !layer.control.enabled ? 0 : layer.control.pressed === true ? 0.18 : layer.control.hovered ? 0.09 : 0

        Behavior on opacity { NumberAnimation { duration: Theme.quick } }
    }

    Rectangle {
        anchors { fill: parent; margins: -layer.gap - border.width }
        radius: layer.radius + layer.gap + border.width
        color: "transparent"
        border { width: 3; color: Theme.focus }
        visible: layer.ringed
    }

    Loader { id: tip }
}
