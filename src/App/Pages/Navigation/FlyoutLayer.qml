pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Shows the menu that a page has opened.
Item {
    id: layer

    required property TavuMenuFlyout flyout            // null when there is none

    Repeater {
        model: layer.flyout ? [layer.flyout] : []

        Item {
            id: area
            required property TavuMenuFlyout modelData
            // The flyout may be destroyed first.
            readonly property rect place: mapFromItem(null, modelData?.place ?? Qt.rect(0, 0, 0, 0))

            anchors.fill: parent

            ActionMenu {
                id: menu
                readonly property bool hasRoomBeside: area.place.x + width <= area.width - margins
                readonly property bool hasRoomBelow: area.place.bottom + height <= area.height - margins
                x: Math.round(hasRoomBeside ? area.place.x : area.place.right - width)
                y: Math.round(hasRoomBelow ? area.place.bottom : area.place.y - height)
                commands: area.modelData?.commands ?? []
                onCommandChosen: command => command.triggered(area.modelData.place)
                onClosed: area.modelData?.Close()
                Component.onCompleted: open()
            }
        }
    }
}
