pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

// A menu at the button that opened it. An action that is checked carries a tick.
Popup {
    id: menu

    property var actions: []

    padding: Theme.s2
    background: Card {}

    contentItem: Column {
        Repeater {
            model: menu.actions

            ListRow {
                required property Action modelData
                glyph: modelData.icon.name
                text: modelData.text
                chosen: modelData.checked
                enabled: modelData.enabled
                onClicked: { menu.close(); modelData.trigger() }
            }
        }
    }
}
