import QtQuick
import Tavu.App

// The visible parts of a StateLayer.
Item {
    id: marks

    required property StateLayer stateLayer
    readonly property var control: stateLayer.control
    property bool isMade: false        // false at first, so that the veil fades in the first time, too

    readonly property bool wantsToolTip: stateLayer.toolTip !== "" && control.hovered === true
    onWantsToolTipChanged: tip.setSource(wantsToolTip ? "Tip.qml" : "",
        { control, text: stateLayer.toolTip, isBeside: stateLayer.isToolTipBeside })

    // A button that turns from "Play" into "Pause" under the pointer.
    Connections {
        target: marks.stateLayer
        function onToolTipChanged() {
            const shown = tip.item as Tip
            if (shown)
                shown.text = marks.stateLayer.toolTip
        }
    }

    Component.onCompleted: isMade = true

    Rectangle {
        anchors.fill: parent
        radius: marks.stateLayer.radius
        color: marks.stateLayer.tint
        opacity: !marks.isMade || !marks.control.enabled ? 0
            : marks.control.pressed === true ? 0.18
            : marks.control.hovered ? 0.09
            : 0

        Behavior on opacity { NumberAnimation { duration: Theme.quick } }
    }

    Rectangle {
        anchors { fill: parent; margins: -marks.stateLayer.gap - border.width }
        radius: marks.stateLayer.radius + marks.stateLayer.gap + border.width
        color: "transparent"
        border { width: 3; color: Theme.focus }
        visible: marks.stateLayer.ringed
    }

    Loader { id: tip }
}
