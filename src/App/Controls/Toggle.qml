import QtQuick
import QtQuick.Templates
import Tavu.App

// A switch that takes effect at once.
Switch {
    id: toggle

    implicitWidth: 48
    implicitHeight: 28
    padding: 0
    opacity: enabled ? 1 : Theme.disabledOpacity
    Accessible.name: text

    indicator: Rectangle {
        width: 48
        height: 28
        radius: 14
        color: toggle.checked ? Theme.accent : Theme.glass

        Behavior on color { ColorAnimation { duration: Theme.quick } }
        StateLayer { control: toggle; radius: parent.radius; tint: toggle.checked ? Theme.accentInk : Theme.text }

        Rectangle {
            x: 4 + toggle.visualPosition * 20
            y: 4
            width: 20
            height: 20
            radius: 10
            color: toggle.checked ? Theme.accentInk : Theme.text

            Behavior on x { NumberAnimation { duration: Theme.quick; easing.type: Theme.arrive } }
        }
    }
    contentItem: null
}
